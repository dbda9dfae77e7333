// The socket of krt88Dnc: it receives commands, has them executed, answers and counts them. Lives in the UDP thread.
#pragma once

#include "CCommandCounter.h"
#include "CKrt88CmdExecuter.h"
#include "CKrt88Trace.h"

#include <QNetworkDatagram>
#include <QUdpSocket>

#include <optional>

class CKrt88UdpHandler : public QObject
{
    Q_OBJECT

public:
    CKrt88UdpHandler(u16 port, ICLogfile* log);

    // These can be called from any thread.
    u16 myPort() const { return mMyPort; } // 0: the port couldn't be taken
    int initResult() const;
    QString initError() const;
    SCommandCounts statData() const { return mCounter.counts(); }

public slots:
    void setDncTrace(bool aEnabled);

private slots:
    void DatagramReceived();
    void SocketError(QAbstractSocket::SocketError socketError);

private:
    void handleDatagram(const QNetworkDatagram& received);
    // Null: it gets no answer.
    std::optional<NKrt88Dnc::SHandleResp> handleDebugFktCmd(const NKrt88Dnc::SHandleCmd& cmd);
    void sendUdpDatagram(const QHostAddress& host, u16 port, const NKrt88Dnc::SHandleResp& resp,
                         const QHostAddress& askedHost);

    ICLogfile* const mpLogfile;
    CKrt88CmdExecuter mExecuter;
    QUdpSocket mSocket;
    u16 mMyPort = 0;
    QString mPortError;
    CCommandCounter mCounter;
    std::optional<CKrt88Trace> mTrace;
};
