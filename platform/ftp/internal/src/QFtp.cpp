// Each command is a chain of lines: ask() sends one and names what is to happen with its reply.
//
// Every signal may come back as an abort(), so nothing is taken for granted behind an emit.
#include "QFtp.h"

#include "CControlConnection.h"
#include "CDataConnection.h"

#include <QHostAddress>
#include <QRegularExpression>

namespace {

constexpr int cNeedPassword = 331;
constexpr int cServiceClosing = 421;
constexpr int cLongestListingLine = 1'000'000; // bytes

bool isPreliminary(int code)
{
    return code / 100 == 1;
}

bool isSuccess(int code)
{
    return code / 100 == 2;
}

// From "227 Entering Passive Mode (10,0,0,2,195,80)" or "229 Entering Extended Passive Mode (|||50000|)"; else 0.
quint16 passivePort(const QString& reply)
{
    static const QRegularExpression cPort(R"((?:\d+,){4}(\d{1,3}),(\d{1,3})|\|\|\|(\d{1,5})\|)");
    const QRegularExpressionMatch match = cPort.match(reply);
    const int number = match.captured(1).toInt() * 256 + match.captured(2).toInt() + match.captured(3).toInt();
    return number <= 0xFFFF ? quint16(number) : 0;
}

} // namespace

// A transfer is over when the last reply has come and the data connection has ended. Either may be first.
struct QFtp::STransfer {
    ~STransfer()
    {
        data->disconnect();
        data->close();
        data->deleteLater(); // it may be in the middle of a signal
    }

    CDataConnection* const data = new CDataConnection;
    bool isRequested = false; // the server has been told what to move
    bool isAccepted = false;  // and has begun
    int lastCode = 0;         // of the reply that ends the transfer, once it has come
    QString lastReply;
    QByteArray listing; // the line that isn't complete yet
};

QFtp::QFtp(QObject* parent) : QObject(parent), mpControl(new CControlConnection(this))
{
    connect(mpControl, &CControlConnection::reply, this, &QFtp::replyReceived);
    connect(mpControl, &CControlConnection::endlessReply, this,
            [this] { connectionLost(NotConnected, tr("A reply of the server has no end.")); });
    connect(mpControl, &QTcpSocket::hostFound, this, [this] { setState(Connecting); });
    connect(mpControl, &QTcpSocket::connected, this, [this] { setState(Connected); });
    connect(mpControl, &QTcpSocket::errorOccurred, this, [this](QAbstractSocket::SocketError error) {
        connectionLost(error == QAbstractSocket::HostNotFoundError        ? HostNotFound
                       : error == QAbstractSocket::ConnectionRefusedError ? ConnectionRefused
                                                                          : NotConnected,
                       mpControl->errorString());
    });
}

QFtp::~QFtp()
{
    mpControl->disconnect(this);
}

// ---- Commands ----

int QFtp::connectToHost(const QString& host, quint16 port)
{
    return enqueue(QT_TR_NOOP("Connecting failed"), [=] {
        setState(HostLookup);
        if (!mIsRunning)
            return;
        mOnReply = onSuccess([this] { finish(); }); // the greeting
        mpControl->connectAnew(host, port);
    });
}

int QFtp::login(const QString& user, const QString& password)
{
    const ReplyHandler loggedIn = onSuccess([this] {
        setState(LoggedIn);
        finish();
    });
    return enqueue(QT_TR_NOOP("The login failed"), [=] {
        ask("USER " + user, [=](int code, const QString& text) {
            if (code == cNeedPassword)
                ask("PASS " + password, loggedIn);
            else
                loggedIn(code, text);
        });
    });
}

// Doesn't wait for the server's farewell: it may be closed because the server no longer answers.
int QFtp::close()
{
    return enqueue(QT_TR_NOOP("Closing failed"), [this] {
        if (mState != Unconnected) {
            const QSignalBlocker expected(mpControl);
            mpControl->sendLine("QUIT");
            mpControl->flush();
            mpControl->abort();
            setState(Closing);
            setState(Unconnected);
        }
        finish();
    });
}

