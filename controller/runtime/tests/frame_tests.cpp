// Threads, interrupt task and byte queues of the real-time frame.
#include "bytequeue.h"
#include "errorcodes.h"
#include "realtime.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <string>
#include <thread>
#include <vector>

// Ordinary users may not lock much memory. The tests need none of it locked.
static int lockResult = 0;
extern "C" int mlockall(int) noexcept
{
    errno = EPERM;
    return lockResult;
}

namespace {

constexpr u64 cSecond = 1'000'000'000;
constexpr int cLine = 9;

void sleepForEver(void*)
{
    for (;;)
        RealTime::RT_sleepMS(1000);
}

int createThread(void (*entry)(void*), const std::string& name)
{
    return RealTime::RT_createThread(name.c_str(), 10, false, false, entry, nullptr, false, true);
}

struct Frame : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        ASSERT_EQ(RealTime::initModule(nullptr), 0u);
    }
};

struct FrameInterrupt : Frame {
    static inline int handlerCalls = 0;

    void SetUp() override
    {
        Frame::SetUp();
        ASSERT_EQ(RealTime::RT_installISR(
                      "T_ISR", [] { ++handlerCalls; }, cLine),
                  0);
        rt_task_sleep(0);
    }
    void interrupt()
    {
        rt_sim_raise_interrupt(cLine);
        rt_task_sleep(0);
    }
};

std::string readAll(int fifo, int max = 70'000)
{
    std::string text(static_cast<size_t>(max) + 1, '#');
    text.resize(static_cast<size_t>(RealTime::RT_ReadRTF(fifo, text.data(), max)));
    return text;
}

} // namespace

TEST_F(Frame, HasRoomForSixteenModuleThreads)
{
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(createThread(sleepForEver, "T" + std::to_string(i)), i + 2);
    EXPECT_EQ(RealTime::getNoOfThreads(), 18);
    testing::internal::CaptureStdout();
    EXPECT_EQ(createThread(sleepForEver, "late"), 0);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nrealtime::RT_createThread(). Too much threads!!!! Name: late\n");

    RealTime::RT_deleteThread(5);
    EXPECT_EQ(createThread(sleepForEver, "next"), 5);
    EXPECT_STREQ(RealTime::getNameOfThread(5), "next");
    RealTime::closeModule();
    EXPECT_EQ(RealTime::getNoOfThreads(), 2);
}

TEST_F(Frame, TakesTheSlotOfAFinishedTaskBack)
{
    static int runs = 0;
    for (int i = 0; i < 40; ++i) {
        EXPECT_EQ(createThread([](void*) { ++runs; }, "script"), 2);
        rt_task_sleep(0);
    }
    EXPECT_EQ(runs, 40);
    EXPECT_EQ(RealTime::getNoOfThreads(), 2);
}

// On the real clock, where the last task may still be on its way out.
TEST(Threads, GetTheNameOfOneThatHasJustFinished)
{
    ASSERT_EQ(RealTime::initModule(nullptr), 0u);
    for (int i = 0; i < 50; ++i) {
        ASSERT_NE(createThread([](void*) {}, "job"), 0);
        while (RealTime::getNoOfThreads() > 2)
            std::this_thread::yield();
    }
}

TEST(Threads, NeedLockedMemory)
{
    lockResult = -1;
    testing::internal::CaptureStderr();
    EXPECT_EQ(RealTime::initModule(nullptr), 0xFFFFFFFF);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "mlockall() fehlgeschlagen: Operation not permitted\n");
}

TEST_F(FrameInterrupt, CountsAsValidAfterTwentyInARowUntilOneIsMissing)
{
    for (int left = 19; left >= 0; --left) {
        interrupt();
        EXPECT_EQ(RealTime::ValidInterruptCount, left);
    }
    interrupt();
    EXPECT_EQ(RealTime::ValidInterruptCount, 0);
    EXPECT_EQ(handlerCalls, 21);

    rt_task_sleep(cSecond / 10);
    EXPECT_EQ(RealTime::ValidInterruptCount, 20);
    EXPECT_EQ(handlerCalls, 22) << "the handler runs after a time-out as well";
    interrupt();
    EXPECT_EQ(RealTime::ValidInterruptCount, 19);
}

