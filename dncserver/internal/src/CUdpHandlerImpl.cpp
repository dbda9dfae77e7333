#include "CUdpHandlerImpl.h"

#include "Fill.h"
#include "ICLogfile.h"
#include "ICOrderList.h"
#include "NDncServer.h"
#include "UdpAnswer.h"

#include <algorithm>

using namespace NDncServer;

namespace {
constexpr int cLargestDatagram = 65536;
constexpr int cDatagramsInARow = 1000; // then timers get their turn, and the end of the thread
constexpr int cSlowResponseUs = 100000;
} // namespace

ICUdpHandler* ICUdpHandler::createUdpHandler(const SUdpConfig& config, ICOrderList* orders, ICLogfile* log)
{
    return new CUdpHandlerImpl(config, orders, log);
}

CUdpHandlerImpl::CUdpHandlerImpl(const SUdpConfig& config, ICOrderList* orders, ICLogfile* log)
    : mConfig(config), mpOrderList(orders), mpLogfile(log), mTicksPerUs(CBenchmarkTimer::ticksPerUs())
{
    logText(mpLogfile, QStringLiteral("CUdpHandlerImpl::constructor() : Benchmarkt Timer %1 Ticks per us.")
                           .arg(mTicksPerUs, 0, 'f', 6));
    logText(mpLogfile, QStringLiteral("CUdpHandlerImpl::constructor() : Integrity check is %1.")
                           .arg(mConfig.integrityCheckRequired ? "enabled" : "disabled"));

    connect(&mCounter, &CCommandCounter::minuteIsOver, this, &CUdpHandlerImpl::minuteTimer, Qt::DirectConnection);
    connect(this, &ICUdpHandler::newCmdReceived, orders, &ICOrderList::newCommand, Qt::DirectConnection);
    connect(orders, &ICOrderList::ResponseAcknTimeout, this, &ICUdpHandler::ResponseAcknTimeout, Qt::DirectConnection);
    connect(orders, &ICOrderList::ExecuteTimeout, this, &ICUdpHandler::ExecuteTimeout, Qt::DirectConnection);
    connect(orders, &ICOrderList::sendResponse, this, &ICUdpHandler::sendResponse, Qt::DirectConnection);
    bind();
}

void CUdpHandlerImpl::bind()
{
    if (!mSocket.bind(mConfig.port)) {
        mPortError = mSocket.errorString();
        logText(mpLogfile, fill("CUdpHandlerImpl::constructor() : ERROR in mpSocket->bind() to port 0x%1. -> %2.",
                                hex(mConfig.port, 4), mPortError));
        return;
    }
    mMyPort = mSocket.localPort();
    if (traces(mpLogfile, eTraceStart)) {
        logText(mpLogfile, "CUdpHandlerImpl::constructor() : Socket bound to port 0x" + hex(mMyPort, 4) + '.');
    }
    connect(&mSocket, &QUdpSocket::readyRead, this, &CUdpHandlerImpl::DatagramReceived, Qt::DirectConnection);
    connect(&mSocket, &QUdpSocket::errorOccurred, this, &CUdpHandlerImpl::SocketError, Qt::DirectConnection);
}

void CUdpHandlerImpl::DatagramReceived()
{
    int count = 0;
    // An empty datagram has to be read as well, or it stays pending for ever.
    do {
        mReceiveStopwatch.start();
        const QNetworkDatagram received = mSocket.receiveDatagram(cLargestDatagram);
        if (!received.isValid())
            break;
        count++;
        handleDatagram(received);
    } while (count < cDatagramsInARow && mSocket.hasPendingDatagrams());
    if (count != 1 && traces(mpLogfile, eTraceDebugItems)) {
        logText(mpLogfile,
                tr("CUdpHandlerImpl::UdpDatagrammReceived() %1 telegrams are handled in this slot").arg(count));
    }
}

