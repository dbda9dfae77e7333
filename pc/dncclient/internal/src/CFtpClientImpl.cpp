// The FTP client: it turns each operation into a command for its thread.
#include "CDelivery.h"
#include "CFtpClientThread.h"
#include "FtpUsers.h"

#include <QNetworkProxyFactory>

#include <atomic>

using namespace NZor7Comm;

namespace {

void emitResult(const CDelivery<CArrayValueEmitter>& delivery, const SFtpResult& result)
{
    emit delivery->valueAvailabe(result.status, result.data, 0);
}

void emitResult(const CDelivery<CUrlListEmitter>& delivery, const SFtpResult& result)
{
    emit delivery->urlListAvailabe(result.status, result.entries);
}

void emitResult(const CDelivery<CStatusEmitter>& delivery, const SFtpResult& result)
{
    emit delivery->statusAvailabe(result.status, 0);
}

class CFtpClientImpl : public ICFtpClient
{
public:
    explicit CFtpClientImpl(ICLogfile* log) : mThread(log) { }

    void incUseCount() override { mUseCount++; }
    bool decUseCount() override { return --mUseCount < 1; }
    QHostAddress actConnectedHost() override { return mThread.actConnectedHost(); }
    QString statusText() override { return mThread.statusText(); }
    EFtpUser user() override { return mUser; }

    void disconnect() override
    {
        mThread.post([](CFtpClientHandler& handler) { handler.dropConnection(); });
    }

    void setUser(EFtpUser user) override
    {
        if (mUser.exchange(user) != user)
            mThread.post([user](CFtpClientHandler& handler) { handler.setUser(user); });
    }

    void getFile(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName, QObject* target,
                 const char* slot, int timeoutMs) override
    {
        start<CArrayValueEmitter>({ SFtpCommand::eActGetFile, host, entryPoint, fileName, timeoutMs }, target, slot);
    }

    void putFile(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                 const QByteArray& data, QObject* target, const char* slot, int timeoutMs) override
    {
        start<CArrayValueEmitter>({ SFtpCommand::eActPutFile, host, entryPoint, fileName, timeoutMs, data }, target,
                                  slot);
    }

    void listDir(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirName, QObject* target,
                 const char* slot, int timeoutMs) override
    {
        start<CUrlListEmitter>({ SFtpCommand::eActList, host, entryPoint, dirName, timeoutMs }, target, slot);
    }

    void makeDir(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirPath, QObject* target,
                 const char* slot, int timeoutMs) override
    {
        start<CStatusEmitter>({ SFtpCommand::eActMakeDir, host, entryPoint, dirPath, timeoutMs }, target, slot);
    }

    void removeFile(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName, QObject* target,
                    const char* slot, int timeoutMs) override
    {
        start<CStatusEmitter>({ SFtpCommand::eActRemoveFile, host, entryPoint, fileName, timeoutMs }, target, slot);
    }

    void removeDir(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirName, QObject* target,
                   const char* slot, int timeoutMs) override
    {
        start<CStatusEmitter>({ SFtpCommand::eActRemoveDir, host, entryPoint, dirName, timeoutMs }, target, slot);
    }

    EZor7Error getFileBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                               int timeoutMs, QByteArray& data) override
    {
        return await({ SFtpCommand::eActGetFile, host, entryPoint, fileName, timeoutMs }, &SFtpResult::data, data);
    }

    EZor7Error putFileBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                               const QByteArray& data, int timeoutMs) override
    {
        return await({ SFtpCommand::eActPutFile, host, entryPoint, fileName, timeoutMs, data });
    }

    EZor7Error listDirBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirName,
                               int timeoutMs, QList<QUrlInfo>& entries) override
    {
        return await({ SFtpCommand::eActList, host, entryPoint, dirName, timeoutMs }, &SFtpResult::entries, entries);
    }

    EZor7Error makeDirBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirPath,
                               int timeoutMs) override
    {
        return await({ SFtpCommand::eActMakeDir, host, entryPoint, dirPath, timeoutMs });
    }

    EZor7Error removeFileBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& fileName,
                                  int timeoutMs) override
    {
        return await({ SFtpCommand::eActRemoveFile, host, entryPoint, fileName, timeoutMs });
    }

    EZor7Error removeDirBlocking(const QHostAddress& host, CFTPath::EEntryPoint entryPoint, const QString& dirName,
                                 int timeoutMs) override
    {
        return await({ SFtpCommand::eActRemoveDir, host, entryPoint, dirName, timeoutMs });
    }

private:
    template<class Emitter>
    void start(SFtpCommand command, QObject* target, const char* slot)
    {
        command.deliver = [delivery =
                               CDelivery<Emitter>(target, slot, Qt::QueuedConnection)](const SFtpResult& result) {
            if (!delivery.doesTargetExist())
                return false;
            emitResult(delivery, result);
            return true;
        };
        mThread.execute(std::move(command));
    }

    EZor7Error await(const SFtpCommand& command)
    {
        QByteArray unused;
        return await(command, &SFtpResult::data, unused);
    }

    template<class Value>
    EZor7Error await(const SFtpCommand& command, Value SFtpResult::*part, Value& out)
    {
        const std::optional<SFtpResult> result = mThread.executeBlocking(command);
        if (!result)
            return E_CLIENT_TIMEOUT;
        out = (*result).*part;
        return result->status;
    }

    CFtpClientThread mThread;
    std::atomic<EFtpUser> mUser = E_FTP_USER_WB3;
    int mUseCount = 1;
};

} // namespace

ICFtpClient* ICFtpClient::createClient(ICLogfile* log)
{
    QNetworkProxyFactory::setUseSystemConfiguration(false);
    registerMetaTypes();
    return new CFtpClientImpl(log);
}

QMap<EFtpUser, QString> ICFtpClient::availableFtpUser()
{
    QMap<EFtpUser, QString> users;
    for (const char* name : cFtpUserNames)
        users.insert(EFtpUser(users.size()), name);
    return users;
}
