// What lies in front of every area in its file of shared memory: whose area it is and where its blocks are.
//
//     | SDirectory | SAreaHeader | SBlockHeader | data | SBlockHeader | data | ...
//                  ^ the area's address
//
// All processes read it at any time without a lock; only who holds its CAreaFile adds blocks or drops them. A change takes
// effect with the one store to `state`, so a process killed in the middle of it leaves the table as it was.
// A stray write may hit the table too: whatever would lead outside the file counts as not there.
// Processes of different builds share this layout: whoever changes it changes `mcLayout` too.
#pragma once

#include "z7tShm.h"

#include <atomic>

// The two headers are for people who look at a dump. The library never reads them, so that a program which overwrites
// the whole area can't lead the others astray.
struct SAreaHeader {
    u32 areaId;
    u32 size;
    u32 flags;
    u32 createrPid;
    u8 unused[240];
};
static_assert(sizeof(SAreaHeader) == 256);

struct SBlockHeader {
    u32 blockId;
    u32 size;
    u32 unused[6];
};
static_assert(sizeof(SBlockHeader) == 32);

struct SBlock {
    u32 id = SHM_NO_BLOCK;
    u32 size = 0;
    u32 dataOffset = 0; // from the area's address; 0 when there is no such block

    explicit operator bool() const { return dataOffset != 0; }
};

struct alignas(4096) SDirectory {
    static constexpr u32 mcLayout = 0x327A3753;
    static constexpr u32 mcMaxBlocks = 16384;
    static constexpr u32 mcAlignment = 8;

    struct SEntry {
        std::atomic<u32> id, size, dataOffset;
    };

    u32 layout;
    u32 areaId;
    u32 size; // bytes that blocks and their headers may take, without the gaps that alignment leaves between them
    u32 flags;
    u32 createrPid;
    std::atomic<u32> removed; // the name is gone or belongs to a newer area
    u64 fileSize;
    std::atomic<u64> state; // low half: number of blocks; high half: number of resets
    SEntry blocks[mcMaxBlocks];

    static SDirectory& of(void* area) { return static_cast<SDirectory*>(area)[-1]; }
    char* area() { return reinterpret_cast<char*>(this + 1); }

    SBlock block(u32 index) const
    {
        const SEntry& entry = blocks[index];
        const SBlock found { entry.id.load(std::memory_order_relaxed), entry.size.load(std::memory_order_relaxed),
                             entry.dataOffset.load(std::memory_order_relaxed) };
        const bool isInside = found.dataOffset >= sizeof(SAreaHeader) + sizeof(SBlockHeader)
                              && isInFile(u64 { found.dataOffset } + found.size);
        return isInside ? found : SBlock();
    }

    bool isInFile(u64 endOffset) const { return sizeof(SDirectory) + endOffset <= fileSize; }

    // The blocks lie one behind the other inside the area. For who holds the lock.
    bool isSound() const
    {
        const u32 count = static_cast<u32>(state.load());
        if (count > mcMaxBlocks || !isInFile(u64 { size } + sizeof(SAreaHeader)))
            return false;
        u64 end = sizeof(SAreaHeader), used = 0;
        for (u32 i = 0; i < count; ++i) {
            const SBlock next = block(i);
            if (next.dataOffset < end + sizeof(SBlockHeader) || next.dataOffset % mcAlignment != 0)
                return false;
            end = u64 { next.dataOffset } + next.size;
            used += sizeof(SBlockHeader) + next.size;
        }
        return used <= size;
    }

    // Gives the number of blocks to `read`, and starts it again when a reset came in between: the entries that it saw
    // may already belong to other blocks.
    template<typename Read>
    auto consistent(Read read) const
    {
        for (;;) {
            const u64 before = state.load(std::memory_order_acquire);
            const auto result = read(static_cast<u32>(before) <= mcMaxBlocks ? static_cast<u32>(before) : 0);
            std::atomic_thread_fence(std::memory_order_acquire);
            if (state.load(std::memory_order_relaxed) >> 32 == before >> 32)
                return result;
        }
    }

    SBlock find(u32 blockId) const
    {
        return consistent([&](u32 count) {
            for (u32 i = 0; i < count; ++i)
                if (blocks[i].id.load(std::memory_order_relaxed) == blockId)
                    return block(i);
            return SBlock();
        });
    }
};
static_assert(std::atomic<u64>::is_always_lock_free && std::atomic<u32>::is_always_lock_free);
static_assert(sizeof(SDirectory) % 4096 == 0, "areas begin at a page");
