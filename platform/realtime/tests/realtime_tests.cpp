// The framework on the real clock, and on the one that a test drives.
#include "z7tRealtime.h"

#include <gtest/gtest.h>

#include <atomic>
#include <ctime>
#include <string>
#include <thread>
#include <vector>

namespace {

constexpr u64 cMs = 1'000'000;

void waitFor(const std::atomic<bool>& flag)
{
    while (!flag)
        std::this_thread::yield();
}

struct ReleasedAtEnd {
    std::atomic<bool>& flag;
    ~ReleasedAtEnd() { flag = true; }
};

} // namespace

TEST(Task, EndsFromOutsideInsideItsWaitAndReleasesWhatItOwns)
{
    static std::atomic<bool> isRunning { false }, isReleased { false };
    static RtSemaphore never;
    rt_sem_create(&never, "never", 0, cRT_WaitFifo);
    RtTask task;
    ASSERT_EQ(rt_task_create(&task, "sleeper", 0, 10, 0), 0);
    ASSERT_EQ(rt_task_start(
                  &task,
                  [](void*) {
                      ReleasedAtEnd guard { isReleased };
                      isRunning = true;
                      rt_sem_p(&never, cRT_Infinite);
                  },
                  nullptr),
              0);
    waitFor(isRunning);

    EXPECT_EQ(rt_task_delete(&task), 0);
    EXPECT_TRUE(isReleased);
    EXPECT_NE(rt_task_delete(&task), 0) << "it has ended";
}

TEST(Task, GivesItsNameBackWhenItEnds)
{
    RtTask first, second;
    ASSERT_EQ(rt_task_create(&first, "name", 0, 10, 0), 0);
    EXPECT_EQ(rt_task_create(&second, "name", 0, 10, 0), -EEXIST);
    EXPECT_EQ(rt_task_delete(&first), 0);
    EXPECT_EQ(rt_task_create(&second, "name", 0, 10, 0), 0);
}

TEST(Task, MayDeleteItself)
{
    rt_sim_drive_clock();
    static bool wentOn = false;
    RtTask task;
    rt_task_create(&task, "short", 0, 10, 0);
    rt_task_start(
        &task,
        [](void*) {
            rt_task_delete(nullptr);
            wentOn = true;
        },
        nullptr);
    rt_task_sleep(0);
    EXPECT_FALSE(wentOn);
    EXPECT_EQ(rt_task_create(&task, "short", 0, 10, 0), 0);
}

