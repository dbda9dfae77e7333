// An order: its command, its counts and its timer.
#include "ICClientOrder.h"

#include <QBasicTimer>
#include <QMetaMethod>

#include <memory>

namespace {

class CClientOrderImpl : public ICClientOrder
{
public:
    CClientOrderImpl(CUdpDatagram* command, const CClientCallback& callBack, const NClientOrder::SConfig& config,
                     bool isBroadcast, bool integrityCheck, int execTimeoutMs)
        : mpCmd(command),
          mCallBack(callBack),
          mConfig(config),
          mIsBroadcast(isBroadcast),
          mIntegrityCheck(integrityCheck),
          mExecTimeoutMs(execTimeoutMs >= 1 ? execTimeoutMs : config.defExecTimeoutMs)
    {
        // Written without blanks: any other spelling has to be normalised for each order.
        if (QObject* const target = callBack.target())
            connect(this, "2newResp(NZor7Comm::EZor7Error,CUdpDatagram*,void*)", target, callBack.slot());
    }

    E_OrderState orderState() const override { return mState; }
    CUdpDatagram* udpCmd() const override { return mpCmd.get(); }
    const CClientCallback& callBack() const override { return mCallBack; }
    bool isBroadcast() const override { return mIsBroadcast; }
    bool isIntegrityCheckRequired() const override { return mIntegrityCheck; }
    int cmdRepeatCnt() const override { return mCmdRepeatCnt; }
    int nackCnt() const override { return mNackCnt; }

    QString orderStateStr() const override
    {
        static constexpr const char* cNames[] = { "E_OrderSend", "E_WaitAcknOrResp", "E_WaitResp", "E_NackReceived",
                                                  "E_Finished" };
        return cNames[mState];
    }

    int switchToWaitAcknOrResp() override { return waitIn(E_WaitAcknOrResp, mConfig.acknTimeoutMs); }
    int switchToWaitResp() override { return waitIn(E_WaitResp, mExecTimeoutMs); }
    int switchToNackReceived() override { return waitIn(E_NackReceived, mConfig.nackWaitTimeMs); }

    void switchToFinished() override
    {
        mTimer.stop();
        mState = E_Finished;
    }

    void emitResp(NZor7Comm::EZor7Error status, CUdpDatagram* response) override
    {
        static const QMetaMethod cSignal = QMetaMethod::fromSignal(&ICClientOrder::newResp);
        if (isSignalConnected(cSignal) && mCallBack.doesTargetExist())
            emit newResp(status, response, mCallBack.data());
        else
            delete response;
    }

    int incCmdRepeatCnt() override { return ++mCmdRepeatCnt; }

    int incNackCnt() override
    {
        mCmdRepeatCnt = 0;
        return ++mNackCnt;
    }

private:
    int waitIn(E_OrderState state, int timeMs)
    {
        mState = state;
        mTimer.start(qMax(timeMs, 0), Qt::PreciseTimer, this);
        return timeMs;
    }

    void timerEvent(QTimerEvent*) override
    {
        mTimer.stop();
        emit timeout(this); // may delete this
    }

    const std::unique_ptr<CUdpDatagram> mpCmd;
    const CClientCallback mCallBack;
    const NClientOrder::SConfig& mConfig;
    const bool mIsBroadcast;
    const bool mIntegrityCheck;
    const int mExecTimeoutMs;
    E_OrderState mState = E_OrderSend;
    int mCmdRepeatCnt = 0;
    int mNackCnt = 0;
    QBasicTimer mTimer;
};

} // namespace

ICClientOrder* ICClientOrder::createOrder(CUdpDatagram* apCmd, const CClientCallback& arCallBack,
                                          const NClientOrder::SConfig& config, bool aIsBroadcast,
                                          bool aIntegrityCheckRequired, int aExecTimeoutMs)
{
    return new CClientOrderImpl(apCmd, arCallBack, config, aIsBroadcast, aIntegrityCheckRequired, aExecTimeoutMs);
}
