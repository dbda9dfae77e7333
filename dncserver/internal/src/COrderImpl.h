// The only kind of order.
#pragma once

#include "ICOrder.h"

#include <QTimer>

#include <memory>

class COrderImpl : public ICOrder
{
    Q_OBJECT

public:
    explicit COrderImpl(ICLogfile* log);

    void deleteAndSwitchToIdle() override;

    QHostAddress hostAddr() const override;
    QHostAddress askedHost() const override;
    u16 returnPort() const override;
    int msgType() const override;
    u32 okCnt() const override;
    E_CmdExecState execState() const override { return mExecState; }

    void setCmdAndSwitchToWait(CUdpDatagram* cmd, int execTimeoutMs) override;
    CUdpDatagram* getCmdAndSwitchToExecute() override;
    void setRespAndSwitchToDone(CUdpDatagram* resp) override;
    CUdpDatagram* getUdpRespAndSwitchToWaitAckn(int acknTimeoutMs) override;

    int respCnt() const override { return mRespCnt; }

protected slots:
    void TimerTimeout();

private:
    void logInternalError(const char* text) const; // the text ends with the state

    E_CmdExecState mExecState = E_OrderIdle;
    int mRespCnt = 0;
    std::unique_ptr<CUdpDatagram> mpCmd;
    std::unique_ptr<CUdpDatagram> mpResp;
    QTimer mTimer;
    ICLogfile* const mpLogfile;
};
