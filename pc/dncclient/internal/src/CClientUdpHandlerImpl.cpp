#include "CClientUdpHandlerImpl.h"

#include "CDelivery.h"
#include "CStr.h"

#include <QNetworkProxy>

#include <algorithm>
#include <numeric>

using namespace NZor7Comm;

namespace {

constexpr int cLargestDatagram = 65536;
constexpr int cDatagramsInARow = 1000; // then timers get their turn, and the end of the thread
constexpr char cReceived[] = "Server %1 : %2 received.";
constexpr char cUnexpected[] = "Server %1 : Unexpected %2 received. Order State = %3";

// The peer of a datagram in a log line.
struct ServerStr {
    const CUdpDatagram* datagram;
};

QString toText(ServerStr server)
{
    return fill("%1:0x%2 OkCnt=0x%3", server.datagram->host(), hex(server.datagram->port(), 4),
                hex(server.datagram->okCnt(), 8));
}

void dump(ICLogfile* log, const QByteArray& bytes, const char* title)
{
    log->traceAsciiData(reinterpret_cast<const uchar*>(bytes.constData()), quint16(bytes.size()), title);
}

} // namespace

ICClientUdpHandler* ICClientUdpHandler::createUdpHandler(const NClientUdpHandler::SConfig& handlerConfig,
                                                         const NClientOrder::SConfig& orderConfig, ICLogfile* logfile)
{
    return new CClientUdpHandlerImpl(handlerConfig, orderConfig, logfile);
}

CClientUdpHandlerImpl::CClientUdpHandlerImpl(const NClientUdpHandler::SConfig& config,
                                             const NClientOrder::SConfig& orderConfig, ICLogfile* log)
    : mConfig(config),
      mOrderConfig(orderConfig),
      mLog(*log),
      mTrace(&mLog, "CClientUdpHandlerImpl"),
      mReceiveBuffer(cLargestDatagram, Qt::Uninitialized),
      mpOrderList(ICClientOrderList::createOrderList(&mLog))
{
    registerMetaTypes();
    mSocket.setProxy(QNetworkProxy::NoProxy); // whatever the PC uses for the web
    if (!mSocket.bind(mConfig.port)) {
        mTrace.always("CClientUdpHandlerImpl::constructor() : ERROR in mpSocket->bind() to port 0x%1. -> %2.",
                      SPortText { mConfig.port }, mSocket.errorString());
        return;
    }
    mMyPort = mSocket.localPort();
    mTrace(eTraceStart, "CClientUdpHandlerImpl::constructor() : Socket bound to port 0x%1.", SPortText { mMyPort });
    mRespAckn.setReturnPort(mMyPort);
    connect(&mSocket, &QUdpSocket::readyRead, this, &CClientUdpHandlerImpl::DatagramReceived);
    connect(&mSocket, &QUdpSocket::errorOccurred, this, [this](QAbstractSocket::SocketError error) {
        logText(mTrace.log(), fill("SOCKET ERROR : %1 -> %2", int(error), mSocket.errorString()));
    });
    startStatistics();
    mLog.startLimit();
}

void CClientUdpHandlerImpl::dncTrace(QString aFileName)
{
    mpDncTrace.reset(); // closed before the same file is opened again
    if (!aFileName.isEmpty()) {
        mpDncTrace.reset(
            ICLogfile::createLogfile(ICLogfile::E_FileLog, CStr::createLogFileName(aFileName, false), eShowTime));
    }
}

// ---- Sending ----

void CClientUdpHandlerImpl::execNonBlocking(QHostAddress aDestHost, quint16 aDestPort, CUdpDatagram* apCmd,
                                            CClientCallback arCallBack, bool aIsBroadcast, bool aIntegrityCheckRequired,
                                            int aExecTimeoutMs)
{
    if (!apCmd)
        return mTrace.always("CClientUdpHandlerImpl::execNonBlocking() Internal error : Parameter apCmd is NULL !");

    apCmd->setReturnPort(mMyPort);
    apCmd->setOkCnt(mNextOkCnt++);
    apCmd->setShortCycle(false);
    apCmd->setHost(aDestHost);
    apCmd->setPort(aDestPort);
    if (aIntegrityCheckRequired)
        apCmd->setCheckSum(apCmd->calcCheckSum());

    // First of all, so that the order is made while the server works. Its answer waits for the event loop.
    apCmd->mStopwatch.start();
    const bool isSent = sendUdpDatagram(apCmd);

    ICClientOrder* const order = ICClientOrder::createOrder(apCmd, arCallBack, mOrderConfig, aIsBroadcast,
                                                            aIntegrityCheckRequired, aExecTimeoutMs);
    mpOrderList->addOrder(order);
    connect(order, &ICClientOrder::timeout, this, &CClientUdpHandlerImpl::cmdTimeout);
    if (aIsBroadcast)
        order->switchToWaitResp();
    else
        order->switchToWaitAcknOrResp();
    count(&SStatData::total);
    if (mpDncTrace)
        CDatagramPrinter::toLog(apCmd, mpDncTrace.get(), fill("<Cmd  %1> ", apCmd->okCnt()));
    if (!isSent)
        end(*order, E_CLIENT_SEND_ERROR);
}

