// krt88Dnc as a CNC sees it, byte by byte, on the memory of a controller that doesn't run.
#include "DatagramStorm.h"
#include "NKrt88Block.h"
#include "RunningMachine.h"
#include "UdpPeer.h"

#include <QRegularExpression>

#include <atomic>
#include <optional>
#include <thread>

namespace {

constexpr char cLogFile[] = "/QUILLON/log/krt88Dnc.log";
constexpr char cWritten[] = "08 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00";

class Markers : public testing::Test
{
protected:
    Markers()
    {
        RunningMachine::makeMemory({ "-k88" });
        records = RunningMachine::block<NKrt88::tsKRT88>(52);
        RunningMachine::startObjectServer();
        readyWord() = 1;
        server.emplace("krt88Dnc");
    }

    static std::atomic<u32>& readyWord() { return *RunningMachine::block<std::atomic<u32>>(0); }

    // Sent from another port than the one that it names for the answer.
    void send(const char* command) { sender.sendRaw(cnc.port() + QByteArray::fromHex(command)); }
    std::string ask(const char* command)
    {
        send(command);
        return cnc.receiveRaw().toHex(' ').toStdString();
    }

    NKrt88::tsKRT88* records;
    std::optional<RunningServer> server;
    UdpPeer cnc { cCncServerPort };
    UdpPeer sender { cCncServerPort };
};

} // namespace

TEST_F(Markers, AreWrittenAndReadInTheCncsOrderOfBytes)
{
    EXPECT_EQ(ask("09 01 05 2a  08 0c fa00 ff00 feffffff aaaaaaaa 00000000"), std::string("01 09 05 2a ") + cWritten);
    EXPECT_EQ(i32 { records[7].freeMarkers129[126] }, -2);
    EXPECT_EQ(double { records[7].R_Temp }, 0.0) << "what lies behind it";

    EXPECT_EQ(ask("09 01 05 2b  08 0c fb00 0000 0940fb214454182d 00000000"), std::string("01 09 05 2b ") + cWritten);
    EXPECT_EQ(double { records[7].R_Temp }, M_PI); // misaligned
    EXPECT_EQ(ask("09 01 05 2c  07 00 fb80 0000 0000000000000000 ffffffff"),
              "01 09 05 2c 07 0c fb 80 00 00 09 40 fb 21 44 54 18 2d 00 00 00 00");
    EXPECT_EQ(ask("09 01 05 2d  07 00 fa80 ff00 ffffffffffffffff ffffffff"),
              "01 09 05 2d 07 0c fa 80 ff 00 fe ff ff ff 00 00 00 00 00 00 00 00");
}

TEST_F(Markers, AreRefusedWhenTheyDoNotExist)
{
    send("02 01 05"); // these two get no answer at all
    send("02 01 05 00  09 0c fa00 0000 0000000000000000 00000000");
    const struct {
        const char* command;
        const char* logged;
    } cases[] = {
        { "0a 01 05 01  08 0c fa00 0000 0100000000000000 00000000",
          "setHandleValue(IMerker) : Krt88 id 8 exceeds dimension of 8." },
        { "00 01 05 02  07 0c fb00 0000 0000000000000000 00000000",
          "getHandleValue(RMerker) : Krt88 id 254 exceeds dimension of 8." },
        { "02 01 05 03  08 0c fb00 0001 0100000000000000 00000000", "Subindex 256 exceeds limet of 256." },
        { "02 01 05 04  07 0c f880 0000 0000000000000000 00000000", "getHandleValue() : Unknown Handle 248." },
        { "02 01 05 05  07 0c fa00 0000 0000000000000000 000000",
          "wrong size 23 received. Expected size = 24. OkCnt = 5." },
        { "02 01 05 06  07 0c fa00 0000 0000000000000000 0000000000", "wrong size 25 received." },
        { "02 01 06 07", "Unknown DNC Command 6 received. OkCnt = 7." },
    };
    for (const auto& row : cases) {
        const std::string command = row.command;
        EXPECT_EQ(ask(row.command), "01 " + command.substr(0, 2) + " ff " + command.substr(9, 2));
        EXPECT_TRUE(readFile(cLogFile).contains(row.logged)) << row.logged;
    }

    readyWord() = 0; // the controller has ended
    EXPECT_EQ(ask("02 01 05 08  08 0c fa00 0000 0100000000000000 00000000"), "01 02 ff 08");
    EXPECT_EQ(i32 { records[0].N_DNC_CMD }, 0);
    server->signal(SIGHUP);
    EXPECT_TRUE(server->printed("Commands : total = 6,")) << "only DebugFkt of the right size counts";
}

