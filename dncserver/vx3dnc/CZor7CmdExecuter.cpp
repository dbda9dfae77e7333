#include "CZor7CmdExecuter.h"

#include "Fill.h"
#include "ICLogfile.h"
#include "NTargetOdict.h"
#include "z7tShm.h"

#include <memory>

using namespace NZor7Comm;

CZor7CmdExecuter::CZor7CmdExecuter(ICLogfile* log, bool integrityCheckRequired)
    : CTracingCmdExecuter(log, QStringLiteral("vx3DncTrace"), eShortCycle, integrityCheckRequired)
{
}

void CZor7CmdExecuter::executeCmd(CUdpDatagram* apCmd)
{
    prepareForCommand();
    takeCommand(apCmd);

    switch (apCmd->msgType()) {
    case CUdpDatagram::E_MSG_ZOR7_SRV: {
        const auto& message = static_cast<const CZor7SrvMsg&>(*apCmd);
        if (message.cmdType() & mcResponseBit)
            ignoreResponse(message);
        else
            executeZ7SrvCmd(message);
        break;
    }
    case CUdpDatagram::E_MSG_ZOR7_DNC: {
        const auto& message = static_cast<const CZor7DncMsg&>(*apCmd);
        if (message.cmdType() & mcResponseBit)
            ignoreResponse(message);
        else
            executeZ7DncCmd(static_cast<const CZor7DncCmdHdr&>(message));
        break;
    }
    default:
        ignore(*apCmd, fill(tr("CVx3CmdExecuter::executeCmd(%1) Illegal Msg Type %2"), COrderId(*apCmd).toStr(),
                            int(apCmd->msgType())));
    }
}

void CZor7CmdExecuter::traceEntry(const char* operation) const
{
    if (traces(mpLogfile, eTraceCommand))
        logText(mpLogfile, className() + QLatin1String("::") + QLatin1String(operation) + QLatin1String("()"));
}

// ---- Server commands ----

void CZor7CmdExecuter::executeZ7SrvCmd(const CZor7SrvMsg& cmd)
{
    if (cmd.cmdType() == CZor7SrvCmdPing::mcCmdType) {
        executeZor7SrvCmdPing(static_cast<const CZor7SrvCmdPing&>(cmd));
        return;
    }
    if (executeOwnSrvCmd(cmd))
        return;

    logText(mpLogfile, fill(tr("%1::executeZ7SrvCmd(%2) Unknown Server Cmd Type %3"), className(),
                            COrderId(cmd).toStr(), cmd.cmdType()));
    auto resp = std::make_unique<CZor7SrvRespError>();
    resp->setStatus(E_SERVER_NOT_IMPL);
    respond(cmd, resp.release());
}

bool CZor7CmdExecuter::executeOwnSrvCmd(const CZor7SrvMsg&)
{
    return false;
}

void CZor7CmdExecuter::executeZor7SrvCmdPing(const CZor7SrvCmdPing& cmd)
{
    traceEntry("executeZor7SrvCmdPing");
    checkObjects("executeZor7SrvCmdPing", COrderId(cmd)); // the reason goes to the log, the server answers all the same

    auto resp = std::make_unique<CZor7SrvRespPing>();
    resp->setServerType(E_TYPE_OBJECT_SERVER);
    resp->setIdString(identification());
    if (cmd.deviceOffset() == 0) {
        CPingDevInfo info = deviceInfo();
        info.setIntegrityCheckRequired(mIntegrityCheckRequired);
        resp->addDevInfo(info);
    }
    respond(cmd, resp.release());
    emit newClientCnt(++mClientCnt);
}

// ---- Object commands ----

EZor7Error CZor7CmdExecuter::checkObjects(const char*, const COrderId&)
{
    return E_NONE;
}

EZor7Error CZor7CmdExecuter::checkDevice(const CZor7DncCmdHdr& cmd)
{
    if (const EZor7Error status = checkObjects("executeZ7DncCmd", COrderId(cmd)))
        return status;
    if (cmd.serialNo() == 0 || cmd.serialNo() == serialNumber())
        return E_NONE;
    logText(mpLogfile,
            fill(tr("%1::executeZ7DncCmd(%2) ERROR : Serial number %3 in command does not match my serial %4"),
                 className(), COrderId(cmd).toStr(), cmd.serialNo(), serialNumber()));
    return E_SERVER_SERIAL_ERROR;
}

void CZor7CmdExecuter::refuse(const CZor7DncCmdHdr& cmd, EZor7Error status)
{
    auto resp = std::make_unique<CZor7DncRespError>();
    resp->setStatus(status);
    respond(cmd, resp.release());
}

void CZor7CmdExecuter::executeZ7DncCmd(const CZor7DncCmdHdr& cmd)
{
    if (const EZor7Error status = checkDevice(cmd)) {
        refuse(cmd, status);
        return;
    }
    switch (cmd.cmdType()) {
    case CZor7DncCmdReadObjValByName::mcCmdType:
        executeZor7DncReadObjByName(static_cast<const CZor7DncCmdReadObjValByName&>(cmd));
        break;
    case CZor7DncCmdWriteObjValByName::mcCmdType:
        executeZor7DncWriteObjByName(static_cast<const CZor7DncCmdWriteObjValByName&>(cmd));
        break;
    case CZor7DncCmdReadObjValByIndex::mcCmdType:
        executeZor7DncReadObjByIndex(static_cast<const CZor7DncCmdReadObjValByIndex&>(cmd));
        break;
    case CZor7DncCmdWriteObjValByIndex::mcCmdType:
        executeZor7DncWriteObjByIndex(static_cast<const CZor7DncCmdWriteObjValByIndex&>(cmd));
        break;
    case CZor7DncCmdWriteReadObjValByIndex::mcCmdType:
        executeZor7DncWriteReadObjByIndex(static_cast<const CZor7DncCmdWriteReadObjValByIndex&>(cmd));
        break;
    default:
        logText(mpLogfile, fill(tr("%1::executeZ7DncCmd(%2) Unknown DNC Cmd Type %3"), className(),
                                COrderId(cmd).toStr(), cmd.cmdType()));
        refuse(cmd, E_SERVER_NOT_IMPL);
    }
}

