// The server's side of the protocol, on one socket.
#pragma once

#include "CBenchmarkTimer.h"
#include "CCommandCounter.h"
#include "CUdpAcknMsg.h"
#include "ICUdpHandler.h"

#include <QMutex>
#include <QNetworkDatagram>
#include <QUdpSocket>

#include <array>

class CUdpHandlerImpl : public ICUdpHandler
{
    Q_OBJECT

public:
    CUdpHandlerImpl(const NDncServer::SUdpConfig& config, ICOrderList* orders, ICLogfile* log);

    void statData(SStatData& data) override;
    u16 myPort() override { return mMyPort; }
    QString portError() const override { return mPortError; }

public slots:
    void ResponseAcknTimeout(ICOrder* apEmitter) override;
    void ExecuteTimeout(COrderId aId) override;
    void sendResponse(CUdpDatagram* apResp) override;
    void sendCmdAckn(COrderId aId) override;

protected slots:
    virtual void DatagramReceived();
    void SocketError(QAbstractSocket::SocketError socketError);
    void minuteTimer();

private:
    void bind();
    void handleDatagram(const QNetworkDatagram& received);
    void handleCommand(CUdpDatagram* cmd, int execTimeoutMs);
    void handleRespAckn(const COrderId& id);
    void sendAcknowledgement(CUdpAcknMsg& message, const COrderId& id, const QHostAddress& askedHost);
    void sendCmdNack(const CUdpDatagram& cmd);
    void sendUdpDatagram(CUdpDatagram* datagram, const QHostAddress& askedHost);
    QHostAddress askedHostOf(const COrderId& id) const;
    void countCycleTime(int cycleTimeUs);
    void logClient(const COrderId& id, const QString& text) const; // "%1" in the text is the client

    const NDncServer::SUdpConfig& mConfig;
    ICOrderList* const mpOrderList;
    ICLogfile* const mpLogfile;

    QUdpSocket mSocket;
    u16 mMyPort = 0;
    QString mPortError;
    CBenchmarkTimer mReceiveStopwatch;
    const double mTicksPerUs;
    CUdpAcknMsg mCmdAckn { CUdpDatagram::E_MSG_CMD_ACKN };
    CUdpAcknMsg mCmdNack { CUdpDatagram::E_MSG_CMD_NACK };

    CCommandCounter mCounter;

    QMutex mStatMutex; // guards the three below: statistics are read by other threads
    SStatData mStatData;
    std::array<int, 100> mCycleTimesUs {}; // 0: none
    size_t mNextCycleTime = 0;
};
