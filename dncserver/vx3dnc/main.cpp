// vx3Dnc: lets PC tools read and write the objects of the controller over UDP.

#include "CConsoleDncServer.h"
#include "CDaemonApplication.h"
#include "CPath.h"
#include "CVx3CmdExecFactory.h"
#include "CVx3DummyCmdExecFactory.h"
#include "CommandLine.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "ICXmlSettings.h"
#include "NServerPorts.h"
#include "ServerMain.h"
#include "z7AppVersionCode.h"

#include <csignal>

using namespace NDncServer;

namespace {

constexpr char cSettingsFileName[] = "vx3Dnc.xml";
constexpr SUdpConfig cDefaultConfig = { NServerPorts::cObjectServer, 1000, 100, 2, true };
constexpr int cStartLimitSeconds = 10;

int signalFor(SCommandLine::eIpcCmds request)
{
    switch (request) {
    case SCommandLine::eToggleTrace:
        return SIGINT;
    case SCommandLine::eStatistics:
        return SIGHUP;
    default:
        return SIGTERM;
    }
}

// What the command line doesn't say comes from the settings file; what the file doesn't say is added to it. A
// dictionary file of the command line is kept for the next start, a user level isn't.
u32 getOdictSettings(QString& odictFile, u16& userLevel)
{
    const std::unique_ptr<ICXmlSettings> settings(
        ICXmlSettings::createXmlSettings(CPath::constConfigPath(true) + cSettingsFileName, "1.0"));
    if (odictFile.isEmpty())
        settings->getValue("Odict", "FileName", odictFile);
    else
        settings->setValue("Odict", "FileName", odictFile, false);
    u32 odictId = 0;
    if (!settings->getValue("Odict", "Id", odictId))
        settings->setValue("Odict", "Id", odictId, false, true);
    if (userLevel == 0 && !settings->getValue("Odict", "UserLevel", userLevel)) {
        userLevel = 1;
        settings->setValue("Odict", "UserLevel", userLevel, false, true);
    }
    return odictId;
}

std::unique_ptr<ICCmdExecFactory> executerFactory(const SCommandLine& line, u32 odictId)
{
    if (line.dummy)
        return std::make_unique<CVx3DummyCmdExecFactory>(line.deviceName, line.configurationName);
    return std::make_unique<CVx3CmdExecFactory>(line.odictFile, odictId, line.userLevel);
}

int runServer(CDaemonApplication& application, SCommandLine& line, ICLogfile* log)
{
    const u32 odictId = getOdictSettings(line.odictFile, line.userLevel);
    logText(log, eTraceStart, QStringLiteral("main() : This ist the VX3 DNC Server version %1.").arg(cZ7AppVersion));
    logText(log, eTraceStart, fill("main() : OdictFile=%1, UserLevel=%2", line.odictFile, line.userLevel));

    if (line.daemon)
        application.daemonize(cStartLimitSeconds, line.debugFile);

    std::unique_ptr<ICCmdExecFactory> factory = executerFactory(line, odictId);
    const int exitCode = serve(application, log, [&](ICLogfile*) {
        return std::make_unique<CConsoleDncServer>(cSettingsFileName, cDefaultConfig, log, factory.get());
    });
    logText(log, eTraceSteps, QStringLiteral("main() :  Deleting ICCmdExecFactory ..."));
    factory.reset();
    logText(log, eTraceSteps, QStringLiteral("main() :  Deleting Logfile ..."));
    return exitCode;
}

} // namespace

int main(int argc, char* argv[])
{
    CDaemonApplication application(argc, argv);

    SCommandLine line;
    if (!line.read(application.arguments())) {
        SCommandLine::showUsage();
        return 1;
    }
    if (line.request != SCommandLine::eNone)
        return CConsoleDncServer::signalRunningServer(application, signalFor(line.request)) ? 0 : 1;
    return runSingleInstance(application, "vx3Dnc", [&](ICLogfile* log) { return runServer(application, line, log); });
}
