// The oscilloscope: block 33 "SCOPE" of area "GLOBAL". A PC tool writes the command, sets the state to eTS_Armed, waits
// for eTS_Finished or eTS_Fault and reads result and curves; a field that moves breaks it.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace SCOPE {

constexpr int cMaxCurves = 8;
constexpr u32 cRingSize = 65536;

enum ETriggerState : u32 {
    eTS_Idle,
    eTS_Armed,
    eTS_WaitingForTrigger,
    eTS_Triggered,
    eTS_Stopped, // a tool may write it too, to end a recording early
    eTS_Finished,
    eTS_Fault,
};

enum ETriggerCondition : u32 {
    eTrigger_Never,
    eTrigger_AtOnce,
    eTrigger_NotZero,
    eTrigger_Zero,
    eTrigger_Rises,
    eTrigger_Falls,
    eTrigger_AboveLevel,
    eTrigger_OnLevel,
    eTrigger_BelowLevel,
};

#pragma pack(push, 1)
// A value in the object dictionary.
struct tsObject {
    u32 OBJECT_ID;
    u32 OBJECT_INDEX; // the element of an array
    u8 OBJECT_SUB_ID; // the dimension: a drive, for example
    u8 OBJECT_UNIT;   // the tool's own note
};

struct tsCmdHeader {
    u32 SampleTime; // ns; arming rounds it to what it will be
    u16 NoOfPoints; // that are kept
    u16 CurveCount;
    u32 DelayCount; // samples after the trigger
    tsObject trigger;
    i64 TRIGGER_LEVEL;    // its low bytes; for a trigger that is a double these are the bytes of a double
    u64 TRIGGER_AND_MASK; // an integer trigger is (value ^ XOR) & AND
    u64 TRIGGER_XOR_MASK;
    u32 TRIGGER_CONDITION; // ETriggerCondition
    tsObject CURVES[cMaxCurves];
};

struct tsDataHeader {
    u32 version;
    u32 ErrorCode;
    i32 RecordStart; // samples that were taken before the first one kept
    u16 StartOffset; // of that one in the ring, bytes
    u16 NoOfPoints;
    u32 TriggerPoint; // samples that were taken before the trigger
};

struct tsScopeBlock {
    tsCmdHeader command;
    tsDataHeader result;
    u32 STATE;            // ETriggerState
    u8 CURVES[cRingSize]; // a sample is the values of all curves, each in its own size
    u8 reserved[256];
};
#pragma pack(pop)
static_assert(sizeof(tsObject) == 10 && offsetof(tsCmdHeader, TRIGGER_LEVEL) == 22
              && offsetof(tsCmdHeader, CURVES) == 50);
static_assert(offsetof(tsScopeBlock, result) == 130 && offsetof(tsScopeBlock, STATE) == 150);
static_assert(sizeof(tsScopeBlock) == NShMem::blockSize(NShMem::eBlock_Scope));

inline constexpr NShMem::ValueName cStateNames[] = {
    Z7_VALUE(eTS_Idle),      Z7_VALUE(eTS_Armed),   Z7_VALUE(eTS_WaitingForTrigger),
    Z7_VALUE(eTS_Triggered), Z7_VALUE(eTS_Stopped), Z7_VALUE(eTS_Finished),
    Z7_VALUE(eTS_Fault),
};

