// The device-list service: between processes, and each of its ends against a peer that sends what it likes.
#include "ICDeviceListTcpClient.h"
#include "ICDeviceListTcpServer.h"
#include "NetworkTest.h"

#include <QProcess>
#include <QTcpServer>
#include <QTcpSocket>
#include <QtCore/qtestsupport_core.h>

#include <random>
#include <unistd.h>

using testing::HasSubstr;

namespace {

using Client = ICDeviceListTcpClient;
using Server = ICDeviceListTcpServer;

class CHost : public QProcess
{
public:
    explicit CHost(const QString& role) { start(HOST_PROGRAM, { role }); }
    ~CHost() override
    {
        kill();
        waitForFinished();
    }

    QString nextLine()
    {
        while (!canReadLine() && waitForReadyRead()) { }
        return readLine().trimmed();
    }
};

// Random bytes, with the beginnings of blocks among them so that they reach the readers of the telegrams.
QByteArray noise()
{
    std::mt19937 random(1);
    QByteArray bytes;
    for (int i = 0; i < 500; ++i) {
        if (random() % 4 != 0)
            bytes += "z7dl" + streamed(qint32(random() % 80) - 8, quint32(random() % 6));
        for (int count = random() % 100; count > 0; --count)
            bytes += char(random() % 3 == 0 ? random() : 0);
    }
    return bytes + "z7dl" + streamed(0x7FFFFFFF) + "cut";
}

class DeviceListClient : public NetworkTest
{
protected:
    void SetUp() override
    {
        QObject::connect(client.get(), &Client::connectionStateChanged, [this](bool state) { states << state; });
        QObject::connect(client.get(), &Client::MessageBoardReceived, [this](const QString& text) { texts << text; });
        QObject::connect(
            client.get(), &Client::DeviceListListReceived, qApp,
            [this](const CDeviceListList& lists) { received << lists; }, Qt::QueuedConnection);
        ASSERT_TRUE(listener.listen(QHostAddress::LocalHost, mcPort));
        client->connectToServer(mcPort, "127.0.0.1");
        accept();
    }

    void accept()
    {
        ASSERT_TRUE(soon([&] { return listener.hasPendingConnections() && client->isConnected(); }));
        peer = listener.nextPendingConnection();
    }

    // Sends the bytes with a message behind them, and waits for that.
    void deliver(const QByteArray& bytes)
    {
        peer->write(bytes + block(3, streamed(QString("end"))));
        ASSERT_TRUE(soon([&] { return texts.removeOne("end"); }));
        QCoreApplication::processEvents();
    }

    QList<bool> states;
    QStringList texts;
    QList<CDeviceListList> received;
    QTcpServer listener;
    QTcpSocket* peer = nullptr;
    std::unique_ptr<Client> client { Client::createDeviceListTcpClient(log.get()) };
};

class DeviceListServer : public NetworkTest
{
protected:
    void SetUp() override
    {
        QObject::connect(server.get(), &Server::newConnectionCount, [this](int count) { counts << count; });
        QObject::connect(server.get(), &Server::updateDevListRequest, [this] { ++updates; });
        peer.connectToHost(QHostAddress::LocalHost, mcPort);
        ASSERT_TRUE(soon([&] { return server->clientCnt() == 1; }));
    }

    QList<int> counts;
    int updates = 0;
    QTcpSocket peer;
    std::unique_ptr<Server> server { Server::createDeviceListTcpServer(log.get(), mcPort) };
};

using DeviceListService = NetworkTest;

} // namespace

TEST_F(DeviceListService, AnswersOneOrAllOfItsClientsAndFindsThemAgainAfterARestart)
{
    CHost first("client"); // before there is a server
    auto server = std::make_unique<CHost>("server");
    EXPECT_EQ(first.nextLine(), "answer 1");
    CHost second("client");
    EXPECT_EQ(second.nextLine(), "answer 2");
    {
        CHost third("updater");
        for (CHost* client : { &first, &second, &third }) {
            EXPECT_EQ(client->nextLine(), "to all");
            EXPECT_EQ(client->nextLine(), "updated");
        }
    }
    for (const char* line : { "1 clients", "2 clients", "3 clients", "2 clients" })
        EXPECT_EQ(server->nextLine(), line);

    server.reset();
    EXPECT_EQ(first.nextLine(), "lost");
    EXPECT_EQ(second.nextLine(), "lost");
    server = std::make_unique<CHost>("server");
    EXPECT_THAT(std::vector({ first.nextLine(), second.nextLine() }),
                testing::UnorderedElementsAre("answer 1", "answer 2"));
}

