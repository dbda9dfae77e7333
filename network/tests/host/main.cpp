// A host program of the device-list service that prints what happens to it, a line each.
//
//   devicelisthost server          answers each request with a number, and an update request to all
//   devicelisthost client          asks whenever it has connected
//   devicelisthost updater         asks for an update instead
#include "ICDeviceListTcpClient.h"
#include "ICDeviceListTcpServer.h"

#include <QCoreApplication>

#include <iostream>

namespace {

constexpr quint16 cPort = 0x3610;

void say(const QString& text)
{
    std::cout << text.toStdString() << std::endl;
}

CDeviceListList listsFrom(const QString& source)
{
    CDeviceList list;
    list.setSource(source);
    return { list };
}

void serve()
{
    using Server = ICDeviceListTcpServer;
    Server* server = Server::createDeviceListTcpServer(nullptr, cPort);
    server->setParent(qApp);
    QObject::connect(server, &Server::newConnectionCount, [](int count) { say(QString::number(count) + " clients"); });
    QObject::connect(server, &Server::newDevListRequest, [answers = 0](ICDeviceListTransmitter* transmitter) mutable {
        transmitter->sendDeviceListList(listsFrom("answer " + QString::number(++answers)));
        delete transmitter;
    });
    QObject::connect(server, &Server::updateDevListRequest, [server] {
        server->sendDeviceListList(listsFrom("to all"));
        server->sendMessageBoard("updated");
    });
}

void ask(bool forUpdate)
{
    using Client = ICDeviceListTcpClient;
    Client* client = Client::createDeviceListTcpClient(nullptr);
    client->setParent(qApp);
    QObject::connect(client, &Client::connectionStateChanged, [=](bool connected) {
        if (!connected)
            say("lost");
        else if (forUpdate)
            client->sendUpdateDeviceListRequest();
        else
            client->sendDeviceListRequest();
    });
    QObject::connect(client, &Client::DeviceListListReceived, [](const auto& lists) { say(lists.value(0).source()); });
    QObject::connect(client, &Client::MessageBoardReceived, say);
    client->connectToServer(cPort, "127.0.0.1");
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QString role = application.arguments().value(1);
    if (role == "server")
        serve();
    else
        ask(role == "updater");
    return application.exec();
}
