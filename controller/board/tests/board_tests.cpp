// The frame and the driver on the simulated board, and the driver on the files of a real one.
#include "commandline.h"
#include "cyclic.h"
#include "errorcodes.h"
#include "fpga.h"
#include "noncyclic.h"
#include "qn047100001.h"
#include "realtime.h"
#include "target.h"
#include "z7tShm.h"

#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <fstream>
#include <numeric>

namespace {

constexpr u64 cMs = 1'000'000;

TG::tsMachineData machine {};
NFPGA::tsFPGA fpga {};

struct Board : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        ASSERT_EQ(RealTime::initModule(nullptr), 0u);
        ASSERT_EQ(QN47100001::initModule(nullptr), 0u);
    }
};

struct RunningBoard : Board {
    void SetUp() override
    {
        Board::SetUp();
        shmMu_initialize("GLOBAL", 4096, 0);
        TG::psMachineData = &machine;
        NFPGA::psFPGA = &fpga;
        ASSERT_EQ(Cyclic::initModule(nullptr), 0u);
        ASSERT_EQ(NCyclic::initModule(nullptr), 0u);
        machine.MachineState = 1;
        Cyclic::enableCyclicTaskListExecution(true);
    }
};

struct TypePlate {
    std::array<u8, 512> bytes;
    operator NTypePlate::tsTypePlate*() { return reinterpret_cast<NTypePlate::tsTypePlate*>(bytes.data()); }
};

struct BoardEeprom : Board {
    static constexpr const char* cFile = "/QUILLON/simulation/board-eeprom";
    TypePlate plate;

    void SetUp() override
    {
        Board::SetUp();
        std::iota(plate.bytes.begin(), plate.bytes.end(), u8 { 1 });
    }
    static void replaceContent(const std::string& bytes) { std::ofstream(cFile, std::ios::binary) << bytes; }
};

// The kernel driver's file, filled by hand.
struct RealBoard : testing::Test {
    static constexpr const char* cFile = "/dev/qn_tos/bar0";

    void SetUp() override
    {
        rt_sim_drive_clock();
        std::filesystem::create_directory("/dev/qn_tos");
    }
    static void makeWindow(const std::array<u32, 3>& versions)
    {
        std::array<u32, 1024> registers {};
        for (size_t place = 0; place < versions.size(); ++place)
            registers[place * 256 + 6] = versions[place];
        std::ofstream(cFile).write(reinterpret_cast<const char*>(registers.data()), sizeof registers);
    }
};

} // namespace

TEST_F(RunningBoard, WakesTheCyclicTaskEvery500Microseconds)
{
    EXPECT_EQ(RealTime::ValidInterruptCount, 0);
    const u32 before = Cyclic::CycleCounter;
    machine.TimingState = 0;
    rt_task_sleep(100 * cMs);
    EXPECT_EQ(Cyclic::CycleCounter - before, 200u);
    EXPECT_EQ(machine.TimingState, 0);
    EXPECT_EQ(machine.ISR_CycleTime_Deviation, 0);

    Cyclic::enableCyclicTaskListExecution(false);
    EXPECT_EQ(RealTime::ValidInterruptCount, 20);
}

TEST_F(RunningBoard, ChangesTheFirstOutputEveryHalfSecondAsASignOfLife)
{
    const u32 before = fpga.DigitalOut[0];
    rt_task_sleep(500 * cMs);
    EXPECT_EQ(fpga.DigitalOut[0], before ^ 1);
    rt_task_sleep(500 * cMs);
    EXPECT_EQ(fpga.DigitalOut[0], before);
}

TEST_F(RunningBoard, NoticesAPulledInterruptAfter100MillisecondsAndRecovers)
{
    board_panel().interruptIsPulled = 1;
    rt_task_sleep(99 * cMs);
    EXPECT_EQ(RealTime::ValidInterruptCount, 0);
    rt_task_sleep(2 * cMs);
    EXPECT_EQ(RealTime::ValidInterruptCount, 20);
    board_panel().interruptIsPulled = 0;
    rt_task_sleep(11 * cMs);
    EXPECT_EQ(RealTime::ValidInterruptCount, 0);
}

TEST_F(RunningBoard, CountsTheFaultsOfTheDriveBus)
{
    board_panel().links = 0xFFFFFF & ~(1u << 5 | 1u << 23);
    board_panel().zeroDataTelegrams = 3;
    rt_task_sleep(5 * cMs);
    board_panel().links = 0xFFFFFF;
    rt_task_sleep(5 * cMs);
    EXPECT_EQ(machine.CRC_ErrorSum, 10u);
    EXPECT_EQ(machine.CRC_ErrorDrives[5], 10);
    EXPECT_EQ(machine.CRC_ErrorDrives[23], 10);
    EXPECT_EQ(machine.CRC_ErrorDrives[0], 0);
    EXPECT_EQ(machine.ZeroDataTelegramCounter, 3);
}

