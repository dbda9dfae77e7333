// The connection that carries one file or one listing. Its end is the end of the data.
//
// So it matters how it ends, and QTcpSocket reports a reset as an ordinary close: this is the system's own socket.
#pragma once

#include <QHostAddress>
#include <QSocketNotifier>

#include <optional>

class CDataConnection : public QObject
{
    Q_OBJECT

public:
    CDataConnection();
    ~CDataConnection() override { close(); }

    void connectToHost(const QHostAddress& host, quint16 port); // connected() or ended() follows, from the event loop
    void close();                                               // nothing follows

    // Without this the connection receives.
    void setUpload(const QByteArray& data) { mUpload = data; }
    bool isUpload() const { return mUpload.has_value(); }
    void sendUpload(); // and closes behind it

    bool hasEnded() const { return mHasEnded; }
    QString failure() const { return mFailure; } // empty when all went through

signals:
    void connected();
    void received(const QByteArray& bytes); // valid during the call
    void progress(qint64 done, qint64 total);
    void ended();

private:
    void when(QSocketNotifier::Type ready, void (CDataConnection::*step)());
    void stopWaiting();
    void finishConnecting();
    void receive();
    void send();
    void endUnlessBusy(int error);
    void end(const QString& failure = {});

    int mSocket = -1;
    QSocketNotifier* mpNotifier = nullptr;
    std::optional<QByteArray> mUpload;
    QByteArray mChunk;
    qint64 mDone = 0;
    bool mHasEnded = false;
    QString mFailure;
};
