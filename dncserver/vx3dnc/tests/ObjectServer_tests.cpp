// vx3Dnc as a client on the network sees it, byte by byte.
#include "CVx3CmdExecFactory.h"
#include "CUdpThread.h"
#include "DatagramStorm.h"
#include "ICDncServerRemoteReceiver.h"
#include "RunProgram.h"
#include "TestApplication.h"
#include "SmallMachine.h"

#include <QElapsedTimer>

#include <atomic>
#include <thread>

namespace {

using ObjectServer = SmallMachine;

struct Exchange {
    const char* what;
    const char* request;
    const char* answer;
};

void expectAnswers(std::initializer_list<Exchange> exchanges)
{
    UdpPeer client(cObjectServerPort);
    for (const Exchange& exchange : exchanges)
        EXPECT_EQ(client.ask(exchange.request), exchange.answer) << exchange.what;
}

void control(const char* option)
{
    EXPECT_EQ(runProgram(PROGRAM_DIR "/vx3Dnc", { option }).status, 0);
}

int memoryInKb(qint64 pid)
{
    const QByteArray status = readFile(QStringLiteral("/proc/%1/status").arg(pid));
    return status.mid(status.indexOf("VmRSS:") + 6, 12).simplified().split(' ').value(0).toInt();
}

} // namespace

TEST_F(ObjectServer, ReadsAndWritesObjectsByIndexAndByName)
{
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    poke<u16>(100, 0x1234);
    expectAnswers({
        { "read by index: size wanted, offset, index", "0a 00 00 00 01000000 03 00 00000000  0000 00000000 000b0000",
          "0a 01 00 00 01 00 00 00 83 00 02 00 00 00 00 00 34 12" },
        { "write by index: index, offset, length, data",
          "0a 00 00 00 02000000 04 00 00000000  000b0000 00000000 0200 7856",
          "0a 01 00 00 02 00 00 00 84 00 00 00 00 00" },
        { "read one byte by name from offset 1, with the device's serial number",
          "0a 00 00 00 03000000 01 00 67120000  0100 01000000 0d00 5b306230305d25332531256e00",
          "0a 01 00 00 03 00 00 00 81 00 01 00 00 0b 00 00 00 00 00 00 56" },
        { "write by name", "0a 00 00 00 04000000 02 00 00000000  00000000 0d00 5b306230305d25332531256e00 0100 aa",
          "0a 01 00 00 04 00 00 00 82 00 00 0b 00 00 01 00 00 00" },
    });
    EXPECT_EQ(peek<u16>(100), 0x56aa);
}

TEST_F(ObjectServer, ExchangesACommandBlockForAnAnswerBlock)
{
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    poke<u32>(400, 0x44332211);
    expectAnswers({
        { "write 4 bytes at offset 8 of the one, read 4 bytes of the other",
          "0a 00 00 00 01000000 07 00 00000000  01380000 08000000 0400 0400 00000000 02380000 0a0b0c0d",
          "0a 01 00 00 01 00 00 00 87 00 00 00 0c 00 00 00 04 00 04 00 00 00 11 22 33 44" },
        { "the read is answered even if the write is refused",
          "0a 00 00 00 02000000 07 00 00000000  010b0000 00000000 0200 0400 00000000 02380000 0a0b",
          "0a 01 00 00 02 00 00 00 87 09 09 00 00 00 00 00 04 00 04 00 00 00 11 22 33 44" },
    });
    EXPECT_EQ(peek<u32>(208), 0x0d0c0b0a);
}

TEST_F(ObjectServer, HoldsTheWriteSemaphoreWhileItWritesToAMailbox)
{
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    UdpPeer client(cObjectServerPort);
    for (const char* index : { "10130000", "10140000" }) {
        std::atomic<bool> seen = false, givenUp = false;
        std::thread controller([&] {
            while (!seen && !givenUp)
                seen = semaphore() == 1;
        });
        for (int writes = 0; !seen && writes < 200000; writes++)
            client.ask(QByteArray("0a 00 00 00 01000000 04 00 00000000 ") + index + " 00000000 0200 0580");
        givenUp = true;
        controller.join();
        EXPECT_TRUE(seen) << index;
        EXPECT_EQ(semaphore(), 0);
    }
}

TEST_F(ObjectServer, LeavesTheWriteSemaphoreSetOnlyForAHost)
{
    poke<u8>(mcSemaphore, 0x81); // of a server that died
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    EXPECT_EQ(semaphore(), 0x80);

    expectAnswers({ { "behind the end of the mailbox", "0a 00 00 00 01000000 04 00 00000000  10130000 10000000 0100 05",
                      "0a 01 00 00 01 00 00 00 84 0e 00 00 00 00" } });
    EXPECT_EQ(semaphore(), 0x80);

    expectAnswers({
        { "the host takes it", "0a 00 00 00 02000000 04 00 00000000  030a0000 00000000 0100 01",
          "0a 01 00 00 02 00 00 00 84 00 00 00 00 00" },
        { "and writes a part", "0a 00 00 00 03000000 04 00 00000000  10130000 00000000 0100 05",
          "0a 01 00 00 03 00 00 00 84 00 01 00 00 00" },
    });
    EXPECT_EQ(semaphore(), 1);
}

