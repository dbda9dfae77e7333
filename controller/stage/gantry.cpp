// Names the master and the slave of a gantry, couples the two, and switches them on and off.
#include "gantry.h"

#include "commandline.h"
#include "commands.h"
#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "gantrylevel.h"
#include "log.h"
#include "mailbox.h"
#include "steps.h"

namespace NLxc40 {

namespace {

using namespace DV;
using NCmdLine::cDebugInformation;

void dissolveGantry(u16 master)
{
    const std::optional<u16> slave = gantrySlaveOf(master);
    localsOf(master).Gantry = 0;
    localsOf(master).GantryAxisId = cNoGantrySlave;
    clearState(master, eFLG_Gantry);
    if (!slave)
        return;
    clearState(*slave, eFLG_Slave);
    DV::forgetLevel(*slave);
    if (hasFlag(dataOf(master), TG::cDFR_GantryMaster)) // a failed homing or a fault reaction has left it coupled
        DV::DCMD_setGantryMode(DV::eGantry_Release, master, *slave);
}

// Switched off, the two may have drifted apart.
u32 alignAndCouple(u16 master, u16 slave)
{
    Steps steps;
    steps.pause(100);
    Log::trace(cDebugInformation, "\n  ... LXC40. Start-Pos");
    steps.then(bringToMaster, slave, master).pause(200);
    Log::trace(cDebugInformation, "\n  ... LXC40. Pos result: %x", steps.result());
    steps.then(coupleGantry, master, slave);
    Log::trace(cDebugInformation, "\n  ... LXC40. Gantry result: %x", steps.result());
    return steps.result();
}

} // namespace

// --- Naming ---

std::optional<u16> gantrySlaveOf(u16 drive)
{
    const u8 slave = localsOf(drive).GantryAxisId;
    if (localsOf(drive).Gantry == 0 || slave >= cMailboxDrives)
        return {};
    return slave;
}

std::optional<u16> gantryMasterOf(u16 drive)
{
    for (u16 master = 0; master < NoOfLXC40Drives; ++master)
        if (master != drive && gantrySlaveOf(master) == drive)
            return master;
    return {};
}

std::array<u16, 2> withSlave(u16 drive)
{
    return { drive, gantrySlaveOf(drive).value_or(drive) };
}

void nameGantry(u16 drive)
{
    if (const std::optional<u16> slave = gantrySlaveOf(drive);
        slave && *slave < drive && gantrySlaveOf(*slave) == drive)
        localsOf(drive).Gantry = 0; // of two that name each other, the first is the master
    if (const std::optional<u16> slave = gantrySlaveOf(drive)) {
        Log::trace(cDebugInitialisation, "\nI: LXC40. GantryMaster: %d, Slave: %d", drive, *slave);
        setState(drive, eFLG_Gantry);
        setState(*slave, eFLG_Slave);
    }
}

// Only names the pair: switching on or homing couples it.
u32 setGantryMode(const Command& command)
{
    const u16 master = command.drive, slave = command.P0;
    const bool on = command.P1 == cOn;
    if (!isServed(slave) || (on && slave == master))
        return eERR_IllegalDriveNo;
    if (hasState(master, eFLG_On) || hasState(slave, eFLG_On))
        return eERR_PowerStageOn;
    if (on ? gantrySlaveOf(master) == slave : !gantrySlaveOf(master))
        return 0;
    if (on && (gantryMasterOf(master) || gantryMasterOf(slave) || gantrySlaveOf(slave)))
        return eERR_GantrySlave; // a slave has one master, and none of its own
    const Lead lead(master, maskOf(master) | (on ? maskOf(slave) : 0), eFor_Command);
    if (lead.refusal() != 0)
        return lead.refusal();
    dissolveGantry(master);
    if (on) {
        localsOf(master).GantryAxisId = command.P0;
        localsOf(master).Gantry = 1;
        setState(master, eFLG_Gantry);
        setState(slave, eFLG_Slave);
    }
    return 0;
}

// --- Coupling ---

u32 bringToMaster(u16 slave, u16 master)
{
    if (const u32 error = DCMD_isGantryOk(master, slave))
        return error;
    const KeptLevel level(slave);
    const WithoutLimits limits(slave);
    return moveTo(slave, DCMD_getSetPointPosition(master));
}

u32 coupleGantry(u16 master, u16 slave)
{
    const u32 error = DCMD_isGantryOk(master, slave);
    return error != 0 ? error : DCMD_setGantryMode(eGantry_Couple, master, slave);
}

// --- Switching ---

u32 turnOffGantry(u16 master, u16 slave)
{
    Log::trace(cDebugDetails, "\n  ... LXC40. Turn-Off-Gantry, Master: %d, Slave: %d", master, slave);
    const u32 masterError = turnOff(master);
    const u32 slaveError = turnOff(slave);
    DCMD_setGantryMode(eGantry_SwitchOff, master, slave);
    DCMD_clearError(master);
    DCMD_clearError(slave);
    return masterError != 0 ? masterError : slaveError;
}

u32 turnOnGantry(bool on, u16 master, u16 slave)
{
    if (const u32 error = checkPartner(master, slave))
        return error;
    turnOffGantry(master, slave);
    if (!on)
        return 0;
    if (!DCMD_isVX2ErrorFlagSet(slave)) // else the host would read 0 from one that is still hot
        clearShownFault(slave, leaderOf(master), 0);

    Log::trace(cDebugDetails, "\nI: LXC40, Turn-On-Gantry");
    if (!hasState(master, eFLG_Cal) || !hasState(slave, eFLG_Cal))
        return eERR_NotCalibrated;
    const u32 result =
        Steps().then(DCMD_turnOn, master, 0).then(DCMD_turnOn, slave, 0).then(alignAndCouple, master, slave).result();
    for (const u16 drive : { slave, master }) {
        if (result == 0)
            setState(drive, eFLG_On);
        else
            DCMD_turnOff(drive);
    }
    holdTarget(slave);
    Log::trace(cDebugInformation, "\n  ... LXC40. Turn-On/Off-Gantry. Result: %x", result);
    return result;
}

} // namespace NLxc40
