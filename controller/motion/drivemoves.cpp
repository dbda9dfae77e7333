// The drive commands that start and stop the moves of a single drive.
#include "drive.h"

#include "commandline.h"
#include "drive_state_machine.h"
#include "drivechecks.h"
#include "jlunits.h"
#include "log.h"
#include "mathematics.h"
#include "moduletasks.h"
#include "pg.h"
#include "ramp.h"
#include "realtime.h"
#include "scurve.h"
#include "sg.h"

namespace DV {

using namespace TG;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugMoves;

namespace {

u32 checkTarget(const tsDriveData& data, i64 target)
{
    if (isWithin(target, data.LowerPositionLimit, data.UpperPositionLimit))
        return 0;
    Log::trace(cDebugErrors, "\nPOS, Position out of limits");
    return eERR_PositionOutOfLimits;
}

// The record keeps its own velocity, and takes the target only with a profile.
u32 plan(tsDriveData& data, i64 target, i64 velocity)
{
    const i64 ownVelocity = data.pg_v_spt;
    if (velocity != 0)
        data.pg_v_spt = velocity;
    u32 error = PG::computeBaseParameters(data);
    data.pg_v_spt = ownVelocity;
    if (error != 0)
        return error;

    const i64 lastTarget = data.pg_s_dest;
    data.pg_s_dest = target;
    error = PG::computeProfilData(data);
    if (error != 0)
        data.pg_s_dest = lastTarget;
    return error;
}

u32 thenWait(int drive, u32 startError)
{
    return startError != 0 ? startError : DCMD_waitInPosition(drive);
}

tsStopParameter stopParameterOf(int drive, const tsDriveData& data, int kind)
{
    const tsDriveInitData& init = *getDriveInitDataPointer(static_cast<u16>(drive));
    tsStopParameter stop = kind == eStop_Quick ? init.QuickStop : init.StdStop;
    stop.stop_d_spt = stop.stop_a_spt;
    if (kind != eStop_Standard && kind != eStop_Quick) {
        stop.stop_j_spt = data.pg_j_spt;
        stop.stop_a_spt = data.pg_a_spt;
        stop.stop_d_spt = data.pg_d_spt;
    }
    return stop;
}

} // namespace

// --- Positionings ---

u32 launchPositioning(tsDriveData& data, i64 target, i64 velocity)
{
    if (const u16 pending = data.sg_cmd) {
        Log::trace(NCmdLine::cDebugInformation, "\nI: DRIVE.StartPositioning, busy: %x\n", pending);
        return eERR_SG_CmdBusy;
    }
    if (const u32 error = plan(data, target, velocity))
        return error;
    forceCommand(data, SG::eCmd_Pos);
    RealTime::waitUntil([&] { return data.sg_cmd != SG::eCmd_Pos; });
    return 0;
}

u32 DCMD_startPositioning(int drive, i64 target, i64 velocity)
{
    return withDrive(drive, [&](const tsDriveData& data) {
        return DCMD_startPositioningAt(drive, target, limitedSpeed(data, velocity != 0 ? velocity : data.pg_v_spt));
    });
}

u32 DCMD_startPositioningAt(int drive, i64 target, i64 velocity)
{
    return withDrive(drive, [&](tsDriveData& data) {
        if (const u32 error = checkStart(drive))
            return error;
        if (const u32 error = checkTarget(data, target))
            return error;
        if (data.sg_function != SG_STATE_Hold)
            return refuseAsBusy(drive);
        return launchPositioning(data, target, velocity);
    });
}

u32 DCMD_startPositioningRelative(int drive, i64 distance, i64 velocity)
{
    return withDrive(drive, [&](const tsDriveData& data) {
        return DCMD_startPositioning(drive, data.pg_s_dest + distance, velocity);
    });
}

u32 DCMD_goPosition(int drive, i64 target, i64 velocity)
{
    return thenWait(drive, DCMD_startPositioning(drive, target, velocity));
}

u32 DCMD_goPositionRelative(int drive, i64 distance, i64 velocity)
{
    return thenWait(drive, DCMD_startPositioningRelative(drive, distance, velocity));
}

u32 DCMD_startPositioningJL(int drive, double target, double velocity)
{
    return withDrive(drive, [&](tsDriveData& data) -> u32 {
        if (const u32 error = checkStart(drive)) {
            if (error == eERR_WrongStartCondition)
                Log::trace(cDebugErrors, "\nDCMD_startPositioningJL. start-cond");
            else if (error != eERR_WrongDriveType)
                Log::trace(cDebugErrors, "\nDCMD_startPositioningJL. drive error");
            return error;
        }
        if (const u32 error = checkTarget(data, nearestPosition(target / JLUnits::cPosition)))
            return error;
        if (data.sg_function != SG_STATE_Hold && data.sg_function != SG_STATE_PosJL)
            return refuseAsBusy(drive);
        if (data.sg_cmd != SG::eCmd_None) // it would end this move before its first sample
            return eERR_SG_CmdBusy;
        const u32 error = SG::doCmdPositioningJL(target, velocity, static_cast<u16>(drive));
        if (error == 0 && velocity > 0)
            data.pg_v_spt = saturated<i64>(velocity / JLUnits::cVelocity);
        return error;
    });
}

// --- Velocity moves ---

u32 computeMoveData(tsSGMoveData& move)
{
    move.v_dest_adj = even(move.v_dest);
    const i64 change = move.v_dest_adj - move.v_start;
    const Ramp ramp = Ramp::forMove(magnitude(even(change)), move.a_spt_adj, move.j_spt_adj);
    move.dir = change < 0;
    move.v_delta = ramp.v_delta;
    move.v_j = ramp.v_j;
    move.a_adj = ramp.a;
    move.d_adj = even(move.d_spt_adj);
    move.j_adj = ramp.j;
    move.n_j = ramp.n_j;
    move.n_a = ramp.n_v;
    move.n_l = ramp.n_const;
    move.n_a_v_j = ramp.n_vR;
    return 0;
}

u32 DCMD_doMove(int drive, i64 velocity)
{
    Log::trace(cDebugMoves, "\nI: DCMD_doMove. entry");
    return withDrive(drive, [&](tsDriveData& data) -> u32 {
        if (const u32 error = checkStart(drive))
            return error;
        if (const u32 error = DCMD_isValidVelocity(drive, velocity))
            return error;
        if (data.sg_function == SG_STATE_Move) {
            Log::trace(cDebugMoves, "\nDCMD_doMove. stop, change");
            SG::stopActualPosition(static_cast<u16>(drive), false);
            return eERR_ChangeOnTheFly;
        }
        if (data.sg_a_out != 0)
            return 0;

        tsSGMoveData move {};
        move.v_dest = velocity;
        move.v_start = data.sg_v_out;
        move.a_spt_adj = data.pg_a_spt;
        move.d_spt_adj = data.pg_d_spt;
        move.j_spt_adj = data.pg_j_spt;
        if (move.a_spt_adj < SCurve::cMinAcceleration)
            return eERR_AccelerationOutOfLimits;
        if (move.j_spt_adj < SCurve::cMinJerk)
            return eERR_JerkOutOfLimits;
        if (data.sg_cmd != SG::eCmd_None) // if that is a move, it would run with the record of this one
            return eERR_SG_CmdBusy;
        computeMoveData(move);
        return PG::startMove(data, move);
    });
}

bool isOnVelocityMove(int drive)
{
    const tsDriveData* data = findDrive(drive);
    if (data == nullptr)
        return false;
    const bool isAboutTo = data->sg_cmd == SG::eCmd_Move;
    std::atomic_thread_fence(std::memory_order_acquire);
    const bool isOn = data->sg_function == SG_STATE_Move;
    std::atomic_thread_fence(std::memory_order_acquire); // what is read after this belongs to that state
    return isAboutTo || isOn;
}

u32 DCMD_startMeander(int drive)
{
    return withDrive(drive, [](tsDriveData& data) { return giveCommand(data, SG::eCmd_Meander); });
}

// --- Stops ---

u32 DCMD_doStop(int drive, int kind)
{
    return withDrive(drive, [&](tsDriveData& data) -> u32 {
        if (data.sg_cmd != SG::eCmd_None) {
            Log::trace(cDebugMoves, "\nI: DRIVE.Stop, Command register nicht Null");
            if (data.sg_cmd != SG::eCmd_None)
                return eERR_SG_CmdBusy;
        }
        data.sg_stop = stopParameterOf(drive, data, kind);
        return giveCommand(data, SG::eCmd_Stop);
    });
}

// One cycle is the rule, but a task can be woken while the cyclic one is late. A generator that doesn't run, or doesn't
// know the command, is left to the next drive command to report.
void waitForGenerator(int drive)
{
    constexpr int cPatience = 200; // cycles
    withDrive(drive, [](const tsDriveData& data) {
        for (int cycle = 0; cycle < cPatience && data.sg_cmd != SG::eCmd_None; ++cycle)
            RealTime::RT_waitNextNRTCycle();
    });
}

u32 startStop(int drive, int kind)
{
    return withDrive(drive, [&](const tsDriveData& data) {
        waitForGenerator(drive);
        if (data.ipm_Mode != eIPM_NoInterpolation && data.sg_function != SG_STATE_Pos)
            RealTime::RT_waitNextNRTCycle(); // the other drive of a line is about to start this one
        return DCMD_doStop(drive, kind);
    });
}

u32 DCMD_doHold(int drive)
{
    return withDrive(drive, [](tsDriveData& data) { return giveCommand(data, SG::eCmd_Hold); });
}

// The drive doesn't follow its set point while that jumps. `test_3` shows how far this has come.
u32 DCMD_stopActualPosition(int drive)
{
    return withDrive(drive, [&](tsDriveData& data) {
        const u16 number = static_cast<u16>(drive);
        data.test_3 = 101;
        SG::stopActualPosition(number, true);
        RealTime::RT_waitNextNRTCycle();
        data.test_3 = 102;
        RealTime::RT_waitNextNRTCycle();
        NDriveStateMachine::doEnableInterpolation(number);
        data.test_3 = 103;
    });
}

// --- Coordinates ---

u32 DCMD_setTargetPosition(int drive, i64 position)
{
    return withDrive(drive, [&](tsDriveData&) { SG::setTargetPosition(static_cast<u16>(drive), position); });
}

u32 DCMD_setReferenceOffset(int drive, i64 offset)
{
    return withDrive(drive, [&](tsDriveData&) { SG::shiftPositions(static_cast<u16>(drive), offset); });
}

} // namespace DV
