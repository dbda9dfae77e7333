// The working record of a drive: block 13 "DRIVES_ACTUAL" of area "GLOBAL", one record a drive. The tasks of the
// controller and other processes read and write it without a lock; a field that moves breaks them.
//
// Units are those of driveinitrecord.h, except in the jerk-limited generator. Fields lie at odd addresses: take them by
// value. A reference or pointer to one (std::min, std::clamp, a range-for over an array) is misaligned.
// Fields for addresses only say 0 or not 0; the pointers stand in `tsDrivePointers` (target.h).
#pragma once

#include "driveconfigrecord.h"
#include "driveinitrecord.h"

namespace SG {

// What `sg_cmd` asks of the setpoint generator.
enum ECmd : u16 {
    eCmd_None = 0,
    eCmd_Hold = 2,
    eCmd_Stop = 4,
    eCmd_Move = 5,
    eCmd_Pos = 6,
    eCmd_Offset = 9,
    eCmd_Gear = 10,
    eCmd_Gantry = 11,
    eCmd_Meander = 14,
    eCmd_ChangeOnTheFly = 15,
};

} // namespace SG

namespace TG {

enum EDriveState : u16 {
    eIdle,
    eNotReadyToSwitchOn,
    eSwitchOnDisabled,
    eReadyToSwitchOn,
    eSwitchedOn,
    eOperationEnabled,
    eQuickStopActive,
    eFaultReactionActive,
    eFault,
};

// What the setpoint generator is doing.
enum ESGFunction : u8 {
    SG_STATE_None,
    SG_STATE_Off,
    SG_STATE_Hold,
    SG_STATE_StopOff,
    SG_STATE_Stop,
    SG_STATE_Move,
    SG_STATE_Pos,
    SG_STATE_Arc,
    SG_STATE_Slave,
    SG_STATE_Offset,
    SG_STATE_Gear,
    SG_STATE_Gantry,
    SG_STATE_MoveJL,
    SG_STATE_PosJL,
    SG_STATE_User = 16,
};

// Where it is in a profile.
enum ESGSection : u8 {
    eSG_SECTION_Idle,
    eSG_SECTION_Start,
    eSG_SECTION_AccUp,
    eSG_SECTION_AccConst,
    eSG_SECTION_AccDown,
    eSG_SECTION_VelConst,
    eSG_SECTION_DecUp,
    eSG_SECTION_DecConst,
    eSG_SECTION_DecDown,
    eSG_SECTION_Delay = 11,
};

enum EInterpolationMode : u8 { eIPM_NoInterpolation, eIPM_ARC_Sinus, eIPM_ARC_CoSinus, eIPM_VECTOR, eIPM_Gantry };
enum EChangeOnTheFly : u8 { eCOF_None, eCOF_VelocityChanged, eCOF_PositionChanged };

constexpr int cHistoryLength = 16;
constexpr int cJLSections = 9;

#pragma pack(push, 1)
// A velocity move.
struct tsSGMoveData {
    u8 mode;
    u8 dir; // 1: negative
    u8 reserved2[6];
    i64 v_dest;     // as requested
    i64 v_dest_adj; // with bit 0 cleared
    i64 v_start;    // the set point when the move was computed
    i64 v_spt;
    i64 v_delta;   // size of the change
    i64 v_j;       // change in one jerk phase
    i64 a_spt_adj; // as requested, with bit 0 cleared
    i64 d_spt_adj;
    i64 j_spt_adj;
    i64 a_adj; // fitted to whole samples
    i64 d_adj;
    i64 j_adj;
    i64 n_j;     // one jerk phase
    i64 n_a;     // velocity / acceleration
    i64 n_l;     // constant acceleration
    i64 n_a_v_j; // v_j / acceleration, rounded
    u8 reserved136[24];
};

// A section of a jerk-limited profile, in mm and s.
struct tsJLSection {
    double t; // how long it lasts
    double t_start;
    double s; // how far it goes
    double s_start;
    double v; // at its end
    double a; // at its end
    double j;
};

struct tsDriveData {
    // --- Configuration ---
    u8 reserved0[4];
    u8 CONF_DriveType;       // EDriveType
    u8 CONF_DriveFunction;   // EDriveFunction
    u8 CONF_ModeOfOperation; // EModeOfOperation
    u8 reserved7;
    i16 CONF_SlotNo;
    u8 reserved10[62];
    u32 pDriveOutImage;
    u32 pDriveInImage;

