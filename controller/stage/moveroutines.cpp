// Starting moves, waiting for their end, and stopping them.
#include "driveroutines.h"

#include "commandline.h"
#include "drive.h"
#include "errorcodes.h"
#include "log.h"
#include "mailbox.h"
#include "mathematics.h"
#include "realtime.h"

namespace NLxc40 {

namespace {

using namespace DV;
using namespace TG;
using NCmdLine::cDebugInformation;

bool isCancelled(const u8* command)
{
    if (command == nullptr)
        return false;
    const u8 code = __atomic_load_n(command, __ATOMIC_RELAXED);
    return code == eCMD_cancelCommand || code == eCMD_doNothing;
}

u32 waitForArrival(Drives drives, const u8* command)
{
    for (;; RealTime::RT_waitNextNRTCycle()) {
        if (const std::optional<u32> outcome = outcomeOfMove(drives))
            return *outcome;
        if (isCancelled(command))
            return eERR_CommandCanceled;
    }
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
SavedProfile::~SavedProfile()
{
    tsDriveData& data = dataOf(drive);
    data.pg_v_spt = velocity;
    data.pg_a_spt = acceleration;
    data.pg_j_spt = jerk;
}

// One cycle is the rule, but a task can be woken while the cyclic one is late. A generator that doesn't run, or doesn't
// know the command, is left to the next drive command to report.
void waitForGenerator(u16 drive)
{
    constexpr int cPatience = 200; // cycles
    for (int cycle = 0; cycle < cPatience && dataOf(drive).sg_cmd != SG::eCmd_None; ++cycle)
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

u32 startVector(u16 drive1, u16 drive2, i64 target1, i64 target2, i64 velocity)
{
    const auto isThere = [](u16 drive, i64 target) {
        return wholeIncrements(limited(i128 { target } - DCMD_getSetPointPosition(drive))) == 0;
    };
    if (DCMD_isValidPosition(drive1, target1) != 0 || DCMD_isValidPosition(drive2, target2) != 0)
        return eERR_PositionOutOfLimits;
    if (isThere(drive1, target1))
        return DCMD_startPositioning(drive2, target2, velocity);
    if (isThere(drive2, target2))
        return DCMD_startPositioning(drive1, target1, velocity);
    return DCMD_doVector(drive1, drive2, target1, target2, velocity);
}

std::optional<u32> outcomeOfMove(Drives drives)
{
    for (const u16 drive : drives)
        if (const u32 error = DCMD_getError(drive))
            return error;
    for (const u16 drive : drives) {
        const u32 outcome = DCMD_isInPosition(drive);
        const bool canArrive = hasFlag(dataOf(drive), cDFR_IsCalibrated);
        if (outcome == eERR_False && !canArrive && dataOf(drive).sg_function == SG_STATE_Hold)
            return eERR_NotCalibrated;
        if (outcome == eERR_ActualPositionNotDestinationPosition) // somebody else has stopped it
            return outcome;
        if (outcome != 0)
            return {};
    }
    return 0;
}

u32 moveTo(u16 drive, i64 target, u16 commanded)
{
    if (const u32 error = DCMD_startPositioning(drive, target, 0))
        return error;
    for (; !isCancelRequested(commanded); RealTime::RT_waitNextNRTCycle())
        if (const std::optional<u32> outcome = outcomeOfMove({ drive }))
            return *outcome;
    stopAndWait({ drive }, eStop_Profile);
    return eERR_CommandCanceled;
}

u32 PQ2_doPositioning(u16 drive, i64 target, i64 velocity, const u8* command)
{
    Log::trace(cDebugInformation, "\nPQ2_doPositioning(%d). S: %lld\n", drive, wholeIncrements(target));
    const u32 error = DCMD_startPositioning(drive, target, velocity);
    return error != 0 ? error : waitForArrival({ drive }, command);
}

u32 PQ2_doVector(u16 drive1, u16 drive2, i64 target1, i64 target2, i64 velocity, const u8* command)
{
    Log::trace(cDebugInformation, "\nPQ2_doVector(%d,%d). Y: %lld, X: %lld", drive1, drive2, wholeIncrements(target1),
               wholeIncrements(target2));
    holdDrives({ drive1, drive2 });
    const SavedProfile profile(drive1);
    const u32 error = startVector(drive1, drive2, target1, target2, velocity);
    return error != 0 ? error : waitForArrival({ drive1, drive2 }, command);
}

u32 PQ2_startMeander(u16 drive1, u16 drive2)
{
    const u32 error = DCMD_startMeander(drive1);
    return error != 0 ? error : DCMD_startMeander(drive2);
}

// --- Stops ---

u32 startStop(u16 drive, int kind)
{
    waitForGenerator(drive);
    return DCMD_doStop(drive, kind);
}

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