bool CClientUdpHandlerImpl::sendUdpDatagram(const CUdpDatagram* apData)
{
    const QByteArray bytes = apData->toLittleEndianBuffer();
    if (mSocket.writeDatagram(bytes, apData->host(), apData->port()) != bytes.size()) {
        mTrace.always("Host   %1 : ERROR in mpSocket->writeDatagram(). -> %2.", ServerStr { apData },
                      mSocket.errorString());
        return false;
    }
    mTrace(eTraceClient, "Server %1 : %2 sent.", ServerStr { apData }, apData);
    if (mTrace.wants(cTraceDumps)) {
        mTrace.always("CClientUdpHandlerImpl::sendUdpDatagram() : sending datagram with %1 bytes to %2 :", bytes.size(),
                      mTrace.log()->ipString(apData->host(), apData->port()));
        dump(mTrace.log(), bytes, "Send:");
    }
    return true;
}

void CClientUdpHandlerImpl::sendAgain(ICClientOrder& order)
{
    order.switchToWaitAcknOrResp();
    if (!sendUdpDatagram(order.udpCmd()))
        end(order, E_CLIENT_SEND_ERROR);
}

// Without a response.
void CClientUdpHandlerImpl::end(ICClientOrder& order, EZor7Error status)
{
    if (status == E_CLIENT_TIMEOUT)
        count(&SStatData::errors);
    order.emitResp(status, nullptr);
    mpOrderList->delOrder(order.udpCmd()->okCnt());
}

void CClientUdpHandlerImpl::cmdTimeout(ICClientOrder* apEmitter)
{
    ICClientOrder& order = *apEmitter;
    const u32 okCnt = order.udpCmd()->okCnt();
    const bool wouldSendAgain = order.orderState() != ICClientOrder::E_WaitResp;
    if (wouldSendAgain && order.callBack().hasGivenUp()) {
        mTrace(cTraceRequests,
               "CClientUdpHandler::cmdTimeout() : The caller of the Cmd with OkCnt = %1 has given up. I will quit.",
               okCnt);
        return end(order, E_CLIENT_TIMEOUT);
    }
    switch (order.orderState()) {
    case ICClientOrder::E_WaitResp:
        mTrace(cTraceRequests,
               "CClientUdpHandler::cmdTimeout() : Timeout while waiting for UDP response telegram for Cmd with OkCnt = "
               "%1.",
               okCnt);
        return end(order, E_CLIENT_TIMEOUT);
    case ICClientOrder::E_WaitAcknOrResp:
        if (order.incCmdRepeatCnt() > mConfig.maxCmdRepeat) {
            mTrace(cTraceRequests,
                   "CClientUdpHandler::cmdTimeout() : Too many timeouts while waiting for UDP CMD-ACKN telegram with "
                   "OkCnt = %1. I will quit. ",
                   okCnt);
            return end(order, E_CLIENT_TIMEOUT);
        }
        mTrace(cTraceRequests,
               "CClientUdpHandler::cmdTimeout() : Timeout while waiting for UDP CMD-ACKN telegram with OkCnt = %1. I "
               "will repeat the command.",
               okCnt);
        count(&SStatData::repeats);
        order.udpCmd()->mStopwatch.start();
        return sendAgain(order);
    case ICClientOrder::E_NackReceived:
        return sendAgain(order);
    default:
        mTrace.always("CClientUdpHandler::cmdTimeout() : Timeout in order with OkCnt = %1, but order state %2 does not "
                      "expect one!",
                      okCnt, order.orderStateStr());
    }
}

// ---- Receiving ----

void CClientUdpHandlerImpl::DatagramReceived()
{
    int handled = 0;
    do {
        QHostAddress sender;
        quint16 senderPort = 0;
        const qint64 size = mSocket.readDatagram(mReceiveBuffer.data(), mReceiveBuffer.size(), &sender, &senderPort);
        if (size < 0)
            break;
        handled++;
        handleDatagram(QByteArray::fromRawData(mReceiveBuffer.constData(), int(size)), CUdpDatagram::plainHost(sender),
                       senderPort);
    } while (handled < cDatagramsInARow && mSocket.hasPendingDatagrams());
    if (handled != 1)
        mTrace(eTraceDebugItems, "CClientUdpHandlerImpl::UdpDatagrammReceived() %1 telegrams are handled in this slot",
               handled);
}

