// The console of a server that keeps its commands as orders, and the command line of the servers.
#pragma once

#include "CServerConsole.h"
#include "CUdpThread.h"

#include <memory>

class CDaemonApplication;

class Z7_EXPORT CConsoleDncServer : public CServerConsole
{
    Q_OBJECT

public:
    // Starts the server with the values of the settings file in the constant configuration directory. The file is
    // completed with those of `config` and then holds every value. Log and factory must outlive the object.
    CConsoleDncServer(const QString& settingsFileName, const NDncServer::SUdpConfig& config, ICLogfile* log,
                      ICCmdExecFactory* factory);
    ~CConsoleDncServer() override;

    int initResult() override;
    QString initError() override;
    bool isListening() override;

    // Sends a request to the server that is running already, and tells the user what came of it: SIGTERM ends it, SIGINT
    // switches its trace, SIGHUP logs its statistics. False when there is none.
    static bool signalRunningServer(const CDaemonApplication& application, int signal);

    // The command line of the daemons without options of their own. False: leave with `exitCode`. The whole line is
    // read before anything is done, so a line with a mistake reaches no running server.
    static bool processArguments(CDaemonApplication& application, bool withOdict, int& exitCode, bool& daemon,
                                 QString& odictFile, QString& debugFile, bool& dummyExecuter);

public slots:
    void onClientCountChange(int aClientCnt);
    void statisticInfos() override;
    void StdInReceived(QChar aChar) override;

private:
    void readSettings();
    void writeSettings();
    void dncTrace() override;

    int mMaxSendLen;
    int mCmdBufferSize = 5;
    NDncServer::SUdpConfig mConfig;

    std::unique_ptr<CUdpThread> mpUdpThread;
};
