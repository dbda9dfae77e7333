// The record of a jump cut: Y travels along a line while Z (and A with it) goes down for every cut of a table.
//
//     up      \                           /
//     bridge   \___      ____      ______/
//     cut          \____/    \____/             Y from JC_S_START_Y to JC_S_END_Y
//
// A host writes the first three parts before it sends the command, the job the last. A field that moves breaks hosts.
// Positions are whole increments. Nothing in the record is aligned: take fields by value.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NJumpCut {

// JC_Ctrl (masks)
constexpr u16 eJC_BN_CTRL_Continous = 1 << 0; // Y doesn't stop at the cuts
constexpr u16 eJC_BN_CTRL_Enable_A = 1 << 1;
constexpr u16 eJC_BN_CTRL_Enable_X = 1 << 2;
constexpr u16 eJC_BN_CTRL_AutoEnable = 1 << 3; // home the drives and switch them on where needed
constexpr u16 eJC_BN_CTRL_Debug = 1 << 4;      // only stored

constexpr u8 cDirNegative = 1 << 0; // JC_DIR

constexpr int cMaxCuts = 128;

#pragma pack(push, 1)

struct tsParameters {
    u16 JC_Ctrl;
    u8 JC_ID_Y; // the controller enters the drive that got the command
    u8 JC_ID_X, JC_ID_Z, JC_ID_A;
    i16 JC_NO_CUTS;
    i16 JC_NO_STEPS; // only stored
    u8 reserved10[6];
    i32 JC_S_UP_Z0, JC_S_CUT_Z0, JC_S_BRIDGE_Z0; // the heights of Z
    i32 reserved28;
    i32 JC_S_UP_Z1, JC_S_CUT_Z1, JC_S_BRIDGE_Z1; // and of A
    i32 reserved44;
    i32 JC_S_START_Y, JC_S_START_X;
    i32 JC_S_END_Y;
    i32 JC_S_DX; // only stored
};

// mm/s
struct tsVelocities {
    double JC_VEL_Y, JC_VEL_X, JC_VEL_Z0, JC_VEL_Z1, JC_VEL_Y1;
};

struct tsCut {
    i32 start, end; // on Y
};

struct tsActual {
    i64 JC_V_Y, JC_V_Y1, JC_V_X, JC_V_Z, JC_V_A;        // the velocities in the units of the drives
    i64 JC_V_REF_Y, JC_V_REF_X, JC_V_REF_Z, JC_V_REF_A; // those that the drives had before the job
    double s_scale[4], v_scale[4];                      // only stored
    u16 JC_CUT_NO;                                      // the cut under way, from 0
    u32 reserved138, reserved142;
    u16 JC_XY_SET, JC_ZA_SET, JC_ALL_SET; // a bit for each drive
    u8 JC_DIR;
    u8 reserved153[7];
    // Too narrow for addresses, and open to every process: nobody follows them. JC_ID_Y names the same records.
    u32 JC_CMD_REF, JC_RESULT_1_REF, JC_RESULT_REF;
};

struct tsJumpCut {
    tsParameters JC_PAR;
    tsVelocities JC_PG;
    tsCut JC_BUFFER[cMaxCuts];
    tsActual JC_ACT;
};

#pragma pack(pop)

static_assert(sizeof(tsParameters) == 64 && offsetof(tsParameters, JC_S_UP_Z0) == 16);
static_assert(offsetof(tsParameters, JC_S_UP_Z1) == 32 && offsetof(tsParameters, JC_S_START_Y) == 48);
static_assert(sizeof(tsVelocities) == 40);
static_assert(sizeof(tsActual) == 172 && offsetof(tsActual, JC_CUT_NO) == 136 && offsetof(tsActual, JC_XY_SET) == 146);
static_assert(offsetof(tsActual, JC_DIR) == 152 && offsetof(tsActual, JC_CMD_REF) == 160);
static_assert(sizeof(tsJumpCut) == 1300 && offsetof(tsJumpCut, JC_ACT) == 1128);

} // namespace NJumpCut
