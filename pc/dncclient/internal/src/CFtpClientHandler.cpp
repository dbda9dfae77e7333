#include "CFtpClientHandler.h"

#include "CPath.h"
#include "Desktop.h"
#include "FtpUsers.h"

#include <QDataStream>

using namespace NZor7Comm;

namespace {

constexpr quint16 cFtpPort = 21;
constexpr qint64 cLargestDownload = 2'000'000'000; // a QByteArray ends a little above

// What the log calls each action, by SFtpCommand::EAction.
constexpr struct {
    const char* accepted;
    const char* issued;
    const char* call;
} cActionNames[] = {
    { "getFile", "doGetFile", "get" },       { "putFile", "doPutFile", "put" },
    { "listDir", "doList", "list" },         { "removeFile", "doRemoveFile", "remove" },
    { "removeDir", "doRemoveDir", "rmdir" }, { "makeDir", "doMakeDir", "mkdir" },
};

EZor7Error statusOf(QFtp::Error error)
{
    switch (error) {
    case QFtp::HostNotFound:
        return E_CLIENT_HOST_ADR;
    case QFtp::ConnectionRefused:
        return E_SERVER_ACCESS_DENIED;
    case QFtp::NotConnected:
        return E_CLIENT_NOT_CONNECTED;
    default:
        return E_CLIENT_NOT_IMPL;
    }
}

QByteArray serialised(const QString& text)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << text;
    return bytes;
}

} // namespace

CFtpClientHandler::CFtpClientHandler(ICLogfile* log, SFtpStatus& status)
    : mTrace(log, "CFtpClientHandler", "CFtpClientImpl::"), mStatus(status)
{
    setStatusText({});
    setUser(E_FTP_USER_WB3);
    mDownload.open(QIODevice::WriteOnly);
    mTimer.setSingleShot(true);
    mTimer.setTimerType(Qt::PreciseTimer);
    connect(&mTimer, &QTimer::timeout, this, &CFtpClientHandler::mTimerTimeout);
    createFtp();
}

void CFtpClientHandler::setUser(EFtpUser aUser)
{
    if (size_t(aUser) >= cFtpUserNames.size())
        return;
    mUserName = cFtpUserNames[size_t(aUser)];
    mUserChanged = true;
}

// ---- The way of a command ----

void CFtpClientHandler::execute(SFtpCommand command)
{
    if (mCommand) {
        command.deliver({ E_SERVER_BUSY, serialised(tr("Another command is still running !")), {} });
        return;
    }
    mCommand = std::move(command);
    if (mCommand->action == SFtpCommand::eActList) {
        mTrace(cTraceFtp, "listDir() Host = %1, workingDir = \"%2\", timeout = %3", mCommand->host, workingDir(),
               mCommand->timeoutMs);
    } else {
        mTrace(cTraceFtp, "%1() Host = %2, workingDir = \"%3\", File = \"%4\", timeout = %5",
               cActionNames[mCommand->action].accepted, mCommand->host, workingDir(), mCommand->name,
               mCommand->timeoutMs);
    }
    mTimer.start(qMax(mCommand->timeoutMs, 0));

    // Only a connection that has stood idle may have gone stale unnoticed.
    mMayReconnect = mpFtp->state() == QFtp::LoggedIn && mHost == mCommand->host && !mUserChanged;
    if (mMayReconnect)
        issueCommand();
    else
        doConnect();
}

QString CFtpClientHandler::workingDir() const
{
    const QString base = CFTPath::toPath(mCommand->entryPoint);
    return mCommand->action == SFtpCommand::eActList ? base + CPath::removePathSeparatorAtStart(mCommand->name) : base;
}

void CFtpClientHandler::doConnect()
{
    QString error;
    const std::optional<QString> password = readFtpPassword(mUserName, error);
    if (!password) {
        mTrace.always("doConnect() ERROR : %1", error);
        return fail(E_CLIENT_INIT, error);
    }
    mIsConnecting = true;
    mUserChanged = false;
    mHost = mCommand->host;
    if (mpFtp->state() != QFtp::Unconnected)
        mTrace(cTraceFtpSteps, "doConnect() CmdId %1 : close()", mpFtp->close());
    mTrace(cTraceFtpSteps, "doConnect() CmdId %1 : connectToHost(%2)", mpFtp->connectToHost(mHost.toString(), cFtpPort),
           mHost);
    mTrace(cTraceFtpSteps, "doConnect() CmdId %1 : login(User=%2)", mpFtp->login(mUserName, *password), mUserName);
}

void CFtpClientHandler::issueCommand()
{
    mIsConnecting = false;
    const auto& names = cActionNames[mCommand->action];
    const int cdId = mpFtp->cd(workingDir());
    mTrace(cTraceFtpSteps, "%1() CmdId %2 : cd(\"%3\")", names.issued, cdId, workingDir());
    const int id = issueAction();
    const QString argument = mCommand->action == SFtpCommand::eActList ? QString() : '"' + mCommand->name + '"';
    mTrace(cTraceFtpSteps, "%1() CmdId %2 : %3(%4)", names.issued, id, names.call, argument);
}

