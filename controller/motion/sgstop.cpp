// Stops a drive on a ramp, from whatever it is doing. Switches and limits don't guard it; only a gantry that goes askew
// cuts it short.
//
//   v |   .--.                  still accelerating: the acceleration is taken down first (AccDown), then as below
//     | .´    `.
//     |---------`.              at constant velocity: the ramp of ramp.h (DecUp, DecConst, DecDown)
//     | `.        `.
//     |   `.        `.          braking already: the stop's deceleration at once, down to 0 (cBrake), or near the end
//     |_____`.________`.__      just the last jerk phase (DecDown)
//
// `sg_v` and `sg_a` count in the direction of travel.
#include "sgstates.h"

#include "mathematics.h"
#include "ramp.h"
#include "target.h"

namespace SG {

using namespace TG;

namespace {

// Values of `sg_stop_state` behind the sections of the curve.
constexpr u8 cBrake = 10;
constexpr u8 cHalt = 12;

void enter(tsDriveData& drive, u8 section)
{
    drive.sg_stop_state = section;
    drive.sg_n = 0;
}

u8 startCounting(tsDriveData& drive, u8 section)
{
    drive.sg_n_profile = drive.sg_n = 0;
    return section;
}

u8 halt(tsDriveData& drive)
{
    standStill(drive);
    drive.sg_stop_state = startCounting(drive, eSG_SECTION_Idle);
    installHold(DrNo);
    return eSG_SECTION_Idle;
}

// --- Planning ---

// Only the outputs mean the same in every state.
void takeOver(tsDriveData& drive)
{
    drive.sg_v = magnitude(drive.sg_v_out);
    drive.sg_a = drive.sg_v_out == 0 ? 0 : drive.sg_v_out < 0 ? -drive.sg_a_out : drive.sg_a_out;
}

u8 planWhileBraking(tsDriveData& drive, i64 jerk)
{
    const i64 n = larger(divide(-drive.sg_a, jerk), 1);
    drive.sg_stop_n_j = n;
    drive.sg_stop_j_spt_adj = -drive.sg_a / n;
    if (drive.sg_v < 0)
        return startCounting(drive, cHalt);
    const i64 v_ramp = limited(i128 { drive.sg_stop_j_spt_adj } * n * (n + 1));
    if (v_ramp >= drive.sg_v)
        return eSG_SECTION_DecDown;
    drive.sg_stop_v_ramp = v_ramp;
    drive.sg_stop_n_a = 0;
    return startCounting(drive, cBrake);
}

u8 planRamp(tsDriveData& drive, i64 acceleration, i64 jerk)
{
    const std::optional<Ramp> ramp = Ramp::forStop(drive.sg_v, acceleration, jerk);
    if (!ramp)
        return halt(drive);
    drive.sg_stop_v_delta = ramp->v_delta;
    drive.sg_stop_a_spt_adj = ramp->a;
    drive.sg_stop_j_spt_adj = ramp->j;
    drive.sg_stop_v_j = ramp->v_j;
    drive.sg_stop_n_v = ramp->n_v;
    drive.sg_stop_n_vR = ramp->n_vR;
    drive.sg_stop_n_j = ramp->n_j;
    drive.sg_stop_n_a = ramp->n_const;
    return startCounting(drive, eSG_SECTION_DecUp);
}

// --- Sections ---

// False: the last jerk phase is over, and the sample is still to be done.
bool step(tsDriveData& drive)
{
    const i64 jerk = drive.sg_stop_j_spt_adj;
    switch (drive.sg_stop_state) {
    case eSG_SECTION_AccUp:
        if (drive.sg_n < drive.sg_stop_n_j) {
            advance(drive, jerk);
            return true;
        }
        enter(drive, eSG_SECTION_AccConst);
        [[fallthrough]];
    case eSG_SECTION_AccConst:
        if (drive.sg_n < drive.sg_stop_n_a) {
            setFlag(drive, cDFR_AccelerationReached);
            advance(drive, 0);
            return true;
        }
        enter(drive, eSG_SECTION_AccDown);
        [[fallthrough]];
    case eSG_SECTION_AccDown:
        clearFlag(drive, cDFR_AccelerationReached);
        if (drive.sg_a > jerk) {
            advance(drive, -jerk);
        } else {
            drive.sg_a = 0;
            enter(drive, eSG_SECTION_Start);
        }
        return true;
    case eSG_SECTION_VelConst:
    case eSG_SECTION_DecUp:
        if (drive.sg_n < drive.sg_stop_n_j) {
            advance(drive, -jerk);
            return true;
        }
        enter(drive, eSG_SECTION_DecConst);
        [[fallthrough]];
    case eSG_SECTION_DecConst:
        if (drive.sg_n <= drive.sg_stop_n_a) {
            advance(drive, 0);
            return true;
        }
        enter(drive, eSG_SECTION_DecDown);
        [[fallthrough]];
    case eSG_SECTION_DecDown:
        if (drive.sg_n >= drive.sg_stop_n_j)
            return false;
        advance(drive, jerk);
        return true;
    case cBrake:
        drive.sg_a = -drive.sg_stop_a_spt_adj;
        drive.sg_v += drive.sg_a;
        return true;
    case cHalt:
        halt(drive);
        return true;
    default:
        return true;
    }
}

// What the rounding has left of the velocity gets a stop of its own.
void stopTheRest(tsDriveData& drive)
{
    drive.sg_a = 0;
    if (drive.sg_v <= drive.sg_stop_j_spt_adj)
        drive.sg_v = 0;
    drive.sg_stop_state = computeSCurveStopParameter();
    step(drive);
}

} // namespace

u8 computeSCurveStopParameter()
{
    tsDriveData& drive = *pmData;
    const i64 acceleration = even(drive.sg_stop.stop_a_spt);
    const i64 jerk = even(drive.sg_stop.stop_j_spt);
    drive.sg_stop_dir = drive.sg_v_out < 0;
    drive.sg_stop_j_spt_adj = jerk;
    if (acceleration <= Ramp::cNegligible || jerk <= Ramp::cNegligible)
        return halt(drive);
    if (drive.sg_a > 0)
        return startCounting(drive, eSG_SECTION_AccDown);

    drive.sg_s = drive.sg_s_out;
    drive.sg_stop_a_spt_adj = acceleration;
    drive.sg_stop_d_spt_adj = even(drive.sg_stop.stop_d_spt);
    return drive.sg_a < 0 ? planWhileBraking(drive, jerk) : planRamp(drive, acceleration, jerk);
}

void CmdStop()
{
    tsDriveData& drive = *pmData;
    // Who follows others passes their steps on. Taking one down like an acceleration would make the drive run away,
    // and so would braking from the step back with which a master stops dead.
    const Function state = getDrivePointers(DrNo).sg_pFunction;
    if ((state == DoGear || state == DoGantry || state == DoMeander) && magnitude(drive.sg_a_out) > drive.pg_a_spt) {
        if (i128 { drive.sg_v_out } * (i128 { drive.sg_v_out } - drive.sg_a_out) < 0) // against the cycle before
            drive.sg_v_out = 0;
        drive.sg_a_out = 0;
    }
    drive.sg_stop_state = eSG_SECTION_Start;
    CmdStopOff();
}

void CmdStopOff()
{
    installSGFunction(DrNo, DoStop, SG_STATE_Stop);
}

void DoStop()
{
    if (!isGantryInWindow())
        return;
    tsDriveData& drive = *pmData;
    if (drive.sg_stop_state == eSG_SECTION_Start) {
        takeOver(drive);
        drive.sg_stop_state = computeSCurveStopParameter();
    }
    if (!step(drive))
        stopTheRest(drive);
    // A stop never turns round, though a gentle jerk may take longer to end a hard deceleration than the velocity lasts.
    if (drive.sg_v < 0)
        halt(drive);

    if (drive.sg_function == SG_STATE_Hold)
        DoHold();
    else
        putOutVelocity(drive, drive.sg_stop_dir != 0);
}

} // namespace SG
