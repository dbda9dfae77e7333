// Runs a velocity move: the ramp of ramp.h, then the velocity that it has reached, until another command comes.
//
// `sg_v` counts in the direction of the change, so it is negative while a move slows down.
#include "sgstates.h"

namespace SG {

using namespace TG;

namespace {

void begin(tsDriveData& drive)
{
    tsSGMoveData& move = drive.sg_move;
    drive.sg_v = move.dir == 0 ? move.v_start : -move.v_start;
    drive.sg_a = 0;
    drive.pg_v_dest = move.v_dest;
    move.v_start = 0;
    clearFlag(drive, cDFR_VelocityReached | cDFR_AccelerationReached);
    drive.sg_n_profile = drive.sg_n = 0;
    drive.sg_state = eSG_SECTION_AccUp;
}

void cruise(tsDriveData& drive)
{
    setFlag(drive, cDFR_VelocityReached);
    ++drive.sg_n_profile;
    drive.sg_a = 0;
    drive.sg_n = 0;
}

// A move has no deceleration: sections that only a writer from outside can ask for are passed over.
void skipSection(tsDriveData& drive)
{
    if (drive.sg_state >= eSG_SECTION_DecUp && drive.sg_state <= eSG_SECTION_DecDown) {
        ++drive.sg_state;
        drive.sg_n = 0;
    } else if (drive.sg_state == eSG_SECTION_Delay) {
        ++drive.sg_state;
    }
}

} // namespace

void CmdMove()
{
    tsDriveData& drive = *pmData;
    drive.sg_move = drive.sg_move_next;
    drive.sg_n_profile = drive.sg_n = 0;
    drive.sg_state = eSG_SECTION_Start;
    installSGFunction(DrNo, DoMove, SG_STATE_Move);
}

void DoMove()
{
    if (!isOperationEnabled())
        return;
    tsDriveData& drive = *pmData;
    const tsSGMoveData& move = drive.sg_move;
    if (drive.sg_state == eSG_SECTION_Start)
        begin(drive);
    if (!accelerate(drive, move.j_adj, move.n_j, move.n_l, move.n_j)) {
        if (drive.sg_state == eSG_SECTION_VelConst)
            cruise(drive);
        else
            skipSection(drive);
    }
    putOutVelocity(drive, move.dir != 0);
}

} // namespace SG
