#include "CMemOdict.h"

#include <algorithm>

#include "NTargetOdict.h"
#include "odictReport.h"

using namespace NTargetOdict;

int CMemOdict::check(u32 version, i32 maxObjCount)
{
    if (version != actVersion()) {
        reportError(nullptr, "CMemOdict::init() VERSION ERROR : Odict version is %u, but %u is required.", version,
                    actVersion());
        return SHM_ODICT_ERR_VERSION;
    }
    if (maxObjCount < 1) {
        reportError(nullptr, "CMemOdict::init() ERROR : mMaxObjCount = 0. This odict cannot take any entries. ");
        return SHM_ODICT_ERR_FULL;
    }
    return 0;
}

void CMemOdict::attach(COdictHeader* header, COdictEntry* entries, i32 maxObjCount)
{
    mHeader = header;
    mEntries = entries;
    mMaxObjCount = maxObjCount;
    mStored = false;
}

CMemOdict::EInitStep CMemOdict::initStep() const
{
    // With another maximum, another process has built the table anew; it must be opened again.
    if (!mHeader || mHeader->mMaxObjCount != mMaxObjCount)
        return eNoBuffers;
    return objCnt() == mMaxObjCount ? eComplete : eBeingFilled;
}

int CMemOdict::objCnt() const
{
    return mHeader ? std::clamp(mHeader->mObjCount.load(std::memory_order_acquire), 0, mMaxObjCount) : 0;
}

int CMemOdict::storeObject(const NObjectData::SObjectData& data)
{
    const u32 id = data.objectId;
    if (!mHeader) {
        reportError(nullptr, "CMemOdict::addObject(Id=%u) ERROR: No Buffers.", id);
        return SHM_ODICT_ERR_INIT;
    }
    const int count = objCnt();
    if (count >= mMaxObjCount) {
        reportError(nullptr, "CMemOdict::addObject(Id=%u) ERROR: Odict ist full.", id);
        return SHM_ODICT_ERR_FULL;
    }
    if (count > 0 && id <= mEntries[count - 1].object.objectId)
        return SHM_ODICT_ERR_SEQUENCE;

    mEntries[count] = data;
    mStored = true;
    return 0;
}

void CMemOdict::publishObject()
{
    if (!mStored)
        return;
    mStored = false;
    mHeader->mObjCount.store(objCnt() + 1, std::memory_order_release);
}

bool CMemOdict::hasStoredLastObject() const
{
    return mHeader && objCnt() + (mStored ? 1 : 0) == mMaxObjCount;
}

void CMemOdict::setPlugin(u32 id, i32 COdictEntry::*direction, i32 plugin)
{
    if (!hasStoredLastObject())
        return;
    if (COdictEntry* entry = searchObject(id, mMaxObjCount))
        entry->*direction = plugin;
}

int CMemOdict::getObjectPtr(u32 id, const COdictEntry*& entry) const
{
    if (initStep() != eComplete)
        return SHM_ODICT_ERR_INIT;
    const COdictEntry* found = searchObject(id, mMaxObjCount);
    if (!found)
        return SHM_ODICT_ERR_NOTFOUND;
    entry = found;
    return 0;
}

int CMemOdict::getObject(u32 id, COdictEntry& entry) const
{
    const COdictEntry* found = nullptr;
    const int result = getObjectPtr(id, found);
    if (result != 0)
        return result;

    // Another process may have begun to build the table anew while it was copied, or even have finished it before.
    const COdictEntry copy = *found;
    std::atomic_thread_fence(std::memory_order_acquire);
    if (initStep() != eComplete || copy.object.objectId != id)
        return SHM_ODICT_ERR_INIT;
    entry = copy;
    return 0;
}

u32 CMemOdict::firstObjId() const
{
    return initStep() == eComplete ? mEntries[0].object.objectId : mcNoObject;
}

u32 CMemOdict::nextObjId(u32 id) const
{
    const COdictEntry* entry = nullptr;
    if (getObjectPtr(id, entry) != 0 || entry + 1 == mEntries + mMaxObjCount)
        return mcNoObject;
    const u32 next = entry[1].object.objectId;
    if (next > id)
        return next;
    reportError(nullptr, "CMemOdict::nextObjId(Id=%u) ERROR: The odict is damaged, the next Id is %u.", id, next);
    return mcNoObject;
}

COdictEntry* CMemOdict::searchObject(u32 id, int count) const
{
    COdictEntry* const end = mEntries + count;
    COdictEntry* const found = std::lower_bound(
        mEntries, end, id, [](const COdictEntry& entry, u32 wanted) { return entry.object.objectId < wanted; });
    return found != end && found->object.objectId == id ? found : nullptr;
}
