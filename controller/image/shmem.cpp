// Finds the blocks of the process image.
#include "shmem.h"

#include "z7tShm.h"

namespace NShMem {

void* findBlock(u32 id)
{
    void* global = shm_getHandleByName(cSHM_GlobalMemoryName);
    return global == nullptr ? nullptr : shmMu_findBlock(global, id, blockSize(id));
}

} // namespace NShMem
