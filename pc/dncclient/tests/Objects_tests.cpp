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

constexpr u16 cPort = cObjectServerPort;
constexpr u32 cLarge = 0x4000; // three datagrams
constexpr char cLargeName[] = "[4000]Large";
using Large = std::array<char, 3000>;
constexpr int cLargeOffset = 1000;
constexpr u32 cFirstSlice = 0x5000; // objects that show different parts of the large one
constexpr int cSliceCount = 75;
constexpr int cSliceSize = 40;

class Objects : public SmallMachine, public PcProgram
{
protected:
    Objects() : SmallMachine(moreObjects())
    {
        requireChecksums(true);
        Large bytes;
        std::copy(content.begin(), content.end(), bytes.begin());
        poke(cLargeOffset, bytes);
        mServer.emplace(QStringList(QStringLiteral("-f=") + mcDictionary));
    }

    QByteArray largeInMemory() const { return { peek<Large>(cLargeOffset).data(), sizeof(Large) }; }

    const QByteArray content = randomBytes(sizeof(Large), 1);
    std::unique_ptr<ICDncClient> client = dncClient();

private:
    static QByteArray moreObjects()
    {
        QByteArray objects = object("4000", "Large", cLargeOffset, "UNIT_U8", sizeof(Large));
        for (int i = 0; i < cSliceCount; i++)
            objects += object(QByteArray::number(cFirstSlice + u32(i), 16), "Slice", cLargeOffset + i * cSliceSize,
                              "UNIT_U8", cSliceSize);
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
        mSocket.bind(cLocalhost, mcPort);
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
        const bool isCommand = datagram.senderPort() != cPort;
        if (isCommand) {
            // The answer has to come here. The checksum is a sum of bytes.
            mClientPort = u16(datagram.senderPort());
            bytes[4] = char(bytes[4] - bytes[0] - bytes[1] + (mcPort & 0xFF) + (mcPort >> 8));
            bytes[0] = char(mcPort & 0xFF);
            bytes[1] = char(mcPort >> 8);
        }
        const auto pass = [=] {
            if (mSocket.isValid())
                mSocket.writeDatagram(bytes, cLocalhost, isCommand ? cPort : mClientPort);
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
        EXPECT_EQ(
            client->getArrayValueByIndex({}, cLocalhost, cPort, cLarge, subIndex, size, true, cPatienceMs, byIndex),
            E_NONE);
        EXPECT_EQ(client->getArrayValueByName({}, cLocalhost, cPort, cLargeName, subIndex, size, true, cPatienceMs,
                                              byName, index),
                  E_NONE);
        EXPECT_TRUE(byIndex == expected && byName == expected && index == cLarge);

        client->getArrayValueByIndex({}, cLocalhost, cPort, cLarge, subIndex, size, &receiver, Receiver::mcValue, true,
                                     cPatienceMs);
        EXPECT_EQ(receiver.next(), E_NONE);
        EXPECT_TRUE(receiver.value == expected && receiver.index == cLarge);
        client->getArrayValueByName({}, cLocalhost, cPort, cLargeName, subIndex, size, &receiver, Receiver::mcValue,
                                    true, cPatienceMs);
        EXPECT_EQ(receiver.next(), E_NONE);
        EXPECT_TRUE(receiver.value == expected && receiver.index == cLarge);
    }
    EXPECT_THAT(
        log.text(),
        HasSubstr(
            "CDncClientImpl::getArrayValueByName(blocking) : Addr = (serial 0, subId 0), CommAddr = (127.0.0.1:13827), "
            "Object = \"[4000]Large\", SubIndex = 7, size = 1281, IntegrityCheck = true, timeout = 30000"));
}

TEST_F(Objects, AreWrittenInSeveralDatagramsByIndexAndByName)
{
    constexpr int cFrom = 5;
    QByteArray data;
    u32 index = 0;
    const std::function<int()> writes[] = {
        [&] { return client->setArrayValueByIndex({}, cLocalhost, cPort, cLarge, cFrom, data, true, cPatienceMs); },
        [&] {
            return client->setArrayValueByName({}, cLocalhost, cPort, cLargeName, cFrom, data, true, cPatienceMs,
                                               index);
        },
        [&] {
            return client->setArrayValueByIndexRaw({}, cLocalhost, cPort, cLarge, cFrom, data.constData(), data.size(),
                                                   true, cPatienceMs);
        },
        [&] {
            client->setArrayValueByIndex({}, cLocalhost, cPort, cLarge, cFrom, data, &receiver, Receiver::mcStatus,
                                         true, cPatienceMs);
            return receiver.next();
        },
        [&] {
            client->setArrayValueByName({}, cLocalhost, cPort, cLargeName, cFrom, data, &receiver, Receiver::mcStatus,
                                        true, cPatienceMs);
            return receiver.next();
        },
    };
    for (unsigned i = 0; i < std::size(writes); i++) {
        data = randomBytes(2900, 2 + i);
        EXPECT_EQ(writes[i](), E_NONE) << i;
        EXPECT_TRUE(largeInMemory() == QByteArray(content).replace(cFrom, data.size(), data)) << i;
    }
    EXPECT_EQ(index, cLarge);
    EXPECT_EQ(receiver.index, cLarge);
}

TEST_F(Objects, AreWrittenAndReadInOneExchangeOrNotAtAll)
{
    const struct {
        u32 written;
        int size;
        EZor7Error wStatus;
        EZor7Error rStatus;
    } cases[] = {
        { cLarge, 1281, E_SERVER_CMD_SIZE, E_SERVER_CMD_SIZE },
        { 0x0B01, 2, E_SERVER_ACCESS_DENIED, E_NONE },
        { cLarge, 1280, E_NONE, E_NONE },
    };
    constexpr u32 cLastSlice = cFirstSlice + cSliceCount - 1;
    for (const auto& exchange : cases) {
        SCOPED_TRACE(exchange.size);
        const QByteArray data(exchange.size, 'w');
        const QByteArray answer = exchange.rStatus == E_NONE ? content.right(cSliceSize) : QByteArray();

        std::array<char, 16> buffer = {};
        EZor7Error wStatus, rStatus;
        int copied = -1;
        EXPECT_EQ(client->setAndGetArrayValuesByIndexRaw({}, cLocalhost, cPort, exchange.written, 0, data.constData(),
                                                         data.size(), cLastSlice, 0, cSliceSize, buffer.data(),
                                                         buffer.size(), true, cPatienceMs, wStatus, rStatus, copied),
                  exchange.wStatus);
        EXPECT_EQ(std::tie(wStatus, rStatus), std::tie(exchange.wStatus, exchange.rStatus));
        EXPECT_EQ(QByteArray(buffer.data(), copied), answer.left(buffer.size()));

        client->setAndGetArrayValuesByIndex({}, cLocalhost, cPort, exchange.written, 0, data, cLastSlice, 0, cSliceSize,
                                            &receiver, Receiver::mcWriteRead, true, cPatienceMs);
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
        return client->getArrayValueByIndexRaw(address, cLocalhost, cPort, index, 0, 0, buffer.data(), buffer.size(),
                                               true, cPatienceMs, copied);
    };
    EXPECT_EQ(read({ 4711, 0 }, cLarge), E_NONE);
    EXPECT_EQ(QByteArray(buffer.data(), copied), content.left(4));
    EXPECT_EQ(read({}, 0x7777), E_SERVER_OBJ_NOT_FOUND);
    EXPECT_EQ(copied, 0);
    EXPECT_EQ(read({ 4712, 0 }, cLarge), E_SERVER_SERIAL_ERROR);
    EXPECT_NE(read({ 0, 9 }, cLarge), E_NONE);
    EXPECT_EQ(client->setArrayValueByIndex({}, cLocalhost, cPort, 0x0B01, 0, "ab", true, cPatienceMs),
              E_SERVER_ACCESS_DENIED);
}

TEST_F(Objects, ServerAnswersAPingAlsoToAReceiverInAnotherThread)
{
    QThread other;
    other.start();
    receiver.moveToThread(&other);

    ICDncClient::CPingResult blocking;
    EXPECT_EQ(client->ping(cLocalhost, cPort, 0, blocking, cPatienceMs), E_NONE);
    QList<ICDncClient::CPingResult> results = { blocking };
    client->ping(cLocalhost, cPort, 0, &receiver, Receiver::mcPing, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    results += receiver.pings;
    soon([&] { // a busy machine may miss the window
        client->pingBroadcast(QHostAddress("127.255.255.255"), cPort, &receiver, Receiver::mcPings, 100);
        return receiver.next() != E_NONE || !receiver.pings.isEmpty();
    });
    results += receiver.pings;
    other.quit();
    other.wait();

    EXPECT_EQ(results.size(), 3);
    for (const ICDncClient::CPingResult& result : results) {
        EXPECT_EQ(result.host.toString(), "127.0.0.1");
        EXPECT_EQ(result.port, cPort);
        EXPECT_EQ(result.serverType, E_TYPE_OBJECT_SERVER);
        EXPECT_EQ(result.idString, "Mill");
        EXPECT_EQ(result.deviceInfos.value(0).mSerialNo, 4711u);
    }
}

TEST_F(Objects, NeverGetMixedUpOnABadNetwork)
{
    constexpr int cRounds = 100;
    constexpr int cReadsOfEachKind = 50;
    log->setNewMode(0);
    const BadNetwork network;
    client = dncClient(5, 20);

    int successes = 0;
    int wrong = 0;
    const auto indexOf = [](int call) { return call % 100 == 0 ? cLarge : cFirstSlice + u32(call % cSliceCount); };
    const auto check = [&](int call, EZor7Error status, const QByteArray& value) {
        successes += status == E_NONE;
        wrong +=
            status == E_NONE
            && value != (indexOf(call) == cLarge ? content : content.mid(call % cSliceCount * cSliceSize, cSliceSize));
    };

    std::deque<Receiver> receivers;
    for (int round = 0; round < cRounds; round++) {
        for (int i = 0; i < cReadsOfEachKind; i++) {
            const int call = int(receivers.size());
            client->getArrayValueByIndex({}, cLocalhost, network.mcPort, indexOf(call), 0, 0, &receivers.emplace_back(),
                                         Receiver::mcValue, true, cPatienceMs);
            QByteArray value;
            const EZor7Error status =
                client->getArrayValueByIndex({}, cLocalhost, network.mcPort, indexOf(call + 1), 0, 0, true, 200, value);
            check(call + 1, status, value);
        }
        QCoreApplication::processEvents();
    }
    for (size_t call = 0; call < receivers.size(); call++) {
        ASSERT_NE(receivers[call].next(), -1) << call;
        check(int(call), receivers[call].status, receivers[call].value);
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(successes, cRounds * cReadsOfEachKind);
    EXPECT_TRUE(std::all_of(receivers.begin(), receivers.end(), [](const Receiver& r) { return r.outcomes == 1; }));
    EXPECT_THAT(log.text(), HasSubstr("this order is not in the order buffer")) << "nothing came late or twice";
}
