// The state of the EtherCAT master, block 59 "ECAT" of area "GLOBAL", and the layout of its process image, block 0 of
// area "ETHCAT". Other processes read both; a field that moves breaks them.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace NECatMaster {

// The lower half of the process image is the domain: what travels on the bus. Inputs are read there. An output is
// written cStagingOffset bytes above its place in the domain, and every exchange fetches it from there.
constexpr u32 cImageBlock = 0;
constexpr u32 cImageSize = 4096;
constexpr u32 cStagingOffset = 2048;

enum EState : u8 {
    eECM_Idle,         // also while the bus is being configured
    eECM_Init,         // the supervisor is to load the configuration
    eECM_PreOperating, // the supervisor exchanges frames, until all slaves operate
    eECM_Operating,    // the cyclic task exchanges them
    eECM_WaitDisable,
    eECM_Fault,
};

struct tsECatActual {
    u8 ECM_STATE;   // EState
    u8 ECM_ENABLED; // 1 since the first configuration that was loaded
    u8 ECM_HW_AVAILABLE;
    u8 reserved3;
    u8 ECM_NO_CONF_SLAVES;
    u8 ECM_NO_SLAVES;
    u8 ECM_NO_IN_OBJ;
    u8 ECM_NO_OUT_OBJ;
    u32 ECM_FAULT;          // result of the last configuration, start of the cycle or command
    u32 ECM_CYCLE_COUNTER;  // exchanges
    u32 ECM_NRT_COUNTER;    // cycles of the non-cyclic task
    u32 ECM_THREAD_CNT;     // passes of the supervisor
    u8 ECM_EXCHANGE_ACTIVE; // with this the supervisor hands the bus to the cyclic task
    u8 ECM_CYCLE_TIME;      // of the supervisor, ms
    u8 reserved26[6];
    i32 ECM_TEMP[16];

    // As the master library reports them
    u32 ECM_SLAVES_RESP;
    u32 ECM_AL_STATES;
    u32 ECM_WORK_CNT;
    u32 ECM_WORK_CNT_STATE;
    u32 ECM_WORK_CNT_RED_ACTIVE;

    u8 ECM_DOMAIN[4096]; // stays 0
};
static_assert(sizeof(tsECatActual) == 4212 && sizeof(tsECatActual) == NShMem::blockSize(NShMem::eBlock_ECat));
static_assert(offsetof(tsECatActual, ECM_FAULT) == 8 && offsetof(tsECatActual, ECM_EXCHANGE_ACTIVE) == 24);
static_assert(offsetof(tsECatActual, ECM_TEMP) == 32 && offsetof(tsECatActual, ECM_DOMAIN) == 116);

inline constexpr NShMem::ValueName cStateNames[] = {
    { eECM_Idle, "idle" },           { eECM_Init, "initialisation" },      { eECM_PreOperating, "pre operating" },
    { eECM_Operating, "operating" }, { eECM_WaitDisable, "wait disable" },
};
inline constexpr NShMem::ValueName cNoOrYes[] = { { 0, "no" }, { 1, "yes" } };
inline constexpr NShMem::ValueName cWorkingCounterStates[] = {
    { 0, "EC_WC_ZERO" },
    { 1, "EC_WC_INCOMPLETE" },
    { 2, "EC_WC_COMPLETE" },
};
inline constexpr NShMem::BitName cBusStateBits[] = {
    { 0, "INIT" }, { 1, "PREOP" }, { 2, "SAFEOP" }, { 3, "OP" }, { 4, "LINK_UP" },
};

inline constexpr NShMem::Row cMasterObjects[] = {
    NShMem::group("CECatMaster"),
    Z7_OBJECT(0x3B10, UNIT_U8, tsECatActual, ECM_STATE).with(cStateNames),
    Z7_OBJECT(0x3B11, UNIT_U32, tsECatActual, ECM_FAULT),
    Z7_OBJECT(0x3B20, UNIT_U32, tsECatActual, ECM_CYCLE_COUNTER),
    Z7_OBJECT(0x3B12, UNIT_U8, tsECatActual, ECM_ENABLED).with(cNoOrYes),
    Z7_OBJECT(0x3B13, UNIT_U8, tsECatActual, ECM_HW_AVAILABLE).with(cNoOrYes),
    Z7_OBJECT(0x3B14, UNIT_U8, tsECatActual, ECM_NO_CONF_SLAVES),
    Z7_OBJECT(0x3B15, UNIT_U8, tsECatActual, ECM_NO_SLAVES),
    Z7_OBJECT(0x3B16, UNIT_U8, tsECatActual, ECM_NO_IN_OBJ),
    Z7_OBJECT(0x3B17, UNIT_U8, tsECatActual, ECM_NO_OUT_OBJ),
    Z7_OBJECT(0x3B18, UNIT_U32, tsECatActual, ECM_WORK_CNT),
    Z7_OBJECT(0x3B19, UNIT_U32, tsECatActual, ECM_WORK_CNT_RED_ACTIVE),
    Z7_OBJECT(0x3B1A, UNIT_U32, tsECatActual, ECM_WORK_CNT_STATE).with(cWorkingCounterStates),
    Z7_OBJECT(0x3B1B, UNIT_U32, tsECatActual, ECM_SLAVES_RESP),
    Z7_OBJECT(0x3B1C, UNIT_U32, tsECatActual, ECM_AL_STATES).with(cBusStateBits),
    Z7_OBJECT(0x3B21, UNIT_U8, tsECatActual, ECM_CYCLE_TIME),
    Z7_OBJECT(0x3B22, UNIT_U32, tsECatActual, ECM_THREAD_CNT),
    Z7_OBJECT(0x3B1E, UNIT_I32, tsECatActual, ECM_TEMP),
    Z7_OBJECT(0x3B1F, UNIT_U8, tsECatActual, ECM_DOMAIN),
    NShMem::end(),
};
static_assert(NShMem::isSound(cMasterObjects, sizeof(tsECatActual)));

} // namespace NECatMaster
