// Checks what a host has written into the record of a jump cut. Nothing moves here.
#pragma once

#include "jumpcutrecord.h"

namespace NLxc40 {

// For a stage with that many drives. Fills the sets of drives and the direction in any case, and the velocities when the
// drives exist; for those too slow to use, JC_V_REF_ must be there. 0, eERR_ParameterError for the drives, or
// eERR_ParameterOutOfLimits for the cuts.
u32 checkParameter(NJumpCut::tsJumpCut& jumpCut, u16 drives);

inline bool hasOption(const NJumpCut::tsJumpCut& jumpCut, u16 mask)
{
    return (jumpCut.JC_PAR.JC_Ctrl & mask) != 0;
}

// In the direction in which Y travels.
inline bool isBehind(const NJumpCut::tsJumpCut& jumpCut, i64 position, i64 mark)
{
    return (jumpCut.JC_ACT.JC_DIR & NJumpCut::cDirNegative) != 0 ? position < mark : position > mark;
}

} // namespace NLxc40
