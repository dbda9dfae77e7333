// What other processes see of the unit's type plate, block 1 "TYPEPLATE" of area "GLOBAL".
#pragma once

#include "objecttable.h"
#include "shmem.h"
#include "typeplate.h"

namespace NTypePlate {

inline constexpr NShMem::Row cTypePlateObjects[] = {
    NShMem::group("TYPEPLATE"),
    Z7_OBJECT(0x100, UNIT_U32, tsTypePlate, SerialNumber),
    Z7_OBJECT(0x110, UNIT_STRING32, tsTypePlate, ProductID),
    Z7_OBJECT(0x111, UNIT_U32, tsTypePlate, HWVersion),
    Z7_OBJECT(0x112, UNIT_U64, tsTypePlate, FeatureSet),
    Z7_OBJECT(0x105, UNIT_U32, tsTypePlate, NoOfDrives),
    NShMem::group("DELIVERY"),
    Z7_OBJECT(0x113, UNIT_U8, tsTypePlate, Day),
    Z7_OBJECT(0x114, UNIT_U8, tsTypePlate, Month),
    Z7_OBJECT(0x115, UNIT_U16, tsTypePlate, Year),
    NShMem::end(), // DELIVERY
    NShMem::end(), // TYPEPLATE
};
static_assert(sizeof(tsTypePlate) == NShMem::blockSize(NShMem::eBlock_TypePlate));
static_assert(NShMem::isSound(cTypePlateObjects, sizeof(tsTypePlate)));

} // namespace NTypePlate
