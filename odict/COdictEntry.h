// One entry of a dictionary as it lies in shared memory, where every process that opens the dictionary reads it.
#pragma once

#include <cstddef>

#include "NObjectData.h"
#include "NTypes.h"

struct COdictEntry {
    static constexpr i32 mcNoPlugin = -1;

    NObjectData::SObjectData object;
    // Two bytes of padding that nobody writes.
    i32 readPlugin;  // index of the plug-in that serves reads of the object, or mcNoPlugin
    i32 writePlugin; // the same for writes

    // A new description has no plug-ins until they are assigned.
    COdictEntry& operator=(const NObjectData::SObjectData& data)
    {
        object = data;
        readPlugin = mcNoPlugin;
        writePlugin = mcNoPlugin;
        return *this;
    }
};

static_assert(sizeof(COdictEntry) == 52);
static_assert(offsetof(COdictEntry, object) == 0);
static_assert(offsetof(COdictEntry, readPlugin) == 44);
static_assert(offsetof(COdictEntry, writePlugin) == 48);
