// The calls of the real-time framework: tasks with priorities, semaphores, interrupts and a clock, here over POSIX
// threads. Where the process may, priorities are real (SCHED_FIFO); otherwise the tasks are ordinary threads.
// Real ones all run on the last processor, or on the one whose number stands in the variable REALTIME_PROCESSOR.
//
// Results are 0 (or a count) for success, else a negated errno value. One tick of the clock is one nanosecond.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

// Descriptors belong to the caller and may be copied; an empty one stands for nothing.
struct RtTask {
    struct RtTaskState* state = nullptr;
    u32 generation = 0; // a descriptor of a task that has ended is recognised, even when its memory serves another one
};
struct RtSemaphore {
    struct RtSemaphoreState* state = nullptr;
};
struct RtInterrupt {
    struct RtInterruptState* state = nullptr;
};

struct RtTaskInfo {
    char name[32];
    int priority;
    u64 executionTime; // processor time that the task has used, ns
};

constexpr int cRT_TaskFpu = 0x100000;            // mode of a task that computes with floating point
constexpr int cRT_InterruptNoAutoEnable = 0x200; // the line stays masked after each interrupt until it is enabled
constexpr int cRT_WaitFifo = 0;                  // who waits for a semaphore first is served first
constexpr u64 cRT_Infinite = 0;                  // as a time-out: wait for ever
constexpr int cRT_TimedOut = -110;

// --- Tasks. Priorities 1 to 99, higher is more urgent; 0 makes an ordinary thread. Names are unique while in use. ---
// A stack size of 0 gives 512 KB.
Z7_EXPORT int rt_task_create(RtTask* task, const char* name, int stackSize, int priority, int mode);
Z7_EXPORT int rt_task_start(RtTask* task, void (*entry)(void*), void* argument);

// Ends a task from outside, or the calling task itself (null). A task only ever ends inside one of the waits below,
// where it holds no lock of the C library or of Qt: its stack is unwound as by an exception, so what its functions own
// is released. From outside the call returns when the task has ended. One that stays away from the waits for more than
// five seconds is left behind (cRT_TimedOut) and ends at its next wait.
Z7_EXPORT int rt_task_delete(RtTask* task);

Z7_EXPORT bool rt_task_is_caller(const RtTask* task);

// Works from any thread. No time at all lets others run.
Z7_EXPORT int rt_task_sleep(u64 ticks);
Z7_EXPORT int rt_task_inquire(RtTask* task, RtTaskInfo* info);

// --- Semaphores. They last as long as the process; creating one again resets it. ---
Z7_EXPORT int rt_sem_create(RtSemaphore* semaphore, const char* name, unsigned long count, int mode);
Z7_EXPORT int rt_sem_p(RtSemaphore* semaphore, u64 timeout);
// Releases everybody who waits at this moment; with nobody waiting it is lost.
Z7_EXPORT int rt_sem_broadcast(RtSemaphore* semaphore);

// --- Interrupts, lines 0 to 255. A new line is masked until it is enabled. Lifetime as for semaphores. ---
Z7_EXPORT int rt_intr_create(RtInterrupt* interrupt, const char* name, int line, int mode);
Z7_EXPORT int rt_intr_enable(RtInterrupt* interrupt);
Z7_EXPORT int rt_intr_disable(RtInterrupt* interrupt);
// The number of interrupts since the last wait, or cRT_TimedOut.
Z7_EXPORT int rt_intr_wait(RtInterrupt* interrupt, u64 timeout);

// --- Clock ---
Z7_EXPORT u64 rt_timer_read();
Z7_EXPORT i64 rt_timer_ticks2ns(i64 ticks);
Z7_EXPORT i64 rt_timer_ns2ticks(i64 ns);

// --- For simulated hardware ---

// Raises an interrupt line. One interrupt is remembered while the line is masked. Callable from every thread.
Z7_EXPORT void rt_sim_raise_interrupt(int line);
// Sleeps until the clock shows `time`: a device with its own beat doesn't drift. Make such a device a task of priority
// 99, so that it comes before the tasks that it drives.
Z7_EXPORT void rt_sim_sleep_until(u64 time);

// --- For tests ---

// Gives the clock to the calling thread, for the rest of the process. Call it before anything else of the framework.
// From then on time stands still while that thread works, and while it sleeps or waits here time passes as fast as the
// tasks get their work done. One task runs at a time, the most urgent first, and the calling thread only when nobody
// else has anything left to do at that moment. So after
//     rt_sim_raise_interrupt(line);
//     rt_task_sleep(0);
// all that the interrupt has set going is done, and rt_task_sleep(10'000'000'000) lets ten busy seconds pass.
// Whoever has slept or waited here once takes part: it must not block elsewhere on somebody who sleeps here.
//
// The tasks then have no threads of their own, but run on the calling one, each on its own stack. So they all share
// what is `thread_local`, use no processor time of their own, and one that blocks outside the framework stops them all.
Z7_EXPORT void rt_sim_drive_clock();
