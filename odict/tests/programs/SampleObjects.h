// What the test programs and the tests agree on.
#pragma once

#include "NTypes.h"

namespace SampleObjects {

constexpr u32 cServedByPlugin = 0x2000; // the plug-in hands out and takes its bytes inverted
constexpr u32 cStages = 0x2001;         // the plug-in appends the number of each stage as a decimal digit

// What the other process writes into an element.
constexpr u8 pattern(u32 objectId, u32 dimIndex, u32 arraySubIndex, u32 byte)
{
    return static_cast<u8>(objectId * 31 + dimIndex * 7 + arraySubIndex * 3 + byte);
}

// Fields of an object that is added while the other process already looks for it.
constexpr u32 offsetOf(u32 objectId)
{
    return objectId * 2654435761U;
}

} // namespace SampleObjects
