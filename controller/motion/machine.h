// The digital inputs and outputs of the machine, numbers 0 to 287, from any task. An input is that of the last cycle, an
// output reaches its wire with the next.
//
// A field is `count` bits (0 means 32) from `bit` on, and ends with its word of 32.
#pragma once

#include "NTypes.h"

namespace NMachine {

u32 MCMD_getInput(int bit, int count);             // 0 for an input that doesn't exist
u32 MCMD_setOutput(int bit, u32 value, int count); // eERR_WrongParameterValue for such an output

} // namespace NMachine
