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
inline constexpr NShMem::BitName cBits[] = {
    Z7_BIT(eReadyToSwitchOn),
    Z7_BIT(eSwitchedOn),
    Z7_BIT(eOperationEnabled),
    Z7_BIT(eFault),
    Z7_BIT(eVoltageEnabled),
    Z7_BIT(eQuickStop),
    Z7_BIT(eSwitchOnDisabled),
    Z7_BIT(eWarning),
    Z7_BIT(eManufactureSpecific_8),
    Z7_BIT(eRemote),
    Z7_BIT(eTargetReached),
    Z7_BIT(eInternalLimitActive),
    Z7_BIT(InterpolatedPositionModeActive),
    Z7_BIT(OperationSpecific_13),
    Z7_BIT(ManufacturerSpecific_14),
    Z7_BIT(ManufacturerSpecific_15),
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
inline constexpr NShMem::BitName cBits[] = {
    Z7_BIT(eSwitchOn),
    Z7_BIT(eEnableVoltage),
    Z7_BIT(eQuickStop),
    Z7_BIT(eEnableOperation),
    Z7_BIT(eEnableInterpolatedPositionMode),
    Z7_BIT(eOperationModeSpecific_5),
    Z7_BIT(eOperationModeSpecific_6),
    Z7_BIT(eFaultReset),
    Z7_BIT(eHalt),
    Z7_BIT(eReseved_9),
    Z7_BIT(eReseved_10),
    Z7_BIT(ManufacturerSpecific_11),
    Z7_BIT(ManufacturerSpecific_12),
    Z7_BIT(ManufacturerSpecific_13),
    Z7_BIT(ManufacturerSpecific_14),
    Z7_BIT(ManufacturerSpecific_15),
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

inline constexpr NShMem::BitName cDigitalBits[] = {
    { 0, "B00" },  { 1, "B01" },  { 2, "B02" },  { 3, "B03" },  { 4, "B04" },  { 5, "B05" },  { 6, "B06" },
    { 7, "B07" },  { 8, "B08" },  { 9, "B09" },  { 10, "B10" }, { 11, "B11" }, { 12, "B12" }, { 13, "B13" },
    { 14, "B14" }, { 15, "B15" }, { 16, "B16" }, { 17, "B17" }, { 18, "B18" }, { 19, "B19" }, { 20, "B20" },
    { 21, "B21" }, { 22, "B22" }, { 23, "B23" }, { 24, "B24" }, { 25, "B25" }, { 26, "B26" }, { 27, "B27" },
    { 28, "B28" }, { 29, "B29" }, { 30, "B30" }, { 31, "B31" },
};

inline constexpr NShMem::Row cFpgaObjects[] = {
    NShMem::group("FPGA"),
    NShMem::group("IN"),
    NShMem::group("POWER"),
    Z7_OBJECT(0x2000, UNIT_U16, tsFPGA, PWR_StateBits),
    Z7_OBJECT(0x2001, UNIT_I16, tsFPGA, PWR_ChopperIItCounter),
    Z7_OBJECT(0x2002, UNIT_I16, tsFPGA, PWR_DC0_Voltage),
    Z7_OBJECT(0x2003, UNIT_I16, tsFPGA, PWR_DC0_Current),
    Z7_OBJECT(0x2004, UNIT_I16, tsFPGA, PWR_DC1_Voltage),
    Z7_OBJECT(0x2005, UNIT_I16, tsFPGA, PWR_DC2_Voltage),
    NShMem::end(),
    Z7_OBJECT(0x2006, UNIT_U32, tsFPGA, DigitalIn).with(cDigitalBits),
    Z7_OBJECT(0x2007, UNIT_U32, tsFPGA, LocalDigitalIn),
    NShMem::end(), // IN

    NShMem::group("OUT"),
    NShMem::group("POWER"),
    Z7_OBJECT(0x2008, UNIT_U16, tsFPGA, PWR_CtrlBits),
    Z7_OBJECT(0x2009, UNIT_U16, tsFPGA, PWR_OvervoltageLevel),
    Z7_OBJECT(0x200A, UNIT_U16, tsFPGA, PWR_UndervoltageLevel),
    Z7_OBJECT(0x200B, UNIT_U16, tsFPGA, PWR_CoppervoltageLevel),
    NShMem::end(),
    Z7_OBJECT(0x200C, UNIT_U32, tsFPGA, DigitalOut).with(cDigitalBits),
    Z7_OBJECT(0x200D, UNIT_U32, tsFPGA, LocalDigitalOut),
    NShMem::end(), // OUT
    NShMem::end(), // FPGA
};
static_assert(NShMem::isSound(cFpgaObjects, sizeof(tsFPGA)));

inline constexpr NShMem::Row cDriveFpgaObjects[] = {
    NShMem::group("DRIVE_FPGA"),
    NShMem::dimension(sizeof(tsDriveFPGA), TG::cMaxDrives),
    Z7_OBJECT(0x2200, UNIT_U16, tsDriveFPGA, state).with(State::cBits),
    Z7_OBJECT(0x2201, UNIT_I32, tsDriveFPGA, s_act_0),
    Z7_OBJECT(0x2202, UNIT_I32, tsDriveFPGA, v_act_0),
    Z7_OBJECT(0x2203, UNIT_I32, tsDriveFPGA, i_act_0),
    Z7_OBJECT(0x2204, UNIT_I32, tsDriveFPGA, s_act_1),
    Z7_OBJECT(0x2205, UNIT_I32, tsDriveFPGA, v_act_1),
    Z7_OBJECT(0x2206, UNIT_I32, tsDriveFPGA, s_act_2),
    Z7_OBJECT(0x2207, UNIT_U16, tsDriveFPGA, ctrl).with(Ctrl::cBits),
    Z7_OBJECT(0x2208, UNIT_I64, tsDriveFPGA, s_spt),
    NShMem::end(),
    NShMem::end(), // DRIVE_FPGA
};
static_assert(NShMem::isSound(cDriveFpgaObjects, sizeof(tsDriveFPGA) * TG::cMaxDrives));

} // namespace NFPGA
