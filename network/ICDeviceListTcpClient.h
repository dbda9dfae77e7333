// The client of the device-list service: asks a server for its device lists, and receives them and the texts of its
// message board. It lives in the thread that made it, which must run an event loop.
#pragma once

#include "CDeviceList.h"

#include <QObject>

class ICLogfile;

using CDeviceListList = QList<CDeviceList>;
Q_DECLARE_METATYPE(CDeviceList)

class Z7_EXPORT ICDeviceListTcpClient : public QObject
{
    Q_OBJECT

public:
    // The caller deletes it; inside a slot of one of its signals only with deleteLater().
    static ICDeviceListTcpClient* createDeviceListTcpClient(ICLogfile* log);

    // From now on the client connects by itself whenever it has no connection. One that it has is closed; an attempt
    // that is under way goes on, and may still reach the former server.
    virtual void connectToServer(quint16 port, QString host) = 0;
    virtual bool isConnected() = 0;
    virtual QString host() = 0;
    virtual quint16 port() = 0;

    // False without a connection; nothing is kept for later.
    virtual bool sendDeviceListRequest() = 0;
    virtual bool sendUpdateDeviceListRequest() = 0;

signals:
    void connectionStateChanged(bool aIsConnected);
    void DeviceListListReceived(CDeviceListList aDeviceListList);
    void MessageBoardReceived(QString aMessage);
};
