#include "CControlConnection.h"

namespace {
constexpr int codeLength = 3;
}

CControlConnection::CControlConnection(QObject* parent) : QTcpSocket(parent)
{
    connect(this, &QTcpSocket::readyRead, this, &CControlConnection::readReplies);
}

void CControlConnection::connectAnew(const QString& host, quint16 port)
{
    abort();
    mReply.clear();
    connectToHost(host, port);
}

void CControlConnection::sendLine(const QString& line)
{
    write(line.toUtf8() + "\r\n");
}

// "230-" begins a reply of several lines, and only a line that begins with "230 " ends it.
void CControlConnection::readReplies()
{
    while (isOpen() && canReadLine()) {
        QString line = QString::fromUtf8(readLine());
        while (line.endsWith('\n') || line.endsWith('\r'))
            line.chop(1);
        if (line.isEmpty())
            continue;
        mReply += mReply.isEmpty() ? line : '\n' + line;
        const QString code = mReply.left(codeLength);
        const bool isOneLine = mReply.midRef(codeLength, 1) != QLatin1String("-");
        if (isOneLine || line == code || line.startsWith(code + ' '))
            emit reply(code.toInt(), std::exchange(mReply, {}));
    }
}
