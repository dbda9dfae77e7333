// The bytes of an EEPROM in their file. Nothing is kept in memory, so that a changed or exchanged file counts at once.
#pragma once

#include "NTypes.h"

#include <array>

struct SStoredEeprom {
    static constexpr u32 mcSize = 512;
    static constexpr u32 mcPageSize = 16;
    using Bytes = std::array<u8, mcSize>;

    const char* name;

    Bytes load() const; // 0xFF where the file ends
    void store(const Bytes& bytes) const;

    // The cell that follows `address` in a write: the position stays within its page.
    static constexpr u32 nextInPage(u32 address)
    {
        return (address & ~(mcPageSize - 1)) | ((address + 1) & (mcPageSize - 1));
    }
};
