// The client against a server that the test plays, datagram by datagram.
#include "CUdpAcknMsg.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"
#include "ICClientUdpHandler.h"
#include "PcProgram.h"

#include <gmock/gmock.h>

#include <QNetworkDatagram>
#include <QUdpSocket>

#include <future>

using testing::HasSubstr;

namespace {

constexpr u16 cPort = cObjectServerPort;

class PlayedServer
{
public:
    explicit PlayedServer(const char* host = "127.0.0.1", u16 ownPort = cPort)
    {
        mSocket.bind(QHostAddress(host), ownPort);
    }

    // Waits for the next datagram.
    std::unique_ptr<CUdpDatagram> receive()
    {
        soon([this] { return mSocket.hasPendingDatagrams(); });
        QString error;
        return std::unique_ptr<CUdpDatagram>(
            CUdpDatagram::createFromLittleEndianBuffer(mSocket.receiveDatagram().data(), error, false));
    }

    // The counters of all datagrams that have come.
    std::vector<u32> received()
    {
        std::vector<u32> counters;
        while (mSocket.hasPendingDatagrams())
            counters.push_back(receive()->okCnt());
        return counters;
    }

    void send(const CUdpDatagram& command, CUdpDatagram&& answer, bool shortCycle = true)
    {
        answer.setOkCnt(command.okCnt());
        answer.setShortCycle(shortCycle);
        answer.setCheckSum(u8(answer.calcCheckSum() + checksumError));
        mSocket.writeDatagram(answer.toLittleEndianBuffer(), cLocalhost, command.returnPort());
    }

    int checksumError = 0;

private:
    QUdpSocket mSocket;
};

CZor7DncRespReadObjValByIndex part(const QByteArray& data, u32 nextSubIndex = 0)
{
    CZor7DncRespReadObjValByIndex response;
    response.setData(data);
    response.setNextSubindex(nextSubIndex);
    return response;
}

class Protocol : public testing::Test, public PcProgram
{
protected:
    void startRead(int timeoutMs = cPatienceMs, QObject* target = nullptr)
    {
        client->getArrayValueByIndex({}, cLocalhost, cPort, 1, 0, 0, target ? target : &receiver, Receiver::mcValue,
                                     true, timeoutMs);
    }

    EZor7Error read(int timeoutMs, QByteArray& value)
    {
        return client->getArrayValueByIndex({}, cLocalhost, cPort, 1, 0, 0, true, timeoutMs, value);
    }

    PlayedServer server;
    std::unique_ptr<ICDncClient> client = dncClient();
};

} // namespace

TEST_F(Protocol, RepeatsACommandThatNobodyAcknowledgesAndThenGivesUp)
{
    client = dncClient(10);
    QByteArray value = "untouched";
    EXPECT_EQ(read(0, value), E_CLIENT_TIMEOUT); // sends nothing
    EXPECT_EQ(read(cPatienceMs, value), E_CLIENT_TIMEOUT);
    startRead();
    EXPECT_EQ(receiver.next(), E_CLIENT_TIMEOUT);
    EXPECT_THAT(server.received(), testing::ElementsAre(1, 1, 1, 2, 2, 2));
    EXPECT_EQ(value, "untouched");
}

TEST_F(Protocol, WaitsAfterAnAcknowledgementForTheTimeOfTheRequest)
{
    startRead(20);
    server.send(*server.receive(), CUdpAcknMsg(CUdpDatagram::E_MSG_CMD_ACKN));
    EXPECT_EQ(receiver.next(), E_CLIENT_TIMEOUT);
    EXPECT_THAT(server.received(), testing::IsEmpty());
}

TEST_F(Protocol, AcknowledgesAResponseOfTheLongCycle)
{
    startRead();
    const auto command = server.receive();
    server.send(*command, CUdpAcknMsg(CUdpDatagram::E_MSG_CMD_ACKN));
    server.send(*command, part("value"), false);
    EXPECT_EQ(receiver.next(), E_NONE);
    const auto acknowledgement = server.receive();
    EXPECT_EQ(acknowledgement->msgType(), CUdpDatagram::E_MSG_RESP_ACKN);
    EXPECT_EQ(acknowledgement->okCnt(), command->okCnt());
    EXPECT_EQ(acknowledgement->returnPort(), command->returnPort());
}

