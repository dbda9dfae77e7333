#include "COrderImpl.h"

#include "ICLogfile.h"

ICOrder* ICOrder::createOrder(ICLogfile* log)
{
    return new COrderImpl(log);
}

QString ICOrder::CmdExecStateString(E_CmdExecState state)
{
    switch (state) {
    case E_OrderIdle:
        return QStringLiteral("E_OrderIdle");
    case E_CmdWait:
        return QStringLiteral("E_CmdWait");
    case E_CmdExecute:
        return QStringLiteral("E_CmdExecute");
    case E_CmdDone:
        return QStringLiteral("E_CmdDone");
    case E_RespWaitAckn:
        return QStringLiteral("E_RespWaitAckn");
    }
    return QStringLiteral("Unknown State %1").arg(int(state));
}

COrderImpl::COrderImpl(ICLogfile* log) : mpLogfile(log)
{
    mTimer.setSingleShot(true);
    connect(&mTimer, &QTimer::timeout, this, &COrderImpl::TimerTimeout);
}

void COrderImpl::deleteAndSwitchToIdle()
{
    mTimer.stop();
    mRespCnt = 0;
    mpCmd.reset();
    mpResp.reset();
    mExecState = E_OrderIdle;
}

QHostAddress COrderImpl::hostAddr() const
{
    return mpCmd ? mpCmd->host() : QHostAddress();
}

QHostAddress COrderImpl::askedHost() const
{
    return mpCmd ? mpCmd->askedHost() : QHostAddress();
}

u16 COrderImpl::returnPort() const
{
    return mpCmd ? mpCmd->returnPort() : u16(0);
}

int COrderImpl::msgType() const
{
    return mpCmd ? int(mpCmd->msgType()) : -1;
}

u32 COrderImpl::okCnt() const
{
    return mpCmd ? mpCmd->okCnt() : 0;
}

void COrderImpl::setCmdAndSwitchToWait(CUdpDatagram* cmd, int execTimeoutMs)
{
    if (mExecState != E_OrderIdle) {
        logInternalError("COrderImpl::setCmdAndSwitchToWait() Internal Error : Call in ExecState ");
        return;
    }
    mRespCnt = 0;
    mpCmd.reset(cmd);
    mpResp.reset();
    mTimer.start(execTimeoutMs);
    mExecState = E_CmdWait;
}

CUdpDatagram* COrderImpl::getCmdAndSwitchToExecute()
{
    if (!mpCmd) {
        logInternalError("COrderImpl::getCmdAndSwitchToExecute() Internal Error : Command is empty. ExecState = ");
        return nullptr;
    }
    mExecState = E_CmdExecute;
    return mpCmd.get();
}

void COrderImpl::setRespAndSwitchToDone(CUdpDatagram* resp)
{
    if (mExecState != E_CmdExecute) {
        logInternalError("COrderImpl::setRespAndSwitchToDone() Internal Error : Call in ExecState ");
        return;
    }
    mpResp.reset(resp);
    mTimer.stop();
    mExecState = E_CmdDone;
}

CUdpDatagram* COrderImpl::getUdpRespAndSwitchToWaitAckn(int acknTimeoutMs)
{
    if (mExecState != E_CmdDone && mExecState != E_RespWaitAckn) {
        logInternalError("COrderImpl::getUdpRespAndSwitchToWaitAckn() Internal Error : Call in ExecState ");
        return mpResp.get();
    }
    mExecState = E_RespWaitAckn;
    mRespCnt++;
    if (!mpResp->shortCycle())
        mTimer.start(acknTimeoutMs);
    return mpResp.get();
}

void COrderImpl::TimerTimeout()
{
    switch (mExecState) {
    case E_CmdWait:
    case E_CmdExecute:
        emit ExecuteTimeout(COrderId(*mpCmd));
        break;
    case E_RespWaitAckn:
        emit ResponseAcknTimeout(this);
        break;
    default:
        logInternalError("COrderImpl::TimerTimeout() Internal Error : Timeout in ExecState ");
    }
}

void COrderImpl::logInternalError(const char* text) const
{
    logText(mpLogfile, QLatin1String(text) + CmdExecStateString(mExecState));
}
