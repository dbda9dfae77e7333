// Loads the drives: where each stands on the bus, the parameters it starts with, and from both its working record.
#include "CParamReader.h"
#include "blockloaders.h"
#include "driveunits.h"
#include "target.h"
#include "zfbus4.h"

#include <algorithm>
#include <cstdio>

namespace TG {

namespace {

using namespace NUnits;

// --- Parameters ---

// The file holds the parameters of a drive in the units of its table (mm, m/s, A ...). The defaults are given in
// increments, samples and mA.
class CDriveReader : public CParamReader
{
public:
    explicit CDriveReader(u16 drive) : CParamReader(pcParamFile, QString()), mDrive(drive) { }

    void setSection(const char* name)
    {
        setGroup(QStringLiteral("DRIVES_INIT\\Drive") + QString::number(mDrive) + QLatin1Char('\\')
                 + QLatin1String(name));
    }

    i64 position(const char* key, i64 standard)
    {
        return readLength(key, standard * cIncrement, factor(UNIT_S_INC_32x32));
    }
    i64 velocity(const char* key, double standard) { return fixedPoint(key, standard, UNIT_V_INC_PER_SAMPLE_32x32); }
    i64 acceleration(const char* key, double standard)
    {
        return fixedPoint(key, standard, UNIT_A_INC_PER_SAMPLE2_32x32);
    }
    i64 jerk(const char* key, double standard) { return fixedPoint(key, standard, UNIT_JERK_INC_PER_SAMPLE3_32x32); }
    i16 time(const char* key, i16 standard) { return readScaled<i16>(key, standard, factor(UNIT_T_SAMPLE)); }
    i32 current(const char* key, i32 standard) { return readScaled<i32>(key, standard, factor(UNIT_I_1mA)); }

private:
    double factor(EObjectUnit unit) const { return psUnits[mDrive].Factors[unit]; }
    i64 fixedPoint(const char* key, double standard, EObjectUnit unit)
    {
        return readScaled<i64>(key, static_cast<i64>(standard * cIncrement), factor(unit));
    }

