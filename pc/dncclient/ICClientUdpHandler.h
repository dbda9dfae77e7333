// The client's side of the UDP protocol: sends commands, repeats those that nobody acknowledges, waits after a refusal,
// and reports one outcome for each.
#pragma once

#include "ICClientOrder.h"

class ICLogfile;

namespace NClientUdpHandler {
struct SConfig {
    quint16 port = 0;      // the client's own; 0 is any free one
    int maxCmdRepeat = 2;  // transmissions after the first, when no answer comes
    int maxNackRepeat = 2; // refusals that an order puts up with
};
} // namespace NClientUdpHandler

class Z7_EXPORT ICClientUdpHandler : public QObject
{
    Q_OBJECT

public:
    struct SStatData {
        int total = 0; // commands
        int lastMinute = 0;
        int lastSecond = 0;
        int errors = 0; // orders that ended in a time-out
        int repeats = 0;
        int minCycleUs = 0x7FFFFFFF; // from command to response, since the last statData()
        int maxCycleUs = 0;
        int avrCycleUs = 0; // of the last 100
    };

    // In the thread whose event loop is to serve it. The caller deletes it; both records have to outlive it.
    static ICClientUdpHandler* createUdpHandler(const NClientUdpHandler::SConfig& handlerConfig,
                                                const NClientOrder::SConfig& orderConfig, ICLogfile* logfile);

    virtual quint16 myPort() const = 0;        // 0 when the port couldn't be had
    virtual void statData(SStatData& out) = 0; // from any thread

public slots:
    // Takes the command over. The callback gets ICClientOrder::newResp(): once, or for a broadcast with each response
    // and then with E_CLIENT_TIMEOUT.
    virtual void execNonBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                 CClientCallback arCallBack, bool aIsBroadcast, bool aIntegrityCheckRequired,
                                 int aExecTimeoutMs) = 0;
    virtual void dncTrace(QString aFileName) = 0; // an empty name ends the trace
};
