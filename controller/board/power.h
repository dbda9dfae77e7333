// The state of the power unit, in block "POWER_ACTUAL".
#pragma once

#include "NTypes.h"

namespace NPower {

u32 initModule(void*);
void closeModule();

i32 PWR_getActualState(); // 0, or the code of its most important fault
bool isPowerOk();         // no flag speaks against switching drives on

} // namespace NPower
