// vx2Dnc between a PC tool and the interface records, with the test as the controller.
#include "CVx2DncCmdHdr.h"
#include "DatagramStorm.h"
#include "NVX2Block.h"
#include "RunningMachine.h"
#include "Vx2Tool.h"

#include <QtEndian>

#include <atomic>
#include <numeric>
#include <optional>
#include <thread>

using namespace NVX2;

namespace {

constexpr char cLogFile[] = "/QUILLON/log/vx2Dnc.log";
constexpr char cReadParameter[] = "0b 00  3412 56";
constexpr u8 cNoDrive = 23;

class Gateway : public testing::Test
{
protected:
    Gateway()
    {
        RunningMachine::makeMemory();
        records = RunningMachine::block<tsVX2Block>(53)->interfaces;
        records[cNoDrive].VX2_State = eVX2_NotAvailable;
        setUpGateway(cNever, cNever);
    }

    void start()
    {
        RunningMachine::startObjectServer();
        readyWord() = 1;
        server.emplace("vx2Dnc");
    }

    static std::atomic<u32>& readyWord() { return *RunningMachine::block<std::atomic<u32>>(0); }
    u32 state(int slot) const { return __atomic_load_n(&records[slot].VX2_State, __ATOMIC_ACQUIRE); }

    // "length, direction, object, sub-index" and the data of a write, as they lie in the record.
    std::string takeRequest(int slot)
    {
        if (!eventually([&] { return state(slot) == eVX2_Ready; }))
            return "none";
        tsVX2Interface& record = records[slot];
        record.VX2_State = eVX2_Busy;
        const int size = 8 + (record.VX2_RdWr == eVX2_Write ? record.VX2_Length : 0);
        return QByteArray(reinterpret_cast<const char*>(&record.VX2_Length), size).toHex().toStdString();
    }

    void answer(int slot, u32 error, u8 length) // the data count from 1
    {
        tsVX2Interface& record = records[slot];
        record.VX2_Error = error;
        record.VX2_Length = length;
        std::iota(std::begin(record.VX2_ObjData), std::end(record.VX2_ObjData), u8 { 1 });
        __atomic_store_n(&record.VX2_State, eVX2_Done, __ATOMIC_RELEASE);
    }

    static bool logged(const char* text)
    {
        return eventually([=] { return readFile(cLogFile).contains(text); });
    }

    tsVX2Interface* records;
    std::optional<RunningServer> server;
    Vx2Tool tool;
};

} // namespace

TEST_F(Gateway, KeepsRequestsWithinTheRecord)
{
    start();
    const struct {
        const char* what;
        const char* command;
        const char* request;
    } cases[] = {
        { "3 words from the last address", "03 00  03 ffff", "0600700003000100" },
        { "127 words are 24", "03 00  7f 0000", "3000700004000000" },
        { "and so are 128", "03 00  80 0000", "3000700004000000" },
        { "half of the option data is none", "09 00  01 11 22 33", "040187000000000011220000" },
        { "more of it is cut", "09 00  03 11 22 334455", "040187000000000011223344" },
        { "the size code of 2 bytes", "0c 00  3412 56 08 0102030405060708", "02013412560000000102" },
        { "a sub-index of 32 bits", "0d 00  3412 01020384", "3000341201020384" },
    };
    for (const auto& row : cases) {
        tool.give(5, row.command);
        EXPECT_EQ(takeRequest(5), row.request) << row.what;
        answer(5, 0, 255);
        tool.response(5);
    }
}

