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

} // namespace TG
