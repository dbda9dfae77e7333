// Starts the controller's modules in order and closes them in the reverse order.
#pragma once

#include "NTypes.h"

namespace StartStop {

// The queues hold 50 functions each, names are cut to 31 characters. One function too many is refused and printed.
void QueueStartUpFunction(u32 (*function)(void*), const char* name, void* argument);
void QueueShutDownFunction(void (*function)(), const char* name);

// Runs the start functions until one fails; its code is the result, 0 when all succeeded.
u32 DoStartUp();
void DoShutDown();

} // namespace StartStop