    // --- State ---
    u64 DriveFlagRegister;   // only through the functions of driveflags.h
    u32 DriveError;          // a code of errorcodes.h
    u32 DriveSwitchOffError; // the one that switched the drive off
    u16 VX2_DriveError;      // the drive's own numbers for the two
    u16 VX2_DriveSwitchOffError;
    u16 DriveState;          // EDriveState
    i16 PositionWindowTimer; // the three count down while the value is in its window
    i16 VelocityWindowTimer;
    i16 VelocityZeroWindowTimer;
    u8 reserved108[2];
    u16 s_spt_history_index;           // counts on; modulo the length it is the newest element
    i64 s_spt_history[cHistoryLength]; // sg_s_out of the last cycles
    i64 test_1;                        // for diagnosis
    i64 test_2;
    i64 test_3;

    // --- Actual values ---
    i64 s_adjust;               // found by homing a gantry
    i64 s_scale_compensation;   // added to the measured position, taken from the set point
    i64 s_scale_compensation_u; // its value in the table's row below the position
    i64 s_scale_compensation_o; // and in the row above
    u32 p_scale_compensation;
    i32 scale_compensation_row_size; // bytes
    u8 scale_compensation_valid;     // 1: a table is installed
    u8 reserved305[3];
    i64 s_act_0;        // measured position + cal_ReferenceOffset + s_scale_compensation
    i64 s_act_filtered; // s_act_sum / 4
    i64 s_act_1;
    i64 s_act_2; // of the encoder emulation
    i64 v_act_0; // change of s_act_0 in the last cycle
    i64 v_act_1; // of the encoder emulation
    i64 v_act_2;
    i64 s_error; // the set point of 8 cycles ago - s_act_0
    i64 v_error; // sg_v_out - v_act_0
    i64 s_act_sum;
    i32 i_act;
    u8 reserved392[24];

    // --- Windows and limits ---
    i64 PositionWindowSize;
    i16 PositionWindowTime; // how long a value must stay in its window
    i16 VelocityWindowTime;
    i16 VelocityZeroWindowTime;
    u8 reserved430[2];
    i64 LowerPositionLimit; // equal limits are no limits
    i64 UpperPositionLimit;
    i64 PositionThreshold;
    i64 PositionErrorWindowSize; // largest s_error, and largest difference within a gantry
    i64 TargetVelocity;
    i64 VelocityWindowSize;
    i64 VelocityMax;
    i64 AccelerationMax;
    i64 LowerVelocityLimit;
    i64 UpperVelocityLimit;
    i64 VelocityThreshold;
    i64 VelocityZeroWindowSize;
    i64 VelocityErrorWindowSize; // largest v_error
    i64 TargetAcceleration;
    i64 TargetDeceleration;
    i64 TargetJerk;
    u32 CurrentLimit;
    i32 CurrentThreshold;
    u32 InputSwitchMask;

    // --- Homing ---
    i64 cal_ReferenceOffset; // its result: added to the measured position
    i64 cal_GapWidth;
    i64 cal_Velocity;
    i64 cal_Acceleration;
    i32 cal_CurrentLimit;
    u8 cal_Method; // ECalMethod
    u8 cal_Input;
    u8 cal_Direction;    // ECalDirection
    u8 cal_Profile_type; // EProfileType
    i64 cal_Jerk;
    u8 cal_InputPolarity; // 0: a rising edge latches s_latched_P, a falling one s_latched_N; else the other way round
    u8 reserved621[15];

