// The images of the board that the modules work on: blocks 32 "FPGA" and 34 "DRIVE_FPGA" of area "GLOBAL". The board
// module exchanges them with the drive bus every cycle. Other processes read them; a field that moves breaks them.
#pragma once

#include "machinerecords.h"

namespace NFPGA {

constexpr int cDigitalWords = 9;

// Masks of a drive's status word.
namespace State {
enum : u16 {
    eReadyToSwitchOn = 1U << 0,
    eSwitchedOn = 1U << 1,
    eOperationEnabled = 1U << 2,
    eFault = 1U << 3,
    eVoltageEnabled = 1U << 4,
    eQuickStop = 1U << 5,
    eSwitchOnDisabled = 1U << 6,
    eWarning = 1U << 7,
    eManufactureSpecific_8 = 1U << 8,
    eRemote = 1U << 9,
    eTargetReached = 1U << 10,
    eInternalLimitActive = 1U << 11,
    InterpolatedPositionModeActive = 1U << 12,
    OperationSpecific_13 = 1U << 13,
    ManufacturerSpecific_14 = 1U << 14,
    ManufacturerSpecific_15 = 1U << 15,
};
} // namespace State

// Masks of its control word.
namespace Ctrl {
enum : u16 {
    eSwitchOn = 1U << 0,
    eEnableVoltage = 1U << 1,
    eQuickStop = 1U << 2,
    eEnableOperation = 1U << 3,
    eEnableInterpolatedPositionMode = 1U << 4,
    eOperationModeSpecific_5 = 1U << 5,
    eOperationModeSpecific_6 = 1U << 6,
    eFaultReset = 1U << 7,
    eHalt = 1U << 8,
    eReseved_9 = 1U << 9,
    eReseved_10 = 1U << 10,
    ManufacturerSpecific_11 = 1U << 11,
    ManufacturerSpecific_12 = 1U << 12,
    ManufacturerSpecific_13 = 1U << 13,
    ManufacturerSpecific_14 = 1U << 14,
    ManufacturerSpecific_15 = 1U << 15,
};
} // namespace Ctrl

struct tsFPGA {
    u16 PWR_StateBits; // 16 bytes from the power unit
    i16 PWR_ChopperIItCounter;
    i16 PWR_DC0_Voltage;
    i16 PWR_DC1_Voltage;
    i16 PWR_DC2_Voltage;
    i16 PWR_DC0_Current;
    u8 powerInputs[4];
    u16 PWR_CtrlBits; // 16 bytes to it
    u16 PWR_OvervoltageLevel;
    u16 PWR_UndervoltageLevel;
    u16 PWR_CoppervoltageLevel;
    u8 powerOutputs[8];
    u32 DigitalIn[cDigitalWords]; // input n is bit n % 32 of word n / 32
    u32 DigitalOut[cDigitalWords];
    u32 LocalDigitalIn; // of the board itself
    u32 LocalDigitalOut;
    u8 display[4];     // seven-segment patterns
    u32 lastDigitalIn; // DigitalIn[0] of the cycle before
};
static_assert(sizeof(tsFPGA) == NShMem::blockSize(NShMem::eBlock_FPGA));
static_assert(offsetof(tsFPGA, DigitalIn) == 32 && offsetof(tsFPGA, DigitalOut) == 68);
static_assert(offsetof(tsFPGA, LocalDigitalIn) == 104 && offsetof(tsFPGA, display) == 112);

constexpr size_t cDriveImageSize = 304; // each way: from `state` on, and from `ctrl` on

#pragma pack(push, 1)
struct tsDriveFPGA {
    u32 header;

    // From the drive
    u16 state;
    u8 reserved6[2];
    i32 s_act_0; // increments, of its three feedbacks
    i32 s_act_1;
    i32 s_act_2;
    i32 v_act_0;
    i32 v_act_1;
    u8 reserved28[8];
    i32 i_act_0;
    u8 reserved40[2];
    i16 i_act; // the current that drives of the older family report
    u8 reserved44[264];

    // To the drive
    u16 ctrl;
    u8 reserved310[6];
    i64 s_spt; // increments, 32.32
    u8 reserved324[288];
};
#pragma pack(pop)
static_assert(sizeof(tsDriveFPGA) == 612);
static_assert(sizeof(tsDriveFPGA) * TG::cMaxDrives == NShMem::blockSize(NShMem::eBlock_DriveFPGA));
static_assert(offsetof(tsDriveFPGA, state) == 4 && offsetof(tsDriveFPGA, i_act) == 42);
static_assert(offsetof(tsDriveFPGA, ctrl) == 4 + cDriveImageSize && offsetof(tsDriveFPGA, s_spt) == 316);

} // namespace NFPGA
