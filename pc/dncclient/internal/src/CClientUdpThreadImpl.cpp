#include "CClientUdpThreadImpl.h"

using namespace NZor7Comm;

namespace {
constexpr int cBlockingMarginMs = 100; // for the order's own time-out to arrive
} // namespace

EZor7Error CBlockingSync::execBlocking(const QHostAddress& aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                       CUdpDatagram** apResp, bool aIntegrityCheckRequired, int aExecTimeoutMs)
{
    if (apCmd) {
        mTrace(cTraceDebugRequests, "execBlocking() : Server %1:0x%2 : Sending %3 with %4 ms timeout.", aDestHost,
               SPortText { aDestPort }, apCmd, aExecTimeoutMs);
    }
    CClientCallback callback(this, "1blockingRespReceived(NZor7Comm::EZor7Error,CUdpDatagram*,void*)",
                             reinterpret_cast<void*>(mOutcome.beginCall()));
    callback.setPatience(QDeadlineTimer(qMax<qint64>(qint64(aExecTimeoutMs) + cBlockingMarginMs, 0), Qt::PreciseTimer));
    mThread.execNonBlocking(aDestHost, aDestPort, apCmd, callback, false, aIntegrityCheckRequired, aExecTimeoutMs);

    std::optional<SOutcome> outcome = mOutcome.await(aExecTimeoutMs, cBlockingMarginMs);
    mTrace(cTraceDebugRequests,
           outcome ? "execBlocking() : Wakeup with response." : "execBlocking() : Wakeup with timeout !");
    *apResp = outcome ? outcome->response.release() : nullptr;
    return outcome ? outcome->status : E_CLIENT_TIMEOUT;
}

void CBlockingSync::blockingRespReceived(EZor7Error aStatus, CUdpDatagram* apResp, void* apData)
{
    mTrace(cTraceDebugRequests, "blockingRespReceived() : Response is received !");
    mOutcome.put(reinterpret_cast<std::uintptr_t>(apData), { aStatus, std::unique_ptr<CUdpDatagram>(apResp) });
}

ICClientUdpThread* ICClientUdpThread::createThread(const NClientUdpHandler::SConfig& handlerConfig,
                                                   const NClientOrder::SConfig& orderConfig, ICLogfile* logfile)
{
    return new CClientUdpThreadImpl(handlerConfig, orderConfig, logfile);
}

CClientUdpThreadImpl::CClientUdpThreadImpl(const NClientUdpHandler::SConfig& handlerConfig,
                                           const NClientOrder::SConfig& orderConfig, ICLogfile* log)
    : CHandlerThread({ "CClientUdpThreadImpl", "CClientUdpThread", "Udp handler" }, log),
      mHandlerConfig(handlerConfig),
      mOrderConfig(orderConfig),
      mBlockingSync(*this, log)
{
    mBlockingSync.moveToThread(this);
    startHandler();
}

ICClientUdpHandler* CClientUdpThreadImpl::createHandler()
{
    setPriority(HighPriority);
    return ICClientUdpHandler::createUdpHandler(mHandlerConfig, mOrderConfig, mTrace.log());
}

void CClientUdpThreadImpl::execNonBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                           const CClientCallback& arCallBack, bool aIsBroadcast,
                                           bool aIntegrityCheckRequired, int aExecTimeoutMs)
{
    post([=, command = std::unique_ptr<CUdpDatagram>(apCmd)](ICClientUdpHandler& handler) mutable {
        handler.execNonBlocking(aDestHost, aDestPort, command.release(), arCallBack, aIsBroadcast,
                                aIntegrityCheckRequired, aExecTimeoutMs);
    });
}

EZor7Error CClientUdpThreadImpl::execBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                              CUdpDatagram** apResp, bool aIntegrityCheckRequired, int aExecTimeoutMs)
{
    const std::lock_guard lock(mBlockingMutex);
    return mBlockingSync.execBlocking(aDestHost, aDestPort, apCmd, apResp, aIntegrityCheckRequired, aExecTimeoutMs);
}

void CClientUdpThreadImpl::setDncTraceFile(QString aFileName)
{
    post([=](ICClientUdpHandler& handler) { handler.dncTrace(aFileName); });
}
