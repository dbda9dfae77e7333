// From a drive in any state to one that is on, homed and compensated. The pauses let the drives settle.
#include "driveroutines.h"

#include "axiscompensation.h"
#include "commandline.h"
#include "drive.h"
#include "errorcodes.h"
#include "gantrylevel.h"
#include "homing.h"
#include "log.h"
#include "machinestop.h"
#include "mailbox.h"
#include "mathematics.h"
#include "powerorders.h"
#include "steps.h"

namespace NLxc40 {

namespace {

using namespace DV;
using namespace TG;
using NCmdLine::cDebugInformation;

constexpr int cShortPause = 10; // ms
constexpr int cLongPause = 100;

u32 switchOff(u16 drive)
{
    const u32 result = DCMD_turnOff(drive);
    clearState(drive, eFLG_Cal | eFLG_On);
    return result;
}

void prepare(Steps& steps, Drives drives)
{
    for (const u16 drive : drives)
        steps.then(switchOff, drive);
    for (const u16 drive : drives)
        steps.then(DCMD_clearError, drive);
    for (const u16 drive : drives) {
        clearShownFault(drive, leaderOf(drive), 0); // the host has had time to read it since the homing came
        steps.then(loadCompensationTable, drive);
        DCMD_clearFlags(drive, cDFR_VelocityZero | cDFR_InPosition | cDFR_IsCalibrated | cDFR_VX2Fault
                                   | cDFR_CompensationEnabled);
        clearState(drive, eFLG_Cal | eFLG_On);
    }
}

u32 park(u16 drive, i64 position)
{
    return InitPar[drive].cal_NoParkPosition == 0 ? moveTo(drive, position) : 0;
}

u32 compensate(u16 drive)
{
    const u32 result = enableCompensationTable(drive, true);
    DCMD_setFlags(drive, cDFR_CompensationEnabled);
    return result;
}

u32 finish(Steps& steps, Drives drives)
{
    for (const u16 drive : drives)
        steps.then(compensate, drive);
    const bool staysOn = isOnSince(*drives.begin()); // a gantry as a whole
    for (const u16 drive : drives) {
        if (!steps.hasFailed())
            setState(drive, eFLG_Cal | eFLG_On);
        else if (staysOn)
            setState(drive, eFLG_On); // the next cycle takes it back from one that is off
        else
            DCMD_turnOff(drive);
        holdTarget(drive);
    }
    return steps.result();
}

u32 calibrateDrive(u16 drive, i64 position)
{
    Steps steps;
    prepare(steps, { drive });
    awaitNextStop(drive);
    steps.then(DCMD_turnOn, drive, 0).pause(cShortPause);
    steps.then(DCMD_isReadyToMove, drive)
        .then(DCMD_isCancel, drive)
        .then(DCMD_doHoming, drive, 0, 0)
        .pause(cShortPause);
    steps.then(park, drive, position).pause(cShortPause);
    return finish(steps, { drive });
}

// --- Gantry ---

// They are coupled and homed as they stand.
void homeAsPair(Steps& steps, u16 master, u16 slave, ESkew skew)
{
    steps.then(DCMD_setGantryMode, eGantry_SwitchOff, master, slave);
    steps.then(DCMD_turnOn, master, 0).pause(cLongPause).then(DCMD_turnOff, master, 0).pause(cLongPause);
    steps.then(DCMD_turnOn, slave, 0).pause(cLongPause).then(DCMD_turnOn, master, 0).pause(cLongPause);
    const i64 difference = limited(i128 { DCMD_getSetPointPosition(slave) } - DCMD_getSetPointPosition(master));
    steps.then(DCMD_setReferenceOffset, slave, difference).pause(cLongPause);
    steps.then(coupleGantry, master, slave).pause(cShortPause);
    steps.then(DCMD_isCancel, master).then(DCMD_doHoming, master, skew, 0).pause(cShortPause);
}

u32 checkAdjustment(const tsDriveData& slave)
{
    if (slave.cal_MaximumAdjust == 0 || magnitude(slave.s_adjust) < slave.cal_MaximumAdjust)
        return 0;
    Log::trace(NCmdLine::cDebugErrors, "\nLxc40.Calibrate. Adjustment too big. Adjust: %lld, Allowed: %lld",
               wholeIncrements(slave.s_adjust), wholeIncrements(slave.cal_MaximumAdjust));
    return eERR_AdjustmentTooBig;
}

// Homing has measured how far askew they are: the slave alone goes that way.
void level(Steps& steps, u16 master, u16 slave)
{
    const i64 adjustment = dataOf(slave).s_adjust;
    Log::trace(cDebugInformation, "\nLxc40.Calibrate. Adjust Slave Axis");
    steps.then(DCMD_setGantryMode, eGantry_SwitchOff, master, slave).pause(cShortPause);
    steps.then(DCMD_setReferenceOffset, slave, -adjustment);
    Log::trace(cDebugInformation, "\nLxc40.Calibrate. Adjust Slave Axis: %lld", -wholeIncrements(adjustment));
    steps.pause(cShortPause);
    steps.then(DCMD_turnOn, master, 0).pause(cShortPause).then(DCMD_turnOn, slave, 0).pause(cShortPause);
    steps.then(bringToMaster, slave, master).pause(cShortPause);
    steps.then(coupleGantry, master, slave).pause(cShortPause);
    if (!steps.hasFailed())
        setLevel(slave, skewOf(master, slave));
}

u32 calibrateGantry(u16 master, u16 slave, i64 position)
{
    if (const u32 error = checkPartner(master, slave))
        return error;
    Steps steps;
    prepare(steps, { master, slave });
    const bool hasOwnReference = getDriveInitDataPointer(slave)->cal_ReferenceOffset != 0;
    homeAsPair(steps, master, slave, hasOwnReference ? eSkew_IsLeftToTheCaller : eSkew_AsWhenLevel);
    if (hasOwnReference) {
        const u32 tooBig = checkAdjustment(dataOf(slave));
        steps.then([=] { return tooBig; });
        if (tooBig == 0)
            level(steps, master, slave);
    }
    statusOf(master).result_2 = static_cast<i32>(wholeIncrements(dataOf(slave).s_adjust));
    if (!steps.hasFailed())
        clearShownError(slave);
    steps.then(park, master, position);
    return finish(steps, { master, slave });
}

} // namespace

u32 Calibrate(u16 drive, i64 position)
{
    const Lead lead(leaderOf(drive), maskOf(drive), eFor_Homing);
    if (lead.refusal() != 0)
        return lead.refusal();
    return unlessOffSince(drive, [=] {
        const std::optional<u16> slave = gantrySlaveOf(drive);
        return slave ? calibrateGantry(drive, *slave, position) : calibrateDrive(drive, position);
    });
}

} // namespace NLxc40
