// The non-cyclic task: work of the modules that the interrupt paces too, but that gives way when it takes long.
#pragma once

#include "NTypes.h"

namespace NCyclic {

enum te_ncycle_function_id : int {
    eNCycle_DriveStateMachine = 2,
    eNCycle_SetpointGenerator = 3,
    eNCycle_ProfileGenerator = 4,
    eNCycle_Scope = 5,
    eNCycle_Nutrunner = 6,
    eNCycle_Fieldbus = 7,
    eNCycle_EtherCAT = 8,
};

u32 initModule(void*);
void closeModule();

void installNRTFunction(void (*function)(), te_ncycle_function_id slot);
void deinstallNRTFunction(void (*function)(), te_ncycle_function_id slot);

} // namespace NCyclic
