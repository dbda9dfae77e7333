#include "CKrt88UdpHandler.h"

#include "CUdpDatagram.h"
#include "Fill.h"
#include "UdpAnswer.h"

#include <cstring>

using namespace NKrt88Dnc;

namespace {

// Then timers get their turn, and the end of the thread. Each can take the pause of the executer.
constexpr int cDatagramsInARow = 50;

SHandleResp createResponse(const SCmdHdr& cmd, const SHandleAccess& access)
{
    return { { cmd.Src, cmd.Dest, cmd.Cmd, cmd.OkCnt }, access };
}

SHandleResp createErrorResponse(const SCmdHdr& cmd)
{
    return { { cmd.Src, cmd.Dest, eError, cmd.OkCnt }, {} };
}

} // namespace

CKrt88UdpHandler::CKrt88UdpHandler(u16 port, ICLogfile* log) : mpLogfile(log), mExecuter(log)
{
    if (!mSocket.bind(port)) {
        mPortError = fill(tr("Cannot receive commands on UDP port 0x%1: %2"), hex(port, 4), mSocket.errorString());
        logText(mpLogfile, fill(tr("CKrt88UdpHandler::constructor() : ERROR in mpSocket->bind() to port 0x%1. -> %2."),
                                hex(port, 4), mSocket.errorString()));
        return;
    }
    mMyPort = mSocket.localPort();
    logText(mpLogfile, eTraceStart,
            tr("CUdpHandlerImpl::constructor() : Socket bound to port 0x%1.").arg(hex(mMyPort, 4)));
    connect(&mSocket, &QUdpSocket::readyRead, this, &CKrt88UdpHandler::DatagramReceived);
    connect(&mSocket, &QUdpSocket::errorOccurred, this, &CKrt88UdpHandler::SocketError);
}

int CKrt88UdpHandler::initResult() const
{
    return mMyPort == 0 ? 1 : mExecuter.initResult();
}

QString CKrt88UdpHandler::initError() const
{
    return mMyPort == 0 ? mPortError : mExecuter.initError();
}

void CKrt88UdpHandler::DatagramReceived()
{
    int count = 0;
    do {
        const QNetworkDatagram datagram = mSocket.receiveDatagram();
        if (!datagram.isValid())
            break;
        count++;
        handleDatagram(datagram);
    } while (count < cDatagramsInARow && mSocket.hasPendingDatagrams());
    if (count != 1) {
        logText(mpLogfile, eTraceDebugItems,
                tr("CKrt88UdpHandler::UdpDatagrammReceived() %1 telegrams are handled in this slot").arg(count));
    }
}

void CKrt88UdpHandler::handleDatagram(const QNetworkDatagram& received)
{
    const QByteArray datagram = received.data();
    const QHostAddress sender = CUdpDatagram::plainHost(received.senderAddress());
    const u16 senderPort = u16(received.senderPort());
    const auto client = [&] { return fill("Client %1:0x%2 : ", sender.toString(), hex(senderPort, 4)); };
    const auto complain = [&](const QString& text) {
        logText(mpLogfile, "CKrt88UdpHandler::UdpDatagrammReceived()" + client() + text);
    };
    const size_t size = size_t(datagram.size());
    if (size < sizeof(SCmdHdr))
        return complain(tr("Datagram of %1 bytes is shorter than its header.").arg(size));

    SHandleCmd cmd = {};
    std::memcpy(&cmd, datagram.constData(), std::min(size, sizeof cmd));
    const SCmdHdr& header = cmd.header;
    if (mTrace)
        mTrace->command(cmd, header.Cmd == eDebugFkt && size == sizeof cmd);

    std::optional<SHandleResp> resp = createErrorResponse(header);
    if (header.Cmd != eDebugFkt) {
        complain(fill(tr("Unknown DNC Command %1 received. OkCnt = %2."), header.Cmd, header.OkCnt));
    } else if (size != sizeof cmd) {
        complain(fill(tr("DNC Command DebugFkt with wrong size %1 received. Expected size = %2. OkCnt = %3."), size,
                      sizeof cmd, header.OkCnt));
    } else {
        if (traces(mpLogfile, eTraceClient))
            logText(mpLogfile, client() + fill(tr("DNC command DebugFkt with OkCnt = %1 received"), header.OkCnt));
        mCounter.count();
        resp = handleDebugFktCmd(cmd);
    }
    if (resp)
        sendUdpDatagram(sender, header.returnPort, *resp, received.destinationAddress());
}

std::optional<SHandleResp> CKrt88UdpHandler::handleDebugFktCmd(const SHandleCmd& cmd)
{
    const SHandleAccess& access = cmd.access;
    const u8 id = static_cast<u8>(cmd.header.Dest - cFirstDest);
    switch (access.DbgTyp) {
    case eGetHandle:
        if (UHandleData value; mExecuter.getHandleValue(id, access.Handle, access.HSI, value))
            return createResponse(cmd.header, { eGetHandle, cGetHandleDbgLen, access.Handle, access.HSI, value, {} });
        return createErrorResponse(cmd.header);
    case eSetHandle:
        if (mExecuter.setHandleValue(id, access.Handle, access.HSI, access.data))
            return createResponse(cmd.header, { eSetHandle, 0, 0, 0, {}, {} });
        return createErrorResponse(cmd.header);
    default:
        logText(mpLogfile,
                fill(tr("CKrt88UdpHandler::handleDebugFktCmd() Unknown DebugFkt %1 received."), access.DbgTyp));
        return std::nullopt;
    }
}

void CKrt88UdpHandler::sendUdpDatagram(const QHostAddress& host, u16 port, const SHandleResp& resp,
                                       const QHostAddress& askedHost)
{
    if (mTrace)
        mTrace->response(resp);
    const int size = resp.header.Cmd == eError ? sizeof resp.header : sizeof resp;
    const qint64 written =
        writeAnswer(mSocket, QByteArray(reinterpret_cast<const char*>(&resp), size), askedHost, host, port);
    if (written != size) {
        logText(mpLogfile,
                fill(tr("Host   %1:0x%2 : ERROR in mpSocket->writeDatagram() %3 bytes are written but %4 should "
                        "be. errorString = \"%5\"."),
                     host.toString(), hex(port, 4), written, size, mSocket.errorString()));
    } else if (traces(mpLogfile, eTraceClient)) {
        logText(mpLogfile, fill(tr("Client %1:0x%2 : response sent. OkCnt = %3"), host.toString(), hex(port, 4),
                                resp.header.OkCnt));
    }
}

void CKrt88UdpHandler::setDncTrace(bool aEnabled)
{
    mTrace.reset();
    logText(mpLogfile, aEnabled ? tr("CKrt88UdpHandler::setDncTrace() DNC Trace is enabled !")
                                : tr("CKrt88UdpHandler::setDncTrace() DNC Trace is disabled !"));
    if (aEnabled)
        mTrace.emplace();
}

void CKrt88UdpHandler::SocketError(QAbstractSocket::SocketError socketError)
{
    logText(mpLogfile, fill("SOCKET ERROR : %1 -> %2", int(socketError), mSocket.errorString()));
}
