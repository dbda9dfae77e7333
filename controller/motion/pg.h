// The profile generator: plans positionings into a drive's record, where the setpoint generator finds them.
#pragma once

#include "drivedatarecord.h"

namespace PG {

u32 Init_PG(void*);
void doNonRealTime(); // the test mode

// From `pg_v_spt`, `pg_a_spt` and `pg_j_spt`; eERR_VelocityOutOfLimits when one of them is too small.
u32 computeBaseParameters(TG::tsDriveData& drive);
// The move from `sg_s_out` to `pg_s_dest`, after the base parameters; eERR_Profile when it would last too long to be
// counted. For less than an increment the set point jumps at once.
u32 computeProfilData(TG::tsDriveData& drive);

u32 startMove(TG::tsDriveData& drive, const TG::tsSGMoveData& move);

} // namespace PG
