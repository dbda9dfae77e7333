// The drive divides its way into pixels and numbers them, and pulses only between two of the numbers:
//
//       axis       next pixel        area start                area end
//   ------o------------|-----|-----|-----|-----|-----|-----|-----|-----|------>
//                      0     1     2   first                    last
//
// A pixel is `EncDivider` + 1 increments; the drive adds up `EncDividerError`, what is left over, so that the grid doesn't
// drift. Going back it has limits, a delay and an offset of their own.
#include "encoderemulation.h"

#include "commandline.h"
#include "commands.h"
#include "drive.h"
#include "driveroutines.h"
#include "encoderobjects.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "log.h"
#include "machinestop.h"
#include "mathematics.h"
#include "saturated.h"
#include "steps.h"
#include "vx2.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace NLxc40 {

namespace {

using NCmdLine::cDebugInformation;

constexpr i64 cPicometres = 100'000; // in 100 nm
constexpr i32 cSmallestPixel = 1000; // pm
constexpr i32 cTicksInDelay = 96;
constexpr double cCounterClock = 48e6; // Hz
constexpr int cSettleTime = 100;       // ms

// Output modes
constexpr u16 cModeFreeRunning = 17;
constexpr u16 cModeFixedFrequency = 0x75;

// Control word
constexpr u16 cLoadCounter = 1;
constexpr u16 cFreeRunning = 8;
constexpr u16 cCountUp = 0x44;
constexpr u16 cCountDown = 0xC2;

using NVX2::allFit;
using Write = NVX2::ObjectValue;

// Ends at the first error.
u32 write(u16 drive, std::initializer_list<Write> writes)
{
    for (const Write& each : writes)
        if (const u32 error = NVX2::setVX2Object(drive, each.object, static_cast<i32>(each.value)))
            return error;
    return 0;
}

// For settings that not every drive has.
void tryToWrite(u16 drive, std::initializer_list<Write> writes)
{
    for (const Write& each : writes)
        write(drive, { each });
}

i64 timesOver(i64 value, i64 factor, i64 divisor)
{
    return limited(i128 { value } * factor / divisor);
}

i64 toTicks(i32 delay)
{
    return i64 { delay } * cTicksInDelay;
}

void traceMode(int mode)
{
    Log::trace(cDebugInformation, "\neCMD_setEncoderEmulationParameter. Mode-%d", mode);
}

void traceValue(const char* label, i64 value)
{
    Log::trace(cDebugInformation, "\nI L40. SetENC. %s %lld", label, value);
}

double toMillimetres(const tsInitPar& par, i64 increments)
{
    return static_cast<double>(increments) / static_cast<double>(par.p_factor) / cHostUnitsInMillimetre;
}

void traceLength(const tsInitPar& par, const char* label, i64 increments)
{
    Log::trace(cDebugInformation, "\nI L40. SetENC. %sx%lldnm: %lld, %lf mm", label, 100 / par.p_factor, increments,
               toMillimetres(par, increments));
}

// --- Where in its pixel a pulse comes ---

struct Shifts {
    i64 pixel, positive, negative; // pm