    // --- Setpoint generator: command and running profile ---
    u16 sg_cmd; // SG::ECmd; written after its parameters and only while 0, cleared by the generator
    u8 reserved638[5];
    u8 sg_function; // ESGFunction
    u32 sg_pFunction;
    i64 sg_j;
    i64 sg_a;
    i64 sg_v;
    i64 sg_s; // since the start of the move
    i64 sg_s_start;
    i64 sg_s_dest;
    i64 sg_v_dest;
    i32 sg_i_dest;
    i64 sg_v_raw;     // while decelerating: the velocity before sg_a_scale
    i64 sg_a_scale;   // stretches the deceleration; 16 fraction bits
    u32 sg_n_profile; // samples done in the profile
    u32 sg_n;         // and in the section
    u32 sg_n_dach;    // samples at the top velocity
    i32 sg_n_sect[8]; // element 0 is eSG_SECTION_AccUp; the last is unused
    i64 sg_a_sect[8];
    i64 sg_v_sect[8];
    i64 sg_s_sect[8];
    u8 sg_dir;   // 1: negative
    u8 sg_state; // ESGSection
    u8 sg_mode;  // the next profile comes from 0: sg_j_dest_adj, 1: the profile generator, 2: sg_j_mode2
    u8 reserved963;

    // --- Couplings ---
    u8 ipm_Mode; // EInterpolationMode
    u8 ipm_Dir;
    u8 reserved966[2];
    u16 ipm_MasterAxis;
    u16 ipm_SlaveAxis;
    u16 gantry_MasterAxis; // both are set in both drives of a pair
    u16 gantry_SlaveAxis;
    i64 ipm_s_Offset;
    i64 ipm_s_Start;
    i64 ipm_s_End;
    i64 ipm_s_Radius;
    i64 ipm_Scale;    // of a vector or a gear
    i64 ipm_ErrScale; // its correction
    u32 ipm_pMasterPosition;
    u32 ipm_ObjId; // an object of the dictionary as the source
    u32 ipm_ObjSubId;
    u32 ipm_ObjIndex;
    i64 ipm_MPeriode; // the master's way for the slave's ipm_SPeriode
    i64 ipm_SPeriode;
    i64 ipm_s_MasterStart;
    i64 ipm_s_Dest;
    i64 ipm_s_Error;

    // --- Stopping ---
    tsStopParameter sg_stop; // of the stop that runs
    u8 sg_stop_state;        // ESGSection
    u8 sg_stop_dir;          // 1: negative
    u8 reserved1162[6];
    i64 sg_stop_v_delta; // what has to go
    i64 sg_stop_v_j;     // change in one jerk phase
    i64 sg_stop_v_spt_adj;
    i64 sg_stop_a_spt_adj;
    i64 sg_stop_d_spt_adj;
    i64 sg_stop_j_spt_adj;
    i64 sg_stop_n_j;    // one jerk phase
    i64 sg_stop_n_v;    // velocity / acceleration
    i64 sg_stop_n_a;    // constant deceleration
    i64 sg_stop_n_vR;   // sg_stop_v_j / acceleration
    i64 sg_stop_v_ramp; // what goes while a running deceleration is ramped out
    u8 reserved1256[16];
    tsStopParameter QuickStop; // copies for the dictionary: the stop command reads the init record
    tsStopParameter StdStop;

    // --- Velocity moves ---
    tsSGMoveData sg_move;
    tsSGMoveData sg_move_next;

    // --- Traces; only as[0] is written: the set point that went to the drive, >> 16 ---
    i64 as[1024];
    i64 av[1024];
    i64 aa[1024];

    // --- Setpoint generator: outputs ---
    i64 sg_s_out; // the drive gets it less cal_ReferenceOffset and s_scale_compensation
    i64 sg_v_out;
    i64 sg_a_out;
    i64 sg_arc_s_out;
    i64 sg_arc_v_out;
    i64 sg_arc_a_out;
    u8 reserved26376[8];
    i64 sg_stop_delay;   // counts in eSG_SECTION_Delay
    i64 sg_v_window_add; // widens VelocityWindowSize
    i64 sg_s_stop;       // where the last stop ended
    u8 reserved26408[6];
    i32 sg_n_j_dest; // the profile of sg_mode 0, written from outside
    i64 sg_j_dest_adj;
    i64 pg_test_delay; // counts down in the profile generator's test cycle

