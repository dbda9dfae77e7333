// The controller's tasks, semaphores, interrupt and clock.
//
//   board interrupt -> interrupt task (50) -> handler -> cyclic task (40), then non-cyclic task (20) and modules (10)
//
// Every task stands in a slot of one table. A slot belongs to whoever changes its `owner` from one value to the next,
// so a task that has run to its end and somebody who deletes it at that moment don't both release it, and neither
// touches the next task in the same slot.
#include "realtime.h"

#include "commandline.h"
#include "log.h"
#include "memorylock.h"
#include "startstop.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <unistd.h>

namespace RealTime {

std::atomic<int> ValidInterruptCount { 20 };
RtInterrupt sInterruptDescripture;

namespace {

constexpr int cSlots = 18;
constexpr int cInterruptSlot = 0;
constexpr int cMainSlot = 1;
constexpr int cFirstModuleSlot = 2;

constexpr int cInterruptPriority = 50;
constexpr u64 cInterruptTimeout = 100'000'000; // ns
constexpr int cInterruptsUntilValid = 20;

// --- Threads ---

constexpr u32 cFree = 0;
constexpr u32 cChanging = 1; // somebody fills or clears the slot
constexpr u32 cFirstOwner = 2;

struct ThreadSlot {
    std::atomic<u32> owner { cFree }; // a number of its own for every thread that ever was here
    char name[19];
    RtTask task;
    RtTask leftBehind; // an earlier task of this slot that didn't end in time
    int pid;
    bool deleteAtClose;
    bool posix;
    void (*entry)(void*);
    void* argument;
    u64 ownValues[cOwnValues];
};
ThreadSlot aThreads[cSlots];
std::atomic<u32> nextOwner { cFirstOwner };
std::atomic<u16> NoOfThreads { 1 }; // the interrupt task counts from the beginning

bool isUsed(const ThreadSlot& slot)
{
    return slot.owner >= cFirstOwner;
}

template<size_t size>
void copyName(char (&destination)[size], const char* name)
{
    std::snprintf(destination, size, "%s", name);
}

void deleteTask(ThreadSlot& slot)
{
    if (rt_task_delete(&slot.task) != cRT_TimedOut)
        return;
    slot.leftBehind = slot.task;
    std::printf("\n!!!! ERR, task %s doesn't end and is left behind\n", slot.name);
    std::fflush(stdout);
}

// Others end before their slot is free again. The calling task frees its slot first: nothing comes after its end.
void release(ThreadSlot& slot, u32 owner)
{
    if (owner < cFirstOwner || !slot.owner.compare_exchange_strong(owner, cChanging))
        return;
    const bool isCaller = !slot.posix && rt_task_is_caller(&slot.task);
    if (!isCaller && !slot.posix)
        deleteTask(slot);
    slot.name[0] = '\0';
    slot.entry = nullptr;
    --NoOfThreads;
    slot.owner = cFree;
    if (isCaller)
        rt_task_delete(nullptr);
}

void runTask(void* itsSlot)
{
    ThreadSlot& slot = *static_cast<ThreadSlot*>(itsSlot);
    const u32 owner = slot.owner;
    slot.pid = getpid();
    if (slot.entry != nullptr)
        slot.entry(slot.argument);
    release(slot, owner);
    for (;;)
        RT_sleepMS(1000); // somebody else is just releasing the slot and ends this task
}

ThreadSlot* claimSlot()
{
    for (int i = cFirstModuleSlot; i < cSlots; ++i) {
        u32 expected = cFree;
        if (aThreads[i].owner.compare_exchange_strong(expected, cChanging))
            return &aThreads[i];
    }
    return nullptr;
}

// A task that has run to its end frees its slot first and its name a moment later, so a taken name gets a little time.
int createTask(ThreadSlot& slot, int priority, int mode)
{
    constexpr int cAttempts = 100;
    int result = 0;
    for (int i = 0; i < cAttempts; ++i) {
        result = rt_task_create(&slot.task, slot.name, 0, priority, mode);
        if (result != -EEXIST)
            break;
        usleep(1000); // no wait of the framework: the caller must not end while it holds the slot
    }
    return result;
}

} // namespace

int RT_createThread(const char* name, int priority, bool, bool fpu, void (*entry)(void*), void* argument, bool posix,
                    bool deleteAtClose)
{
    ThreadSlot* slot = claimSlot();
    if (slot == nullptr) {
        std::printf("\nrealtime::RT_createThread(). Too much threads!!!! Name: %s\n", name);
        return 0;
    }
    copyName(slot->name, name);
    slot->deleteAtClose = deleteAtClose;
    slot->posix = posix;
    slot->entry = entry;
    slot->argument = argument;
    std::fill(std::begin(slot->ownValues), std::end(slot->ownValues), 0);
    slot->pid = getpid();
    if (createTask(*slot, posix ? 0 : priority, fpu ? cRT_TaskFpu : 0) != 0) {
        slot->owner = cFree;
        return 0;
    }

    // In use before it can run: a task that returns at once finds a slot to release.
    RtTask task = slot->task;
    const u32 owner = nextOwner++;
    ++NoOfThreads;
    slot->owner = owner;
    if ((posix ? rt_task_start(&task, entry, nullptr) : rt_task_start(&task, runTask, slot)) != 0) {
        release(*slot, owner);
        rt_task_delete(&task); // an ordinary thread doesn't go with its slot
        return 0;
    }
    return static_cast<int>(slot - aThreads);
}

void RT_deleteThread(int slot)
{
    if (slot >= cFirstModuleSlot && slot < cSlots)
        release(aThreads[slot], aThreads[slot].owner);
}

bool isTaskLeftBehind()
{
    RtTaskInfo info;
    return std::any_of(std::begin(aThreads), std::end(aThreads),
                       [&](ThreadSlot& slot) { return rt_task_inquire(&slot.leftBehind, &info) == 0; });
}

u16 getNoOfThreads()
{
    return NoOfThreads;
}

const char* getNameOfThread(u16 slot)
{
    return slot < cSlots ? aThreads[slot].name : "";
}

void setPID(u16 slot, int pid)
{
    if (slot < cSlots)
        aThreads[slot].pid = pid;
}

int getPID(u16 slot)
{
    return slot < cSlots && isUsed(aThreads[slot]) ? aThreads[slot].pid : 0;
}

i64 getProcessedTime(u16 slot)
{
    if (slot >= cSlots || !isUsed(aThreads[slot]) || aThreads[slot].posix)
        return 0;
    RtTask task = aThreads[slot].task;
    RtTaskInfo info;
    return rt_task_inquire(&task, &info) == 0 ? static_cast<i64>(info.executionTime) : 0;
}

u64* ownValue(EOwnValue which)
{
    const auto slot = std::find_if(std::begin(aThreads), std::end(aThreads),
                                   [](ThreadSlot& each) { return isUsed(each) && rt_task_is_caller(&each.task); });
    return slot != std::end(aThreads) ? &slot->ownValues[which] : nullptr;
}

// --- Interrupt ---

namespace {

std::atomic<void (*)()> pISRFunction { nullptr };

void waitForInterrupt()
{
    rt_intr_enable(&sInterruptDescripture);
    const int result = rt_intr_wait(&sInterruptDescripture, cInterruptTimeout);
    if (result >= 0) {
        if (ValidInterruptCount > 0)
            --ValidInterruptCount;
        return;
    }
    if (result != cRT_TimedOut)
        rt_task_sleep(cInterruptTimeout); // the wait itself failed: don't spin above everybody
    Log::trace(NCmdLine::cDebugInformation, "\n... isr-timeout: %d\n", result);
    ValidInterruptCount = cInterruptsUntilValid;
}

void runInterruptTask(void*)
{
    setPID(cInterruptSlot, getpid());
    for (;;) {
        waitForInterrupt();
        if (void (*handler)() = pISRFunction)
            handler();
    }
}

} // namespace

int RT_installISR(const char* name, void (*handler)(), int irq)
{
    ThreadSlot& slot = aThreads[cInterruptSlot];
    pISRFunction = handler;
    copyName(slot.name, name);
    slot.deleteAtClose = false;
    slot.posix = false;
    const int lineError = rt_intr_create(&sInterruptDescripture, "ZF4_IRQ", irq, cRT_InterruptNoAutoEnable);
    slot.owner = nextOwner++;
    rt_intr_disable(&sInterruptDescripture);
    if (lineError != 0) {
        std::printf("\n!!! error interrupt create: %d\n", lineError);
        return lineError;
    }
    int taskError = rt_task_create(&slot.task, name, 0, cInterruptPriority, 0);
    if (taskError == 0)
        taskError = rt_task_start(&slot.task, runInterruptTask, nullptr);
    if (taskError != 0)
        std::printf("\n!!! error interrupt task create: %d\n", taskError);
    return taskError;
}

int RT_deinstallISR()
{
    rt_intr_disable(&sInterruptDescripture);
    deleteTask(aThreads[cInterruptSlot]);
    pISRFunction = nullptr;
    return 0;
}

// --- Semaphores ---

namespace {

struct SemaphorSlot {
    std::atomic<bool> used { false };
    RtSemaphore semaphor;
};
SemaphorSlot aSemaphors[cSlots];

SemaphorSlot* usedSemaphor(int slot)
{
    return slot >= 0 && slot < cSlots && aSemaphors[slot].used ? &aSemaphors[slot] : nullptr;
}

} // namespace

int RT_createSemaphor(const char* name)
{
    const auto slot = std::find_if(std::begin(aSemaphors), std::end(aSemaphors), [](auto& s) { return !s.used; });
    if (slot == std::end(aSemaphors) || rt_sem_create(&slot->semaphor, name, 0, cRT_WaitFifo) != 0)
        return 0;
    slot->used = true;
    return static_cast<int>(slot - aSemaphors);
}

void RT_waitSemaphor(int slot)
{
    if (SemaphorSlot* used = usedSemaphor(slot))
        rt_sem_p(&used->semaphor, cRT_Infinite);
}

void RT_wakeUp(int slot)
{
    if (SemaphorSlot* used = usedSemaphor(slot))
        rt_sem_broadcast(&used->semaphor);
}

void RT_waitNextRTCycle()
{
    RT_waitSemaphor(cCyclicSemaphor);
}

void RT_waitNextNRTCycle()
{
    RT_waitSemaphor(cNonCyclicSemaphor);
}

// --- Time ---

i64 RT_getTimeNS()
{
    return rt_timer_ticks2ns(static_cast<i64>(rt_timer_read()));
}

void RT_sleepNS(i64 ns)
{
    rt_task_sleep(static_cast<u64>(std::max<i64>(rt_timer_ns2ticks(ns), 0)));
}

void RT_sleepMS(int ms)
{
    RT_sleepNS(ms * i64 { 1'000'000 });
}

// --- Module ---

u32 initModule(void*)
{
    if (!lockMemory()) {
        std::perror("mlockall() fehlgeschlagen");
        return 0xFFFFFFFF;
    }

    ThreadSlot& mainThread = aThreads[cMainSlot];
    copyName(mainThread.name, "MAIN");
    mainThread.pid = getpid();
    mainThread.posix = true;
    mainThread.deleteAtClose = false;
    mainThread.owner = nextOwner++;
    ++NoOfThreads;

    // The names are the wrong way round and stay so: the cyclic task waits for the second.
    RT_createSemaphor("S_RT");
    RT_createSemaphor("S_NRT");

    StartStop::QueueShutDownFunction(closeModule, "RealTime");
    return 0;
}

void closeModule()
{
    for (ThreadSlot& slot : aThreads)
        if (isUsed(slot) && slot.deleteAtClose)
            release(slot, slot.owner);
}

} // namespace RealTime
