// A clock that moves only when nobody has anything left to do, and the order in which the tasks then run.
#pragma once

#include "fiber.h"
#include "waiting.h"

#include <condition_variable>
#include <mutex>
#include <vector>

class DrivenClock
{
public:
    explicit DrivenClock(Waiter& driver);

    u64 now() const { return mNow; }

    // A new task; false without memory for its stack. It runs `body`, which calls leave() before it returns.
    bool start(Waiter& waiter, size_t stackSize, void (*body)());
    void leave(Waiter& self);

    void park(Waiter& self, WaitPoint& point, u32 seen, u64 deadline);
    void yield(Waiter& self);
    void wake(WaitPoint& point);

private:
    using Lock = std::lock_guard<std::mutex>;

    Fiber* idleFiber(size_t stackSize);
    [[noreturn]] void runTasksOnFiber();

    void makeReady(Waiter& waiter);
    void stepBack(Waiter& self);
    void awaitTurn(Waiter& self);
    void runNext();
    void advance();

    std::mutex mMutex; // stays locked through a switch: the fiber that arrives unlocks it
    std::condition_variable_any mTurnHasChanged;
    int mSleepingThreads = 0;

    std::atomic<u64> mNow { 1'000'000'000 };
    std::vector<Waiter*> mWaiters;
    Waiter* mFirstReady = nullptr; // a queue, the most urgent first
    Waiter* mLastReady = nullptr;  // the one that came last, while it is in the queue
    Waiter* mRunning;

    Fiber mDriverFiber;
    std::vector<Fiber*> mIdleFibers;
};

// Null while the real clock counts.
DrivenClock* drivenClock();
