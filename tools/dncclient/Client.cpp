#include "Client.h"

#include "CUdpAcknMsg.h"
#include "Fill.h"

#include <QDeadlineTimer>
#include <QThread>

namespace {
constexpr int acknTimeoutMs = 100;
constexpr int execTimeoutMs = 2000; // once the command is acknowledged
constexpr int busyWaitMs = 100;
constexpr int maxSends = 10;
} // namespace

Client::Client(const QHostAddress& server, u16 port) : mServer(server), mPort(port)
{
    if (!mSocket.bind(QHostAddress(QHostAddress::AnyIPv4), 0))
        mError = mSocket.errorString();
}

std::unique_ptr<CUdpDatagram> Client::ask(CUdpDatagram& command)
{
    command.setReturnPort(mSocket.localPort());
    command.setOkCnt(++mOkCnt);
    command.setCheckSum(command.calcCheckSum());

    mError = fill("no answer from %1, port 0x%2", mServer.toString(), hex(mPort, 4));
    for (int sends = 0; sends < maxSends; sends++) {
        if (!send(command))
            return nullptr;
        std::unique_ptr<CUdpDatagram> answer = receive(mOkCnt, acknTimeoutMs);
        if (answer && answer->msgType() == CUdpDatagram::E_MSG_CMD_NACK) {
            mError = QStringLiteral("the server is busy");
            QThread::msleep(busyWaitMs);
            continue;
        }
        while (answer && answer->msgType() == CUdpDatagram::E_MSG_CMD_ACKN)
            answer = receive(mOkCnt, execTimeoutMs);
        if (!answer)
            continue;
        if (!answer->shortCycle()) {
            CUdpAcknMsg acknowledgement(CUdpDatagram::E_MSG_RESP_ACKN);
            acknowledgement.setReturnPort(mSocket.localPort());
            acknowledgement.setOkCnt(mOkCnt);
            acknowledgement.setCheckSum(acknowledgement.calcCheckSum());
            send(acknowledgement);
        }
        return answer;
    }
    return nullptr;
}

bool Client::send(CUdpDatagram& datagram)
{
    const QByteArray buffer = datagram.toLittleEndianBuffer();
    if (mSocket.writeDatagram(buffer, mServer, mPort) == buffer.size())
        return true;
    mError = mSocket.errorString();
    return false;
}

std::unique_ptr<CUdpDatagram> Client::receive(u32 okCnt, int timeoutMs)
{
    const QDeadlineTimer limit(timeoutMs);
    while (mSocket.hasPendingDatagrams() || mSocket.waitForReadyRead(int(limit.remainingTime()))) {
        QByteArray buffer(int(mSocket.pendingDatagramSize()), Qt::Uninitialized);
        buffer.resize(int(qMax(mSocket.readDatagram(buffer.data(), buffer.size()), qint64(0))));
        QString ignored;
        std::unique_ptr<CUdpDatagram> datagram(CUdpDatagram::createFromLittleEndianBuffer(buffer, ignored, false));
        if (datagram && datagram->okCnt() == okCnt)
            return datagram;
    }
    return nullptr;
}