int QFtp::cd(const QString& directory)
{
    return enqueueLine(QT_TR_NOOP("Changing the directory failed"), "CWD " + directory);
}

int QFtp::remove(const QString& file)
{
    return enqueueLine(QT_TR_NOOP("Removing the file failed"), "DELE " + file);
}

int QFtp::mkdir(const QString& directory)
{
    return enqueueLine(QT_TR_NOOP("Making the directory failed"), "MKD " + directory);
}

int QFtp::rmdir(const QString& directory)
{
    return enqueueLine(QT_TR_NOOP("Removing the directory failed"), "RMD " + directory);
}

int QFtp::list(const QString& directory)
{
    return enqueue(QT_TR_NOOP("The listing failed"), [=] {
        CDataConnection& data = beginTransfer();
        connect(&data, &CDataConnection::received, this, &QFtp::takeListing);
        requestTransfer(directory.isEmpty() ? "LIST" : "LIST " + directory);
    });
}

int QFtp::get(const QString& file, QIODevice* device, TransferType)
{
    return enqueue(QT_TR_NOOP("The download failed"), [=] {
        CDataConnection& data = beginTransfer();
        connect(&data, &CDataConnection::received, this, [=](const QByteArray& bytes) {
            if (device->write(bytes.constData(), bytes.size()) != bytes.size())
                connectionLost(UnknownError, device->errorString()); // the replies that are still due would confuse
        });
        requestTransfer("RETR " + file);
    });
}

int QFtp::put(const QByteArray& data, const QString& file, TransferType)
{
    return enqueue(QT_TR_NOOP("The upload failed"), [=] {
        beginTransfer().setUpload(data);
        requestTransfer("STOR " + file);
    });
}

void QFtp::abort()
{
    if (mIsRunning)
        connectionLost(UnknownError, tr("Aborted."));
    else
        mCommands.clear();
}

// ---- The queue ----

int QFtp::enqueue(const char* failure, Step start)
{
    mCommands.push_back({ ++mLastId, failure, std::move(start) });
    QMetaObject::invokeMethod(this, &QFtp::startNext, Qt::QueuedConnection);
    return mLastId;
}

int QFtp::enqueueLine(const char* failure, const QString& line)
{
    return enqueue(failure, [=] { ask(line, onSuccess([this] { finish(); })); });
}

void QFtp::startNext()
{
    if (mIsRunning || mCommands.empty())
        return;
    mIsRunning = true;
    mError = NoError;
    mErrorString.clear();
    const SCommand command = mCommands.front();
    emit commandStarted(command.id);
    if (mIsRunning)
        command.start();
}

int QFtp::endCommand()
{
    const int id = mCommands.front().id;
    mCommands.pop_front();
    mIsRunning = false;
    mOnReply = nullptr;
    mpTransfer.reset();
    return id;
}

void QFtp::finish()
{
    if (!mIsRunning)
        return;
    const bool isLast = mCommands.size() == 1;
    emit commandFinished(endCommand(), false);
    if (!mCommands.empty())
        QMetaObject::invokeMethod(this, &QFtp::startNext, Qt::QueuedConnection);
    else
        emit done(!isLast); // the others were aborted just now
}

void QFtp::fail(Error error, const QString& reason)
{
    if (!mIsRunning)
        return;
    mError = error;
    mErrorString = tr(mCommands.front().failure) + ": " + reason;
    const int id = endCommand();
    mCommands.clear();
    emit commandFinished(id, true);
    emit done(true);
}

// ---- The control connection ----

void QFtp::setState(State state)
{
    if (std::exchange(mState, state) != state)
        emit stateChanged(state);
}

void QFtp::connectionLost(Error error, const QString& reason)
{
    mpTransfer.reset();
    mpControl->abort();
    setState(Unconnected);
    fail(error, reason);
}

void QFtp::ask(const QString& line, ReplyHandler handler)
{
    if (mState != Connected && mState != LoggedIn)
        return fail(NotConnected, tr("There is no connection."));
    if (line.contains('\r') || line.contains('\n') || line.contains(QChar::Null))
        return fail(UnknownError, tr("A name must hold no line break and no zero."));
    mOnReply = std::move(handler);
    mpControl->sendLine(line);
}

