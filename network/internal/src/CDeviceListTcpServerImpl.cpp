// The server of the device-list service. The road of a request:
//
//   socket -> CDeviceListTcpServerConn -> newDevListRequest(transmitter) -> host program
//          <-                          <- transmitter->sendDeviceListList() <-'
#include "ICDeviceListTcpServer.h"

#include "CTcpServerConnList.h"
#include "CTcpServerConnection.h"
#include "CTcpStreamProcessing.h"
#include "DeviceListTelegrams.h"

#include <QPointer>

namespace {

class CDeviceListTcpServerImpl;

class CDeviceListTcpServerConn final : public CTcpServerConnection, private CTcpStreamProcessing
{
public:
    CDeviceListTcpServerConn(QTcpSocket* socket, ICLogfile* log, CDeviceListTcpServerImpl& server)
        : CTcpServerConnection(socket, log),
          CTcpStreamProcessing(log, cDeviceListMagic, QStringLiteral("DeviceListTcpServer")),
          mServer(server)
    {
        setSocket(socket);
    }

    template<typename Payload>
    bool sendTelegram(ETelegram type, const Payload& payload)
    {
        prepareOutputStream(type) << payload;
        return sendStream(0);
    }

private:
    void readData() override { doProcessing(0); }
    bool dataReceived(u32 type, int length, QDataStream& stream) override;

    CDeviceListTcpServerImpl& mServer;
};

class CDeviceListTransmitterImpl final : public ICDeviceListTransmitter
{
public:
    explicit CDeviceListTransmitterImpl(CDeviceListTcpServerConn* connection) : mConnection(connection) { }

    bool sendDeviceListList(const QList<CDeviceList>& lists) override
    {
        return mConnection && mConnection->sendTelegram(eDeviceListList, lists);
    }

private:
    QPointer<CDeviceListTcpServerConn> mConnection;
};

class CDeviceListTcpServerConnList final : public CTcpServerConnList
{
public:
    CDeviceListTcpServerConnList(ICLogfile* log, quint16 port, CDeviceListTcpServerImpl& server)
        : CTcpServerConnList(log, port), mServer(server)
    {
    }

    template<typename Payload>
    void sendToAll(ETelegram type, const Payload& payload)
    {
        for (CTcpServerConnection* connection : qAsConst(mConnections))
            static_cast<CDeviceListTcpServerConn*>(connection)->sendTelegram(type, payload);
    }

private:
    CTcpServerConnection* createConnection(QTcpSocket* socket) override
    {
        return new CDeviceListTcpServerConn(socket, mLog, mServer);
    }

    CDeviceListTcpServerImpl& mServer;
};

class CDeviceListTcpServerImpl final : public ICDeviceListTcpServer
{
public:
    CDeviceListTcpServerImpl(ICLogfile* log, quint16 port) : mList(log, port, *this)
    {
        connect(&mList, &CTcpServerConnList::newConnectionCount, this, &ICDeviceListTcpServer::newConnectionCount);
    }

    int clientCnt() override { return mList.getClientCnt(); }
    bool isListening() override { return mList.isListening(); }
    void sendDeviceListList(const QList<CDeviceList>& lists) override { mList.sendToAll(eDeviceListList, lists); }
    void sendMessageBoard(const QString& text) override { mList.sendToAll(eMessageBoard, text); }

    // Without a receiver nobody would delete the transmitter.
    void announceRequest(CDeviceListTcpServerConn* connection)
    {
        if (receivers(SIGNAL(newDevListRequest(ICDeviceListTransmitter*))) > 0)
            emit newDevListRequest(new CDeviceListTransmitterImpl(connection));
    }

private:
    CDeviceListTcpServerConnList mList;
};

bool CDeviceListTcpServerConn::dataReceived(u32 type, int length, QDataStream& stream)
{
    switch (type) {
    case eDeviceListRequest:
        mServer.announceRequest(this);
        return true;
    case eUpdateRequest:
        emit mServer.updateDevListRequest();
        return true;
    default:
        return CTcpStreamProcessing::dataReceived(type, length, stream);
    }
}

} // namespace

ICDeviceListTcpServer* ICDeviceListTcpServer::createDeviceListTcpServer(ICLogfile* log, quint16 port)
{
    qRegisterMetaType<ICDeviceListTransmitter*>();
    return new CDeviceListTcpServerImpl(log, port);
}
