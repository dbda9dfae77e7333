// The protocol as a client sees it: a server with a scripted executer, and bytes.
#include "CUdpThread.h"
#include "CZor7SrvMsg.h"
#include "TestApplication.h"
#include "UdpPeer.h"

#include <QTimer>

#include <atomic>
#include <memory>
#include <thread>
#include <vector>

namespace {

// The user level in a SetUserLevel command says how it is executed; the one in the answer counts the executed commands.
class ScriptedExecuter : public ICCmdExecuter
{
public:
    enum Script { eAnswerInShortCycle, eAnswerInLongCycle, eNeverAnswer, eAnswerLater };

    static std::atomic<int> mAlive;

    ScriptedExecuter() { mAlive++; }
    ~ScriptedExecuter() override { mAlive--; }

    int initResult() override { return 0; }
    QString initError() override { return "ready"; }
    void setDncTrace(bool) override { }

    void executeCmd(CUdpDatagram* apCmd) override
    {
        mCount++;
        const int script = static_cast<CZor7SrvCmdSetUserLevel*>(apCmd)->userLevel();
        if (script == eAnswerLater) {
            emit cmdIsPending(COrderId(*apCmd));
            mpPending = apCmd;
            QTimer::singleShot(50, this, [this] {
                if (mpPending)
                    answer(mpPending, false);
            });
        } else if (script != eNeverAnswer) {
            answer(apCmd, script == eAnswerInShortCycle);
        }
    }
    void removePendingCommand(COrderId) override { mpPending = nullptr; }

private:
    void answer(const CUdpDatagram* cmd, bool shortCycle)
    {
        auto* const resp = new CZor7SrvRespGetUserLevel;
        resp->setHost(cmd->host());
        resp->setReturnPort(cmd->returnPort());
        resp->setOkCnt(cmd->okCnt());
        resp->setShortCycle(shortCycle);
        resp->setUserLevel(mCount);
        emit responseAvailable(resp);
    }

    u16 mCount = 0;
    CUdpDatagram* mpPending = nullptr;
};

std::atomic<int> ScriptedExecuter::mAlive = 0;

class Factory : public ICCmdExecFactory
{
public:
    ICCmdExecuter* create(ICLogfile*, const NDncServer::SUdpConfig&) override { return new ScriptedExecuter; }
};

class UdpServer : public testing::Test
{
protected:
    void start() { server = std::make_unique<CUdpThread>(config, 2, nullptr, &factory); }

    TestApplication application;
    Factory factory;
    NDncServer::SUdpConfig config = { cObjectServerPort, 10000, 10000, 2, false };
    std::unique_ptr<CUdpThread> server;
    UdpPeer client { cObjectServerPort };
};

constexpr char cCommandAckn[] = "06 00 00 00 01 00 00 00";
constexpr char cUnanswered[] = "09 00 00 00 01000000 03 00 0200"; // okCnt 1

} // namespace

TEST_F(UdpServer, AnswersANewCommandWithItsResponseAlone)
{
    start();
    client.sendRaw(""); // must neither be answered nor block what comes behind it
    client.send("09 00 00 00 01000000 03 00 0000");
    client.send("09 00 00 00 01000000 03 00 0000");
    EXPECT_EQ(client.receive(), "09 01 00 00 01 00 00 00 84 00 01 00");
    EXPECT_EQ(client.receive(), "09 01 00 00 01 00 00 00 84 00 02 00"); // in short cycle nothing is remembered
}

TEST_F(UdpServer, AnswersARepeatedCommandOnlyWithAnAcknowledgement)
{
    start();
    client.send(cUnanswered);
    EXPECT_EQ(client.ask(cUnanswered), cCommandAckn);
    EXPECT_EQ(client.ask(cUnanswered), cCommandAckn);
    EXPECT_EQ(client.ask("09 00 00 00 02000000 03 00 0000"), "09 01 00 00 02 00 00 00 84 00 02 00");
}

TEST_F(UdpServer, RefusesNewCommandsWhileItsOrderListIsFullAndRecoversByTheExecuteTimeout)
{
    const auto fillOrderList = [this] {
        client.send("09 00 00 00 01000000 03 00 0200");
        client.send("09 00 00 00 02000000 03 00 0200");
    };
    start();
    fillOrderList();
    EXPECT_EQ(client.ask("09 00 00 00 03000000 03 00 0000"), "07 00 00 00 03 00 00 00");

    ICUdpHandler::SStatData statistics;
    server->statData(statistics);
    EXPECT_EQ(statistics.total, 3);
    EXPECT_EQ(statistics.nacks, 1);
    server.reset();

    config.execTimeoutMs = 20;
    start();
    fillOrderList();
    std::string answer;
    eventually([&] {
        answer = client.ask("09 00 00 00 03000000 03 00 0000");
        return answer.substr(0, 2) == "09";
    });
    EXPECT_EQ(answer, "09 01 00 00 03 00 00 00 84 00 03 00");
}

TEST_F(UdpServer, AnnouncesACommandThatTakesLonger)
{
    start();
    EXPECT_EQ(client.ask("09 00 00 00 01000000 03 00 0300"), cCommandAckn);
    EXPECT_EQ(client.receive(), "09 00 00 00 01 00 00 00 84 00 01 00");
}

