#include "CMath.h"

#include <array>
#include <cstring>

namespace {

constexpr std::array<u32, 256> crcTable()
{
    std::array<u32, 256> table {};
    for (u32 byte = 0; byte < table.size(); ++byte) {
        u32 crc = byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
        table[byte] = crc;
    }
    return table;
}

} // namespace

u32 CMath::crc32(const void* data, int length)
{
    static constexpr std::array<u32, 256> cTable = crcTable();
    const u8* bytes = static_cast<const u8*>(data);
    u32 crc = 0xFFFFFFFF;
    for (int i = 0; i < length; ++i)
        crc = crc >> 8 ^ cTable[(crc ^ bytes[i]) & 0xFF];
    return ~crc;
}

bool CMath::checkDouble(const void* value)
{
    u64 bits = 0;
    std::memcpy(&bits, value, sizeof(bits));
    const u32 exponent = bits >> 52 & 0x7FF;
    const u32 low = static_cast<u32>(bits);
    switch (exponent) {
    case 0x7FF: // infinity, NaN
        return false;
    case 0x7FE:
        return low <= 0xD7B9609A;
    case 0x001:
        return low > 0x1111E1E4;
    default:
        return true;
    }
}
