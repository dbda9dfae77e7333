// Carries out one file command at a time, in the FTP thread, and gives each exactly one result.
//
//   idle --another host or user, or no connection--> connecting --> running --> idle
//     +-------------------logged in already-----------------------> running --connection lost, once--> connecting
//
// One time-out covers it all.
#pragma once

#include "CTrace.h"
#include "ICFtpClient.h"
#include "QFtp.h"

#include <QBuffer>
#include <QTimer>

#include <mutex>
#include <optional>

struct SFtpResult {
    NZor7Comm::EZor7Error status;
    QByteArray data; // the file, or the text of the failure in a QDataStream
    QList<QUrlInfo> entries;
};

struct SFtpCommand {
    enum EAction { eActGetFile, eActPutFile, eActList, eActRemoveFile, eActRemoveDir, eActMakeDir };

    EAction action;
    QHostAddress host;
    CFTPath::EEntryPoint entryPoint;
    QString name;
    int timeoutMs;
    QByteArray data = {};                                // to upload
    std::function<bool(const SFtpResult&)> deliver = {}; // false when nobody is there to take the result
};

// What other threads may ask about the handler.
struct SFtpStatus {
    std::mutex mutex;
    QHostAddress connectedHost;
    QString text = "No istance of ftp handler !";
};

class CFtpClientHandler : public QObject
{
    Q_OBJECT

public:
    CFtpClientHandler(ICLogfile* log, SFtpStatus& status);

    void execute(SFtpCommand command);
    void setUser(NZor7Comm::EFtpUser aUser);
    void dropConnection(); // a command that runs gets no result

private:
    QString workingDir() const;
    void doConnect();
    void issueCommand();
    int issueAction();

    void done(bool aIsError);
    void stateChanged(int aState);
    void dataTransferProgress(qint64 done, qint64 total);
    void mTimerTimeout();
    void fail(NZor7Comm::EZor7Error status, const QString& text);
    void end(const SFtpResult& result);
    void becomeIdle();
    void clearReceived();

    void createFtp();
    void resetFtp();
    void setStatusText(const QString& text);
    void setConnectedHost(const QHostAddress& host);

    const CTrace mTrace;
    SFtpStatus& mStatus;
    QTimer mTimer;

    std::optional<SFtpCommand> mCommand; // none while idle
    bool mIsConnecting = false;
    bool mMayReconnect = false;
    QBuffer mDownload;
    QList<QUrlInfo> mEntries;

    QString mUserName;
    bool mUserChanged = false;
    QHostAddress mHost;          // of the connection
    std::unique_ptr<QFtp> mpFtp; // last: it writes to mDownload
};
