// Block 0 "DICTIONARY" of area "GLOBAL": which dictionary describes the process image, and whether it can be used.
// Written at start and stop, read by other processes. A field that moves breaks them.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace TG {

struct tsDictionaryData {
    u32 eO0000_objDictClass; // 1 while the process image is valid
    u32 eO0001_objDictVersion;
    u16 eO0002_objDictName[32];
    u32 eO0003_objFeatureSet; // bit 0: hosts announce their writes to the mailboxes in PROGRAM_ACTUAL
    u8 reserved[180];
};
static_assert(sizeof(tsDictionaryData) == NShMem::blockSize(NShMem::eBlock_Dictionary));
static_assert(offsetof(tsDictionaryData, eO0002_objDictName) == 8);
static_assert(offsetof(tsDictionaryData, eO0003_objFeatureSet) == 72);

inline constexpr NShMem::Row cDictionaryObjects[] = {
    NShMem::group("DICTIONARY"),
    Z7_OBJECT(0, UNIT_U32, tsDictionaryData, eO0000_objDictClass),
    Z7_OBJECT(1, UNIT_U32, tsDictionaryData, eO0001_objDictVersion),
    Z7_OBJECT(2, UNIT_STRING32, tsDictionaryData, eO0002_objDictName),
    Z7_OBJECT(3, UNIT_U32, tsDictionaryData, eO0003_objFeatureSet),
    NShMem::end(),
};
static_assert(NShMem::isSound(cDictionaryObjects, sizeof(tsDictionaryData)));

} // namespace TG
