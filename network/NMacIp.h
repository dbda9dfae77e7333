// Addresses and checksums as they lie in raw frames.
//
// Unless said otherwise, a number in a frame is its bytes on the wire read as little-endian: 192.168.1.2 is 0x0201A8C0.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QString>

namespace NMacIp {

constexpr int cMacLength = 6;

Z7_EXPORT QString macToStr(const u8* mac); // "00:1a:2b:3c:4d:5e"
Z7_EXPORT QString ipToStr(u32 ip);

// The Internet checksum, ready to be stored. Over data that hold their right checksum it is 0.
Z7_EXPORT u16 chkSumRFC1071(const void* data, int length);

Z7_EXPORT u16 swap16(u16 value);

} // namespace NMacIp
