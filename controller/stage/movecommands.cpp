// The commands that move drives. Each watches its move in every cycle, until that ends, the host changes the code in the
// mailbox, or the machine has to stop.
#include "commands.h"

#include "commandline.h"
#include "cyclic.h"
#include "drive.h"
#include "drivechecks.h"
#include "driveroutines.h"
#include "encoderemulation.h"
#include "errorcodes.h"
#include "hostunits.h"
#include "jlunits.h"
#include "log.h"
#include "machinestop.h"
#include "mathematics.h"
#include "steps.h"
#include "vx2.h"
#include "work.h"

#include <algorithm>
#include <utility>

namespace NLxc40 {

namespace {

using namespace DV;
using namespace TG;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;
using RealTime::RT_waitNextNRTCycle;

const tsPDO_SPT_HDR& scales()
{
    return psQN_Lxc40->PDO_SPT.HDR;
}

// A scale takes no value beyond the limit that it keeps to by itself.
i64 scaledRamp(const SavedProfile& profile, i64 value, u8 scale)
{
    const i64 limit = dataOf(profile.drive).AccelerationMax; // also that of the jerk
    return value <= limit ? smaller(scaled(value, scale), limit) : scaled(value, scale);
}

u32 scaleRamps(const SavedProfile& profile)
{
    const i64 acceleration = scaledRamp(profile, profile.acceleration, scales().a_scale);
    const i64 jerk = scaledRamp(profile, profile.jerk, scales().j_scale);
    const bool isAccepted =
        DCMD_setAcceleration(profile.drive, acceleration) == 0 && DCMD_setJerk(profile.drive, jerk) == 0;
    return isAccepted ? eERR_None : eERR_False;
}

// 0 is the drive's own.
i64 scaledVelocity(const SavedProfile& profile, i32 asked)
{
    return scaled(asked != 0 ? toVelocity(profile.drive, asked) : profile.velocity, scales().v_scale);
}

// Below 0 it is the fastest that the scanner can follow, if the encoder emulation has worked that out.
i64 scanningVelocity(const SavedProfile& profile, i32 asked)
{
    const i32 scanning = localsOf(profile.drive).v_scan; // in increments already
    if (asked >= 0 || scanning == 0)
        return scaledVelocity(profile, asked);
    Log::trace(cDebugDetails, "\nI: LXC40. eCMD_goPosition. using v_max");
    return scaled(limited(i128 { scanning } * InitPar[profile.drive].v_factor), scales().v_scale);
}

// For a drive that moves alone: no scale takes it beyond its limit, nor does the scanner. What the host asks for may be
// too fast by itself, and is refused then.
i64 withinLimit(const SavedProfile& profile, i32 asked, i64 velocity)
{
    const bool isAllowed = asked <= 0 || DCMD_isValidVelocity(profile.drive, toVelocity(profile.drive, asked)) == 0;
    return isAllowed ? limitedSpeed(dataOf(profile.drive), velocity) : velocity;
}

u32 setTarget(u16 drive, i32 position)
{
    const std::optional<i64> target = toPosition(drive, position);
    if (!target)
        return eERR_PositionOutOfLimits;
    localsOf(drive).TargetPosition = *target;
    return DCMD_isValidPosition(drive, *target);
}

// --- Positioning ---

// For a positioning that ends when the axis presses on something. The drive gets its own limit back with the scope.
class CurrentLimit
{
public:
    CurrentLimit(u16 drive, i32 limit) : mDrive(drive)
    {
        i16 resolution = 0;
        NVX2::getVX2Object(drive, eVX2_CurrentResolution, resolution);
        NVX2::getVX2Object(drive, eVX2_CurrentLimit, mOwnLimit);
        const int step = resolution == 1 ? 1 : 10; // mA
        Log::trace(cDebugDetails, "\nI: LXC40. Positioning. CurrentResolution[%d]: %d, Current Limit[%d]: %d, %lf A",
                   drive, resolution, drive, mOwnLimit, mOwnLimit * step / 1000.0);
        mLimit = static_cast<i16>(std::min<i32>(limit / step, NTypes::I16_MAX));
        Log::trace(cDebugDetails, "\nI: LXC40. Positioning. set current limit to: %d, %lf A", mLimit, limit / 1000.0);
    }
    ~CurrentLimit() { set(mOwnLimit); }
    CurrentLimit(const CurrentLimit&) = delete;
    CurrentLimit& operator=(const CurrentLimit&) = delete;