TEST_F(Protocol, TriesAgainAfterTwoRefusalsButNotAfterThree)
{
    startRead();
    for (int i = 0; i < 3; i++)
        server.send(*server.receive(), CUdpAcknMsg(CUdpDatagram::E_MSG_CMD_NACK));
    EXPECT_EQ(receiver.next(), E_SERVER_BUSY);
    EXPECT_THAT(server.received(), testing::IsEmpty());
}

TEST_F(Protocol, TakesNoAnswerFromAStrangerOrWithAWrongChecksum)
{
    startRead();
    const auto command = server.receive();
    PlayedServer("127.0.0.2").send(*command, part("another host"));
    PlayedServer("127.0.0.1", cPort + 1).send(*command, CUdpAcknMsg(CUdpDatagram::E_MSG_CMD_NACK));
    server.checksumError = 1;
    server.send(*command, part("damaged"));
    server.checksumError = 0;
    server.send(*command, part("right"));
    EXPECT_EQ(receiver.next(), E_NONE);
    EXPECT_EQ(receiver.value, "right");
    EXPECT_THAT(server.received(), testing::IsEmpty());
}

TEST_F(Protocol, AFloodOfStrangeDatagramsDoesntFillTheLog)
{
    log->setNewMode(eUsualMode);
    QUdpSocket stranger;
    for (int round = 0; round < 5; round++) {
        startRead();
        const auto command = server.receive();
        for (int i = 0; i < 100; i++)
            stranger.writeDatagram("x", 1, cLocalhost, command->returnPort());
        server.send(*command, part("value"));
        EXPECT_EQ(receiver.next(), E_NONE);
    }
    const int lines = log.lines().filter("Invalid UDP datagram").size();
    EXPECT_TRUE(lines > 0 && lines <= 50) << lines;
}

TEST_F(Protocol, DropsTheOutcomeOfABlockingCallThatGaveUp)
{
    QByteArray value;
    EXPECT_EQ(read(50, value), E_CLIENT_TIMEOUT);
    const auto abandoned = server.receive();
    auto next = std::async(std::launch::async, [&] { return read(cPatienceMs, value); });
    const auto awaited = server.receive();
    server.send(*abandoned, part("late"));
    soon([&] { return log.contains("Response is received"); });
    server.send(*awaited, part("its own"));
    EXPECT_EQ(next.get(), E_NONE);
    EXPECT_EQ(value, "its own");
}

// It would overwrite what the caller has written since.
TEST_F(Protocol, DoesNotRepeatAWriteWhoseCallerHasGivenUp)
{
    client = dncClient(300);
    EXPECT_EQ(client->setArrayValueByIndexRaw({}, cLocalhost, cPort, 1, 0, "old", 3, true, 50), E_CLIENT_TIMEOUT);
    EXPECT_TRUE(soon([&] { return log.contains("Response is received"); })) << "the order never ends";
    EXPECT_THAT(server.received(), testing::ElementsAre(1));
}

TEST_F(Protocol, EndsAReadThatGoesWrongWithWhatItHas)
{
    CZor7DncRespError refusal;
    refusal.setStatus(E_SERVER_FIELDBUS);
    CZor7DncRespReadObjValByIndex emptyPromise = part({}, 5);
    CZor7DncRespWriteObjValByIndex otherResponse;
    CZor7SrvRespPing otherFamily;
    const std::pair<CUdpDatagram*, EZor7Error> cases[] = { { &refusal, E_SERVER_FIELDBUS },
                                                           { &emptyPromise, E_CLIENT_REC_ERROR },
                                                           { &otherResponse, E_CLIENT_REC_ERROR },
                                                           { &otherFamily, E_CLIENT_REC_ERROR } };
    for (const auto& [second, status] : cases) {
        startRead();
        server.send(*server.receive(), part("first", 5));
        server.send(*server.receive(), std::move(*second));
        EXPECT_EQ(receiver.next(), status) << second->msgStr();
        EXPECT_EQ(receiver.value, "first");
    }

    startRead(0); // time for one datagram only
    server.send(*server.receive(), part("first", 5));
    EXPECT_EQ(receiver.next(), E_CLIENT_TIMEOUT);
}

