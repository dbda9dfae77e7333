// The built-in applications (option -demo): one task, chosen with -m, runs a test or the program of a machine.
#pragma once

#include "applicationrecord.h"

class CCreateObjectDictionary;

namespace NApplication {

extern tsAplData* paAplData;

u32 initModule(void*);
void closeModule();

// Both give eERR_WrongParameterValue when keys were missing: the file has them now.
u32 Init_ApplicationParameter(); // "application.xml", into the first record
u32 loadParameter();             // the user's file, for setParameter()
u32 setParameter();              // hands that to the drives; always 0

u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

// The tasks. Their argument is the block.
void SingleAxisApplicationThread(void* block); // testapplications.cpp
void GantryAxisApplicationThread(void* block);
void DrillApplicationThread(void* block);
void ApplicationThread(void* block);       // commandapplication.cpp
void Harlo1ApplicationThread(void* block); // machineapplications.cpp
void PenvikApplicationThread(void* block);
void Harlo2ApplicationThread(void* block);
void PrintProcessApplicationThread(void* block);

} // namespace NApplication