TEST_F(UdpServer, RepeatsAResponseInLongCycleUntilItIsAcknowledged)
{
    config.acknTimeoutMs = 50;
    config.maxRespRepeat = 1000;
    start();
    const std::string response = "09 00 00 00 01 00 00 00 84 00 01 00";
    EXPECT_EQ(client.ask("09 00 00 00 01000000 03 00 0100"), response);
    EXPECT_EQ(client.receive(), response);
    client.send("08 00 00 00 01000000");

    // Repeats that were on their way may still come before the next answer, but none after it.
    std::string next = client.ask("09 00 00 00 02000000 03 00 0000");
    while (next == response)
        next = client.receive();
    EXPECT_EQ(next, "09 01 00 00 02 00 00 00 84 00 02 00");
    EXPECT_EQ(client.receive(200), "nothing");
}

TEST_F(UdpServer, GivesAClientUpAfterTheLastRepeat)
{
    config.acknTimeoutMs = 20;
    start();
    client.send("09 00 00 00 01000000 03 00 0100");
    for (int sent = 0; sent < 1 + config.maxRespRepeat; sent++)
        EXPECT_EQ(client.receive(), "09 00 00 00 01 00 00 00 84 00 01 00");
    EXPECT_EQ(client.receive(100), "nothing");
    EXPECT_EQ(client.ask("09 00 00 00 01000000 03 00 0000"), "09 01 00 00 01 00 00 00 84 00 02 00");
}

TEST_F(UdpServer, KeepsACommandInWorkWhenAClientAcknowledgesAResponseThatItNeverGot)
{
    start();
    EXPECT_EQ(client.ask("09 00 00 00 01000000 03 00 0300"), cCommandAckn);
    client.send("08 00 00 00 01000000");
    EXPECT_EQ(client.receive(), "09 00 00 00 01 00 00 00 84 00 01 00");
}

TEST_F(UdpServer, AnswersFromTheAddressThatWasAskedUnlessItWasABroadcast)
{
    config.acknTimeoutMs = 20;
    config.maxRespRepeat = 1;
    start();
    UdpPeer late(cObjectServerPort, "127.0.0.2"), never(cObjectServerPort, "127.0.0.3"),
        all(cObjectServerPort, "127.255.255.255");
    const auto next = [](UdpPeer& peer) {
        const std::string type = peer.receive().substr(0, 2);
        return type + " from " + peer.sender();
    };
    late.send("09 00 00 00 01000000 03 00 0300");
    all.send("09 00 00 00 01000000 03 00 0000");
    EXPECT_EQ(next(all), "09 from 127.0.0.1");
    for (const char* expected : { "06 from 127.0.0.2", "09 from 127.0.0.2", "09 from 127.0.0.2" })
        EXPECT_EQ(next(late), expected);

    for (const char* command :
         { cUnanswered, cUnanswered, "09 00 00 00 02000000 03 00 0200", "09 00 00 00 03000000 03 00 0200" })
        never.send(command);
    EXPECT_EQ(next(never), "06 from 127.0.0.3");
    EXPECT_EQ(next(never), "07 from 127.0.0.3");
}

TEST_F(UdpServer, WantsAndGivesChecksumsWhenTheyAreRequired)
{
    config.integrityCheckRequired = true;
    start();
    UdpPeer fixed(cObjectServerPort);
    // The sum of all bytes but the checksum itself; the return port is different in every run.
    const auto withSum = [&](QByteArray datagram, int error) {
        int sum = error;
        for (const char byte : datagram)
            sum += byte;
        datagram[4] = char(sum);
        return datagram;
    };
    const QByteArray command = fixed.port() + QByteArray::fromHex(cUnanswered);
    fixed.sendRaw(withSum(command, 1)); // dropped
    fixed.sendRaw(withSum(command, 0)); // new
    fixed.sendRaw(withSum(command, 0)); // repeated
    EXPECT_EQ(fixed.receiveRaw(), withSum(fixed.port() + QByteArray::fromHex(cCommandAckn), 0));
    EXPECT_EQ(fixed.receive(100), "nothing");
}

TEST_F(UdpServer, EndsInTheMiddleOfAFlood)
{
    start();
    std::atomic<bool> flooding = true;
    std::vector<std::thread> peers;
    for (int i = 0; i < 3; i++) {
        peers.emplace_back([&flooding] {
            UdpPeer peer(cObjectServerPort);
            const QByteArray command = peer.port() + QByteArray::fromHex(cUnanswered);
            while (flooding)
                peer.sendRaw(command);
        });
    }
    ICUdpHandler::SStatData statistics;
    while (statistics.total < 10000)
        server->statData(statistics);
    server.reset();
    EXPECT_EQ(ScriptedExecuter::mAlive, 0) << "the thread was killed";
    flooding = false;
    for (std::thread& peer : peers)
        peer.join();
}

TEST_F(UdpServer, ReportsAPortThatIsTakenAsAFailedStart)
{
    start();
    EXPECT_EQ(server->initResult(), 0);
    CUdpThread second(config, 2, nullptr, &factory);
    EXPECT_NE(second.initResult(), 0);
    EXPECT_TRUE(second.initError().contains("0x3603"));
}