void CZor7CmdExecuter::executeZor7DncReadObjByName(const CZor7DncCmdReadObjValByName& cmd)
{
    traceEntry("executeZor7DncReadObjByName");
    auto resp = std::make_unique<CZor7DncRespReadObjValByName>();
    u32 index = 0;
    EZor7Error status = indexByName(QString::fromLatin1(cmd.name()), index);
    if (status == E_NONE) {
        u32 next = 0;
        QByteArray data;
        status = readObjData(cmd.subId(), index, cmd.subIndex(), cmd.sizeWanted(), next, data);
        resp->setIndex(index);
        resp->setNextSubindex(next);
        resp->setData(data);
    }
    resp->setStatus(status);
    respond(cmd, resp.release());
}

void CZor7CmdExecuter::executeZor7DncReadObjByIndex(const CZor7DncCmdReadObjValByIndex& cmd)
{
    traceEntry("executeZor7DncReadObjByIndex");
    auto resp = std::make_unique<CZor7DncRespReadObjValByIndex>();
    u32 next = 0;
    QByteArray data;
    resp->setStatus(readObjData(cmd.subId(), cmd.index(), cmd.subIndex(), cmd.sizeWanted(), next, data));
    resp->setNextSubindex(next);
    resp->setData(data);
    respond(cmd, resp.release());
}

void CZor7CmdExecuter::executeZor7DncWriteObjByName(const CZor7DncCmdWriteObjValByName& cmd)
{
    traceEntry("executeZor7DncWriteObjByName");
    auto resp = std::make_unique<CZor7DncRespWriteObjValByName>();
    u32 index = 0;
    u32 next = 0;
    EZor7Error status = indexByName(QString::fromLatin1(cmd.name()), index);
    if (status == E_NONE) {
        status = writeObjData(cmd.subId(), index, cmd.subIndex(), cmd.data(), next);
        resp->setIndex(index);
    }
    resp->setNextSubindex(next);
    resp->setStatus(status);
    respond(cmd, resp.release());
}

void CZor7CmdExecuter::executeZor7DncWriteObjByIndex(const CZor7DncCmdWriteObjValByIndex& cmd)
{
    traceEntry("executeZor7DncWriteObjByIndex");
    auto resp = std::make_unique<CZor7DncRespWriteObjValByIndex>();
    u32 next = 0;
    resp->setStatus(writeObjData(cmd.subId(), cmd.index(), cmd.subIndex(), cmd.data(), next));
    resp->setNextSubindex(next);
    respond(cmd, resp.release());
}

// The cyclic exchange of the machine interface: what is written is in place before the other object is read.
void CZor7CmdExecuter::executeZor7DncWriteReadObjByIndex(const CZor7DncCmdWriteReadObjValByIndex& cmd)
{
    traceEntry("executeZor7DncWriteObjByIndex");
    auto resp = std::make_unique<CZor7DncRespWriteReadObjValByIndex>();
    u32 nextWrite = 0;
    const EZor7Error writeStatus = writeObjData(cmd.subId(), cmd.wIndex(), cmd.wSubIndex(), cmd.wData(), nextWrite);
    u32 nextRead = 0;
    QByteArray data;
    const EZor7Error readStatus =
        readObjData(cmd.subId(), cmd.rIndex(), cmd.rSubIndex(), cmd.rSizeWanted(), nextRead, data);
    resp->setNextWSubindex(nextWrite);
    resp->setNextRSubindex(nextRead);
    resp->setWStatus(writeStatus);
    resp->setRStatus(readStatus);
    resp->setRData(data);
    resp->setStatus(writeStatus != E_NONE ? writeStatus : readStatus);
    respond(cmd, resp.release());
}

int CZor7CmdExecuter::readLimit(u16 sizeWanted)
{
    const int limit = CUdpDatagram::maxSendUdpBufferLen();
    return sizeWanted != 0 && sizeWanted < limit ? sizeWanted : limit;
}

// Codes of the object dictionary and of the shared memory below it; above 0 they are a number of bytes.
EZor7Error CZor7CmdExecuter::ShmErrorToEZor7Error(int code)
{
    if (code > 0)
        return E_NONE;
    switch (code) {
    case 0:
        return E_SERVER_CMD_SIZE;
    case SHM_ERR_INVALID_SUBINDEX:
        return E_SERVER_OBJ_SUBID;
    case SHM_ERR_INVALID_DIMENSION:
        return E_SERVER_OBJ_DIMENSION;
    case NTargetOdict::SHM_ODICT_ERR_NOTFOUND:
    case NTargetOdict::SHM_ODICT_NOT_FOUND:
        return E_SERVER_OBJ_NOT_FOUND;
    case NTargetOdict::SHM_ODICT_ACCESS_DENIED:
        return E_SERVER_ACCESS_DENIED;
    default:
        return E_SERVER_SHM_BLOCK_ERR;
    }
}
