#include "CFtpClientThread.h"

namespace {

constexpr int cBlockingMarginMs = 1000; // for the handler's own time-out to arrive

// What the log calls a blocking call, what it does, and its result; by SFtpCommand::EAction.
constexpr struct {
    const char* call;
    const char* verb;
    const char* result;
} cBlockingNames[] = {
    { "getFileBlocking", "Get File", "fileReadWriteResult" }, { "putFileBlocking", "Put File", "fileReadWriteResult" },
    { "listDirBlocking", "List", "listDirResult" },           { "removeFileBlocking", "Remove", "fileRemoveResult" },
    { "removeDirBlocking", "Remove", "fileRemoveResult" },    { "makeDirBlocking", "Make", "makeDirResult" },
};

QString sizeNote(bool isWanted, const QByteArray& file)
{
    return isWanted ? fill(" Filesize = %1", file.size()) : QString();
}

} // namespace

CFtpClientThread::CFtpClientThread(ICLogfile* log)
    : CHandlerThread({ "CFtpClientThread", "CFtpClientThread", "Ftp handler" }, log),
      mSyncTrace(log, "CFtpBlockingSync", "CFtpBlockingSync::")
{
    startHandler();
}

QHostAddress CFtpClientThread::actConnectedHost()
{
    const std::lock_guard lock(mStatus.mutex);
    return mStatus.connectedHost;
}

QString CFtpClientThread::statusText()
{
    const std::lock_guard lock(mStatus.mutex);
    return mStatus.text;
}

void CFtpClientThread::execute(SFtpCommand command)
{
    post([command = std::move(command)](CFtpClientHandler& handler) mutable { handler.execute(std::move(command)); });
}

std::optional<SFtpResult> CFtpClientThread::executeBlocking(SFtpCommand command)
{
    const std::lock_guard lock(mBlockingMutex);
    const auto& names = cBlockingNames[command.action];
    mSyncTrace(cTraceDebugRequests, "%1() : Host %2: %3 %4%5 with %6 ms timeout.%7", names.call, command.host,
               names.verb, CFTPath::toPath(command.entryPoint), command.name, command.timeoutMs,
               sizeNote(command.action == SFtpCommand::eActPutFile, command.data));

    command.deliver = [this, &names, call = mResult.beginCall()](const SFtpResult& result) {
        mSyncTrace(cTraceDebugRequests, "%1() : Result = %2.", names.result, result.status);
        mResult.put(call, result);
        return true;
    };
    execute(command);

    std::optional<SFtpResult> result = mResult.await(qMax(command.timeoutMs, 0), cBlockingMarginMs);
    if (result) {
        mSyncTrace(cTraceDebugRequests, "%1() : Wakeup with response.%2", names.call,
                   sizeNote(command.action == SFtpCommand::eActGetFile, result->data));
    } else {
        mSyncTrace(cTraceDebugRequests, "%1() : Wakeup with timeout !", names.call);
    }
    return result;
}