    Shifts withinPixel() const { return { pixel, smaller(positive, pixel), smaller(larger(negative, 0), pixel) }; }
};

i64 toOffset(const tsInitPar& par, i64 shift)
{
    return timesOver(shift, par.p_factor, cPicometres);
}

bool offsetsFit(const tsInitPar& par, const Shifts& asked)
{
    const Shifts shifts = asked.withinPixel();
    return allFit({ { eVX2_PulseOffset_N, toOffset(par, shifts.negative) },
                    { eVX2_PulseOffset_P, toOffset(par, shifts.positive) } });
}

Shifts ownShifts(const tsInitPar& par, i64 pixel)
{
    return { pixel, saturated<i64>(std::round(par.EncPulseShift_P)), saturated<i64>(std::round(par.EncPulseShift_N)) };
}

u32 setPulseOffsets(u16 drive, const Shifts& asked)
{
    constexpr i32 cNumber = 0xFFFFF; // of a version
    constexpr i32 cLastFirmwareWithout = 0x40010;
    constexpr i32 cLastFpgaWithout = 0x40012;
    if (asked.pixel < cSmallestPixel)
        return eERR_ParameterError;
    const auto [pixel, positive, negative] = asked.withinPixel();

    const i32 firmware = readVersion(drive, eVX2_FirmwareIdent).version;
    const i32 fpga = readVersion(drive, eVX2_FpgaIdent).version;
    Log::trace(cDebugInformation, "\nsetPulseOffsets(). FW_Version: 0x%x, FPGA_Version: 0x%x", firmware, fpga);
    if ((firmware & cNumber) <= cLastFirmwareWithout || (fpga & cNumber) <= cLastFpgaWithout)
        return eERR_NoPulseOffsets;

    const i64 offsetN = toOffset(InitPar[drive], negative);
    const i64 offsetP = toOffset(InitPar[drive], positive);
    Log::trace(
        cDebugInformation,
        "\nsetPulseOffsets(). aPixelSize: %lld [pm], aNegative: %lld [pm], aPositive: %lld [pm], Offset_N: %lld [inc], "
        "Offset_P: %lld [inc]",
        pixel, negative, positive, offsetN, offsetP);
    return write(drive, { { eVX2_PulseOffset_N, offsetN }, { eVX2_PulseOffset_P, offsetP } });
}

// --- An area ---

struct Divider {
    i64 value, error;
};

// For a pixel size of which `resolution` make 100 nm.
Divider dividerOf(const tsInitPar& par, i64 pixelSize, i64 resolution)
{
    const i128 length = i128 { pixelSize } * par.p_factor;
    return { limited(length / resolution - 1), static_cast<i64>(length % resolution) };
}

void setDivider(tsInitPar& par, Divider divider) // one that fits
{
    par.EncDivider = static_cast<u16>(divider.value);
    par.EncDividerError = static_cast<u32>(divider.error);
}

EDriveObject objectOfDividerError(const tsInitPar& par)
{
    return par.PIXEL_RESOLUTION < cPicometres ? eVX2_DividerError16 : eVX2_DividerError32;
}

i32 pixelSizeOrDefault(const tsInitPar& par, i32 pixelSize)
{
    return pixelSize >= 1 ? pixelSize : saturated<i32>(10.0L * par.PIXEL_RESOLUTION);
}

i64 toPicometres(const tsInitPar& par, i64 pixelSize)
{
    return timesOver(pixelSize, cPicometres, par.PIXEL_RESOLUTION);
}

// The scanner takes a pixel in each of its periods, and that limits the velocity.
void setScanningVelocity(u16 drive, i32 pixelSize)
{
    const tsInitPar& par = InitPar[drive];
    const long double counts = static_cast<long double>(pixelSize) / par.PIXEL_RESOLUTION * par.p_factor / 16
                               * par.F_Scanner * par.F_ScannerScale;
    tsLocals& locals = localsOf(drive);
    locals.EncCounterMax = saturated<i16>(counts);
    locals.v_scan = saturated<i32>(counts * 16 * 1000 * par.F_ScannerScale);
    tryToWrite(drive, { { eVX2_CounterMax, locals.EncCounterMax } });
    Log::trace(cDebugInformation, "\nI L40. SetENC. EncCounterMax    : %d, v_scan: %d, fl: %lf, scale: %lf",
               locals.EncCounterMax, locals.v_scan, static_cast<double>(counts), par.F_ScannerScale);
}

// Numbers the pixels from the border next to the axis, and gives that border. All in increments.
i64 layGrid(tsInitPar& par, i64 axis, i64 start, i64 end)
{
    const i64 pixel = par.PixelSize;
    const auto inItsUnit = [&](i128 way) { return timesOver(limited(way), par.PIXEL_RESOLUTION, par.p_factor); };
    setDivider(par, dividerOf(par, pixel, par.PIXEL_RESOLUTION));

    const i64 distance = inItsUnit(start - axis);
    const i64 next = limited(i128 { timesOver(distance % pixel, par.p_factor, par.PIXEL_RESOLUTION) } + axis);
    const i128 toEnd = inItsUnit(i128 { end } - next);
    par.PixelMin = par.EncMinPosition = saturated<i32>(inItsUnit(i128 { start } - next) / pixel);
    par.PixelMax = par.EncMaxPosition = saturated<i32>(limited((toEnd + (toEnd < 0 ? -pixel : pixel) / 2) / pixel));

    traceLength(par, "TargetPosition   ", axis);
    traceLength(par, "AreaStart        ", start);
    traceLength(par, "AreaEnd          ", end);
    traceValue("Pixelsize        [pm]    :", par.EncPixelPm);
    traceValue("PixelResolution  [pm/inc]:", par.PIXEL_RESOLUTION);
    traceLength(par, "Distance to exposure area ", start - axis);
    traceValue("Distance to Area [pm]    :", toPicometres(par, distance));
    traceValue("Distance to Pixel[pm]    :", toPicometres(par, distance % pixel));
    traceLength(par, "NextPixelPosition", next);
    traceValue("StartPixel       :", par.EncMinPosition);
    traceValue("EndPixel         :", par.EncMaxPosition);
    return next;
}

void tracePixels(const tsInitPar& par)
{
    traceValue("EncMinPosition   :", par.EncMinPosition);
    traceValue("EncMaxPosition   :", par.EncMaxPosition);
}

void traceSettings(const tsInitPar& par)
{
    traceValue("PixelSize        :", par.PixelSize);
    traceValue("EncDivider       :", par.EncDivider);
    traceValue("EncDividerError  :", par.EncDividerError);
    tracePixels(par);
    traceValue("EncMode          :", par.EncMode);
    traceValue("EncPulseWidth    :", par.EncPulseWidth);
    traceValue("EncPulseDelay    :", par.EncPulseDelay);
    traceValue("PIXEL_RESOLUTION :", par.PIXEL_RESOLUTION);
}

u32 approachArea(u16 drive, i64 nextPixel, EMachineStop machineStop)
{
    const tsInitPar& par = InitPar[drive];
    const i64 target = limited(par.EncStartMode == 0 ? par.EncAreaStart - i128 { par.EncDivider } * (cIncrement / 2)
                                                     : i128 { nextPixel } * cIncrement);
    if (par.EncStartMode == 0)
        Log::trace(NCmdLine::cDebugErrors, "\nI L40. SetENC. Move to Start    : %lld [inc], %lf mm",
                   wholeIncrements(target), toMillimetres(par, wholeIncrements(target)));
    else
        Log::trace(cDebugInformation, "\nI L40. SetENC. Distance to min  : %lld ", nextPixel);
    localsOf(drive).TargetPosition = target;
    return Steps().then(moveTo, drive, target, machineStop).pause(cSettleTime).result();
}

u32 writeLimitsOfWayBack(u16 drive, i64 shift)
{
    const tsInitPar& par = InitPar[drive];
    return write(drive, { { eVX2_PixelMin_N, par.PixelMin + shift }, { eVX2_PixelMax_N, par.PixelMax + shift } });
}

u32 writeGrid(u16 drive)
{
    const tsInitPar& par = InitPar[drive];
    const u32 error = write(drive, { { eVX2_Divider, par.EncDivider } });
    Log::trace(cDebugInformation, "\nI L40. SetENC. SetDivider       : %d, result: %d", par.EncDivider, error);
    if (error != 0)
        return error;

    const EDriveObject errorObject = objectOfDividerError(par);
    traceValue(errorObject == eVX2_DividerError16 ? "SetDivError_16   :" : "SetDivError_32   :", par.EncDividerError);
    if (write(drive, { { errorObject, par.EncDividerError } }) != 0)
        return eERR_WrongObjectSize;
    return write(drive, { { eVX2_Counter, 0 },
                          { eVX2_PixelStart, par.EncMinPosition },
                          { eVX2_PixelCompare, i64 { par.EncMinPosition } - 1 },
                          { eVX2_EncoderControl, par.EncConfig },
                          { eVX2_EncoderControl, par.EncConfig | cLoadCounter },
                          { eVX2_EncoderControl, par.EncConfig },
                          { eVX2_PixelCompare, par.EncMaxPosition },
                          { eVX2_EncoderControl, par.EncConfig } });
}

// An area moved by `adjustment`, in 100 nm: whole pixels go into its limits, the rest into the offsets of the pulses.
struct MovedArea {
    i64 pixelsP, pixelsN;
    bool isRoundedDown, isRoundedUp;
    Shifts rest;