void CUdpHandlerImpl::handleDatagram(const QNetworkDatagram& received)
{
    const QHostAddress sender = CUdpDatagram::plainHost(received.senderAddress());
    QString error;
    std::unique_ptr<CUdpDatagram> datagram(
        CUdpDatagram::createFromLittleEndianBuffer(received.data(), error, mConfig.integrityCheckRequired));
    if (!datagram) {
        logText(mpLogfile,
                tr("Host   %1 : Invalid UDP datagram received -> %2 ")
                    .arg(mpLogfile ? mpLogfile->ipString(sender, u16(received.senderPort())) : QString(), error));
        return;
    }
    datagram->setHost(sender);
    datagram->setAskedHost(received.destinationAddress());
    datagram->mStopwatch = mReceiveStopwatch;

    switch (datagram->msgType()) {
    case CUdpDatagram::E_MSG_VX2_DNC:
    case CUdpDatagram::E_MSG_VX2_SRV:
    case CUdpDatagram::E_MSG_ZOR7_SRV:
    case CUdpDatagram::E_MSG_ZOR7_DNC:
        handleCommand(datagram.release(), mConfig.execTimeoutMs);
        return;
    case CUdpDatagram::E_MSG_RESP_ACKN:
        handleRespAckn(COrderId(*datagram));
        return;
    default:
        logText(mpLogfile, fill(tr("Client %1 : UDP telegramm with the wrong type %2 received."),
                                COrderId(*datagram).toStr(), int(datagram->msgType())));
    }
}

void CUdpHandlerImpl::handleCommand(CUdpDatagram* cmd, int execTimeoutMs)
{
    mCounter.count();
    const COrderId id(*cmd);
    if (mpOrderList->order(id)) {
        if (traces(mpLogfile, eTraceClient))
            logClient(id, tr("Client %1 : Command is already in the order buffer. I will just send the CMD-ACKN."));
        sendCmdAckn(id);
        delete cmd;
        return;
    }
    if (mpOrderList->isFull()) {
        logClient(id, tr("Client %1 : Order buffer is full. I will send a CMD-NACK."));
        {
            const QMutexLocker lock(&mStatMutex);
            mStatData.nacks++;
        }
        sendCmdNack(*cmd);
        delete cmd;
        return;
    }
    if (traces(mpLogfile, eTraceClient))
        logClient(id, tr("Client %1 : Command is new and will be stored in the order buffer."));
    emit newCmdReceived(cmd, execTimeoutMs);
}

// Only a response that was sent can be acknowledged: the executer may still work on the command of any other order.
void CUdpHandlerImpl::handleRespAckn(const COrderId& id)
{
    const ICOrder* const order = mpOrderList->order(id);
    if (!order || order->execState() != ICOrder::E_RespWaitAckn) {
        logClient(id, tr("Client %1 : RESP-ACKN datagram received but this order is not in the order list."));
        return;
    }
    mpOrderList->delOrder(id);
    if (traces(mpLogfile, eTraceClient))
        logClient(id, tr("Client %1 : RESP-ACKN datagram received. Order is removed from order list."));
}

void CUdpHandlerImpl::sendCmdAckn(COrderId aId)
{
    sendAcknowledgement(mCmdAckn, aId, askedHostOf(aId));
}

void CUdpHandlerImpl::sendCmdNack(const CUdpDatagram& cmd)
{
    sendAcknowledgement(mCmdNack, COrderId(cmd), cmd.askedHost());
}

void CUdpHandlerImpl::sendAcknowledgement(CUdpAcknMsg& message, const COrderId& id, const QHostAddress& askedHost)
{
    message.setHost(id.mHost);
    message.setReturnPort(id.mPort);
    message.setOkCnt(id.mOkCnt);
    if (mConfig.integrityCheckRequired)
        message.setCheckSum(message.calcCheckSum());
    sendUdpDatagram(&message, askedHost);
}

QHostAddress CUdpHandlerImpl::askedHostOf(const COrderId& id) const
{
    const ICOrder* const order = mpOrderList->order(id);
    return order ? order->askedHost() : QHostAddress();
}

// Answers go to the port that the client names in the header, wherever it sent from.
void CUdpHandlerImpl::sendUdpDatagram(CUdpDatagram* datagram, const QHostAddress& askedHost)
{
    const QByteArray buffer = datagram->toLittleEndianBuffer();
    const qint64 written = writeAnswer(mSocket, buffer, askedHost, datagram->host(), datagram->returnPort());
    if (written != buffer.size()) {
        logText(mpLogfile,
                fill(tr("Host   %1 : ERROR in mpSocket->writeDatagram() %2 bytes are written but %3 should be. "
                        "errorString = \"%4\"."),
                     COrderId(*datagram).toStr(), written, buffer.size(), mSocket.errorString()));
    } else if (traces(mpLogfile, eTraceClient)) {
        logText(mpLogfile, tr("Client %1 : %2 sent.").arg(COrderId(*datagram).toStr(), datagram->msgStr()));
    }
}

