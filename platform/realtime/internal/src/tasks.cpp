// Tasks with a name, a priority and an end that can be ordered from outside: POSIX threads, or fibers of the driven clock.
#include "drivenclock.h"
#include "waiting.h"
#include "z7tRealtime.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <mutex>
#include <optional>
#include <pthread.h>
#include <sched.h>
#include <string>
#include <sys/prctl.h>

struct RtTaskState {
    // Guarded by the registry
    bool used = false;
    bool started = false;
    bool deleting = false; // whoever deletes the task joins its thread and releases this state
    u32 generation = 0;
    char name[32] = {};
    int priority = 0;
    int stackSize = 0;
    std::optional<pthread_t> thread; // none on the driven clock

    void (*entry)(void*) = nullptr;
    void* argument = nullptr;
    std::atomic<bool> ended { false };
    WaitPoint atEnd;
    Waiter waiter;
};

namespace {

// The controller locks its memory, so stacks cost what they measure.
#ifdef __SANITIZE_ADDRESS__
constexpr int cDefaultStackSize = 2048 * 1024;
#else
constexpr int cDefaultStackSize = 512 * 1024;
#endif
constexpr u64 cPatience = 5'000'000'000; // for a task that is being deleted, ns

// States are used again but never freed: a wake-up may still be under way to a task that has just ended.
struct Registry {
    std::mutex mutex;
    std::deque<RtTaskState> tasks;

    RtTaskState* find(const RtTask& task)
    {
        return task.state != nullptr && task.state->used && task.state->generation == task.generation ? task.state
                                                                                                      : nullptr;
    }
    bool isNameUsed(const char* name)
    {
        for (const RtTaskState& task : tasks)
            if (task.used && std::strcmp(task.name, name) == 0)
                return true;
        return false;
    }
    RtTaskState& take()
    {
        for (RtTaskState& task : tasks)
            if (!task.used)
                return task;
        return tasks.emplace_back();
    }
    void release(RtTaskState& task)
    {
        task.used = false;
        ++task.generation;
    }
};

Registry& registry()
{
    static Registry& instance = *new Registry; // tasks may outlive main
    return instance;
}
using Lock = std::lock_guard<std::mutex>;

RtTaskState* currentTask()
{
    return currentWaiter().task;
}

void leaveTask(RtTaskState& task)
{
    if (DrivenClock* clock = drivenClock())
        clock->leave(task.waiter);
    setCurrentWaiter(nullptr);

    Lock lock(registry().mutex);
    task.name[0] = '\0'; // free for the next one before anybody hears of the end
    task.ended = true;
    wake(task.atEnd);
    if (task.deleting)
        return;
    if (task.thread)
        pthread_detach(*task.thread);
    registry().release(task);
}

void runCurrentTask()
{
    RtTaskState& task = *currentTask();
    try {
        if (!task.waiter.mustEnd)
            task.entry(task.argument);
    } catch (const TaskEnd&) {
    }
    leaveTask(task);
}

// The one that REALTIME_PROCESSOR names, if it is among those allowed; else the last.
int realtimeProcessor(const cpu_set_t& allowed)
{
    const char* wanted = std::getenv("REALTIME_PROCESSOR");
    int processor = wanted != nullptr ? std::atoi(wanted) : -1;
    if (processor >= 0 && processor < CPU_SETSIZE && CPU_ISSET(processor, &allowed))
        return processor;
    for (processor = CPU_SETSIZE - 1; processor > 0 && !CPU_ISSET(processor, &allowed);)
        --processor;
    return processor;
}

// All real-time tasks share one processor: one wakes the next without a detour over another processor, which costs
// ten times as much as the switch itself. Programs that a task starts are ordinary ones again.
void becomeRealtime(int priority)
{
    sched_param parameter {};
    parameter.sched_priority = priority;
    if (sched_setscheduler(0, SCHED_FIFO | SCHED_RESET_ON_FORK, &parameter) != 0)
        return; // the process may not

    cpu_set_t processors;
    if (sched_getaffinity(0, sizeof processors, &processors) != 0)
        return;
    const int processor = realtimeProcessor(processors);
    CPU_ZERO(&processors);
    CPU_SET(processor, &processors);
    sched_setaffinity(0, sizeof processors, &processors);
}

void* runThread(void* state)
{
    RtTaskState& task = *static_cast<RtTaskState*>(state);
    setCurrentWaiter(&task.waiter);
    pthread_setname_np(pthread_self(), std::string(task.name).substr(0, 15).c_str());
    prctl(PR_SET_TIMERSLACK, 1); // an ordinary thread would sleep 50 µs longer than asked
    if (task.priority > 0)
        becomeRealtime(task.priority);
    runCurrentTask();
    return nullptr;
}

int start(RtTaskState& task)
{
    const auto stackSize = static_cast<size_t>(task.stackSize);
    if (DrivenClock* clock = drivenClock())
        return clock->start(task.waiter, stackSize, runCurrentTask) ? 0 : -ENOMEM;

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, stackSize);
    pthread_t thread;
    const int result = pthread_create(&thread, &attributes, runThread, &task);
    pthread_attr_destroy(&attributes);
    if (result == 0)
        task.thread = thread;
    return -result;
}

