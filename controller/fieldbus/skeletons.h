// Two modules that are still to be filled, options -oem and -can. Each has a block whose first word is a parameter of the
// user's file, and a task without work.
#pragma once

#include "NTypes.h"

class CCreateObjectDictionary;

namespace NOEM {
u32 initModule(void*);
void closeModule();
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);
} // namespace NOEM

namespace NCAN {
u32 initModule(void*);
void closeModule();
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);
} // namespace NCAN
