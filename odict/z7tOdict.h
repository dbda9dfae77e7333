// The object dictionary as plain functions, for programs that only look objects up. All work on one dictionary object
// per process, which exists from the moment the library is loaded, with user level 1. They do what the operations of
// the same name in ICTargetOdict.h do and answer -36 when that object is gone.
#pragma once

#include "NObjectData.h"
#include "NTargetOdict.h"
#include "NTypes.h"
#include "NUnits.h"
#include "z7Export.h"

extern "C" {

Z7_EXPORT int shm_getObjectAddr(u32 odictNumber, u32 objectId, u32 arraySubIndex, u32 dimIndex,
                                NTargetOdict::SObjectAddress* address);

// The address alone. The calls of a chain share one status: once it isn't 0, or when it is null, nothing is done and
// the answer is null.
Z7_EXPORT void* shm_getObjectPtr(u32 objectId, int* status, u32 arraySubIndex, u32 dimIndex, u32 odictNumber);

// The description stays in the dictionary: `object` points into shared memory.
Z7_EXPORT int shmOdict_getObject(u32 odictNumber, u32 objectId, const NObjectData::SObjectData** object);

Z7_EXPORT u32 shmOdict_getFirstObjectId(u32 odictNumber);
Z7_EXPORT u32 shmOdict_getNextObjectId(u32 odictNumber, u32 objectId);

Z7_EXPORT int shmOdict_maxUnit();
Z7_EXPORT const NUnits::SUnitInfo* shmOdict_unitInfo(NUnits::EObjectUnit unit);

Z7_EXPORT int shm_readObject(u32 odictNumber, u32 objectId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer);
Z7_EXPORT int shm_readObjectBytes(u32 odictNumber, u32 objectId, u32 byteSubIndex, u32 dimIndex, u32 length,
                                  void* buffer, u32* remaining);
Z7_EXPORT int shm_writeObject(u32 odictNumber, u32 objectId, u32 arraySubIndex, u32 dimIndex, u32 length, void* buffer);
Z7_EXPORT int shm_writeObjectBytes(u32 odictNumber, u32 objectId, u32 byteSubIndex, u32 dimIndex, u32 length,
                                   void* buffer, u32* remaining);

Z7_EXPORT void setUserLevel(unsigned short level);
Z7_EXPORT unsigned short userLevel();

// Make and delete the library's dictionary object. Loading and unloading the library does it.
Z7_EXPORT void targetOdict_Init();
Z7_EXPORT void targetOdict_Exit();
}
