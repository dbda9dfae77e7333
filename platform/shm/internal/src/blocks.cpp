// The blocks of an area. They lie one behind the other; only all of them together can be dropped.

#include "CAreaFile.h"
#include "SDirectory.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>

namespace {

// The file under the name of a removed area is another's.
bool mayChange(const SDirectory& directory, const CAreaFile& file)
{
    return file.state() == CAreaFile::eLocked && !directory.removed;
}

u32 usedSize(const SDirectory& directory)
{
    return directory.consistent([&](u32 count) {
        u32 used = 0;
        for (u32 i = 0; i < count; ++i)
            used += directory.block(i).size + getShmBlockHdrSize();
        return used;
    });
}

// Where the last block ends, from the area's address.
u32 endOfBlocks(const SDirectory& directory)
{
    return directory.consistent([&](u32 count) {
        const SBlock last = count > 0 ? directory.block(count - 1) : SBlock();
        return last ? last.dataOffset + last.size : shmMu_shmHdrSize();
    });
}

char* dataOf(void* area, const SBlock& block)
{
    return block ? static_cast<char*>(area) + block.dataOffset : nullptr;
}

// Calls `copy` with the address and the number of the bytes that the block has of the wanted range.
template<typename Copy>
int transfer(void* area, u32 blockId, u32 offset, u32 length, const void* buffer, Copy copy)
{
    if (!area)
        return SHM_ERR_INVALID_AREA;
    const SBlock block = SDirectory::of(area).find(blockId);
    if (!block)
        return SHM_ERR_INVALID_BLOCK;
    if (offset > block.size)
        return SHM_ERR_INVALID_SUBINDEX;
    const u32 count = std::min({ length, block.size - offset, static_cast<u32>(std::numeric_limits<int>::max()) });
    if (count > 0 && !buffer)
        return SHM_ERR_GENERIC;
    if (count > 0)
        copy(dataOf(area, block) + offset, count);
    return static_cast<int>(count);
}

} // namespace

u32 shmMu_shmHdrSize()
{
    return sizeof(SAreaHeader);
}

u32 getShmBlockHdrSize()
{
    return sizeof(SBlockHeader);
}

u32 shmMu_getSize(void* area)
{
    if (!area)
        return 0;
    // In an area filled to its last byte, alignment pushes the last block beyond the size that was asked for.
    const SDirectory& directory = SDirectory::of(area);
    return std::max(directory.size, endOfBlocks(directory) - shmMu_shmHdrSize());
}

u32 shmMu_usedSize(void* area)
{
    return area ? usedSize(SDirectory::of(area)) : 0;
}

u32 shmMu_freeSize(void* area)
{
    return area ? SDirectory::of(area).size - usedSize(SDirectory::of(area)) : 0;
}

u32 shmMu_shmId(void* area)
{
    return area ? SDirectory::of(area).areaId : 0;
}

u32 shmMu_shmFlags(void* area)
{
    return area ? SDirectory::of(area).flags : 0;
}

u32 shmMu_shmCreaterPid(void* area)
{
    return area ? SDirectory::of(area).createrPid : 0;
}

void* shmMu_allocBlock(void* area, u32 blockId, u32 size)
{
    if (!area || blockId == SHM_NO_BLOCK)
        return nullptr;
    SDirectory& directory = SDirectory::of(area);
    const CAreaFile file(directory.areaId);
    if (!mayChange(directory, file) || !directory.isSound())
        return nullptr;
    const u64 state = directory.state.load(std::memory_order_relaxed);
    const u32 index = static_cast<u32>(state);
    const u64 needed = u64(size) + getShmBlockHdrSize();
    if (index == SDirectory::mcMaxBlocks || needed > shmMu_freeSize(area) || directory.find(blockId))
        return nullptr;

    const u32 headerOffset = (endOfBlocks(directory) + SDirectory::mcAlignment - 1) & ~(SDirectory::mcAlignment - 1);
    const u32 dataOffset = headerOffset + getShmBlockHdrSize();
    if (!directory.isInFile(u64 { dataOffset } + size))
        return nullptr;
    new (directory.area() + headerOffset) SBlockHeader { blockId, size, {} };

    // Whoever still reads this entry for a block from before the last reset must notice that reset.
    std::atomic_thread_fence(std::memory_order_release);
    SDirectory::SEntry& entry = directory.blocks[index];
    entry.id.store(blockId, std::memory_order_relaxed);
    entry.size.store(size, std::memory_order_relaxed);
    entry.dataOffset.store(dataOffset, std::memory_order_relaxed);
    directory.state.store(state + 1, std::memory_order_release);
    return directory.area() + dataOffset;
}

void* shmMu_findBlock(void* area, u32 blockId, u32 size)
{
    const SBlock block = area ? SDirectory::of(area).find(blockId) : SBlock();
    return block.size >= size ? dataOf(area, block) : nullptr;
}

void* shmMu_probeBlock(void* area, u32 blockId, u32 size)
{
    const SBlock block = area ? SDirectory::of(area).find(blockId) : SBlock();
    return block.size == size ? dataOf(area, block) : nullptr;
}

int shmMu_reset(void* area)
{
    if (!area)
        return SHM_ERR_INVALID_AREA;
    SDirectory& directory = SDirectory::of(area);
    const CAreaFile file(directory.areaId);
    if (!mayChange(directory, file))
        return SHM_ERR_GENERIC;
    const u64 resets = directory.state.load(std::memory_order_relaxed) >> 32;
    directory.state.store((resets + 1) << 32, std::memory_order_release);
    return 0;
}

SShmBlockInfo shmMu_getBlockInfo(void* area, u32 blockId)
{
    const SBlock block = area ? SDirectory::of(area).find(blockId) : SBlock();
    if (!block)
        return { ~blockId, 0, 0, nullptr };
    const u32 headerOffset = block.dataOffset - getShmBlockHdrSize();
    return { block.id, block.size, headerOffset, static_cast<char*>(area) + headerOffset };
}

int shmMu_countBlocks(void* area)
{
    return area ? SDirectory::of(area).consistent([](u32 count) { return static_cast<int>(count); }) : 0;
}

u32 shmMu_getFirstblockId(void* area)
{
    if (!area)
        return SHM_NO_BLOCK;
    const SDirectory& directory = SDirectory::of(area);
    return directory.consistent([&](u32 count) { return count > 0 ? directory.block(0).id : SHM_NO_BLOCK; });
}

u32 shmMu_getNextBlockId(void* area, u32 blockId)
{
    if (!area)
        return SHM_NO_BLOCK;
    const SDirectory& directory = SDirectory::of(area);
    return directory.consistent([&](u32 count) {
        const auto indexOf = [&](u32 id) {
            u32 index = 0;
            while (index < count && directory.block(index).id != id)
                ++index;
            return index;
        };
        const u32 next = indexOf(blockId) + 1;
        const u32 id = next < count ? directory.block(next).id : SHM_NO_BLOCK;
        return indexOf(id) == next ? id : SHM_NO_BLOCK; // an id that stands twice would lead in a circle
    });
}

int shm_readBlock(void* area, u32 blockId, u32 offset, u32 length, void* buffer)
{
    return transfer(area, blockId, offset, length, buffer,
                    [&](const char* data, u32 count) { std::memmove(buffer, data, count); });
}

int shm_writeBlock(void* area, u32 blockId, u32 offset, u32 length, const void* buffer)
{
    return transfer(area, blockId, offset, length, buffer,
                    [&](char* data, u32 count) { std::memmove(data, buffer, count); });
}
