// One command on its way to a server, with the timer of each phase. The handler decides when it goes on.
//
//   E_OrderSend -> E_WaitAcknOrResp --CMD-ACKN--> E_WaitResp --response--> E_Finished
//                     |  ^   |                                                 ^
//            CMD-NACK v  |   +-------------------------response----------------+
//                  E_NackReceived
//
// A broadcast begins in E_WaitResp and stays there until its time is over. Orders live in the UDP thread.
#pragma once

#include "CClientCallback.h"
#include "CUdpDatagram.h"
#include "NZor7Comm.h"

#include <QObject>

namespace NClientOrder {
struct SConfig {
    int defExecTimeoutMs = 1000; // for the response, when the request names no time
    int acknTimeoutMs = 100;     // for any answer, after each transmission
    int nackWaitTimeMs = 150;    // after a refusal, before the command is sent again
};
} // namespace NClientOrder

class Z7_EXPORT ICClientOrder : public QObject
{
    Q_OBJECT

public:
    enum E_OrderState : int {
        E_OrderSend = 0,
        E_WaitAcknOrResp = 1,
        E_WaitResp = 2,
        E_NackReceived = 3,
        E_Finished = 4,
    };

    // The caller owns the order, the order the command; `config` has to outlive it. newResp() goes to the callback.
    static ICClientOrder* createOrder(CUdpDatagram* apCmd, const CClientCallback& arCallBack,
                                      const NClientOrder::SConfig& config, bool aIsBroadcast,
                                      bool aIntegrityCheckRequired, int aExecTimeoutMs);

    virtual E_OrderState orderState() const = 0;
    virtual QString orderStateStr() const = 0;
    virtual CUdpDatagram* udpCmd() const = 0;
    virtual const CClientCallback& callBack() const = 0;
    virtual bool isBroadcast() const = 0;
    virtual bool isIntegrityCheckRequired() const = 0;
    virtual int cmdRepeatCnt() const = 0;
    virtual int nackCnt() const = 0;

    // Each returns the milliseconds until timeout().
    virtual int switchToWaitAcknOrResp() = 0;
    virtual int switchToWaitResp() = 0;
    virtual int switchToNackReceived() = 0;
    virtual void switchToFinished() = 0;

    virtual void emitResp(NZor7Comm::EZor7Error status, CUdpDatagram* response) = 0;

    // Both return the new count. A refusal shows that the server is there, so the repeats begin anew.
    virtual int incCmdRepeatCnt() = 0;
    virtual int incNackCnt() = 0;

signals:
    void timeout(ICClientOrder* apEmitter); // the receiver may delete the order
    // The receiver owns the response; there is one only with E_NONE.
    void newResp(NZor7Comm::EZor7Error aClientStatus, CUdpDatagram* apResp, void* apData);
};

Q_DECLARE_METATYPE(CUdpDatagram*)
