#include "CVx2CmdQueue.h"

#include "Fill.h"
#include "ICLogfile.h"
#include "Vx2Transfers.h"

using namespace NVX2;

namespace {

constexpr int cPollPeriodMs = 2;
constexpr unsigned int cTraceRecords = 0x80000000 | eTraceCommand;

u32 stateOf(const tsVX2Interface& record)
{
    return __atomic_load_n(&record.VX2_State, __ATOMIC_ACQUIRE);
}

} // namespace

CVx2CmdQueue::CVx2CmdQueue(tsVX2Interface* records, int slotCount, ICLogfile* log)
    : mpLogfile(log), mpRecords(records), mSlotCount(slotCount)
{
    logText(log, eTraceStart, tr("CVx2CmdQueue::CVx2CmdQueue(): There are %1 VX2 devices.").arg(slotCount));
    for (int slot = 0; slot < slotCount; ++slot) {
        logText(log, eTraceDebugItems,
                fill(tr("CVx2CmdQueue::CVx2CmdQueue(): &(mpVx2Iface[%1]) = 0x%2"), slot, hex(&records[slot], 8)));
    }
    mPollTimer.setInterval(cPollPeriodMs);
    connect(&mPollTimer, &QTimer::timeout, this, &CVx2CmdQueue::execute);
}

bool CVx2CmdQueue::hasDrive(int slot) const
{
    return stateOf(mpRecords[slot]) != eVX2_NotAvailable;
}

void CVx2CmdQueue::addNewCmd(const CVx2DncCmdHdr* cmd)
{
    logText(mpLogfile, eTraceCommand, tr("CVx2CmdQueue::addNewCmd() A new command is added to the queue."));
    mPending.append(cmd);
    if (!mPollTimer.isActive())
        mPollTimer.start();
    execute();
}

void CVx2CmdQueue::removePendingCommand(const COrderId& id)
{
    logText(mpLogfile, eTraceCommand, tr("CVx2CmdQueue::removePendingCommand(%1)").arg(id.toStr()));
    if (mpCurrent && COrderId(*mpCurrent) == id) {
        finishCommand();
        logText(mpLogfile, tr("CVx2CmdQueue::removePendingCommand() The actual executed command is canceled."));
        return;
    }
    for (int position = 0; position < mPending.size(); ++position) {
        if (COrderId(*mPending[position]) == id) {
            mPending.removeAt(position);
            logText(
                mpLogfile,
                tr("CVx2CmdQueue::removePendingCommand() The command at queue position %1 is removed.").arg(position));
            return;
        }
    }
    logText(mpLogfile, tr("CVx2CmdQueue::removePendingCommand() The command to remove is not in the queue."));
}

void CVx2CmdQueue::execute()
{
    while (mState == E_IDLE ? takeCommand() : mState == E_WAIT_READY ? postRequest() : takeResult()) { }
    if (mState == E_IDLE)
        mPollTimer.stop();
}

bool CVx2CmdQueue::takeCommand()
{
    if (mPending.isEmpty())
        return false;
    mpCurrent = mPending.takeFirst();
    mState = E_WAIT_READY;
    if (traces(mpLogfile, eTraceCommand)) {
        logText(
            mpLogfile,
            tr("CVx2CmdQueue::execute(E_IDLE) : New cmd %1. Switch to E_WAIT_READY").arg(COrderId(*mpCurrent).toStr()));
    }
    return true;
}

bool CVx2CmdQueue::postRequest()
{
    tsVX2Interface& record = mpRecords[mpCurrent->servoAddr()];
    const u32 state = stateOf(record);
    if (state != eVX2_Idle && state != eVX2_Done) {
        logText(mpLogfile, cTraceRecords,
                tr("CVx2CmdQueue::execute(E_WAIT_READY) : VX2_State = %1. Waiting for VX2 interface rady.").arg(state));
        return false;
    }
    if (!writeCmdToVx2(record)) {
        finishCommand(); // or the controller would run the record's previous request again
        return true;
    }
    __atomic_store_n(&record.VX2_State, eVX2_Ready, __ATOMIC_RELEASE);
    mState = E_WAIT_EXEC;
    logText(mpLogfile, eTraceCommand,
            tr("CVx2CmdQueue::execute(E_WAIT_READY) : Cmd is written. Switch to E_WAIT_EXEC. "));
    return true;
}

bool CVx2CmdQueue::writeCmdToVx2(tsVX2Interface& record)
{
    logText(mpLogfile, eTraceCommand, tr("CVx2CmdQueue::writeCmdToVx2() VX2 Interface = 0x%1").arg(hex(&record, 8)));
    if (!NVx2Transfers::fillRequest(*mpCurrent, record)) {
        logText(mpLogfile,
                tr("CVx2CmdQueue::writeCmdToVx2() Error : Unknown VX2 dnc cmd Type %1").arg(mpCurrent->cmdType()));
        return false;
    }
    if (traces(mpLogfile, cTraceRecords)) {
        logText(mpLogfile, fill(tr("VX2_Length = %1, VX2_RdWr = %2, VX2_ObjID = %3, VX2_ObjSubIndex = %4"),
                                record.VX2_Length, record.VX2_RdWr, record.VX2_ObjID, record.VX2_ObjSubIndex));
        if (record.VX2_RdWr == eVX2_Write)
            traceData(record);
    }
    return true;
}

bool CVx2CmdQueue::takeResult()
{
    const CVx2DncCmdHdr& cmd = *mpCurrent;
    const tsVX2Interface& record = mpRecords[cmd.servoAddr()];
    if (const u32 state = stateOf(record); state != eVX2_Done) {
        logText(mpLogfile, cTraceRecords,
                tr("CVx2CmdQueue::execute(E_WAIT_EXEC) : VX2_State = %1. Waiting for response.").arg(state));
        return false;
    }
    logText(mpLogfile, eTraceCommand, tr("CVx2CmdQueue::createRespFomVx2() VX2 Interface = 0x%1").arg(hex(&record, 8)));
    if (traces(mpLogfile, cTraceRecords)) {
        logText(mpLogfile, fill(tr("VX2_Error = %1, VX2_Length = %2"), record.VX2_Error, record.VX2_Length));
        if (record.VX2_RdWr == eVX2_Read)
            traceData(record);
    }
    finishCommand();
    emit sendResp(cmd, NVx2Transfers::response(cmd, record, mpLogfile).release());
    logText(mpLogfile, eTraceCommand, tr("CVx2CmdQueue::execute(E_WAIT_EXEC) : Response is sent. Switch to E_IDLE. "));
    return true;
}

void CVx2CmdQueue::traceData(const tsVX2Interface& record)
{
    mpLogfile->traceAsciiData(record.VX2_ObjData, NVx2Transfers::dataLength(record), QStringLiteral("VX2_ObjData "));
}

void CVx2CmdQueue::finishCommand()
{
    mpCurrent = nullptr;
    mState = E_IDLE;
}
