// Reads a drive's values from the user's file, and lays them over its records.
#include "userparameters.h"

#include "CParamReader.h"
#include "driveflags.h"
#include "target.h"

namespace TG {

namespace {

// The two records name these fields alike.
template<typename Change>
void inBothRecords(u16 drive, Change change)
{
    change(*getDriveInitDataPointer(drive));
    change(*getDriveDataPointer(drive));
}

// All positions of a drive count from its reference: one that is on would jump, and one that is homed be wrong.
bool needsReference(const tsDriveData& drive)
{
    const u16 state = drive.DriveState;
    return hasFlag(drive, cDFR_IsCalibrated) || (state >= eSwitchedOn && state < eFault);
}

} // namespace

UnitFactors unitFactorsOf(u16 drive)
{
    const double* all = psUnits[drive].Factors;
    return { all[NUnits::UNIT_S_INC_32x32], all[NUnits::UNIT_V_INC_PER_SAMPLE_32x32],
             all[NUnits::UNIT_A_INC_PER_SAMPLE2_32x32], all[NUnits::UNIT_JERK_INC_PER_SAMPLE3_32x32] };
}

i64 justAbove(i64 value)
{
    return value < NTypes::I64_MAX ? value + 1 : value;
}

void readUserProfile(CParamReader& in, u16 drive, tsUserParameters& par)
{
    const auto [s, v, a, j] = unitFactorsOf(drive);
    par.ip_s_limit_n = in.readLength("ip_s_limit_n", cUserDefaults.ip_s_limit_n, s);
    par.ip_s_limit_p = in.readLength("ip_s_limit_p", cUserDefaults.ip_s_limit_p, s);
    par.ip_v_spt = in.readScaled<i64>("ip_v_spt", cUserDefaults.ip_v_spt, v);
    par.ip_a_spt = in.readScaled<i64>("ip_a_spt", cUserDefaults.ip_a_spt, a);
    par.ip_j_spt = in.readScaled<i64>("ip_j_spt", cUserDefaults.ip_j_spt, j);
    par.ip_v_max = in.readScaled<i64>("ip_v_max", justAbove(par.ip_v_spt), v);
    par.ip_a_max = in.readScaled<i64>("ip_a_max", justAbove(par.ip_a_spt), a);
}

void readUserHoming(CParamReader& in, u16 drive, tsUserParameters& par)
{
    const auto [s, v, a, j] = unitFactorsOf(drive);
    par.cal_Velocity = in.readScaled<i64>("cal_Velocity", cUserDefaults.cal_Velocity, v);
    par.cal_Acceleration = in.readScaled<i64>("cal_Acceleration", cUserDefaults.cal_Acceleration, a);
    par.cal_Jerk = in.readScaled<i64>("cal_Jerk", cUserDefaults.cal_Jerk, j);
    par.ip_s_cal_offset = in.readLength("ip_s_cal_offset", 0, s);
    par.ip_s_position_error = in.readLength("ip_s_position_error", cUserDefaults.ip_s_position_error, s);
    par.ip_s_position_window = in.readLength("ip_s_position_window", cUserDefaults.ip_s_position_window, s);
    par.ip_cal_Method = in.read<u8>("ip_cal_Method", cUserDefaults.ip_cal_Method);
}

void applyUserParameters(u16 drive, const tsUserParameters& par)
{
    inBothRecords(drive, [&par](auto& record) {
        record.pg_v_spt = par.ip_v_spt;
        record.pg_a_spt = par.ip_a_spt;
        record.pg_j_spt = par.ip_j_spt;
        record.VelocityMax = par.ip_v_max;
        record.AccelerationMax = par.ip_a_max;
        record.LowerPositionLimit = par.ip_s_limit_n;
        record.UpperPositionLimit = par.ip_s_limit_p;
        record.PositionErrorWindowSize = par.ip_s_position_error;
        record.PositionWindowSize = par.ip_s_position_window;
        record.cal_Velocity = par.cal_Velocity;
        record.cal_Acceleration = par.cal_Acceleration;
        record.cal_Jerk = par.cal_Jerk;
        record.cal_Method = par.ip_cal_Method;
    });

    getDriveInitDataPointer(drive)->cal_ReferenceOffset = par.ip_s_cal_offset;
    tsDriveData& data = *getDriveDataPointer(drive);
    if (!needsReference(data)) // the next homing takes the offset from the init record
        data.cal_ReferenceOffset = par.ip_s_cal_offset;
}

void applyStandardStop(u16 drive, const tsUserParameters& par)
{
    inBothRecords(drive, [&par](auto& record) {
        record.StdStop.stop_j_spt = par.ip_qstop_j_spt;
        record.StdStop.stop_a_spt = par.ip_qstop_a_spt;
        record.StdStop.stop_d_spt = par.ip_qstop_a_spt;
    });
}

void applyStopAndAdjustment(u16 drive, const tsUserParameters& par)
{
    applyStandardStop(drive, par);
    inBothRecords(drive, [&par](auto& record) {
        record.cal_MaximumAdjust = par.cal_MaximumAdjustment;
        record.cal_InputPolarity = par.cal_InputPolarity;
    });
}

} // namespace TG
