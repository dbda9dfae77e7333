// The tasks of the modules. They all have one priority, and end before the process image is given up.
#pragma once

#include "NTypes.h"

namespace RealTime {

// The slot of the task, or 0 when it can't be created.
int startModuleTask(const char* name, void (*task)(void*), void* argument = nullptr);

// A task for each of the drives 0 to `count` - 1, named `prefix` and the number. Its argument points to that number, a
// u32. A drive that gets no task gives eERR_TaskCreate.
u32 startDriveTasks(const char* prefix, u16 count, void (*task)(void*));

} // namespace RealTime
