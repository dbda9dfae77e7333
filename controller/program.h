// Who this program is: what its command line asks for, the name of its machine, and what it tells others about itself.
#pragma once

#include "NTypes.h"

// Reads the options and finds the name of the machine. True when the program has nothing more to do: it was asked to
// write the dictionary, with this result.
bool executeCommandLine(int argc, char** argv, u32& exportResult);

// Publishes in block "PROGRAM_CONFIG" what runs here, with which options and parameter files.
void insertProgramInformations(int argc, char** argv);

// When a file was changed, packed as in that block; 0 for a file that can't be found.
u64 getFileDate(const char* path);
