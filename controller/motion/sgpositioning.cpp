// Runs the positioning that the profile generator has planned (scurve.h), alone or as the path of a line or an arc.
//
//   a |  _|¯¯¯¯¯|_                               AccUp     n_j samples:  j .. n_j j
//     |_|         |_______________           _   AccConst  n_a
//     |                           |_       _|    AccDown   n_j:  n_j j .. j
//     |                             |_____|      VelConst  n_d
//                                                DecUp     n_j:  0 .. -(n_j - 1) j
//                                                DecConst  n_a + 1
//                                                DecDown   n_j:  -n_j j .. -j, then one sample onto the target
//
// A section that has no sample left hands the cycle on to the next one.
#include "sgstates.h"

#include "drivechecks.h"
#include "mathematics.h"

#include <cmath>

namespace SG {

using namespace TG;

namespace {

i64 samplesOf(const tsDriveData& drive, ESGSection section)
{
    return drive.sg_n_sect[section - eSG_SECTION_AccUp];
}

void enter(tsDriveData& drive, u8 section)
{
    drive.sg_state = section;
    drive.sg_n = 0;
}

// --- Start ---

void loadProfile(tsDriveData& drive, i64 jerk, i64 n_j, i64 n_a, i64 n_d)
{
    const i64 counts[] = { n_j, n_a, n_j, n_d, n_j, n_a, n_j };
    for (size_t i = 0; i < std::size(counts); ++i)
        drive.sg_n_sect[i] = static_cast<i32>(counts[i]);
    drive.sg_j = jerk;
    drive.sg_s_start = drive.sg_s_out;
    drive.sg_s = drive.sg_v = drive.sg_a = 0;
    drive.sg_n_profile = 0;
}

void loadPlannedProfile(tsDriveData& drive, const tsDriveData& planner)
{
    loadProfile(drive, planner.j_spt, planner.n_j, planner.n_a, planner.n_d);
    drive.sg_a_scale = planner.a_scale;
    drive.sg_dir = static_cast<u8>(planner.dir);
    clearFlag(drive, cDFR_AllReached);
}

void start(u16 number, tsDriveData& drive)
{
    enter(drive, eSG_SECTION_AccUp);
    installSGFunction(number, DoPos, SG_STATE_Pos);
}

// It runs the same path, and its own `ipm_*` fields say what it makes of it.
void startPartner(const tsDriveData& drive)
{
    if (drive.ipm_Mode == eIPM_NoInterpolation || drive.ipm_Mode > eIPM_VECTOR)
        return;
    const u16 number = drive.ipm_SlaveAxis;
    if (tsDriveData* partner = DV::findDrive(number)) {
        loadPlannedProfile(*partner, drive);
        start(number, *partner);
    }
}

// --- Sections ---

// Every step of the velocity comes a fraction late, which adds up to the distance that the plateau left over.
void advanceBraking(tsDriveData& drive, i64 jerk)
{
    drive.sg_a += jerk;
    drive.sg_v_raw += drive.sg_a;
    drive.sg_v = drive.sg_v_raw - static_cast<i64>(i128 { drive.sg_a } * drive.sg_a_scale >> 16);
    drive.sg_s += drive.sg_v;
    countSample(drive);
}

// False: the curve has come to its end.
bool stepCurve(tsDriveData& drive)
{
    if (accelerate(drive, drive.sg_j, samplesOf(drive, eSG_SECTION_AccUp), samplesOf(drive, eSG_SECTION_AccConst),
                   samplesOf(drive, eSG_SECTION_AccDown)))
        return true;

    switch (drive.sg_state) {
    case eSG_SECTION_VelConst:
        if (drive.sg_n < samplesOf(drive, eSG_SECTION_VelConst)) {
            setFlag(drive, cDFR_VelocityReached);
            advance(drive, 0);
            return true;
        }
        enter(drive, eSG_SECTION_DecUp);
        drive.sg_v_raw = drive.sg_v;
        [[fallthrough]];
    case eSG_SECTION_DecUp:
        clearFlag(drive, cDFR_VelocityReached);
        if (drive.sg_n < samplesOf(drive, eSG_SECTION_DecUp)) {
            advanceBraking(drive, drive.sg_n == 0 ? 0 : -drive.sg_j);
            return true;
        }
        enter(drive, eSG_SECTION_DecConst);
        drive.sg_a -= drive.sg_j;
        [[fallthrough]];
    case eSG_SECTION_DecConst:
        if (drive.sg_n <= samplesOf(drive, eSG_SECTION_DecConst)) {
            setFlag(drive, cDFR_AccelerationReached);
            advanceBraking(drive, 0);
            return true;
        }
        enter(drive, eSG_SECTION_DecDown);
        [[fallthrough]];
    case eSG_SECTION_DecDown:
        clearFlag(drive, cDFR_AccelerationReached);
        if (drive.sg_n < samplesOf(drive, eSG_SECTION_DecDown)) {
            advanceBraking(drive, drive.sg_n == 0 ? 0 : drive.sg_j);
            return true;
        }
        drive.sg_n = 0;
        return false;
    default:
        return drive.sg_state != cSectionFinish && drive.sg_state != eSG_SECTION_Delay;
    }
}

// --- Output ---

i64 fromStart(const tsDriveData& drive, i64 way)
{
    return drive.sg_dir == 0 ? drive.sg_s_start + way : drive.sg_s_start - way;
}

// `ipm_s_Start` is the circle's function at the start of the path, `ipm_s_End` at its end.
i64 wayOnArc(tsDriveData& drive)
{
    const long double radius = drive.ipm_s_Radius;
    const long double angle = (drive.sg_s + drive.ipm_s_Offset) / radius;
    drive.test_1 = saturated<i64>(angle * cIncrement);
    const long double function = drive.ipm_Mode == eIPM_ARC_Sinus ? std::sin(angle) : std::cos(angle) - 1;
    return saturated<i64>(radius * function) - drive.ipm_s_Start;
}

// `ipm_Scale` has only 16 fraction bits; `ipm_ErrScale` makes up for the rest.
i64 wayOnLine(tsDriveData& drive)
{
    drive.test_1 = drive.sg_s;
    return (drive.sg_s >> 16) * drive.ipm_Scale + wholeIncrements(drive.sg_s) * drive.ipm_ErrScale;
}

void putOut(tsDriveData& drive)
{
    switch (drive.ipm_Mode) {
    case eIPM_NoInterpolation:
        drive.sg_s_out = fromStart(drive, drive.sg_s);
        drive.sg_v_out = drive.sg_dir == 0 ? drive.sg_v : -drive.sg_v;
        drive.sg_a_out = drive.sg_dir == 0 ? drive.sg_a : -drive.sg_a;
        break;
    case eIPM_ARC_Sinus:
    case eIPM_ARC_CoSinus:
        clearFlag(drive, cDFR_AllReached);
        putOutPosition(drive, fromStart(drive, wayOnArc(drive)));
        break;
    case eIPM_VECTOR:
        putOutPosition(drive, fromStart(drive, wayOnLine(drive)));
        break;
    default:
        break;
    }
}

void endPathAt(tsDriveData& drive, i64 position)
{
    drive.sg_s_out = drive.s_dest = drive.pg_s_dest = position;
    drive.sg_arc_v_out = drive.sg_arc_a_out = 0;
}

// Exactly on the target, whatever the rounding of the samples has left.
void finish(tsDriveData& drive)
{
    switch (drive.ipm_Mode) {
    case eIPM_NoInterpolation:
        drive.sg_s_out = drive.sg_s_start = drive.s_dest;
        break;
    case eIPM_ARC_Sinus:
    case eIPM_ARC_CoSinus:
        endPathAt(drive, fromStart(drive, drive.ipm_s_End - drive.ipm_s_Start));
        break;
    case eIPM_VECTOR:
        endPathAt(drive, drive.ipm_s_End);
        break;
    default:
        break;
    }
    writeFlags(drive, cDFR_AllReached, cDFR_PositionReached);
    drive.sg_s = 0;
    standStill(drive);
    drive.sg_state = cSectionFinished;
    installHold(DrNo);
}

} // namespace

bool accelerate(tsDriveData& drive, i64 jerk, i64 n_up, i64 n_const, i64 n_down)
{
    switch (drive.sg_state) {
    case eSG_SECTION_AccUp:
        if (drive.sg_n < n_up) {
            advance(drive, jerk);
            return true;
        }
        enter(drive, eSG_SECTION_AccConst);
        [[fallthrough]];
    case eSG_SECTION_AccConst:
        if (drive.sg_n < n_const) {
            setFlag(drive, cDFR_AccelerationReached);
            advance(drive, 0);
            return true;
        }
        enter(drive, eSG_SECTION_AccDown);
        [[fallthrough]];
    case eSG_SECTION_AccDown:
        clearFlag(drive, cDFR_AccelerationReached);
        if (drive.sg_n < n_down) {
            advance(drive, drive.sg_n == 0 ? 0 : -jerk);
            return true;
        }
        enter(drive, eSG_SECTION_VelConst);
        drive.sg_a = 0;
        return false;
    default:
        return false;
    }
}

void CmdPos()
{
    tsDriveData& drive = *pmData;
    switch (drive.sg_mode) {
    case eMode_ProfileGenerator:
        loadPlannedProfile(drive, drive);
        if (drive.sg_s_out == drive.pg_s_dest) {
            installHold(DrNo);
            return;
        }
        startPartner(drive);
        break;
    case eMode_JerkOnly:
        loadProfile(drive, drive.sg_j_dest_adj, drive.sg_n_j_dest, 0, 0);
        drive.sg_dir = 0;
        break;
    case eMode_JerkAndAcceleration:
        loadProfile(drive, drive.sg_j_mode2, drive.sg_n_j_mode2, drive.sg_n_a_mode2, 0);
        drive.sg_dir = 0;
        break;
    default:
        loadProfile(drive, drive.pg_j_spt_adj, drive.pg_n_aDURCHj, 0, 0);
    }
    start(DrNo, drive);
}

void DoPos()
{
    if (!isOperationEnabled())
        return;
    if (stepCurve(*pmData))
        putOut(*pmData);
    else
        finish(*pmData);
}

} // namespace SG
