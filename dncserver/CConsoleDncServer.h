// A command server as its operator sees it: settings file, keys on the console, signals, statistics and trace switch.
#pragma once

#include "CUdpThread.h"
#include "ICLogfile.h"

#include <QTextStream>

#include <memory>

class CDaemonApplication;
class ICXmlSettings;

class Z7_EXPORT CConsoleDncServer : public QObject
{
    Q_OBJECT

public:
    // Starts the server with the values of the settings file in the constant configuration directory. The file is
    // completed with those of `config` and then holds every value. Log and factory must outlive the object.
    CConsoleDncServer(const QString& settingsFileName, const NDncServer::SUdpConfig& config, ICLogfile* log,
                      ICCmdExecFactory* factory);
    ~CConsoleDncServer() override;

    // For the process that waits for the start of a daemon.
    int initResult();
    QString initError();
    bool isListening(); // without its port a server is of no use

    // Sends a request to the server that is running already, and tells the user what came of it: SIGTERM ends it, SIGINT
    // switches its trace, SIGHUP logs its statistics. False when there is none.
    static bool signalRunningServer(const CDaemonApplication& application, int signal);

    // The command line of the daemons without options of their own. False: leave with `exitCode`. The whole line is
    // read before anything is done, so a line with a mistake reaches no running server.
    static bool processArguments(CDaemonApplication& application, bool withOdict, int& exitCode, bool& daemon,
                                 QString& odictFile, QString& debugFile, bool& dummyExecuter);

public slots:
    void onClientCountChange(int aClientCnt);
    void onPortChange(unsigned short aPort);
    void quitServer();
    void toggleDncTrace();
    void statisticInfos();
    void StdInReceived(QChar aChar);
    void handleDaemonControl(int aSigNum); // 1 statistics, 2 trace on or off, any other ends the server

private:
    void readSettings();
    void writeSettings();
    void dncTrace();
    void print(const QString& line);

    QTextStream mConsole;
    ICLogfile* const mpLogfile;
    std::unique_ptr<ICXmlSettings> mpSettings;

    u32 mLogMode = eUsualMode;
    int mMaxSendLen;
    bool mTraceEnabled = false;
    int mCmdBufferSize = 5;
    NDncServer::SUdpConfig mConfig;

    std::unique_ptr<CUdpThread> mpUdpThread;
};
