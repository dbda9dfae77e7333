#include "CServerConsole.h"

#include "CPath.h"
#include "Fill.h"

#include <QCoreApplication>

#include <csignal>

namespace {

constexpr char cSettingsVersion[] = "1.0";

} // namespace

CServerConsole::CServerConsole(const QString& settingsFileName, ICLogfile* log)
    : mpLogfile(log), mSettingsFile(CPath::constConfigPath(true) + settingsFileName), mConsole(stdout)
{
    mpSettings.reset(ICXmlSettings::createXmlSettings(mSettingsFile, cSettingsVersion));
}

void CServerConsole::readLogSettings()
{
    readSetting("Logfile", "Mode", mLogMode, "Logfile/Mode");
    readSetting("Logfile", "DncTraceEnabled", mTraceEnabled, "Logfile/DncTraceEnabled");
}

void CServerConsole::writeLogSettings()
{
    mpSettings->setValue("Logfile", "Mode", mLogMode, false, true);
    mpSettings->setValue("Logfile", "DncTraceEnabled", mTraceEnabled, true);
}

void CServerConsole::applyLogMode()
{
    if (mpLogfile)
        mpLogfile->setNewMode(mLogMode);
    print(QStringLiteral("LogOption = 0x%1").arg(mLogMode, 0, 16));
}

void CServerConsole::showKeys()
{
    print(QStringLiteral("udp console is running ! Press the following key ... "));
    print(QStringLiteral("'s' to show statistic informations."));
    print(QStringLiteral("'t' to enable/disable dnc trace."));
    print(QStringLiteral("'q' to quit."));
}

void CServerConsole::reportDncTrace(const QString& who)
{
    const QString text = mTraceEnabled ? translated("DNC trace is started.") : translated("DNC trace is halted.");
    logText(mpLogfile, who + text);
    print(text);
}

void CServerConsole::toggleDncTrace()
{
    mTraceEnabled = !mTraceEnabled;
    // Somebody may have changed the file since the start, or be at it.
    const std::unique_ptr<ICXmlSettings> settings(ICXmlSettings::openXmlSettings(mSettingsFile, cSettingsVersion));
    if (settings)
        settings->setValue("Logfile", "DncTraceEnabled", mTraceEnabled, true);
    dncTrace(); // says that it is done
}

void CServerConsole::StdInReceived(QChar aChar)
{
    switch (aChar.toLower().toLatin1()) {
    case 's':
        statisticInfos();
        break;
    case 't':
        toggleDncTrace();
        break;
    case 'q':
        quitServer();
        break;
    default:
        break;
    }
}

void CServerConsole::handleDaemonControl(int aSigNum)
{
    if (aSigNum == SIGHUP) {
        print(translated("Daemon signal no. %1 received. I will log statistics !").arg(aSigNum));
        statisticInfos();
        return;
    }
    const QString text = aSigNum == SIGINT
                             ? translated("Daemon signal no. %1 received. I will toggle dnc trace.").arg(aSigNum)
                             : translated("Daemon signal no. %1 received. I will quit !").arg(aSigNum);
    logText(mpLogfile, "CConsoleDncServer::handleDaemonControl() : " + text);
    print(text);
    if (aSigNum == SIGINT)
        toggleDncTrace();
    else
        quitServer();
}

void CServerConsole::quitServer()
{
    QCoreApplication::quit();
}

void CServerConsole::onPortChange(unsigned short aPort)
{
    const QString text = translated("Now I am listening on Port 0x%1").arg(hex(aPort, 4));
    logText(mpLogfile, "CConsoleDncServer::onPortChange() : " + text);
    print(text);
}

void CServerConsole::print(const QString& line)
{
    mConsole << line << '\n';
    mConsole.flush();
}

QString CServerConsole::translated(const char* text) const
{
    return QCoreApplication::translate(metaObject()->className(), text);
}