TEST_F(ObjectServer, RefusesWithTheReason)
{
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    expectAnswers({
        { "no such object", "0a 00 00 00 01000000 03 00 00000000  0000 00000000 99990000",
          "0a 01 00 00 01 00 00 00 83 0a 00 00 00 00 00 00" },
        { "no such name", "0a 00 00 00 01000000 01 00 00000000  0000 00000000 0200 4100",
          "0a 01 00 00 01 00 00 00 81 0a 00 00 00 00 00 00 00 00 00 00" },
        { "offset behind the end", "0a 00 00 00 01000000 03 00 00000000  0000 02000000 000b0000",
          "0a 01 00 00 01 00 00 00 83 0e 00 00 00 00 00 00" },
        { "no such dimension", "0a 00 00 00 01000000 03 01 00000000  0000 00000000 000b0000",
          "0a 01 00 00 01 00 00 00 83 10 00 00 00 00 00 00" },
        { "nothing to write", "0a 00 00 00 01000000 04 00 00000000  000b0000 00000000 0000",
          "0a 01 00 00 01 00 00 00 84 04 00 00 00 00" },
        { "another device's serial number", "0a 00 00 00 01000000 03 00 01000000  0000 00000000 000b0000",
          "0a 01 00 00 01 00 00 00 ff 0d" },
        { "user level too low", "0a 00 00 00 01000000 04 00 00000000  010b0000 00000000 0200 0a0b",
          "0a 01 00 00 01 00 00 00 84 09 00 00 00 00" },
        { "raise it", "09 00 00 00 01000000 03 00 0500", "09 01 00 00 01 00 00 00 83 00" },
        { "which is it?", "09 00 00 00 01000000 04 00", "09 01 00 00 01 00 00 00 84 00 05 00" },
        { "now the object can be written", "0a 00 00 00 01000000 04 00 00000000  010b0000 00000000 0200 0a0b",
          "0a 01 00 00 01 00 00 00 84 00 00 00 00 00" },
    });
}

TEST_F(ObjectServer, WaitsForTheControllerToFillItsObjects)
{
    poke<u32>(0, 0);
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    const char* const read = "0a 00 00 00 01000000 03 00 00000000  0000 00000000 000b0000";
    expectAnswers({ { "not yet", read, "0a 01 00 00 01 00 00 00 ff 0f" } });
    poke<u32>(0, 1);
    expectAnswers({
        { "now", read, "0a 01 00 00 01 00 00 00 83 00 02 00 00 00 00 00 00 00" },
        { "Ping: who are you?", "09 00 00 00 01000000 01 00 0000",
          "09 01 00 00 01 00 00 00 81 00 00 00 01 01 67 12 00 00 02 00 04 00 4d 00 69 00 6c 00 6c 00" },
    });
}

TEST_F(ObjectServer, NeverAnswersAResponse)
{
    Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    UdpPeer client(cObjectServerPort);
    const QByteArray serverPort = QByteArray::fromHex("0336");
    client.sendRaw(serverPort + QByteArray::fromHex("09 00 00 00 01000000 01 00 0000")); // a Ping: it answers itself
    client.sendRaw(serverPort + QByteArray::fromHex("0a 00 00 00 02000000 83 00 0000 00000000"));
    expectAnswers({ { "it still serves", "09 00 00 00 01000000 04 00", "09 01 00 00 01 00 00 00 84 00 01 00" } });
    control("-s");
    EXPECT_TRUE(server.printed("Commands : total = 4,"));
}

TEST_F(ObjectServer, KeepsNoPlaceForWhatItNeverAnswers)
{
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    UdpPeer client(cObjectServerPort);
    for (const char* okCnt : { "01", "02", "03" }) { // there is room for 5 commands in work
        client.send(QByteArray("0a 00 00 00 ") + okCnt + "000000 83 00 0000 00000000"); // a response
        client.send(QByteArray("09 00 00 00 ") + okCnt + "000001 ff 08");               // an error response
        client.send(QByteArray("00 00 00 00 ") + okCnt + "000002 00000000 0a 00");      // another server's command
    }
    EXPECT_EQ(client.ask("09 00 00 00 01000000 04 00"), "09 01 00 00 01 00 00 00 84 00 01 00");
}

TEST_F(ObjectServer, TracesCommandsAndResponsesAsTheyAre)
{
    Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    control("-t");
    EXPECT_TRUE(server.printed("DNC trace is started."));
    UdpPeer client(cObjectServerPort);
    client.ask("0a 00 00 00 03000000 01 00 00000000  0100 01000000 0d00 5b306230305d25332531256e00");
    control("-t");
    EXPECT_TRUE(server.printed("I will toggle dnc trace.\nDNC trace is halted."));
    const QByteArray trace = readFile("/QUILLON/log/vx3DncTrace.log");
    EXPECT_TRUE(trace.contains("<Cmd  1> ") && trace.contains("[0b00]%3%1%n") && trace.contains("<Resp 1> "))
        << trace.toStdString();
    EXPECT_TRUE(readFile(cSettingsFile).contains("<DncTraceEnabled Type=\"BOOLEAN\">FALSE"));
}

