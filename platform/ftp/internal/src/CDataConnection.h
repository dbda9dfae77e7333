// The connection that carries one file or one listing. Its end is the end of the data.
#pragma once

#include <QTcpSocket>

#include <optional>

class CDataConnection : public QTcpSocket
{
    Q_OBJECT

public:
    CDataConnection();

    // Without this the connection receives.
    void setUpload(const QByteArray& data) { mUpload = data; }
    bool isUpload() const { return mUpload.has_value(); }
    void sendUpload(); // and closes behind it

    bool hasEnded() const { return mHasEnded; }
    QString failure() const { return mFailure; } // empty when all went through

signals:
    void received(const QByteArray& bytes); // valid during the call
    void progress(qint64 done, qint64 total);
    void ended();

private:
    void receive();
    void end();

    std::optional<QByteArray> mUpload;
    QByteArray mChunk;
    qint64 mDone = 0;
    bool mHasEnded = false;
    QString mFailure;
};