TEST_F(Protocol, CollectsAllAnswersToABroadcast)
{
    client->pingBroadcast(cLocalhost, cPort, &receiver, Receiver::mcPings, 5000);
    const auto command = server.receive();
    server.send(*command, CZor7SrvRespPing());
    server.send(*command, part("no ping"));
    PlayedServer("127.0.0.2").send(*command, CZor7SrvRespPing());
    EXPECT_EQ(receiver.next(), E_NONE);
    ASSERT_EQ(receiver.pings.size(), 2);
    EXPECT_EQ(receiver.pings[1].host.toString(), "127.0.0.2");

    client->pingBroadcast(QHostAddress("192.0.2.1"), cPort, &receiver, Receiver::mcPings, cPatienceMs); // no route
    EXPECT_EQ(receiver.next(), E_CLIENT_SEND_ERROR);
}

TEST_F(Protocol, DeliversNothingOnceTargetOrClientAreGone)
{
    startRead(cPatienceMs, std::make_unique<Receiver>().get());
    server.send(*server.receive(), part("for nobody"));
    EXPECT_TRUE(soon([&] { return log.contains("CallBack Target does not exist anymore !"); }));

    startRead(); // answered, but the outcome still waits for this thread
    startRead(); // not answered
    server.send(*server.receive(), part("too late"));
    QByteArray value;
    read(1, value);
    client.reset();
    QCoreApplication::processEvents();
    EXPECT_EQ(receiver.outcomes, 0);
}

TEST_F(Protocol, TracesCommandsAndResponsesToAFileWhileAskedTo)
{
    for (const char* name : { "dnc", "" }) {
        client->setDncTraceFile(name);
        startRead();
        server.send(*server.receive(), part("x"));
        receiver.next();
    }
    EXPECT_THAT(contentOf(CPath::logPath(false) + "dnc.log"),
                testing::AllOf(HasSubstr("<Cmd  1> Z7DncCmd_ReadObjValByIndex"), HasSubstr("<Resp 1> HEX : 78"),
                               testing::Not(HasSubstr("<Cmd  2>"))));
}

TEST_F(Protocol, CountsCommandsRepeatsErrorsAndTimes)
{
    const NClientUdpHandler::SConfig config;
    NClientOrder::SConfig times;
    const std::unique_ptr<ICClientUdpHandler> handler(ICClientUdpHandler::createUdpHandler(config, times, log.get()));
    for (const int acknTimeoutMs : { cPatienceMs, 1 }) {
        times.acknTimeoutMs = acknTimeoutMs;
        handler->execNonBlocking(cLocalhost, cPort, new CZor7SrvCmdPing, {}, false, false, 0);
    }
    server.send(*server.receive(), CZor7SrvRespPing());
    EXPECT_TRUE(soon([&] { return log.contains("I will quit") && log.contains("Ping received"); }));

    ICClientUdpHandler::SStatData data;
    handler->statData(data);
    EXPECT_EQ(std::tie(data.total, data.repeats, data.errors), std::tuple(2, 2, 1));
    EXPECT_TRUE(data.avrCycleUs > 0 && data.minCycleUs == data.avrCycleUs && data.maxCycleUs == data.avrCycleUs);
    handler->statData(data);
    EXPECT_TRUE(data.avrCycleUs > 0 && data.maxCycleUs == 0);
}

TEST_F(Protocol, KeepsItsSettingsInTheUsersDirectoryAndAddsWhatIsMissing)
{
    EXPECT_EQ(CPath::appdataPath(), qEnvironmentVariable("XDG_DATA_HOME") + "/QUILLON/");
    qputenv("APPDATA", "/tmp/roaming");
    const QString file = "/tmp/roaming/QUILLON/conf/dncClient.xml";
    writeFile(file, "<C_SETTINGS_FORMAT Version='1.0'><UDP><Port>4660</Port></UDP></C_SETTINGS_FORMAT>");
    client.reset(ICDncClient::createClient(log.get()));
    qunsetenv("APPDATA");

    startRead();
    EXPECT_EQ(server.receive()->returnPort(), 0x1234);
    for (const char* value : { "0x00001234</Port>", "1280</MaxBufferLen>", "2</MaxCmdRepeat>", "2</MaxNackRepeat>",
                               "100</AcknTimeoutMs>", "1000</DefExecTimeoutMs>", "150</NackWaitTimeMs>" })
        EXPECT_THAT(contentOf(file), HasSubstr(value));
    EXPECT_FALSE(QDir("/QUILLON/conf").exists("dncClient.xml"));
}
