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
    bool hasSign;

    // Its own bits only, and no more than 32. The highest of 32 is always a sign.
    i32 read() const
    {
        const u32 value = readBits(std::min(bits, 32U));
        const u32 sign = hasSign ? 1U << (bits - 1) : 0;
        return static_cast<i32>((value ^ sign) - sign);
    }

    // Its own bits only. The outputs of some slaves are fetched from their staged place, those of others aren't.
    void write(i64 value) const
    {
        writeAt(address + cStagingOffset, value);
        writeAt(address, value);
    }

private:
    u32 readBits(u32 width) const
    {
        if (firstBit == 0 && width == 32)
            return fetch<u32>();
        if (firstBit == 0 && width == 16)
            return fetch<u16>();
        if (firstBit == 0 && width == 8)
            return fetch<u8>();
        u32 value = 0;
        for (u32 bit = 0; bit < width; ++bit)
            value |= (address[(firstBit + bit) / 8] >> (firstBit + bit) % 8 & 1U) << bit;
        return value;
    }

    template<typename T>
    T fetch() const // in one piece, so that it isn't half of one frame and half of the next
    {
        T value;
        std::memcpy(&value, address, sizeof value);
        return value;
    }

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
