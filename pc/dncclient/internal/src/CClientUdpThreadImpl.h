// The UDP thread, and the wait of its blocking callers.
#pragma once

#include "CAwaitedOutcome.h"
#include "CHandlerThread.h"
#include "ICClientUdpThread.h"

// Lives in the UDP thread, where it is the callback of all blocking calls.
class CBlockingSync : public QObject
{
    Q_OBJECT

public:
    CBlockingSync(ICClientUdpThread& thread, ICLogfile* log)
        : mThread(thread), mTrace(log, "CBlockingSync", "CBlockingSync::")
    {
    }

    NZor7Comm::EZor7Error execBlocking(const QHostAddress& aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                       CUdpDatagram** apResp, bool aIntegrityCheckRequired, int aExecTimeoutMs);

protected slots:
    void blockingRespReceived(NZor7Comm::EZor7Error aStatus, CUdpDatagram* apResp, void* apData);

private:
    struct SOutcome {
        NZor7Comm::EZor7Error status;
        std::unique_ptr<CUdpDatagram> response;
    };

    ICClientUdpThread& mThread;
    const CTrace mTrace;
    CAwaitedOutcome<SOutcome> mOutcome;
};

class CClientUdpThreadImpl : public CHandlerThread<ICClientUdpThread, ICClientUdpHandler>
{
public:
    CClientUdpThreadImpl(const NClientUdpHandler::SConfig& handlerConfig, const NClientOrder::SConfig& orderConfig,
                         ICLogfile* log);
    ~CClientUdpThreadImpl() override { stopHandler(); }

    void execNonBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                         const CClientCallback& arCallBack, bool aIsBroadcast, bool aIntegrityCheckRequired,
                         int aExecTimeoutMs) override;
    NZor7Comm::EZor7Error execBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                       CUdpDatagram** apResp, bool aIntegrityCheckRequired,
                                       int aExecTimeoutMs) override;
    void setDncTraceFile(QString aFileName) override;

private:
    ICClientUdpHandler* createHandler() override;

    const NClientUdpHandler::SConfig& mHandlerConfig;
    const NClientOrder::SConfig& mOrderConfig;
    CBlockingSync mBlockingSync;
};
