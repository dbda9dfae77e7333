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
#include "mathematics.h"
#include "saturated.h"
#include "steps.h"
#include "vx2.h"

#include <algorithm>
#include <cmath>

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

struct Write {
    EDriveObject object;
    i64 value; // the drive takes as many of its bytes as the object has
};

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

i32 toTicks(i32 delay)
{
    return static_cast<i16>(i64 { delay } * cTicksInDelay);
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

u32 setPulseOffsets(u16 drive, i32 pixel, i32 positive, i32 negative) // pm
{
    constexpr i32 cNumber = 0xFFFFF; // of a version
    constexpr i32 cLastFirmwareWithout = 0x40010;
    constexpr i32 cLastFpgaWithout = 0x40012;
    if (pixel < cSmallestPixel)
        return eERR_ParameterError;
    negative = std::clamp(negative, 0, pixel);
    positive = std::min(positive, pixel);

    const i32 firmware = readVersion(drive, eVX2_FirmwareIdent).version;
    const i32 fpga = readVersion(drive, eVX2_FpgaIdent).version;
    Log::trace(cDebugInformation, "\nsetPulseOffsets(). FW_Version: 0x%x, FPGA_Version: 0x%x", firmware, fpga);
    if ((firmware & cNumber) <= cLastFirmwareWithout || (fpga & cNumber) <= cLastFpgaWithout)
        return eERR_NoPulseOffsets;

    const i64 offsetN = timesOver(negative, InitPar[drive].p_factor, cPicometres);
    const i64 offsetP = timesOver(positive, InitPar[drive].p_factor, cPicometres);
    Log::trace(
        cDebugInformation,
        "\nsetPulseOffsets(). aPixelSize: %d [pm], aNegative: %d [pm], aPositive: %d [pm], Offset_N: %lld [inc], "
        "Offset_P: %lld [inc]",
        pixel, negative, positive, offsetN, offsetP);
    return write(drive, { { eVX2_PulseOffset_N, offsetN }, { eVX2_PulseOffset_P, offsetP } });
}

// --- An area ---

std::optional<i32> pixelInPicometres(const tsInitPar& par, i32 pixelSize)
{
    const i64 picometres = i64 { pixelSize } * unitOfPixels(par);
    if (par.PIXEL_RESOLUTION == 0 || picometres <= 0 || picometres > NTypes::I32_MAX)
        return {};
    return static_cast<i32>(picometres);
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
    const i64 pixel = par.EncPixelPm;
    const auto inPicometres = [&](i128 way) { return timesOver(limited(way), par.PIXEL_RESOLUTION, par.p_factor); };
    const i128 length = i128 { pixel } * par.p_factor;
    par.EncDivider = static_cast<u16>(length / par.PIXEL_RESOLUTION - 1);
    par.EncDividerError = static_cast<u32>(length % par.PIXEL_RESOLUTION);

    const i64 distance = inPicometres(start - axis);
    const i64 next = limited(i128 { timesOver(distance % pixel, par.p_factor, par.PIXEL_RESOLUTION) } + axis);
    const i128 toEnd = inPicometres(i128 { end } - next);
    par.PixelMin = par.EncMinPosition = static_cast<i32>(inPicometres(i128 { start } - next) / pixel);
    par.PixelMax = par.EncMaxPosition = static_cast<i32>((toEnd + (toEnd < 0 ? -pixel : pixel) / 2) / pixel);

    traceLength(par, "TargetPosition   ", axis);
    traceLength(par, "AreaStart        ", start);
    traceLength(par, "AreaEnd          ", end);
    traceValue("Pixelsize        [pm]    :", pixel);
    traceValue("PixelResolution  [pm/inc]:", par.PIXEL_RESOLUTION);
    traceLength(par, "Distance to exposure area ", start - axis);
    traceValue("Distance to Area [pm]    :", distance);
    traceValue("Distance to Pixel[pm]    :", distance % pixel);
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

u32 approachArea(u16 drive, i64 nextPixel)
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
    return Steps().then(moveTo, drive, target).pause(cSettleTime).result();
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

    const bool isShort = par.PIXEL_RESOLUTION < cPicometres;
    traceValue(isShort ? "SetDivError_16   :" : "SetDivError_32   :", par.EncDividerError);
    if (write(drive, { { isShort ? eVX2_DividerError16 : eVX2_DividerError32, par.EncDividerError } }) != 0)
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

// Moves the area by `adjustment`, in 100 nm: whole pixels go into the limits, the rest into the offsets of the pulses.
u32 adjustAreaBorders(u16 drive, i32 adjustment)
{
    const tsInitPar& par = InitPar[drive];
    const i64 pixel = par.EncPixelPm;
    if (pixel == 0)
        return eERR_ParameterError;
    const long double picometres = static_cast<long double>(adjustment) * cPicometres;

    const i64 forwards = saturated<i64>(picometres + par.EncPulseShift_P);
    const bool isRoundedDown = forwards % pixel < 0;
    const i64 pixelsP = static_cast<i32>(forwards / pixel) - i64 { isRoundedDown };
    const i32 restP = static_cast<i32>(forwards % pixel + (isRoundedDown ? pixel : 0));
    Log::trace(cDebugInformation, "\nadjustAreaBorders(). (P%c)", isRoundedDown ? '<' : '0');

    const i64 backwards = saturated<i64>(picometres - par.EncPulseShift_N);
    const bool isRoundedUp = backwards % pixel > 0;
    const i64 pixelsN = static_cast<i32>(backwards / pixel) + i64 { isRoundedUp };
    const i32 restN = static_cast<i32>(backwards % pixel - (isRoundedUp ? pixel : 0));
    Log::trace(cDebugInformation, "(N%c)", isRoundedUp ? '<' : '0');

    const u32 error = write(drive, { { eVX2_PixelStart, pixelsP + par.EncMinPosition },
                                     { eVX2_PixelCompare, pixelsP + par.EncMinPosition - 1 },
                                     { eVX2_PixelCompare, pixelsP + par.EncMaxPosition } });
    const u32 result = error != 0 ? error : writeLimitsOfWayBack(drive, pixelsN);
    Log::trace(
        cDebugInformation,
        "\nadjustAreaBorders(%d). aAdjust: %lf [um], PixelAdjust+: %lld, PixelShift+: %lf [um], PixelAdjust-: %lld "
        ", PixelShift-: %lf [um]",
        drive, static_cast<double>(picometres / 1e6), pixelsP, restP / 1e6, pixelsN, restN / 1e6);
    setPulseOffsets(drive, par.EncPixelPm, restP, -restN);
    return result;
}

// --- The modes of the command ---

u32 setUpArea(const Command& command)
{
    return setEncoderEmulation_Mode0(command.drive, command.P1, command.P2, command.P3);
}

// P1 pixels between the two directions, and the delays of both.
u32 setUpWayBack(const Command& command)
{
    traceMode(command.P0);
    tsInitPar& par = InitPar[command.drive];
    par.PixelMin = static_cast<i32>(i64 { command.P1 } + par.EncMinPosition);
    par.PixelMax = static_cast<i32>(i64 { command.P1 } + par.EncMaxPosition);
    par.EncPulseDelay = toTicks(command.P2);
    par.EncPulseDelay_N = toTicks(command.P3);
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

// A pulse every P1 pm, wherever the axis is.
u32 setUpFreeRunning(const Command& command)
{
    traceMode(command.P0);
    const u16 drive = command.drive;
    const i32 pixel = toIncrements(drive, command.P1).value_or(0);
    if (pixel == 0)
        return eERR_ParameterError;
    tsInitPar& par = InitPar[drive];
    par.PixelSize = pixel;
    par.EncDivider = static_cast<u16>(pixel / cPicometres - 1);
    par.EncDividerError = static_cast<u32>(pixel % cPicometres);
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

// Pulses by the clock, with the delay P2.
u32 setUpFixedFrequency(const Command& command)
{
    tsInitPar& par = InitPar[command.drive];
    if (par.EncCountFreq == 0)
        return eERR_ParameterError;
    par.EncLegacyMode = 1;
    const i32 divider = saturated<i32>(cCounterClock / par.EncCountFreq);
    const i32 delay = toTicks(command.P2);
    tryToWrite(
        command.drive,
        { { eVX2_OutputMode, cModeFixedFrequency }, { eVX2_CountFrequency, divider }, { eVX2_PulseDelay, delay } });
    const u32 result = write(command.drive, { { eVX2_EncoderControl, cLoadCounter } });
    Log::trace(cDebugInformation, "\nI L40. SetENC(%d). Mode-3. Mode: 0x%x, Devider: %d, Delay: %d, Result: 0x%x",
               command.drive, cModeFixedFrequency, divider, delay, result);
    return result;
}

u32 setUpOutputMode(const Command& command)
{
    const u32 result = setOutputMode(command.drive, command.P1);
    Log::trace(cDebugInformation, "\nI L40. SetENC(%d). Mode-4. P1: %d, Result: %x", command.drive, command.P1, result);
    return result;
}

u32 setUpPulseShifts(const Command& command)
{
    traceMode(command.P0);
    Log::trace(cDebugInformation, "\neCMD_setEncoderEmulationParameter. Mode-5. P1: %d, P2: %d, P3: %d", command.P1,
               command.P2, command.P3);
    InitPar[command.drive].EncPulseShift_P = command.P2;
    InitPar[command.drive].EncPulseShift_N = command.P3;
    return setPulseOffsets(command.drive, command.P1, command.P2, command.P3);
}

u32 setUpBorders(const Command& command)
{
    traceMode(command.P0);
    return adjustAreaBorders(command.drive, command.P1);
}

// By P0.
constexpr u32 (*cModes[])(const Command&) = { setUpArea,       setUpWayBack,     setUpFreeRunning, setUpFixedFrequency,
                                              setUpOutputMode, setUpPulseShifts, setUpBorders };

bool reportsRemainder(u16 drive)
{
    return InitPar[drive].EncLegacyMode == 0 && InitPar[drive].EncVersion != 0;
}

} // namespace

int unitOfPixels(const tsInitPar& par)
{
    return par.PIXEL_RESOLUTION == 1000 ? 100 : par.PIXEL_RESOLUTION == 100 ? 1000 : 1;
}

u32 setEncoderEmulation_Mode0(u16 drive, i32 pixelSize, i32 areaStart, i32 areaEnd)
{
    traceMode(0);
    if (const u32 error = DV::DCMD_isReadyToGo(drive))
        return error;
    tsInitPar& par = InitPar[drive];
    const i32 size = pixelSize >= 1 ? pixelSize : saturated<i32>(10.0L * par.PIXEL_RESOLUTION);
    const std::optional<i32> pixel = pixelInPicometres(par, size);
    const std::optional<i64> start = toPosition(drive, areaStart), end = toPosition(drive, areaEnd);
    if (!pixel)
        return eERR_ParameterError;
    if (!start || !end)
        return eERR_PositionOutOfLimits;

    tryToWrite(drive, { { eVX2_OutputMode, par.EncMode },
                        { eVX2_PulseWidth, par.EncPulseWidth },
                        { eVX2_PulseDelay, par.EncPulseDelay },
                        { eVX2_PulseDelay_N, par.EncPulseDelay_N },
                        { eVX2_CountFrequency, par.EncCountFreq } });
    setScanningVelocity(drive, pixelSize);
    par.PixelSize = size;
    par.EncPixelPm = *pixel;
    par.EncAreaStart = *start;
    par.EncAreaEnd = *end;
    const i64 nextPixel = layGrid(par, wholeIncrements(dataOf(drive).pg_s_dest), *toIncrements(drive, areaStart),
                                  *toIncrements(drive, areaEnd));
    traceSettings(par);

    Steps steps;
    steps.then(approachArea, drive, nextPixel).then(writeLimitsOfWayBack, drive, 0);
    traceValue("PixelMin        :", par.PixelMin);
    traceValue("PixelMax        :", par.PixelMax);
    steps.then(writeGrid, drive);
    tracePixels(par);
    if (par.EncPulseShift_N != 0 || par.EncPulseShift_P != 0)
        setPulseOffsets(drive, par.EncPixelPm, saturated<i32>(std::round(par.EncPulseShift_P)),
                        saturated<i32>(std::round(par.EncPulseShift_N)));
    par.EncParamApplied = 1;
    return steps.result();
}

// --- Commands ---

u32 setUpEncoder(const Command& command)
{
    tsInitPar& par = InitPar[command.drive];
    Log::trace(cDebugInformation, "\nI L40. SetENC_V1. Start");
    par.EncLegacyMode = 0;
    const u32 probe = write(command.drive, { { eVX2_RemainderMax, 0 } });
    par.EncVersion = probe == 0;
    Log::trace(cDebugInformation, "\nI L40. SetENC. EncoderVersion: %d, Result: %d", par.EncVersion, probe);
    if (const u32 error = DV::DCMD_clearError(command.drive))
        return error;
    const u32 result = command.P0 < std::size(cModes) ? cModes[command.P0](command) : u32 { eERR_ParameterError };
    Log::trace(cDebugInformation, "\nI L40. SetENC-V3. ends. Result: %d ", result);
    return result;
}

// An area is given by its start and its number of pixels; its end comes back as the first result.
u32 setUpEncoderV2(const Command& command)
{
    if (command.P0 != 0)
        return setUpEncoder(command);
    Log::trace(cDebugInformation, "\nI L40. SetENC_V2. get p1: %d, p2: %d, p3: %d", command.P1, command.P2, command.P3);
    const i64 picometres = cPicometres * command.P2 + i64 { command.P3 } * command.P1;
    const i64 end = picometres / cPicometres + (picometres % cPicometres != 0);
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
