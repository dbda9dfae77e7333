// The profiles of a meander, each under its drawing: the ramp, the line and the turns of Y, and the step of X.
#include "meanderprofiles.h"

#include "commandline.h"
#include "log.h"

#include <cmath>

namespace NLxc40 {

using NCmdLine::cDebugInformation;

namespace {

constexpr double cSmoothOverhang = 0.005; // s

struct Limits {
    double v, a, j;
};

Limits limitsOfX(const tsMeander& meander)
{
    return { meander.ME_PG.ME_VEL_X, meander.ME_PG.ME_ACC_X, meander.ME_PG.ME_JERK_X };
}

Limits limitsOfY(const tsMeander& meander)
{
    return { meander.ME_PG.ME_VEL_Y, meander.ME_PG.ME_ACC_Y, meander.ME_PG.ME_JERK_Y };
}

double wayOfJerk(double jerk, double t)
{
    return jerk * t * t * t / 6;
}

// The first phase of every profile. The second is empty until somebody says otherwise.
void setJerkPhase(tsPG_Params& profile, double t, double v)
{
    profile.t_acc = profile.t_jerk = t;
    profile.v_acc = profile.v_jerk = v;
    profile.s_acc = profile.s_jerk = t * v / 3;
}

void jerkToAcceleration(tsPG_Params& profile, const Limits& limits)
{
    const double t = limits.a / limits.j;
    setJerkPhase(profile, t, 0.5 * t * t * limits.j);
}

void jerkToVelocity(tsPG_Params& profile, const Limits& limits, double v)
{
    setJerkPhase(profile, std::sqrt(2 * v / limits.j), v);
}

// Up to `t_acc`, all profiles are alike.
double wayWhileAccelerating(const tsPG_Params& profile, const Limits& limits, double t)
{
    if (t <= profile.t_jerk)
        return wayOfJerk(limits.j, t);
    const double since = t - profile.t_jerk;
    return profile.s_jerk + since * (profile.v_jerk + limits.a * since / 2);
}

// Where a ramp has reached its velocity.
struct RampEnd {
    double t, v, s;
};

double wayOfRamp(const tsPG_Params& profile, const Limits& limits, const RampEnd& end, double t)
{
    if (t <= profile.t_acc)
        return wayWhileAccelerating(profile, limits, t);
    const double left = end.t - t;
    return end.s - end.v * left + wayOfJerk(limits.j, left);
}

void tracePhases(const char* title, const tsPG_Params& p)
{
    Log::trace(cDebugInformation,
               "\n%s.\n t_j: %10.6lf, s_j: %10.6lf, v_j: %10.6lf,\n t_a: %10.6lf, s_a: %10.6lf, v_a: %10.6lf,"
               "\n t_g: %10.6lf, s_g: %10.6lf, v_g: %10.6lf",
               title, p.t_jerk, p.s_jerk, p.v_jerk, p.t_acc, p.s_acc, p.v_acc, p.t_all, p.s_all, p.v_all);
}

void tracePhase(char name, double t, double s, double v)
{
    Log::trace(cDebugInformation, "\n t_%c: %10.6lf, s_%c: %10.6lf, v_%c: %10.6lf", name, t, name, s, name, v);
}

void traceRule()
{
    Log::trace(cDebugInformation, "\n------------------------------------------------------");
}

} // namespace

// --- The ramp of Y ---
//
//   v |            _.---- ME_VEL_Y        A low velocity is reached before the acceleration is:
//     |          .´   :                   then t_acc is t_jerk.
//     |        /  :   :
//     |__..--´:___:___:
//         t_jerk t_acc t_all

void compute_start_ramp(tsMeander& meander)
{
    Log::trace(cDebugInformation, "\n--- compute_start_ramp() -----------------------------");
    const Limits limits = limitsOfY(meander);
    tsPG_Params& ramp = meander.ME_RAMP_Y;
    ramp.reserved40 = 0;
    jerkToAcceleration(ramp, limits);
    if (limits.v / 2 < ramp.v_jerk)
        jerkToVelocity(ramp, limits, limits.v / 2);

    const double t_constant = (limits.v - 2 * ramp.v_jerk) / limits.a;
    const double s_constant = limits.v / 2 * t_constant;
    ramp.t_acc += t_constant;
    ramp.v_acc = limits.v - ramp.v_jerk;
    ramp.s_acc += s_constant;
    ramp.t_all = 2 * ramp.t_jerk + t_constant;
    ramp.v_all = limits.v;
    ramp.s_all = limits.v * ramp.t_jerk + s_constant;
    tracePhases("Y-Ramp-Acc2", ramp);
    traceRule();
}

double wayOfRampUp(const tsMeander& meander, double t)
{
    const tsPG_Params& ramp = meander.ME_RAMP_Y;
    return wayOfRamp(ramp, limitsOfY(meander), { ramp.t_all, ramp.v_all, ramp.s_all }, t);
}

double wayOfRampDown(const tsMeander& meander, double t)
{
    return meander.ME_RAMP_Y.v_all * t - wayOfRampUp(meander, t);
}

void compute_ramp_offset(tsMeander& meander, double v)
{
    const Limits limits = limitsOfY(meander);
    const tsPG_Params& ramp = meander.ME_RAMP_Y;
    Log::trace(cDebugInformation, "\ncompute_ramp_offset(). v: %10.6lf", v);
    v = std::fmin(v, limits.v);
    Log::trace(cDebugInformation, "\ncompute_ramp_offset(). v: %10.6lf", v);

    double t = 0;
    double s = 0;
    const char* phase = "j-";
    if (v <= ramp.v_jerk) {
        phase = "j+";
        t = std::sqrt(2 * v / limits.j);
        s = ramp.s_all - v * t / 3;
    } else if (v <= ramp.v_acc && v < limits.v) { // with a huge jerk, v_acc is rounded to the full velocity
        phase = "a";
        t = (v - ramp.v_jerk) / limits.a;
        s = ramp.s_all - ramp.s_jerk - (v + ramp.v_jerk) / 2 * t;
    } else {
        t = std::sqrt(2 * (limits.v - v) / limits.j);
        s = v * t - wayOfJerk(limits.j, t);
    }
    meander.ME_ACT.ME_T_RAMP_START_OFFSET = t;
    meander.ME_ACT.ME_S_RAMP_START_OFFSET = s;
    Log::trace(cDebugInformation, "\nramp_ds(%s). s: %10.6lf t: %10.6lf", phase, s, t);
    Log::trace(cDebugInformation, "\ncompute_ramp_offset(). t_offset: %10.6lf, s_offset: %10.6lf", t, s);
}

// --- The line ---

void compute_move_y(tsMeander& meander, double length)
{
    Log::trace(cDebugInformation, "\n--- compute_move_y() ---------------------------------");
    tsPG_Params& line = meander.ME_MOVE_Y;
    line.t_all = length / meander.ME_PG.ME_VEL_Y;
    line.s_all = length;
    Log::trace(cDebugInformation, "\nt_g: %10.6lf, s_g: %10.6lf, ds: %10.6lf, vel: %10.6lf", line.t_all, line.s_all,
               length, meander.ME_PG.ME_VEL_Y);
}

// --- The turns of Y ---
//
//   v |--._        mode 0: through 0 at          v |--._          mode 1: the ramp down,
//     |    `.      full deceleration               |    `.        a pause, the ramp back
//     +------\---------                            +------`-.______.----------
//     |  t_all`._                                  |          t_idle `.
//     |          `---                              |                   `---

void compute_step_y(tsMeander& meander)
{
    Log::trace(cDebugInformation, "\n--- compute_step_y() ---------------------------------");
    const Limits limits = limitsOfY(meander);
    tsPG_Params& turn = meander.ME_STEP_Y;
    turn.reserved40 = limits.v;
    jerkToAcceleration(turn, limits);
    const bool isJerkOnly = turn.v_jerk > limits.v;
    if (isJerkOnly) {
        Log::trace(cDebugInformation, "\ncompute_step_y(1.). jerk only. v_j: %10.6lf, v_ref: %10.6lf", turn.v_jerk,
                   limits.v);
        jerkToVelocity(turn, limits, limits.v);
    }

    const double t_constant = (limits.v - turn.v_jerk) / limits.a;
    const double s_constant = (limits.v + turn.v_jerk) / 2 * t_constant;
    turn.v_all = turn.v_acc = limits.v;
    turn.t_all = turn.t_jerk + t_constant;
    turn.s_all = limits.v * turn.t_all - turn.s_jerk - s_constant;
    if (isJerkOnly) {
        Log::trace(cDebugInformation,
                   "\nY-Step-Jerk-Only.\n t_j: %f, s_j: %f, v_j: %f,\n t_a: %f, s_a: %f, v_a: %f,"
                   "\n t_g: %f, s_g: %f, v_g: %f",
                   turn.t_jerk, turn.s_jerk, turn.v_jerk, turn.t_acc, turn.s_acc, turn.v_acc, turn.t_all, turn.s_all,
                   turn.v_all);
    } else {
        turn.t_acc = t_constant; // first the phase by itself, then counted from the start
        turn.s_acc = s_constant;
        tracePhases("Y-Step-linear-1", turn);
        turn.t_acc += turn.t_jerk;
        turn.s_acc += turn.s_jerk;
        tracePhases("Y-Step-linear-2", turn);
    }
    traceRule();
}

double wayOfTurn(const tsMeander& meander, double t)
{
    const tsPG_Params& turn = meander.ME_STEP_Y;
    const double fromLine = t < turn.t_all ? t : 2 * turn.t_all - t;
    return turn.v_all * fromLine - wayWhileAccelerating(turn, limitsOfY(meander), fromLine);
}

// The way back may begin in the last jerk phase of the way out, so the two are added.
double wayOfPausedTurn(const tsMeander& meander, const tsPG_Params& step, double t)
{
    return wayOfRampDown(meander, std::fmin(t, meander.ME_RAMP_Y.t_all))
           - wayOfRampUp(meander, std::fmax(t - step.t_idle, 0));
}

// --- The step of X ---
//
//   v |         _.-----------._            The way down mirrors the way up. A short step has no roof, and a
//     |       .´ :           : `.          shorter one no constant acceleration either.
//     |__..-´____:___________:____`-..__
//              t_ramp      t_roof       t_all

namespace {

void fitRoof(tsPG_Params& step, double width)
{
    step.v_roof = step.v_ramp;
    step.t_roof = step.t_ramp + (width - 2 * step.s_ramp) / step.v_roof;
    step.s_roof = width - step.s_ramp;
}

// The ramp, whose first two phases are set, ends half way.
void fitPeak(tsPG_Params& step, double width)
{
    step.t_roof = step.t_ramp = step.t_acc + step.t_jerk;
    step.v_roof = step.v_ramp = step.v_acc + step.v_jerk;
    step.s_roof = step.s_ramp = width / 2;
}

void fitJerkOnly(tsPG_Params& step, const Limits& limits, double width)
{
    const double t = std::cbrt(width / (2 * limits.j));
    setJerkPhase(step, t, limits.j * t * t / 2);
    fitPeak(step, width);
}

void planRampToFullVelocity(tsPG_Params& step, const Limits& limits)
{
    const double t_constant = (limits.v - 2 * step.v_jerk) / limits.a;
    step.t_acc = step.t_jerk + t_constant;
    step.v_acc = limits.v - step.v_jerk;
    step.s_acc = step.s_jerk + limits.v * t_constant / 2;
    step.t_ramp = step.t_acc + step.t_jerk;
    step.v_ramp = limits.v;
    step.s_ramp = limits.v * step.t_ramp / 2;
}

void planSlowStep(tsPG_Params& step, const Limits& limits, double width)
{
    Log::trace(cDebugInformation, "\nstep(1). v_j too high, limit to v_ref, jerk only profile, compute t_j");
    jerkToVelocity(step, limits, limits.v / 2);
    planRampToFullVelocity(step, limits);
    if (2 * step.s_ramp <= width) {
        Log::trace(cDebugInformation, "\nstep(1.2). s_ramp not too big, compute roof parameter");
        fitRoof(step, width);
    } else {
        Log::trace(cDebugInformation, "\nstep(1.1). s_ramp too big, compute t_j from s_destination");
        fitJerkOnly(step, limits, width);
    }
}

void planFastStep(tsPG_Params& step, const Limits& limits, double width)
{
    Log::trace(cDebugInformation, "\nstep(2). v_j not too big");
    if (4 * step.v_jerk * step.t_jerk > width) {
        Log::trace(cDebugInformation, "\nstep(2.2). s_ramp too big, compute t_j from s_destination");
        fitJerkOnly(step, limits, width);
        return;
    }

    Log::trace(cDebugInformation, "\nstep(2.1). s_j not too big, fit acceleration");
    planRampToFullVelocity(step, limits);
    Log::trace(cDebugInformation, "\ndt_a: %10.6lf", step.t_acc - step.t_jerk);
    Log::trace(cDebugInformation, "\n###### v_roof: %10.6lf, v_jerk: %lf, pg_a: %lf", limits.v, step.v_jerk, limits.a);
    Log::trace(cDebugInformation, "\n###### t_jerk: %10.6lf, v_jerk: %lf, s_jerk: %lf", step.t_jerk, step.v_jerk,
               step.s_jerk);
    if (2 * step.s_ramp <= width) {
        Log::trace(cDebugInformation, "\nstep(2.1.1). s_v not too big, fit s_r");
        fitRoof(step, width);
        return;
    }

    const double v_jerk = step.v_jerk;
    const double t_constant = (std::sqrt(v_jerk * v_jerk + limits.a * width) - 3 * v_jerk) / limits.a;
    Log::trace(cDebugInformation, "\nstep(2.1.2). s_v too big, fit t_a. s_h: %10.6lf, t_a: %10.6lf", step.s_ramp,
               t_constant);
    step.t_acc = step.t_jerk + t_constant;
    step.v_acc = v_jerk + limits.a * t_constant;
    step.s_acc = limits.a * t_constant * t_constant / 2; // only shown
    fitPeak(step, width);
}

} // namespace

void compute_step(const tsMeander& meander, tsPG_Params& step, double width)
{
    Log::trace(cDebugInformation, "\n--- compute-step(). Width: %10.6lf ---------------", width);
    const Limits limits = limitsOfX(meander);
    step.scale = 1;
    step.t_offset = step.t_offset_1 = step.reserved40 = 0;
    jerkToAcceleration(step, limits);
    if (2 * step.v_jerk > limits.v)
        planSlowStep(step, limits, width);
    else
        planFastStep(step, limits, width);
    step.t_all = step.t_roof + step.t_ramp;
    step.s_all = width;

    tracePhase('j', step.t_jerk, step.s_jerk, step.v_jerk);
    tracePhase('a', step.t_acc, step.s_acc, step.v_acc);
    tracePhase('h', step.t_ramp, step.s_ramp, step.v_ramp);
    tracePhase('r', step.t_roof, step.s_roof, step.v_roof);
    tracePhase('g', step.t_all, step.s_all, step.v_all);
    traceRule();
}

double do_step_x(const tsMeander& meander, double t, const tsPG_Params& step, int index)
{
    const double begin = index == 0 ? step.t_offset : step.t_offset_1;
    if (t < begin)
        return 0;
    const auto ramp = [&](double since) {
        return wayOfRamp(step, limitsOfX(meander), { step.t_ramp, step.v_roof, step.s_ramp }, since);
    };
    const double own = (t - begin) * step.scale;
    double way = step.s_roof + step.v_roof * (own - step.t_roof);
    if (own >= step.t_all)
        way = step.s_all;
    else if (own <= step.t_ramp)
        way = ramp(own);
    else if (own > step.t_roof)
        way -= ramp(own - step.t_roof);
    return way * meander.ME_OUT.ME_DIR_X;
}

// --- The step in its turn ---
//
//              | the turn of Y  |                  | down |  pause  | back |
//   mode 0         |  step  |            mode 1    |         step          |
//   eSmooth    |      step        |

void compute_step_mode(tsMeander& meander, tsPG_Params& step, int index)
{
    const double halfTurn = meander.ME_STEP_Y.t_all;
    const double inLine = meander.ME_ACT.ME_T_RAMP_START_OFFSET;
    const u8 mode = 2 * (halfTurn - inLine) > step.t_all ? 0 : 1;
    double begin = 0;
    step.scale = 1;
    step.t_idle = 0;
    if (mode == 1) {
        // A step that began before its turn or ended after it would make X jump.
        begin = inLine;
        step.t_idle = std::fmax(halfTurn, step.t_all + 2 * inLine - meander.ME_RAMP_Y.t_all);
    } else if ((meander.ME_PA.ME_CTRL_FLAGS & NMeander::eSmooth) != 0) {
        // It ends in the next line, and however short that is, before the next step.
        step.scale = step.t_all / (2 * halfTurn + std::fmin(cSmoothOverhang, meander.ME_MOVE_Y.t_all));
    } else {
        begin = halfTurn - step.t_all / 2;
    }

    if (index == 0) {
        step.t_offset = begin;
        meander.ME_ACT.ME_MODE0 = mode;
    } else {
        step.t_offset_1 = begin;
        meander.ME_ACT.ME_MODE1 = mode;
    }
    Log::trace(cDebugInformation, "\ncompute_step_mode(%d). mode: %d, t_idle: %10.6lf, t_offset: %10.6lf", step.number,
               mode, step.t_idle, begin);
}

} // namespace NLxc40
