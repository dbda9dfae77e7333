// The console of krt88Dnc.
#pragma once

#include "CKrt88UdpThread.h"
#include "CServerConsole.h"

class CConsoleKrt88Server : public CServerConsole
{
    Q_OBJECT

public:
    // Starts the server with the values of its settings file, which holds all of them afterwards.
    explicit CConsoleKrt88Server(ICLogfile* log);
    ~CConsoleKrt88Server() override;

    int initResult() override { return mpUdpThread->initResult(); }
    QString initError() override { return mpUdpThread->initError(); }
    bool isListening() override { return mpUdpThread->isListening(); }

public slots:
    void statisticInfos() override;

private:
    void dncTrace() override;

    std::unique_ptr<CKrt88UdpThread> mpUdpThread;
};
