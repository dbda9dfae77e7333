// What kind of drive stands where on the bus: block 5 "DRIVES_CONFIG" of area "GLOBAL", one record a drive. Written
// once, at start. Other processes read it; a field that moves breaks them.
#pragma once

#include "machinerecords.h"

namespace TG {

enum EDriveType : u8 { eDT_undef, eDT_VX2 /* the older family */, eDT_VX3 };
enum EDriveFunction : u8 { eDF_undef, eDF_HSPWM, eDF_PWM };
enum EModeOfOperation : u8 { eMO_undef, eMO_InterpolatedPosition_Mode, eMO_Velocity_Mode };

#pragma pack(push, 1)
struct tsDriveConfig {
    u32 Version;
    u16 Name[32];
    u8 CONF_DriveType;       // EDriveType
    u8 CONF_DriveFunction;   // EDriveFunction
    u8 CONF_ModeOfOperation; // EModeOfOperation
    u8 reserved71;
    i16 CONF_SlotNo; // its element in the images of the drive bus
    u8 reserved74[1078];
};
#pragma pack(pop)
static_assert(sizeof(tsDriveConfig) == 1152);
static_assert(sizeof(tsDriveConfig) * cMaxDrives == NShMem::blockSize(NShMem::eBlock_DrivesConfig));
static_assert(offsetof(tsDriveConfig, CONF_DriveType) == 68 && offsetof(tsDriveConfig, CONF_SlotNo) == 72);

inline constexpr NShMem::ValueName cDriveTypes[] = {
    Z7_VALUE(eDT_undef),
    Z7_VALUE(eDT_VX2),
    Z7_VALUE(eDT_VX3),
};

inline constexpr NShMem::ValueName cDriveFunctions[] = {
    Z7_VALUE(eDF_undef),
    Z7_VALUE(eDF_HSPWM),
    Z7_VALUE(eDF_PWM),
};

inline constexpr NShMem::ValueName cModesOfOperation[] = {
    Z7_VALUE(eMO_undef),
    Z7_VALUE(eMO_InterpolatedPosition_Mode),
    Z7_VALUE(eMO_Velocity_Mode),
};

inline constexpr NShMem::Row cDriveConfigObjects[] = {
    NShMem::group("DRIVES"),
    NShMem::dimension(sizeof(tsDriveConfig), cMaxDrives),
    Z7_OBJECT(0x500, UNIT_U32, tsDriveConfig, Version),
    Z7_OBJECT(0x501, UNIT_STRING32, tsDriveConfig, Name),
    NShMem::group("GENERAL"),
    Z7_OBJECT(0x502, UNIT_U8, tsDriveConfig, CONF_DriveType).with(cDriveTypes),
    Z7_OBJECT(0x503, UNIT_U8, tsDriveConfig, CONF_DriveFunction).with(cDriveFunctions),
    Z7_OBJECT(0x504, UNIT_U8, tsDriveConfig, CONF_ModeOfOperation).with(cModesOfOperation),
    Z7_OBJECT(0x505, UNIT_I16, tsDriveConfig, CONF_SlotNo),
    NShMem::end(),
    NShMem::end(),
    NShMem::end(), // DRIVES
};
static_assert(NShMem::isSound(cDriveConfigObjects, sizeof(tsDriveConfig) * cMaxDrives));

} // namespace TG
