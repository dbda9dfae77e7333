// The record of a meander: the scanner stage exposes an area line by line.
//
//     P1  ^--+  ^--+        y runs along a line, from P0 to P1; x is the direction of the steps.
//         |  |  |  |        After every ME_NO_SEG lines the step is ME_WIDTH_X2, else ME_WIDTH_X1.
//     P0  |  v--+  v
//
// A host writes the first four parts, each as one object, before it sends the command. The job fills the rest, and the
// set-point generators of the two drives empty its queue. A field that moves breaks every host.
//
// Lengths are in mm, times in s. The record lies at an odd place in shared memory, so nothing in it is aligned: take
// fields by value, never by reference or pointer. "Only stored" are fields that the controller carries for the host.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NMeander {

// ME_CTRL_FLAGS (masks). With eRotate and pulses, pixels are missing at the edge of the area where its lines drift, or
// are shorter along Y, by more than their run-up. ME_SURFACE_OFFSET makes that longer.
constexpr u8 eSmooth = 1 << 0;       // stretch the X step over the whole turn of Y
constexpr u8 eRotate = 1 << 1;       // rotate the area onto P0-P1, in place of shearing it
constexpr u8 eEnEncoderFct = 1 << 2; // encoder emulation for the scanner cards
constexpr u8 eEnFocus = 1 << 3;
constexpr u8 eEnDrives = 1 << 4; // switch the drives on before, and off after
constexpr u8 eME_BN_CTRL_UseParkPosition = 1 << 5;
constexpr u8 eME_BN_CTRL_Simulation = 1 << 6; // compute the set points, but don't move
constexpr u8 eInitEncoderFct = 1 << 7;        // only stored

// ME_EV and ME_EVENTS (masks)
constexpr u8 eME_BN_EV_ChangeDir = 1 << 0;
constexpr u8 eME_BN_EV_EnableFocusCtrl = 1 << 1;
constexpr u8 eME_BN_EV_IncrementStep = 1 << 2;

constexpr int cQueueSlots = 64; // point number n lies in slot n % cQueueSlots

#pragma pack(push, 1)

// --- What the host writes ---

struct tsExposure {
    double ME_P0_X, ME_P0_Y; // the first line, in machine coordinates
    double ME_P1_X, ME_P1_Y;
    double ME_WIDTH_X1; // its sign is the direction of the steps
    double ME_WIDTH_X2;
    u32 ME_NO_TOTAL; // lines
    u32 ME_NO_SEG;
    u8 reserved[8];
};

// 0 or less: the drive's own setting.
struct tsLimits {
    double ME_VEL_X, ME_VEL_Y;
    double ME_ACC_X, ME_ACC_Y;
    double ME_JERK_X, ME_JERK_Y;
    double ME_VEL_Y_MIN; // only stored
};

struct tsTrigger {
    double ME_FREQ_MAX; // pixels a second
    double ME_PIXEL_SIZE;
    u32 ME_PIXEL_COUNT; // of a line; 0 fits the line to whole pixels
    u8 reserved[4];
    double ME_FREQ_MAX_SCALE; // from here on only stored
    double ME_PULSE_SHIFT_N, ME_PULSE_SHIFT_P;
    double ME_PULSE_DELAY_N, ME_PULSE_DELAY_P;
    double ME_PULSE_OFFSET;
    double ME_EXP_ADJUST;
};

struct tsParameters {
    u8 ME_ID_X;
    u8 ME_ID_Y;  // the controller enters the drive that got the command
    u8 ME_IO_NO; // the output that enables the focus control
    u8 reserved3;
    u16 ME_CTRL_FLAGS;
    u8 reserved6[2];
    double ME_FRAME_WIDTH;    // the focus control is on this far before and behind a line
    double ME_SURFACE_OFFSET; // run-in and run-out at exposure velocity
    double ME_VEL_SCALE;      // only stored
    double ME_FOCUS_TIME;     // the focus settles for 2000 ms times this
    double ME_S_PARK_Y;       // where X parks (sic)
    double ME_S_PARK_X;       // where Y parks
    double ME_S_RAMP_MAX_Y;   // only stored
};

// --- What the job computes ---

// One jerk-limited move: time, velocity and distance at the end of each phase, counted from its start.
struct tsPG_Params {
    u8 mode;
    u8 number; // shown in a trace
    u8 reserved2[6];
    double scale;                // of time
    double t_offset, t_offset_1; // when the short and the large step begin in their turn
    double t_idle;
    double reserved40;
    double t_jerk, v_jerk, s_jerk;
    double t_acc, v_acc, s_acc;
    double t_ramp, v_ramp, s_ramp;
    double t_roof, v_roof, s_roof;
    double t_all, v_all, s_all;
};

// From the coordinates of the meander to those of the machine.
struct tsTransform {
    u8 ME_MODE; // only stored
    u8 reserved[7];
    double ME_ScaleX;              // shear, DX / DY
    double ME_ScaleY;              // sign of DY
    double ME_OffsetX, ME_OffsetY; // P0
    double ME_SIN, ME_COS;
    double ME_TR_SG_X, ME_TR_SG_Y; // set-point units in a mm
    double ME_TR_SG_INV_X, ME_TR_SG_INV_Y;
};

