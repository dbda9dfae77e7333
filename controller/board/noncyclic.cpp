// The non-cyclic task. One pass runs the functions of all modules, one a slot; a pass that takes longer than 100 µs
// gives the rest of its cycle and the whole next one to the threads below it.
#include "noncyclic.h"

#include "errorcodes.h"
#include "realtime.h"
#include "startstop.h"
#include "target.h"

#include <algorithm>
#include <atomic>

namespace NCyclic {

namespace {

constexpr int cSlots = 9;
constexpr i64 cLongPass = 100'000; // ns

std::atomic<void (*)()> NCyclicFunctionList[cSlots];
int NonCyclicThreadId = 0;
i64 start_time = 0; // of the current cycle, ns

void waitNextCycle()
{
    TG::tsMachineData& machine = *TG::psMachineData;
    machine.NonCyclicTask_RunTime = static_cast<i32>(RealTime::RT_getTimeNS() - start_time);
    machine.NonCyclicTask_RunTime_Max = std::max(machine.NonCyclicTask_RunTime_Max, machine.NonCyclicTask_RunTime);
    RealTime::RT_waitNextNRTCycle();
    start_time = RealTime::RT_getTimeNS();
}

void runFunctions()
{
    for (const auto& entry : NCyclicFunctionList)
        if (void (*function)() = entry)
            function();
}

void NCyclicThread(void*)
{
    start_time = RealTime::RT_getTimeNS();
    for (;;) {
        if (TG::psMachineData->MachineState != 0) {
            runFunctions();
            for (int i = 0; i < 3; ++i)
                if (RealTime::RT_getTimeNS() - start_time > cLongPass)
                    waitNextCycle();
        }
        waitNextCycle();
    }
}

} // namespace

void installNRTFunction(void (*function)(), te_ncycle_function_id slot)
{
    if (slot >= 0 && slot < cSlots)
        NCyclicFunctionList[slot] = function;
}

void deinstallNRTFunction(void (*)(), te_ncycle_function_id slot)
{
    installNRTFunction(nullptr, slot);
}

u32 initModule(void*)
{
    for (auto& entry : NCyclicFunctionList)
        entry = nullptr;
    NonCyclicThreadId = RealTime::RT_createThread("T_NCY", 20, true, true, NCyclicThread, nullptr, false, true);
    if (NonCyclicThreadId == 0)
        return eERR_TaskCreate;
    StartStop::QueueShutDownFunction(closeModule, "NCyclic");
    return 0;
}

void closeModule()
{
    RealTime::RT_deleteThread(NonCyclicThreadId);
}

} // namespace NCyclic
