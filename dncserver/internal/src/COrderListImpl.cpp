#include "COrderListImpl.h"

#include "Fill.h"
#include "ICLogfile.h"
#include "NDncServer.h"

ICOrderList* ICOrderList::createOrderList(int maxOrders, int acknTimeoutMs, ICLogfile* log)
{
    return new COrderListImpl(maxOrders, acknTimeoutMs, log);
}

COrderListImpl::COrderListImpl(int maxOrders, int acknTimeoutMs, ICLogfile* log)
    : mMaxOrderCnt(maxOrders), mAcknTimeoutMs(acknTimeoutMs), mpLogfile(log)
{
    qRegisterMetaType<COrderId>("COrderId");
    for (int i = 0; i < maxOrders; i++) {
        ICOrder* const order = ICOrder::createOrder(log);
        mOrders.emplace_back(order);
        mFree.push_back(order);
        connect(order, &ICOrder::ResponseAcknTimeout, this, &ICOrderList::ResponseAcknTimeout);
        connect(order, &ICOrder::ExecuteTimeout, this, &COrderListImpl::hanldeExecuteTimeout);
    }
}

void COrderListImpl::newCommand(CUdpDatagram* apCmd, int aExecTimeOutMs)
{
    if (!apCmd) {
        logText(mpLogfile, tr("COrderListImpl::newCommand() internal Error : A NULL command should be inserted !"));
        return;
    }
    std::unique_ptr<CUdpDatagram> cmd(apCmd);
    const COrderId id(*cmd);
    if (mFree.empty()) {
        logText(mpLogfile, tr("COrderListImpl::newCommand(%1) internal Error : A command should be inserted, but the "
                              "Buffer is full !")
                               .arg(id.toStr()));
        return;
    }
    if (mInWork.contains(id)) {
        logText(mpLogfile, tr("COrderListImpl::newCommand(%1) internal Error : A command should be inserted, but it is "
                              "in the Buffer already !")
                               .arg(id.toStr()));
        return;
    }

    ICOrder* const order = mFree.back();
    mFree.pop_back();
    order->setCmdAndSwitchToWait(cmd.release(), aExecTimeOutMs);
    mInWork.insert(id, order);
    if (traces(mpLogfile, eTraceDebug)) {
        logText(mpLogfile, fill(tr("COrderListImpl::newCommand(%1) : Command is inserted with %2 ms execute timeout."),
                                id.toStr(), aExecTimeOutMs));
    }
    emit executeCmd(order->getCmdAndSwitchToExecute());
}

void COrderListImpl::newResponse(CUdpDatagram* apResp)
{
    if (!apResp) {
        logText(mpLogfile, tr("COrderListImpl::newResponse() internal Error : A NULL response should be inserted !"));
        return;
    }
    std::unique_ptr<CUdpDatagram> resp(apResp);
    const COrderId id(*resp);
    ICOrder* const order = mInWork.value(id);
    if (!order) {
        logText(mpLogfile, tr("COrderListImpl::newResponse(%1) internal Error : Response should be inserted, but the "
                              "order is not found in the buffer ! Response is deleted !")
                               .arg(id.toStr()));
        return;
    }
    if (order->execState() != ICOrder::E_CmdExecute) {
        logText(mpLogfile, tr("COrderListImpl::newResponse(%1) internal Error : Response should be inserted, but the "
                              "order is in state %2 ! Response is deleted !")
                               .arg(id.toStr(), ICOrder::CmdExecStateString(order->execState())));
        return;
    }

    if (resp->shortCycle()) {
        emit sendResponse(resp.get());
        delOrder(id);
        if (traces(mpLogfile, eTraceDebug)) {
            logText(mpLogfile,
                    tr("COrderListImpl::newResponse(%1) : Short cycle -> Response is sent and oder is deleted.")
                        .arg(id.toStr()));
        }
        return;
    }
    order->setRespAndSwitchToDone(resp.release());
    if (traces(mpLogfile, eTraceDebug))
        logText(mpLogfile, tr("COrderListImpl::newResponse(%1) : Long Cycle -> Response is inserted.").arg(id.toStr()));
    emit sendResponse(order->getUdpRespAndSwitchToWaitAckn(mAcknTimeoutMs));
}

bool COrderListImpl::delOrder(const COrderId& id)
{
    ICOrder* const order = mInWork.take(id);
    if (!order) {
        if (traces(mpLogfile, eTraceDebug))
            logText(mpLogfile, tr("COrderListImpl::delOrder(%1) : Order does not exist!").arg(id.toStr()));
        return false;
    }
    order->deleteAndSwitchToIdle();
    mFree.push_back(order);
    if (traces(mpLogfile, eTraceDebug))
        logText(mpLogfile, tr("COrderListImpl::delOrder(%1) : Existing Order is removed.").arg(id.toStr()));
    return true;
}

void COrderListImpl::hanldeExecuteTimeout(COrderId aId)
{
    emit removePendingCommand(aId);
    emit ExecuteTimeout(aId);
}
