#include "CTcpServerConnList.h"

#include "CTcpServerConnection.h"
#include "TcpTrace.h"

#include <QTimer>

namespace {

constexpr int cRetryIntervalMs = 500;

} // namespace

CTcpServerConnList::CTcpServerConnList(ICLogfile* log, quint16 port) : mLog(log)
{
    if (!mServer.listen(QHostAddress::Any, port)) {
        logText(mLog, fill(tr("CTcpServerConnList ERROR : Unable to start TCP-Server on Port 0x%1 :  %2"),
                           portText(port), mServer.errorString()));
        return;
    }
    logText(mLog, eTraceStart,
            fill(tr("CTcpServerConnList : TCP-Server is listening on Port 0x%1"), portText(mServer.serverPort())));
    connect(&mServer, &QTcpServer::newConnection, this, &CTcpServerConnList::newConnection);
    // Qt accepts nobody any more after an error, such as too many open files.
    connect(&mServer, &QTcpServer::acceptError, this,
            [this] { QTimer::singleShot(cRetryIntervalMs, &mServer, &QTcpServer::resumeAccepting); });
}

CTcpServerConnList::~CTcpServerConnList()
{
    mServer.close();
    logText(mLog, eTraceStart, tr("CTcpServerConnList : TCP-Server is closed."));
    for (CTcpServerConnection* connection : qAsConst(mConnections)) {
        logText(mLog, eTraceStart,
                fill(tr("CTcpServerConnList : deleting connection to host %1"), connection->getClientHost()));
        delete connection;
    }
}

void CTcpServerConnList::newConnection()
{
    QTcpSocket* socket = mServer.nextPendingConnection();
    if (!socket) {
        logText(mLog, tr("CTcpServerConnList ERROR : TCP-Server emits signal newConnection(), but there is no "
                         "connection pending."));
        return;
    }
    CTcpServerConnection* connection = createConnection(socket);
    // Queued, since a socket can't be deleted inside its own signal.
    connect(connection, &CTcpServerConnection::disconnected, this, &CTcpServerConnList::HostDisconnected,
            Qt::QueuedConnection);
    logText(mLog, eTraceStart,
            fill(tr("CTcpServerConnList : New Client connection from host %1."), connection->getClientHost()));
    mConnections.append(connection);
    emit newConnectionCount(mConnections.size());
}

void CTcpServerConnList::HostDisconnected(CTcpServerConnection* apConnection)
{
    if (!mConnections.removeOne(apConnection))
        return;
    logText(mLog, eTraceStart,
            fill(tr("CTcpServerConnList : Disconnected from host %1."), apConnection->getClientHost()));
    delete apConnection;
    emit newConnectionCount(mConnections.size());
}