TEST_F(FrameInterrupt, TreatsAFailingWaitAsTimeOutWithoutSpinning)
{
    for (int i = 0; i < 20; ++i)
        interrupt();
    const int before = handlerCalls;
    RealTime::sInterruptDescripture = {};
    rt_task_sleep(cSecond);
    EXPECT_EQ(RealTime::ValidInterruptCount, 20);
    EXPECT_NEAR(handlerCalls - before, 10, 1);
}

TEST_F(FrameInterrupt, CannotBeDeletedByAModuleWhoseThreadWasNeverCreated)
{
    RealTime::RT_deleteThread(0);
    RealTime::RT_deleteThread(1);
    RealTime::RT_deleteThread(-1);
    RealTime::RT_deleteThread(18);
    interrupt();
    EXPECT_EQ(handlerCalls, 1);
    EXPECT_EQ(RealTime::getNoOfThreads(), 2);
}

TEST(Fifo, HoldsOneByteLessThanItsSizeAndDropsTheRest)
{
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(RealTime::RT_OpenRTF(), i);
    EXPECT_EQ(RealTime::RT_OpenRTF(), int { eERR_RTimeFifo });

    std::string data(70'000, 'a');
    data[0] = 'b';
    RealTime::RT_WriteRTF(2, data.c_str(), 70'000);
    EXPECT_EQ(readAll(2, 10), data.substr(0, 10));
    RealTime::RT_WriteRTF(2, "0123456789ABC", 13);
    EXPECT_EQ(readAll(2), std::string(65'525, 'a') + "0123456789");

    for (const int wrong : { -1, 4, int { eERR_RTimeFifo } }) {
        RealTime::RT_WriteRTF(wrong, "x", 1);
        EXPECT_EQ(readAll(wrong, 1), "");
    }
}

TEST(Fifo, WaitsASecondWhenItIsEmpty)
{
    rt_sim_drive_clock();
    const int fifo = RealTime::RT_OpenRTF();
    const i64 start = RealTime::RT_getTimeNS();
    EXPECT_EQ(readAll(fifo), "");
    EXPECT_EQ(RealTime::RT_getTimeNS() - start, i64 { cSecond });
}

// Real threads on the real clock: every line must come out whole, and none may be missing.
TEST(Fifo, KeepsTheLinesOfManyWritersApart)
{
    const int fifo = RealTime::RT_OpenRTF();
    constexpr int cWriters = 4, cLines = 500;
    std::atomic<int> ready { 0 };
    std::vector<std::thread> writers;
    for (int writer = 0; writer < cWriters; ++writer) {
        writers.emplace_back([&, writer] {
            ++ready;
            while (ready < cWriters) { }
            for (int line = 0; line < cLines; ++line) {
                std::string text(static_cast<size_t>(1 + line % 50), static_cast<char>('a' + writer));
                text += '\n';
                RealTime::RT_WriteRTF(fifo, text.c_str(), static_cast<int>(text.size()));
            }
        });
    }
    for (std::thread& writer : writers)
        writer.join();

    const std::string text = readAll(fifo);
    int lines[cWriters] = {};
    for (size_t begin = 0, end; (end = text.find('\n', begin)) != std::string::npos; begin = end + 1) {
        const int writer = text[begin] - 'a';
        const size_t length = static_cast<size_t>(1 + lines[writer]++ % 50);
        ASSERT_EQ(text.substr(begin, end - begin), std::string(length, text[begin]));
    }
    for (const int count : lines)
        EXPECT_EQ(count, cLines);
}
