// One section of a homing search: an endless move, watched cycle by cycle. It ends in one of three ways:
//
//   the goal is found         ramp down
//   a drive stops by itself   hold where the axis is; on a limit switch that is no failure. A cancel ends so too.
//   anything else fails       ramp down, with the error
#include "homingaxis.h"

#include "drive_state_machine.h"
#include "errorcodes.h"
#include "fpga.h"
#include "vx2.h"

namespace DV {

using namespace TG;

namespace {

bool isLimitSwitch(u32 error)
{
    return error == eQS2_NegativLimitSwitch || error == eQS2_PositiveLimitSwitch;
}

bool standsOnSwitch(u16 drive)
{
    return (NFPGA::statusWord(drive) & NFPGA::State::eWarning) != 0;
}

bool hasCrossedCam(u16 drive)
{
    return DCMD_isFlagSet(drive, cDFR_Latched_N | cDFR_Latched_P);
}

u32 armLatch(u16 drive)
{
    return NVX2::setVX2Object(drive, eVX2_Latch, 1);
}

u32 readLatch(u16 drive, std::optional<i32>& pulse)
{
    if (pulse)
        return 0;
    i32 value = 0;
    if (const u32 error = NVX2::getVX2Object(drive, eVX2_Latch, value); error != 0 || (value & 1) != 0)
        return error;
    const u32 error = NVX2::getVX2Object(drive, eVX2_LatchedPosition, value);
    if (error == 0)
        pulse = value;
    return error;
}

u32 clearAndCheck(u16 drive)
{
    const u32 error = DCMD_clearError(drive);
    return error != 0 ? error : DCMD_isReadyToMove(drive);
}

// Why a drive no longer follows its set points; 0 while it does.
u32 whyStopped(u16 drive, bool isMaster)
{
    const bool follows = DCMD_isFlagSet(drive, cDFR_OM_0); // first: the error that explains it comes in the same cycle
    const u32 error = DCMD_getError(drive);
    if (error == 0 && follows)
        return 0;
    const u32 reason = error != 0 ? error : u32 { eERR_LimitSwitchN };
    if (isMaster && error != 0)
        Log::trace(cDebugErrors, "\nnach get err 0x%x", reason);
    if (isMaster)
        Log::trace(cDebugErrors, "\nnach get flags 0x%x", reason);
    return reason;
}

class Section
{
public:
    Section(const HomingAxis& axis, Goal goal) : mAxis(axis), mGoal(goal) { }

    SectionResult run(i64 velocity);

private:
    u32 start(i64 velocity);
    std::optional<u32> watch(); // the section's result, once it has ended
    u32 interruption() const;
    u32 lookForZeroPulse();
    bool hasFound() const;

    u32 finish() const;
    u32 giveUp(u32 error) const;
    u32 holdWhereItIs(u32 reason) const;
    u32 coupleAgain() const;

    const HomingAxis mAxis;
    const Goal mGoal;
    bool mIsArmed = false;
    SectionResult mResult;
};

SectionResult Section::run(i64 velocity)
{
    std::optional<u32> result;
    if (const u32 error = start(velocity))
        result = error;
    while (!result) {
        RT_waitNextNRTCycle();
        result = watch();
    }
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, section finished: 0x%x, toggle", *result);
    mResult.error = *result;
    return mResult;
}

u32 Section::start(i64 velocity)
{
    const int drive = mAxis.master;
    u32 error = clearAndCheck(mAxis.master);
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Drive: %d, ready to move: 0x%x", drive, error);
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Drive: %d, Gantry: %d, ZPulse: %d toggle", drive,
               mAxis.isGantry(), mGoal == Goal::ZeroPulse);
    if (error == 0)
        error = armLatch(mAxis.master);
    if (error == 0 && mAxis.isGantry())
        error = clearAndCheck(mAxis.slave);
    if (error == 0 && mAxis.isGantry())
        error = armLatch(mAxis.slave);

