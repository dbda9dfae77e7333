// The socket of a client, and what becomes of an order when a datagram comes or its time is over.
#pragma once

#include "CDatagramLog.h"
#include "CTrace.h"
#include "CUdpAcknMsg.h"
#include "ICClientOrderList.h"
#include "ICClientUdpHandler.h"

#include <QMutex>
#include <QTimer>
#include <QUdpSocket>

#include <array>
#include <memory>

class CClientUdpHandlerImpl : public ICClientUdpHandler
{
public:
    CClientUdpHandlerImpl(const NClientUdpHandler::SConfig& config, const NClientOrder::SConfig& orderConfig,
                          ICLogfile* log);

    quint16 myPort() const override { return mMyPort; }
    void statData(SStatData& out) override;
    void execNonBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd, CClientCallback arCallBack,
                         bool aIsBroadcast, bool aIntegrityCheckRequired, int aExecTimeoutMs) override;
    void dncTrace(QString aFileName) override;

private:
    void startStatistics();
    void count(int SStatData::*counter);
    void countCycleTime(double ticks);
    void secondTimer();
    void minuteTimer();

    bool sendUdpDatagram(const CUdpDatagram* apData);
    void sendAgain(ICClientOrder& order);
    void end(ICClientOrder& order, NZor7Comm::EZor7Error status);
    void cmdTimeout(ICClientOrder* apEmitter);

    void DatagramReceived();
    void handleDatagram(const QByteArray& bytes, const QHostAddress& sender, quint16 senderPort);
    ICClientOrder* orderFor(const CUdpDatagram* answer);
    void handleAckn(ICClientOrder& order, const CUdpDatagram* apData);
    void handleNack(ICClientOrder& order, const CUdpDatagram* apData);
    void handleResp(ICClientOrder& order, std::unique_ptr<CUdpDatagram> response);

    const NClientUdpHandler::SConfig& mConfig;
    const NClientOrder::SConfig& mOrderConfig;
    CDatagramLog mLog;
    const CTrace mTrace;
    std::unique_ptr<ICLogfile> mpDncTrace; // null while there is no trace

    QUdpSocket mSocket;
    quint16 mMyPort = 0;
    QByteArray mReceiveBuffer;
    const std::unique_ptr<ICClientOrderList> mpOrderList;
    u32 mNextOkCnt = 1;
    CUdpAcknMsg mRespAckn { CUdpDatagram::E_MSG_RESP_ACKN };

    QMutex mStatMutex; // guards the next three
    SStatData mStatData;
    std::array<int, 100> mCycleTimesUs = {};
    size_t mNextCycleTime = 0;
    int mTotalAtSecond = 0;
    int mTotalAtMinute = 0;
    QTimer mSecondTimer;
    QTimer mMinuteTimer;
    double mTicksPerUs = 1.0;
};