QFtp::ReplyHandler QFtp::onSuccess(Step next)
{
    return [=](int code, const QString& text) {
        if (isSuccess(code))
            next();
        else if (!isPreliminary(code))
            fail(UnknownError, text);
    };
}

void QFtp::replyReceived(int code, const QString& text)
{
    if (code == cServiceClosing)
        return connectionLost(NotConnected, text);
    if (const ReplyHandler handler = mOnReply) // a copy, since it puts the next in its place
        handler(code, text);
}

// ---- Transfers ----

CDataConnection& QFtp::beginTransfer()
{
    mpTransfer = std::make_unique<STransfer>();
    connect(mpTransfer->data, &CDataConnection::progress, this, &QFtp::dataTransferProgress);
    connect(mpTransfer->data, &CDataConnection::ended, this, &QFtp::endTransferIfComplete);
    return *mpTransfer->data;
}

void QFtp::requestTransfer(const QString& line)
{
    const ReplyHandler passive = [=](int code, const QString& text) {
        const quint16 port = isSuccess(code) ? passivePort(text) : 0;
        if (port == 0)
            return fail(UnknownError, text);
        openDataConnection(port, line);
    };
    const bool isIPv6 = mpControl->peerAddress().protocol() == QAbstractSocket::IPv6Protocol;
    ask("TYPE I", onSuccess([=] { ask(isIPv6 ? "EPSV" : "PASV", passive); }));
}

// To the host that we talk to, whichever the server names: behind a router it doesn't know its address, and it has no
// business sending us elsewhere.
void QFtp::openDataConnection(quint16 port, const QString& line)
{
    mOnReply = nullptr;
    connect(mpTransfer->data, &CDataConnection::connected, this, [=] {
        mpTransfer->isRequested = true;
        ask(line, [this](int code, const QString& text) { transferReplied(code, text); });
    });
    mpTransfer->data->connectToHost(mpControl->peerAddress(), port);
}

void QFtp::transferReplied(int code, const QString& text)
{
    CDataConnection& data = *mpTransfer->data;
    if (isPreliminary(code)) {
        if (!std::exchange(mpTransfer->isAccepted, true) && data.isUpload())
            data.sendUpload();
        return;
    }
    if (!isSuccess(code) && (!mpTransfer->isAccepted || data.isUpload()))
        return fail(UnknownError, text); // no data are on their way to us
    if (!mpTransfer->isAccepted && data.isUpload())
        return fail(UnknownError, text); // done, it says, and has taken nothing
    mOnReply = nullptr;
    mpTransfer->lastCode = code;
    mpTransfer->lastReply = text;
    endTransferIfComplete();
}

void QFtp::endTransferIfComplete()
{
    const CDataConnection& data = *mpTransfer->data;
    if (!data.hasEnded())
        return;
    if (!mpTransfer->isRequested)
        return fail(UnknownError, data.failure());
    if (mpTransfer->lastReply.isEmpty())
        return;
    if (!isSuccess(mpTransfer->lastCode))
        return fail(UnknownError, mpTransfer->lastReply);
    if (!data.failure().isEmpty())
        return fail(UnknownError, data.failure());
    if (!mpTransfer->listing.isEmpty())
        takeListing("\n");
    finish();
}

void QFtp::takeListing(const QByteArray& bytes)
{
    QByteArrayList lines = (mpTransfer->listing + bytes).split('\n');
    mpTransfer->listing = lines.takeLast();
    if (mpTransfer->listing.size() > cLongestListingLine)
        return connectionLost(UnknownError, tr("A line of the listing has no end."));
    for (QByteArray& line : lines) {
        if (line.endsWith('\r'))
            line.chop(1);
        const QUrlInfo entry = QUrlInfo::fromListing(QString::fromUtf8(line));
        if (entry.isValid() && mpTransfer)
            emit listInfo(entry);
    }
}
