#include "CTracingCmdExecuter.h"

#include "ICLogfile.h"

CTracingCmdExecuter::CTracingCmdExecuter(ICLogfile* log, const QString& traceName, ECycle cycle,
                                         bool integrityCheckRequired)
    : mpLogfile(log), mIntegrityCheckRequired(integrityCheckRequired), mCycle(cycle), mTrace(traceName)
{
}

void CTracingCmdExecuter::takeCommand(CUdpDatagram* cmd)
{
    mTrace.command(cmd);
    cmd->mTicksToExecute = cmd->mStopwatch.elapsed();
}

void CTracingCmdExecuter::ignore(const CUdpDatagram& datagram, const QString& reason)
{
    logText(mpLogfile, reason);
    emit cmdIsIgnored(COrderId(datagram));
}

void CTracingCmdExecuter::ignoreResponse(const CUdpDatagram& response)
{
    ignore(response, tr("%1::executeCmd(%2) Response %3 received. It is ignored.")
                         .arg(className(), COrderId(response).toStr(), response.msgStr()));
}

void CTracingCmdExecuter::respond(const CUdpDatagram& cmd, CUdpDatagram* resp)
{
    resp->setHost(cmd.host());
    resp->setReturnPort(cmd.returnPort());
    resp->setOkCnt(cmd.okCnt());
    resp->setShortCycle(mCycle == eShortCycle);
    if (mIntegrityCheckRequired)
        resp->setCheckSum(resp->calcCheckSum());
    resp->mStopwatch = cmd.mStopwatch;
    resp->mTicksToExecute = cmd.mTicksToExecute;
    resp->mTicksToResponse = resp->mStopwatch.elapsed();
    mTrace.response(resp);
    emit responseAvailable(resp);
}

void CTracingCmdExecuter::setDncTrace(bool aEnabled)
{
    logText(mpLogfile, (aEnabled ? tr("%1::setDncTrace() DNC Trace is enabled !")
                                 : tr("%1::setDncTrace() DNC Trace is disabled !"))
                           .arg(className()));
    mTrace.setEnabled(aEnabled);
}

QString CTracingCmdExecuter::className() const
{
    return QString::fromLatin1(metaObject()->className());
}
