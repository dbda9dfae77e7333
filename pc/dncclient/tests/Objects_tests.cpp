// The client against the real object server.
#include "PcProgram.h"
#include "SmallMachine.h"

#include <gmock/gmock.h>

#include <QNetworkDatagram>
#include <QTimer>
#include <QUdpSocket>

#include <array>
#include <deque>

using testing::HasSubstr;

namespace {

constexpr u16 port = objectServerPort;
constexpr u32 large = 0x4000; // three datagrams
constexpr char largeName[] = "[4000]Large";
using Large = std::array<char, 3000>;
constexpr int largeOffset = 1000;
constexpr u32 firstSlice = 0x5000; // objects that show different parts of the large one
constexpr int sliceCount = 75;
constexpr int sliceSize = 40;

class Objects : public SmallMachine, public PcProgram
{
protected:
    Objects() : SmallMachine(moreObjects())
    {
        requireChecksums(true);
        Large bytes;
        std::copy(content.begin(), content.end(), bytes.begin());
        poke(largeOffset, bytes);
        mServer.emplace(QStringList(QStringLiteral("-f=") + mcDictionary));
    }

    QByteArray largeInMemory() const { return { peek<Large>(largeOffset).data(), sizeof(Large) }; }

    const QByteArray content = randomBytes(sizeof(Large), 1);
    std::unique_ptr<ICDncClient> client = dncClient();

private:
    static QByteArray moreObjects()
    {
        QByteArray objects = object("4000", "Large", largeOffset, "UNIT_U8", sizeof(Large));
        for (int i = 0; i < sliceCount; i++)
            objects += object(QByteArray::number(firstSlice + u32(i), 16), "Slice", largeOffset + i * sliceSize,
                              "UNIT_U8", sliceSize);
        return objects;
    }

    std::optional<Vx3Dnc> mServer;
};

// Stands between client and server, and loses, doubles and delays datagrams, which also changes their order.
class BadNetwork : public QThread
{
public:
    static constexpr u16 mcPort = 0x3700;

    BadNetwork()
    {
        mSocket.bind(localhost, mcPort);
        mSocket.moveToThread(this);
        connect(&mSocket, &QUdpSocket::readyRead, &mSocket, [this] {
            while (mSocket.hasPendingDatagrams())
                relay(mSocket.receiveDatagram());
        });
        start();
    }
    ~BadNetwork() override
    {
        QMetaObject::invokeMethod(
            &mSocket, [this] { mSocket.close(); }, Qt::BlockingQueuedConnection);
        quit();
        wait();
    }

private:
    void relay(const QNetworkDatagram& datagram)
    {
        QByteArray bytes = datagram.data();
        const bool isCommand = datagram.senderPort() != port;
        if (isCommand) {
            // The answer has to come here. The checksum is a sum of bytes.
            mClientPort = u16(datagram.senderPort());
            bytes[4] = char(bytes[4] - bytes[0] - bytes[1] + (mcPort & 0xFF) + (mcPort >> 8));
            bytes[0] = char(mcPort & 0xFF);
            bytes[1] = char(mcPort >> 8);
        }
        const auto pass = [=] {
            if (mSocket.isValid())
                mSocket.writeDatagram(bytes, localhost, isCommand ? port : mClientPort);
        };
        const auto fate = mRandom() % 100;
        if (fate >= 4)
            pass();
        if (fate >= 2 && fate < 12)
            QTimer::singleShot(int(mRandom() % 20), &mSocket, pass);
    }

    QUdpSocket mSocket;
    u16 mClientPort = 0;
    std::mt19937 mRandom { 19 };
};

} // namespace