TEST(Task, TellsTheProcessorTimeThatItHasUsed)
{
    static std::atomic<bool> isDone { false };
    RtTask task;
    rt_task_create(&task, "busy", 0, 10, 0);
    rt_task_start(
        &task,
        [](void*) {
            timespec used {};
            while (used.tv_nsec < long { 2 * cMs })
                clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
            isDone = true;
            rt_task_sleep(3600'000 * cMs);
        },
        nullptr);
    waitFor(isDone);
    RtTaskInfo info;
    ASSERT_EQ(rt_task_inquire(&task, &info), 0);
    EXPECT_STREQ(info.name, "busy");
    EXPECT_GT(info.executionTime, 1 * cMs);
    rt_task_delete(&task);
}

TEST(Semaphore, BroadcastReleasesAllWhoWaitNowAndIsLostOtherwise)
{
    rt_sim_drive_clock();
    static RtSemaphore semaphore;
    static int released = 0;
    rt_sem_create(&semaphore, "cycle", 0, cRT_WaitFifo);
    rt_sem_broadcast(&semaphore);
    EXPECT_EQ(rt_sem_p(&semaphore, 1 * cMs), cRT_TimedOut) << "nobody waited when it came";

    RtTask tasks[3];
    for (int i = 0; i < 3; ++i) {
        rt_task_create(&tasks[i], ("waiter" + std::to_string(i)).c_str(), 0, 10, 0);
        rt_task_start(
            &tasks[i],
            [](void*) {
                for (;;) {
                    rt_sem_p(&semaphore, cRT_Infinite);
                    ++released;
                }
            },
            nullptr);
    }
    rt_task_sleep(0);
    EXPECT_EQ(released, 0);
    rt_sem_broadcast(&semaphore);
    rt_task_sleep(0);
    EXPECT_EQ(released, 3);
}

TEST(Interrupt, StaysMaskedUntilItIsEnabledAgain)
{
    rt_sim_drive_clock();
    constexpr int cLine = 5;
    RtInterrupt interrupt;
    ASSERT_EQ(rt_intr_create(&interrupt, "board", cLine, cRT_InterruptNoAutoEnable), 0);
    rt_intr_enable(&interrupt);
    rt_sim_raise_interrupt(cLine);
    rt_sim_raise_interrupt(cLine);
    rt_sim_raise_interrupt(cLine);
    EXPECT_EQ(rt_intr_wait(&interrupt, 100 * cMs), 1);
    EXPECT_EQ(rt_intr_wait(&interrupt, 100 * cMs), cRT_TimedOut);
    rt_intr_enable(&interrupt);
    EXPECT_EQ(rt_intr_wait(&interrupt, 100 * cMs), 1) << "what came meanwhile is remembered once";
    rt_intr_enable(&interrupt);
    EXPECT_EQ(rt_intr_wait(&interrupt, 100 * cMs), cRT_TimedOut);
}

TEST(Interrupt, RefusesALineThatIsTaken)
{
    RtInterrupt one, other;
    EXPECT_EQ(rt_intr_create(&one, "one", 5, 0), 0);
    EXPECT_EQ(rt_intr_create(&other, "other", 5, 0), -EBUSY);
    EXPECT_EQ(rt_intr_create(&one, "one", 5, 0), 0);
    EXPECT_EQ(rt_intr_create(&other, "other", 256, 0), -EINVAL);
}

// Three tasks with beats of their own; the order of their steps follows time first, then urgency.
TEST(DrivenClock, PassesTimeInNoTimeAndInOrder)
{
    rt_sim_drive_clock();
    static std::string steps;
    struct Beat {
        char name;
        u64 period;
        int priority;
    };
    static const Beat cBeats[] = { { 'a', 2 * cMs, 10 }, { 'b', 2 * cMs, 20 }, { 'c', 3 * cMs, 30 } };
    std::vector<RtTask> tasks(std::size(cBeats));
    for (size_t i = 0; i < tasks.size(); ++i) {
        rt_task_create(&tasks[i], std::string(1, cBeats[i].name).c_str(), 0, cBeats[i].priority, 0);
        rt_task_start(
            &tasks[i],
            [](void* beat) {
                const Beat& self = *static_cast<const Beat*>(beat);
                for (u64 next = rt_timer_read();;) {
                    rt_sim_sleep_until(next += self.period);
                    steps += self.name;
                }
            },
            const_cast<Beat*>(&cBeats[i]));
    }
    const u64 start = rt_timer_read();
    rt_task_sleep(6 * cMs);
    EXPECT_EQ(steps, "bacbacba");
    EXPECT_EQ(rt_timer_read() - start, 6 * cMs);
    rt_task_sleep(3'600 * cMs);
    EXPECT_EQ(rt_timer_read() - start, 3'606 * cMs);
    for (RtTask& task : tasks)
        EXPECT_EQ(rt_task_delete(&task), 0);
}

TEST(DrivenClock, LetsAnotherThreadTakeItsTurnsAmongTheTasks)
{
    rt_sim_drive_clock();
    static RtSemaphore beat, done;
    static int beats = 0;
    rt_sem_create(&beat, "beat", 0, cRT_WaitFifo);
    rt_sem_create(&done, "done", 0, cRT_WaitFifo);
    RtTask task;
    rt_task_create(&task, "counter", 0, 10, 0);
    rt_task_start(
        &task,
        [](void*) {
            while (beats < 100 && rt_sem_p(&beat, cRT_Infinite) == 0)
                ++beats;
            rt_sem_broadcast(&done);
        },
        nullptr);
    std::thread other([] {
        for (int i = 0; i < 100; ++i) {
            rt_task_sleep(1 * cMs);
            rt_sem_broadcast(&beat);
        }
    });
    const u64 start = rt_timer_read();
    EXPECT_EQ(rt_sem_p(&done, cRT_Infinite), 0);
    EXPECT_EQ(rt_timer_read() - start, 100 * cMs);
    other.join();
}

// All share one thread, yet the exception that ends one of them is none of the others' business.
TEST(DrivenClock, EndsATaskWhileAnotherWaitsInTheMiddleOfItsOwnEnd)
{
    rt_sim_drive_clock();
    static RtTask inner;
    static int innerResult = 1;
    rt_task_create(&inner, "inner", 0, 10, 0);
    rt_task_start(
        &inner,
        [](void*) {
            rt_task_sleep(1000 * cMs);
            ADD_FAILURE() << "it went on";
        },
        nullptr);
    RtTask outer;
    rt_task_create(&outer, "outer", 0, 10, 0);
    rt_task_start(
        &outer,
        [](void*) {
            struct Owner {
                ~Owner() { innerResult = rt_task_delete(&inner); }
            } owner;
            rt_task_sleep(1000 * cMs);
        },
        nullptr);
    rt_task_sleep(0);
    EXPECT_EQ(rt_task_delete(&outer), 0);
    EXPECT_EQ(innerResult, 0);
}
