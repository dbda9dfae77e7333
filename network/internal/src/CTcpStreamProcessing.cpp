#include "CTcpStreamProcessing.h"

#include <QDeadlineTimer>
#include <QHostAddress>
#include <QTcpSocket>
#include <QtEndian>

namespace {

constexpr int cFieldSize = sizeof(u32); // of magic number, block length and type
constexpr int cStreamVersion = QDataStream::Qt_4_2;
constexpr int cBlockTimeoutMs = 2000;
constexpr unsigned int cAlways = 0;

} // namespace

CTcpStreamProcessing::CTcpStreamProcessing(ICLogfile* log, u32 magic, QString name)
    : mLog(log), mMagic(magic), mName(std::move(name)), mSendStream(&mSendBuffer)
{
    mSendBuffer.open(QIODevice::WriteOnly);
    mSendStream.setVersion(cStreamVersion);
}

void CTcpStreamProcessing::setSocket(QTcpSocket* socket)
{
    mSocket = socket;
    mState = eHunting;
}

// Sending

QDataStream& CTcpStreamProcessing::prepareOutputStream(u32 type)
{
    mSendBuffer.seek(0);
    mSendBuffer.buffer().resize(0);
    mSendStream.resetStatus();
    return mSendStream << mMagic << qint32(0) << type;
}

bool CTcpStreamProcessing::sendStream(int msecs)
{
    QByteArray& block = mSendBuffer.buffer();
    qToBigEndian<qint32>(block.size() - 2 * cFieldSize, block.data() + cFieldSize);
    return send("sendStream", block.constData(), block.size(), msecs);
}

bool CTcpStreamProcessing::sendBlock(const char* data, qint64 len, int msecs)
{
    return send("sendBlock", data, len, msecs);
}

bool CTcpStreamProcessing::send(const char* operation, const char* data, qint64 length, int msecs)
{
    const auto fail = [&](const char* text, auto... values) {
        trace(cAlways, text, operation, values...);
        return false;
    };
    if (!mSocket)
        return fail(QT_TR_NOOP("%1::%2() ERROR : There is no instance of QTcpSocket !"));
    if (mSocket->state() != QAbstractSocket::ConnectedState)
        return fail(QT_TR_NOOP("%1::%2() ERROR : The socket is not connected !"));
    const qint64 written = mSocket->write(data, length);
    if (written < length)
        return fail(QT_TR_NOOP("%1::%2() ERROR : %3 bytes of data should be written, but only %4 are written."), length,
                    written);
    if (msecs <= 0)
        return true;

    // One wait ends as soon as any bytes have gone.
    for (const QDeadlineTimer deadline(msecs); mSocket->bytesToWrite() > 0;) {
        if (!mSocket->waitForBytesWritten(static_cast<int>(deadline.remainingTime())))
            return fail(QT_TR_NOOP("%1::%2() ERROR : Timeout while sending %3 bytes of data to host."), length);
    }
    trace(eTraceBlocks, QT_TR_NOOP("%1::%2() : Data block of %3 bytes sent to host %4:0x%5."), operation, length,
          mSocket->peerAddress().toString(), portText(mSocket->peerPort()));
    return true;
}

// Receiving

int CTcpStreamProcessing::doProcessing(int msecs)
{
    if (!mSocket)
        return 0;
    trace(eTracePasses, QT_TR_NOOP("%1 doProcessing(%2) : %3 Bytes are available."), msecs, mSocket->bytesAvailable());
    int telegrams = 0;
    const bool worthLooking = msecs > 0 || mSocket->bytesAvailable() > 0;
    while (worthLooking) {
        abandonOverdueBlock();
        if (traces(mLog, eTracePasses) || (mState != eHunting && traces(mLog, eTraceBytes)))
            trace(cAlways, QT_TR_NOOP("%1 doProcessing() : RecState = %2"), mState);
        if (!waitForDataAvailable(bytesNeeded(), msecs))
            break;
        if (mState < eLength) {
            readMagicByte();
        } else if (mState == eLength) {
            readBlockLength();
        } else {
            readBlock();
            ++telegrams;
        }
    }
    trace(eTracePassEnd, QT_TR_NOOP("%1 doProcessing() : Leaving ... %2 Telegrams handled. %3 Bytes still available."),
          telegrams, mSocket->bytesAvailable());
    return telegrams;
}

