// The objects of block 9 "DRIVES_INIT", in the order of the dictionary.
#pragma once

#include "driveinitrecord.h"

namespace TG {

inline constexpr NShMem::ValueName cProfileTypes[] = {
    Z7_VALUE(eUndefined), Z7_VALUE(eTrapezSymetrisch), Z7_VALUE(eTrapezAsymetrisch), Z7_VALUE(eSCurve), Z7_VALUE(eSin2),
};

inline constexpr NShMem::ValueName cStopModes[] = {
    Z7_VALUE(eSG_SMODE_Off),           Z7_VALUE(eSG_SMODE_HoldPosition), Z7_VALUE(eSG_SMODE_Decelerate),
    Z7_VALUE(eSG_SMODE_AccDecelerate), Z7_VALUE(eSG_SMODE_CurLimited),   Z7_VALUE(eSG_SMODE_GoPosition),
};

inline constexpr NShMem::ValueName cCalMethods[] = {
    Z7_VALUE(eCAL_ever),
    Z7_VALUE(eCAL_LimitSwitchN),
    Z7_VALUE(eCAL_LimitSwitchP),
    Z7_VALUE(eCAL_Input),
    Z7_VALUE(eCAL_ZeroPulse),
    Z7_VALUE(eCAL_GapNok),
    Z7_VALUE(eCAL_CurrentLimit),
    Z7_VALUE(eCAL_ApplicationFunktion),
    Z7_VALUE(eCAL_NokLimitSwitchN),
    Z7_VALUE(eCAL_NokLimitSwitchP),
    Z7_VALUE(eCAL_Absolute),
};

inline constexpr NShMem::ValueName cCalDirections[] = {
    Z7_VALUE(eCAL_NDirection),
    Z7_VALUE(eCAL_PDirection),
};

inline constexpr NShMem::Row cDriveInitObjects[] = {
    NShMem::group("DRIVES"),
    NShMem::dimension(sizeof(tsDriveInitData), cMaxDrives),
    NShMem::group("DEFAULTS"),
    Z7_OBJECT(0x940, UNIT_U8, tsDriveInitData, pg_profile_type).with(cProfileTypes),
    Z7_OBJECT(0x941, UNIT_S_INC_32x32, tsDriveInitData, pg_s_dest),
    Z7_OBJECT(0x942, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, pg_v_dest),
    Z7_OBJECT(0x943, UNIT_I_1mA, tsDriveInitData, pg_i_dest),
    Z7_OBJECT(0x901, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, pg_v_spt),
    Z7_OBJECT(0x902, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, pg_a_spt),
    Z7_OBJECT(0x903, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, pg_d_spt),
    Z7_OBJECT(0x904, UNIT_JERK_INC_PER_SAMPLE3_32x32, tsDriveInitData, pg_j_spt),
    NShMem::end(),

    NShMem::group("LIMITS"),
    Z7_OBJECT(0x944, UNIT_U32, tsDriveInitData, Version),
    Z7_OBJECT(0x945, UNIT_S_INC_32x32, tsDriveInitData, PositionWindowSize),
    Z7_OBJECT(0x946, UNIT_I16, tsDriveInitData, PositionWindowTime),
    Z7_OBJECT(0x947, UNIT_S_INC_32x32, tsDriveInitData, LowerPositionLimit),
    Z7_OBJECT(0x948, UNIT_S_INC_32x32, tsDriveInitData, UpperPositionLimit),
    Z7_OBJECT(0x949, UNIT_S_INC_32x32, tsDriveInitData, PositionThreshold),
    Z7_OBJECT(0x94A, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, TargetVelocity),
    Z7_OBJECT(0x94B, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, VelocityWindowSize),
    Z7_OBJECT(0x94C, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, VelocityMax),
    Z7_OBJECT(0x94D, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, AccelerationMax),
    Z7_OBJECT(0x94E, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, LowerVelocityLimit),
    Z7_OBJECT(0x94F, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, UpperVelocityLimit),
    Z7_OBJECT(0x950, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, VelocityThreshold),
    Z7_OBJECT(0x951, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, VelocityZeroWindowSize),
    Z7_OBJECT(0x952, UNIT_I16, tsDriveInitData, VelocityWindowTime),
    Z7_OBJECT(0x953, UNIT_I16, tsDriveInitData, VelocityZeroWindowTime),
    Z7_OBJECT(0x954, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, TargetAcceleration),
    Z7_OBJECT(0x955, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, TargetDeceleration),
    Z7_OBJECT(0x956, UNIT_JERK_INC_PER_SAMPLE3_32x32, tsDriveInitData, TargetJerk),
    Z7_OBJECT(0x957, UNIT_U32, tsDriveInitData, CurrentLimit),
    Z7_OBJECT(0x958, UNIT_I32, tsDriveInitData, CurrentThreshold),
    Z7_OBJECT(0x959, UNIT_U32, tsDriveInitData, InputSwitchMask),
    NShMem::end(),

    NShMem::group("HOMEING"),
    Z7_OBJECT(0x91E, UNIT_S_INC_32x32, tsDriveInitData, cal_ReferenceOffset),
    Z7_OBJECT(0x95A, UNIT_S_INC_32x32, tsDriveInitData, cal_GapWidth),
    Z7_OBJECT(0x95B, UNIT_V_INC_PER_SAMPLE_32x32, tsDriveInitData, cal_Velocity),
    Z7_OBJECT(0x95C, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, cal_Acceleration),
    Z7_OBJECT(0x95D, UNIT_JERK_INC_PER_SAMPLE3_32x32, tsDriveInitData, cal_Jerk),
    Z7_OBJECT(0x95E, UNIT_I32, tsDriveInitData, cal_CurrentLimit),
    Z7_OBJECT(0x95F, UNIT_U8, tsDriveInitData, cal_Method).with(cCalMethods),
    Z7_OBJECT(0x960, UNIT_U8, tsDriveInitData, cal_Input),
    Z7_OBJECT(0x961, UNIT_U8, tsDriveInitData, cal_Direction).with(cCalDirections),
    Z7_OBJECT(0x962, UNIT_U8, tsDriveInitData, cal_Profile_type).with(cProfileTypes),
    NShMem::end(),

    NShMem::group("STOPPING"),
    NShMem::group("QUICKSTOP"),
    Z7_OBJECT_NAMED("stop_Mode", 0x963, UNIT_U8, tsDriveInitData, QuickStop.stop_Mode).with(cStopModes),
    Z7_OBJECT_NAMED("stop_ProfilType", 0x964, UNIT_U8, tsDriveInitData, QuickStop.stop_ProfilType).with(cProfileTypes),
    Z7_OBJECT_NAMED("stop_a_spt", 0x965, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, QuickStop.stop_a_spt),
    Z7_OBJECT_NAMED("stop_j_spt", 0x966, UNIT_JERK_INC_PER_SAMPLE3_32x32, tsDriveInitData, QuickStop.stop_j_spt),
    Z7_OBJECT_NAMED("stop_OffDelayTime", 0x967, UNIT_I16, tsDriveInitData, QuickStop.stop_OffDelayTime),
    NShMem::end(),

    NShMem::group("STDSTOP"),
    Z7_OBJECT_NAMED("stop_Mode", 0x968, UNIT_U8, tsDriveInitData, StdStop.stop_Mode).with(cStopModes),
    Z7_OBJECT_NAMED("stop_ProfilType", 0x969, UNIT_U8, tsDriveInitData, StdStop.stop_ProfilType).with(cProfileTypes),
    Z7_OBJECT_NAMED("stop_a_spt", 0x96A, UNIT_A_INC_PER_SAMPLE2_32x32, tsDriveInitData, StdStop.stop_a_spt),
    Z7_OBJECT_NAMED("stop_j_spt", 0x96B, UNIT_JERK_INC_PER_SAMPLE3_32x32, tsDriveInitData, StdStop.stop_j_spt),
    Z7_OBJECT_NAMED("stop_OffDelayTime", 0x96C, UNIT_I16, tsDriveInitData, StdStop.stop_OffDelayTime),
    NShMem::end(),
    NShMem::end(), // STOPPING
    NShMem::end(),
    NShMem::end(), // DRIVES
};
static_assert(NShMem::isSound(cDriveInitObjects, sizeof(tsDriveInitData) * cMaxDrives));

} // namespace TG
