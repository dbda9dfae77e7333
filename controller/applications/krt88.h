// The CNC interface (option -k88): a CNC commands the drives through block "KRT88" (NKrt88Block.h).
#pragma once

#include "NKrt88Block.h"

class CCreateObjectDictionary;

namespace NKrt88 {

extern tsKRT88* paKRT88; // all cRecordCount records

u32 initModule(void*);
void closeModule();
void doKRT88Cyclic();

// Hands the record back to the host with the result of its command. Always 0.
u32 quitCommand(tsKRT88& record, int drive, u32 result);

u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

} // namespace NKrt88
