// The profile generator: between the planner of scurve.h and the drive records. It runs in the caller's task, so the
// cyclic task is spared all roots and divisions.
#include "pg.h"

#include "drivechecks.h"
#include "errorcodes.h"
#include "fpga.h"
#include "mathematics.h"
#include "noncyclic.h"
#include "scurve.h"
#include "sgstates.h"
#include "target.h"

namespace PG {

using namespace TG;

namespace {

SCurve::Base baseOf(const tsDriveData& drive)
{
    SCurve::Base base;
    base.v = drive.pg_v_spt_adj;
    base.a = drive.pg_a_spt_adj;
    base.d = drive.pg_d_spt_adj;
    base.j = drive.pg_j_spt_adj;
    base.n_v = drive.pg_n_vDURCHa;
    base.n_j = drive.pg_n_aDURCHj;
    base.n_a = drive.pg_n_aConst;
    base.s_short = drive.pg_s_sDestohneA;
    base.s_medium = drive.pg_s_sDestmitA;
    return base;
}

void store(tsDriveData& drive, const SCurve::Base& base)
{
    drive.pg_v_spt_adj = base.v;
    drive.pg_a_spt_adj = base.a;
    drive.pg_d_spt_adj = base.d;
    drive.pg_j_spt_adj = base.j;
    drive.pg_n_vDURCHa = static_cast<i32>(base.n_v);
    drive.pg_n_aDURCHj = static_cast<i32>(base.n_j);
    drive.pg_n_aConst = static_cast<i32>(base.n_a);
    if (base.n_vR != 0)
        drive.pg_n_vRuck_Durch_aSpt = static_cast<i32>(base.n_vR);
    drive.pg_v_j = base.v_j;
    drive.pg_s_j = base.s_j;
    drive.pg_s_sDachohneA = base.s_short >> 1;
    drive.pg_s_sDestohneA = base.s_short;
    drive.pg_s_sDachmitA = base.s_medium >> 1;
    drive.pg_s_sDestmitA = base.s_medium;
}

void storeRamps(tsDriveData& drive, const SCurve::Profile& profile)
{
    drive.v_spt = profile.v;
    drive.a_spt = profile.a;
    drive.j_spt = profile.j;
    drive.n_j = profile.n_j;
    drive.v_j = profile.v_j;
    drive.s_j = profile.s_j;
    drive.s_dach = profile.s_dach;
}

// --- Test mode: while its input is on, a drive goes to and fro between 0 and `pg_s_dest_test` ---

enum ETestState : u8 { eTest_Off, eTest_WaitForStart, eTest_Pause };

constexpr int cGoOnInput = 6; // ends the pause, for all drives

bool isInputOn(int input)
{
    return (NFPGA::psFPGA->DigitalIn[0] >> input % 32 & 1) != 0;
}

void startTestMove(tsDriveData& drive)
{
    if (computeBaseParameters(drive) != 0)
        return;
    const i64 last = drive.pg_s_dest;
    drive.pg_s_dest = last == drive.pg_s_dest_test ? 0 : drive.pg_s_dest_test;
    if (computeProfilData(drive) != 0) {
        drive.pg_s_dest = last;
        return;
    }
    drive.pg_test_delay = static_cast<i16>(drive.pg_t_delay);
    DV::forceCommand(drive, SG::eCmd_Pos);
    drive.pg_test_state = eTest_Pause;
}

void pause(tsDriveData& drive)
{
    if (!hasFlag(drive, cDFR_PositionReached))
        return;
    if (drive.pg_test_delay > 0)
        --drive.pg_test_delay;
    else if (isInputOn(cGoOnInput))
        drive.pg_test_state = eTest_WaitForStart;
}

} // namespace

void doNonRealTime()
{
    for (int n = 0; tsDriveData* drive = DV::findDrive(n); ++n) {
        const int startInput = 8 * n + 7;
        if (drive->pg_test_state == eTest_Pause) {
            pause(*drive);
            if (!isInputOn(startInput))
                drive->pg_test_state = eTest_WaitForStart;
        } else if (drive->pg_test_state == eTest_WaitForStart) {
            if (drive->sg_state == SG::cSectionFinish || isInputOn(startInput))
                startTestMove(*drive);
        }
    }
}

u32 Init_PG(void*)
{
    for (u16 n = 0; n < cMaxDrives; ++n)
        getDriveDataPointer(n)->pg_test_state = eTest_Off;
    NCyclic::installNRTFunction(doNonRealTime, NCyclic::eNCycle_ProfileGenerator);
    return 0;
}

// --- Positionings ---

u32 computeBaseParameters(tsDriveData& drive)
{
    drive.pg_v_spt_adj = even(drive.pg_v_spt);
    drive.pg_a_spt_adj = even(drive.pg_a_spt);
    drive.pg_j_spt_adj = even(drive.pg_j_spt);
    const auto base = SCurve::fitLimits(drive.pg_v_spt, drive.pg_a_spt, drive.pg_j_spt);
    if (!base)
        return eERR_VelocityOutOfLimits;
    store(drive, *base);
    return 0;
}

u32 computeProfilData(tsDriveData& drive)
{
    const i64 target = drive.pg_s_dest;
    const i64 way = target - drive.sg_s_out;
    const i64 distance = magnitude(way);
    const SCurve::Base base = baseOf(drive);
    drive.dir = way < 0;
    drive.s_ds = distance;
    if (wholeIncrements(distance) == 0 && distance <= base.s_short) {
        drive.sg_s_out = target;
    } else if (const auto profile = SCurve::plan(base, distance)) {
        storeRamps(drive, *profile);
        drive.n_a = profile->n_a;
        drive.n_d = profile->n_d;
        drive.s_err = profile->s_err;
        drive.a_scale = profile->a_scale;
    } else {
        return eERR_Profile;
    }
    drive.s_dest = target;
    drive.sg_mode = SG::eMode_ProfileGenerator;
    return 0;
}

// --- Velocity moves ---

u32 startMove(tsDriveData& drive, const tsSGMoveData& move)
{
    drive.sg_move_next = move;
    drive.sg_mode = SG::eMode_ProfileGenerator;
    return DV::giveCommand(drive, SG::eCmd_Move);
}

} // namespace PG