void CClientUdpHandlerImpl::handleDatagram(const QByteArray& bytes, const QHostAddress& sender, quint16 senderPort)
{
    const auto from = [&] { return mTrace.log()->ipString(sender, senderPort); };
    if (mTrace.wants(cTraceDumps)) {
        mTrace.always("CClientUdpHandlerImpl::UdpDatagrammReceived() : datagram with %1 bytes received from %2 :",
                      bytes.size(), from());
        dump(mTrace.log(), bytes, "Rec :");
    }

    QString error;
    std::unique_ptr<CUdpDatagram> answer(CUdpDatagram::createFromLittleEndianBuffer(bytes, error, false));
    if (!answer)
        return mTrace.always("Host   %1 : Invalid UDP datagram received -> %2 ", from(), error);
    answer->setHost(sender);
    answer->setPort(senderPort);

    const CUdpDatagram::E_UdpMsgType type = answer->msgType();
    if (type == CUdpDatagram::E_MSG_VX2_DNC || type == CUdpDatagram::E_MSG_VX2_SRV)
        return; // of the older drive family, whose servers answer a broadcast as well
    if (type == CUdpDatagram::E_MSG_RESP_ACKN)
        return mTrace.always("Host %1 : UDP telegramm with the wrong type %2 received.", from(), int(type));

    ICClientOrder* const order = orderFor(answer.get());
    if (!order)
        return;
    if (type == CUdpDatagram::E_MSG_CMD_ACKN)
        handleAckn(*order, answer.get());
    else if (type == CUdpDatagram::E_MSG_CMD_NACK)
        handleNack(*order, answer.get());
    else
        handleResp(*order, std::move(answer));
}

// Null, with a line in the log, when the answer counts for no order.
ICClientOrder* CClientUdpHandlerImpl::orderFor(const CUdpDatagram* answer)
{
    const u32 okCnt = answer->okCnt();
    ICClientOrder* const order = mpOrderList->order(okCnt);
    if (!order) {
        if (answer->msgType() == CUdpDatagram::E_MSG_CMD_ACKN)
            mTrace.always("CClientUdpHandlerImpl::handleAckn() Warning : CMD-ACKN with OkCnt %1 received,but this "
                          "order is not in the order buffer.",
                          okCnt);
        else if (answer->msgType() == CUdpDatagram::E_MSG_CMD_NACK)
            mTrace.always("CClientUdpHandlerImpl::handleNack() Warning : CMD-NACK with OkCnt %1 received,but this "
                          "order is not in the order buffer.",
                          okCnt);
        else
            mTrace.always("Server %1 WARNING : %2 received, but this order is not in the order buffer.",
                          ServerStr { answer }, answer);
        return nullptr;
    }

    const CUdpDatagram* const command = order->udpCmd();
    if (!order->isBroadcast() && (answer->host() != command->host() || answer->port() != command->port())) {
        mTrace.always("Server %1 WARNING : %2 received, but this order was sent to %3.", ServerStr { answer }, answer,
                      ServerStr { command });
        return nullptr;
    }
    if (order->isIntegrityCheckRequired() && answer->checkSum() != answer->calcCheckSum()) {
        mTrace.always("Server %1 : Error in %2 with OkCnt %3. Checksum is %4 but %5 is expected.", ServerStr { answer },
                      answer, okCnt, answer->checkSum(), answer->calcCheckSum());
        return nullptr;
    }
    return order;
}

void CClientUdpHandlerImpl::handleAckn(ICClientOrder& order, const CUdpDatagram* apData)
{
    if (order.orderState() != ICClientOrder::E_WaitAcknOrResp)
        return mTrace(cTraceRequests, cUnexpected, ServerStr { apData }, apData, order.orderStateStr());
    order.switchToWaitResp();
    mTrace(eTraceClient, cReceived, ServerStr { apData }, apData);
}

void CClientUdpHandlerImpl::handleNack(ICClientOrder& order, const CUdpDatagram* apData)
{
    if (order.orderState() != ICClientOrder::E_WaitAcknOrResp)
        return mTrace(cTraceRequests, cUnexpected, ServerStr { apData }, apData, order.orderStateStr());
    if (order.incNackCnt() > mConfig.maxNackRepeat) {
        mTrace(cTraceRequests, "Server %1 : Too many  %2 received. I will quit", ServerStr { apData }, apData);
        return end(order, E_SERVER_BUSY);
    }
    const int waitMs = order.switchToNackReceived();
    mTrace(cTraceRequests, "Server %1 : %2 received. I will wait %3 ms.", ServerStr { apData }, apData, waitMs);
}