TEST_F(Gateway, TurnsEachResultIntoItsResponse)
{
    start();
    QByteArray wholeRecord(cDataSize, '\0');
    std::iota(wholeRecord.begin(), wholeRecord.end(), char { 1 });
    const std::string allData = wholeRecord.toHex(' ').toStdString();
    const char *readMemory = "03 00  01 0000", *readWide = "0d 00  3412 00000000";
    const char* writeParameter = "0c 00  3412 56 00 0102030400000000";
    const struct {
        const char* command;
        u32 error;
        u8 length;
        std::string response;
    } cases[] = {
        { readMemory, 0, 255, "83 00 30 00 " + allData },
        { readMemory, 7, 2, "83 00 00 03" },
        { readMemory, 0x90007, 2, "83 00 00 09" },
        { "09 00  00 11 22", 7, 4, "89 00 00 02" },
        { "0a 00", 7, 4, "8a 00 04 03 00 00 00 00" },
        { "0a 00", 0, 3, "8a 00 04 05 00 00 00 00" },
        { cReadParameter, 0, 2, "8b 00 01 05 00" },
        { cReadParameter, 7, 4, "8b 00 01 00 07" },
        { writeParameter, 7, 4, "8c 00 01 00 07" },
        { writeParameter, 0x50007, 4, "8c 00 01 05 00" },
        { readWide, 0, 255, "8d 00 32 00 30 00 " + allData },
        { readWide, 7, 48, "8d 00 02 00 00 07" },
        { "0e 00  3412 00000000 01 aa", 7, 1, "8e 00 01 00 07" },
    };
    for (const auto& row : cases) {
        tool.give(0, row.command);
        takeRequest(0);
        answer(0, row.error, row.length);
        EXPECT_EQ(tool.response(0), row.response) << row.command << " with error " << row.error;
    }
}

TEST_F(Gateway, RefusesWhatItCannotReachAndFindsALateDictionary)
{
    constexpr char cRefused[] = "8b 00 01 01 00";
    server.emplace("vx2Dnc");
    EXPECT_EQ(tool.ping(), "VX2 Zefbus IV Gateway. Odict is not valid !");
    tool.give(0, "03 00  01 0000"); // is left without an answer
    EXPECT_EQ(tool.command(0, cReadParameter), cRefused);

    RunningMachine::startObjectServer();
    EXPECT_EQ(tool.ping(), "VX2 Zefbus IV Gateway. Object values are not initialized !");
    EXPECT_EQ(tool.command(0, cReadParameter), cRefused);

    readyWord() = 1;
    for (const u8 servo : { cNoDrive, u8 { 24 }, u8 { 255 } })
        EXPECT_EQ(tool.command(servo, cReadParameter), cRefused);
    EXPECT_EQ(state(0), eVX2_Idle);
    tool.give(0, cReadParameter);
    EXPECT_EQ(takeRequest(0), "0400341256000000");
}

TEST_F(Gateway, AnswersNoAnswer)
{
    start();
    const QByteArray body(128, '\0');
    for (const char* okCnt : { "01", "02", "03" }) { // together more than it has orders
        tool.send(QByteArray("00 00 00 00") + okCnt + "000001  00000000 8c 00 01 00 00");
        tool.sendRaw(tool.port() + QByteArray::fromHex(QByteArray("02 00 00 00") + okCnt + "000002  00000000") + body);
    }
    tool.sendRaw(QByteArray::fromHex("0236 02 00 00 00 01000000  7f000000") + body); // a Ping back to the gateway
    tool.ping();
    EXPECT_EQ(state(0), eVX2_Idle);
    server->signal(SIGHUP);
    EXPECT_TRUE(server->printed("Commands : total = 8,"));
}

TEST_F(Gateway, ServesOneCommandAtATimeAndEachOnce)
{
    start();
    Vx2Tool others[3];
    EXPECT_EQ(tool.ask("00 00 00 00 07000000  00000000 0a 00"), "06 00 00 00 07 00 00 00");
    takeRequest(0);
    EXPECT_EQ(tool.ask("00 00 00 00 07000000  00000000 0a 00"), "06 00 00 00 07 00 00 00") << "a repeat";
    tool.send("08 00 00 00 07000000"); // RESP-ACKN, too early to count
    others[0].give(1, cReadParameter);
    for (int i = 0; i < 3; i++)
        others[1].give(2, cReadParameter);
    EXPECT_EQ(others[2].ask("00 00 00 00 01000000  00000000 0a 00"), "07 00 00 00 01 00 00 00") << "CMD-NACK";
    EXPECT_EQ(state(1), eVX2_Idle);

    answer(0, 0, 4);
    EXPECT_EQ(tool.receive(), "00 00 00 00 07 00 00 00 00 00 00 00 8a 00 04 00 01 02 03 04");
    EXPECT_EQ(takeRequest(1), "0400341256000000");
    EXPECT_EQ(state(0), eVX2_Done);
    EXPECT_EQ(state(2), eVX2_Idle);
}