    // In every cycle. Accelerating takes more current, so the limit comes and counts only after that.
    bool isReached()
    {
        const tsDriveData& data = dataOf(mDrive);
        if (mLimit != 0 && hasFlag(data, cDFR_VelocityReached))
            set(std::exchange(mLimit, 0));
        const bool isAccelerating = data.sg_function == SG_STATE_Pos && data.sg_state <= eSG_SECTION_AccDown;
        return !isAccelerating && hasFlag(data, cDFR_InternalLimitActive);
    }

    u32 stopPressing() const
    {
        DCMD_stopActualPosition(mDrive);
        RT_waitNextNRTCycle();
        set(0);
        RealTime::RT_sleepMS(cRelaxTime);
        DCMD_stopActualPosition(mDrive);
        return DCMD_getError(mDrive);
    }

private:
    static constexpr int cRelaxTime = 100; // ms

    void set(i16 limit) const { NVX2::setVX2Object(mDrive, eVX2_CurrentLimit, limit); }

    const u16 mDrive;
    i16 mOwnLimit = 0;
    i16 mLimit = 0; // until the drive has it
};

u32 cancelPositioning(u16 drive, u8 code)
{
    const bool isCancel = code == eCMD_cancelCommand;
    Log::trace(cDebugDetails, "\n  ... LXC40. Drive: %x, %s", drive, isCancel ? "Cancel-Command" : "Command canceled");
    const u32 result = isCancel ? startStop(drive, eStop_Profile) : DCMD_stopActualPosition(drive);
    Log::trace(cDebugDetails, "\n  ... LXC40. doStop. Drive: %x, result: %x", drive, result);
    if (result == 0) {
        Log::trace(cDebugDetails, "\n  ... LXC40. waitZeroSpeed. Drive: %x", drive);
        waitForStop(drive);
        DCMD_waitSpeedZero(drive);
    }
    return isCancel ? eERR_None : eERR_CommandCanceled;
}

u32 reactToMachineStop(const SavedProfile& profile)
{
    traceMachineStop();
    Log::trace(cDebugDetails, "\n  ... LXC40. Drive: %x, Machine Stopp", profile.drive);
    profile.restore(); // for the way to the park position
    return doFaultReaction(profile.drive);
}

u32 waitInPosition(const SavedProfile& profile, i64 target, std::optional<CurrentLimit>& currentLimit)
{
    const u16 drive = profile.drive;
    for (;; RT_waitNextNRTCycle()) {
        if (isMachineStop(drive))
            return reactToMachineStop(profile);
        const u8 code = commandCode(drive);
        if (code != eCMD_goPosition && code != eCMD_goPosition_StopOnCurrentLimit)
            return cancelPositioning(drive, code);
        if (const std::optional<u32> outcome = outcomeOfMove({ { drive, target } }))
            return *outcome;
        if (currentLimit && currentLimit->isReached())
            return currentLimit->stopPressing();
    }
}

u32 position(const Command& command)
{
    const u16 drive = command.drive;
    std::optional<CurrentLimit> currentLimit;
    if (command.code == eCMD_goPosition_StopOnCurrentLimit && command.P3 > 0)
        currentLimit.emplace(drive, command.P3);
    clearEncoderRemainder(drive, "Positioning. Clear Encoder-A.");

    const SavedProfile profile(drive);
    const i64 velocity = withinLimit(profile, command.P2, scanningVelocity(profile, command.P2));
    Steps steps;
    steps.then([&] { return scaleRamps(profile); }).then(DCMD_setTargetVelocity, drive, velocity);
    steps.then(setTarget, drive, command.P1).then(DCMD_clearError, drive).then(DCMD_isReadyToGo, drive);
    if (steps.hasFailed())
        return steps.result();

    setEncoderParameter(drive);
    const i64 target = *toPosition(drive, command.P1);
    if (isMachineStop(drive)) // a move that has begun would go on under some reactions
        steps.then([&] { return reactToMachineStop(profile); });
    steps.then(DCMD_startPositioning, drive, target, velocity);
    steps.then([&] { return waitInPosition(profile, target, currentLimit); });
    reportEncoder(drive, "Positining");
    return steps.result();
}

// --- Vector ---

u32 reactToMachineStop(u16 x, u16 y)
{
    doFaultReaction(x, y);
    return eERR_MachineStop;
}

u32 waitForVector(Goal goalX, Goal goalY)
{
    const u16 x = goalX.drive, y = goalY.drive;
    for (; commandCode(x) == eCMD_doVector && !isMachineStop(x); RT_waitNextNRTCycle()) {
        const std::optional<u32> outcome = outcomeOfMove({ goalX, goalY });
        if (!outcome)
            continue;
        if (*outcome != 0) // the other one would go on alone
            stopAndWait({ x, y }, eStop_Standard);
        return *outcome;
    }
    Log::trace(cDebugDetails, "\ncanceled, Position: %lld", dataOf(x).s_act_0);
    if (isMachineStop(x))
        return reactToMachineStop(x, y);
    stopAndWait({ x, y }, eStop_Standard);
    return eERR_CommandCanceled;
}

// It takes them from an application or the CNC, which would take its end for that of their own move.
void takeFromWork(Drives drives)
{
    for (const u16 drive : drives)
        if (isAtWork(drive))
            cancelWork(drive, Cyclic::CycleNumber);
    for (const u16 drive : drives)
        waitForEndOfWork(maskOf(drive));
}

u32 vector(const Command& command)
{
    const u16 x = command.drive, y = command.P0;
    takeFromWork({ x, y });
    holdDrives({ x, y });
    const SavedProfile profile(x);
    clearEncoderRemainder(x, "Vector. Clear Encoder-B.");
    Log::trace(cDebugDetails,
               "\nI: LXC40. Vector. Parameter. DriveX: %x, DriveY: %x, PositionX: %lf, PositionY: %lf, Velocity: %x", x,
               y, command.P1 / cHostUnitsInMillimetre, command.P2 / cHostUnitsInMillimetre, command.P3);
    Steps steps;
    steps.then(DCMD_clearError, x).then(DCMD_clearError, y).then(DCMD_isReadyToGo, x).then(DCMD_isReadyToGo, y);
    steps.then(setTarget, x, command.P1).then(setTarget, y, command.P2).then([&] { return scaleRamps(profile); });
    if (steps.hasFailed())
        return steps.result();

    setEncoderParameter(x);
    const i64 velocity = scanningVelocity(profile, command.P3);
    const Goal goalX { x, *toPosition(x, command.P1) }, goalY { y, *toPosition(y, command.P2) };
    const bool isStopped = isMachineStop(x); // a move that has begun would go on under some reactions
    if (!isStopped)
        steps.then(startVector, x, y, goalX.target, goalY.target, velocity);
    profile.restore(); // for a way to the park position
    return isStopped ? reactToMachineStop(x, y) : steps.then(waitForVector, goalX, goalY).result();
}

// --- Velocity ---

u32 stopVelocityMoveForMachine(u16 drive)
{
    if (!hasFaultReaction(drive)) // nothing would ever end it
        stopAndWait({ drive }, eStop_Standard);
    doFaultReaction(drive);
    return eERR_MachineStop;
}

u32 watchVelocityMove(u16 drive)
{
    for (;; RT_waitNextNRTCycle()) {
        if (isMachineStop(drive))
            return stopVelocityMoveForMachine(drive);
        const u8 code = commandCode(drive);
        if (code != eCMD_goVelocity) {
            stopAndWait({ drive }, code == eCMD_cancelCommand ? eStop_Profile : eStop_Standard);
            return code == eCMD_cancelCommand ? eERR_None : eERR_CommandCanceled;
        }
        const bool isMoving = isOnVelocityMove(drive); // first: an error comes before the stop that it causes
        if (const u32 error = DCMD_getError(drive))
            return error;
        if (!isMoving) // somebody else has stopped it
            return eERR_ActualPositionNotDestinationPosition;
    }
}

u32 moveAtVelocity(u16 drive, i64 velocity)
{
    localsOf(drive).VelocitySetpoint = velocity;
    Log::trace(cDebugDetails, "\nI: LXC40. Move, Drive: %x, Vel: %llx", drive, velocity);
    clearState(drive, eFLG_Zero | eFLG_S_Arc | eFLG_V_Arc);
    std::optional<WithoutLimits> limits;
    if (!hasFlag(dataOf(drive), cDFR_IsCalibrated)) // they mean nothing to a drive that doesn't know where it is
        limits.emplace(drive);
    if (isMachineStop(drive))
        return stopVelocityMoveForMachine(drive);
    return Steps().then(DCMD_doMove, drive, velocity).then(watchVelocityMove, drive).result();
}

// --- Jerk-limited positioning ---

u32 checkConditionsJL(u16 drive)
{
    if (isMachineStop(drive)) {
        traceMachineStop();
        Log::trace(cDebugDetails, "\n  ... LXC40.checkConditionsJL(). Drive: %x, Machine Stopp", drive);
        return eERR_MachineStop;
    }
    const u8 code = commandCode(drive);
    if (code == eCMD_cancelCommand)
        Log::trace(cDebugDetails, "\n  ... LXC40.checkConditionsJL(). Drive: %x, Cancel-Command", drive);
    else if (code != eCMD_goPositionJL)
        Log::trace(cDebugDetails, "\n  ... LXC40.checkConditionsJL() Drive: %x, Command canceled", drive);
    if (code != eCMD_goPositionJL)
        return eERR_CommandCanceled;
    const u32 error = DCMD_getError(drive);
    if (error != 0)
        Log::trace(cDebugDetails, "\n  ... LXC40.checkConditionsJL().fault. Drive: %x, result: %d", drive, error);
    return error;
}

u32 reportedJL(u32 result, const char* failure)
{
    if (result != 0)
        Log::trace(cDebugErrors, "\ndoCMD_goPositionJL(). %s", failure);
    return result;
}

u32 steerJL(u16 drive, i32 position, i64 velocity)
{
    if (const u32 error = reportedJL(DCMD_setTargetVelocity(drive, velocity), "could not set velocity"))
        return error;
    const std::optional<i64> target = toPosition(drive, position);
    if (const u32 error = target ? DCMD_isValidPosition(drive, *target) : u32 { eERR_PositionOutOfLimits }) {
        Log::trace(cDebugErrors, "I: LXC40. doCMD_goPositionJL(). No valid target position: %lld",
                   target.value_or(position));
        return error;
    }
    const double s = static_cast<double>(*target) * JLUnits::cPosition;
    const double v = static_cast<double>(velocity) * JLUnits::cVelocity;
    Log::trace(cDebugDetails,
               "\nI: LXC40. PosJL. Drive: %x, s: %lf [mm], v: %lf [mm/s], a: %lf [mm/s*s], j: %lf [mm/s*s*s]", drive, s,
               v, dataOf(drive).SG_JL_a_def, dataOf(drive).SG_JL_j_def);
    localsOf(drive).TargetPosition = *target;
    return DCMD_startPositioningJL(drive, s, v);
}

struct RampsJL {
    i64 acceleration = 0, jerk = 0;
};

u32 prepareJL(u16 drive, RampsJL& ramps)
{
    const SavedProfile profile(drive);
    if (const u32 error = scaleRamps(profile))
        return error;
    ramps = { DCMD_getAcceleration(drive), DCMD_getJerk(drive) };
    dataOf(drive).SG_JL_a_def = static_cast<double>(ramps.acceleration) * JLUnits::cAcceleration;
    dataOf(drive).SG_JL_j_def = static_cast<double>(ramps.jerk) * JLUnits::cJerk;
    if (const u32 error = reportedJL(DCMD_clearError(drive), "could not clear error"))
        return error;
    return reportedJL(DCMD_isReadyToGo(drive), "not ready to go");
}

// Elsewhere, or back from where another command has moved it since. A host that asks for the same again changes P3.
bool isSentByHostJL(const Command& asked, const std::optional<Command>& order)
{
    if (!order || asked.P1 != order->P1 || asked.P2 != order->P2)
        return true;
    const i64 target = localsOf(asked.drive).TargetPosition; // a copy: the field isn't aligned
    return asked.P3 != order->P3 && toPosition(asked.drive, asked.P1) != target;
}

// Until the drive rests. A result says what has ended the command before that. What is asked is read before the checks:
// the parameters of another code aren't a target.
std::optional<u32> followHostJL(Command asked, const RampsJL& ramps, std::optional<Command>& order)
{
    const u16 drive = asked.drive;
    const SavedProfile profile(drive);
    for (i64 velocity = 0;; RT_waitNextNRTCycle(), asked = readCommand(drive)) {
        if (const u32 end = reportedJL(checkConditionsJL(drive), "fault. check conditions"))
            return end;
        // Another scale changes the speed on the way. It sends no drive back that another command has moved since.
        const bool isOnItsWay = dataOf(drive).sg_function != SG_STATE_Hold;
        const i64 newVelocity = withinLimit(profile, asked.P2, scaledVelocity(profile, asked.P2));
        if (asked.code == eCMD_goPositionJL
            && (isSentByHostJL(asked, order) || (isOnItsWay && newVelocity != velocity))) {
            DCMD_setAcceleration(drive, ramps.acceleration);
            DCMD_setJerk(drive, ramps.jerk);
            if (const u32 error = steerJL(drive, asked.P1, newVelocity)) {
                stopAndWait({ drive }, eStop_Standard); // the host no longer wants the target before
                return error;
            }
            order = asked;
            velocity = newVelocity;
        } else if (!isOnItsWay) {
            return {};
        }
    }
}

// While another command has the drive. A job hears of a stop by that; any other sees to its drives itself.
bool reactWhileLent(u16 drive)
{
    if (!isMachineStop(drive))
        return false;
    const bool hasReacted = reactWithoutCommand(drive);
    if (!hasReacted && !hasLostADrive(leaderOf(drive))) // else the reaction waits for a step of the job
        forgetMachineStop(drive);
    return hasReacted;
}

u32 cancelJL(u16 drive)
{
    if (dataOf(drive).sg_function == SG_STATE_Hold)
        return 0;
    Log::trace(cDebugErrors, "\nI: LXC40. doCMD_goPositionJL(). Cancel. doStop()");
    const u32 result = startStop(drive, eStop_Standard);
    waitForStop(drive);
    return result;
}

u32 endJL(u16 drive, u32 end)
{
    Log::trace(cDebugErrors, "\nLXC40. doDCMD_goPositionJL(). leave command");
    const u32 result = end == eERR_CommandCanceled ? cancelJL(drive) : end;
    if (result != 0)
        Log::trace(cDebugErrors, "\nI: LXC40. doCMD_goPositionJL(). Quit. Result: 0x%x", result);
    return result;
}

} // namespace

u32 goPosition(const Command& command)
{
    const u32 result = position(command);
    Log::trace(cDebugInformation, "\nI: LXC40. Pos Drive: %x, Result: %x", command.drive, result);
    return result;
}

u32 goVector(const Command& command)
{
    if (const u32 error = checkPartner(command.drive, command.P0))
        return error;
    const u32 result = vector(command);
    if (result != 0)
        Log::trace(cDebugErrors, "\nVector: %x", result);
    reportEncoder(command.drive, "Vector");
    return result;
}

u32 goVelocity(const Command& command)
{
    const u16 drive = command.drive;
    const i64 velocity = toVelocity(drive, command.P1);
    Steps steps;
    steps.then(DCMD_clearError, drive).then(DCMD_isReadyToMove, drive).then(DCMD_isValidVelocity, drive, velocity);
    steps.then(moveAtVelocity, drive, velocity);
    Log::trace(cDebugInformation, "\nI: LXC40. Vel Drive: %x, Result: %x", drive, steps.result());
    return steps.result();
}

// Has no end of its own, so it leads the drive only on the way: hosts use one that rests in other commands too.
u32 doDCMD_goPositionJL(const Command& command)
{
    const u16 drive = command.drive;
    Log::trace(cDebugErrors, "\nLXC40. doDCMD_goPositionJL(). enter command");
    RampsJL ramps;
    {
        const Lead lead(drive, maskOf(drive), eFor_Command);
        if (lead.refusal() != 0)
            return lead.refusal();
        switchGearOff(drive);
        if (const u32 error = prepareJL(drive, ramps))
            return error;
    }
    for (std::optional<Command> order;; RT_waitNextNRTCycle()) {
        const Command asked = readCommand(drive); // without the lead: it waits while the host writes
        const Lead lead(drive, maskOf(drive), eFor_Command);
        if (lead.refusal() == 0) {
            if (const std::optional<u32> end = followHostJL(asked, ramps, order)) {
                if (*end == eERR_MachineStop)
                    doFaultReaction(drive);
                return endJL(drive, *end);
            }
        } else if (reactWhileLent(drive)) {
            return endJL(drive, eERR_MachineStop);
        } else if (commandCode(drive) != eCMD_goPositionJL) {
            return 0;
        }
        if (order)
            order->P3 = asked.P3; // what the host repeats while another command has the drive doesn't count
    }
}

} // namespace NLxc40