void CUdpHandlerImpl::sendResponse(CUdpDatagram* apResp)
{
    sendUdpDatagram(apResp, askedHostOf(COrderId(*apResp)));
    if (apResp->mTicksToSent != 0.0)
        return; // a repeat

    apResp->mTicksToSent = apResp->mStopwatch.elapsed();
    const int cycleTimeUs = int(apResp->mTicksToSent / mTicksPerUs);
    countCycleTime(cycleTimeUs);
    if (cycleTimeUs > cSlowResponseUs || traces(mpLogfile, eTraceTiming)) {
        const auto us = [this](double ticks) { return QString::number(ticks / mTicksPerUs, 'f', 6); };
        logText(mpLogfile, QStringLiteral("sendResponse(%1) recCmdToExec = %2 us, execute = %3 us, execToRespSent = %4 "
                                          "us, total = %5 us")
                               .arg(COrderId(*apResp).toStr(), us(apResp->mTicksToExecute),
                                    us(apResp->mTicksToResponse - apResp->mTicksToExecute),
                                    us(apResp->mTicksToSent - apResp->mTicksToResponse), us(apResp->mTicksToSent)));
    }
}

void CUdpHandlerImpl::countCycleTime(int cycleTimeUs)
{
    const QMutexLocker lock(&mStatMutex);
    mStatData.minCycleUs = std::min(mStatData.minCycleUs, cycleTimeUs);
    mStatData.maxCycleUs = std::max(mStatData.maxCycleUs, cycleTimeUs);
    mCycleTimesUs[mNextCycleTime] = cycleTimeUs;
    mNextCycleTime = (mNextCycleTime + 1) % mCycleTimesUs.size();
}

void CUdpHandlerImpl::ResponseAcknTimeout(ICOrder* apEmitter)
{
    CUdpDatagram* const resp = apEmitter->getUdpRespAndSwitchToWaitAckn(mConfig.acknTimeoutMs);
    sendUdpDatagram(resp, apEmitter->askedHost());

    const COrderId id(*resp);
    const int repeats = apEmitter->respCnt() - 1;
    if (repeats < mConfig.maxRespRepeat) {
        logText(mpLogfile,
                fill(tr("Client %1 : RESP-ACKN timeout -> %2. repeat of the response was sent."), id.toStr(), repeats));
        return;
    }
    logClient(id, tr("Client %1 : RESP-ACKN timeout -> Last repeat of the response was sent. Order will be deleted."));
    mpOrderList->delOrder(id);
}

void CUdpHandlerImpl::ExecuteTimeout(COrderId aId)
{
    logClient(aId, tr("Client %1 : EXECUTE timeout -> Order will be deleted."));
    mpOrderList->delOrder(aId);
}

void CUdpHandlerImpl::minuteTimer()
{
    if (!traces(mpLogfile, eTraceStatistics))
        return;
    SStatData data;
    statData(data);
    mpLogfile->printf("CUdpHandlerImpl::minuteTimer() statistics : Commands : total = %i, last minute = %i, last "
                      "second = %i. Nacks = %i. Cycletime : min = %i us, avr = %i us, max = %i us.",
                      data.total, data.lastMinute, data.lastSecond, data.nacks, data.minCycleUs, data.avrCycleUs,
                      data.maxCycleUs);
}

void CUdpHandlerImpl::statData(SStatData& data)
{
    const QMutexLocker lock(&mStatMutex);
    i64 sum = 0;
    int count = 0;
    for (const int cycleTimeUs : mCycleTimesUs) {
        sum += cycleTimeUs;
        count += cycleTimeUs != 0;
    }
    mStatData.avrCycleUs = count ? int(sum / count) : 0;
    data = mStatData;
    const SCommandCounts counts = mCounter.counts();
    data.total = int(counts.total);
    data.lastMinute = int(counts.lastMinute);
    data.lastSecond = int(counts.lastSecond);
    mStatData.minCycleUs = SStatData().minCycleUs;
    mStatData.maxCycleUs = 0;
}

void CUdpHandlerImpl::SocketError(QAbstractSocket::SocketError socketError)
{
    logText(mpLogfile, fill("SOCKET ERROR : %1 -> %2", int(socketError), mSocket.errorString()));
}

void CUdpHandlerImpl::logClient(const COrderId& id, const QString& text) const
{
    logText(mpLogfile, text.arg(id.toStr()));
}
