// Interrupt lines: raised by simulated hardware, waited for by a task.
#include "waiting.h"
#include "z7tRealtime.h"

#include <cerrno>

struct RtInterruptState {
    // Bits of `line`; the rest counts the interrupts that nobody has fetched yet.
    static constexpr u32 cEnabled = 1u << 31;
    static constexpr u32 cRemembered = 1u << 30; // came while the line was masked
    static constexpr u32 cCount = cRemembered - 1;

    int number = 0;
    bool masksItself = false;
    std::atomic<u32> line { 0 };
    WaitPoint arrived;

    // Changes the line by `next(old)` and wakes the task when that delivered an interrupt.
    template<class Next>
    void change(Next next)
    {
        u32 old = line;
        while (!line.compare_exchange_weak(old, next(old))) { }
        if ((next(old) & cCount) > (old & cCount))
            wake(arrived);
    }
    u32 delivered(u32 old) const
    {
        const u32 enabled = masksItself ? 0 : cEnabled;
        return ((old & cCount) + 1) | enabled;
    }
};

namespace {
constexpr int cLines = 256;
std::atomic<RtInterruptState*> lines[cLines];
} // namespace

int rt_intr_create(RtInterrupt* interrupt, const char*, int line, int mode)
{
    if (interrupt == nullptr || line < 0 || line >= cLines)
        return -EINVAL;
    const RtInterruptState* owner = lines[line];
    if (owner != nullptr && owner != interrupt->state)
        return -EBUSY;
    if (interrupt->state == nullptr)
        interrupt->state = new RtInterruptState;
    RtInterruptState& state = *interrupt->state;
    if (lines[state.number] == &state)
        lines[state.number] = nullptr;
    state.number = line;
    state.masksItself = (mode & cRT_InterruptNoAutoEnable) != 0;
    state.line = 0;
    lines[line] = &state;
    return 0;
}

int rt_intr_enable(RtInterrupt* interrupt)
{
    if (interrupt == nullptr || interrupt->state == nullptr)
        return -EINVAL;
    RtInterruptState& state = *interrupt->state;
    state.change([&](u32 old) {
        return (old & RtInterruptState::cRemembered) != 0 ? state.delivered(old) : old | RtInterruptState::cEnabled;
    });
    return 0;
}

int rt_intr_disable(RtInterrupt* interrupt)
{
    if (interrupt == nullptr || interrupt->state == nullptr)
        return -EINVAL;
    interrupt->state->line &= ~RtInterruptState::cEnabled;
    return 0;
}

int rt_intr_wait(RtInterrupt* interrupt, u64 timeout)
{
    if (interrupt == nullptr || interrupt->state == nullptr)
        return -EINVAL;
    RtInterruptState& state = *interrupt->state;
    u32 count = 0;
    const auto hasArrived = [&] {
        count = state.line.fetch_and(~RtInterruptState::cCount) & RtInterruptState::cCount;
        return count > 0;
    };
    return waitUntil(state.arrived, deadlineAfter(timeout), hasArrived) ? static_cast<int>(count) : cRT_TimedOut;
}

void rt_sim_raise_interrupt(int line)
{
    RtInterruptState* state = line >= 0 && line < cLines ? lines[line].load() : nullptr;
    if (state == nullptr)
        return;
    state->change([&](u32 old) {
        return (old & RtInterruptState::cEnabled) != 0 ? state->delivered(old) : old | RtInterruptState::cRemembered;
    });
}