[[noreturn]] void endCurrentTask()
{
    currentWaiter().mustEnd = true;
    throw TaskEnd();
}

} // namespace

int rt_task_create(RtTask* task, const char* name, int stackSize, int priority, int)
{
    if (task == nullptr || name == nullptr || priority < 0 || priority > 99)
        return -EINVAL;
    Lock lock(registry().mutex);
    if (registry().isNameUsed(name))
        return -EEXIST;
    RtTaskState& state = registry().take();
    state.used = true;
    state.started = state.deleting = false;
    state.thread.reset();
    state.waiter.task = &state;
    state.ended = false;
    std::snprintf(state.name, sizeof state.name, "%s", name);
    state.priority = state.waiter.priority = priority;
    state.stackSize = stackSize > 0 ? stackSize : cDefaultStackSize;
    state.waiter.mustEnd = false;
    *task = { &state, state.generation };
    return 0;
}

int rt_task_start(RtTask* task, void (*entry)(void*), void* argument)
{
    Lock lock(registry().mutex);
    RtTaskState* state = task != nullptr ? registry().find(*task) : nullptr;
    if (state == nullptr || state->started || entry == nullptr)
        return -EINVAL;
    state->entry = entry;
    state->argument = argument;
    const int result = start(*state);
    state->started = result == 0;
    return result;
}

int rt_task_delete(RtTask* task)
{
    if (task == nullptr) {
        if (currentTask() == nullptr)
            return -EPERM;
        endCurrentTask();
    }

    std::unique_lock<std::mutex> lock(registry().mutex);
    RtTaskState* state = registry().find(*task);
    if (state == nullptr || state->deleting)
        return -ESRCH;
    if (state == currentTask()) {
        lock.unlock();
        endCurrentTask();
    }
    if (!state->started) {
        registry().release(*state);
        return 0;
    }
    state->deleting = true;
    lock.unlock();

    state->waiter.mustEnd = true;
    if (WaitPoint* point = state->waiter.waitsAt)
        wake(*point);
    waitUntil(
        state->atEnd, timeNow() + cPatience, [&] { return state->ended.load(); }, false);

    lock.lock();
    if (!state->ended) {
        state->deleting = false;
        return cRT_TimedOut;
    }
    if (state->thread) {
        lock.unlock(); // nobody shall wait for the registry while the thread ends
        pthread_join(*state->thread, nullptr);
        lock.lock();
    }
    registry().release(*state);
    return 0;
}

bool rt_task_is_caller(const RtTask* task)
{
    const RtTaskState* caller = currentTask();
    return task != nullptr && caller != nullptr && task->state == caller && task->generation == caller->generation;
}

int rt_task_sleep(u64 ticks)
{
    rt_sim_sleep_until(timeNow() + ticks);
    return 0;
}

void rt_sim_sleep_until(u64 time)
{
    Waiter& self = currentWaiter();
    if (time <= timeNow())
        yield(self);
    waitUntil(self.sleep, time, [] { return false; });
}

int rt_task_inquire(RtTask* task, RtTaskInfo* info)
{
    Lock lock(registry().mutex);
    const RtTaskState* state = task != nullptr ? registry().find(*task) : currentTask();
    if (state == nullptr || info == nullptr)
        return -ESRCH;
    std::memcpy(info->name, state->name, sizeof info->name);
    info->priority = state->priority;
    info->executionTime = 0;
    clockid_t processorTime;
    timespec used;
    if (state->thread && !state->ended && pthread_getcpuclockid(*state->thread, &processorTime) == 0
        && clock_gettime(processorTime, &used) == 0) {
        info->executionTime = static_cast<u64>(used.tv_sec) * 1'000'000'000 + static_cast<u64>(used.tv_nsec);
    }
    return 0;
}
