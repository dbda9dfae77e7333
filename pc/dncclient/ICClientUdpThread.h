// The thread in which a client's socket, timers and orders live, and the ways into it from any other thread.
#pragma once

#include "ICClientUdpHandler.h"

#include <QThread>

class Z7_EXPORT ICClientUdpThread : public QThread
{
    Q_OBJECT

public:
    // Running when it is returned. The caller deletes it, which ends all orders without an outcome; both records have
    // to outlive it.
    static ICClientUdpThread* createThread(const NClientUdpHandler::SConfig& handlerConfig,
                                           const NClientOrder::SConfig& orderConfig, ICLogfile* logfile);

    // See ICClientUdpHandler. Both take the command over.
    virtual void execNonBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                 const CClientCallback& arCallBack, bool aIsBroadcast, bool aIntegrityCheckRequired,
                                 int aExecTimeoutMs) = 0;
    // One call at a time, each for its time-out plus 100 ms at most. The caller owns the response, if there is one.
    virtual NZor7Comm::EZor7Error execBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                               CUdpDatagram** apResp, bool aIntegrityCheckRequired,
                                               int aExecTimeoutMs) = 0;

    virtual void setDncTraceFile(QString aFileName) = 0;
};