TEST_F(Gateway, GivesACommandUpAndNeverTakesItsResultForTheNext)
{
    setUpGateway(6000, cNever); // long enough for what the test does meanwhile, on a busy machine too
    start();
    tool.give(0, "0a 00");
    takeRequest(0);
    ASSERT_TRUE(logged("The actual executed command is canceled."));

    tool.give(0, cReadParameter);
    EXPECT_EQ(state(0), eVX2_Busy);
    answer(0, 0, 4);
    EXPECT_EQ(takeRequest(0), "0400341256000000");
    answer(0, 7, 4);
    EXPECT_EQ(tool.response(0), "8b 00 01 00 07");
}

TEST_F(Gateway, RepeatsAResponseTwiceAndProtectsItWithAChecksum)
{
    setUpGateway(cNever, 10, true);
    start();
    CVx2DncCmdCheckOpCmd cmd;
    cmd.setReturnPort(qFromLittleEndian<u16>(tool.port().constData()));
    cmd.setOkCnt(0x12345678);
    cmd.setModuleAddr(cNoDrive);
    cmd.setCheckSum(cmd.calcCheckSum());
    tool.sendRaw(cmd.toLittleEndianBuffer());

    for (const char* name : { "CMD-ACKN", "CVx2DncRespCheckOpCmd", "CVx2DncRespCheckOpCmd", "CVx2DncRespCheckOpCmd" }) {
        QString error;
        const std::unique_ptr<CUdpDatagram> got(
            CUdpDatagram::createFromLittleEndianBuffer(tool.receiveRaw(), error, true));
        EXPECT_EQ(got ? got->msgStr() : error, name);
    }
    EXPECT_TRUE(logged("Order will be deleted."));
    EXPECT_EQ(tool.receive(0), "nothing");
}

TEST_F(Gateway, SurvivesAStormWhileTheControllerAnswersRubbishAndTheTraceIsSwitched)
{
    setUpGateway(3, 1, false, "<Server><CommadBufferSize Type='INT32'>500</CommadBufferSize></Server>");
    start();
    DatagramStorm datagrams = {
        "0000 00 00 00 00 00000000  01000000 03 00  ff ffff",
        "0000 00 00 00 00 00000000  01000000 04 00  02 0000 a1a2a3a4",
        "0000 00 00 00 00 00000000  01000000 09 00  02 11 22 3344",
        "0000 00 00 00 00 00000000  02000000 0a 00",
        "0000 00 00 00 00 00000000  02000000 0b 00  ffff ff",
        "0000 00 00 00 00 00000000  03000000 0c 00  3412 56 10 0102030405060708",
        "0000 00 00 00 00 00000000  16000000 0d 00  ffff ffffffff",
        "0000 00 00 00 00 00000000  16000000 0e 00  3412 00000000 01 aa",
        "0000 08 00 00 00 00000000",
        "",
    };
    std::atomic<bool> isOver = false;
    std::thread controller([&] {
        for (std::minstd_rand random; !isOver; ::usleep(50))
            for (int slot = 0; slot < cInterfaceCount; slot++)
                if (state(slot) == eVX2_Ready)
                    answer(slot, random() % 4 ? 0 : u32(random()), u8(random()));
    });
    for (int i = 0; i < 100000; i++) {
        QByteArray datagram = datagrams.nextForNobody();
        if (datagram.size() > 6)
            datagram[6] = char(i); // few orders are alike
        tool.sendRaw(datagram);
        if (i % 50 == 0) // in step with the server, so that its socket drops none
            UdpPeer(cGatewayPort).ask("00 00 00 00 01000000  ff000000 0a 00");
        if (i % 5000 == 0)
            server->signal(SIGINT);
    }
    isOver = true;
    controller.join();

    EXPECT_LT(QFileInfo(cLogFile).size(), 1000000) << "a flood fills the disk";
    EXPECT_TRUE(eventually([] {
        UdpPeer other(cGatewayPort);
        return other.ask("00 00 00 00 01000000  ff000000 0a 00") == "06 00 00 00 01 00 00 00"
               && other.receive() == "00 00 00 00 01 00 00 00 ff 00 00 00 8a 00 04 01 00 00 00 00";
    }));
}
