// The frame of the score option (-score): a block without fields, and a task without work for each of its drives.
#pragma once

#include "machinerecords.h"
#include "userparameters.h"

class CCreateObjectDictionary;

namespace NScore {

using tsInitPar = TG::tsUserParameters;
extern tsInitPar InitPar[TG::cMaxDrives]; // nothing fills them yet
extern u16 NoOfDrives;

u32 initModule(void*);
void closeModule();
u32 loadParameter();
u32 setParameter(u16 drive); // from InitPar into the start record and the working record of the drive
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

} // namespace NScore
