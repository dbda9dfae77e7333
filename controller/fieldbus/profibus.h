// The data image of the Profibus option (-profibus), block 54 "PROFIBUS" of area "GLOBAL". The controller only clears
// and publishes it: other processes fill and read it, and a field that moves breaks them.
#pragma once

#include "machinerecords.h"

class CCreateObjectDictionary;

namespace NProfibus {

#pragma pack(push, 1)
struct tsDriveWords {
    u16 DataIn[16];
    u16 DataOut[16];
};

struct tsProfibus {
    u32 Version;
    u16 NoOfDrives;
    u8 reserved6[116];
    tsDriveWords drives[TG::cMaxDrives];
};
#pragma pack(pop)
static_assert(sizeof(tsProfibus) == 634 && sizeof(tsProfibus) == NShMem::blockSize(NShMem::eBlock_Profibus));
static_assert(sizeof(tsDriveWords) == 64 && offsetof(tsProfibus, drives) == 122);

extern tsProfibus* pPB;

u32 initModule(void*);
void closeModule();
u32 writeObjectDictionary(int, CCreateObjectDictionary* dictionary, u32 base);

} // namespace NProfibus
