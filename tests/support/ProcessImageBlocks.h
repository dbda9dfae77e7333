// The shared memory that the controller's modules expect, without the set-up program.
#pragma once

#include "shmem.h"
#include "z7tShm.h"

#include <gtest/gtest.h>

#include <cstring>

// All blocks, or all but one, full of what an earlier program has left there.
inline void createBlocks(u32 missing = NTypes::U32_MAX)
{
    void* global = shmMu_initialize(NShMem::cSHM_GlobalMemoryName, 1 << 20, 0);
    for (const auto& block : NShMem::ShMemBlocks) {
        if (block.id == missing)
            continue;
        void* memory = shmMu_allocBlock(global, block.id, block.size);
        ASSERT_NE(memory, nullptr);
        std::memset(memory, 0xAA, block.size);
    }
}
