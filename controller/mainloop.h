// The life of the controller: starts the modules, obeys the command word until it says stop, closes the modules.
#pragma once

#include "NTypes.h"

// Returns the exit status: 0 after a normal stop, 77 when the caller shall start the program again, else the low byte
// of the code with which the start failed (1 where that would be one of these two).
int runController(int argc, char** argv);

// The two steps in which it comes to life. The first gives 0, or the code of the module that can't start.
u32 startModules();
void startCycle();

// Gives the option board a MAC address that ends with the low 24 bits of the serial number.
int setMAC(u32 serial);