    // --- Jerk-limited generator, in mm and s ---
    u8 SG_JL_enabled;
    u8 SG_JL_changed; // EChangeOnTheFly
    u8 SG_JL_sec_no;
    u8 SG_JL_error; // which output changed by more than its limit in one sample
    u8 SG_JL_v_enabled;
    u8 SG_JL_trigger;
    u8 SG_JL_sec_no_v; // counts samples
    u8 SG_JL_toggle;
    double SG_JL_s_start;
    double SG_JL_s_end; // the distance, not negative
    double SG_JL_s_dest;
    double SG_JL_direction; // +1 or -1
    double v_new;           // asked for by a change on the fly
    u8 reserved26482[8];
    double SG_JL_t_act;  // since the start of the profile
    double SG_JL_t_diff; // and of the section
    double SG_JL_s_act;  // the four count in the direction of the profile
    double SG_JL_v_act;
    double SG_JL_a_act;
    double SG_JL_j_act;
    double SG_JL_s_sum;
    double SG_JL_v_sum;
    double SG_JL_a_sum;
    double SG_JL_j_sum;
    double SG_JL_s_out; // with direction and scale
    double SG_JL_v_out;
    double SG_JL_a_out;
    double SG_JL_j_out;
    double SG_JL_v_max;
    double SG_JL_a_max;
    u8 reserved26618[8];
    double SG_JL_j_max;
    double SG_JL_delta_a_max; // largest change of an output in one sample
    double SG_JL_delta_v_max;
    double SG_JL_delta_s_max;
    double SG_JL_s_scale; // the outputs are divided by them
    double SG_JL_v_scale;
    double SG_JL_a_scale;
    double SG_JL_j_scale;
    double SG_JL_vs_scale;
    double SG_JL_v_def; // largest values of this profile
    double SG_JL_a_def;
    u8 reserved26714[8];
    double SG_JL_j_def;
    u8 reserved26730[8];
    double SG_JL_t_a; // to reach the velocity at full acceleration
    double SG_JL_t_d; // decelerating
    double SG_JL_t_v; // at constant velocity
    double SG_JL_t_s; // in all
    double SG_JL_t_j; // one jerk phase: its time, change of velocity and distance
    double SG_JL_v_j;
    double SG_JL_s_j;
    i32 SG_JL_t_0; // run times
    i32 SG_JL_t_1;
    i32 SG_JL_t_2;
    i32 SG_JL_t_3;
    tsJLSection SG_JL_S[cJLSections]; // the first holds the starting state, the last starts at the end

    // --- Profile generator: what is asked for ---
    u8 pg_test_state;   // its test cycle: 0 off, 1 waits for the start, 2 pauses
    u8 pg_profile_type; // EProfileType
    u16 pg_t_delay;     // the pause of the test cycle
    u8 reserved27318[4];
    i64 pg_j_spt;
    i64 pg_a_spt;
    i64 pg_d_spt;
    i64 pg_v_spt;
    i64 pg_s_dest;
    i64 pg_v_dest; // of a velocity move
    i32 pg_i_dest;

    // --- Profile generator: what it works out on the way ---
    i64 s_ds; // |pg_s_dest - sg_s_out|
    i64 pg_v_spt_adj;
    i64 pg_a_spt_adj;
    i64 pg_d_spt_adj;
    i64 pg_j_spt_adj;
    i64 pg_v_delta;
    i64 pg_v_dest_adj;
    i32 pg_i_dest_adj;
    i32 pg_n_vDURCHa;          // velocity / acceleration
    i32 pg_n_aDURCHj;          // acceleration / jerk
    i32 pg_n_vRuck_Durch_aSpt; // pg_v_j / acceleration
    u8 reserved27446[4];
    i64 pg_v_j; // one jerk phase: change of velocity and distance
    i64 pg_s_j;
    i64 pg_v_vDachohneA; // a profile without constant acceleration: top velocity, way to it, whole way
    i64 pg_s_sDachohneA;
    i64 pg_s_sDestohneA;
    i32 pg_n_aConst; // a profile that just reaches full velocity: constant acceleration, way to the top, whole way
    i64 pg_s_sDachmitA;
    i64 pg_s_sDestmitA;
    u8 reserved27510[9];

    // --- Profile generator: the profile ---
    i64 s_dest;
    u8 reserved27527[12];
    i64 v_spt;
    i64 a_spt;
    i64 j_spt;
    i64 s_j;     // of one jerk phase
    i64 s_dach;  // to the top velocity
    i64 s_err;   // the rest, spread over the deceleration
    i64 a_scale; // s_err × 2^16 / velocity
    i64 n_j;     // one jerk phase
    i64 n_a;     // constant acceleration
    i64 n_d;     // constant velocity
    i64 dir;     // 1: negative
    i64 v_j;     // change in one jerk phase
    u8 reserved27635[24];

