// One connection that a server has accepted. A derived class makes telegrams of its data.
#pragma once

#include <QTcpSocket>

#include <memory>

class ICLogfile;

class CTcpServerConnection : public QObject
{
    Q_OBJECT

public:
    // Takes the socket over.
    CTcpServerConnection(QTcpSocket* socket, ICLogfile* log);
    ~CTcpServerConnection() override;

    QString getClientHost() const { return mClientHost; }

signals:
    void disconnected(CTcpServerConnection* apConnection);

protected:
    virtual void readData() = 0;

private:
    void onReadyRead();
    void clientDisconnect();
    void socketError();

    ICLogfile* const mLog;
    const std::unique_ptr<QTcpSocket> mSocket;
    const QString mClientHost;
    bool mReading = false;
    bool mLost = false;
};