int CFtpClientHandler::issueAction()
{
    const QString& name = mCommand->name;
    switch (mCommand->action) {
    case SFtpCommand::eActGetFile:
        return mpFtp->get(name, &mDownload, QFtp::Binary);
    case SFtpCommand::eActPutFile:
        return mpFtp->put(mCommand->data, name, QFtp::Binary);
    case SFtpCommand::eActList:
        return mpFtp->list();
    case SFtpCommand::eActRemoveFile:
        return mpFtp->remove(name);
    case SFtpCommand::eActRemoveDir:
        return mpFtp->rmdir(name);
    case SFtpCommand::eActMakeDir:
        return mpFtp->mkdir(name);
    }
    Q_UNREACHABLE();
}

void CFtpClientHandler::done(bool aIsError)
{
    mTrace(cTraceFtp, "done(error = %1)", trueOrFalse(aIsError));
    if (aIsError) {
        mTrace(cTraceFtpSteps, "getFtpError() : error = %1 ->\"%2\"", int(mpFtp->error()), mpFtp->errorString());
        return fail(statusOf(mpFtp->error()), mpFtp->errorString());
    }
    setStatusText(tr("Ok."));
    if (mIsConnecting)
        issueCommand();
    else
        end({ E_NONE, mDownload.data(), mEntries });
}

void CFtpClientHandler::stateChanged(int aState)
{
    setConnectedHost(aState == QFtp::Connected || aState == QFtp::LoggedIn ? mHost : QHostAddress());
    if (aState != QFtp::Unconnected || !mCommand || !std::exchange(mMayReconnect, false))
        return;
    mTrace(cTraceFtp, "Connection lost !!! I will retry the the command with a new FTP connection...");
    resetFtp();
    clearReceived();
    doConnect();
}

void CFtpClientHandler::dataTransferProgress(qint64 done, qint64 total)
{
    mTrace(cTraceFtpData, "dataTransferProgress(done = %1, total = %2)", done, total);
    Desktop::preferLargePages(mDownload.data().constData(), size_t(mDownload.data().capacity()));
    if (mDownload.size() > cLargestDownload) {
        resetFtp();
        fail(E_CLIENT_NOT_IMPL, tr("The file is too large to be held in memory."));
    }
}

void CFtpClientHandler::mTimerTimeout()
{
    mTrace(cTraceFtp, "mTimerTimeout() : Action will be cancelled !");
    setStatusText(tr("Timeout. Action will be cancelled !"));
    resetFtp();
    end({ E_CLIENT_TIMEOUT, serialised(tr("Timeout !")), mEntries });
}

void CFtpClientHandler::fail(EZor7Error status, const QString& text)
{
    setStatusText(text);
    end({ status, serialised(text), mEntries });
}

void CFtpClientHandler::end(const SFtpResult& result)
{
    if (!mCommand->deliver(result)) {
        mTrace.always("%1() CallBack target does not exist anymore !",
                      result.status == E_NONE ? "done" : "emitErrorResult");
    }
    becomeIdle();
}

void CFtpClientHandler::becomeIdle()
{
    mTimer.stop();
    mCommand.reset();
    clearReceived();
}

void CFtpClientHandler::clearReceived()
{
    mDownload.buffer().clear();
    mDownload.seek(0);
    mEntries.clear();
}

// ---- The connection ----

void CFtpClientHandler::dropConnection()
{
    resetFtp();
    becomeIdle();
}

void CFtpClientHandler::createFtp()
{
    mpFtp = std::make_unique<QFtp>();
    const QFtp* const ftp = mpFtp.get();
    connect(ftp, &QFtp::done, this, &CFtpClientHandler::done);
    connect(ftp, &QFtp::stateChanged, this, &CFtpClientHandler::stateChanged);
    connect(ftp, &QFtp::dataTransferProgress, this, &CFtpClientHandler::dataTransferProgress);
    connect(ftp, &QFtp::listInfo, this, [this](const QUrlInfo& entry) {
        mEntries += entry;
        mTrace(cTraceFtpData, "listInfo(\"%1\")", entry.name());
    });
    connect(ftp, &QFtp::commandStarted, this,
            [this](int id) { mTrace(cTraceFtpSteps, "commandStarted(id = %1)", id); });
    connect(ftp, &QFtp::commandFinished, this, [this](int id, bool isError) {
        mTrace(cTraceFtpSteps, "commandFinished(id = %1, error = %2)", id, trueOrFalse(isError));
    });
}

void CFtpClientHandler::resetFtp()
{
    QFtp* const old = mpFtp.release();
    old->disconnect(this);
    old->abort();
    old->close();
    old->deleteLater(); // this may be one of its signals
    setConnectedHost({});
    createFtp();
}

void CFtpClientHandler::setStatusText(const QString& text)
{
    const std::lock_guard lock(mStatus.mutex);
    mStatus.text = text;
}

void CFtpClientHandler::setConnectedHost(const QHostAddress& host)
{
    if (host.isNull())
        mTrace(cTraceFtpSteps, "Act connected Host is cleard.");
    else
        mTrace(cTraceFtpSteps, "Act connected Host = %1", host);
    const std::lock_guard lock(mStatus.mutex);
    mStatus.connectedHost = host;
}