TEST_F(BoardEeprom, KeepsTheTypePlate)
{
    ASSERT_EQ(QN47100001::writeEEProm(plate), 0);
    const u8 sum = std::accumulate(plate.bytes.begin(), plate.bytes.end() - 2, u8 { 0 });
    EXPECT_EQ(plate.bytes[510], sum);
    EXPECT_EQ(plate.bytes[511], u8(~sum));

    TypePlate found {};
    ASSERT_EQ(QN47100001::readEEProm(found), 0);
    EXPECT_EQ(found.bytes, plate.bytes);
}

TEST_F(BoardEeprom, TellsADamagedTypePlate)
{
    ASSERT_EQ(QN47100001::writeEEProm(plate), 0);
    std::string flipped(plate.bytes.begin(), plate.bytes.end());
    flipped[300] ^= 0x10;
    for (const std::string& content : { flipped, std::string(512, '\0'), std::string() }) {
        replaceContent(content);
        EXPECT_EQ(QN47100001::readEEProm(plate), int { eERR_EEPromCheckSum });
    }
    EXPECT_EQ(plate.bytes[0], 0xFF) << "the record keeps what was read";
}

TEST_F(BoardEeprom, GivesUpOnAChipThatStaysBusy)
{
    board_panel().eepromStaysBusy = 1;
    EXPECT_EQ(QN47100001::writeEEProm(plate), int { eERR_EEPromTimeOut });
    EXPECT_FALSE(std::filesystem::exists(cFile));
    board_panel().eepromStaysBusy = 0;
    EXPECT_EQ(QN47100001::writeEEProm(plate), 0);
}

TEST_F(Board, TellsItsSerialNumber)
{
    const struct {
        u64 number;
        u32 result;
    } cases[] = { { 0x123456789ABCDEF0, 0 },
                  { 0, eERR_NoValidSerialNumber },
                  { ~u64 { 0 }, eERR_NoValidSerialNumber } };
    for (const auto& board : cases) {
        board_panel().serialNumber = board.number;
        u64 serial = 1;
        EXPECT_EQ(QN47100001::readSerialNumber(serial), board.result);
        EXPECT_EQ(serial, board.number);
    }
}

TEST_F(RealBoard, UsesTheFirstRegistersOfASupportedVersion)
{
    const struct {
        std::array<u32, 3> versions;
        u32 used;
    } cases[] = { { { 0x205, 0x209, 0x206 }, 0x209 }, { { 0x205, 0x20A, 0x206 }, 0x206 }, { { 0x205, 0, 0 }, 0x205 } };
    for (const auto& board : cases) {
        makeWindow(board.versions);
        ASSERT_EQ(QN47100001::initModule(nullptr), 0u);
        EXPECT_EQ(QN47100001::getFPGAVersion(), board.used);
    }
    u16 line = 1;
    EXPECT_EQ(QN47100001::getInterruptNumber(line), u32 { eERR_NoValidInterruptID }) << "a plain file has none";
    EXPECT_EQ(line, 0);
}

TEST_F(RealBoard, SaysAtOnceThatItsInterruptsWillNotCome)
{
    makeWindow({ 0x209, 0, 0 });
    testing::internal::CaptureStdout();
    EXPECT_EQ(QN47100001::initModule(nullptr), 0u);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("no interrupts of a real board"), std::string::npos);
}

TEST_F(RealBoard, GetsTheControlWordOfTheOptions)
{
    makeWindow({ 0x209, 0, 0 });
    ASSERT_EQ(QN47100001::initModule(nullptr), 0u);
    const struct {
        bool is4kHz;
        i32 interruptOption;
        u32 enabled, disabled;
    } cases[] = { { false, 0, 0x33, 0x10 }, { true, 0, 0x73, 0x50 }, { false, 0x305, 0x333, 0x310 } };
    for (const auto& options : cases) {
        NCmdLine::sCmdLine.b4kHz = options.is4kHz;
        NCmdLine::sCmdLine.InterruptNumber = options.interruptOption;
        QN47100001::enableInterrupt(true);
        EXPECT_EQ(QN47100001::pBar0.read(0), options.enabled);
        EXPECT_TRUE(QN47100001::isInterruptEnabled());
        QN47100001::enableInterrupt(false);
        EXPECT_EQ(QN47100001::pBar0.read(0), options.disabled);
        EXPECT_FALSE(QN47100001::isInterruptEnabled());
    }
    QN47100001::closeModule();
    EXPECT_EQ(QN47100001::pBar0.read(0), 0u);
}

TEST_F(RealBoard, DoesNotStartWithoutItsRegisters)
{
    std::filesystem::create_directory(cFile); // is there, but can't be opened
    EXPECT_EQ(QN47100001::initModule(nullptr), u32 { eERR_FileNotFound });
    void* address = this;
    int length = 1;
    QN47100001::getBlockAddress(QN47100001::eBlock_Registers, address, &length);
    EXPECT_EQ(address, nullptr);
    EXPECT_EQ(length, 0);
    QN47100001::closeModule();
    EXPECT_EQ(QN47100001::getFPGAVersion(), 0u);
}
