// The server's socket: it receives commands, acknowledges or refuses them, sends and repeats responses, and counts.
//
//   command                                        answer
//   new                                            none by the handler: the executer's response, or, when it takes
//                                                  longer, CMD-ACKN on the executer's request
//   known already: a repeat of the client          CMD-ACKN; it isn't executed again
//   new, but the order list is full                CMD-NACK; the client tries again later
#pragma once

#include "ICOrder.h"

class ICOrderList;

namespace NDncServer {
struct SUdpConfig;
}

class Z7_EXPORT ICUdpHandler : public QObject
{
    Q_OBJECT

public:
    struct SStatData {
        int total = 0; // commands since the start, repeats and refused ones included
        int lastMinute = 0;
        int lastSecond = 0;
        int nacks = 0;
        int minCycleUs = 0x7FFFFFFF; // from command to response, since the last reading; this value: none yet
        int maxCycleUs = 0;
        int avrCycleUs = 0; // of the last 100 responses
    };

    // The caller deletes it. Configuration, list and log must outlive it.
    static ICUdpHandler* createUdpHandler(const NDncServer::SUdpConfig& config, ICOrderList* orders, ICLogfile* log);

    // Can be called from any thread. Each reading starts a new window for minimum and maximum.
    virtual void statData(SStatData& data) = 0;
    virtual u16 myPort() = 0; // 0: the port couldn't be taken, see portError()

public slots:
    virtual void ResponseAcknTimeout(ICOrder* apEmitter) = 0;
    virtual void ExecuteTimeout(COrderId aId) = 0;
    virtual void sendResponse(CUdpDatagram* apResp) = 0; // stays the caller's
    virtual void sendCmdAckn(COrderId aId) = 0;

public:
    virtual QString portError() const = 0; // why the server hears nothing; empty when it does

signals:
    void newCmdReceived(CUdpDatagram* apCmd, int aExecTimeOutMs);
};
