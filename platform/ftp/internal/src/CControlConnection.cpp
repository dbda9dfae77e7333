#include "CControlConnection.h"

namespace {
constexpr int cCodeLength = 3;
constexpr qint64 cLongestReply = 1'000'000; // bytes
} // namespace

CControlConnection::CControlConnection(QObject* parent) : QTcpSocket(parent)
{
    connect(this, &QTcpSocket::readyRead, this, &CControlConnection::readReplies);
}

void CControlConnection::connectAnew(const QString& host, quint16 port)
{
    abort();
    mReply.clear();
    mReplyBytes = 0;
    connectToHost(host, port);
}

void CControlConnection::sendLine(const QString& line)
{
    write(line.toUtf8() + "\r\n");
}

void CControlConnection::readReplies()
{
    while (isOpen() && canReadLine()) {
        const QByteArray line = readLine();
        mReplyBytes += line.size();
        if (mReplyBytes > cLongestReply)
            break;
        takeLine(QString::fromUtf8(line));
    }
    if (isOpen() && mReplyBytes + bytesAvailable() > cLongestReply)
        emit endlessReply();
}

// "230-" begins a reply of several lines, and only a line that begins with "230 " ends it.
void CControlConnection::takeLine(QString line)
{
    while (line.endsWith('\n') || line.endsWith('\r'))
        line.chop(1);
    if (line.isEmpty())
        return;
    mReply += mReply.isEmpty() ? line : '\n' + line;
    const QString code = mReply.left(cCodeLength);
    const bool isOneLine = mReply.midRef(cCodeLength, 1) != QLatin1String("-");
    if (isOneLine || line == code || line.startsWith(code + ' ')) {
        mReplyBytes = 0;
        emit reply(code.toInt(), std::exchange(mReply, {}));
    }
}
