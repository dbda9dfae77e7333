#include "CShmOdict.h"

#include <limits>

#include "ICLogfile.h"
#include "NShmAreaId.h"
#include "odictReport.h"
#include "z7tShm.h"

using namespace NTargetOdict;

namespace {

constexpr u32 cHeaderBlock = 0;
constexpr u32 cEntryBlock = 1;

u64 entryBytes(int maxCount)
{
    return sizeof(COdictEntry) * static_cast<u64>(maxCount);
}

} // namespace

int CShmOdict::createNewShmOdict(const char* name, int maxCount)
{
    // Tested before anything is touched: others may be using the area.
    const int result = check(actVersion(), maxCount);
    if (result != 0)
        return result;

    const u64 required = entryBytes(maxCount) + 2 * getShmBlockHdrSize() + sizeof(COdictHeader);
    void* const area =
        required <= std::numeric_limits<u32>::max()
            ? shmMu_initialize(name, static_cast<u32>(required), SHM_ALLOC_PERSISTANT | SHM_ALLOC_NOPLUGINS)
            : nullptr;
    if (!area) {
        reportError(mpLogfile, "CShmOdict::createNewShmOdict(\"%s\"): Failed to create SHM Area.", name);
        return SHMODICT_ERR_SHM;
    }
    if (shmMu_getSize(area) < required) {
        reportError(mpLogfile,
                    "CShmOdict::createNewShmOdict(\"%s\"): SHM Area is to small! Maybe we are reusing an existing SHM. "
                    "SHM size = %u , required = %u",
                    name, shmMu_getSize(area), static_cast<u32>(required));
        return SHM_ODICT_ERR_INVALID;
    }

    // Processes that have the old table open must stop reading it before its entries are overwritten.
    if (void* const old = shmMu_findBlock(area, cHeaderBlock, sizeof(COdictHeader)))
        static_cast<COdictHeader*>(old)->mObjCount = 0;

    shmMu_reset(area);
    void* const headerData = shmMu_allocBlock(area, cHeaderBlock, sizeof(COdictHeader));
    if (!headerData) {
        reportError(mpLogfile,
                    "CShmOdict::createNewShmOdict(\"%s\"): Failed to find Header Block ( ID = %u ) in SHM Area.", name,
                    cHeaderBlock);
        return SHMODICT_ERR_SHM_BLOCK;
    }
    void* const entries = shmMu_allocBlock(area, cEntryBlock, static_cast<u32>(entryBytes(maxCount)));
    if (!entries) {
        reportError(mpLogfile,
                    "CShmOdict::createNewShmOdict(\"%s\"): Failed to find Data Block ( ID = %u ) in SHM Area.", name,
                    cEntryBlock);
        return SHMODICT_ERR_SHM_BLOCK;
    }

    auto* const header = static_cast<COdictHeader*>(headerData);
    header->mObjCount = 0;
    header->mMaxObjCount = maxCount;
    header->mVersion = actVersion();

    mArea = area;
    attach(header, static_cast<COdictEntry*>(entries), maxCount);
    trace(mpLogfile, eTraceStart, "CShmOdict::createNewShmOdict(\"%s\") result = %u.", name, 0);
    return 0;
}

int CShmOdict::openExistingShmOdict(const char* name)
{
    void* const area = shm_getHandle(NShmAreaId::fromName(name));
    if (!area) {
        reportError(mpLogfile, "CShmOdict::openExistingShmOdict(\"%s\"): Failed to open SHM Area.", name);
        return SHMODICT_ERR_SHM;
    }
    auto* const header = static_cast<COdictHeader*>(shmMu_findBlock(area, cHeaderBlock, sizeof(COdictHeader)));
    if (!header) {
        reportError(mpLogfile,
                    "CShmOdict::openExistingShmOdict(\"%s\"): Failed to find Header Block ( ID = %u ) in SHM Area.",
                    name, cHeaderBlock);
        return SHMODICT_ERR_SHM_BLOCK;
    }

    // Read once: another process may write it.
    const i32 maxCount = header->mMaxObjCount;
    const int result = check(header->mVersion, maxCount);
    if (result == 0) {
        void* const entries = entryBytes(maxCount) <= std::numeric_limits<u32>::max()
                                  ? shmMu_findBlock(area, cEntryBlock, static_cast<u32>(entryBytes(maxCount)))
                                  : nullptr;
        if (!entries) {
            reportError(mpLogfile,
                        "CShmOdict::openExistingShmOdict(\"%s\"): Failed to find Data Block ( ID = %u ) in SHM Area.",
                        name, cEntryBlock);
            return SHMODICT_ERR_SHM_BLOCK;
        }
        mArea = area;
        attach(header, static_cast<COdictEntry*>(entries), maxCount);
    }
    trace(mpLogfile, eTraceStart, "CShmOdict::openExistingShmOdict(\"%s\") result = %u.", name,
          static_cast<u32>(result));
    return result;
}

