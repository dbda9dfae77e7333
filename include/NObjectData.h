// The description of one object of the controller: where its data lie in shared memory, what they are and who may
// reach them. The configuration readers fill it, the object dictionary stores it byte for byte in shared memory, and
// every process that opens a dictionary reads those bytes: moving a field breaks all of them at once.
#pragma once

#include <cstddef>

#include "NTypes.h"

namespace NObjectData {

#pragma pack(push, 1)
struct SObjectData {
    u32 objectId;     // key of the dictionary
    u16 readLevel;    // user level needed to read the object
    u16 writeLevel;   // user level needed to write the object
    u16 visibleLevel; // user level from which the object is shown
    u32 shmId;        // area that holds the data: base-39 number of its name, 0xFFFFFFFF without a name
    u32 blockId;      // block in that area
    u32 offset;       // bytes from the start of the block to the first element
    u32 unit;         // NUnits::EObjectUnit
    u32 size;         // bytes of one element
    u32 arrayLength;  // elements in each dimension
    u32 dimSize;      // bytes from the start of one dimension to the start of the next
    u32 dimCount;     // number of dimensions
};
#pragma pack(pop)

static_assert(sizeof(SObjectData) == 42);
static_assert(offsetof(SObjectData, objectId) == 0);
static_assert(offsetof(SObjectData, readLevel) == 4);
static_assert(offsetof(SObjectData, writeLevel) == 6);
static_assert(offsetof(SObjectData, visibleLevel) == 8);
static_assert(offsetof(SObjectData, shmId) == 10);
static_assert(offsetof(SObjectData, blockId) == 14);
static_assert(offsetof(SObjectData, offset) == 18);
static_assert(offsetof(SObjectData, unit) == 22);
static_assert(offsetof(SObjectData, size) == 26);
static_assert(offsetof(SObjectData, arrayLength) == 30);
static_assert(offsetof(SObjectData, dimSize) == 34);
static_assert(offsetof(SObjectData, dimCount) == 38);

} // namespace NObjectData
