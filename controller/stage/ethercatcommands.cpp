// The commands that work on entries of the EtherCAT process image. P0 is the slave, P1 the index, P2 the sub-index.
#include "commands.h"

#include "CECatMaster.h"
#include "commandline.h"
#include "eeprom.h"
#include "errorcodes.h"
#include "focuscontrol.h"
#include "log.h"
#include "typeplate.h"

namespace NLxc40 {

namespace {

using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;
using NECatMaster::Entry;

// Of the distance sensor, unless the command names others.
constexpr u16 cSensorIndex = 0x3001;
constexpr u16 cSensorSubIndex = 1;
constexpr u16 cOutputAboveInput = 0x100;

bool hasOptionModule(const char* command)
{
    if (NCmdLine::sCmdLine.bEthercatMaster && iCEEProm.isAvailable(eDT_OptionA))
        return true;
    Log::trace(cDebugErrors, "\n%s: error: 'option module not found!'\n", command);
    return false;
}

template<typename Access>
u32 withEntry(const Command& command, const char* name, Access access)
{
    if (!hasOptionModule("eCMD_getECatObject"))
        return eERR_NoOptionModule;
    const u16 index = static_cast<u16>(command.P1), subIndex = static_cast<u16>(command.P2);
    const std::optional<Entry> entry = piCECatMaster->getEntry(command.P0, index, subIndex);
    if (!entry) {
        clearResults(command.drive);
        Log::trace(cDebugInformation, "\n%s: error: 'object not found!' Device: %d, ObjectId: %d, SubIndex: %d\n", name,
                   command.P0, index, subIndex);
        return eERR_ObjectNotFound;
    }
    if (piCECatMaster->getState() != NECatMaster::eECM_Operating) {
        clearResults(command.drive);
        return eERR_EtherCatInactive;
    }
    const i32 value = access(*entry);
    statusOf(command.drive).result_2 = 0;
    Log::trace(cDebugInformation, "\n%s: Device: %d, ObjectId: 0x%x, SubIndex: %d, Value: %d, Addr: %08x\n", name,
               command.P0, index, subIndex, value, static_cast<u32>(reinterpret_cast<uintptr_t>(entry->address)));
    return 0;
}

std::optional<Entry> findForFocus(const char* role, u8 device, u16 index, u16 subIndex)
{
    const std::optional<Entry> entry = piCECatMaster->getEntry(device, index, subIndex);
    if (!entry)
        Log::trace(cDebugErrors,
                   "\neCMD_doFocusControl: error: '%s object not found!' Device: %d, ObjectId: 0x%x, SubIndex: %d",
                   role, device, index, subIndex);
    return entry;
}

} // namespace

u32 getECatObject(const Command& command)
{
    return withEntry(command, "eCMD_getECatObject",
                     [&](const Entry& entry) { return statusOf(command.drive).result_1 = entry.read(); });
}

u32 setECatObject(const Command& command)
{
    return withEntry(command, "eCMD_setECatObject", [&](const Entry& entry) {
        entry.write(command.P3);
        return command.P3;
    });
}

// Here P1 holds two indices: that of the sensor, and above it that of the output for the position.
u32 doFocusControl(const Command& command)
{
    clearResults(command.drive);
    if (!hasOptionModule("eCMD_doFocusControl"))
        return eERR_NoOptionModule;
    const u16 namedInput = static_cast<u16>(command.P1), namedOutput = static_cast<u16>(command.P1 >> 16);
    const u8 device = namedInput != 0 ? command.P0 : 0;
    const u16 input = namedInput != 0 ? namedInput : cSensorIndex;
    const u16 subIndex = namedInput != 0 ? command.P2 & 0xF : cSensorSubIndex;

    const std::optional<Entry> sensor = findForFocus("input", device, input, subIndex);
    if (!sensor)
        return eERR_ObjectNotFound;
    const std::optional<Entry> output =
        findForFocus("output", device, namedOutput != 0 ? namedOutput : input + cOutputAboveInput, subIndex);
    return output ? doCMD_adjustFocus(command.drive, *sensor, *output, command.P3) : u32 { eERR_ObjectNotFound };
}

} // namespace NLxc40
