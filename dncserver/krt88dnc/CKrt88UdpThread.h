// The thread in which krt88Dnc receives and answers commands.
#pragma once

#include "CDatagramLog.h"
#include "CKrt88UdpHandler.h"

#include <QMutex>
#include <QThread>
#include <QWaitCondition>

class CKrt88UdpThread : public QThread
{
    Q_OBJECT

public:
    // Returns when the server is running, or after 3 s while it still starts. The log must outlive the object.
    CKrt88UdpThread(u16 port, ICLogfile* log);
    ~CKrt88UdpThread() override;

    int initResult(); // 0: the markers are found and the port is taken
    QString initError();
    bool isListening();
    SCommandCounts statData();

public slots:
    void setDncTrace(bool aEnabled) { emit changeDncTrace(aEnabled); }

signals:
    void newPort(unsigned short aPort); // 0: the port couldn't be taken
    void changeDncTrace(bool aEnabled);

protected:
    void run() override;

private:
    QMutex mMutex; // guards the handler while it is made, deleted, or called from other threads
    QWaitCondition mStartCondition;
    std::unique_ptr<CKrt88UdpHandler> mpHandler;

    const u16 mPort;
    ICLogfile* const mpLogfile;
    CDatagramLog mClientLog; // the same, but no flood of datagrams fills it
};
