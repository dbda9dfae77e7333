// The oscilloscope: records up to eight objects of the dictionary, around a trigger. Tools use it through scoperecord.h.
#pragma once

#include "NTypes.h"

class CCreateObjectDictionary;

namespace SCOPE {

u32 initModule(void*);
void closeModule();

void doNonRealTime(); // arms a recording, and finishes it
void doRealTime();    // waits for the trigger and takes the samples

// Describes the block in the dictionary; its indices are fixed. Only level 2 writes anything.
int writeObjectDictionary(int level, CCreateObjectDictionary* dictionary, u32 base);

} // namespace SCOPE
