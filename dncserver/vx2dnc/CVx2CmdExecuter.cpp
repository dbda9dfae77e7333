#include "CVx2CmdExecuter.h"

#include "CStr.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "Vx2Transfers.h"

namespace {
constexpr u32 cMachineNameIndex = 0x300;
constexpr int cMachineNameSize = 64;
constexpr u32 cInterfacesIndex = 0x3500; // the state, which each record begins with
constexpr int cObjectsMissing = 30;      // result of a start without them
} // namespace

CVx2CmdExecuter::CVx2CmdExecuter(ICLogfile* log, const NDncServer::SUdpConfig& config)
    : CTracingCmdExecuter(log, QStringLiteral("vx2DncTrace"), eLongCycle, config.integrityCheckRequired),
      mPort(config.port),
      mObjects("CVx2CmdExecuter", log)
{
    initObjectAddresses();
    mInitResult = mpQueue ? 0 : cObjectsMissing;
    mInitError = mpQueue ? tr("Odict access success.") : mObjects.lastError();
}

void CVx2CmdExecuter::initObjectAddresses()
{
    if (!mObjects.findReadyWord())
        return;
    mpMachineName = static_cast<const u16*>(mObjects.getObjAddr(cMachineNameIndex, cMachineNameSize));
    if (!mpMachineName || !mObjects.getObjAddr(cInterfacesIndex, sizeof(u32)))
        return;
    const SFoundObject states = mObjects.findObject(cInterfacesIndex, sizeof(u32), "WB2 ZF4");
    if (!states.address)
        return;
    mpQueue = std::make_unique<CVx2CmdQueue>(reinterpret_cast<NVX2::tsVX2Interface*>(states.address),
                                             static_cast<int>(states.dimCount), mpLogfile);
    connect(mpQueue.get(), &CVx2CmdQueue::sendResp, this, &CVx2CmdExecuter::sendResp, Qt::DirectConnection);
}

void CVx2CmdExecuter::executeCmd(CUdpDatagram* apCmd)
{
    if (!mpQueue)
        initObjectAddresses(); // the dictionary may be loaded after the start of this server
    takeCommand(apCmd);

    switch (apCmd->msgType()) {
    case CUdpDatagram::E_MSG_VX2_DNC:
        return executeVx2DncCmd(static_cast<const CVx2DncCmdHdr&>(*apCmd));
    case CUdpDatagram::E_MSG_VX2_SRV:
        return executeVx2SrvCmd(static_cast<const CVx2SrvMsg&>(*apCmd));
    default:
        logText(mpLogfile, fill(tr("CVx2CmdExecuter::executeCmd(%1) Illegal Msg Type %2"), COrderId(*apCmd).toStr(),
                                int(apCmd->msgType())));
    }
}

void CVx2CmdExecuter::removePendingCommand(COrderId aId)
{
    if (mpQueue)
        mpQueue->removePendingCommand(aId);
}

// ---- Server commands ----

void CVx2CmdExecuter::executeVx2SrvCmd(const CVx2SrvMsg& message)
{
    // The only other message is the error report. The answer to a Ping is a Ping: one that went to the port of a
    // gateway would be answered again.
    if (message.cmdType() != CVx2SrvPing::mcCmdType || message.returnPort() == mPort)
        return ignoreResponse(message);

    emit cmdIsPending(COrderId(message));
    auto resp = std::make_unique<CVx2SrvPing>();
    resp->setDesignation(designation());
    respond(message, resp.release());
}

QString CVx2CmdExecuter::designation() const
{
    if (!mpQueue)
        return tr("VX2 Zefbus IV Gateway. Odict is not valid !");
    if (!mObjects.areValuesReady())
        return tr("VX2 Zefbus IV Gateway. Object values are not initialized !");
    return tr("VX2 Zefbus IV Gateway on %1").arg(CStr::fromUtf16(mpMachineName, cMachineNameSize));
}

// ---- Commands for a drive ----

void CVx2CmdExecuter::executeVx2DncCmd(const CVx2DncCmdHdr& cmd)
{
    if (cmd.cmdType() & mcResponseBit)
        return ignoreResponse(cmd);

    emit cmdIsPending(COrderId(cmd));
    if (canReach(cmd.servoAddr()))
        mpQueue->addNewCmd(&cmd);
    else
        refuse(cmd);
}

bool CVx2CmdExecuter::canReach(int slot) const
{
    const QString error = QStringLiteral("CVx2CmdQueue::executeVx2DncCmd() Error : ");
    if (!mpQueue) {
        logText(mpLogfile, error + tr("Odict is not valid."));
    } else if (!mObjects.areValuesReady()) {
        logText(mpLogfile, error + tr("Object values are not initialized yet."));
    } else if (slot >= mpQueue->slotCount()) {
        logText(mpLogfile, eTraceItems,
                error + fill(tr("Servo address %1 exceeds no of ZEFBUS4 slots (%2)."), slot, mpQueue->slotCount()));
    } else if (!mpQueue->hasDrive(slot)) {
        logText(mpLogfile, eTraceItems, error + tr("ZEFBUS4 slot for servo address %1 is not available.").arg(slot));
    } else {
        return true;
    }
    return false;
}

void CVx2CmdExecuter::refuse(const CVx2DncCmdHdr& cmd)
{
    if (std::unique_ptr<CVx2DncRespHdr> resp = NVx2Transfers::refusal(cmd)) {
        sendResp(cmd, resp.release());
    } else {
        logText(mpLogfile,
                tr("CVx2CmdQueue::executeVx2DncCmd() Error : Unknown VX2 dnc cmd Type %1").arg(cmd.cmdType()));
    }
}

void CVx2CmdExecuter::sendResp(const CVx2DncCmdHdr& cmd, CVx2DncRespHdr* resp)
{
    resp->setToggle(cmd.toggle());
    resp->setModuleAddr(cmd.moduleAddr());
    respond(cmd, resp);
}
