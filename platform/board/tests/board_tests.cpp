// The simulated board as its driver and the people around it see it.
#include "z7tBoard.h"
#include "z7tRealtime.h"
#include "z7tShm.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace {

const CBoardRegisters cRegisters = CBoardRegisters::simulated().block(1024);
constexpr u32 cControl = 0x00;
constexpr u32 cSerialLines = 0x2C;
constexpr u32 cRunning = 0x10;
constexpr u32 cRunningWithInterrupt = 0x33;
constexpr u64 cBeat = 500'000;

struct Board : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        board_powerOn();
    }
};

struct BoardInterrupt : Board {
    RtInterrupt interrupt;

    void SetUp() override
    {
        Board::SetUp();
        rt_intr_create(&interrupt, "board", cBoardInterruptLine, 0);
        rt_intr_enable(&interrupt);
    }
    int interruptsWithin(u64 time) { return std::max(rt_intr_wait(&interrupt, time), 0); }
};

struct Chip : Board {
    // One command; the answer has a byte for each that was sent.
    static std::string send(const std::string& bytes)
    {
        std::string answer;
        cRegisters.write(cSerialLines, 6);
        for (const char byte : bytes) {
            int in = 0;
            for (int bit = 7; bit >= 0; --bit) {
                const u32 data = (byte >> bit & 1) != 0 ? 4 : 0;
                cRegisters.write(cSerialLines, data);
                in = in << 1 | (cRegisters.read(cSerialLines) >> 3 & 1);
                cRegisters.write(cSerialLines, data | 2);
            }
            answer += static_cast<char>(in);
        }
        cRegisters.write(cSerialLines, 7);
        return answer;
    }
    static void waitUntilWritten() { rt_task_sleep(10'000'000); }
    static int status() { return static_cast<u8>(send("\5?")[1]); }
};

std::string readI2c(int busAddress, u8 position, int length)
{
    std::string bytes(static_cast<size_t>(length), '#');
    EXPECT_EQ(board_i2cWrite(busAddress, &position, 1), 1);
    EXPECT_EQ(board_i2cRead(busAddress, bytes.data(), length), length);
    return bytes;
}

} // namespace

TEST_F(BoardInterrupt, ComesOnlyWhenEnabledAndAfterTheLastWasAcknowledged)
{
    cRegisters.write(cControl, cRunning);
    EXPECT_EQ(interruptsWithin(10 * cBeat), 0);
    cRegisters.write(cControl, cRunningWithInterrupt);
    EXPECT_EQ(interruptsWithin(cBeat), 1);
    EXPECT_EQ(interruptsWithin(10 * cBeat), 0);
    EXPECT_EQ(cRegisters.read(cControl), 0xFFFFFFu);
    EXPECT_EQ(interruptsWithin(cBeat), 1);
}

TEST_F(Board, ShowsItsInputsInTheImageOfTheDriveBusWhileItRuns)
{
    void* area = shmMu_initialize("ZFBUS4", 8192, 0);
    u32* image = static_cast<u32*>(shmMu_allocBlock(area, 3, 4096));
    ASSERT_NE(image, nullptr);
    rt_task_sleep(2 * cBeat);
    EXPECT_EQ(image[1], 0u);

    cRegisters.write(cControl, cRunning);
    rt_task_sleep(2 * cBeat);
    EXPECT_EQ(image[1] & 0xFF, 7u);
    EXPECT_EQ(image[9] & 1, 1u);

    std::memset(image, 0, 44); // as the controller does when it starts
    board_panel().inputs[3] = 0x80000000;
    rt_task_sleep(2 * cBeat);
    EXPECT_EQ(image[1] & 0xFF, 7u);
    EXPECT_EQ(image[4], 0x80000000u);

    cRegisters.write(cControl, 0);
    std::memset(image, 0, 44);
    rt_task_sleep(2 * cBeat);
    EXPECT_EQ(image[1], 0u) << "a stopped board must leave the images alone";
}

TEST_F(Chip, WritesOnlyWhenEnabledAndOneAtATime)
{
    send("\2\x10:a");
    waitUntilWritten();
    EXPECT_EQ(send("\3\x10??").substr(2), "\xFF\xFF") << "wasn't enabled";

    send("\6");
    EXPECT_EQ(status(), 0xF2);
    send("\2\x10:a");
    EXPECT_EQ(status(), 0xF3);
    EXPECT_EQ(send("\3\x10??").substr(2), "\xFF\xFF") << "is busy";
    waitUntilWritten();
    EXPECT_EQ(status(), 0xF0);
    EXPECT_EQ(send("\3\x10??").substr(2), ":a");
}

TEST_F(Chip, WrapsAWriteWithinItsPageAndReadsOnAcrossTheHalves)
{
    send("\6");
    send("\2\xFE"
         "abcd");
    waitUntilWritten();
    send("\xE");
    send(std::string("\xA\0"
                     "xy",
                     4));
    waitUntilWritten();
    EXPECT_EQ(send("\3\xFE????").substr(2), "abxy");
    EXPECT_EQ(send("\3\xF0??").substr(2), "cd");
}

TEST(I2cEeproms, KeepWhatIsWrittenApart)
{
    board_i2cWrite(0x56,
                   "\xF0"
                   "0123456789abcdef",
                   17);
    board_i2cWrite(0x57, std::string("\0xy", 3).data(), 3);
    board_i2cWrite(0x52, "\xFEopt", 4);
    EXPECT_EQ(readI2c(0x56, 0xFE, 4), "efxy");
    EXPECT_EQ(readI2c(0x57, 0, 1), "x");
    EXPECT_EQ(readI2c(0x52, 0xFE, 2), "op");
    EXPECT_EQ(readI2c(0x52, 0xF0, 1), "t") << "a write stays in its page";
}

TEST(I2cEeproms, DoNotAnswerWhenTheyAreMissing)
{
    char byte = 0;
    board_panel().optionBoardIsMissing = 1;
    EXPECT_EQ(board_i2cRead(0x52, &byte, 1), -1);
    EXPECT_EQ(board_i2cRead(0x57, &byte, 1), 1);
    EXPECT_EQ(board_i2cRead(0x20, &byte, 1), -1);
}
