// The frame for a further fieldbus (option -fieldbus). It has parameters and a task, but drives no bus yet.
// Other processes read its block 36 "FIELDBUS" of area "GLOBAL"; a field that moves breaks them.
#pragma once

#include "shmem.h"

#include <cstddef>

class CCreateObjectDictionary;

namespace NFieldbus {

enum EBusType : u8 { FBT_None, FBT_EtherCat, FBT_Profibus_DP };
enum EBusState : u8 { FBS_Idle, FBS_Init, FBS_Operate };
enum EBusFlag : u16 { cFBF_BusAvail = 1 << 0, cFBF_BusError = 1 << 1, cFBF_BusWDog = 1 << 2 };

#pragma pack(push, 1)
struct tsFieldBus {
    u32 Version;
    u8 bus_type;   // EBusType
    u8 bus_state;  // EBusState
    u16 bus_flags; // EBusFlag
    u32 bit_rate;  // bit/s
    u64 runtime;   // of the task in its last cycle, ns
};
#pragma pack(pop)
static_assert(sizeof(tsFieldBus) == 20 && sizeof(tsFieldBus) == NShMem::blockSize(NShMem::eBlock_Fieldbus));
static_assert(offsetof(tsFieldBus, bit_rate) == 8 && offsetof(tsFieldBus, runtime) == 12);

extern tsFieldBus* psFieldBus;

u32 initModule(void*);
void closeModule();
u32 Init_FieldbusParameter();
u32 writeObjectDictionary(CCreateObjectDictionary* dictionary, u32 base);

} // namespace NFieldbus
