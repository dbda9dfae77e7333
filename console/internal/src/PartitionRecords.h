// The records of partition tables as they lie on the device: little-endian, at any address.
#pragma once

#include "NTypes.h"

#include <cstddef>
#include <cstring>

struct MbrEntry {
    u8 flags;
    u8 firstChs[3];
    u8 type;
    u8 lastChs[3];
    u32 firstSector;
    u32 sectors;

    static constexpr u8 cProtective = 0xEE; // covers the GPT from programs that only know the MBR

    bool isUsed() const { return firstSector != 0 && sectors != 0; }
    u32 lastSector() const { return firstSector + sectors - 1; }
};
static_assert(sizeof(MbrEntry) == 16 && offsetof(MbrEntry, firstSector) == 8);

struct GptHeader {
    char signature[8];
    u32 revision;
    u32 headerSize;
    u32 headerCrc; // over headerSize bytes, itself counted as 0
    u32 reserved;
    u64 ownSector;
    u64 backupSector; // of the other header
    u64 firstUsableSector;
    u64 lastUsableSector;
    u8 diskId[16];
    u64 entriesSector;
    u32 entries;
    u32 entrySize;
    u32 entriesCrc;
    u8 rest[420];
};
static_assert(sizeof(GptHeader) == 512 && offsetof(GptHeader, headerCrc) == 16);
static_assert(offsetof(GptHeader, lastUsableSector) == 48 && offsetof(GptHeader, entriesCrc) == 88);

struct GptEntry {
    u8 type[16];
    u8 id[16];
    u64 firstSector;
    u64 lastSector;
    u64 attributes;
    u16 name[36]; // UTF-16

    bool isUsed() const { return firstSector != 0 && lastSector != 0; }
};
static_assert(sizeof(GptEntry) == 128 && offsetof(GptEntry, name) == 56);

template<class Record>
Record readRecord(const char* from)
{
    Record record;
    std::memcpy(&record, from, sizeof record);
    return record;
}

template<class Record>
void writeRecord(char* to, const Record& record)
{
    std::memcpy(to, &record, sizeof record);
}
