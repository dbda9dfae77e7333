// The tasks of the modules. They all have one priority, and end before the process image is given up.
#pragma once

#include "realtime.h"

namespace RealTime {

// `slot` becomes that of the task; with eERR_TaskCreate it is 0. The task ends with the real-time module at the latest.
u32 startModuleTask(int& slot, const char* name, void (*task)(void*), void* argument = nullptr);
void endModuleTask(int& slot);

// A task for each of the drives 0 to `count` - 1, named `prefix` and the number. Its argument points to that number, a
// u32. A drive that gets no task gives eERR_TaskCreate.
u32 startDriveTasks(const char* prefix, u16 count, void (*task)(void*));

// --- For these tasks to wait with ---

// Looks at once, and then in every cycle.
template<typename Condition>
void waitUntil(Condition hasHappened)
{
    while (!hasHappened())
        RT_waitNextNRTCycle();
}

void idleForever(void* = nullptr); // for a task that has no work yet

} // namespace RealTime
