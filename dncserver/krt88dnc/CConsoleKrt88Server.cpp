#include "CConsoleKrt88Server.h"

#include "Fill.h"
#include "NServerPorts.h"

CConsoleKrt88Server::CConsoleKrt88Server(ICLogfile* log) : CServerConsole(QStringLiteral("krt88Dnc.xml"), log)
{
    u16 port = NServerPorts::cCncServer;
    readSetting("UDP", "Port", port, "UDP/Port");
    readLogSettings();
    mpSettings->setValue("UDP", "Port", port, false, true);
    writeLogSettings();
    applyLogMode();

    print(QStringLiteral("Starting udp console server ..."));
    mpUdpThread = std::make_unique<CKrt88UdpThread>(port, log);
    dncTrace();
    showKeys();
}

CConsoleKrt88Server::~CConsoleKrt88Server()
{
    mpUdpThread.reset();
    print(QStringLiteral("udp console is halted !"));
}

void CConsoleKrt88Server::dncTrace()
{
    mpUdpThread->setDncTrace(mTraceEnabled);
    reportDncTrace(QStringLiteral("CConsoleKrt88Server::dncTrace() : "));
}

void CConsoleKrt88Server::statisticInfos()
{
    const SCommandCounts counts = mpUdpThread->statData();
    const QString text = fill(tr("Commands : total = %1, last minute = %2, last second = %3."), counts.total,
                              counts.lastMinute, counts.lastSecond);
    logText(mpLogfile, tr("statistics : ") + text);
    print(text);
}
