#include "CDataConnection.h"

#include <cerrno>
#include <utility>

#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int cChunkSize = 256 * 1024;

// The error number; 0 when the connection is made or on its way.
int beginToConnect(int& socket, const QHostAddress& host, quint16 port)
{
    addrinfo hints = {};
    hints.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV;
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* address = nullptr;
    if (::getaddrinfo(qPrintable(host.toString()), QByteArray::number(port).constData(), &hints, &address) != 0)
        return EADDRNOTAVAIL;
    socket = ::socket(address->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const int error = socket >= 0 && ::connect(socket, address->ai_addr, address->ai_addrlen) == 0 ? 0 : errno;
    ::freeaddrinfo(address);
    return error == EINPROGRESS ? 0 : error;
}

} // namespace

CDataConnection::CDataConnection() : mChunk(cChunkSize, Qt::Uninitialized) { }

void CDataConnection::connectToHost(const QHostAddress& host, quint16 port)
{
    if (const int error = beginToConnect(mSocket, host, port))
        QMetaObject::invokeMethod(
            this, [this, error] { end(qt_error_string(error)); }, Qt::QueuedConnection);
    else
        when(QSocketNotifier::Write, &CDataConnection::finishConnecting);
}

void CDataConnection::close()
{
    mHasEnded = true;
    stopWaiting();
    if (mSocket >= 0)
        ::close(std::exchange(mSocket, -1));
}

void CDataConnection::sendUpload()
{
    if (!mHasEnded)
        when(QSocketNotifier::Write, &CDataConnection::send);
}

void CDataConnection::when(QSocketNotifier::Type ready, void (CDataConnection::*step)())
{
    stopWaiting();
    mpNotifier = new QSocketNotifier(mSocket, ready, this);
    connect(mpNotifier, &QSocketNotifier::activated, this, step);
}

// The notifier stays, as our child: this may be its signal.
void CDataConnection::stopWaiting()
{
    if (mpNotifier)
        std::exchange(mpNotifier, nullptr)->setEnabled(false);
}

void CDataConnection::finishConnecting()
{
    int error = 0;
    socklen_t size = sizeof error;
    ::getsockopt(mSocket, SOL_SOCKET, SO_ERROR, &error, &size);
    if (error != 0)
        return end(qt_error_string(error));
    if (isUpload())
        stopWaiting();
    else
        when(QSocketNotifier::Read, &CDataConnection::receive);
    emit connected();
}

void CDataConnection::receive()
{
    const ssize_t count = ::recv(mSocket, mChunk.data(), size_t(mChunk.size()), 0);
    if (count < 0)
        return endUnlessBusy(errno);
    if (count == 0)
        return end();
    emit received(QByteArray::fromRawData(mChunk.constData(), int(count)));
    emit progress(mDone += count, 0);
}

void CDataConnection::send()
{
    const ssize_t count = ::send(mSocket, mUpload->constData() + mDone, size_t(mUpload->size() - mDone), MSG_NOSIGNAL);
    if (count < 0)
        return endUnlessBusy(errno);
    emit progress(mDone += count, mUpload->size());
    if (mDone == mUpload->size())
        end();
}

void CDataConnection::endUnlessBusy(int error)
{
    if (error != EAGAIN && error != EINTR)
        end(qt_error_string(error));
}

void CDataConnection::end(const QString& failure)
{
    if (mHasEnded)
        return;
    close();
    mFailure = failure;
    emit ended();
}
