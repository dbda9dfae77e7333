// Semaphores whose broadcast reaches exactly those who wait at that moment.
#include "waiting.h"
#include "z7tRealtime.h"

#include <cerrno>

struct RtSemaphoreState {
    std::atomic<u32> broadcasts { 0 };
    std::atomic<u32> count { 0 };
    WaitPoint released;
};

int rt_sem_create(RtSemaphore* semaphore, const char*, unsigned long count, int)
{
    if (semaphore == nullptr)
        return -EINVAL;
    if (semaphore->state == nullptr)
        semaphore->state = new RtSemaphoreState;
    semaphore->state->count = static_cast<u32>(count);
    return 0;
}

int rt_sem_p(RtSemaphore* semaphore, u64 timeout)
{
    if (semaphore == nullptr || semaphore->state == nullptr)
        return -EINVAL;
    RtSemaphoreState& state = *semaphore->state;
    const u32 missed = state.broadcasts;
    const auto isReleased = [&] {
        if (state.broadcasts != missed)
            return true;
        u32 count = state.count;
        while (count > 0 && !state.count.compare_exchange_weak(count, count - 1)) { }
        return count > 0;
    };
    return waitUntil(state.released, deadlineAfter(timeout), isReleased) ? 0 : cRT_TimedOut;
}

int rt_sem_broadcast(RtSemaphore* semaphore)
{
    if (semaphore == nullptr || semaphore->state == nullptr)
        return -EINVAL;
    ++semaphore->state->broadcasts;
    wake(semaphore->state->released);
    return 0;
}
