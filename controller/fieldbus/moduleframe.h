// What the small bus modules have in common at their start.
#pragma once

#include "errorcodes.h"
#include "moduletasks.h"
#include "realtime.h"
#include "shmem.h"

#include <cstring>

namespace NModuleFrame {

// The block of a module with its record cleared; null when it is missing.
template<typename Record>
Record* findClearedBlock(NShMem::EBlock id)
{
    void* block = NShMem::findBlock(id);
    return static_cast<Record*>(block != nullptr ? std::memset(block, 0, sizeof(Record)) : nullptr);
}

// The task ends with the real-time module, unless its slot is deleted before.
inline u32 startTask(int& slot, const char* name, void (*task)(void*), void* argument = nullptr)
{
    slot = RealTime::startModuleTask(name, task, argument);
    return slot == 0 ? u32 { eERR_TaskCreate } : 0;
}

inline void endTask(int& slot)
{
    RealTime::RT_deleteThread(slot);
    slot = 0;
}

// For a task that has no work yet.
inline void idleForever(void* = nullptr)
{
    for (;;)
        RealTime::RT_waitNextNRTCycle();
}

} // namespace NModuleFrame