TEST_F(Markers, ComeFromTheAddressThatWasAskedUnlessItWasABroadcast)
{
    for (const auto& [asked, answering] : { std::pair("127.0.0.2", "127.0.0.2"), { "127.255.255.255", "127.0.0.1" } }) {
        UdpPeer peer(cCncServerPort, asked);
        peer.send("02 01 05 00  07 0c fa00 0000 0000000000000000 00000000");
        EXPECT_EQ(peer.receiveRaw().size(), 22) << asked;
        EXPECT_EQ(peer.sender(), answering);
    }
}

TEST_F(Markers, AreTracedFromOneAfterEachSwitchingOn)
{
    for (const int switchings : { 2, 3, 4 }) { // on, off and on; the first was at the start
        server->signal(SIGINT);
        ASSERT_TRUE(eventually([=] { return readFile(cLogFile).count("setDncTrace() DNC Trace is") == switchings; }));
        ask("03 01 05 07  08 0c fb80 0200 f83f000000000000 00000000");
        ask("03 01 05 08  07 0c fa00 0400 0000000000000000 00000000");
        ask("03 01 06 09");
    }
    const QString trace = readFile("/QUILLON/log/krt88DncTrace.log");
    EXPECT_EQ(QString(trace).remove(QRegularExpression("^\\S+ \\S+ ", QRegularExpression::MultilineOption)),
              "Tracelog started.\n"
              "Cmd  1 : Dest=3, Src=1 , Cmd=5, OkCnt = 7 ; setHandle : Handle=251, HSI=2, Data = 1.5\n"
              "Resp 1 : Src=3 , Dest=1, Cmd=5, OkCnt = 7 ; DbgTyp=8, DbgLen=0\n"
              "Cmd  2 : Dest=3, Src=1 , Cmd=5, OkCnt = 8 ; getHandle : Handle=250, HSI=4, Real=FALSE\n"
              "Resp 2 : Src=3 , Dest=1, Cmd=5, OkCnt = 8 ; getHandle : Handle=250, HSI=4, Data = 0x00000000\n"
              "Cmd  3 : Dest=3, Src=1 , Cmd=6, OkCnt = 9 ; \n"
              "Resp 3 : Src=3 , Dest=1, Cmd=255, OkCnt = 9 ; \n");
}

TEST_F(Markers, AreStillServedAfterAStorm)
{
    DatagramStorm rubbish = { "0900 02 01 05 00  00 0c fa00 0000 0000000000000000 00000000", "0900 02 01 05 00", "" };
    // Each of these takes 5 ms, so they are few.
    DatagramStorm accesses = { "0900 09 01 05 00  08 0c fb80 ff00 ffffffffffffffff ffffffff",
                               "0900 09 01 05 00  07 0c fa00 ff00 0000000000000000 00000000" };
    server->signal(SIGINT);
    for (int i = 0; i < 100000; i++) {
        sender.sendRaw(i % 100 == 0 ? accesses.nextForNobody() : rubbish.nextForNobody());
        if (i % 50 == 0) { // in step with the server, so that its socket drops none
            ASSERT_EQ(ask("02 01 06 00"), "01 02 ff 00");
        }
    }
    EXPECT_LT(QFileInfo(cLogFile).size(), 1000000) << "a flood fills the disk";
    EXPECT_EQ(ask("02 01 05 01  08 0c fa00 0000 0100000000000000 00000000"), std::string("01 02 05 01 ") + cWritten);
}

TEST_F(Markers, DoNotKeepTheServerFromEndingInAFlood)
{
    std::atomic<bool> isOver = false;
    std::thread flood([&] {
        for (; !isOver; ::usleep(100))
            send("02 01 05 00  07 0c fa00 0000 0000000000000000 00000000");
    });
    cnc.receiveRaw();
    server.reset();
    isOver = true;
    flood.join();
}
