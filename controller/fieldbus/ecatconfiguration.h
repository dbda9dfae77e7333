// The description of an EtherCAT bus, as it is read from the XML file of a scan. The cache file (".7ec") holds exactly
// these bytes: a field that moves breaks the stored ones.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NECatMaster {

constexpr int cMaxDevices = 8;
constexpr int cMaxSyncs = 5;    // of a device
constexpr int cMaxPdos = 20;    // of a device, in each direction; only the first is exchanged
constexpr int cMaxEntries = 32; // of a PDO
constexpr int cMaxObjects = 64; // of the bus
constexpr int cNameSize = 64;

// The slaves of this vendor list more sync managers than they work with.
constexpr u32 cTwoSyncsVendor = 0xE00004D8;
constexpr i16 cSyncsOfThatVendor = 2;

enum EPdoType : u16 { eTxPdo = 1, eRxPdo = 2 };   // named as the slave sees them: it sends the inputs
enum EDirection : u8 { eOutput = 1, eInput = 2 }; // as the master sees it

#pragma pack(push, 1)
struct tsConfSync {
    u32 enable;
    u32 startAddress;
    u32 defaultSize;
    u32 controlByte;
};

struct tsConfPdo {
    u16 index;
    u16 type; // EPdoType
    u16 size; // stays 0
    u16 noOfObjects;
    char name[cNameSize];
    u32 syncManager;
    u32 fixed;
    u32 mandatory;
    u16 objects[cMaxEntries]; // places in tsConfFile::objects
};

struct tsConfDevice {
    u32 vendorId;
    char productName[cNameSize];
    u32 productCode;
    u32 revisionNo;
    char typeName[cNameSize];
    tsConfSync syncs[cMaxSyncs];
    i16 noOfPdos;
    i16 noOfRxPdos;
    i16 noOfTxPdos;
    i16 noOfSyncs;
    i16 noOfEntries; // set when the master is configured
    tsConfPdo txPdos[cMaxPdos];
    tsConfPdo rxPdos[cMaxPdos];
    u8 rxPdoFirst;
};

// An entry of a PDO.
struct tsConfObject {
    i16 device;
    u16 index;
    i16 subIndex;
    u8 direction; // EDirection
    u8 dataType;  // 0: unknown to the reader. The types that it knows have no sign.
    i16 bitSize;
    u16 byteSize;
    char name[cNameSize];

    bool isPadding() const { return index == 0; } // takes room in its PDO, and has no value
    bool hasSign() const { return dataType == 0 && (bitSize == 8 || bitSize == 16 || bitSize == 32); }
};

struct tsConfFile {
    i16 noOfDevices;
    tsConfDevice devices[cMaxDevices]; // by their position on the bus
    i16 noOfObjects;
    i16 noOfInputObjects; // these two are set when the master is configured
    i16 noOfOutputObjects;
    tsConfObject objects[cMaxObjects];
};
#pragma pack(pop)

static_assert(sizeof(tsConfSync) == 16);
static_assert(sizeof(tsConfPdo) == 148 && offsetof(tsConfPdo, objects) == 84);
static_assert(sizeof(tsConfDevice) == 6151 && offsetof(tsConfDevice, syncs) == 140);
static_assert(offsetof(tsConfDevice, txPdos) == 230 && offsetof(tsConfDevice, rxPdos) == 3190);
static_assert(sizeof(tsConfObject) == 76 && offsetof(tsConfObject, name) == 12);
static_assert(sizeof(tsConfFile) == 54080 && offsetof(tsConfFile, objects) == 49216);

} // namespace NECatMaster