    MovedArea(const tsInitPar& par, i32 adjustment)
    {
        const i64 pixel = par.EncPixelPm;
        const long double picometres = static_cast<long double>(adjustment) * cPicometres;
        const i64 forwards = saturated<i64>(picometres + par.EncPulseShift_P);
        const i64 backwards = saturated<i64>(picometres - par.EncPulseShift_N);
        isRoundedDown = forwards % pixel < 0;
        isRoundedUp = backwards % pixel > 0;
        pixelsP = saturated<i32>(forwards / pixel) - i64 { isRoundedDown };
        pixelsN = saturated<i32>(backwards / pixel) + i64 { isRoundedUp };
        rest = { pixel, forwards % pixel + (isRoundedDown ? pixel : 0), (isRoundedUp ? pixel : 0) - backwards % pixel };
    }
};

u32 adjustAreaBorders(u16 drive, i32 adjustment)
{
    tsInitPar& par = InitPar[drive];
    const MovedArea moved(par, adjustment);
    Log::trace(cDebugInformation, "\nadjustAreaBorders(). (P%c)", moved.isRoundedDown ? '<' : '0');
    Log::trace(cDebugInformation, "(N%c)", moved.isRoundedUp ? '<' : '0');

    const u32 error = write(drive, { { eVX2_PixelStart, moved.pixelsP + par.EncMinPosition },
                                     { eVX2_PixelCompare, moved.pixelsP + par.EncMinPosition - 1 },
                                     { eVX2_PixelCompare, moved.pixelsP + par.EncMaxPosition } });
    const u32 result = error != 0 ? error : writeLimitsOfWayBack(drive, moved.pixelsN);
    const auto micrometres = [](i64 picometres) { return static_cast<double>(picometres) / 1e6; };
    Log::trace(
        cDebugInformation,
        "\nadjustAreaBorders(%d). aAdjust: %lf [um], PixelAdjust+: %lld, PixelShift+: %lf [um], PixelAdjust-: %lld "
        ", PixelShift-: %lf [um]",
        drive, micrometres(adjustment * cPicometres), moved.pixelsP, micrometres(moved.rest.positive), moved.pixelsN,
        micrometres(-moved.rest.negative));
    setPulseOffsets(drive, moved.rest);
    par.EncMovedOffset_N = static_cast<i16>(toOffset(par, moved.rest.negative));
    par.EncMovedOffset_P = static_cast<i16>(toOffset(par, moved.rest.positive));
    return result;
}

// A new area isn't moved. Any other offset is the host's own, and stays.
void takeBackMovedOffsets(u16 drive)
{
    const auto takeBack = [drive](EDriveObject object, i16 moved) {
        i16 offset = 0;
        if (moved != 0 && NVX2::getVX2Object(drive, object, offset) == 0 && offset == moved)
            tryToWrite(drive, { { object, 0 } });
    };
    takeBack(eVX2_PulseOffset_N, std::exchange(InitPar[drive].EncMovedOffset_N, i16 {}));
    takeBack(eVX2_PulseOffset_P, std::exchange(InitPar[drive].EncMovedOffset_P, i16 {}));
}

// --- The modes of the command, each behind the question whether the drive can take it ---

bool areaFits(const Command& command)
{
    return canCountPixels(command.drive, command.P1);
}

u32 setUpArea(const Command& command)
{
    return setEncoderEmulation_Mode0(command.drive, command.P1, command.P2, command.P3, eMachineStop_Heeded);
}

bool wayBackFits(const Command& command)
{
    const tsInitPar& par = InitPar[command.drive];
    return allFit({ { eVX2_PixelMin_N, i64 { command.P1 } + par.EncMinPosition },
                    { eVX2_PixelMax_N, i64 { command.P1 } + par.EncMaxPosition },
                    { eVX2_PulseDelay, toTicks(command.P2) },
                    { eVX2_PulseDelay_N, toTicks(command.P3) } });
}

// P1 pixels between the two directions, and the delays of both.
u32 setUpWayBack(const Command& command)
{
    traceMode(command.P0);
    tsInitPar& par = InitPar[command.drive];
    par.PixelMin = command.P1 + par.EncMinPosition;
    par.PixelMax = command.P1 + par.EncMaxPosition;
    par.EncPulseDelay = static_cast<i32>(toTicks(command.P2));
    par.EncPulseDelay_N = static_cast<i32>(toTicks(command.P3));
    par.EncParamApplied = 1;
    u32 result = writeLimitsOfWayBack(command.drive, 0);
    if (result == 0)
        result = write(command.drive,
                       { { eVX2_PulseDelay, par.EncPulseDelay }, { eVX2_PulseDelay_N, par.EncPulseDelay_N } });
    Log::trace(cDebugInformation, "\nI L40. SetENC[1]. Ends");
    Log::trace(cDebugInformation,
               "\nI L40. SetENC(%d). Mode-1. EncMinPosition_N: %d, EncMaxPosition_N: %d, EncPulseDelay_P: %d, "
               "EncPulseDelay_N: %d, Result: 0x%x",
               command.drive, par.PixelMin, par.PixelMax, par.EncPulseDelay, par.EncPulseDelay_N, result);
    return result;
}

bool freeRunningFits(const Command& command)
{
    return allFit({ { eVX2_Divider, dividerOf(InitPar[command.drive], command.P1, cPicometres).value } });
}

// A pulse every P1 pm, wherever the axis is.
u32 setUpFreeRunning(const Command& command)
{
    traceMode(command.P0);
    const u16 drive = command.drive;
    tsInitPar& par = InitPar[drive];
    par.PixelSize = saturated<i32>(static_cast<long double>(command.P1) * par.p_factor);
    setDivider(par, dividerOf(par, command.P1, cPicometres));
    par.EncParamApplied = 0;

    write(drive, { { eVX2_OutputMode, cModeFreeRunning },
                   { eVX2_PixelMin_N, 0 },
                   { eVX2_PixelMax_N, 0 },
                   { eVX2_PixelStart, 0 },
                   { eVX2_PixelCompare, 0 } });
    tryToWrite(drive, { { eVX2_Divider, par.EncDivider } });
    const u32 result = write(drive, { { eVX2_DividerError32, par.EncDividerError },
                                      { eVX2_Counter, 0 },
                                      { eVX2_EncoderControl, cFreeRunning },
                                      { eVX2_EncoderControl, cFreeRunning | cLoadCounter },
                                      { eVX2_EncoderControl, cFreeRunning } });
    Log::trace(cDebugInformation, "\nI L40. SetENC(%d). Mode-2. Result: %d ************", drive, result);
    traceValue("PixelSize:      ", par.PixelSize);
    traceValue("EncDivider:     ", par.EncDivider);
    traceValue("EncDividerError:", par.EncDividerError);
    Log::trace(cDebugInformation, "\nI L40. SetENC. EncMode:         0x%x", cModeFreeRunning);
    Log::trace(cDebugInformation, "\nI L40. SetENC. PixelResolution: 1pm");
    return result;
}

i32 dividerOfClock(const tsInitPar& par)
{
    return saturated<i32>(cCounterClock / par.EncCountFreq);
}

bool fixedFrequencyFits(const Command& command)
{
    const tsInitPar& par = InitPar[command.drive];
    return par.EncCountFreq > 0 && par.EncCountFreq <= cCounterClock
           && allFit({ { eVX2_CountFrequency, dividerOfClock(par) }, { eVX2_PulseDelay, toTicks(command.P2) } });
}

// Pulses by the clock, with the delay P2.
u32 setUpFixedFrequency(const Command& command)
{
    tsInitPar& par = InitPar[command.drive];
    par.EncLegacyMode = 1;
    const i32 divider = dividerOfClock(par);
    const i32 delay = static_cast<i32>(toTicks(command.P2));
    tryToWrite(
        command.drive,
        { { eVX2_OutputMode, cModeFixedFrequency }, { eVX2_CountFrequency, divider }, { eVX2_PulseDelay, delay } });
    const u32 result = write(command.drive, { { eVX2_EncoderControl, cLoadCounter } });
    Log::trace(cDebugInformation, "\nI L40. SetENC(%d). Mode-3. Mode: 0x%x, Devider: %d, Delay: %d, Result: 0x%x",
               command.drive, cModeFixedFrequency, divider, delay, result);
    return result;
}

bool outputModeFits(const Command& command)
{
    return allFit({ { eVX2_OutputMode, command.P1 } });
}

u32 setUpOutputMode(const Command& command)
{
    const u32 result = setOutputMode(command.drive, command.P1);
    Log::trace(cDebugInformation, "\nI L40. SetENC(%d). Mode-4. P1: %d, Result: %x", command.drive, command.P1, result);
    return result;
}

bool pulseShiftsFit(const Command& command)
{
    return command.P1 >= cSmallestPixel && offsetsFit(InitPar[command.drive], { command.P1, command.P2, command.P3 });
}

u32 setUpPulseShifts(const Command& command)
{
    traceMode(command.P0);
    Log::trace(cDebugInformation, "\neCMD_setEncoderEmulationParameter. Mode-5. P1: %d, P2: %d, P3: %d", command.P1,
               command.P2, command.P3);
    InitPar[command.drive].EncPulseShift_P = command.P2;
    InitPar[command.drive].EncPulseShift_N = command.P3;
    return setPulseOffsets(command.drive, { command.P1, command.P2, command.P3 });
}

bool bordersFit(const Command& command)
{
    const tsInitPar& par = InitPar[command.drive];
    if (par.EncPixelPm == 0) // there is no area
        return false;
    const MovedArea moved(par, command.P1);
    return offsetsFit(par, moved.rest)
           && allFit({ { eVX2_PixelCompare, moved.pixelsP + par.EncMinPosition - 1 },
                       { eVX2_PixelCompare, moved.pixelsP + par.EncMaxPosition },
                       { eVX2_PixelMin_N, moved.pixelsN + par.PixelMin },
                       { eVX2_PixelMax_N, moved.pixelsN + par.PixelMax } });
}

u32 setUpBorders(const Command& command)
{
    traceMode(command.P0);
    return adjustAreaBorders(command.drive, command.P1);
}

// By P0.
constexpr struct {
    bool (*fits)(const Command&);
    u32 (*setUp)(const Command&);
} cModes[] = {
    { areaFits, setUpArea },
    { wayBackFits, setUpWayBack },
    { freeRunningFits, setUpFreeRunning },
    { fixedFrequencyFits, setUpFixedFrequency },
    { outputModeFits, setUpOutputMode },
    { pulseShiftsFit, setUpPulseShifts },
    { bordersFit, setUpBorders },
};

u32 setUpMode(const Command& command)
{
    if (command.P0 >= std::size(cModes) || !cModes[command.P0].fits(command))
        return eERR_ParameterError;
    tsInitPar& par = InitPar[command.drive];
    par.EncLegacyMode = 0;
    const u32 probe = write(command.drive, { { eVX2_RemainderMax, 0 } });
    par.EncVersion = probe == 0;
    Log::trace(cDebugInformation, "\nI L40. SetENC. EncoderVersion: %d, Result: %d", par.EncVersion, probe);
    return Steps().then(DV::DCMD_clearError, command.drive).then(cModes[command.P0].setUp, command).result();
}

bool reportsRemainder(u16 drive)
{
    return InitPar[drive].EncLegacyMode == 0 && InitPar[drive].EncVersion != 0;
}

} // namespace

