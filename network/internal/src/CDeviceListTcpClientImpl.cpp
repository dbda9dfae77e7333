// The client of the device-list service: a connection that comes back by itself, and the telegrams on it.
#include "ICDeviceListTcpClient.h"

#include "CStr.h"
#include "CTcpClient.h"
#include "CTcpStreamProcessing.h"
#include "DeviceListTelegrams.h"

namespace {

class CDeviceListTcpClientStreamProc final : public CTcpStreamProcessing
{
public:
    CDeviceListTcpClientStreamProc(ICLogfile* log, ICDeviceListTcpClient& client)
        : CTcpStreamProcessing(log, cDeviceListMagic, QStringLiteral("DeviceListTcpClient")), mClient(client)
    {
    }

    bool sendRequest(ETelegram type)
    {
        prepareOutputStream(type);
        return sendStream(0);
    }

private:
    bool dataReceived(u32 type, int length, QDataStream& stream) override;
    bool readDeviceListList(QDataStream& stream);
    bool readMessage(QDataStream& stream);
    bool wasRead(const QDataStream& stream, const QString& valueName) const;

    ICDeviceListTcpClient& mClient;
};

bool CDeviceListTcpClientStreamProc::dataReceived(u32 type, int length, QDataStream& stream)
{
    switch (type) {
    case eDeviceListList:
        return readDeviceListList(stream);
    case eMessageBoard:
        return readMessage(stream);
    default:
        return CTcpStreamProcessing::dataReceived(type, length, stream);
    }
}

// Not with Qt's operator for lists, which reserves memory for whatever count the peer claims.
bool CDeviceListTcpClientStreamProc::readDeviceListList(QDataStream& stream)
{
    qint32 count = 0;
    stream >> count;
    if (count < 0)
        stream.setStatus(QDataStream::ReadCorruptData);
    CDeviceListList lists;
    while (lists.size() < count && stream.status() == QDataStream::Ok) {
        lists.append(CDeviceList());
        stream >> lists.last();
        if (stream.atEnd())
            break;
    }
    if (!wasRead(stream, QStringLiteral("DeviceListList")))
        return false;
    emit mClient.DeviceListListReceived(lists);
    return true;
}

bool CDeviceListTcpClientStreamProc::readMessage(QDataStream& stream)
{
    QString text;
    if (!wasRead(stream >> text, QStringLiteral("MessageBoard")))
        return false;
    emit mClient.MessageBoardReceived(text);
    return true;
}

bool CDeviceListTcpClientStreamProc::wasRead(const QDataStream& stream, const QString& valueName) const
{
    QString error;
    if (CStr::inStreamStatus(stream, valueName, error))
        return true;
    logText(log(), QLatin1String("CDeviceListTcpClientSteamProc::readDeviceList() : ") + error);
    return false;
}

class CDeviceListTcpClientImpl final : public ICDeviceListTcpClient
{
public:
    explicit CDeviceListTcpClientImpl(ICLogfile* log) : mStreamProcessor(log, *this), mClient(log, &mStreamProcessor)
    {
        connect(&mClient, &CTcpClient::connectionStateChanged, this, &ICDeviceListTcpClient::connectionStateChanged);
    }

    void connectToServer(quint16 port, QString host) override { mClient.connectToServer(port, host); }
    bool isConnected() override { return mClient.isConnected(); }
    QString host() override { return mClient.getHost(); }
    quint16 port() override { return mClient.getPort(); }
    bool sendDeviceListRequest() override { return mStreamProcessor.sendRequest(eDeviceListRequest); }
    bool sendUpdateDeviceListRequest() override { return mStreamProcessor.sendRequest(eUpdateRequest); }

private:
    CDeviceListTcpClientStreamProc mStreamProcessor;
    CTcpClient mClient;
};

} // namespace

ICDeviceListTcpClient* ICDeviceListTcpClient::createDeviceListTcpClient(ICLogfile* log)
{
    // Queued connections find the types by the names that they have in the signals.
    qRegisterMetaType<CDeviceList>("CDeviceList");
    qRegisterMetaType<CDeviceListList>("CDeviceListList");
    return new CDeviceListTcpClientImpl(log);
}