void CClientUdpHandlerImpl::handleResp(ICClientOrder& order, std::unique_ptr<CUdpDatagram> response)
{
    const ServerStr server = { response.get() };
    if (order.orderState() != ICClientOrder::E_WaitAcknOrResp && order.orderState() != ICClientOrder::E_WaitResp)
        return mTrace.always(cUnexpected, server, response.get(), order.orderStateStr());

    CUdpDatagram& command = *order.udpCmd();
    response->mTicksToSent = command.mTicksToSent = command.mStopwatch.elapsed();
    response->mStopwatch = command.mStopwatch;
    mTrace(eTraceClient, cReceived, server, response.get());
    if (!order.isBroadcast()) {
        order.switchToFinished();
        countCycleTime(command.mTicksToSent);
    }
    if (!response->shortCycle()) {
        mTrace(cTraceDebugRequests, "CClientUdpHandlerImpl::handleResp : Long Cycle -> sending RESP-ACK ...");
        mRespAckn.setOkCnt(command.okCnt());
        mRespAckn.setHost(command.host());
        mRespAckn.setPort(command.port());
        sendUdpDatagram(&mRespAckn);
    }
    if (mpDncTrace)
        CDatagramPrinter::toLog(response.get(), mpDncTrace.get(), fill("<Resp %1> ", command.okCnt()));
    order.emitResp(E_NONE, response.release());
    if (!order.isBroadcast())
        mpOrderList->delOrder(command.okCnt());
}

// ---- Statistics ----

void CClientUdpHandlerImpl::startStatistics()
{
    mTicksPerUs = CBenchmarkTimer::ticksPerUs();
    if (mTrace.wants(eTraceStatistics))
        mTrace.log()->printfMessageBoard("DNC Benchmarkt Timer : %lf Ticks per us.", mTicksPerUs);
    else
        mTrace.log()->printf("CClientUdpHandlerImpl::constructor() : Benchmarkt Timer %lf Ticks per us.", mTicksPerUs);

    connect(&mSecondTimer, &QTimer::timeout, this, &CClientUdpHandlerImpl::secondTimer);
    connect(&mMinuteTimer, &QTimer::timeout, this, &CClientUdpHandlerImpl::minuteTimer);
    mMinuteTimer.start(std::chrono::minutes(1));
    mSecondTimer.start(std::chrono::seconds(1));
}

// The counters wrap: a program that exchanges back to back gets there within days.
void CClientUdpHandlerImpl::count(int SStatData::*counter)
{
    const QMutexLocker lock(&mStatMutex);
    mStatData.*counter = int(u32(mStatData.*counter) + 1);
}

void CClientUdpHandlerImpl::countCycleTime(double ticks)
{
    const int cycleTimeUs = int(std::min(ticks / mTicksPerUs, double(NTypes::I32_MAX)));
    const QMutexLocker lock(&mStatMutex);
    mStatData.minCycleUs = std::min(mStatData.minCycleUs, cycleTimeUs);
    mStatData.maxCycleUs = std::max(mStatData.maxCycleUs, cycleTimeUs);
    mCycleTimesUs[mNextCycleTime++ % mCycleTimesUs.size()] = cycleTimeUs;
}

void CClientUdpHandlerImpl::secondTimer()
{
    const QMutexLocker lock(&mStatMutex);
    mStatData.lastSecond = int(u32(mStatData.total) - u32(std::exchange(mTotalAtSecond, mStatData.total)));
}

void CClientUdpHandlerImpl::minuteTimer()
{
    {
        const QMutexLocker lock(&mStatMutex);
        mStatData.lastMinute = int(u32(mStatData.total) - u32(std::exchange(mTotalAtMinute, mStatData.total)));
    }
    if (!mTrace.wants(eTraceStatistics))
        return;
    SStatData data;
    statData(data);
    mTrace.log()->printfMessageBoard("DNC minute statistics : Commands : total = %i, last minute = %i, last second = "
                                     "%i. Errors = %i, Repeats = %i.Cycletime : min = %i us, avr = %i us, max = %i us.",
                                     data.total, data.lastMinute, data.lastSecond, data.errors, data.repeats,
                                     data.minCycleUs, data.avrCycleUs, data.maxCycleUs);
}

void CClientUdpHandlerImpl::statData(SStatData& out)
{
    const QMutexLocker lock(&mStatMutex);
    const i64 sum = std::accumulate(mCycleTimesUs.begin(), mCycleTimesUs.end(), i64(0));
    const i64 measured = std::count_if(mCycleTimesUs.begin(), mCycleTimesUs.end(), [](int us) { return us != 0; });
    mStatData.avrCycleUs = measured != 0 ? int(sum / measured) : 0;
    out = mStatData;
    mStatData.minCycleUs = SStatData().minCycleUs;
    mStatData.maxCycleUs = 0;
}