bool canCountPixels(u16 drive, i32 pixelSize)
{
    const tsInitPar& par = InitPar[drive];
    if (par.PIXEL_RESOLUTION <= 0)
        return false;
    const i32 size = pixelSizeOrDefault(par, pixelSize);
    const Divider divider = dividerOf(par, size, par.PIXEL_RESOLUTION);
    return offsetsFit(par, ownShifts(par, toPicometres(par, size)))
           && allFit({ { eVX2_Divider, divider.value },
                       { objectOfDividerError(par), divider.error },
                       { eVX2_OutputMode, par.EncMode },
                       { eVX2_PulseWidth, par.EncPulseWidth },
                       { eVX2_PulseDelay, par.EncPulseDelay },
                       { eVX2_PulseDelay_N, par.EncPulseDelay_N } });
}

u32 setEncoderEmulation_Mode0(u16 drive, i32 pixelSize, i32 areaStart, i32 areaEnd, EMachineStop machineStop)
{
    traceMode(0);
    if (const u32 error = DV::DCMD_isReadyToGo(drive))
        return error;
    tsInitPar& par = InitPar[drive];
    const std::optional<i64> start = toPosition(drive, areaStart), end = toPosition(drive, areaEnd);
    if (!start || !end)
        return eERR_PositionOutOfLimits;
    if (machineStop == eMachineStop_Heeded && isMachineStop(drive)) // here already: the area before stays as it is
        return doFaultReaction(drive);

    tryToWrite(drive, { { eVX2_OutputMode, par.EncMode },
                        { eVX2_PulseWidth, par.EncPulseWidth },
                        { eVX2_PulseDelay, par.EncPulseDelay },
                        { eVX2_PulseDelay_N, par.EncPulseDelay_N } });
    const Write frequency { eVX2_CountFrequency, par.EncCountFreq };
    if (allFit({ frequency })) // or it is meant for the pulses by the clock, which write only its divider
        tryToWrite(drive, { frequency });
    setScanningVelocity(drive, pixelSize);
    par.PixelSize = pixelSizeOrDefault(par, pixelSize);
    par.EncPixelPm = toPicometres(par, par.PixelSize);
    par.EncAreaStart = *start;
    par.EncAreaEnd = *end;
    const i64 nextPixel = layGrid(par, wholeIncrements(dataOf(drive).pg_s_dest), *toIncrements(drive, areaStart),
                                  *toIncrements(drive, areaEnd));
    traceSettings(par);

    Steps steps;
    steps.then(approachArea, drive, nextPixel, machineStop).then(writeLimitsOfWayBack, drive, 0);
    traceValue("PixelMin        :", par.PixelMin);
    traceValue("PixelMax        :", par.PixelMax);
    steps.then(writeGrid, drive);
    tracePixels(par);
    if (!steps.hasFailed())
        takeBackMovedOffsets(drive);
    if (par.EncPulseShift_N != 0 || par.EncPulseShift_P != 0)
        setPulseOffsets(drive, ownShifts(par, par.EncPixelPm));
    par.EncParamApplied = 1;
    return steps.result();
}

