// The server's side of the protocol, on one socket.
#pragma once

#include "CBenchmarkTimer.h"
#include "CCommandCounter.h"
#include "CUdpAcknMsg.h"
#include "ICUdpHandler.h"

#include <QMutex>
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
    void handleDatagram(const QByteArray& buffer, const QHostAddress& sender, u16 senderPort);
    void handleCommand(CUdpDatagram* cmd, int execTimeoutMs);
    void handleRespAckn(const COrderId& id);
    void sendAcknowledgement(CUdpAcknMsg& message, const COrderId& id);
    void sendCmdNack(const COrderId& id);
    void sendUdpDatagram(CUdpDatagram* datagram);
    void countCycleTime(int cycleTimeUs);
    void logClient(const COrderId& id, const QString& text) const; // "%1" in the text is the client

    const NDncServer::SUdpConfig& mConfig;
    ICOrderList* const mpOrderList;
    ICLogfile* const mpLogfile;

    QUdpSocket mSocket;
    u16 mMyPort = 0;
    QString mPortError;
    QByteArray mReceiveBuffer;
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
