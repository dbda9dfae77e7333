// The parameters of the CNC interface, from the user's file in either of its layouts. Keys are read in the order in which
// a new file shows them.
#include "CParamReader.h"
#include "commandline.h"
#include "drive.h"
#include "krt88drives.h"
#include "log.h"
#include "mathematics.h"
#include "target.h"

#include <algorithm>

namespace NKrt88 {

tsInitPar InitPar[cRecordCount];
u16 NoOfKRT88Drives = 0;
u8 CoverInputNo = 0;

namespace {

using NCmdLine::sCmdLine;
using TG::cUserDefaults;

constexpr u16 cDefaultDrives = 3;
constexpr u8 cDefaultCoverInput = 3;

void readFactors(CParamReader& in, tsKRT88& record, const char* s, const char* v, const char* a)
{
    record.S_FACTOR = in.read<i64>(s, cIncrement);
    record.V_FACTOR = in.read<i64>(v, 5 * cIncrement);
    record.A_FACTOR = in.read<i64>(a, cIncrement / 400);
}

// --- First layout: a group for each drive, no gantries ---

void readDrive_V1(CParamReader& in, u16 drive, tsInitPar& par, tsKRT88& record)
{
    const TG::UnitFactors factors = TG::unitFactorsOf(drive);
    in.setGroup(QStringLiteral("Drive%1").arg(drive));
    TG::readUserProfile(in, drive, par);
    par.ip_qstop_a_spt = in.readScaled<i64>("ip_qstop_a_spt", par.ip_a_spt, factors.a);
    par.ip_qstop_j_spt = in.readScaled<i64>("ip_qstop_j_spt", par.ip_j_spt, factors.j);
    TG::readUserHoming(in, drive, par);
    readFactors(in, record, "s_factor", "v_factor", "a_factor");
    record.ENCODER_SCALE = in.read<i32>("encoder_scale", 1);
    record.SLAVE_ID = cNoSlave;
}

u32 loadParameter_V1(CParamFile* file)
{
    CParamReader in(file, "GENERAL");
    NoOfKRT88Drives = std::min(in.read<u16>("no_of_drives", cDefaultDrives), TG::vx2DriveCount());
    CoverInputNo = in.read<u8>("CoverInputNo", cDefaultCoverInput);
    for (u16 drive = 0; drive < cRecordCount; ++drive)
        readDrive_V1(in, drive, InitPar[drive], paKRT88[drive]);
    return in.result();
}

// --- Second layout: groups within the group of a drive ---

void readDrive_V2(CParamReader& in, u16 drive, tsInitPar& par, tsKRT88& record)
{
    const auto enter = [&](const char* group) { in.setGroup(QStringLiteral("DRIVE-%1/").arg(drive) + group); };
    const auto [s, v, a, j] = TG::unitFactorsOf(drive);
    enter("DEFAULTS");
    par.ip_v_spt = in.readScaled<i64>("IP_V_SPT", cUserDefaults.ip_v_spt, v);
    par.ip_a_spt = in.readScaled<i64>("IP_A_SPT", cUserDefaults.ip_a_spt, a);
    par.ip_j_spt = in.readScaled<i64>("IP_J_SPT", cUserDefaults.ip_j_spt, j);
    par.ip_v_max = in.readScaled<i64>("IP_V_MAX", TG::justAbove(par.ip_v_spt), v);
    par.ip_a_max = in.readScaled<i64>("IP_A_MAX", TG::justAbove(par.ip_a_spt), a);
    enter("QUICKSTOP");
    par.ip_qstop_a_spt = in.readScaled<i64>("IP_QSTOP_A_SPT", par.ip_a_spt, a);
    par.ip_qstop_j_spt = in.readScaled<i64>("IP_QSTOP_J_SPT", par.ip_j_spt, j);
    enter("HOMING");
    par.cal_Velocity = in.readScaled<i64>("CAL_VELOCITY", cUserDefaults.cal_Velocity, v);
    par.cal_Acceleration = in.readScaled<i64>("CAL_ACCELERATION", cUserDefaults.cal_Acceleration, a);
    par.cal_Jerk = in.readScaled<i64>("CAL_JERK", cUserDefaults.cal_Jerk, j);
    par.cal_CamWidth = in.readLength("CAL_CAM_WIDTH", cUserDefaults.cal_CamWidth, s);
    par.cal_InputNo = in.read<u8>("CAL_INPUT_NO", 0);
    par.cal_InputPolarity = in.read<u8>("CAL_INPUT_POLARITY", 0);
    par.cal_MaximumAdjustment = in.readLength("CAL_MAXIMUM_ADJUSTMENT", cUserDefaults.cal_MaximumAdjustment, s);
    par.ip_s_cal_offset = in.readLength("CAL_REFERENCE_OFFSET", 0, s);
    par.ip_cal_Method = in.read<u8>("CAL_MODE", cUserDefaults.ip_cal_Method);
    enter("LIMITS");
    par.ip_s_position_error = in.readLength("IP_S_MAXIMUM_POSITION_ERROR", cUserDefaults.ip_s_position_error, s);
    par.ip_s_position_window = in.readLength("IP_S_POSITION_WINDOW_SIZE", cUserDefaults.ip_s_position_window, s);
    par.ip_s_limit_n = in.readLength("IP_S_LIMIT_N", cUserDefaults.ip_s_limit_n, s);
    par.ip_s_limit_p = in.readLength("IP_S_LIMIT_P", cUserDefaults.ip_s_limit_p, s);
    enter("UNITS");
    readFactors(in, record, "S_SCALE", "V_SCALE", "A_SCALE");
    enter("SPECIAL");
    record.ENCODER_SCALE = in.read<i32>("ENCODER_SCALE", 1);
    enter("CONFIG");
    const u8 slave = in.read<u8>("GANTRY_SLAVE_ID", cNoSlave);
    record.SLAVE_ID = slave < cRecordCount ? slave : cNoSlave;
    if (slave < cRecordCount)
        paKRT88[slave].isGantrySlave = 1;
}

u32 loadParameter_V2(CParamFile* file)
{
    CParamReader in(file, "");
    in.read<u8>("VERSION", 2);
    in.setGroup("CONFIG");
    NoOfKRT88Drives = std::min(in.read<u16>("NO_OF_DRIVES", cDefaultDrives), TG::vx2DriveCount());
    in.setGroup("GENERAL");
    CoverInputNo = in.read<u8>("COVER_INPUT_NO", cDefaultCoverInput);
    for (u16 drive = 0; drive < cRecordCount; ++drive)
        readDrive_V2(in, drive, InitPar[drive], paKRT88[drive]);
    return in.result();
}

} // namespace

u32 loadParameter()
{
    Log::trace(cDebugParameters, "\n  ... KRT88. loading krt88 parameter from: %s", sCmdLine.ParameterFile);
    for (u16 drive = 0; drive < cRecordCount; ++drive) {
        InitPar[drive] = {};
        paKRT88[drive].isGantrySlave = 0;
    }
    CParamFile file;
    file.openParamFile(true, QString::fromLocal8Bit(sCmdLine.ParameterFile), true);
    u16 drives = 0;
    const bool isFirstLayout = file.getValue<u16>("GENERAL", "no_of_drives", drives, 0, false, 1.0, false);
    return isFirstLayout ? loadParameter_V1(&file) : loadParameter_V2(&file);
}

u32 setParameter(u16 drive)
{
    Log::trace(cDebugParameters, "\n  ... KRT88. set user parameter for drive: %x", drive);
    const tsInitPar& par = InitPar[drive];
    TG::applyUserParameters(drive, par);
    TG::applyStopAndAdjustment(drive, par);
    DV::DCMD_setLatchInputNo(drive, par.cal_InputNo, par.cal_InputPolarity != 0);
    return 0;
}

} // namespace NKrt88