TEST_F(ObjectServer, SurvivesAStormOfRandomAndMutatedDatagrams)
{
    // What a sanitizer keeps for a while isn't growth.
    qputenv("ASAN_OPTIONS", "quarantine_size_mb=0:thread_local_quarantine_size_kb=0");
    const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
    DatagramStorm datagrams = {
        "0000 0a 00 00 00 01000000 03 00 00000000 0000 00000000 000b0000",
        "0000 0a 00 00 00 01000000 04 00 00000000 000b0000 00000000 0200 7856",
        "0000 0a 00 00 00 01000000 01 00 00000000 0100 01000000 0d00 5b306230305d25332531256e00",
        "0000 0a 00 00 00 01000000 07 00 00000000 02380000 08000000 0400 0400 00000000 01380000 "
        "0a0b0c0d",
        "0000 09 00 00 00 01000000 01 00 0000",
        "0000 08 00 00 00 01000000",
        "",
    };
    UdpPeer client(cObjectServerPort);
    const auto storm = [&] {
        for (int i = 0; i < 20000; i++) {
            client.sendRaw(datagrams.next());
            if (i % 50 == 0) // in step with the server, so that its socket drops none
                client.ask("09 00 00 00 01000000 04 00");
        }
    };
    storm();
    const int before = memoryInKb(server.pid());
    storm();
    EXPECT_LT(memoryInKb(server.pid()), before + 1024);

    EXPECT_LT(QFileInfo(cLogFile).size(), 1000000) << "a flood fills the disk";

    UdpPeer other(cObjectServerPort);
    EXPECT_EQ(other.ask("09 00 00 00 01000000 04 00").substr(0, 2), "09");
}

TEST_F(ObjectServer, LetsNoClientFloodItsOutputWithErrorsOfTheDictionary)
{
    QElapsedTimer time;
    time.start();
    {
        const Vx3Dnc server({ QStringLiteral("-f=") + mcDictionary });
        UdpPeer client(cObjectServerPort);
        for (int i = 0; i < 500; i++)
            client.ask("0a 00 00 00 01000000 03 00 00000000  0000 02000000 000b0000");
    }
    const int lines = Vx3Dnc::output().count("[z7tOdict]");
    EXPECT_GT(lines, 0);
    EXPECT_LE(lines, 50 * (1 + time.elapsed() / 10000));
}

TEST_F(ObjectServer, ObeysTheRemoteReceiver)
{
    TestApplication application;
    CVx3CmdExecFactory factory(mcDictionary, 0, 1);
    const NDncServer::SUdpConfig config = { cObjectServerPort, 1000, 100, 2, false };
    CUdpThread server(config, 5, nullptr, &factory);
    ASSERT_EQ(server.initResult(), 0) << server.initError().toStdString();

    ICDncServerRemoteReceiver* const receiver = ICDncServerRemoteReceiver::started(cObjectServerPort);
    ASSERT_TRUE(receiver);
    emit receiver->setUserLevel(5);
    expectAnswers({ { "the new level", "09 00 00 00 01000000 04 00", "09 01 00 00 01 00 00 00 84 00 05 00" } });
}

TEST(DummyObjectServer, AnswersFromMemoryWithoutAController)
{
    writeFile(cSettingsFile, "<C_SETTINGS_FORMAT Version='1.0'><UDP><IntegrityCheckRequired Type='BOOLEAN'>FALSE"
                             "</IntegrityCheckRequired></UDP></C_SETTINGS_FORMAT>");
    const Vx3Dnc server({ "-dmc", "-n=A machine whose name takes more than 31 characters", "-c=Two" });
    expectAnswers({
        { "number of drives", "0a 00 00 00 01000000 03 00 00000000  0000 00000000 05010000",
          "0a 01 00 00 01 00 00 00 83 00 04 00 00 00 00 00 01 00 00 00" },
        { "the end of the name, always terminated", "0a 00 00 00 01000000 03 00 00000000  0000 3c000000 00030000",
          "0a 01 00 00 01 00 00 00 83 00 04 00 00 00 00 00 65 00 00 00" },
        { "3 bytes of the configuration name", "0a 00 00 00 01000000 03 00 00000000  0300 01000000 01020000",
          "0a 01 00 00 01 00 00 00 83 00 03 00 04 00 00 00 77 6f 00" },
        { "no such object", "0a 00 00 00 01000000 03 00 00000000  0000 00000000 01010000",
          "0a 01 00 00 01 00 00 00 83 0a 00 00 00 00 00 00" },
        { "a write is accepted", "0a 00 00 00 01000000 04 00 00000000  05010000 00000000 0100 09",
          "0a 01 00 00 01 00 00 00 84 00 00 00 00 00" },
        { "and changes nothing", "0a 00 00 00 01000000 03 00 00000000  0100 00000000 05010000",
          "0a 01 00 00 01 00 00 00 83 00 01 00 01 00 00 00 01" },
        { "there is no user level", "09 00 00 00 01000000 04 00", "09 01 00 00 01 00 00 00 ff 08" },
    });
}
