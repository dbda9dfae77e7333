// The drive profile CiA 402 (option -ds402): answers a control word with a status word. It moves no drive.
#pragma once

#include "ds402record.h"

class CCreateObjectDictionary;

namespace NIEC61800_7_201 {

extern tsIEC61800_7_201* psIEC61800_7_201;

u32 initModule(void*);
void closeModule();
u32 initDriveParameter();
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base, int);

} // namespace NIEC61800_7_201
