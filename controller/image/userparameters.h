// The profile, limits and homing values that modules read from the user's file (option -p) and lay over those of
// "parameter.xml". Units are those of driveinitrecord.h; the file has them in the user's.
#pragma once

#include "driveunits.h"

class CParamReader;

namespace TG {

struct tsUserParameters {
    i64 ip_v_spt, ip_a_spt, ip_j_spt; // of a move, until somebody sets others
    i64 ip_v_max, ip_a_max;
    i64 ip_s_limit_n, ip_s_limit_p;
    i64 ip_s_cal_offset;
    i64 ip_s_position_error, ip_s_position_window;
    i64 cal_Velocity, cal_Acceleration, cal_Jerk;
    u8 ip_cal_Method;

    // Only the modules that serve a host have these.
    i64 ip_qstop_a_spt, ip_qstop_j_spt;
    i64 cal_CamWidth, cal_MaximumAdjustment;
    u8 cal_InputNo, cal_InputPolarity;
};

// The maxima and the stop have none: theirs follow from the profile.
inline constexpr tsUserParameters cUserDefaults = [] {
    tsUserParameters par {};
    par.ip_v_spt = 256 * cIncrement;
    par.ip_a_spt = 4 * cIncrement;
    par.ip_j_spt = cIncrement / 2;
    par.ip_s_limit_n = -200'000 * cIncrement;
    par.ip_s_limit_p = 2'000'000 * cIncrement;
    par.ip_s_position_error = 50'000 * cIncrement;
    par.ip_s_position_window = 1'000 * cIncrement;
    par.cal_Velocity = 128 * cIncrement;
    par.cal_Acceleration = 2 * cIncrement;
    par.cal_Jerk = cIncrement / 4;
    par.ip_cal_Method = 4;
    par.cal_CamWidth = 100'000 * cIncrement;
    par.cal_MaximumAdjustment = 50'000 * cIncrement;
    return par;
}();

// The user's unit for one unit of a drive.
struct UnitFactors {
    double s, v, a, j;
};
UnitFactors unitFactorsOf(u16 drive);

i64 justAbove(i64 value); // the default of a maximum, from that of the profile

// The plain layout of the file has all keys of a drive in its group "Drive0" to "Drive7", in this order.
void readUserProfile(CParamReader& in, u16 drive, tsUserParameters& par); // limits of the position, profile, maxima
void readUserHoming(CParamReader& in, u16 drive, tsUserParameters& par);  // and the windows

// Into the init record and the working record of the drive. One that is homed or switched on keeps its reference, and a new
// offset counts from its next homing.
void applyUserParameters(u16 drive, const tsUserParameters& par);
void applyStandardStop(u16 drive, const tsUserParameters& par);
void applyStopAndAdjustment(u16 drive, const tsUserParameters& par); // standard stop, maximum adjustment, polarity

} // namespace TG
