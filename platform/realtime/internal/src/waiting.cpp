// Waiting on the real clock: one futex call to sleep, one to wake, nothing in between.
#include "waiting.h"

#include "drivenclock.h"
#include "z7tRealtime.h"

#include <climits>
#include <ctime>
#include <linux/futex.h>
#include <sched.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

constexpr u64 cNsPerSecond = 1'000'000'000;

std::atomic<DrivenClock*> theDrivenClock { nullptr };

// Threads that the framework hasn't started, the main thread among them.
struct OutsideWaiter {
    Waiter waiter;
    ~OutsideWaiter()
    {
        if (DrivenClock* clock = drivenClock())
            clock->leave(waiter);
    }
};

[[gnu::tls_model("initial-exec")]] thread_local Waiter* taskWaiter = nullptr;

void futex(std::atomic<u32>& word, int operation, u32 value, const timespec* deadline)
{
    static_assert(sizeof(std::atomic<u32>) == sizeof(u32));
    syscall(SYS_futex, &word, operation | FUTEX_PRIVATE_FLAG, value, deadline, nullptr, FUTEX_BITSET_MATCH_ANY);
}

} // namespace

DrivenClock* drivenClock()
{
    return theDrivenClock.load(std::memory_order_acquire);
}

Waiter& currentWaiter()
{
    if (taskWaiter != nullptr)
        return *taskWaiter;
    static thread_local OutsideWaiter outside;
    return outside.waiter;
}

void setCurrentWaiter(Waiter* waiter)
{
    taskWaiter = waiter;
}

u64 timeNow()
{
    if (const DrivenClock* clock = drivenClock())
        return clock->now();
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return static_cast<u64>(now.tv_sec) * cNsPerSecond + static_cast<u64>(now.tv_nsec);
}

void wake(WaitPoint& point)
{
    if (DrivenClock* clock = drivenClock())
        return clock->wake(point);
    ++point.signals;
    futex(point.signals, FUTEX_WAKE, INT_MAX, nullptr);
}

void yield(Waiter& self)
{
    if (DrivenClock* clock = drivenClock())
        return clock->yield(self);
    sched_yield();
}

void park(Waiter& self, WaitPoint& point, u32 seen, u64 deadline)
{
    if (DrivenClock* clock = drivenClock())
        return clock->park(self, point, seen, deadline);
    timespec time;
    time.tv_sec = static_cast<time_t>(deadline / cNsPerSecond);
    time.tv_nsec = static_cast<long>(deadline % cNsPerSecond);
    futex(point.signals, FUTEX_WAIT_BITSET, seen, deadline == cNever ? nullptr : &time);
}

u64 rt_timer_read()
{
    return timeNow();
}

i64 rt_timer_ticks2ns(i64 ticks)
{
    return ticks;
}

i64 rt_timer_ns2ticks(i64 ns)
{
    return ns;
}

void rt_sim_drive_clock()
{
    if (drivenClock() == nullptr)
        theDrivenClock = new DrivenClock(currentWaiter()); // threads may outlive main
}
