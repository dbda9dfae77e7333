// Reads the parameter file of the scanner stage.
//
// Keys are read in the order in which a new file shows them. The file has motion values in the user's units.
#include "stageparameters.h"

#include "CParamReader.h"
#include "axiscompensation.h"
#include "commandline.h"
#include "log.h"
#include "lxc40.h"
#include "mathematics.h"
#include "tablecompensation.h"
#include "target.h"

#include <algorithm>
#include <cstdio>

namespace NLxc40 {

namespace {

using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;
using NCmdLine::sCmdLine;

// --- What both layouts have in common ---

constexpr double cPulseTick = 1.0 / 96; // of the unit in which the file has the times of a pulse

constexpr u16 cDefaultDrives = 4;
constexpr u32 cDefaultReservedOutputs = 1;

constexpr tsInitPar cDefault = [] {
    tsInitPar par {};
    static_cast<TG::tsUserParameters&>(par) = TG::cUserDefaults;
    par.s_factor = cIncrement;
    par.v_factor = cIncrement / cCyclesPerSecond;
    par.a_factor = par.j_factor = cIncrement / (cCyclesPerSecond * cCyclesPerSecond);
    par.p_factor = par.e_factor = 1;
    par.PIXEL_RESOLUTION = 100;
    par.EncPulseDelay = par.EncPulseDelay_N = 96;
    par.EncPulseWidth = 48;
    par.EncMode = 21;
    par.EncCountFreq = 1000;
    par.F_ScannerScale = 0.94;
    return par;
}();

// Reads the keys of one drive, each from a group below "DRIVEn".
class DriveReader : public CParamReader
{
public:
    DriveReader(CParamFile* file, u16 drive) : CParamReader(file, groupOf(drive)), mDrive(drive) { }

    static QString groupOf(u16 drive) { return QStringLiteral("DRIVE%1").arg(drive); }
    void enter(const char* group) { setGroup(groupOf(mDrive) + QLatin1Char('/') + QLatin1String(group)); }

    u16 drive() const { return mDrive; }
    TG::UnitFactors factors() const { return TG::unitFactorsOf(mDrive); }

