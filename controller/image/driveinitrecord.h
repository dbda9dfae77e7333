// The parameters with which a drive starts, and to which commands come back: block 9 "DRIVES_INIT" of area "GLOBAL",
// one record a drive. Other processes read it; a field that moves breaks them.
//
// Units, here and in the drive's working record: positions (s) are increments as 32.32 fixed-point numbers, velocities
// (v), accelerations (a), decelerations (d) and jerks (j) the same per sample, sample² and sample³. A sample is one
// cycle of 500 µs; times and counts (n) are samples. Currents (i) are mA.
#pragma once

#include "machinerecords.h"

namespace TG {

enum EProfileType : u8 { eUndefined, eTrapezSymetrisch, eTrapezAsymetrisch, eSCurve, eSin2 };

enum EStopMode : u8 {
    eSG_SMODE_Off,
    eSG_SMODE_HoldPosition,
    eSG_SMODE_Decelerate,
    eSG_SMODE_AccDecelerate,
    eSG_SMODE_CurLimited,
    eSG_SMODE_GoPosition,
};

enum ECalMethod : u8 {
    eCAL_ever,
    eCAL_LimitSwitchN,
    eCAL_LimitSwitchP,
    eCAL_Input,
    eCAL_ZeroPulse,
    eCAL_GapNok,
    eCAL_CurrentLimit,
    eCAL_ApplicationFunktion,
    eCAL_NokLimitSwitchN,
    eCAL_NokLimitSwitchP,
    eCAL_Absolute,
};

enum ECalDirection : u8 { eCAL_NDirection, eCAL_PDirection };

#pragma pack(push, 1)
// How a drive is stopped.
struct tsStopParameter {
    u8 stop_Mode;          // EStopMode
    u8 stop_ProfilType;    // EProfileType
    i16 stop_OffDelayTime; // from the standstill to switching off
    i32 stop_i_limit;
    i32 stop_i_ramp;
    u8 reserved12[4];
    i64 stop_j_spt;
    i64 stop_a_spt;
    i64 stop_d_spt; // not in the parameter file
    i64 stop_v_spt;
    i64 stop_s_dest;
    u8 reserved56[24];
};

struct tsDriveInitData {
    u32 Version;

    // The default profile
    u8 pg_profile_type; // EProfileType
    u8 reserved5[7];
    i64 pg_s_dest;
    i64 pg_v_dest;
    i32 pg_i_dest;
    i64 pg_j_spt;
    i64 pg_a_spt;
    i64 pg_d_spt;
    i64 pg_v_spt;
    u8 reserved64[80];

    // Windows and limits: the working record explains them
    i64 PositionWindowSize;
    i16 PositionWindowTime;
    i16 VelocityWindowTime;
    i16 VelocityZeroWindowTime;
    u8 reserved158[2];
    i64 LowerPositionLimit;
    i64 UpperPositionLimit;
    i64 PositionThreshold;
    i64 PositionErrorWindowSize;
    i64 TargetVelocity;
    i64 VelocityWindowSize;
    i64 VelocityMax;
    i64 AccelerationMax; // not in the parameter file
    i64 LowerVelocityLimit;
    i64 UpperVelocityLimit;
    i64 VelocityThreshold;
    i64 VelocityZeroWindowSize;
    i64 VelocityErrorWindowSize;
    i64 TargetAcceleration;
    i64 TargetDeceleration;
    i64 TargetJerk;
    i32 CurrentLimit;
    i32 CurrentThreshold;
    u32 InputSwitchMask;

    // Homing
    i64 cal_ReferenceOffset; // the position that the reference point gets
    i64 cal_GapWidth;
    i64 cal_Velocity;
    i64 cal_Acceleration;
    i32 cal_CurrentLimit;
    u8 cal_Method;       // ECalMethod
    u8 cal_Input;        // number of the input
    u8 cal_Direction;    // ECalDirection
    u8 cal_Profile_type; // EProfileType
    i64 cal_Jerk;
    i64 cal_MaximumAdjust; // between the two drives of a gantry; 0: not checked
    u8 cal_InputPolarity;
    u8 reserved357[7];

    tsStopParameter QuickStop;
    tsStopParameter StdStop;

    i64 ParkPosition;
    u16 MotorType;
};
#pragma pack(pop)

static_assert(sizeof(tsStopParameter) == 80 && offsetof(tsStopParameter, stop_j_spt) == 16);
static_assert(sizeof(tsDriveInitData) == 534);
static_assert(sizeof(tsDriveInitData) * cMaxDrives == NShMem::blockSize(NShMem::eBlock_DrivesInit));
static_assert(offsetof(tsDriveInitData, pg_s_dest) == 12 && offsetof(tsDriveInitData, PositionWindowSize) == 144);
static_assert(offsetof(tsDriveInitData, LowerPositionLimit) == 160 && offsetof(tsDriveInitData, CurrentLimit) == 288);
static_assert(offsetof(tsDriveInitData, cal_ReferenceOffset) == 300 && offsetof(tsDriveInitData, cal_Jerk) == 340);
static_assert(offsetof(tsDriveInitData, QuickStop) == 364 && offsetof(tsDriveInitData, ParkPosition) == 524);

} // namespace TG
