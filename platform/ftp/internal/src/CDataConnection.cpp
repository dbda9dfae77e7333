#include "CDataConnection.h"

namespace {
constexpr int chunkSize = 256 * 1024;
}

CDataConnection::CDataConnection() : mChunk(chunkSize, Qt::Uninitialized)
{
    connect(this, &QTcpSocket::readyRead, this, &CDataConnection::receive);
    connect(this, &QTcpSocket::bytesWritten, this,
            [this](qint64 count) { emit progress(mDone += count, mUpload->size()); });
    connect(this, &QTcpSocket::disconnected, this, &CDataConnection::end);
    connect(this, &QTcpSocket::errorOccurred, this, [this](SocketError error) {
        if (error != RemoteHostClosedError)
            mFailure = errorString();
        end();
    });
}

void CDataConnection::sendUpload()
{
    if (state() != ConnectedState)
        return;
    write(*mUpload);
    disconnectFromHost();
}

void CDataConnection::receive()
{
    while (!isUpload() && isOpen() && bytesAvailable() > 0) {
        const qint64 count = read(mChunk.data(), mChunk.size());
        if (count <= 0)
            return;
        emit received(QByteArray::fromRawData(mChunk.constData(), int(count)));
        emit progress(mDone += count, 0);
    }
}

void CDataConnection::end()
{
    if (std::exchange(mHasEnded, true))
        return;
    receive();
    if (mFailure.isEmpty() && isUpload() && mDone < mUpload->size())
        mFailure = tr("The server closed the data connection too early.");
    emit ended();
}