void CTcpStreamProcessing::abandonOverdueBlock()
{
    if (mState == eHunting || !mBlockTimer.hasExpired(cBlockTimeoutMs))
        return;
    mState = eHunting;
    trace(eTraceBlocks, QT_TR_NOOP("%1 doProcessing() : Block timeout -> Back to wait for magic number."));
}

qint64 CTcpStreamProcessing::bytesNeeded() const
{
    if (mState < eLength)
        return 1;
    return mState == eLength ? cFieldSize : mBlockLength;
}

bool CTcpStreamProcessing::waitForDataAvailable(qint64 count, int msecs)
{
    const qint64 available = mSocket->bytesAvailable();
    if (available >= count)
        return true;
    if (msecs > 0) {
        if (mSocket->waitForReadyRead(msecs)) {
            if (mSocket->bytesAvailable() >= count)
                return true;
        } else if (mSocket->error() != QAbstractSocket::SocketTimeoutError) {
            trace(cAlways, QT_TR_NOOP("%1 waitForDataAvailable() : ERROR while reading data : %2 . "),
                  mSocket->errorString());
        }
    }
    const bool worthTelling = msecs <= 0 || mSocket->bytesAvailable() > 0;
    if ((worthTelling && traces(mLog, eTraceBlockItems)) || (msecs > 0 && traces(mLog, eTracePasses)))
        trace(cAlways, QT_TR_NOOP("%1 waitForDataAvailable() : %2 bytes are needed but only %3 are available."), count,
              available);
    return false;
}

// A byte that breaks the match is dropped, even if it could begin a new magic number.
void CTcpStreamProcessing::readMagicByte()
{
    char byte = 0;
    mSocket->getChar(&byte);
    const u8 received = static_cast<u8>(byte);
    const int position = mState + 1;
    const u8 expected = static_cast<u8>(mMagic >> 8 * (cFieldSize - position));
    if (received != expected) {
        mState = eHunting;
        if (traces(mLog, eTraceBytes)) {
            trace(cAlways,
                  QT_TR_NOOP("%1 doProcessing() : Error while reading byte %2 of magic number. 0x%3 expected, but 0x%4 "
                             "received."),
                  position, hex(expected, 2), hex(received, 2));
        }
        return;
    }
    if (mState == eHunting)
        mBlockTimer.start();
    mState = position;
    if (mState == eLength)
        trace(eTraceBlocks, QT_TR_NOOP("%1 doProcessing() : Magic number read-> Datablock starts."));
    else
        trace(eTraceBytes, QT_TR_NOOP("%1 doProcessing() : Byte %2 of magic number read."), position);
}

// Nothing is reserved for the block: whatever the peer claims, memory grows only with what it sends.
void CTcpStreamProcessing::readBlockLength()
{
    QDataStream(mSocket) >> mBlockLength;
    if (mBlockLength < cFieldSize) {
        mState = eHunting;
        trace(eTraceBlockItems,
              QT_TR_NOOP("%1 doProcessing() : Error while reading blocklength. -> Back to wait for magic number."));
        return;
    }
    mState = eBlock;
    trace(eTraceBlockItems, QT_TR_NOOP("%1 doProcessing() : Datablock length = %2."), mBlockLength);
}

void CTcpStreamProcessing::readBlock()
{
    mState = eHunting;
    trace(eTraceBlocks, QT_TR_NOOP("%1 doProcessing() : Data block of %2 bytes received."), mBlockLength);
    u32 type = 0;
    QDataStream(mSocket) >> type;
    trace(eTraceBlocks, QT_TR_NOOP("%1 doProcessing() : Telegram type %2 received."), type);

    const QByteArray payload = mSocket->read(mBlockLength - cFieldSize);
    QDataStream stream(payload);
    stream.setVersion(cStreamVersion);
    dataReceived(type, payload.size(), stream);
}

bool CTcpStreamProcessing::dataReceived(u32 type, int, QDataStream&)
{
    trace(cAlways, QT_TR_NOOP("%1 dataReceived() ERROR : Telegram of unknown type %2 received from host."), type);
    return false;
}
