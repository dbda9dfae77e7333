// The objects of the drive profile CiA 402 (IEC 61800-7-201): block 256 "DS402" of area "GLOBAL". Other processes write
// the control words and set points and read the rest; a field that moves breaks them.
#pragma once

#include "machinerecords.h"

namespace NIEC61800_7_201 {

enum EState : u16 {
    eStateIdle,
    eStateWaitParamized,
    eStateSwitchOnDisabled,
    eStateReadyToSwitchOn,
    eStateSwitchedOn,
    eStateOperationEnabled,
    eStateQuickStopActive, // this one and the following are never entered
    eStateFaultReactionActive,
    eStateFault,
};

// Of the control word and the status word: the bits that the state machine knows.
enum EControl : u16 { switch_on = 1 << 0, enable_voltage = 1 << 1, quick_stop = 1 << 2, enable_operation = 1 << 3 };
enum EStatus : u16 {
    c_ready_to_switch_on = 1 << 0,
    c_switched_on = 1 << 1,
    c_operation_enabled = 1 << 2,
    c_quick_stop_on = 1 << 5,
    c_switch_on_disabled = 1 << 6,
    c_warning = 1 << 7,
};

#pragma pack(push, 1)
struct tsPositionRange {
    u32 entries;
    i32 minimum;
    i32 maximum;
};

struct tsHomingSpeeds {
    u32 entries;
    u32 toSwitch;
    u32 toZero;
};

struct tsProfileJerk {
    u32 entries;
    u32 values[6];
};

struct tsObjects {
    u8 reserved0[10];
    u16 O6007_AbortConnectionOptionCode;
    u16 O603F_ErrorCode;
    u16 O6040_ControlWord;
    u16 O6041_StatusWord;
    u8 reserved18[66];
    u16 O605A_QuickStopOptionCode;
    u16 O605B_ShutDownOptionCode;
    u16 O605C_DisableOperationOptionCode;
    u16 O605D_HaltOptionCode;
    u16 O605E_FaultReactionOptionCode;
    u8 O6060_ModesOfOperation;
    u8 O6061_ModesOfOperationDisplay;
    u8 reserved96[8];
    i32 O6064_PositionActual;
    u8 reserved108[58];
    i32 O607A_TargetPosition;
    tsPositionRange O607B_PositionRangeLimit;
    i32 O607C_HomeOffset;
    u8 reserved186[20];
    u32 O6081_ProfileVelocity;
    u8 reserved210[4];
    u32 O6083_ProfileAcceleration;
    u8 reserved218[66];
    tsHomingSpeeds O6099_HomingSpeeds;
    u32 O609A_HomingAcceleration;
    u8 reserved300;
    tsProfileJerk O60A4_ProfileJerk;
    u8 reserved329[1216];
    u32 O6502_SupportedDriveModes;
    u8 reserved1549[64];
    u16 State; // EState
    u8 reserved1615[32];
};

struct tsPdo {
    u16 word; // control or status
    i32 position;
    u8 reserved6[26];
};

// The rest of the block isn't used.
struct tsIEC61800_7_201 {
    u32 Version;
    tsObjects drives[TG::cMaxDrives];
    tsPdo setPoints[TG::cMaxDrives]; // these two are only published
    tsPdo actualValues[TG::cMaxDrives];
    u16 NoOfDrives; // that get a task
    u8 reserved13694[64];
};
#pragma pack(pop)

static_assert(sizeof(tsObjects) == 1647 && offsetof(tsObjects, O605A_QuickStopOptionCode) == 84);
static_assert(offsetof(tsObjects, O6064_PositionActual) == 104 && offsetof(tsObjects, O607A_TargetPosition) == 166);
static_assert(offsetof(tsObjects, O6081_ProfileVelocity) == 206 && offsetof(tsObjects, O6099_HomingSpeeds) == 284);
static_assert(offsetof(tsObjects, O60A4_ProfileJerk) == 301 && offsetof(tsObjects, O6502_SupportedDriveModes) == 1545);
static_assert(offsetof(tsObjects, State) == 1613 && sizeof(tsPdo) == 32);
static_assert(sizeof(tsIEC61800_7_201) == 13758 && offsetof(tsIEC61800_7_201, setPoints) == 13180);

} // namespace NIEC61800_7_201
