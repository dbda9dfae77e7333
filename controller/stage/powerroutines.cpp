// Switching drives on and off, and asking how they are.
#include "driveroutines.h"

#include "drive.h"
#include "errorcodes.h"
#include "mailbox.h"
#include "powerorders.h"

#include <algorithm>

namespace NLxc40 {

namespace {

using namespace DV;

// The error, too, for a drive that isn't served.
template<typename Question>
u32 unlessAll(u16 mask, u32 error, Question isTrue)
{
    u16 good = 0;
    for (const u16 drive : drivesIn(mask))
        good |= isTrue(drive) ? maskOf(drive) : 0;
    return good == mask ? 0 : error;
}

bool isInPosition(u16 drive)
{
    return DCMD_isInPosition(drive) == 0;
}

bool isOff(u16 drive)
{
    return DCMD_isFlagSet(drive, TG::cDFR_PowerStageOff);
}

u32 turnOn(u16 drive)
{
    switchGearOff(drive);
    if (const std::optional<u16> slave = gantrySlaveOf(drive))
        return turnOnGantry(true, drive, *slave);
    const std::optional<u16> master = gantryMasterOf(drive);
    const bool isMasterOn = master && DCMD_isDriveOk(*master) == 0 && !isOffLast(*master);
    if (isMasterOn && leaderOf(drive) != drive && DCMD_isDriveOk(drive) == 0)
        return 0; // it is on with its master. Off for a moment, it would take that down, and both references with it.
    if (master && isOff(*master)) // a fault or a failed homing has left them coupled
        DCMD_setGantryMode(eGantry_Release, *master, drive);
    const u32 result = DCMD_turnOn(drive);
    // A master that was switched off meanwhile would keep the slave from reacting by itself.
    if (master && (isOff(*master) || isOffLast(*master)))
        DCMD_setGantryMode(eGantry_Release, *master, drive);
    if (result == 0)
        setState(drive, eFLG_On);
    return result;
}

} // namespace

u32 checkPartner(u16 drive, i64 partner)
{
    return isServed(partner) && partner != drive ? eERR_None : eERR_IllegalDriveNo;
}

// Whichever drive is named as the master is stopped dead if it moves, so the drive names itself.
void switchGearOff(u16 drive)
{
    if (!hasState(drive, eFLG_Gear))
        return;
    clearState(drive, eFLG_Gear);
    DCMD_setGearMode(0, drive, 0, drive, 0, 0, 0, 0);
}

u32 turnOff(u16 drive)
{
    const u32 result = DCMD_turnOff(drive);
    clearState(drive, eFLG_On);
    return result;
}

u32 PQ2_turnOn(u16 drive)
{
    return unlessOffSince(drive, [=] { return turnOn(drive); });
}

u32 PQ2_turnOff(u16 drive)
{
    if (isOnSince(drive))
        return 0;
    switchGearOff(drive);
    const std::optional<u16> slave = gantrySlaveOf(drive);
    return slave ? turnOffGantry(drive, *slave) : turnOff(drive);
}

// --- Orders ---

void noteOffWithSlave(u16 drive)
{
    for (const u16 each : withSlave(drive))
        noteOff(each);
}

bool isAnyOffSince(u16 mask)
{
    const DriveList drives = drivesIn(mask);
    return std::any_of(drives.begin(), drives.end(), [](u16 drive) {
        const auto [master, slave] = withSlave(drive);
        return isOffSince(master) || isOffSince(slave);
    });
}

// --- Sets of drives ---

u32 PQ2_isTurnedOn(u16 mask)
{
    return unlessAll(mask, eERR_PowerStageOff, [](u16 drive) { return !isOff(drive); });
}

u32 PQ2_isInPosition(u16 mask)
{
    return unlessAll(mask, eERR_False, isInPosition);
}

u32 PQ2_isCalibrated(u16 mask)
{
    return unlessAll(mask, eERR_NotCalibrated, [](u16 drive) { return DCMD_isFlagSet(drive, TG::cDFR_IsCalibrated); });
}

bool PQ2_isFaulty(u16 mask)
{
    const DriveList drives = drivesIn(mask);
    return std::any_of(drives.begin(), drives.end(), DCMD_isVX2ErrorFlagSet);
}

u32 PQ2_stopDrives(u16 mask)
{
    for (const u16 drive : drivesIn(mask))
        DCMD_stopActualPosition(drive);
    return 0;
}

u32 PQ2_clearFaults(u16 mask, u16 task)
{
    for (const u16 drive : drivesIn(mask)) {
        clearShownFault(drive, task); // at once, or the first of several drives to be reset stops again for the others
        DCMD_clearError(drive);
        clearShownFault(drive, task);
    }
    return 0;
}

} // namespace NLxc40
