// A connection to a server that comes back by itself:
//
//   idle --connectToServer--> connecting --> connected
//                              ^     | error     | lost
//                       500 ms '-- waiting <-----'
#pragma once

#include <QTcpSocket>
#include <QTimer>

class CTcpStreamProcessing;
class ICLogfile;

class CTcpClient : public QObject
{
    Q_OBJECT

public:
    // The stream processor gets what arrives, and must outlive the client.
    CTcpClient(ICLogfile* log, CTcpStreamProcessing* streamProcessor);
    ~CTcpClient() override;

    // A connection that exists is closed; an attempt that is under way goes on.
    void connectToServer(quint16 port, QString host);

    bool isConnected() const { return mSocket.state() == QAbstractSocket::ConnectedState; }
    QString getHost() const { return mHost; }
    quint16 getPort() const { return mPort; }

signals:
    void connectionStateChanged(bool aIsConnected);

private:
    void doConnect();
    void onConnected();
    void onDisconnected();
    void onError();
    void onReadyRead();

    ICLogfile* const mLog;
    CTcpStreamProcessing* const mStreamProcessor;
    QTcpSocket mSocket;
    QTimer mRetryTimer;
    QString mHost;
    quint16 mPort = 0;
    bool mAttempting = false;
};
