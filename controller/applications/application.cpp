// The start of the built-in applications: their block, their two parameter files, and the task that was asked for.
#include "application.h"

#include "CParamReader.h"
#include "commandline.h"
#include "log.h"
#include "mathematics.h"
#include "moduletasks.h"
#include "realtime.h"
#include "startstop.h"
#include "target.h"
#include "userparameters.h"

namespace NApplication {

tsAplData* paAplData = nullptr;

namespace {

using NCmdLine::cDebugInformation;
using NCmdLine::sCmdLine;

const QString cFileName = QStringLiteral("application.xml");

TG::tsUserParameters InitPar[TG::cMaxDrives];
int myTaskId = 0;

constexpr struct {
    u8 firstMode, lastMode;
    void (*task)(void*);
} cApplications[] = {
    { 0, 3, SingleAxisApplicationThread }, // the mode is the drive
    { 8, 8, ApplicationThread },
    { 9, 9, DrillApplicationThread },
    { 10, 10, GantryAxisApplicationThread },
    { 11, 11, PenvikApplicationThread },
    { 12, 12, Harlo1ApplicationThread },
    { 13, 13, Harlo2ApplicationThread },
    { 14, 14, PrintProcessApplicationThread },
};

u32 startApplication(u8 mode)
{
    for (const auto& application : cApplications) {
        if (mode >= application.firstMode && mode <= application.lastMode)
            return RealTime::startModuleTask(myTaskId, "TA_AP", application.task, paAplData);
    }
    return 0;
}

} // namespace

u32 initModule(void*)
{
    if (CParamFile::isUnreadable(true, cFileName)) // its defaults would drill deeper than it says
        return eERR_WrongParameterValue;
    if (!NShMem::mapCleared(paAplData, NShMem::eBlock_Application))
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, "Application");

    Init_ApplicationParameter(); // the applications run with the defaults of what is missing
    loadParameter();
    Log::trace(cDebugInformation, "\nI: APPLICATION, Demomode: %d", sCmdLine.ApplicationSelection);
    return startApplication(sCmdLine.ApplicationSelection);
}

void closeModule()
{
    RealTime::endModuleTask(myTaskId);
}

// Keys are read in the order in which a new file shows them.
u32 Init_ApplicationParameter()
{
    CParamFile file;
    file.openParamFile(true, cFileName, true);
    CParamReader in(&file, "PARAMETER");
    const TG::UnitFactors factors = TG::unitFactorsOf(0);
    const auto length = [&](const char* key, i64 increments) {
        return in.readLength(key, increments * cIncrement, factors.s);
    };
    const auto velocity = [&](const char* key, i64 standard) { return in.readScaled<i64>(key, standard, factors.v); };

    tsAplData& app = *paAplData;
    app.Version = in.read<u32>("Version", 256);
    app.s_dest = length("s_dest", 25'400);
    app.v_dest = velocity("v_dest", 2048 * cIncrement);
    app.ds_master = length("ds_master", 10'000);
    app.ds_slave = length("ds_slave", 5'000);
    app.gear_m_periode = length("s_gear_m_period", 4096);
    app.gear_s_periode = length("s_gear_s_period", 512);
    app.s_diameter = length("s_diameter", 65'536);
    app.phi_start = in.read<i64>("phi_start", 0);
    app.phi_end = in.read<i64>("phi_end", 360);
    app.clockwize = in.read<u8>("clockwize", 0);
    app.v_routing = velocity("v_routing", app.v_dest);
    app.v_z_dip = velocity("v_z_dip", app.v_dest);
    app.s_depth = length("s_depth", 25'400);
    app.v_feed = velocity("v_feed", app.v_dest);
    app.v_retract = velocity("v_retract", app.v_dest);
    app.t_dwell = in.readScaled<i64>("t_dwell", 0, TG::psUnits[0].Factors[NUnits::UNIT_T_SAMPLE]);
    app.ds_socket_x = length("ds_socket_x", 25'400);
    app.ds_socket_y = length("ds_socket_y", 50'800);
    app.n_steps_x = in.read<u32>("n_steps_x", 20);
    app.n_steps_y = in.read<u32>("n_steps_y", 2);
    app.ds_meander_x = length("ds_meander_x", 100'000);
    app.ds_meander_y = length("ds_meander_y", 2'800'000);
    app.v_feed_meander = velocity("v_feed_meander", 512 * cIncrement);
    app.s_depth_meander = length("s_depth_meander", 30'000);
    app.n_steps_meander_x = in.read<u32>("n_steps_meander_x", 1);
    app.n_steps_meander_y = in.read<u32>("n_steps_meander_y", 20);
    return in.result();
}

u32 loadParameter()
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, loading user parameter file: %s", sCmdLine.ParameterFile);
    CParamFile file;
    file.openParamFile(true, QString::fromLocal8Bit(sCmdLine.ParameterFile), true);
    CParamReader in(&file, QString());
    for (u16 drive = 0; drive < TG::cMaxDrives; ++drive) {
        in.setGroup(QStringLiteral("Drive%1").arg(drive));
        TG::readUserProfile(in, drive, InitPar[drive]);
        TG::readUserHoming(in, drive, InitPar[drive]);
    }
    return in.result();
}

u32 setParameter()
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, set user parameter");
    for (u16 drive = 0; drive < TG::cMaxDrives; ++drive) {
        TG::applyUserParameters(drive, InitPar[drive]);
        TG::tsDriveData& data = *TG::getDriveDataPointer(drive);
        data.SG_JL_s_scale = data.SG_JL_v_scale = data.SG_JL_a_scale = data.SG_JL_j_scale = data.SG_JL_vs_scale = 1;
    }
    return 0;
}

} // namespace NApplication
