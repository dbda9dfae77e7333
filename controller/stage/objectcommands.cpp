// The commands that read or write single objects of the drive: its pulse generator, its versions, or any by number.
#include "commands.h"

#include "commandline.h"
#include "encoderobjects.h"
#include "errorcodes.h"
#include "log.h"
#include "mathematics.h"
#include "vx2.h"

#include <algorithm>

namespace NLxc40 {

namespace {

using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

constexpr i64 cTicksInDelay = 48;
constexpr i64 cLongestDelay = 0x1FFE;
constexpr u32 cLastPulseMode = 2;
constexpr i64 cLargestDivider = 4095;
constexpr u16 cTakeOutputMode = 0x8000; // in the encoder's control word

constexpr i32 cModuleVersion = 3 << 16 | 0 << 8 | 3;
enum EVersion { eVersion_Module, eVersion_Firmware, eVersion_Fpga };

u32 readResult(u16 drive, u16 object)
{
    i16 value = 0;
    const u32 result = NVX2::getVX2ObjectBySize(drive, object, sizeof value, &value);
    statusOf(drive).result_1 = value;
    return result;
}

u32 reportVersion(u16 drive, EDriveObject ident, const char* name)
{
    const DriveVersion read = readVersion(drive, ident);
    statusOf(drive).result_1 = read.ident;
    statusOf(drive).result_2 = read.version;
    Log::trace(cDebugInformation, "\neCMD_readVersionInfo: Drive: %x, %s_Ident: %x, %s_Version: %x\n", drive, name,
               read.ident, name, read.version);
    return read.error;
}

} // namespace

DriveVersion readVersion(u16 drive, EDriveObject ident)
{
    DriveVersion read;
    NVX2::getVX2ObjectBySize(drive, ident, sizeof read.ident, &read.ident);
    read.error = NVX2::getVX2ObjectBySize(drive, ident + 1, sizeof read.version, &read.version);
    return read;
}

u32 setOutputMode(u16 drive, i32 mode)
{
    const u32 error = NVX2::setVX2Object(drive, eVX2_OutputMode, static_cast<i16>(mode));
    return error != 0 ? error : NVX2::setVX2Object(drive, eVX2_EncoderControl, cTakeOutputMode);
}

// --- Pulse generator ---

u32 setPulseDelay(const Command& command)
{
    const i64 delay = command.P1 * cTicksInDelay;
    if (delay >= 0 && delay <= cLongestDelay)
        return NVX2::setVX2Object(command.drive, eVX2_PulseDelay, static_cast<i32>(delay));
    Log::trace(cDebugErrors, "\nERR  LXC40. No valid Delay Value");
    return eERR_WrongParameterValue;
}

u32 setPulseMode(const Command& command)
{
    if (static_cast<u32>(command.P1) <= cLastPulseMode)
        return NVX2::setVX2Object(command.drive, eVX2_PulseMode, command.P1);
    Log::trace(cDebugErrors, "\nERR  LXC40. No valid Pulse Mode");
    return eERR_WrongParameterValue;
}

// P1 pulses, the first at P2 and the last at P3. A pitch above the largest divider gets that one.
u32 setPulseData(const Command& command)
{
    const tsInitPar& par = InitPar[command.drive];
    const i64 way = limited((i128 { command.P3 } - command.P2) * par.p_factor * wholeIncrements(par.s_factor));
    const i64 divider = command.P1 > 1 ? magnitude(way / (command.P1 - 1)) - 1 : -1;
    if (divider < 0) {
        Log::trace(cDebugInformation, "\nI: LXC40. No valid Divider");
        return eERR_WrongParameterValue;
    }
    Log::trace(cDebugInformation, "\nI: LXC40. Divider: %llx", divider);
    return NVX2::setVX2Object(command.drive, eVX2_Divider, static_cast<i32>(std::min(divider, cLargestDivider)));
}

u32 setPulseOutputMode(const Command& command)
{
    const bool fits = NVX2::allFit({ { eVX2_OutputMode, command.P1 } });
    const u32 result = fits ? setOutputMode(command.drive, command.P1) : eERR_WrongParameterValue;
    Log::trace(cDebugInformation, "\nI: LXC40. eCMD_setPulsOutputMode. Drive: %d, P1: %d, Result: %x", command.drive,
               command.P1, result);
    return result;
}

// --- Questions, and any object of two bytes ---

u32 getEncoderState(const Command& command)
{
    constexpr struct {
        EDriveObject object;
        const char* name;
    } cChoices[] = { { eVX2_EncoderState, "State" },
                     { eVX2_Remainder, "Reminder_Act" },
                     { eVX2_RemainderMax, "Reminder_Max" } };
    const auto& choice = cChoices[command.P0 < std::size(cChoices) ? command.P0 : 0];
    const u32 result = readResult(command.drive, choice.object);
    Log::trace(cDebugInformation, "\neCMD_getEncoderState: Drive: %x, %s: %x\n", command.drive, choice.name,
               statusOf(command.drive).result_1);
    return result;
}

u32 readDriveObject(const Command& command)
{
    const u16 object = static_cast<u16>(command.P1);
    const u32 result = readResult(command.drive, object);
    Log::trace(cDebugInformation, "\neCMD_readVX2_Object: Drive: %x, Id: %d, Value: %d\n", command.drive, object,
               statusOf(command.drive).result_1);
    return result;
}

u32 writeDriveObject(const Command& command)
{
    const u16 object = static_cast<u16>(command.P1);
    const i16 value = static_cast<i16>(command.P2);
    Log::trace(cDebugInformation, "\neCMD_writeVX2_Object: Drive: %x, Id: %d, Value: %d\n", command.drive, object,
               value);
    return NVX2::setVX2ObjectBySize(command.drive, object, sizeof value, &value);
}

u32 readVersionInfo(const Command& command)
{
    switch (command.P1) {
    case eVersion_Module:
        statusOf(command.drive).result_1 = cModuleVersion;
        Log::trace(cDebugInformation, "\neCMD_readVersionInfo: PQ2: %x\n", cModuleVersion);
        return 0;
    case eVersion_Firmware:
        return reportVersion(command.drive, eVX2_FirmwareIdent, "FW");
    case eVersion_Fpga:
        return reportVersion(command.drive, eVX2_FpgaIdent, "FPGA");
    default:
        return 0;
    }
}

} // namespace NLxc40
