// The first contents of the records of the meander and the jump cut.
#include "jobdefaults.h"

#include "driveunits.h"

namespace NLxc40 {

void initMeander(NMeander::tsMeander& meander)
{
    meander = {};

    NMeander::tsExposure& area = meander.ME_EX;
    area.ME_P0_Y = 40;
    area.ME_P1_Y = 140;
    area.ME_WIDTH_X1 = 10;
    area.ME_WIDTH_X2 = 20;
    area.ME_NO_TOTAL = 4;
    area.ME_NO_SEG = 2;

    NMeander::tsLimits& limits = meander.ME_PG;
    limits.ME_VEL_X = limits.ME_VEL_Y = 200;
    limits.ME_ACC_X = limits.ME_ACC_Y = 500;
    limits.ME_JERK_X = limits.ME_JERK_Y = 50'000;

    meander.ME_TR.ME_FREQ_MAX = 15'000;
    meander.ME_TR.ME_PIXEL_SIZE = 0.01;

    NMeander::tsParameters& parameters = meander.ME_PA;
    parameters.ME_ID_X = 1;
    parameters.ME_IO_NO = 5;
    parameters.ME_CTRL_FLAGS = NMeander::eEnDrives;
    parameters.ME_FRAME_WIDTH = 1;
    parameters.ME_VEL_SCALE = 1;
    parameters.ME_FOCUS_TIME = 100;
    parameters.ME_S_PARK_X = parameters.ME_S_PARK_Y = 10;

    meander.ME_RAMP_Y.scale = meander.ME_STEP_Y.scale = meander.ME_MOVE_Y.scale = meander.ME_STEP_X1.scale = 1;

    NMeander::tsTransform& transform = meander.ME_TRANS;
    transform.ME_ScaleX = transform.ME_ScaleY = transform.ME_SIN = transform.ME_COS = 1;

    NMeander::tsActual& actual = meander.ME_ACT;
    actual.ME_S_SCALE_X = actual.ME_V_SCALE_X = actual.ME_A_SCALE_X = actual.ME_J_SCALE_X = 1;
    actual.ME_S_SCALE_Y = actual.ME_V_SCALE_Y = actual.ME_A_SCALE_Y = actual.ME_J_SCALE_Y = 1;

    meander.ME_OUT.ME_ID_X = 1;
    meander.ME_OUT.ME_DIR_X = meander.ME_OUT.ME_DIR_Y = 1;
}

void initJumpCut(NJumpCut::tsJumpCut& jumpCut)
{
    constexpr i32 cMm = cIncrementsInMillimetre;
    jumpCut = {};

    NJumpCut::tsParameters& parameters = jumpCut.JC_PAR;
    parameters.JC_Ctrl = NJumpCut::eJC_BN_CTRL_AutoEnable | NJumpCut::eJC_BN_CTRL_Debug;
    parameters.JC_ID_Z = parameters.JC_ID_A = 1;
    parameters.JC_NO_CUTS = 5;
    parameters.JC_NO_STEPS = 1;
    parameters.JC_S_UP_Z0 = 7 * cMm;
    parameters.JC_S_CUT_Z0 = 4 * cMm;
    parameters.JC_S_BRIDGE_Z0 = 5 * cMm;
    parameters.JC_S_CUT_Z1 = 3 * cMm;
    parameters.JC_S_BRIDGE_Z1 = 2 * cMm;
    parameters.JC_S_START_Y = 1 * cMm;
    parameters.JC_S_END_Y = 200 * cMm;

    NJumpCut::tsVelocities& velocities = jumpCut.JC_PG;
    velocities.JC_VEL_X = 100;
    velocities.JC_VEL_Y = velocities.JC_VEL_Y1 = velocities.JC_VEL_Z0 = velocities.JC_VEL_Z1 = 50;

    for (int cut = 0; cut < NJumpCut::cMaxCuts; ++cut)
        jumpCut.JC_BUFFER[cut] = { (40 * cut + 10) * cMm, (40 * cut + 20) * cMm };

    for (int axis = 0; axis < 4; ++axis) {
        jumpCut.JC_ACT.s_scale[axis] = cOneMillimetre;
        jumpCut.JC_ACT.v_scale[axis] = cOneMillimetrePerSecond;
    }
    jumpCut.JC_ACT.reserved138 = 5;
}

} // namespace NLxc40
