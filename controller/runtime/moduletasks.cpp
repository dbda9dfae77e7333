#include "moduletasks.h"

#include "errorcodes.h"
#include "realtime.h"

#include <iterator>
#include <string>

namespace RealTime {

int startModuleTask(const char* name, void (*task)(void*), void* argument)
{
    constexpr int cPriority = 10;
    return RT_createThread(name, cPriority, false, true, task, argument, false, true);
}

u32 startDriveTasks(const char* prefix, u16 count, void (*task)(void*))
{
    static u32 numbers[] = { 0, 1, 2, 3, 4, 5, 6, 7 };
    for (u16 drive = 0; drive < count; ++drive) {
        const std::string name = prefix + std::to_string(drive);
        if (drive >= std::size(numbers) || startModuleTask(name.c_str(), task, &numbers[drive]) == 0)
            return eERR_TaskCreate;
    }
    return 0;
}

} // namespace RealTime