// --- Commands ---

u32 setUpEncoder(const Command& command)
{
    Log::trace(cDebugInformation, "\nI L40. SetENC_V1. Start");
    const u32 result = setUpMode(command);
    Log::trace(cDebugInformation, "\nI L40. SetENC-V3. ends. Result: %d ", result);
    return result;
}

// An area is given by its start and its number of pixels; its end comes back as the first result.
u32 setUpEncoderV2(const Command& command)
{
    if (command.P0 != 0)
        return setUpEncoder(command);
    Log::trace(cDebugInformation, "\nI L40. SetENC_V2. get p1: %d, p2: %d, p3: %d", command.P1, command.P2, command.P3);
    const tsInitPar& par = InitPar[command.drive];
    const i64 resolution = par.PIXEL_RESOLUTION;
    if (resolution <= 0)
        return eERR_ParameterError;
    const i64 pixelSize = pixelSizeOrDefault(par, command.P1);
    const i128 toEnd = i128 { resolution } * command.P2 + command.P3 * pixelSize; // in the unit of a pixel size
    const i128 end = toEnd / resolution + (toEnd % resolution != 0);
    if (end != static_cast<i32>(end))
        return eERR_PositionOutOfLimits;
    Command area = command;
    statusOf(command.drive).result_1 = area.P3 = static_cast<i32>(end);
    Log::trace(cDebugInformation, "\nI L40. SetENC_V2. set p1: %d, p2: %d, p3: %d", area.P1, area.P2, area.P3);
    return setUpEncoder(area);
}

