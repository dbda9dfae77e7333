// The table of a dictionary: a header and entries in ascending order of their object ids. Both lie in shared memory;
// one process fills the table while others already look at it.
//
// Nobody takes a lock. What makes it safe is the order of writing: an entry is complete before the object count that
// covers it, and no lookup answers before the count has reached the maximum. Whoever builds the table anew lowers the
// count first.
#pragma once

#include <atomic>
#include <cstddef>

#include "COdictEntry.h"

struct COdictHeader {
    u32 mVersion;
    std::atomic<i32> mMaxObjCount; // entries that the table is made for
    std::atomic<i32> mObjCount;    // entries that others may read
};

static_assert(sizeof(COdictHeader) == 12);
static_assert(offsetof(COdictHeader, mVersion) == 0);
static_assert(offsetof(COdictHeader, mMaxObjCount) == 4);
static_assert(offsetof(COdictHeader, mObjCount) == 8);
static_assert(std::atomic<i32>::is_always_lock_free, "a lock inside one process would not protect the others");

class CMemOdict
{
public:
    static constexpr u32 mcNoObject = 0xFFFFFFFF;

    enum EInitStep { eNoBuffers = 1, eBeingFilled = 2, eComplete = 3 };

    static constexpr u32 actVersion() { return 3; }

    // 0 when this library can use such a table.
    static int check(u32 version, i32 maxObjCount);

    // Neither is owned; the maximum is the one that was tested and for which the entries have room.
    void attach(COdictHeader* header, COdictEntry* entries, i32 maxObjCount);

    EInitStep initStep() const;
    int objCnt() const;
    int maxObjCnt() const { return mMaxObjCount; }

    // Filling, in two steps, so that the last entry can get its plug-ins before the table becomes usable: the object is
    // stored behind the others, where nobody sees it, and then published.
    int storeObject(const NObjectData::SObjectData& data);
    void publishObject();
    bool hasStoredLastObject() const; // stored, maybe not yet published

    // For a table that has stored its last object. An id that isn't in the table changes nothing.
    void setPlugin(u32 id, i32 COdictEntry::*direction, i32 plugin);

    // Lookups; they allocate nothing.
    int getObjectPtr(u32 id, const COdictEntry*& entry) const;
    int getObject(u32 id, COdictEntry& entry) const;
    u32 firstObjId() const;
    u32 nextObjId(u32 id) const;

private:
    COdictEntry* searchObject(u32 id, int count) const;

    COdictHeader* mHeader = nullptr;
    COdictEntry* mEntries = nullptr;
    i32 mMaxObjCount = 0; // as tested: what shared memory says later isn't relied on
    bool mStored = false; // an object waits to be published
};