TEST_F(Objects, AreReadWholeOrInPartsByIndexAndByName)
{
    const struct {
        int subIndex;
        int size;
    } parts[] = { { 0, 0 }, { 0, 100 }, { 7, 1280 }, { 7, 1281 }, { 500, 0 }, { 2990, 100 }, { 0, 65536 } };
    for (const auto& [subIndex, size] : parts) {
        SCOPED_TRACE(testing::Message() << size << " bytes from " << subIndex);
        const QByteArray expected = content.mid(subIndex, size == 0 ? -1 : size);
        QByteArray byIndex = "old";
        QByteArray byName = "old";
        u32 index = 0;
        EXPECT_EQ(client->getArrayValueByIndex({}, localhost, port, large, subIndex, size, true, patienceMs, byIndex),
                  E_NONE);
        EXPECT_EQ(client->getArrayValueByName({}, localhost, port, largeName, subIndex, size, true, patienceMs, byName,
                                              index),
                  E_NONE);
        EXPECT_TRUE(byIndex == expected && byName == expected && index == large);

        client->getArrayValueByIndex({}, localhost, port, large, subIndex, size, &receiver, Receiver::mcValue, true,
                                     patienceMs);
        EXPECT_EQ(receiver.next(), E_NONE);
        EXPECT_TRUE(receiver.value == expected && receiver.index == large);
        client->getArrayValueByName({}, localhost, port, largeName, subIndex, size, &receiver, Receiver::mcValue, true,
                                    patienceMs);
        EXPECT_EQ(receiver.next(), E_NONE);
        EXPECT_TRUE(receiver.value == expected && receiver.index == large);
    }
    EXPECT_THAT(
        log.text(),
        HasSubstr(
            "CDncClientImpl::getArrayValueByName(blocking) : Addr = (serial 0, subId 0), CommAddr = (127.0.0.1:13827), "
            "Object = \"[4000]Large\", SubIndex = 7, size = 1281, IntegrityCheck = true, timeout = 30000"));
}

TEST_F(Objects, AreWrittenInSeveralDatagramsByIndexAndByName)
{
    constexpr int from = 5;
    QByteArray data;
    u32 index = 0;
    const std::function<int()> writes[] = {
        [&] { return client->setArrayValueByIndex({}, localhost, port, large, from, data, true, patienceMs); },
        [&] {
            return client->setArrayValueByName({}, localhost, port, largeName, from, data, true, patienceMs, index);
        },
        [&] {
            return client->setArrayValueByIndexRaw({}, localhost, port, large, from, data.constData(), data.size(),
                                                   true, patienceMs);
        },
        [&] {
            client->setArrayValueByIndex({}, localhost, port, large, from, data, &receiver, Receiver::mcStatus, true,
                                         patienceMs);
            return receiver.next();
        },
        [&] {
            client->setArrayValueByName({}, localhost, port, largeName, from, data, &receiver, Receiver::mcStatus, true,
                                        patienceMs);
            return receiver.next();
        },
    };
    for (unsigned i = 0; i < std::size(writes); i++) {
        data = randomBytes(2900, 2 + i);
        EXPECT_EQ(writes[i](), E_NONE) << i;
        EXPECT_TRUE(largeInMemory() == QByteArray(content).replace(from, data.size(), data)) << i;
    }
    EXPECT_EQ(index, large);
    EXPECT_EQ(receiver.index, large);
}

TEST_F(Objects, AreWrittenAndReadInOneExchangeOrNotAtAll)
{
    const struct {
        u32 written;
        int size;
        EZor7Error wStatus;
        EZor7Error rStatus;
    } cases[] = {
        { large, 1281, E_SERVER_CMD_SIZE, E_SERVER_CMD_SIZE },
        { 0x0B01, 2, E_SERVER_ACCESS_DENIED, E_NONE },
        { large, 1280, E_NONE, E_NONE },
    };
    constexpr u32 lastSlice = firstSlice + sliceCount - 1;
    for (const auto& exchange : cases) {
        SCOPED_TRACE(exchange.size);
        const QByteArray data(exchange.size, 'w');
        const QByteArray answer = exchange.rStatus == E_NONE ? content.right(sliceSize) : QByteArray();

        std::array<char, 16> buffer = {};
        EZor7Error wStatus, rStatus;
        int copied = -1;
        EXPECT_EQ(client->setAndGetArrayValuesByIndexRaw({}, localhost, port, exchange.written, 0, data.constData(),
                                                         data.size(), lastSlice, 0, sliceSize, buffer.data(),
                                                         buffer.size(), true, patienceMs, wStatus, rStatus, copied),
                  exchange.wStatus);
        EXPECT_EQ(std::tie(wStatus, rStatus), std::tie(exchange.wStatus, exchange.rStatus));
        EXPECT_EQ(QByteArray(buffer.data(), copied), answer.left(buffer.size()));

        client->setAndGetArrayValuesByIndex({}, localhost, port, exchange.written, 0, data, lastSlice, 0, sliceSize,
                                            &receiver, Receiver::mcWriteRead, true, patienceMs);
        EXPECT_EQ(receiver.next(), exchange.wStatus);
        EXPECT_EQ(std::tie(receiver.wStatus, receiver.rStatus, receiver.value), std::tie(wStatus, rStatus, answer));
        EXPECT_TRUE(largeInMemory().startsWith(wStatus == E_NONE ? data : content));
    }
}

