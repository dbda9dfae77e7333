// The pool of orders and who of them is in work.
#pragma once

#include "ICOrderList.h"

#include <QMap>

#include <memory>
#include <vector>

class COrderListImpl : public ICOrderList
{
    Q_OBJECT

public:
    COrderListImpl(int maxOrders, int acknTimeoutMs, ICLogfile* log);

    bool isFull() const override { return mFree.empty(); }
    bool isEmpty() const override { return mInWork.isEmpty(); }
    int orderCnt() const override { return mInWork.size(); }
    int maxOrderCnt() const override { return mMaxOrderCnt; }

    bool delOrder(const COrderId& id) override;
    ICOrder* order(const COrderId& id) override { return mInWork.value(id); }

public slots:
    void newCommand(CUdpDatagram* apCmd, int aExecTimeOutMs) override;
    void newResponse(CUdpDatagram* apResp) override;

protected slots:
    void hanldeExecuteTimeout(COrderId aId);

private:
    std::vector<std::unique_ptr<ICOrder>> mOrders;

    // Every order is in one of the two.
    QMap<COrderId, ICOrder*> mInWork;
    std::vector<ICOrder*> mFree; // the one freed last is used next

    const int mMaxOrderCnt;
    const int mAcknTimeoutMs;
    ICLogfile* const mpLogfile;
};
