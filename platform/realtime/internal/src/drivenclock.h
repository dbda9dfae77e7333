// A clock that moves only when nobody has anything left to do, and the order in which the threads then run.
#pragma once

#include "waiting.h"

#include <mutex>
#include <vector>

class DrivenClock
{
public:
    explicit DrivenClock(Waiter& driver);

    u64 now() const { return mNow; }

    // A new thread: entered by the one that starts it, so that time can't pass before it has begun.
    void enter(Waiter& waiter);
    void awaitTurn(Waiter& self);
    void leave(Waiter& self);

    void park(Waiter& self, WaitPoint& point, u32 seen, u64 deadline);
    void yield(Waiter& self);
    void wake(WaitPoint& point);

private:
    using Lock = std::unique_lock<std::mutex>;

    void makeReady(Waiter& waiter);
    void stepBack(Waiter& self, Waiter::State state, Lock& lock);
    void runNext();
    Waiter* mostUrgent() const;
    bool advance();

    std::mutex mMutex;
    std::atomic<u64> mNow { 1'000'000'000 };
    std::vector<Waiter*> mWaiters;
    Waiter* mRunning;
    u64 mReadyCount = 0;
};

// Null while the real clock counts.
DrivenClock* drivenClock();
