// The server of the device-list service: tells its host program of requests, and sends device lists and the texts of
// the message board. It lives in the thread that made it, which must run an event loop.
#pragma once

#include "ICDeviceListTransmitter.h"

#include <QObject>

class ICLogfile;

class Z7_EXPORT ICDeviceListTcpServer : public QObject
{
    Q_OBJECT

public:
    // It listens at once, or never. The caller deletes it; inside a slot of one of its signals only with deleteLater().
    static ICDeviceListTcpServer* createDeviceListTcpServer(ICLogfile* log, quint16 port);

    virtual int clientCnt() = 0;
    virtual bool isListening() = 0;

    // To all clients.
    virtual void sendDeviceListList(const QList<CDeviceList>& lists) = 0;
    virtual void sendMessageBoard(const QString& text) = 0;

signals:
    void newConnectionCount(int aClientCnt);
    void newDevListRequest(ICDeviceListTransmitter* apTransmitter); // the receiver deletes the transmitter
    void updateDevListRequest();
};
