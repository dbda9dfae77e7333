// How the values of a drive are shown to people: block 17 "FACTORS" of area "GLOBAL", one table a drive. Other
// processes read it; a field that moves breaks them.
#pragma once

#include "machinerecords.h"

namespace TG {

constexpr int cUnitCount = 128;
constexpr int cUnitTextLength = 8; // with its terminating 0
constexpr int cUnitPositionFactor = NUnits::UNIT_70;

// Indexed by NUnits::EObjectUnit.
struct tsUnitTable {
    double Factors[cUnitCount]; // internal value × factor = value in the unit of the text
    u16 UnitNames[cUnitCount][cUnitTextLength];
    u32 UnitScale[cUnitCount]; // display formats for whole and for floating-point numbers; only PC tools read them
    u32 F_UnitScale[cUnitCount];
};
static_assert(sizeof(tsUnitTable) * cMaxDrives == NShMem::blockSize(NShMem::eBlock_Factors));
static_assert(offsetof(tsUnitTable, UnitNames) == 1024 && offsetof(tsUnitTable, UnitScale) == 3072);

inline constexpr NShMem::Row cFactorObjects[] = {
    NShMem::group("UNITS"),
    NShMem::dimension(sizeof(tsUnitTable), cMaxDrives),
    Z7_OBJECT(0x1100, UNIT_F64, tsUnitTable, Factors),
    Z7_OBJECT(0x1101, UNIT_U8, tsUnitTable, UnitNames),
    Z7_OBJECT(0x1102, UNIT_U32, tsUnitTable, UnitScale),
    Z7_OBJECT(0x1103, UNIT_U32, tsUnitTable, F_UnitScale),
    NShMem::end(),
    NShMem::end(), // UNITS
};
static_assert(NShMem::isSound(cFactorObjects, sizeof(tsUnitTable) * cMaxDrives));

} // namespace TG