bool CShmOdict::isOpen() const
{
    return initStep() != eNoBuffers && shm_getHandle(shmMu_shmId(mArea)) == mArea;
}

int CShmOdict::calcShmBlockOffset(const NObjectData::SObjectData& data, u64 byteOffset, u32 dimIndex) const
{
    if (dimIndex >= data.dimCount) {
        reportError(mpLogfile, "CShmOdict::calcObjOffset() ERROR : DimIndex %u exceeds the DimCount %u.", dimIndex,
                    u32 { data.dimCount });
        return SHM_ERR_INVALID_DIMENSION;
    }
    const u64 arrayBytes = u64 { data.size } * data.arrayLength;
    if (byteOffset >= arrayBytes) {
        reportError(mpLogfile,
                    "CShmOdict::calcObjOffset() ERROR : Byte Offset %llu exceeds the total ArrayLength of %llu bytes.",
                    byteOffset, arrayBytes);
        return SHM_ERR_INVALID_SUBINDEX;
    }
    // Neither product can exceed 64 bits by itself, so each is tested before they are added.
    constexpr u64 cLimit = std::numeric_limits<int>::max();
    const u64 dimOffset = u64 { dimIndex } * data.dimSize;
    if (byteOffset > cLimit || dimOffset > cLimit || data.offset + byteOffset + dimOffset > cLimit) {
        reportError(mpLogfile, "CShmOdict::calcObjOffset() ERROR : Byte Offset %llu in Dimension %u is out of range.",
                    byteOffset, dimIndex);
        return SHM_ERR_INVALID_SUBINDEX;
    }
    return static_cast<int>(data.offset + byteOffset + dimOffset);
}

int CShmOdict::getObjAddress(u32 objectId, u32 arraySubIndex, u32 dimIndex, SObjectAddress& address) const
{
    COdictEntry entry;
    const int result = getObject(objectId, entry);
    if (result != 0)
        return result;

    const NObjectData::SObjectData& object = entry.object;
    void* const area = shm_getHandle(object.shmId);
    if (!area) {
        reportError(mpLogfile, "CShmOdict::getObjAddress(Id=%u): Failed to open SHM Area \"%s\".", objectId,
                    NShmAreaId::toName(object.shmId).data());
        return SHM_ERR_INVALID_AREA;
    }
    void* const block = shmMu_findBlock(area, object.blockId, 0);
    if (!block) {
        reportError(mpLogfile, "CShmOdict::getObjAddress(Id=%u): Failed to find Block %u in SHM Area \"%s\".", objectId,
                    u32 { object.blockId }, NShmAreaId::toName(object.shmId).data());
        return SHM_ERR_INVALID_BLOCK;
    }
    const int offset = calcShmBlockOffset(object, u64 { arraySubIndex } * object.size, dimIndex);
    if (offset < 0)
        return offset;

    // The dictionary can describe more than the running controller has: never hand out what lies behind the block.
    const u64 end = static_cast<u64>(offset) + object.size;
    if (end > std::numeric_limits<u32>::max() || !shmMu_findBlock(area, object.blockId, static_cast<u32>(end))) {
        reportError(mpLogfile,
                    "CShmOdict::getObjAddress(Id=%u): The element ends at byte %llu, behind the end of Block %u in SHM "
                    "Area \"%s\".",
                    objectId, end, u32 { object.blockId }, NShmAreaId::toName(object.shmId).data());
        return SHM_ERR_INVALID_BLOCK;
    }

    address.address = static_cast<unsigned char*>(block) + offset;
    address.size = object.size;
    return 0;
}
