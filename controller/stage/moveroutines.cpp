// Starting moves, waiting for their end, and stopping them.
#include "driveroutines.h"

#include "commandline.h"
#include "drive.h"
#include "errorcodes.h"
#include "log.h"
#include "machinestop.h"
#include "mailbox.h"
#include "mathematics.h"
#include "realtime.h"
#include "work.h"

namespace NLxc40 {

namespace {

using namespace DV;
using namespace TG;
using NCmdLine::cDebugInformation;

bool isCancelled(u16 task)
{
    return isCancelRequested(task) || commandCode(task) == eCMD_doNothing;
}

u32 waitForArrival(Goals goals, u16 task, Goals held = {})
{
    for (;; RealTime::RT_waitNextNRTCycle()) {
        std::optional<u32> outcome = outcomeOfMove(goals);
        if (const u32 loss = outcome.value_or(0) == 0 ? outcomeOfMove(held).value_or(0) : 0)
            outcome = loss;
        if (hasLostADrive(task) || (!outcome && isCancelled(task)))
            return eERR_CommandCanceled;
        if (outcome)
            return *outcome;
    }
}

// A vector doesn't move a drive for less than an increment.
bool isThere(u16 drive, i64 target)
{
    return wholeIncrements(limited(i128 { target } - DCMD_getSetPointPosition(drive))) == 0;
}

std::optional<u32> outcomeOf(const Goal& goal)
{
    const tsDriveData& data = dataOf(goal.drive);
    const u32 outcome = DCMD_isInPosition(goal.drive);
    if (outcome == eERR_False && !hasFlag(data, cDFR_IsCalibrated) && data.sg_function == SG_STATE_Hold)
        return eERR_NotCalibrated;
    if (outcome == eERR_ActualPositionNotDestinationPosition) // somebody else has stopped it
        return outcome;
    if (hasFlag(data, cDFR_PowerStageOff)) // the host can switch one off that stands at its goal
        return eERR_PowerStageOff;
    if (outcome == 0)
        return isThere(goal.drive, goal.target) ? eERR_None : eERR_ActualPositionNotDestinationPosition;
    return {};
}

} // namespace

SavedProfile::SavedProfile(u16 itsDrive)
    : drive(itsDrive),
      velocity(DCMD_getTargetVelocity(drive)),
      acceleration(DCMD_getAcceleration(drive)),
      jerk(DCMD_getJerk(drive))
{
}

// Past the setters: they refuse some values that a parameter file can give.
void SavedProfile::restore() const
{
    tsDriveData& data = dataOf(drive);
    data.pg_v_spt = velocity;
    data.pg_a_spt = acceleration;
    data.pg_j_spt = jerk;
}

void waitForEndOfWork(u16 drives)
{
    for (const u16 drive : drivesIn(drives))
        for (const u16 each : withSlave(drive))
            while (isLeavingWork(each))
                RealTime::RT_waitNextNRTCycle();
}

void holdDrives(Drives drives)
{
    for (const u16 drive : drives)
        DCMD_doHold(drive);
    for (const u16 drive : drives)
        waitForGenerator(drive);
}

// --- Moves ---

std::optional<u32> outcomeOfMove(Goals goals)
{
    for (const Goal& goal : goals)
        if (const u32 error = DCMD_getError(goal.drive))
            return error;
    bool areThere = true;
    for (const Goal& goal : goals) {
        const std::optional<u32> outcome = outcomeOf(goal);
        if (outcome.value_or(0) != 0)
            return outcome;
        areThere = areThere && outcome;
    }
    return areThere ? std::optional<u32>(0) : std::nullopt;
}

u32 moveTo(u16 drive, i64 target, EMachineStop machineStop)
{
    const auto isStopped = [=] { return machineStop == eMachineStop_Heeded && isMachineStop(drive); };
    if (isStopped())
        return doFaultReaction(drive);
    if (const u32 error = DCMD_startPositioning(drive, target, 0))
        return error;
    for (; !isCancelRequested(drive); RealTime::RT_waitNextNRTCycle()) {
        if (const std::optional<u32> outcome = outcomeOfMove({ { drive, target } }))
            return *outcome;
        if (!isStopped())
            continue;
        if (hasFaultReaction(drive))
            return doFaultReaction(drive);
        forgetMachineStop(drive); // it runs on to its end
    }
    stopAndWait({ drive }, eStop_Profile);
    return eERR_CommandCanceled;
}

u32 PQ2_doPositioning(u16 drive, i64 target, i64 velocity, u16 task, Goals held)
{
    Log::trace(cDebugInformation, "\nPQ2_doPositioning(%d). S: %lld\n", drive, wholeIncrements(target));
    if (hasLostADrive(task))
        return eERR_CommandCanceled;
    const u32 error = DCMD_startPositioningAt(drive, target, velocity);
    return error != 0 ? error : waitForArrival({ { drive, target } }, task, held);
}

u32 PQ2_doVector(u16 drive1, u16 drive2, i64 target1, i64 target2, i64 velocity, u16 task)
{
    Log::trace(cDebugInformation, "\nPQ2_doVector(%d,%d). Y: %lld, X: %lld", drive1, drive2, wholeIncrements(target1),
               wholeIncrements(target2));
    if (!hasLostADrive(task))
        holdDrives({ drive1, drive2 });
    if (hasLostADrive(task)) // also in that cycle
        return eERR_CommandCanceled;
    const u32 error = startVector(drive1, drive2, target1, target2, velocity);
    return error != 0 ? error : waitForArrival({ { drive1, target1 }, { drive2, target2 } }, task);
}

u32 PQ2_startMeander(u16 drive1, u16 drive2)
{
    const u32 error = DCMD_startMeander(drive1);
    return error != 0 ? error : DCMD_startMeander(drive2);
}

// --- Stops ---

// An error of the drive doesn't end its ramp, and holding it before that would stop it dead.
void waitForStop(u16 drive)
{
    waitForGenerator(drive);
    while (dataOf(drive).sg_function == SG_STATE_Stop && DCMD_waitStopped(drive) != 0)
        RealTime::RT_waitNextNRTCycle();
}

void stopAndWait(Drives drives, int kind)
{
    for (const u16 drive : drives)
        startStop(drive, kind);
    for (const u16 drive : drives)
        waitForStop(drive);
    for (const u16 drive : drives)
        DCMD_waitSpeedZero(drive);
    holdDrives(drives);
}

} // namespace NLxc40
