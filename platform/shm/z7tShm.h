// Named areas of shared memory, divided into numbered blocks: the programs of the controller exchange data in them.
//
// An area is passed as its address in this process; null means that there is none. Names count with their first six
// characters, upper and lower case alike. All addresses, of areas and of data, stay valid for the life of the process,
// even when the area is removed. Every function can be called from several threads and processes at once.
//
// An area belongs to the user and the group of its maker. One that everybody may write to, or that is neither root's
// nor of the caller's user or groups, is refused with a line on standard error.
#pragma once

#include "NTypes.h"

enum EShmFlags : u32 {
    SHM_ALLOC_PAGED = 0x01,      // the area begins at a page; here every area does
    SHM_ALLOC_PERSISTANT = 0x02, // the area outlives the process that made it
    SHM_ALLOC_NOPLUGINS = 0x04,  // no plug-ins watch the area; here none do
};

enum EShmError : int {
    SHM_ERR_GENERIC = -1,
    SHM_ERR_INVALID_AREA = -2,
    SHM_ERR_INVALID_BLOCK = -3,
    SHM_ERR_INVALID_SUBINDEX = -4, // an offset beyond the end of the data
    SHM_ERR_INVALID_DIMENSION = -5,
};

constexpr u32 SHM_NO_BLOCK = 0xFFFFFFFF; // ends the list of block ids, so no block has this id

struct SShmBlockInfo {
    u32 id;           // differs from the id asked for when there is no such block
    u32 size;         // bytes of data
    u32 headerOffset; // of the block header, from the area's address
    void* header;     // the data follow getShmBlockHdrSize() bytes later
};

#pragma GCC visibility push(default)
extern "C" {

// Finding areas. These never make one, and are fast enough to be called on every access to an object.
void* shm_getHandle(u32 areaId); // the id is the base-39 number of the name
void* shm_getHandleByName(const char* name);

// Makes an area in which blocks of `size` bytes altogether fit, their headers included. An area that exists already is
// returned as it is, whatever its size and flags; a damaged one is made anew.
void* shmMu_initialize(const char* name, u32 size, u32 flags);

// Removes the name, also of a damaged or refused area: it can no longer be found or get other blocks, and a new one can
// be made. 0 or an EShmError.
int shm_remove(const char* name);

// The area spans shmMu_shmHdrSize() + shmMu_getSize(area) bytes from its address.
u32 shmMu_shmHdrSize();
u32 shmMu_getSize(void* area);
u32 shmMu_usedSize(void* area);
u32 shmMu_freeSize(void* area);
u32 shmMu_shmId(void* area);
u32 shmMu_shmFlags(void* area);
u32 shmMu_shmCreaterPid(void* area);

// Blocks. These return the address of the data, a multiple of 8, or null.
void* shmMu_allocBlock(void* area, u32 blockId, u32 size); // null also when the id exists or the area is full
void* shmMu_findBlock(void* area, u32 blockId, u32 size);  // a block of at least `size` bytes
void* shmMu_probeBlock(void* area, u32 blockId, u32 size); // a block of exactly `size` bytes

// Drops all blocks, but not their bytes: the same allocations in the same order give the same addresses and data again.
int shmMu_reset(void* area);

u32 getShmBlockHdrSize();
SShmBlockInfo shmMu_getBlockInfo(void* area, u32 blockId);
int shmMu_countBlocks(void* area);
u32 shmMu_getFirstblockId(void* area); // in the order in which they were allocated
u32 shmMu_getNextBlockId(void* area, u32 blockId);

// Copy what lies between `offset` and the end of the block, at most `length` bytes. The bytes copied or an EShmError.
int shm_readBlock(void* area, u32 blockId, u32 offset, u32 length, void* buffer);
int shm_writeBlock(void* area, u32 blockId, u32 offset, u32 length, const void* buffer);

// The name and the text of a code, never null.
const char* shmErrorStr(int code);
const char* shmErrorText(int code);

} // extern "C"
#pragma GCC visibility pop
