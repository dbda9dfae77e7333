#include "CConsoleDncServer.h"

#include "CDaemonApplication.h"
#include "Fill.h"

#include <QCoreApplication>

#include <csignal>

using namespace NDncServer;

namespace {

// A request to the server that is running already.
struct SControlOption {
    const char* shortName;
    const char* longName;
    int signal;
    const char* done;
    const char* failed;
};

constexpr SControlOption cControlOptions[] = {
    { "-k", "--kill", SIGTERM, QT_TRANSLATE_NOOP("CConsoleDncServer", "Successfully killed running process"),
      QT_TRANSLATE_NOOP("CConsoleDncServer", "No process running or could not kill process") },
    { "-t", "--toggle", SIGINT, QT_TRANSLATE_NOOP("CConsoleDncServer", "Successfully toggled dnc trace output"),
      QT_TRANSLATE_NOOP("CConsoleDncServer", "No process running or could not toggle dnc trace output") },
    { "-s", "--stat", SIGHUP, QT_TRANSLATE_NOOP("CConsoleDncServer", "Statistic infos are logged."),
      QT_TRANSLATE_NOOP("CConsoleDncServer", "No process running or could not log statistic.") },
};

const SControlOption* controlOption(const QString& argument)
{
    for (const SControlOption& option : cControlOptions)
        if (argument == QLatin1String(option.shortName) || argument == QLatin1String(option.longName))
            return &option;
    return nullptr;
}

void showUsage(const QString& program, bool withOdict)
{
    QTextStream out(stdout);
    out << "usage : " << program << " [-k|-t|-s]|[-d]" << (withOdict ? "[-f=<odict>]" : "") << '\n'
        << "  On no option a console user interface is started.\n"
           "  -d, --daemon  : start as daemon.\n"
           "  -k, --kill    : kill another running instance.\n"
           "  -t, --toggle  : toggle dnc trace output of another running instance.\n"
           "  -s, --stat    : statistic output of another running instance.\n"
           "  -v=<filename> : Use <filename> as daemon debug file.\n"
        << (withOdict ? "  -f=<odict>    : Use <odict> as the object dictionary file.\n" : "");
}

} // namespace

CConsoleDncServer::CConsoleDncServer(const QString& settingsFileName, const SUdpConfig& config, ICLogfile* log,
                                     ICCmdExecFactory* factory)
    : CServerConsole(settingsFileName, log), mMaxSendLen(CUdpDatagram::maxSendUdpBufferLen()), mConfig(config)
{
    readSettings();
    writeSettings();

    applyLogMode();
    CUdpDatagram::setMaxSendUdpBufferLen(mMaxSendLen);
    logText(mpLogfile, eTraceStart,
            QStringLiteral("I am the main thread. PID = %1.").arg(QCoreApplication::applicationPid()));
    logText(mpLogfile, eTraceStart, QStringLiteral("MaxSendBufferLen was set to %1.").arg(mMaxSendLen));

    print(QStringLiteral("Starting udp console server ..."));
    mpUdpThread = std::make_unique<CUdpThread>(mConfig, mCmdBufferSize, mpLogfile, factory);
    dncTrace();
    showKeys();
}

CConsoleDncServer::~CConsoleDncServer()
{
    logText(mpLogfile, eTraceSteps, QStringLiteral("CConsoleDncServer::destructor() :  Deleting udp thread ..."));
    mpUdpThread.reset();
    logText(mpLogfile, eTraceSteps, QStringLiteral("CConsoleDncServer::destructor() :  Deleting settings ...."));
    print(QStringLiteral("udp console is halted !"));
    mpSettings.reset();
    logText(mpLogfile, eTraceSteps, QStringLiteral("CConsoleDncServer::destructor() :  Finished. Leaving destructor."));
}

int CConsoleDncServer::initResult()
{
    return mpUdpThread->initResult();
}

QString CConsoleDncServer::initError()
{
    return mpUdpThread->initError();
}

bool CConsoleDncServer::isListening()
{
    return mpUdpThread->isListening();
}

