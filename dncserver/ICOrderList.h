// The commands in work, by client and order counter. Their number is fixed, so a flood of commands takes no memory.
#pragma once

#include "ICOrder.h"

class Z7_EXPORT ICOrderList : public QObject
{
    Q_OBJECT

public:
    static ICOrderList* createOrderList(int maxOrders, int acknTimeoutMs, ICLogfile* log); // the caller deletes it

    virtual bool isFull() const = 0;
    virtual bool isEmpty() const = 0;
    virtual int orderCnt() const = 0;
    virtual int maxOrderCnt() const = 0;

    virtual bool delOrder(const COrderId& id) = 0;  // false: there is none
    virtual ICOrder* order(const COrderId& id) = 0; // null: there is none

public slots:
    // Both take the datagram over in every case.
    virtual void newCommand(CUdpDatagram* apCmd, int aExecTimeOutMs) = 0;
    virtual void newResponse(CUdpDatagram* apResp) = 0;

signals:
    void executeCmd(CUdpDatagram* apCmd);
    void sendResponse(CUdpDatagram* apResp);
    void ResponseAcknTimeout(ICOrder* apEmitter);
    void ExecuteTimeout(COrderId aId);
    void removePendingCommand(COrderId aId); // comes before ExecuteTimeout
};
