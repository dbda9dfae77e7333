// The cycle of the controller: the board's interrupt wakes the cyclic task, which runs the functions of all modules.
#pragma once

#include "NTypes.h"

#include <atomic>

namespace Cyclic {

// The lists run in the order 0, 2 to 12, 1. Of the first two only the first function runs.
enum te_cycle_function_id : int {
    eCycle_FpgaRead = 0,
    eCycle_FpgaWrite = 1,
    eCycle_DriveErrors = 3,
    eCycle_DriveStateMachine = 5,
    eCycle_SetpointGenerator = 7,
    eCycle_Nutrunner = 8,
    eCycle_Application = 9,
    eCycle_Scope = 10,
    eCycle_EtherCAT = 12,
};

extern std::atomic<u32> CycleCounter; // cycles that the cyclic task has run; set to 0 when the interrupt is switched
extern std::atomic<u32> IntCounter;   // calls of the interrupt handler
extern std::atomic<u64> CycleNumber;  // of the last cycle that has come to the applications, from 1 on; never set back

// When something was last the case. Of two tasks that tell it, an older cycle never takes the place of a newer one.
inline void noteLatest(std::atomic<u64>& last, u64 cycle)
{
    for (u64 before = last; before < cycle && !last.compare_exchange_weak(before, cycle);) { }
}

u32 initModule(void*);
void closeModule();

void installRTFunction(void (*function)(), te_cycle_function_id list);
void deinstallRTFunction(void (*function)(), te_cycle_function_id list);
void enableCyclicTaskListExecution(bool enable);

u32 init_interrupt_routine(void*);
void release_irq_routine();

} // namespace Cyclic