struct tsActual {
    u8 ME_MODE0, ME_MODE1; // how Y turns in the short and in the large step
    u8 ME_ACT_FLAGS;       // ME_CTRL_FLAGS as they were at the start
    u8 reserved[13];
    u32 ME_N_PIXEL_RAMP; // only stored
    u32 ME_N_PIXEL_EXPOSURE;
    double ME_DS;        // length of a line
    double ME_DX, ME_DY; // P1 - P0
    double ME_DS_ROOF;
    double ME_PS_X, ME_PS_Y;            // the start as planned
    double ME_PAS_X, ME_PAS_Y;          // and as approached, on the grid of pixels
    double ME_ME_DIR_X, ME_ME_DIR_Y;    // only stored
    double ME_FRAME_LOW, ME_FRAME_HIGH; // the focus control is on between these y
    double ME_MIN, ME_MAX;              // only stored
    double ME_WIDTH_X, ME_WIDTH_Y;      // ME_WIDTH_X1 and ME_WIDTH_X2 as they were at the start
    double ME_T_EX_START_OFFSET, ME_S_EX_START_OFFSET;
    double ME_T_RAMP_START_OFFSET, ME_S_RAMP_START_OFFSET;
    double ME_S_SCALE_X, ME_S_SCALE_Y; // from here on only stored
    double ME_V_SCALE_X, ME_V_SCALE_Y;
    double ME_A_SCALE_X, ME_A_SCALE_Y;
    double ME_J_SCALE_X, ME_J_SCALE_Y;
    u32 ME_RESULT2_PTR;
};

struct tsPoint {
    double x, y;
};

// A point for every cycle, in the coordinates of the meander.
struct tsBuffer {
    tsPoint ME_POINTS[cQueueSlots];
    tsPoint ME_V[cQueueSlots]; // mm/s
    u8 ME_EVENTS[cQueueSlots];
};

struct tsOutput {
    u8 ME_ID_X, ME_ID_Y; // only stored
    u8 ME_EV;            // events of the next points
    u8 ME_STEP_MARK;
    u8 ME_DIR_REQUEST; // turn the direction of the encoder with the next point
    u8 ME_DIR_STATE;
    u8 reserved[2];
    i32 ME_InCounter;                   // written by the job alone
    i32 ME_OutCounterX, ME_OutCounterY; // each by the generator of its drive
    i32 ME_EXP_NO;                      // the line under way, from 1
    double ME_DIR_X, ME_DIR_Y;          // 1 or -1
    double ME_P_X, ME_P_Y;              // only stored
    double ME_T;                        // since the start
    double ME_DT;                       // from the last point to the end of its segment
    tsPoint ME_V;                       // only stored
    tsPoint ME_S;                       // where the next segment starts
    double ME_mm_to_sg_X, ME_mm_to_sg_Y;
    double ME_mm_s_to_sg_X, ME_mm_s_to_sg_Y;
    tsBuffer ME_BUFFER;
};

struct tsMeander {
    tsExposure ME_EX;
    tsLimits ME_PG;
    tsTrigger ME_TR;
    tsParameters ME_PA;
    tsPG_Params ME_RAMP_Y;  // from standstill to exposure velocity
    tsPG_Params ME_STEP_Y;  // the turn
    tsPG_Params ME_MOVE_Y;  // the line
    tsPG_Params ME_STEP_X0; // the short step
    tsPG_Params ME_STEP_X1; // the large step
    tsTransform ME_TRANS;
    tsActual ME_ACT;
    tsOutput ME_OUT;
};

#pragma pack(pop)

static_assert(sizeof(tsExposure) == 64 && offsetof(tsExposure, ME_NO_TOTAL) == 48);
static_assert(sizeof(tsLimits) == 56);
static_assert(sizeof(tsTrigger) == 80 && offsetof(tsTrigger, ME_FREQ_MAX_SCALE) == 24);
static_assert(sizeof(tsParameters) == 64 && offsetof(tsParameters, ME_CTRL_FLAGS) == 4);
static_assert(sizeof(tsPG_Params) == 168 && offsetof(tsPG_Params, scale) == 8 && offsetof(tsPG_Params, t_jerk) == 48);
static_assert(sizeof(tsTransform) == 88 && offsetof(tsTransform, ME_SIN) == 40);
static_assert(sizeof(tsActual) == 252 && offsetof(tsActual, ME_DS) == 24 && offsetof(tsActual, ME_WIDTH_X) == 136);
static_assert(sizeof(tsOutput) == 2248 && offsetof(tsOutput, ME_InCounter) == 8 && offsetof(tsOutput, ME_S) == 88);
static_assert(offsetof(tsOutput, ME_BUFFER) == 136);
static_assert(sizeof(tsMeander) == 3692 && offsetof(tsMeander, ME_RAMP_Y) == 264);
static_assert(offsetof(tsMeander, ME_TRANS) == 1104 && offsetof(tsMeander, ME_OUT) == 1444);

} // namespace NMeander