inline constexpr NShMem::Row cScopeObjects[] = {
    NShMem::group("SCOPE"),
    NShMem::group("STRUCT"),
    NShMem::object<u8[sizeof(tsCmdHeader)]>("COMMAND", 0x2100, NUnits::UNIT_U8, offsetof(tsScopeBlock, command)),
    NShMem::object<u8[sizeof(tsDataHeader)]>("RESULT", 0x2101, NUnits::UNIT_U8, offsetof(tsScopeBlock, result)),
    Z7_OBJECT(0x2102, UNIT_U8, tsScopeBlock, CURVES),
    NShMem::end(),
    Z7_OBJECT(0x2103, UNIT_U32, tsScopeBlock, STATE).with(cStateNames),
    NShMem::group("COMMAND"),
    Z7_OBJECT(0x2104, UNIT_U32, tsCmdHeader, SampleTime),
    Z7_OBJECT(0x2105, UNIT_U16, tsCmdHeader, NoOfPoints),
    Z7_OBJECT(0x2106, UNIT_U16, tsCmdHeader, CurveCount),
    Z7_OBJECT(0x2107, UNIT_U32, tsCmdHeader, DelayCount),
    NShMem::group("TRIGGER_OBJECT"),
    Z7_OBJECT_NAMED("TRIGGER_ID", 0x2108, UNIT_U32, tsCmdHeader, trigger.OBJECT_ID),
    Z7_OBJECT_NAMED("TRIGGER_INDEX", 0x2109, UNIT_U32, tsCmdHeader, trigger.OBJECT_INDEX),
    Z7_OBJECT_NAMED("TRIGGER_SUB_ID", 0x210A, UNIT_U8, tsCmdHeader, trigger.OBJECT_SUB_ID),
    Z7_OBJECT_NAMED("TRIGGER_UNIT", 0x210B, UNIT_U8, tsCmdHeader, trigger.OBJECT_UNIT),
    NShMem::end(),
    Z7_OBJECT(0x210C, UNIT_I64, tsCmdHeader, TRIGGER_LEVEL),
    Z7_OBJECT_NAMED("TRIGGER_LEVEL_F64", 0x210D, UNIT_F64, tsCmdHeader, TRIGGER_LEVEL),
    Z7_OBJECT(0x210E, UNIT_U64, tsCmdHeader, TRIGGER_AND_MASK),
    Z7_OBJECT(0x210F, UNIT_U64, tsCmdHeader, TRIGGER_XOR_MASK),
    Z7_OBJECT(0x2110, UNIT_U32, tsCmdHeader, TRIGGER_CONDITION),
    NShMem::group("CURVES"),
    NShMem::dimension(sizeof(tsObject), cMaxCurves),
    Z7_OBJECT_NAMED("OBJECT_ID", 0x2111, UNIT_U32, tsCmdHeader, CURVES[0].OBJECT_ID),
    Z7_OBJECT_NAMED("OBJECT_INDEX", 0x2112, UNIT_U32, tsCmdHeader, CURVES[0].OBJECT_INDEX),
    Z7_OBJECT_NAMED("OBJECT_SUB_ID", 0x2113, UNIT_U8, tsCmdHeader, CURVES[0].OBJECT_SUB_ID),
    Z7_OBJECT_NAMED("OBJECT_UNIT", 0x2114, UNIT_U8, tsCmdHeader, CURVES[0].OBJECT_UNIT),
    NShMem::end(),
    NShMem::end(), // CURVES
    NShMem::end(), // COMMAND
    NShMem::group("RESULT"),
    Z7_OBJECT_NAMED("ErrorCode", 0x2115, UNIT_U32, tsScopeBlock, result.ErrorCode),
    Z7_OBJECT_NAMED("RecordStart", 0x2116, UNIT_I32, tsScopeBlock, result.RecordStart),
    Z7_OBJECT_NAMED("StartOffset", 0x2117, UNIT_U16, tsScopeBlock, result.StartOffset),
    Z7_OBJECT_NAMED("NoOfPoints", 0x2118, UNIT_U16, tsScopeBlock, result.NoOfPoints),
    Z7_OBJECT_NAMED("TriggerPoint", 0x2119, UNIT_U32, tsScopeBlock, result.TriggerPoint),
    NShMem::end(),
    NShMem::end(), // SCOPE
};
static_assert(NShMem::isSound(cScopeObjects, sizeof(tsScopeBlock)));

} // namespace SCOPE
