// The checks of a jump cut: its drives, its velocities, and the order of its cuts.
#include "jumpcutplan.h"

#include "commandline.h"
#include "errorcodes.h"
#include "leader.h"
#include "log.h"
#include "mathematics.h"

#include <algorithm>
#include <bitset>

namespace NLxc40 {

using namespace NJumpCut;
using NCmdLine::cDebugErrors;

namespace {

// Also those that aren't used must exist; those that are must all be different.
bool collectDrives(tsJumpCut& jumpCut, u16 drives)
{
    const NJumpCut::tsParameters& ids = jumpCut.JC_PAR;
    const bool hasX = hasOption(jumpCut, eJC_BN_CTRL_Enable_X);
    const bool hasA = hasOption(jumpCut, eJC_BN_CTRL_Enable_A);
    NJumpCut::tsActual& actual = jumpCut.JC_ACT;
    actual.JC_XY_SET = maskOf(ids.JC_ID_Y) | (hasX ? maskOf(ids.JC_ID_X) : 0);
    actual.JC_ZA_SET = maskOf(ids.JC_ID_Z) | (hasA ? maskOf(ids.JC_ID_A) : 0);
    actual.JC_ALL_SET = actual.JC_XY_SET | actual.JC_ZA_SET;
    Log::trace(cDebugErrors, "\nJumpCut::checkParameter(). XY_SET: %x, ZA_SET: %x", actual.JC_XY_SET, actual.JC_ZA_SET);
    return std::max({ ids.JC_ID_Y, ids.JC_ID_X, ids.JC_ID_Z, ids.JC_ID_A }) < drives
           && std::bitset<cMailboxDrives>(actual.JC_ALL_SET).count() == 2U + hasX + hasA;
}

i64 velocityOf(double mmPerS, i64 ofDrive)
{
    const i64 velocity = saturated<i64>(mmPerS * cOneMillimetrePerSecond);
    return velocity > cIncrement ? velocity : ofDrive;
}

void convertVelocities(tsJumpCut& jumpCut)
{
    const tsVelocities& wanted = jumpCut.JC_PG;
    NJumpCut::tsActual& actual = jumpCut.JC_ACT;
    actual.JC_V_Y = velocityOf(wanted.JC_VEL_Y, actual.JC_V_REF_Y);
    actual.JC_V_Y1 = velocityOf(wanted.JC_VEL_Y1, actual.JC_V_REF_Y);
    actual.JC_V_Z = velocityOf(wanted.JC_VEL_Z0, actual.JC_V_REF_Z);
    if (hasOption(jumpCut, eJC_BN_CTRL_Enable_A))
        actual.JC_V_A = velocityOf(wanted.JC_VEL_Z1, actual.JC_V_REF_A);
    if (hasOption(jumpCut, eJC_BN_CTRL_Enable_X))
        actual.JC_V_X = velocityOf(wanted.JC_VEL_X, actual.JC_V_REF_X);
}

// Names all that is wrong with it.
bool checkCut(const tsJumpCut& jumpCut, int number)
{
    const bool isNegative = jumpCut.JC_ACT.JC_DIR == cDirNegative;
    const tsCut cut = jumpCut.JC_BUFFER[number];
    const tsCut before = jumpCut.JC_BUFFER[std::max(number - 1, 0)];
    const bool isOutside = isBehind(jumpCut, jumpCut.JC_PAR.JC_S_START_Y, cut.start)
                           || isBehind(jumpCut, cut.end, jumpCut.JC_PAR.JC_S_END_Y);
    const bool isReversed = !isBehind(jumpCut, cut.end, cut.start);
    const bool isOutOfOrder = isBehind(jumpCut, before.start, cut.start) || isBehind(jumpCut, before.end, cut.end);
    if (isOutside)
        Log::trace(cDebugErrors, "\nJumpCut::checkParameter(). table[%d] out of limits!", number);
    if (isReversed)
        Log::trace(cDebugErrors, "\nJumpCut::checkParameter(). table[%d]. start %s end!", number,
                   isNegative ? "<=" : ">=");
    if (isOutOfOrder)
        Log::trace(cDebugErrors, "\nJumpCut::checkParameter(). table[%d] %s table[%d]!", number, isNegative ? ">" : "<",
                   number - 1);
    return !isOutside && !isReversed && !isOutOfOrder;
}

bool checkCuts(const tsJumpCut& jumpCut)
{
    const int cuts = jumpCut.JC_PAR.JC_NO_CUTS;
    if (cuts > cMaxCuts) {
        Log::trace(cDebugErrors, "\nJumpCut::checkParameter(). no of cuts[%d] out of limits!", cuts);
        return false;
    }
    bool areGood = true;
    for (int number = 0; number < cuts; ++number)
        areGood &= checkCut(jumpCut, number);
    return areGood;
}

} // namespace

u32 checkParameter(tsJumpCut& jumpCut, u16 drives)
{
    u32 result = collectDrives(jumpCut, drives) ? eERR_None : eERR_ParameterError;
    if (result == 0)
        convertVelocities(jumpCut);

    const i32 start = jumpCut.JC_PAR.JC_S_START_Y;
    const i32 end = jumpCut.JC_PAR.JC_S_END_Y;
    jumpCut.JC_ACT.JC_DIR = end <= start ? cDirNegative : 0;
    Log::trace(NCmdLine::cDebugInformation, "\nJumpCut::checkParameter(). Dir: %s, Start: %d, End: %d",
               end <= start ? "neg" : "pos", start, end);

    if (!checkCuts(jumpCut))
        result = eERR_ParameterOutOfLimits;
    if (result != 0)
        Log::trace(cDebugErrors, "\nJumpCut::checkParameter(). Parameter fault: %d!", result);
    return result;
}

} // namespace NLxc40