void CConsoleDncServer::readSettings()
{
    readSetting("UDP", "Port", mConfig.port, "UDP/Port");
    readSetting("UDP", "MaxSendBufferLen", mMaxSendLen, "UDP/MaxSendBufferLen");
    readSetting("UDP", "AcknTimeoutMs", mConfig.acknTimeoutMs, "UDP/AcknTimeoutMs");
    readSetting("UDP", "ExecTimeoutMs", mConfig.execTimeoutMs, "UDP/ExecTimeoutMs");
    readSetting("UDP", "MaxRespRepeat", mConfig.maxRespRepeat, "UDP/MaxRespRepeat");
    readSetting("UDP", "IntegrityCheckRequired", mConfig.integrityCheckRequired, "UDP/integrityCheckRequired");
    readLogSettings();
    readSetting("Server", "CommadBufferSize", mCmdBufferSize, "Server/CommadBufferSize");
}

void CConsoleDncServer::writeSettings()
{
    mpSettings->setValue("UDP", "Port", mConfig.port, false, true);
    mpSettings->setValue("UDP", "MaxSendBufferLen", mMaxSendLen, false);
    mpSettings->setValue("UDP", "AcknTimeoutMs", mConfig.acknTimeoutMs, false);
    mpSettings->setValue("UDP", "ExecTimeoutMs", mConfig.execTimeoutMs, false);
    mpSettings->setValue("UDP", "MaxRespRepeat", mConfig.maxRespRepeat, false);
    mpSettings->setValue("UDP", "IntegrityCheckRequired", mConfig.integrityCheckRequired, false);
    mpSettings->setValue("Server", "CommadBufferSize", mCmdBufferSize, false);
    writeLogSettings();
}

void CConsoleDncServer::dncTrace()
{
    mpUdpThread->setDncTrace(mTraceEnabled);
    reportDncTrace(QStringLiteral("CUdpConsoleDataServer::dncTrace() : "));
}

void CConsoleDncServer::statisticInfos()
{
    ICUdpHandler::SStatData data;
    mpUdpThread->statData(data);
    const QString commands = fill(tr("Commands : total = %1, last minute = %2, last second = %3. Nacks = %4."),
                                  data.total, data.lastMinute, data.lastSecond, data.nacks);
    const QString times = fill(tr("Cycletime : min = %1 us, avr = %2 us, max = %3 us."), data.minCycleUs,
                               data.avrCycleUs, data.maxCycleUs);
    logText(mpLogfile, "statistics : " + commands + times);
    print(commands);
    print(times);
}

void CConsoleDncServer::StdInReceived(QChar aChar)
{
    if (aChar.toLower() == 'q')
        logText(mpLogfile, QStringLiteral("CConsoleDncServer::StdInReceived(): Char 'q' received. I will quit"));
    CServerConsole::StdInReceived(aChar);
}

void CConsoleDncServer::onClientCountChange(int aClientCnt)
{
    const QString text = aClientCnt == 0   ? tr("There are no clients logged in.")
                         : aClientCnt == 1 ? tr("There is one client logged in.")
                                           : tr("There are %1 clients logged in.").arg(aClientCnt);
    logText(mpLogfile, "CUdpConsoleDataServer::onClientCountChange() : " + text);
    print(text);
}

bool CConsoleDncServer::signalRunningServer(const CDaemonApplication& application, int signal)
{
    const bool sent = application.unixSendSignalToRunningInstance(signal);
    for (const SControlOption& option : cControlOptions)
        if (option.signal == signal)
            QTextStream(sent ? stdout : stderr) << tr(sent ? option.done : option.failed) << '\n';
    return sent;
}

bool CConsoleDncServer::processArguments(CDaemonApplication& application, bool withOdict, int& exitCode, bool& daemon,
                                         QString& odictFile, QString& debugFile, bool& dummyExecuter)
{
    daemon = false;
    dummyExecuter = false;
    const QStringList arguments = application.arguments();
    const SControlOption* control = nullptr;
    bool valid = arguments.size() <= (withOdict ? 5 : 4);
    for (const QString& argument : arguments.mid(1)) {
        if (control)
            valid = false; // a request to the running server stands last
        else if (argument == "-d" || argument == "--daemon")
            daemon = true;
        else if (argument.startsWith("-f="))
            odictFile = argument.mid(3);
        else if (argument.startsWith("-v="))
            debugFile = argument.mid(3);
        else if (argument == "-dmc")
            dummyExecuter = true;
        else if (const SControlOption* option = controlOption(argument))
            control = option;
        else
            valid = false;
    }
    if (!valid) {
        showUsage(arguments.value(0), withOdict);
        exitCode = 1;
        return false;
    }
    if (control) {
        exitCode = signalRunningServer(application, control->signal) ? 0 : 1;
        return false;
    }
    return true;
}