TEST_F(DeviceListService, CarriesLongListsUnchanged)
{
    QMap<u32, CDeviceItem> devices;
    for (u32 serial = 0; serial < 1000; ++serial) {
        devices[serial].setName(QString("Gerät %1").arg(serial));
        devices[serial].setHostAddress(QHostAddress(serial % 2 ? "10.0.0.1" : "fd00::1"));
        devices[serial].setSubDevices({ { 200, CSubDeviceItem(200, "X") } });
    }
    CDeviceListList sent = { {}, {} };
    sent[0].setDevices(devices);

    const std::unique_ptr<Server> server(Server::createDeviceListTcpServer(log.get(), mcPort));
    const std::unique_ptr<Client> client(Client::createDeviceListTcpClient(log.get()));
    CDeviceListList received;
    QObject::connect(server.get(), &Server::newConnectionCount, [&] { server->sendDeviceListList(sent); });
    QObject::connect(client.get(), &Client::DeviceListListReceived, [&](const auto& lists) { received = lists; });
    EXPECT_FALSE(client->sendDeviceListRequest());
    EXPECT_THAT(log.text(), HasSubstr("DeviceListTcpClient::sendStream() ERROR : The socket is not connected !"));
    client->connectToServer(mcPort, "127.0.0.1");
    EXPECT_TRUE(soon([&] { return received == sent; }));
    EXPECT_NE(QMetaType::type("CDeviceListList"), QMetaType::UnknownType);
}

TEST_F(DeviceListService, AcceptsItsClientsOnceThereAreFilesForThemAgain)
{
    const std::unique_ptr<Server> server(Server::createDeviceListTcpServer(log.get(), mcPort));
    EXPECT_EQ(server->clientCnt(), 0); // a sanitizer needs files itself to look at the first object of a class
    QTcpSocket first, second;
    first.connectToHost(QHostAddress::LocalHost, mcPort);
    std::vector<int> files;
    do
        files.push_back(::dup(STDERR_FILENO));
    while (files.back() >= 0);
    ASSERT_TRUE(soon([&] { return first.state() == QAbstractSocket::ConnectedState; }));
    QCoreApplication::processEvents(); // by then the server has tried
    EXPECT_EQ(server->clientCnt(), 0);

    for (const int file : files)
        ::close(file);
    EXPECT_TRUE(soon([&] { return server->clientCnt() == 1; }));
    second.connectToHost(QHostAddress::LocalHost, mcPort);
    EXPECT_TRUE(soon([&] { return server->clientCnt() == 2; }));
}

TEST_F(DeviceListClient, SendsItsRequestsAsTwelveBytesEach)
{
    EXPECT_TRUE(client->sendDeviceListRequest());
    EXPECT_TRUE(client->sendUpdateDeviceListRequest());
    ASSERT_TRUE(soon([&] { return peer->bytesAvailable() >= 24; }));
    EXPECT_EQ(peer->readAll().toHex(), "7a37646c00000004000000017a37646c0000000400000004");
}

TEST_F(DeviceListClient, DropsABadTelegramAndTakesTheNext)
{
    const std::pair<QByteArray, const char*> cases[] = {
        { block(2, streamed(0x7FFFFFFF)), "\"DeviceListList\" : The data stream has read past the end" },
        { block(2, streamed(-1)), "\"DeviceListList\" : The data stream has read corrupt data." },
        { block(2, streamed(1, QString(), 0, 0x7FFFFFFF)), "\"DeviceListList\" : The data stream has read past" },
        { block(3, streamed(20)), "\"MessageBoard\" : The data stream has read past the end" },
        { block(3, streamed(0x7FFFFFFE)), "\"MessageBoard\" : The data stream has read past the end" },
        { block(1, block(2, streamed(0))), "DeviceListTcpClient dataReceived() ERROR : Telegram of unknown type 1 " },
        { "z7dl" + streamed(3), "" },
        { "z7dl" + streamed(-4), "" },
        { "z" + block(2, streamed(0)), "" },
    };
    for (const auto& [bytes, message] : cases) {
        const size_t before = log.text().size();
        ASSERT_NO_FATAL_FAILURE(deliver(bytes)) << bytes.toHex().data();
        EXPECT_THAT(log.text().substr(before), HasSubstr(message));
        EXPECT_TRUE(received.isEmpty() && texts.isEmpty()) << bytes.toHex().data();
    }

    deliver(block(2, streamed(0)) + block(3, streamed(QString())) + block(3, streamed(QString(""))));
    EXPECT_EQ(received, QList<CDeviceListList>() << CDeviceListList());
    EXPECT_TRUE(texts.size() == 2 && texts[0].isNull() && !texts[1].isNull());
}

