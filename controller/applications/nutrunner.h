// The frame of a nutrunner (option -nrun): block 35 "NUTRUNNER" of area "GLOBAL", and a task that shows that it lives.
// PC programs work on the block; a field that moves breaks them.
#pragma once

#include "machinerecords.h"

class CCreateObjectDictionary;

namespace NNutrunner {

#pragma pack(push, 1)
struct tsNutRunner {
    u32 Version;
    u64 runtime;                       // ns from the task's last wake-up to its next pass
    u32 Section[TG::cMaxDrives][1032]; // the PC's own
};
#pragma pack(pop)
static_assert(sizeof(tsNutRunner) == 33036 && sizeof(tsNutRunner) == NShMem::blockSize(NShMem::eBlock_Nutrunner));
static_assert(offsetof(tsNutRunner, runtime) == 4 && offsetof(tsNutRunner, Section) == 12);

extern tsNutRunner* psNutRunner;

u32 initModule(void*); // eERR_WrongParameterValue at the first start, which writes "nutrunner.xml"
void closeModule();

u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

} // namespace NNutrunner