    // --- Single fields ---
    i64 pg_s_dest_test; // the test cycle goes to and fro between this and 0
    i64 ParkPosition;
    i64 s_latched_P; // s_act_0 at an edge of the latch input
    i64 s_latched_N;
    u32 LatchInputMask; // its bit in the first input word
    u16 LatchInputNo;
    u8 reserved27697[10];
    i64 cal_MaximumAdjust; // limit of s_adjust
    i64 sg_j_mode2;        // the profile of sg_mode 2, written from outside
    u32 sg_n_j_mode2;
    u32 sg_n_a_mode2;
    i64 SavedUpperPositionLimit; // while homing runs without limits
    u8 MotorTypeFlag;            // 1 unless MotorType is 1
    u8 reserved27740[3];

    // --- Meander ---
    u32 ME_id; // 1: this is the Y drive, else the X drive
    i16 ME_e;  // Y drive: the flags of the present point
    u8 ME_n;
    u8 reserved27750;
    double ME_s; // in machine coordinates
    double ME_v;
    double ME_a;  // |ME_v - ME_vl|
    double ME_vl; // ME_v of the cycle before
    i64 ME_s_int; // the two in the units of the set points
    i64 ME_v_int;
    u32 ME_pStatus;
    u32 ME_pQueue;
    u32 ME_pMeander;
};

// The head of a compensation table for two drives, in memory and in its ".tbl" file. The points follow, row by row.
struct tsScaleCompensation {
    struct Point {
        i32 adj_0; // increments, for each of the drives
        i32 adj_1;
    };

    i16 drive_0; // its position selects the row
    i16 drive_1; // and this one's the point
    i16 size_0;  // rows
    i16 size_1;  // points of a row
    i64 s_start_0;
    i64 s_delta_0;
    i64 s_start_1;
    i64 s_delta_1;

    const Point* points() const { return reinterpret_cast<const Point*>(this + 1); }
    Point* points() { return reinterpret_cast<Point*>(this + 1); }
};
#pragma pack(pop)

static_assert(sizeof(tsSGMoveData) == 160 && offsetof(tsSGMoveData, v_dest) == 8 && offsetof(tsSGMoveData, n_j) == 104);
static_assert(sizeof(tsJLSection) == 56);
static_assert(sizeof(tsScaleCompensation) == 40 && sizeof(tsScaleCompensation::Point) == 8);
static_assert(sizeof(tsDriveData) == 27811);
static_assert(sizeof(tsDriveData) * cMaxDrives == NShMem::blockSize(NShMem::eBlock_DrivesActual));
static_assert(offsetof(tsDriveData, CONF_SlotNo) == 8 && offsetof(tsDriveData, DriveFlagRegister) == 80);
static_assert(offsetof(tsDriveData, s_adjust) == 264 && offsetof(tsDriveData, s_act_0) == 308);
static_assert(offsetof(tsDriveData, PositionWindowSize) == 416 && offsetof(tsDriveData, cal_ReferenceOffset) == 572);
static_assert(offsetof(tsDriveData, sg_cmd) == 636 && offsetof(tsDriveData, sg_n_sect) == 736);
static_assert(offsetof(tsDriveData, ipm_Mode) == 964 && offsetof(tsDriveData, sg_stop) == 1080);
static_assert(offsetof(tsDriveData, QuickStop) == 1272 && offsetof(tsDriveData, sg_move) == 1432);
static_assert(offsetof(tsDriveData, as) == 1752 && offsetof(tsDriveData, sg_s_out) == 26328);
static_assert(offsetof(tsDriveData, SG_JL_enabled) == 26434 && offsetof(tsDriveData, SG_JL_s_scale) == 26658);
static_assert(offsetof(tsDriveData, SG_JL_S) == 26810 && offsetof(tsDriveData, pg_test_state) == 27314);
static_assert(offsetof(tsDriveData, s_ds) == 27374 && offsetof(tsDriveData, s_dest) == 27519);
static_assert(offsetof(tsDriveData, pg_s_dest_test) == 27659 && offsetof(tsDriveData, ME_id) == 27743);

} // namespace TG
