// How threads wait for each other and for time. Every wait of the framework is a waitUntil(), every release a wake().
#pragma once

#include "NTypes.h"

#include <atomic>
#include <exception>

constexpr u64 cNever = ~0ULL;

// Something that threads wait at. It must live as long as the process: who ends a task may touch the point where the
// task has just waited.
struct WaitPoint {
    std::atomic<u32> signals { 0 };
};

// What a task or a thread is for those who wake it.
struct Waiter {
    struct RtTaskState* task = nullptr; // null for a thread that the framework hasn't started
    std::atomic<WaitPoint*> waitsAt { nullptr };
    std::atomic<bool> mustEnd { false }; // set from outside; the thread ends itself at its next wait
    WaitPoint sleep;                     // where nobody but the clock wakes it

    // Kept by the driven clock
    enum class State { Away, Ready, Running, Waiting };
    State state = State::Away;
    int priority = 0;
    u64 deadline = cNever;
    Waiter* nextReady = nullptr;
    class Fiber* fiber = nullptr; // null for another thread than the driver's
    void (*body)() = nullptr;
};

// Thrown to end the current task; only the function that started the task catches it.
struct TaskEnd {
};

Waiter& currentWaiter();
void setCurrentWaiter(Waiter* waiter);

u64 timeNow();
void wake(WaitPoint& point);
void yield(Waiter& self);

// Sleeps until the point is woken after it had seen `seen` signals, or the time has come. May return early.
void park(Waiter& self, WaitPoint& point, u32 seen, u64 deadline);

// Waits until `ready()` is true (result true) or the time has come (false).
template<class Ready>
bool waitUntil(WaitPoint& point, u64 deadline, Ready ready, bool mayEnd = true)
{
    Waiter& self = currentWaiter();
    if (self.waitsAt != &point)
        self.waitsAt = &point; // before mustEnd is read: whoever sets it afterwards sees where to wake us
    for (;;) {
        const u32 seen = point.signals;
        if (mayEnd && self.mustEnd) {
            if (std::uncaught_exceptions() > 0)
                return false; // called from a destructor while the task already ends
            throw TaskEnd();
        }
        if (ready())
            return true;
        if (timeNow() >= deadline)
            return false;
        park(self, point, seen, deadline);
    }
}

// A time-out counted from now; 0 means never.
inline u64 deadlineAfter(u64 timeout)
{
    return timeout == 0 ? cNever : timeNow() + timeout;
}
