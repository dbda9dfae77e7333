// The thread in which a server receives, executes and answers commands.
#pragma once

#include "ICCmdExecuter.h"
#include "ICUdpHandler.h"

#include <QMutex>
#include <QThread>
#include <QWaitCondition>

#include <memory>

class CDatagramLog;

class Z7_EXPORT CUdpThread : public QThread
{
    Q_OBJECT

public:
    // Returns when the server is running, or after 3 s while it still starts. All arguments must outlive the object.
    CUdpThread(const NDncServer::SUdpConfig& config, int bufferSize, ICLogfile* log, ICCmdExecFactory* factory);
    ~CUdpThread() override;

    // How the start went: 0, the executer's result, or 1 when there is no executer or the port couldn't be taken. They
    // wait for the end of the start.
    int initResult();
    QString initError();
    bool isListening(); // the port was taken

    void statData(ICUdpHandler::SStatData& data); // untouched when the server isn't running

public slots:
    void setDncTrace(bool aEnabled);

signals:
    void newPort(unsigned short aPort); // 0: the port couldn't be taken
    void newClientCnt(int aClients);

protected:
    void run() override;

private:
    void createComponents();
    void deleteComponents();
    void stop();

    // Guards the two components while they are made, deleted, or called from other threads. The handler's own mutex is
    // taken inside it.
    QMutex mMutex;
    QWaitCondition mStartCondition;
    bool mStarted = false;
    ICUdpHandler* mpHandler = nullptr;
    ICCmdExecuter* mpExecuter = nullptr;
    ICOrderList* mpOrderList = nullptr; // used by the UDP thread alone

    const NDncServer::SUdpConfig& mConfig;
    const int mBufferSize;
    ICLogfile* const mpLogfile;
    const std::unique_ptr<CDatagramLog> mpClientLog; // the same, but no flood of datagrams fills it
    ICCmdExecFactory* const mpFactory;
};
