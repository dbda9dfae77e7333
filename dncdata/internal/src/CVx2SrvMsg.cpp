#include "CVx2SrvMsg.h"

#include "CWire.h"
#include "Fill.h"
#include "MessageLists.h"

#include <QCoreApplication>

CVx2SrvMsg* CVx2SrvMsg::createFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    u32 cmdType = 0;
    CWireReader wire(stream, errText);
    wire.number(cmdType, "CVx2SrvMsg::Cmd");
    if (!wire.ok())
        return nullptr;

    CVx2SrvMsg* message = CVx2SrvMessages::create(static_cast<int>(cmdType));
    if (!message)
        errText = QCoreApplication::translate("CVx2SrvMsg", "Unknown VX2 Server Cmd 0x%1.").arg(hex(cmdType, 8));
    return message;
}

void CVx2SrvMsg::writeToLittleEndianStream(QDataStream& stream) const
{
    CUdpDatagram::writeToLittleEndianStream(stream);
    stream << static_cast<u32>(cmdType());
}

// ---- Error: the status, the rest of the body is zero ----

void CVx2SrvError::writeToLittleEndianStream(QDataStream& stream) const
{
    CVx2SrvMsg::writeToLittleEndianStream(stream);
    QByteArray body(mMaxLen, '\0');
    body[0] = static_cast<char>(mStatus);
    stream.writeRawData(body.constData(), body.size());
}

bool CVx2SrvError::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    QByteArray unused;
    CWireReader wire(stream, errText);
    wire.number(mStatus, "CVx2SrvError::Status");
    wire.fixed(unused, mMaxLen - 1, "CVx2SrvError::mRes0Str");
    return wire.ok();
}

QString CVx2SrvError::msgStr() const
{
    return QStringLiteral("CVx2SrvError");
}

// ---- Ping: the designation in the local 8-bit encoding, filled up with zeros, at least one ----

void CVx2SrvPing::writeToLittleEndianStream(QDataStream& stream) const
{
    CVx2SrvMsg::writeToLittleEndianStream(stream);
    QString text = mDesignation.left(mMaxLen - 1);
    QByteArray body = text.toLocal8Bit();
    while (body.size() >= mMaxLen) { // a character may take several bytes; none is cut in half
        text.chop(1);
        body = text.toLocal8Bit();
    }
    body.truncate(static_cast<int>(qstrnlen(body.constData(), static_cast<uint>(body.size()))));
    body.append(mMaxLen - body.size(), '\0');
    stream.writeRawData(body.constData(), body.size());
}

bool CVx2SrvPing::readFromLittleEndianStream(QDataStream& stream, QString& errText)
{
    QByteArray body;
    CWireReader wire(stream, errText);
    wire.fixed(body, mMaxLen, "CVx2SrvPing::Designation");
    mDesignation = QString::fromLocal8Bit(body.constData()); // a QByteArray ends with a zero
    return wire.ok();
}

QString CVx2SrvPing::msgStr() const
{
    return QStringLiteral("CVx2SrvPing");
}