    Log::trace(cDebugInformation, "\nI: DRIVE. Start move: %x", error);
    if (error == 0)
        error = DCMD_doMove(drive, velocity);
    Log::trace(NCmdLine::cDebugMoves, "\nDCMD_homingSection_VX2-2. result: %d", error);
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Drive: %d, start move: %d", drive, error);
    return error;
}

std::optional<u32> Section::watch()
{
    if (const u32 reason = interruption())
        return holdWhereItIs(reason);
    if (const u32 error = mGoal == Goal::ZeroPulse ? lookForZeroPulse() : 0) {
        Log::trace(cDebugErrors, "\nnach zpulse 0x%x", error);
        Log::trace(cDebugErrors, "\nvor busy 0x%x", error);
        return giveUp(error);
    }
    if (hasFound())
        return finish();

    // Asking the latch takes some cycles, in which the drive may have stopped.
    const bool isSearching = isOnVelocityMove(mAxis.master); // first: an error comes before the stop that it causes
    u32 error = DCMD_isBusy(mAxis.master);
    if (error == eERR_VX2Fault)
        error = DCMD_getError(mAxis.master);
    if (error == 0 && !isSearching) // somebody else has stopped it
        error = eERR_ActualPositionNotDestinationPosition;
    if (error == 0)
        return {};
    return isLimitSwitch(error) ? holdWhereItIs(error) : giveUp(error);
}

u32 Section::interruption() const
{
    if (const u32 canceled = mAxis.isCancelled()) {
        for (const char* step : { "cancel", "get err", "get flags" })
            Log::trace(cDebugErrors, "\nnach %s 0x%x", step, canceled);
        return canceled;
    }
    const u32 reason = whyStopped(mAxis.master, true);
    return reason == 0 && mAxis.isGantry() ? whyStopped(mAxis.slave, false) : reason;
}

// Only a pulse beyond the limit switches counts.
u32 Section::lookForZeroPulse()
{
    if (mIsArmed) {
        const u32 error = readLatch(mAxis.master, mResult.pulse);
        return error == 0 && mAxis.isGantry() ? readLatch(mAxis.slave, mResult.slavePulse) : error;
    }
    if (standsOnSwitch(mAxis.master) || standsOnSwitch(mAxis.slave))
        return 0;
    mIsArmed = true;
    if (!mAxis.isGantry()) {
        Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Drive: %d, no limit switch, enable z-pulse.", mAxis.master);
        return armLatch(mAxis.master);
    }
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Drive: %d, Slave: %d, no limit switches, enable z-pulses.",
               mAxis.master, mAxis.slave);
    const u32 error = armLatch(mAxis.slave);
    return error != 0 ? error : armLatch(mAxis.master);
}

bool Section::hasFound() const
{
    if (mGoal == Goal::Cam)
        return hasCrossedCam(mAxis.master) && hasCrossedCam(mAxis.slave);
    return mResult.pulse && (mResult.slavePulse || !mAxis.isGantry());
}

// --- The three ends ---

u32 Section::finish() const
{
    if (mResult.pulse)
        Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Latch-Position: %d, result: 0x%x", *mResult.pulse, 0);
    u32 error = DCMD_doStop(mAxis.master, eStop_Standard);
    RT_waitNextNRTCycle();
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, wait zero speed");
    if (error == 0)
        error = DCMD_waitSpeedZero(mAxis.master);
    const u32 slaveError = mAxis.isGantry() ? DCMD_getError(mAxis.slave) : 0; // says more than the gantry's guard
    return slaveError != 0 ? slaveError : error;
}

u32 Section::giveUp(u32 error) const
{
    DCMD_doStop(mAxis.master, eStop_Standard);
    RT_waitNextNRTCycle();
    DCMD_waitStopped(mAxis.master);
    Log::trace(cDebugErrors, "\nnach busy 0x%x, 0x%x", error, DCMD_getError(mAxis.master));
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Busy-Result: 0x%x", error);
    return error;
}

u32 Section::holdWhereItIs(u32 reason) const
{
    SG::stopActualPosition(mAxis.master, true);
    SG::stopActualPosition(mAxis.slave, true);
    Log::trace(cDebugInformation, "\nI: DRIVE.Homing, Endschalter gefunden");
    RT_waitNextNRTCycle();

    u32 result = reason;
    if (isLimitSwitch(reason)) {
        result = DCMD_clearError(mAxis.master);
        if (result != 0)
            Log::trace(cDebugErrors, "\nnach clear err 0x%x", result);
        if (mAxis.isGantry())
            result = DCMD_clearError(mAxis.slave);
    }
    // Also after a failure: a slave that only holds would be dragged by the next move of its master.
    if (const u32 error = mAxis.isGantry() ? coupleAgain() : 0; result == 0)
        result = error;
    if (reason == eERR_CommandCanceled)
        DCMD_doStop(mAxis.master, eStop_Standard);

    RT_waitNextNRTCycle();
    NDriveStateMachine::doEnableInterpolation(mAxis.master);
    NDriveStateMachine::doEnableInterpolation(mAxis.slave);
    RT_waitNextNRTCycle();
    return result;
}

// The two have stopped at different places, and a gantry needs one set point.
u32 Section::coupleAgain() const
{
    DCMD_setGantryMode(eGantry_Release, mAxis.master, mAxis.slave);
    SG::shiftPositions(mAxis.slave, mAxis.slaveData().sg_s_out - mAxis.masterData().sg_s_out);
    return DCMD_setGantryMode(eGantry_Couple, mAxis.master, mAxis.slave);
}

} // namespace

SectionResult DCMD_homingSection_VX2(const HomingAxis& axis, i64 velocity, Goal goal)
{
    return Section(axis, goal).run(velocity);
}

} // namespace DV
