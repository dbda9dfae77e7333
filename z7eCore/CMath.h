// Checksums and number checks.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT CMath
{
public:
    // CRC-32 of IEEE 802.3; 0 when there are no data.
    static u32 crc32(const void* data, int length);

    // Whether the 8 bytes hold a double that can be worked with: no infinity, no NaN, nothing at the far ends of the
    // range. `value` needs no alignment.
    static bool checkDouble(const void* value);
};