// --- Around a move ---

void clearEncoderRemainder(u16 drive, const char* message)
{
    if (!reportsRemainder(drive))
        return;
    Log::trace(cDebugDetails, "\nI: LXC40. %s", message);
    tryToWrite(drive, { { eVX2_RemainderMax, 0 } });
}

void setEncoderParameter(u16 drive)
{
    const tsInitPar& par = InitPar[drive];
    const i64 axis = dataOf(drive).pg_s_dest;
    if (par.EncLegacyMode != 0 || par.EncParamApplied == 0 || (axis >= par.EncAreaStart && axis <= par.EncAreaEnd))
        return;
    const u16 direction = localsOf(drive).TargetPosition > axis ? cCountUp : cCountDown;
    tryToWrite(drive, { { eVX2_EncoderControl, par.EncConfig | direction } });
}

void reportEncoder(u16 drive, const char* move)
{
    if (!reportsRemainder(drive))
        return;
    i16 state = 0, remainder = 0;
    NVX2::getVX2Object(drive, eVX2_EncoderState, state);
    NVX2::getVX2Object(drive, eVX2_RemainderMax, remainder);
    statusOf(drive).result_1 = state;
    statusOf(drive).result_2 = remainder;
    Log::trace(cDebugInformation, "\nI: LXC40. %s. Drive: %x, EncoderState: %x, ReminderMax: %d\n", move, drive, state,
               remainder);
}

} // namespace NLxc40
