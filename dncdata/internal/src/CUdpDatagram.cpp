#include "CUdpDatagram.h"

#include "CStr.h"
#include "CUdpAcknMsg.h"
#include "CVx2DncCmdHdr.h"
#include "CVx2SrvMsg.h"
#include "CWire.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"
#include "Fill.h"

#include <QCoreApplication>

#include <memory>
#include <numeric>

int CUdpDatagram::mMaxSendUdpDataLen = 1280;

namespace {
class CText
{
    Q_DECLARE_TR_FUNCTIONS(CUdpDatagram)
};

// The message of that type with its header read as far as the family needs to know which message it is.
CUdpDatagram* createMessage(u8 msgType, QDataStream& stream, QString& errText)
{
    switch (msgType) {
    case CUdpDatagram::E_MSG_VX2_DNC:
        return CVx2DncCmdHdr::createFromLittleEndianStream(stream, errText);
    case CUdpDatagram::E_MSG_VX2_SRV:
        return CVx2SrvMsg::createFromLittleEndianStream(stream, errText);
    case CUdpDatagram::E_MSG_CMD_ACKN:
    case CUdpDatagram::E_MSG_CMD_NACK:
    case CUdpDatagram::E_MSG_RESP_ACKN:
        return new CUdpAcknMsg(static_cast<CUdpDatagram::E_UdpMsgType>(msgType));
    case CUdpDatagram::E_MSG_ZOR7_SRV:
        return CZor7SrvMsg::createFromLittleEndianStream(stream, errText);
    case CUdpDatagram::E_MSG_ZOR7_DNC:
        return CZor7DncMsg::createFromLittleEndianStream(stream, errText);
    default:
        errText = CText::tr("Stream Error : Unknown UDP message type 0x%1.").arg(hex(msgType, 2));
        return nullptr;
    }
}
} // namespace

void CUdpDatagram::writeToLittleEndianStream(QDataStream& stream) const
{
    const u8 reserved = 0;
    stream << mReturnPort << static_cast<u8>(msgType()) << mShortCycle << mCheckSum << reserved << mOkCnt;
}

int CUdpDatagram::size() const
{
    return mcHeaderSize;
}

u8 CUdpDatagram::calcCheckSum() const
{
    return static_cast<u8>(sum(mReturnPort) + sum(mOkCnt) + msgType() + mShortCycle);
}

u8 CUdpDatagram::calcCheckSumWithBody() const
{
    const QByteArray buffer = toLittleEndianBuffer();
    return static_cast<u8>(CUdpDatagram::calcCheckSum()
                           + sum(buffer.constData() + mcHeaderSize, buffer.size() - mcHeaderSize));
}

QByteArray CUdpDatagram::toLittleEndianBuffer() const
{
    QByteArray buffer;
    buffer.reserve(size());
    QDataStream stream(&buffer, QIODevice::WriteOnly);
    stream.setByteOrder(QDataStream::LittleEndian);
    writeToLittleEndianStream(stream);
    return buffer;
}

CUdpDatagram* CUdpDatagram::createFromLittleEndianBuffer(const QByteArray& buffer, QString& errText,
                                                         bool integrityCheck)
{
    errText.clear();
    QDataStream stream(buffer);
    stream.setByteOrder(QDataStream::LittleEndian);

    u16 returnPort = 0;
    u8 msgType = 0;
    u8 shortCycle = 0;
    u8 checkSum = 0;
    u8 reserved = 0;
    u32 okCnt = 0;
    CWireReader header(stream, errText);
    header.number(returnPort, "CUdpDatagramImpl::returnPort");
    header.number(msgType, "CUdpDatagramImpl::msgType");
    header.number(shortCycle, "CUdpDatagramImpl::ShortCycle");
    header.number(checkSum, "CUdpDatagramImpl::checkSum");
    header.number(reserved, "CUdpDatagramImpl::Res0");
    header.number(okCnt, "CUdpDatagramImpl::okCnt");
    if (!header.ok())
        return nullptr;

    std::unique_ptr<CUdpDatagram> datagram(createMessage(msgType, stream, errText));
    if (!datagram || !datagram->readFromLittleEndianStream(stream, errText))
        return nullptr;

    if (!stream.atEnd()) {
        const int unread = static_cast<int>(stream.device()->bytesAvailable());
        errText =
            CText::tr("Stream Error : Buffer ( len = %1 ) is too long ! %n Byte(s) are not parsed.", nullptr, unread)
                .arg(buffer.size());
        return nullptr;
    }

    datagram->setReturnPort(returnPort);
    datagram->setOkCnt(okCnt);
    datagram->setShortCycle(shortCycle);
    datagram->setCheckSum(checkSum);

    if (integrityCheck && datagram->calcCheckSum() != checkSum) {
        errText =
            fill(CText::tr("Checksum Error. Checksum is %1 but should be %2."), checkSum, datagram->calcCheckSum());
        return nullptr;
    }
    return datagram.release();
}

void CUdpDatagram::setMaxSendUdpBufferLen(int len)
{
    if (len >= 32 && len <= 1280)
        mMaxSendUdpDataLen = len;
}

QHostAddress CUdpDatagram::plainHost(const QHostAddress& host)
{
    if (host.protocol() != QAbstractSocket::IPv6Protocol)
        return host;
    bool isIpv4 = false;
    const quint32 address = host.toIPv4Address(&isIpv4);
    return isIpv4 ? QHostAddress(address) : host;
}

u8 CUdpDatagram::sum(const void* data, int len) const
{
    const u8* bytes = static_cast<const u8*>(data);
    return len > 0 ? std::accumulate(bytes, bytes + len, u8(0),
                                     [](u8 total, u8 byte) { return static_cast<u8>(total + byte); })
                   : u8(0);
}

bool CUdpDatagram::inStreamStatus(const QDataStream& stream, const QString& label, QString& errText)
{
    if (stream.status() != QDataStream::WriteFailed)
        return CStr::inStreamStatus(stream, label, errText);
    errText = CText::tr("Stream ERROR while reading value \"%1\" : Unexpected error write failed.").arg(label);
    return false;
}

bool CUdpDatagram::readStreamRawData(QDataStream& stream, QByteArray& out, int len, const QString& label,
                                     QString& errText)
{
    const qint64 available = stream.device() ? stream.device()->bytesAvailable() : -1;
    if (available < 0 || len < 0) {
        errText = CText::tr("Stream ERROR while reading value \"%1\": readRawData() returned -1 !").arg(label);
        return false;
    }
    if (len > available) {
        errText = fill(CText::tr("Stream ERROR while reading value \"%1\": %2 Bytes are read from the stream, but %3 "
                                 "should be !"),
                       label, available, len);
        return false;
    }
    out.resize(len);
    stream.readRawData(out.data(), len);
    return true;
}