TEST_F(Objects, ThatTheServerRefusesGiveItsStatus)
{
    std::array<char, 4> buffer = {};
    int copied = -1;
    const auto read = [&](const CSubDeviceAddress& address, u32 index) {
        return client->getArrayValueByIndexRaw(address, localhost, port, index, 0, 0, buffer.data(), buffer.size(),
                                               true, patienceMs, copied);
    };
    EXPECT_EQ(read({ 4711, 0 }, large), E_NONE);
    EXPECT_EQ(QByteArray(buffer.data(), copied), content.left(4));
    EXPECT_EQ(read({}, 0x7777), E_SERVER_OBJ_NOT_FOUND);
    EXPECT_EQ(copied, 0);
    EXPECT_EQ(read({ 4712, 0 }, large), E_SERVER_SERIAL_ERROR);
    EXPECT_NE(read({ 0, 9 }, large), E_NONE);
    EXPECT_EQ(client->setArrayValueByIndex({}, localhost, port, 0x0B01, 0, "ab", true, patienceMs),
              E_SERVER_ACCESS_DENIED);
}

TEST_F(Objects, ServerAnswersAPingAlsoToAReceiverInAnotherThread)
{
    QThread other;
    other.start();
    receiver.moveToThread(&other);

    ICDncClient::CPingResult blocking;
    EXPECT_EQ(client->ping(localhost, port, 0, blocking, patienceMs), E_NONE);
    QList<ICDncClient::CPingResult> results = { blocking };
    client->ping(localhost, port, 0, &receiver, Receiver::mcPing, patienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    results += receiver.pings;
    soon([&] { // a busy machine may miss the window
        client->pingBroadcast(QHostAddress("127.255.255.255"), port, &receiver, Receiver::mcPings, 100);
        return receiver.next() != E_NONE || !receiver.pings.isEmpty();
    });
    results += receiver.pings;
    other.quit();
    other.wait();

    EXPECT_EQ(results.size(), 3);
    for (const ICDncClient::CPingResult& result : results) {
        EXPECT_EQ(result.host.toString(), "127.0.0.1");
        EXPECT_EQ(result.port, port);
        EXPECT_EQ(result.serverType, E_TYPE_OBJECT_SERVER);
        EXPECT_EQ(result.idString, "Mill");
        EXPECT_EQ(result.deviceInfos.value(0).mSerialNo, 4711u);
    }
}

TEST_F(Objects, NeverGetMixedUpOnABadNetwork)
{
    constexpr int rounds = 100;
    constexpr int readsOfEachKind = 50;
    log->setNewMode(0);
    const BadNetwork network;
    client = dncClient(5, 20);

    int successes = 0;
    int wrong = 0;
    const auto indexOf = [](int call) { return call % 100 == 0 ? large : firstSlice + u32(call % sliceCount); };
    const auto check = [&](int call, EZor7Error status, const QByteArray& value) {
        successes += status == E_NONE;
        wrong += status == E_NONE
                 && value != (indexOf(call) == large ? content : content.mid(call % sliceCount * sliceSize, sliceSize));
    };

    std::deque<Receiver> receivers;
    for (int round = 0; round < rounds; round++) {
        for (int i = 0; i < readsOfEachKind; i++) {
            const int call = int(receivers.size());
            client->getArrayValueByIndex({}, localhost, network.mcPort, indexOf(call), 0, 0, &receivers.emplace_back(),
                                         Receiver::mcValue, true, patienceMs);
            QByteArray value;
            const EZor7Error status =
                client->getArrayValueByIndex({}, localhost, network.mcPort, indexOf(call + 1), 0, 0, true, 200, value);
            check(call + 1, status, value);
        }
        QCoreApplication::processEvents();
    }
    for (size_t call = 0; call < receivers.size(); call++) {
        ASSERT_NE(receivers[call].next(), -1) << call;
        check(int(call), receivers[call].status, receivers[call].value);
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(successes, rounds * readsOfEachKind);
    EXPECT_TRUE(std::all_of(receivers.begin(), receivers.end(), [](const Receiver& r) { return r.outcomes == 1; }));
    EXPECT_THAT(log.text(), HasSubstr("this order is not in the order buffer")) << "nothing came late or twice";
}