TEST_F(DeviceListClient, BeginsAfreshAfterNoiseThatEndedInsideABlock)
{
    peer->write(noise());
    peer->disconnectFromHost();
    ASSERT_TRUE(soon([&] { return states.size() > 1; }));
    accept();
    deliver({});
    EXPECT_EQ(states, QList({ true, false, true }));

    client.reset();
    EXPECT_EQ(states.size(), 3) << "a client that is deleted signals nothing";
}

TEST_F(DeviceListClient, MovesToAnotherServerAndStaysThere)
{
    listener.close();
    ASSERT_TRUE(listener.listen(QHostAddress::LocalHost, mcPort + 1));
    client->connectToServer(mcPort + 1, "127.0.0.1"); // closes, and sets the time for a retry
    client->connectToServer(mcPort + 1, "127.0.0.1"); // is there before that time
    accept();
    QTest::qWait(700);
    deliver({});
    EXPECT_EQ(states, QList({ true, false, true }));
    EXPECT_EQ(client->port(), mcPort + 1);
}

TEST_F(DeviceListServer, SendsItsTelegramsInTheFormThatOldClientsRead)
{
    server->sendMessageBoard("OK");
    server->sendDeviceListList({});
    ASSERT_TRUE(soon([&] { return peer.bytesAvailable() >= 36; }));
    EXPECT_EQ(peer.readAll().toHex(), "7a37646c0000000c0000000300000004004f004b"
                                      "7a37646c000000080000000200000000");
}

TEST_F(DeviceListServer, TakesTheNextClientAfterOneThatSentNoise)
{
    peer.write(noise()); // with requests that nobody listens for: the sanitizer would find their transmitters
    peer.disconnectFromHost();
    ASSERT_TRUE(soon([&] { return server->clientCnt() == 0; }));

    updates = 0;
    peer.connectToHost(QHostAddress::LocalHost, mcPort);
    peer.write(block(4).repeated(1000));
    EXPECT_TRUE(soon([&] { return updates == 1000; }));
    server.reset();
    EXPECT_EQ(counts, QList({ 1, 0, 1 }));
}

TEST_F(DeviceListServer, LetsALateAnswerToAClientThatHasGoneComeToNothing)
{
    std::unique_ptr<ICDeviceListTransmitter> kept;
    QObject::connect(server.get(), &Server::newDevListRequest, [&](ICDeviceListTransmitter* transmitter) {
        kept.reset(transmitter);
        peer.abort();
        // As if a dialog were open while the client goes.
        EXPECT_TRUE(soon([&] { return log.contains("Socket ERROR"); }));
        QCoreApplication::processEvents();
        EXPECT_EQ(server->clientCnt(), 1);
    });
    peer.write(block(1));
    ASSERT_TRUE(soon([&] { return kept && server->clientCnt() == 0; }));
    EXPECT_FALSE(kept->sendDeviceListList({}));
    EXPECT_EQ(updates, 0);
}

TEST_F(DeviceListServer, SaysWhenItsPortIsTaken)
{
    const std::unique_ptr<Server> second(Server::createDeviceListTcpServer(log.get(), mcPort));
    EXPECT_TRUE(server->isListening());
    EXPECT_FALSE(second->isListening());
    EXPECT_THAT(log.text(), HasSubstr("CTcpServerConnList ERROR : Unable to start TCP-Server on Port 0x3610 :  "));
}