    u16 mDrive;
};

void readProfile(CDriveReader& reader, tsDriveInitData& init)
{
    reader.setSection("DEFAULTS");
    init.pg_profile_type = reader.read<u8>("pg_profile_type", eSCurve);
    init.pg_s_dest = reader.position("pg_s_dest", 8192);
    init.pg_v_dest = reader.velocity("pg_v_dest", 2);
    init.pg_i_dest = reader.current("pg_i_dest", 8192);
    init.pg_v_spt = reader.velocity("pg_v_spt", 1024);
    init.pg_a_spt = reader.acceleration("pg_a_spt", 13);
    init.pg_d_spt = reader.acceleration("pg_d_spt", 13);
    init.pg_j_spt = reader.jerk("pg_j_spt", 1);
}

// Lower and upper limits have the same default: that is no limit.
void readLimits(CDriveReader& reader, tsDriveInitData& init)
{
    reader.setSection("LIMITS");
    init.PositionWindowSize = reader.position("PositionWindowSize", 128);
    init.PositionWindowTime = reader.time("PositionWindowTime", 0);
    init.LowerPositionLimit = reader.position("LowerPositionLimit", 1 << 28);
    init.UpperPositionLimit = reader.position("UpperPositionLimit", 1 << 28);
    init.PositionThreshold = reader.position("PositionThreshold", 0);
    init.PositionErrorWindowSize = reader.position("PositionErrorWindowSize", 65536);
    init.VelocityWindowTime = reader.time("VelocityWindowTime", 5);
    init.VelocityZeroWindowTime = reader.time("VelocityZeroWindowTime", 5);
    init.TargetVelocity = reader.velocity("TargetVelocity", 256);
    init.VelocityWindowSize = reader.velocity("VelocityWindowSize", 5);
    init.VelocityMax = reader.velocity("VelocityMax", 2048);
    init.LowerVelocityLimit = reader.velocity("LowerVelocityLimit", 2048);
    init.UpperVelocityLimit = reader.velocity("UpperVelocityLimit", 2048);
    init.VelocityThreshold = reader.velocity("VelocityThreshold", 0);
    init.VelocityZeroWindowSize = reader.velocity("VelocityZeroWindowSize", 8);
    init.VelocityErrorWindowSize = reader.velocity("VelocityErrorWindowSize", 256);
    init.TargetAcceleration = reader.acceleration("TargetAcceleration", 1);
    init.TargetDeceleration = reader.acceleration("TargetDeceleration", 1);
    init.TargetJerk = reader.acceleration("TargetJerk", 0.125); // existing files have it in this unit
    init.CurrentLimit = reader.current("CurrentLimit", 131072);
    init.CurrentThreshold = reader.current("CurrentThreshold", 0);
    init.InputSwitchMask = reader.read<u32>("InputSwitchMask", 0xE);
}

void readHoming(CDriveReader& reader, tsDriveInitData& init)
{
    reader.setSection("HOMEING");
    init.cal_ReferenceOffset = reader.position("cal_ReferenceOffset", 0);
    init.cal_GapWidth = reader.position("cal_GapWidth", 4096);
    init.cal_Velocity = reader.velocity("cal_Velocity", 16);
    init.cal_Acceleration = reader.acceleration("cal_Acceleration", 1);
    init.cal_Jerk = reader.jerk("cal_Jerk", 0.5);
    init.cal_CurrentLimit = reader.current("cal_CurrentLimit", 655360);
    init.cal_Profile_type = reader.read<u8>("cal_Profile_type", eSCurve);
    init.cal_MaximumAdjust = reader.position("cal_MaximumAdjust", 50000);
    init.cal_Method = reader.read<u8>("cal_Method", eCAL_ever);
    init.cal_Input = reader.read<u8>("cal_Input", 3);
    init.cal_InputPolarity = reader.read<u8>("cal_InputPolarity", 0);
    init.cal_Direction = reader.read<u8>("cal_Direction", eCAL_NDirection);
    init.ParkPosition = reader.position("ParkPosition", 0);
}

tsStopParameter readStop(CDriveReader& reader, const char* section)
{
    reader.setSection(section);
    tsStopParameter stop {};
    stop.stop_Mode = reader.read<u8>("stop_Mode", eSG_SMODE_AccDecelerate);
    stop.stop_ProfilType = reader.read<u8>("stop_ProfilType", eSCurve);
    stop.stop_a_spt = reader.acceleration("stop_a_spt", 2);
    stop.stop_j_spt = reader.acceleration("stop_j_spt", 0.25); // existing files have it in this unit
    stop.stop_OffDelayTime = reader.time("stop_OffDelayTime", 0);
    stop.stop_v_spt = reader.velocity("stop_v_spt", 2);
    stop.stop_s_dest = reader.position("stop_s_dest", 0);
    stop.stop_i_limit = reader.current("stop_i_limit", 131072);
    stop.stop_i_ramp = reader.current("stop_i_ramp", 2);
    return stop;
}

u32 readDrive(u16 drive)
{
    tsDriveInitData& init = psDrivesInitData[drive];
    CDriveReader reader(drive);
    readProfile(reader, init);
    readLimits(reader, init);
    readHoming(reader, init);
    init.QuickStop = readStop(reader, "QUICKSTOP");
    init.StdStop = readStop(reader, "STDSTOP");
    reader.setSection("MOTOR");
    init.MotorType = reader.read<u16>("MotorType", 0);
    return reader.result();
}

// The counts lie in shared memory, where anybody may have changed them since they were read.
u16 configuredDrives(u16 tsMachineConfig::*count)
{
    const u16 drives = psMachineConfig == nullptr ? 0 : psMachineConfig->*count;
    return std::min(drives, cMaxDrives);
}

// --- The working record ---

constexpr u16 cHighestSlot = 24; // one more than the bus has: a drive there never answers
constexpr u16 cTestDelayStep = 400;

// Images for the records that have none on the bus, so that nobody has to check the pointers.
struct {
    NZfbus4::tsDriveOut out;
    NZfbus4::tsDriveIn in;
} unconnected[cMaxDrives];

void connectToBus(u16 drive, u16 slot)
{
    auto* out = reinterpret_cast<NZfbus4::tsDriveOutImage*>(NZfbus4::pAllDriveOut);
    const auto* in = reinterpret_cast<const NZfbus4::tsDriveInImage*>(NZfbus4::pAllDriveIn);
    if (out == nullptr || in == nullptr || slot >= NZfbus4::cElementCount)
        return;
    getDrivePointers(drive).pDriveOutImage = &out->VX2_DRIVES[slot];
    getDrivePointers(drive).pDriveInImage = &in->VX2_DRIVE[slot];
    psDrivesData[drive].pDriveOutImage = 1;
    psDrivesData[drive].pDriveInImage = 1;
}

void takeConfiguration(u16 drive)
{
    const tsDriveConfig& config = psDrivesConfig[drive];
    tsDriveData& data = psDrivesData[drive];
    data.CONF_DriveType = config.CONF_DriveType;
    data.CONF_DriveFunction = config.CONF_DriveFunction;
    data.CONF_ModeOfOperation = config.CONF_ModeOfOperation;
    const u16 wanted = config.CONF_SlotNo;
    const u16 slot = wanted > cHighestSlot ? 0 : wanted;
    data.CONF_SlotNo = slot;
    std::printf("\nDrive: %i, has Slot: %i", drive, slot);
    connectToBus(drive, slot);
}

void takeLimits(tsDriveData& data, const tsDriveInitData& init)
{
    data.PositionWindowSize = init.PositionWindowSize;
    data.PositionWindowTime = init.PositionWindowTime;
    data.VelocityWindowTime = init.VelocityWindowTime;
    data.VelocityZeroWindowTime = init.VelocityZeroWindowTime;
    data.LowerPositionLimit = init.LowerPositionLimit;
    data.UpperPositionLimit = init.UpperPositionLimit;
    data.PositionThreshold = init.PositionThreshold;
    data.PositionErrorWindowSize = init.PositionErrorWindowSize;
    data.TargetVelocity = init.TargetVelocity;
    data.VelocityWindowSize = init.VelocityWindowSize;
    data.VelocityMax = init.VelocityMax;
    data.AccelerationMax = init.AccelerationMax;
    data.LowerVelocityLimit = init.LowerVelocityLimit;
    data.UpperVelocityLimit = init.UpperVelocityLimit;
    data.VelocityThreshold = init.VelocityThreshold;
    data.VelocityZeroWindowSize = init.VelocityZeroWindowSize;
    data.VelocityErrorWindowSize = init.VelocityErrorWindowSize;
    data.TargetAcceleration = init.TargetAcceleration;
    data.TargetDeceleration = init.TargetDeceleration;
    data.TargetJerk = init.TargetJerk;
    data.CurrentLimit = init.CurrentLimit;
    data.CurrentThreshold = init.CurrentThreshold;
    data.InputSwitchMask = init.InputSwitchMask;
}

void takeHoming(tsDriveData& data, const tsDriveInitData& init)
{
    data.cal_ReferenceOffset = init.cal_ReferenceOffset;
    data.cal_GapWidth = init.cal_GapWidth;
    data.cal_Velocity = init.cal_Velocity;
    data.cal_Acceleration = init.cal_Acceleration;
    data.cal_CurrentLimit = init.cal_CurrentLimit;
    data.cal_Method = init.cal_Method;
    data.cal_Input = init.cal_Input;
    data.cal_Direction = init.cal_Direction;
    data.cal_Profile_type = init.cal_Profile_type;
    data.cal_Jerk = init.cal_Jerk;
    data.cal_InputPolarity = init.cal_InputPolarity;
    data.ParkPosition = init.ParkPosition;
}

void takeProfiles(tsDriveData& data, const tsDriveInitData& init)
{
    data.pg_profile_type = init.pg_profile_type;
    data.pg_s_dest = init.pg_s_dest;
    data.pg_v_dest = init.pg_v_dest;
    data.pg_i_dest = init.pg_i_dest;
    data.pg_v_spt = init.pg_v_spt;
    data.pg_a_spt = init.pg_a_spt;
    data.pg_d_spt = init.pg_d_spt;
    data.pg_j_spt = init.pg_j_spt;
    data.pg_s_dest_test = init.pg_s_dest;
    data.QuickStop = init.QuickStop;
    data.StdStop = init.StdStop;
}

void startRecord(u16 drive)
{
    const tsDriveInitData& init = psDrivesInitData[drive];
    tsDriveData& data = psDrivesData[drive];
    takeConfiguration(drive);
    takeLimits(data, init);
    takeHoming(data, init);
    takeProfiles(data, init);
    data.MotorTypeFlag = init.MotorType != 1;
    data.pg_t_delay = cTestDelayStep * (drive + 1);
    data.SG_JL_s_scale = 1;
    data.SG_JL_v_scale = 1;
    data.SG_JL_a_scale = 1;
    data.SG_JL_j_scale = 1;
    data.SG_JL_vs_scale = 1;
}

} // namespace

u32 Block05_DrivesConfig()
{
    if (!NShMem::mapCleared(psDrivesConfig, NShMem::eBlock_DrivesConfig))
        return eERR_ShmNotFound;
    const u16 drives = configuredDrives(&tsMachineConfig::VX2_Drives);
    CParamReader reader(pcParamFile, QString());
    for (u16 drive = 0; drive < drives; ++drive) {
        tsDriveConfig& config = psDrivesConfig[drive];
        reader.setGroup(QStringLiteral("DRIVES_CONFIG/DRIVE") + QString::number(drive));
        config.CONF_DriveType = reader.read<u8>("DriveTyp", eDT_VX2);
        config.CONF_DriveFunction = reader.read<u8>("DriveFunction", eDF_PWM);
        config.CONF_ModeOfOperation = reader.read<u8>("ModeOfOperation", eMO_InterpolatedPosition_Mode);
        config.CONF_SlotNo = reader.read<u16>("SlotNo", 2 * drive);
    }
    reader.setGroup(QStringLiteral("DRIVES_CONFIG"));
    reader.read<i32>("NoOfDrives", drives); // only for those who read the file
    return reader.result();
}

u32 Block09_DrivesInitData()
{
    // Without the factors, defaults would go into the file in the wrong units.
    if (!NShMem::mapCleared(psDrivesInitData, NShMem::eBlock_DrivesInit) || psUnits == nullptr)
        return eERR_ShmNotFound;
    u32 result = 0;
    for (u16 drive = 0; drive < configuredDrives(&tsMachineConfig::TotalDrives); ++drive)
        if (const u32 error = readDrive(drive))
            result = error;
    return result;
}

u32 Block13_DrivesData()
{
    for (u16 drive = 0; drive < cMaxDrives; ++drive) {
        getDrivePointers(drive) = {};
        getDrivePointers(drive).pDriveOutImage = &unconnected[drive].out;
        getDrivePointers(drive).pDriveInImage = &unconnected[drive].in;
    }
    if (!NShMem::mapCleared(psDrivesData, NShMem::eBlock_DrivesActual))
        return eERR_ShmNotFound;
    if (psMachineData == nullptr || psDrivesConfig == nullptr || psDrivesInitData == nullptr)
        return eERR_ShmNotFound;
    for (u16 drive = 0; drive < driveCount(); ++drive)
        startRecord(drive);
    return 0;
}

} // namespace TG
