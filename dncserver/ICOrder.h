// One command in work: it holds the command until its response has reached the client, with the timer of each phase.
//
//   E_OrderIdle -> E_CmdWait -> E_CmdExecute -> E_CmdDone -> E_RespWaitAckn -> E_OrderIdle
//                  |  execute time-out runs  |              | acknowledge time-out runs,
//                                                           | again after each repeat of the response
//
// A response in short cycle never enters the order: the client doesn't acknowledge it. Orders live in the UDP thread.
#pragma once

#include "COrderId.h"

#include <QObject>

class ICLogfile;

class Z7_EXPORT ICOrder : public QObject
{
    Q_OBJECT

public:
    enum E_CmdExecState : int {
        E_OrderIdle = 0,
        E_CmdWait = 1,
        E_CmdExecute = 2, // the executer works on it
        E_CmdDone = 3,
        E_RespWaitAckn = 4, // sent, and not yet acknowledged
    };

    static ICOrder* createOrder(ICLogfile* log); // the caller deletes it
    static QString CmdExecStateString(E_CmdExecState state);

    // Deletes command and response.
    virtual void deleteAndSwitchToIdle() = 0;

    // Of the command; null, 0, -1 and 0 without one.
    virtual QHostAddress hostAddr() const = 0;
    virtual u16 returnPort() const = 0;
    virtual int msgType() const = 0;
    virtual u32 okCnt() const = 0;

    virtual E_CmdExecState execState() const = 0;

    // The order takes command and response over only in E_OrderIdle and E_CmdExecute; elsewhere the call is logged and
    // the datagram stays the caller's. What it returns stays its own.
    virtual void setCmdAndSwitchToWait(CUdpDatagram* cmd, int execTimeoutMs) = 0;
    virtual CUdpDatagram* getCmdAndSwitchToExecute() = 0;
    virtual void setRespAndSwitchToDone(CUdpDatagram* resp) = 0;
    virtual CUdpDatagram* getUdpRespAndSwitchToWaitAckn(int acknTimeoutMs) = 0;

    virtual int respCnt() const = 0;            // how often the response was taken for sending
    virtual QHostAddress askedHost() const = 0; // of the command; null without one

signals:
    // The order stays as it is: whoever receives these decides.
    void ResponseAcknTimeout(ICOrder* apEmitter);
    void ExecuteTimeout(COrderId aId);
};
