// An FTP client (RFC 959) with passive data connections and binary files.
//
// A command is queued and returns its id at once. Commands run in order from the event loop; done() follows the last,
// or the first that fails, which drops those behind it.
#pragma once

#include "QUrlInfo.h"

#include <QObject>

#include <deque>
#include <functional>
#include <memory>

class CControlConnection;
class CDataConnection;
class QIODevice;

class Z7_EXPORT QFtp : public QObject
{
    Q_OBJECT

public:
    enum State { Unconnected = 0, HostLookup = 1, Connecting = 2, Connected = 3, LoggedIn = 4, Closing = 5 };
    enum Error { NoError = 0, UnknownError = 1, HostNotFound = 2, ConnectionRefused = 3, NotConnected = 4 };
    enum TransferType { Binary };

    explicit QFtp(QObject* parent = nullptr);
    ~QFtp() override;

    // A name or password with a line break or a zero in it fails its command: it would begin another.
    int connectToHost(const QString& host, quint16 port = 21);
    int login(const QString& user, const QString& password);
    int close();
    int cd(const QString& directory);
    int list(const QString& directory = {});
    int get(const QString& file, QIODevice* device, TransferType type = Binary);
    int put(const QByteArray& data, const QString& file, TransferType type = Binary);
    int remove(const QString& file);
    int mkdir(const QString& directory);
    int rmdir(const QString& directory);

    // Drops the commands that wait. One that runs fails, and takes the connection with it.
    void abort();

    State state() const { return mState; }
    Error error() const { return mError; } // of the last command; a refusal by the server is UnknownError
    QString errorString() const { return mErrorString; }

signals:
    // A receiver may give commands and abort, but delete the object only with deleteLater().
    void stateChanged(int state); // a lost connection shows here before its command fails
    void commandStarted(int id);
    void commandFinished(int id, bool error);
    void done(bool error);
    void listInfo(const QUrlInfo& entry);
    void dataTransferProgress(qint64 done, qint64 total); // the total of a download isn't known: 0

private:
    using Step = std::function<void()>;
    using ReplyHandler = std::function<void(int code, const QString& text)>;

    struct SCommand {
        int id;
        const char* failure; // how its error text begins
        Step start;
    };

    int enqueue(const char* failure, Step start);
    int enqueueLine(const char* failure, const QString& line);
    void startNext();
    int endCommand();
    void finish();
    void fail(Error error, const QString& reason);

    void setState(State state);
    void connectionLost(Error error, const QString& reason);
    void ask(const QString& line, ReplyHandler handler);
    ReplyHandler onSuccess(Step next);
    void replyReceived(int code, const QString& text);

    CDataConnection& beginTransfer();
    void requestTransfer(const QString& line);
    void openDataConnection(quint16 port, const QString& line);
    void transferReplied(int code, const QString& text);
    void endTransferIfComplete();
    void takeListing(const QByteArray& bytes);

    CControlConnection* const mpControl;
    State mState = Unconnected;
    Error mError = NoError;
    QString mErrorString;

    std::deque<SCommand> mCommands; // the first is the one that runs, if one does
    bool mIsRunning = false;
    int mLastId = 0;
    ReplyHandler mOnReply; // of the line that was sent last

    struct STransfer;
    std::unique_ptr<STransfer> mpTransfer; // while the running command moves data
};
