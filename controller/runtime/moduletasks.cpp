// Starts and ends the tasks of the modules.
#include "moduletasks.h"

#include "errorcodes.h"

#include <iterator>
#include <string>

namespace RealTime {

u32 startModuleTask(int& slot, const char* name, void (*task)(void*), void* argument)
{
    constexpr int cPriority = 10;
    slot = RT_createThread(name, cPriority, false, true, task, argument, false, true);
    return slot != 0 ? eERR_None : eERR_TaskCreate;
}

void endModuleTask(int& slot)
{
    RT_deleteThread(slot);
    slot = 0;
}

u32 startDriveTasks(const char* prefix, u16 count, void (*task)(void*))
{
    static u32 numbers[] = { 0, 1, 2, 3, 4, 5, 6, 7 };
    for (u16 drive = 0; drive < count; ++drive) {
        const std::string name = prefix + std::to_string(drive);
        int slot = 0;
        if (drive >= std::size(numbers) || startModuleTask(slot, name.c_str(), task, &numbers[drive]) != 0)
            return eERR_TaskCreate;
    }
    return 0;
}

void idleForever(void*)
{
    for (;;)
        RT_waitNextNRTCycle();
}

} // namespace RealTime
