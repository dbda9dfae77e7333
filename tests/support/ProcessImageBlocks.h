// The shared memory that the controller's modules expect, without the set-up program.
#pragma once

#include "shmem.h"
#include "z7tShm.h"

#include <cstring>
#include <stdexcept>

constexpr u32 cNoBlock = NTypes::U32_MAX;

// All blocks, or all but one. By default they are full of what an earlier program has left there.
inline void createBlocks(u32 missing = cNoBlock, u8 filling = 0xAA)
{
    void* global = shmMu_initialize(NShMem::cSHM_GlobalMemoryName, 1 << 20, 0);
    for (const auto& block : NShMem::ShMemBlocks) {
        if (block.id == missing)
            continue;
        void* memory = shmMu_allocBlock(global, block.id, block.size);
        if (memory == nullptr)
            throw std::runtime_error(block.name);
        std::memset(memory, filling, block.size);
    }
}
