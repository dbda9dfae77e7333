// A TCP server on one port, with the connections that it has accepted.
#pragma once

#include <QTcpServer>

class CTcpServerConnection;
class ICLogfile;

class CTcpServerConnList : public QObject
{
    Q_OBJECT

public:
    // Listens on all addresses from now on, or never.
    CTcpServerConnList(ICLogfile* log, quint16 port);
    ~CTcpServerConnList() override;

    bool isListening() const { return mServer.isListening(); }
    int getClientCnt() const { return mConnections.size(); }

signals:
    void newConnectionCount(int aClientCnt);

protected:
    virtual CTcpServerConnection* createConnection(QTcpSocket* socket) = 0;

    ICLogfile* const mLog;
    QList<CTcpServerConnection*> mConnections; // owned, the oldest first

private:
    void newConnection();
    void HostDisconnected(CTcpServerConnection* apConnection);

    QTcpServer mServer;
};
