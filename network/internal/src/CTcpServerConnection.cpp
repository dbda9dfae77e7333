#include "CTcpServerConnection.h"

#include "TcpTrace.h"

#include <QHostAddress>

CTcpServerConnection::CTcpServerConnection(QTcpSocket* socket, ICLogfile* log)
    : mLog(log),
      mSocket(socket),
      mClientHost(fill(QStringLiteral("%1:0x%2"), socket->peerAddress().toString(), portText(socket->peerPort())))
{
    connect(socket, &QTcpSocket::readyRead, this, &CTcpServerConnection::onReadyRead);
    connect(socket, &QTcpSocket::disconnected, this, &CTcpServerConnection::clientDisconnect);
    connect(socket, &QTcpSocket::errorOccurred, this, &CTcpServerConnection::socketError);
}

CTcpServerConnection::~CTcpServerConnection()
{
    mSocket->disconnect(this); // a connected socket signals while it is destroyed
}

// The host program may run an event loop of its own while it answers, a dialog for instance. The connection must not be
// deleted under it, so its loss is only told afterwards.
void CTcpServerConnection::onReadyRead()
{
    mReading = true;
    readData();
    mReading = false;
    if (mLost)
        emit disconnected(this);
}

void CTcpServerConnection::clientDisconnect()
{
    mLost = true;
    if (!mReading)
        emit disconnected(this);
}

void CTcpServerConnection::socketError()
{
    logText(mLog, fill(tr("CTcpServerConnection Socket ERROR : %1"), mSocket->errorString()));
}
