// The electrical ratings of the controller unit: blocks 4 "UNIT_CONFIG", 8 "UNIT_INIT" and 12 "UNIT_ACTUAL" of area
// "GLOBAL". Written once, at start. Other processes read them; a field that moves breaks them.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace TG {

#pragma pack(push, 1)
struct tsUnitConfig {
    u32 reserved0;
    double Ipeak;
    double Icont;
    double Tmax;
    double Umin;
    double Umax;
    double Preload_R; // resistor and capacity through which the DC link is charged
    double Preload_Cint;
    double VoltageScaleFactor;
    double Chopper_Ipeak;
    double Chopper_SampleTime;
    double Chopper_R_Min; // the smallest brake resistor that the unit can switch
    double Chopper_R_Int;
    u32 reserved100;
};
#pragma pack(pop)
static_assert(sizeof(tsUnitConfig) == NShMem::blockSize(NShMem::eBlock_UnitConfig));
static_assert(offsetof(tsUnitConfig, Ipeak) == 4 && offsetof(tsUnitConfig, Chopper_R_Int) == 92);

struct tsUnitInitData {
    u32 Version;
    u32 reserved;
};
static_assert(sizeof(tsUnitInitData) == NShMem::blockSize(NShMem::eBlock_UnitInit));

struct tsUnitData {
    u32 Version;
    u32 reserved;
};
static_assert(sizeof(tsUnitData) == NShMem::blockSize(NShMem::eBlock_UnitActual));

inline constexpr NShMem::Row cUnitConfigObjects[] = {
    NShMem::group("UNIT"),
    Z7_OBJECT(0x400, UNIT_F64, tsUnitConfig, Ipeak),
    Z7_OBJECT(0x401, UNIT_F64, tsUnitConfig, Icont),
    Z7_OBJECT(0x402, UNIT_F64, tsUnitConfig, Tmax),
    Z7_OBJECT(0x403, UNIT_F64, tsUnitConfig, Umin),
    Z7_OBJECT(0x404, UNIT_F64, tsUnitConfig, Umax),
    Z7_OBJECT(0x405, UNIT_F64, tsUnitConfig, Preload_R),
    Z7_OBJECT(0x406, UNIT_F64, tsUnitConfig, Preload_Cint),
    Z7_OBJECT(0x407, UNIT_F64, tsUnitConfig, VoltageScaleFactor),
    Z7_OBJECT(0x408, UNIT_F64, tsUnitConfig, Chopper_Ipeak),
    Z7_OBJECT(0x409, UNIT_F64, tsUnitConfig, Chopper_SampleTime),
    Z7_OBJECT(0x40A, UNIT_F64, tsUnitConfig, Chopper_R_Min),
    Z7_OBJECT(0x40B, UNIT_F64, tsUnitConfig, Chopper_R_Int),
    NShMem::end(),
};
static_assert(NShMem::isSound(cUnitConfigObjects, sizeof(tsUnitConfig)));

inline constexpr NShMem::Row cUnitInitObjects[] = {
    NShMem::group("UNIT"),
    Z7_OBJECT(0x800, UNIT_U32, tsUnitInitData, Version),
    NShMem::end(),
};
static_assert(NShMem::isSound(cUnitInitObjects, sizeof(tsUnitInitData)));

inline constexpr NShMem::Row cUnitDataObjects[] = {
    NShMem::group("UNIT"),
    Z7_OBJECT(0xC00, UNIT_U32, tsUnitData, Version),
    NShMem::end(),
};
static_assert(NShMem::isSound(cUnitDataObjects, sizeof(tsUnitData)));

} // namespace TG
