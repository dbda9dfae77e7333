#include "CWriteSemaphore.h"

#include "ICTargetOdict.h"
#include "NShmAreaId.h"

namespace {

constexpr u32 cSemaphoreIndex = 0x0A03;
constexpr u8 cWriting = 1 << 0;

constexpr u32 cProcessImage = NShmAreaId::fromName("GLOBAL");
constexpr u32 cCncInterfaceBlock = 52;
constexpr u32 cScannerStageBlock = 56;

bool liesInMailbox(ICTargetOdict& odict, u32 odictId, u32 index)
{
    COdictEntry entry;
    return odict.getObject(odictId, index, entry) == 0 && entry.object.shmId == cProcessImage
           && (entry.object.blockId == cScannerStageBlock || entry.object.blockId == cCncInterfaceBlock);
}

// Null when the dictionary has none.
u8* findSemaphore(ICTargetOdict& odict, u32 odictId)
{
    NTargetOdict::SObjectAddress found = {};
    return odict.getObjAddress(odictId, cSemaphoreIndex, 0, 0, found) == 0 ? static_cast<u8*>(found.address) : nullptr;
}

void release(u8* semaphore)
{
    if (semaphore)
        __atomic_fetch_and(semaphore, u8(~cWriting), __ATOMIC_SEQ_CST);
}

} // namespace

CWriteSemaphore::CWriteSemaphore(ICTargetOdict& odict, u32 odictId, u32 objectIndex)
{
    u8* const semaphore = liesInMailbox(odict, odictId, objectIndex) ? findSemaphore(odict, odictId) : nullptr;
    if (semaphore && (__atomic_fetch_or(semaphore, cWriting, __ATOMIC_SEQ_CST) & cWriting) == 0)
        mpHeld = semaphore;
}

CWriteSemaphore::~CWriteSemaphore()
{
    release(mpHeld);
}

void CWriteSemaphore::clear(ICTargetOdict& odict, u32 odictId)
{
    release(findSemaphore(odict, odictId));
}
