// The controller's tasks, semaphores, interrupt and clock: the one place that calls the real-time framework.
#pragma once

#include "NTypes.h"
#include "z7tRealtime.h"

#include <atomic>

namespace RealTime {

// Interrupts that must still come in a row until the board counts as running: 20 after every time-out, 0 when good.
extern std::atomic<int> ValidInterruptCount;
extern RtInterrupt sInterruptDescripture;

u32 initModule(void*);
void closeModule();

// Threads. The result is the slot of the thread, or 0 when it can't be created. A real-time task may simply return; an
// ordinary (posix) thread gets no argument and is never ended from outside.
int RT_createThread(const char* name, int priority, bool mark, bool fpu, void (*entry)(void*), void* argument,
                    bool posix, bool deleteAtClose);
// Ends the task at its next wait and frees the slot. The interrupt task (0) and the main thread (1) are left alone.
void RT_deleteThread(int slot);
// True while a task still runs that was deleted but came to no wait within five seconds. A close function must then keep
// what tasks work on: pointers to blocks, objects, open files.
bool isTaskLeftBehind();
u16 getNoOfThreads();
const char* getNameOfThread(u16 slot);
void setPID(u16 slot, int pid);
int getPID(u16 slot);
i64 getProcessedTime(u16 slot); // processor time used so far, ns

// Numbers that the calling task has to itself, 0 at its start. What is `thread_local` isn't: on the driven clock all tasks
// share a thread. Null for a thread without a slot.
enum EOwnValue { eOwn_Order, eOwn_WorkBegin, eOwn_WorkDrives, cOwnValues };
u64* ownValue(EOwnValue which);

// The board's interrupt: `handler` runs for every interrupt, and every 100 ms while none comes.
int RT_installISR(const char* name, void (*handler)(), int irq);
int RT_deinstallISR();

// Semaphores without a memory: a wake-up reaches those who wait at that moment.
constexpr int cNonCyclicSemaphor = 0;
constexpr int cCyclicSemaphor = 1;
int RT_createSemaphor(const char* name);
void RT_waitSemaphor(int slot);
void RT_wakeUp(int slot);
void RT_waitNextRTCycle();  // the cyclic task only
void RT_waitNextNRTCycle(); // the non-cyclic task and the threads of the modules

i64 RT_getTimeNS();
void RT_sleepNS(i64 ns);
void RT_sleepMS(int ms);

} // namespace RealTime
