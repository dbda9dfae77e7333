// An entry of the process image, valid until the bus is configured anew. It has no alignment, and may share its bytes.
#pragma once

#include "ecatrecord.h"
#include "sharedword.h"

#include <algorithm>
#include <cstring>

namespace NECatMaster {

struct Entry {
    u8* address; // in the domain
    u32 firstBit;
    u32 bits;

    // The four bytes at its address, whatever its width.
    i32 read() const
    {
        i32 value = 0;
        std::memcpy(&value, address, sizeof value);
        return value;
    }

    // Its own bits only. The outputs of some slaves are fetched from their staged place, those of others aren't.
    void write(i64 value) const
    {
        writeAt(address + cStagingOffset, value);
        writeAt(address, value);
    }

private:
    void writeAt(u8* bytes, i64 value) const
    {
        if (firstBit == 0 && bits % 8 == 0 && bits <= 64) { // in one piece, so that no frame takes half of it
            std::memcpy(bytes, &value, bits / 8);
            return;
        }
        for (u32 bit = 0; bit < bits; ++bit) {
            u8* byte = bytes + (firstBit + bit) / 8;
            const u8 mask = static_cast<u8>(1 << (firstBit + bit) % 8);
            SharedWord::changeBits(byte, mask, (value >> std::min(bit, 63U) & 1) != 0 ? mask : 0);
        }
    }
};

} // namespace NECatMaster
