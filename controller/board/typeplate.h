// The type plate: what this unit and its option board are. Stored byte for byte in EEPROMs, published in block
// "TYPEPLATE" (the unit's part only), and mirrored in the file "eeprom.xml" for service.
#pragma once

#include "NTypes.h"

#include <QString>

#include <cstddef>

namespace NTypePlate {

#pragma pack(push, 1)
struct tsTypePlate {
    u32 Version; // like all versions here: high part shifted left by 8, low byte
    u32 SerialNumber;
    u32 HWVersion;
    u8 Day; // of manufacturing
    u8 Month;
    u16 Year;
    u16 ProductID[32]; // UTF-16, ended by 0 when shorter
    u64 FeatureSet;
    u32 NoOfDrives;
    u64 HWIdNo; // serial number of the PCI board that belongs to the unit
    u8 reserved[410];
    u8 checkSum; // of all bytes before it
    u8 checkSumInverted;
};

struct tsOptionTypePlate {
    u32 Version;
    u16 word4;
    u16 ProductID;
    u16 ProductVersion;
    u16 ProductRevision;
    u32 SerialNumber;
    u8 Day;
    u8 Month;
    u16 Year;
    u16 ProductName[32];
    u16 Features[32];
    u64 FeatureSet;
    u64 MacAddress; // first octet in bits 40 to 47
    u8 reserved[90];
    u8 checkSum;
    u8 checkSumInverted;
};
#pragma pack(pop)

static_assert(sizeof(tsTypePlate) == 512);
static_assert(offsetof(tsTypePlate, ProductID) == 16 && offsetof(tsTypePlate, FeatureSet) == 80);
static_assert(offsetof(tsTypePlate, NoOfDrives) == 88 && offsetof(tsTypePlate, HWIdNo) == 92);
static_assert(offsetof(tsTypePlate, checkSum) == 510 && offsetof(tsTypePlate, checkSumInverted) == 511);
static_assert(sizeof(tsOptionTypePlate) == 256);
static_assert(offsetof(tsOptionTypePlate, ProductName) == 20 && offsetof(tsOptionTypePlate, FeatureSet) == 148);
static_assert(offsetof(tsOptionTypePlate, MacAddress) == 156 && offsetof(tsOptionTypePlate, checkSum) == 254);

// Block 1 "TYPEPLATE" of area "GLOBAL", null until the module has started.
extern tsTypePlate* psTypePlate;

u32 initModule(void*);
void closeModule();

u32 loadDataFromFile();       // at start: EEPROM to working copy and block, "eeprom.xml" when it is missing
u32 writeTypePlateFromFile(); // on command: "eeprom.xml" to EEPROM, working copy and block
void copyTypePlateToObjectDictionary();

} // namespace NTypePlate

// Devices that have a type plate.
enum eDeviceType : u8 {
    eDT_Unit = 1,
    eDT_OptionA = 2,
    eDT_OptionB = 3,
};

class CTypePlate
{
public:
    // The working copy: both EEPROM images, one behind the other.
    NTypePlate::tsTypePlate mUnit;
    NTypePlate::tsOptionTypePlate mOption;

    u32 setDefaults(u8 device, u32 = 0);
    u32 read(u8 device);
    u32 write(u8 device);
    u32 show(u8 device) const;
    u32 readFromFile(u8 device, const QString& fileName = {});
    u32 writeToFile(u8 device, const QString& fileName = {}, bool onlyIfMissing = false);
    u8 computeCheckSum(u8 device) const;

    // Where the unit keeps its type plate: 1 in the EEPROM of the PCI board, 2 in an I2C EEPROM of its own.
    u8 getHardwareVersion();
};
static_assert(sizeof(CTypePlate) == 768 && offsetof(CTypePlate, mOption) == 512);

extern CTypePlate iCTypePlate;
