#include "CTcpClient.h"

#include "CTcpStreamProcessing.h"

namespace {

constexpr int cRetryIntervalMs = 500;

} // namespace

CTcpClient::CTcpClient(ICLogfile* log, CTcpStreamProcessing* streamProcessor)
    : mLog(log), mStreamProcessor(streamProcessor)
{
    mStreamProcessor->setSocket(&mSocket);
    connect(&mSocket, &QTcpSocket::connected, this, &CTcpClient::onConnected);
    connect(&mSocket, &QTcpSocket::disconnected, this, &CTcpClient::onDisconnected);
    connect(&mSocket, &QTcpSocket::errorOccurred, this, &CTcpClient::onError);
    connect(&mSocket, &QTcpSocket::readyRead, this, &CTcpClient::onReadyRead);

    mRetryTimer.setSingleShot(true);
    mRetryTimer.setInterval(cRetryIntervalMs);
    connect(&mRetryTimer, &QTimer::timeout, this, &CTcpClient::doConnect);
}

CTcpClient::~CTcpClient()
{
    mSocket.disconnect(this); // a connected socket signals while it is destroyed
    mStreamProcessor->setSocket(nullptr);
}

void CTcpClient::connectToServer(quint16 port, QString host)
{
    mHost = std::move(host);
    mPort = port;
    logText(
        mLog, eTraceBlocks,
        fill(tr("CTcpClientThread::connectToServer() : I will connect to server %1:0x%2 ..."), mHost, portText(mPort)));
    if (isConnected()) {
        logText(mLog, eTraceBlocks, tr("CTcpClient::doConnect() : The existing connection will be closed ..."));
        mSocket.abort(); // ends in onDisconnected()
    } else {
        doConnect();
    }
}

void CTcpClient::doConnect()
{
    if (mSocket.state() != QAbstractSocket::UnconnectedState)
        return;
    mAttempting = true;
    mSocket.connectToHost(mHost, mPort);
}

void CTcpClient::onConnected()
{
    logText(mLog, eTraceStart,
            fill(tr("CTcpClient::onConnected() : Connection to server  %1:0x%2 established."), mHost, portText(mPort)));
    mAttempting = false;
    mStreamProcessor->setSocket(&mSocket); // the last connection may have ended in the middle of a block
    emit connectionStateChanged(true);
}

void CTcpClient::onDisconnected()
{
    logText(mLog, eTraceStart, tr("CTcpClient::onDisconnected() : Connection lost from Server !"));
    mRetryTimer.start();
    emit connectionStateChanged(false);
}

// On a connection that was made, onDisconnected() follows.
void CTcpClient::onError()
{
    if (traces(mLog, eTracePasses) || (!mAttempting && traces(mLog, eTraceBlockItems)))
        logText(mLog, fill(tr("CTcpClient::onError() : Error :  %1 !"), mSocket.errorString()));
    if (mAttempting)
        mRetryTimer.start();
}

void CTcpClient::onReadyRead()
{
    logText(mLog, eTraceBlocks, tr("CTcpClient::onReadyRead() : Data available :  !"));
    mStreamProcessor->doProcessing(0);
}