    // Every cycle divides by these factors. The file keeps its 0, so that somebody mends it.
    i64 asDivisor(i64 factor, i64 defaultFactor)
    {
        if (factor != 0)
            return factor;
        Log::trace(cDebugErrors, "\nE: LXC40. drive %d: a position factor is 0, using %lld", mDrive, defaultFactor);
        reject();
        return defaultFactor;
    }

private:
    u16 mDrive;
};

u16 servedDrives(u16 wanted)
{
    return std::min(wanted, TG::vx2DriveCount());
}

u8 gantrySlave(u8 id)
{
    return id < cMailboxDrives ? id : cNoGantrySlave;
}

void resetEncoderEmulation(tsInitPar& par)
{
    par.EncDivider = 127;
    par.EncMaxPosition = 4096;
    par.PixelSize = 1275;
    par.EncLegacyMode = 1;
}

// True when all keys were there and all compensation files in order.
bool readDrives(CParamFile* file, void (*readDrive)(DriveReader&, tsInitPar&, tsLocals&))
{
    bool good = true;
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive) {
        DriveReader reader(file, drive);
        resetEncoderEmulation(InitPar[drive]);
        readDrive(reader, InitPar[drive], psQN_Lxc40->LOCALS[drive]);
        psQN_Lxc40->LOCALS[drive].PixelResolution = InitPar[drive].PIXEL_RESOLUTION;
        psQN_Lxc40->LOCALS[drive].FaultReactionCode = InitPar[drive].FaultReactionCode;
        good = readCompensationFile(drive) == 0 && reader.result() == 0 && good;
    }
    return readTableCompensationFile(0) == 0 && good;
}

// --- Version 1 ---

void readMotion_V1(DriveReader& in, tsInitPar& par)
{
    const auto [s, v, a, j] = in.factors();
    in.enter("LIMITS");
    par.ip_s_limit_n = in.readLength("ip_s_limit_n", cDefault.ip_s_limit_n, s);
    par.ip_s_limit_p = in.readLength("ip_s_limit_p", cDefault.ip_s_limit_p, s);
    in.enter("PROFILE");
    par.ip_v_spt = in.readScaled<i64>("ip_v_spt", cDefault.ip_v_spt, v);
    par.ip_a_spt = in.readScaled<i64>("ip_a_spt", cDefault.ip_a_spt, a);
    par.ip_j_spt = in.readScaled<i64>("ip_j_spt", cDefault.ip_j_spt, j);
    par.ip_v_max = in.readScaled<i64>("ip_v_max", par.ip_v_spt, v);
    par.ip_a_max = in.readScaled<i64>("ip_a_max", par.ip_a_spt, a);
    in.enter("QSTOP");
    par.ip_qstop_a_spt = in.readScaled<i64>("ip_qstop_a_spt", par.ip_a_spt, a);
    par.ip_qstop_j_spt = in.readScaled<i64>("ip_qstop_j_spt", par.ip_j_spt, j);
    par.FaultReactionCode = in.read<u8>("FaultReactionCode", eFR_None);
    in.enter("HOMING");
    par.cal_Velocity = in.readScaled<i64>("cal_Velocity", cDefault.cal_Velocity, v);
    par.cal_Acceleration = in.readScaled<i64>("cal_Acceleration", cDefault.cal_Acceleration, a);
    par.cal_Jerk = in.readScaled<i64>("cal_Jerk", cDefault.cal_Jerk, j);
    par.ip_s_cal_offset = in.readLength("ip_s_cal_offset", 0, s);
    par.ip_cal_Method = in.read<u8>("ip_cal_Method", cDefault.ip_cal_Method);
    par.ip_s_park = in.readLength("ip_s_park", 0, s);
    in.enter("WINDOW");
    par.ip_s_position_error = in.readLength("ip_s_position_error", cDefault.ip_s_position_error, s);
    par.ip_s_position_window = in.readLength("ip_s_position_window", cDefault.ip_s_position_window, s);
}

void readDrive_V1(DriveReader& in, tsInitPar& par, tsLocals& locals)
{
    readMotion_V1(in, par);
    in.enter("UNITS");
    par.s_factor = in.asDivisor(in.read<i64>("s_factor", cDefault.s_factor), cDefault.s_factor);
    par.v_factor = in.read<i64>("v_factor", cDefault.v_factor);
    par.a_factor = in.read<i64>("a_factor", cDefault.a_factor);
    par.j_factor = in.read<i64>("j_factor", cDefault.j_factor);
    par.p_factor = in.asDivisor(in.optional().read<i64>("p_factor", cDefault.p_factor), cDefault.p_factor);
    par.e_factor = in.optional().read<i64>("e_factor", cDefault.e_factor);
    par.encoder_scale = in.read<i32>("encoder_scale", 1);
    par.PIXEL_RESOLUTION = in.read<i64>("PIXEL_RESOLUTION", cDefault.PIXEL_RESOLUTION);
    std::printf("\nloadParameter_V1(). PixelRes: %lld", par.PIXEL_RESOLUTION);
    in.enter("CONFIG");
    locals.GantryAxisId = gantrySlave(in.read<u8>("Gantry_SlaveId", cNoGantrySlave));
    locals.Gantry = static_cast<u8>(locals.GantryAxisId + 1); // 0 without a slave
    in.readText("CompensationFileName", par.CompensationFileName, "");
    in.readText("TableCompensationFileName", par.TableCompensationFileName, "");
    in.enter("SPECIAL");
    par.EncPulseDelay = in.readScaled<i32>("EncPulseDelay", cDefault.EncPulseDelay, cPulseTick);
    par.EncPulseDelay_N = in.readScaled<i32>("EncPulseDelay_N", cDefault.EncPulseDelay_N, cPulseTick);
    par.EncPulseWidth = in.readScaled<i32>("EncPulseWidth", cDefault.EncPulseWidth, cPulseTick);
    par.EncMode = in.read<i32>("EncMode", cDefault.EncMode);
    par.EncCountFreq = in.readScaled<i32>("EncCountFreq", cDefault.EncCountFreq, 1.0);
    par.F_Scanner = in.optional().read<double>("F_Scanner", 18.0);
    par.F_ScannerScale = in.optional().read<double>("F_ScannerScale", cDefault.F_ScannerScale);
}

bool loadParameter_V1(CParamFile* file)
{
    Log::trace(cDebugInformation, "\nI: LXC40. loading lxc40 parameter V1 from: '%s'", sCmdLine.ParameterFile);
    HeartBeatTime = 0;
    CParamReader in(file, "GENERAL");
    NoOfLXC40Drives = servedDrives(in.read<u16>("no_of_drives", cDefaultDrives));
    in.setGroup("IO");
    psQN_Lxc40->StoppingInputs = in.read<u32>("StoppingInputs", 0);
    psQN_Lxc40->StoppingMask = in.read<u32>("StoppingMask", 0);
    psQN_Lxc40->ReservedOutputMask = in.read<u32>("ReservedOutputMask", cDefaultReservedOutputs);
    return readDrives(file, readDrive_V1) && in.result() == 0;
}

// --- Version 2 ---

void readMotion_V2(DriveReader& in, tsInitPar& par)
{
    const TG::UnitFactors factors = in.factors();
    const auto quantity = [&in](double factor, const char* unit) {
        return [&in, factor, unit](const char* key, i64 defaultValue, const char* comment) {
            return in.readScaled<i64>(key, defaultValue, factor, { comment, unit });
        };
    };
    const auto length = [&](const char* key, i64 defaultValue, const char* comment) {
        return in.readLength(key, defaultValue, factors.s, { comment, "mm" });
    };
    const auto velocity = quantity(factors.v, "m/s");
    const auto acceleration = quantity(factors.a, "m/s²"), jerk = quantity(factors.j, "m/s³");

    in.enter("LIMITS");
    par.ip_s_limit_n = length("S_LIMIT_N", cDefault.ip_s_limit_n, "negative position limit");
    par.ip_s_limit_p = length("S_LIMIT_P", cDefault.ip_s_limit_p, "positive position limit");
    par.ip_v_max = velocity("V_MAX", 512 * cIncrement, "velocity max");
    par.ip_a_max = acceleration("A_MAX", 8 * cIncrement, "acceleration max");
    par.ip_s_position_error = length("S_MAXIMUM_POSITION_ERROR", cDefault.ip_s_position_error, "position error max");
    par.ip_s_position_window = length("S_POSITION_WINDOW", cDefault.ip_s_position_window, "position window");
    in.enter("DEFAULTS");
    par.ip_v_spt = velocity("V_SPT", cDefault.ip_v_spt, "default profile velocity");
    par.ip_a_spt = acceleration("A_SPT", cDefault.ip_a_spt, "default acceleration");
    par.ip_j_spt = jerk("J_SPT", cDefault.ip_j_spt, "default jerk");
    par.ip_s_park = length("S_PARK", 0, "default park position");
    in.enter("QSTOP");
    par.ip_qstop_a_spt = acceleration("QSTOP_A_SPT", par.ip_a_spt, "quick stop deceleration");
    par.ip_qstop_j_spt = jerk("QSTOP_J_SPT", par.ip_j_spt, "quick stop jerk");
    in.enter("HOMING");
    par.cal_Velocity = velocity("CAL_VELOCITY", cDefault.cal_Velocity, "homing velocity");
    par.cal_Acceleration = acceleration("CAL_ACCELERATION", cDefault.cal_Acceleration, "homing acceleration");
    par.cal_Jerk = jerk("CAL_JERK", cDefault.cal_Jerk, "homing jerk");
    par.ip_s_cal_offset = length("CAL_REFERENCE_OFFSET", 0, "homing offset");
    par.ip_cal_Method = in.read<u8>("CAL_MODE", cDefault.ip_cal_Method);
    par.cal_NoParkPosition = in.read<u8>("CAL_NO_PARK_POSTION", 0);
    par.cal_CamWidth = length("CAL_CAM_WIDTH", cDefault.cal_CamWidth, "gap width");
    par.cal_InputNo = in.read<u8>("CAL_INPUT_NO", 0);
    par.cal_InputPolarity = in.read<u8>("CAL_INPUT_POLARITY", 0);
    par.cal_MaximumAdjustment = length("CAL_MAXIMUM_ADJUSTMENT", cDefault.cal_MaximumAdjustment, "maximum adjustment");
}

void readUnits_V2(DriveReader& in, tsInitPar& par)
{
    in.enter("UNITS");
    par.s_factor = in.asDivisor(in.read<i64>("S_FACTOR", cDefault.s_factor), cDefault.s_factor);
    par.v_factor = in.read<i64>("V_FACTOR", cDefault.v_factor);
    par.a_factor = in.read<i64>("A_FACTOR", cDefault.a_factor);
    par.j_factor = in.read<i64>("J_FACTOR", cDefault.j_factor);
    par.p_factor = in.asDivisor(in.read<i64>("P_FACTOR", cDefault.p_factor, { "increments per 100nm", "inc/100nm" }),
                                cDefault.p_factor);
    Log::trace(cDebugErrors, "\nP_FACTOR: %lld", par.p_factor);
    TG::setP_Factor(static_cast<double>(par.p_factor), in.drive());
    par.e_factor = in.read<i64>("E_FACTOR", cDefault.e_factor, { "emulation scale factor" });
    Log::trace(cDebugErrors, "\nE_FACTOR: %lld", par.e_factor);
    par.PIXEL_RESOLUTION =
        in.read<i64>("PIXEL_RESOLUTION", cDefault.PIXEL_RESOLUTION, { "100=1nm, 1000=100 pm, 10000=1pm" });
    std::printf("\nloadParameter_V2(). PixelRes: %lld", par.PIXEL_RESOLUTION);
}

void readSpecial_V2(DriveReader& in, tsInitPar& par)
{
    in.enter("SPECIAL");
    par.EncPulseDelay = in.readScaled<i32>("ENCODER_PULSE_DELAY", cDefault.EncPulseDelay, cPulseTick);
    par.EncPulseDelay_N = in.readScaled<i32>("ENCODER_PULSE_DELAY_N", cDefault.EncPulseDelay_N, cPulseTick);
    par.EncPulseWidth = in.readScaled<i32>("ENCODER_PULSE_WIDTH", cDefault.EncPulseWidth, cPulseTick);
    par.EncMode = in.read<i32>("ENCODER_MODE", cDefault.EncMode);
    par.EncCountFreq = in.readScaled<i32>("ENCODER_COUNT_FREQUENCE", cDefault.EncCountFreq, 1.0);
    par.EncStartMode = in.read<u8>("ENCODER_START_MODE", 0);
    par.F_Scanner = in.optional().read<double>("F_SCANNER", 25.0, { "scanner frequency", "kHz" });
    par.F_ScannerScale = in.optional().read<double>("F_SCANNER_SCALE", cDefault.F_ScannerScale,
                                                    { "scanner frequency limit scale(0.0..1.0)" });
    par.EncPulseShift_N =
        in.read<double>("ENCODER_PULSE_SHIFT_N", 0, { "trigger pulse shift, negative direction(0.0..pixelsize) [pm]" });
    par.EncPulseShift_P =
        in.read<double>("ENCODER_PULSE_SHIFT_P", 0, { "trigger pulse shift, positive direction(0.0..pixelsize) [pm]" });
    par.FocusEnInputNo = in.optional().read<u8>("FOCUS_EN_INPUT_NO", 5);
}

void readDrive_V2(DriveReader& in, tsInitPar& par, tsLocals& locals)
{
    in.optional().readText("NAME", par.DriveName, qPrintable(DriveReader::groupOf(in.drive())));
    readMotion_V2(in, par);
    readUnits_V2(in, par);
    in.enter("CONFIG");
    locals.GantryAxisId = gantrySlave(in.read<u8>("GANTRY_SLAVE_ID", cNoGantrySlave));
    locals.Gantry = locals.GantryAxisId != cNoGantrySlave;
    par.FaultReactionCode = in.read<u8>("FAULT_REACTION_MODE", eFR_None);
    in.readText("COMPENSATION_FILENAME", par.CompensationFileName, "");
    in.readText("TABLE_COMPENSATION_FILENAME", par.TableCompensationFileName, "");
    par.EncVersion = in.read<u16>("ENCODER_VERSION", 0);
    std::printf("\nENCODER_VERSION[%d]: %d", in.drive(), par.EncVersion);
    readSpecial_V2(in, par);
    in.enter("MOTOR");
    par.MotorType = in.read<u16>("MOTOR_TYPE", 0);
}

// A file without these keys is complete.
void readFocus_V2(CParamFile* file, tsLxc40& block)
{
    CParamReader in(file, "FOCUS");
    const auto nanometres = [&in](const char* key, double defaultMm, const char* comment) {
        return in.read<double>(key, defaultMm, { comment, "mm" }) * 1e6;
    };
    block.FOCUS_PH_SCALE = saturated<i32>(
        in.read<double>("FOCUS_PH_SCALE", -10, { "focus control, photo head scale (10.0/-10.0/-20.0)" }));
    block.FOCUS_POS_SCALE =
        saturated<i64>(in.read<double>("FOCUS_POS_SCALE", -1, { "focus control, position scale (1.0/-1.0)" }));
    block.FOCUS_CORR_MAX = saturated<i64>(nanometres("FOCUS_CORRECTION_MAX", 2, "focus control, correction max"));
    block.FOCUS_CORR_MIN = saturated<i64>(nanometres("FOCUS_CORRECTION_MIN", -2, "focus control, correction min"));
    block.FOCUS_PROFILE_LEVEL =
        saturated<i32>(nanometres("FOCUS_PROFILE_LEVEL", 0.005, "focus control, profile level"));
    block.FOCUS_DEBUG = static_cast<u16>(in.read<i64>("FOCUS_DEBUG", 0, { "focus control, debug mode" }));
}

bool loadParameter_V2(CParamFile* file)
{
    Log::trace(cDebugInformation, "\nI: LXC40. loading lxc40 parameter V2 from: '%s'", sCmdLine.ParameterFile);
    CParamReader in(file, "GENERAL");
    HeartBeatTime = in.optional().read<i32>("HEART_BEAT_TIME_ms", 0);
    in.setGroup("");
    in.read<u8>("VERSION", 2);
    in.setGroup("GENERAL");
    NoOfLXC40Drives = servedDrives(in.read<u16>("NO_OF_DRIVES", cDefaultDrives));
    in.setGroup("IO");
    psQN_Lxc40->StoppingInputs = in.read<u32>("STOPPING_INPUTS", 0);
    psQN_Lxc40->StoppingMask = in.read<u32>("STOPPING_INPUTS_MASK", 0);
    psQN_Lxc40->ReservedOutputMask = in.read<u32>("RESERVED_OUTPUTS_MASK", cDefaultReservedOutputs);
    in.setGroup("ECAT");
    psQN_Lxc40->EcatCycleTime = in.read<u8>("ECAT_CYCLE_TIME", 10);
    const bool drivesAreGood = readDrives(file, readDrive_V2);
    readFocus_V2(file, *psQN_Lxc40);
    return drivesAreGood && in.result() == 0;
}

// Version 1 has no key that says so. A new, empty file becomes version 2.
bool isVersion1(CParamFile& file)
{
    u8 version = 0;
    u16 drives = 0;
    return !file.getValue<u8>("", "VERSION", version, 0, false, 1.0, false)
           && file.getValue<u16>("GENERAL", "no_of_drives", drives, 0, false, 1.0, false);
}

} // namespace

u32 loadParameter()
{
    std::fill(std::begin(InitPar), std::end(InitPar), tsInitPar {});
    CParamFile file;
    file.openParamFile(true, QString::fromLocal8Bit(sCmdLine.ParameterFile), true);
    const bool good = isVersion1(file) ? loadParameter_V1(&file) : loadParameter_V2(&file);
    psQN_Lxc40->HeartBeatTime = HeartBeatTime;
    return good ? 0 : u32 { eERR_WrongParameterValue };
}

} // namespace NLxc40
