// The mailbox through which a host commands the drives of the scanner stage. The host writes the whole of PDO_SPT and
// reads the whole of PDO_ACT in one exchange. Both travel as they lie here: a field that moves breaks every host.
//
//   host                                              controller
//   code and parameters, eCTRL_CmdToggle inverted  ->  eFLG_Busy, the command runs
//   (eCMD_cancelCommand, the toggle left alone     ->  the command is cancelled)
//   the toggles are equal again: done              <-  Error and results, then eFLG_CmdToggle = eCTRL_CmdToggle
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NLxc40 {

constexpr u16 cMailboxDrives = 8;

// The objects that hosts address by number.
enum EObject : u32 {
    eOBJ_ME_EX = 0x1300, // the four parameter records of the meander (NMeander.h)
    eOBJ_ME_PG = 0x1301,
    eOBJ_ME_TR = 0x1302,
    eOBJ_ME_PA = 0x1303,
    eOBJ_FOCUS_DEBUG = 0x1305,     // u16, bits eFD_BN_
    eOBJ_PixelResolution = 0x1306, // i64, one for each drive
    eOBJ_JC_PAR = 0x1307,          // the jump cut: parameters, table of cuts, velocities
    eOBJ_JC_BUFFER = 0x1308,
    eOBJ_JC_PG = 0x1309,
    eOBJ_Base = 0x3800,
    eOBJ_PDO_SPT = eOBJ_Base + 1,
    eOBJ_PDO_ACT = eOBJ_Base + 2,
    eOBJ_CompensationTable = 0x3806,
};

// Code 32 has no name.
#define Z7_STAGE_COMMANDS(X)                   \
    X(0, eCMD_doNothing)                       \
    X(1, eCMD_doHoming)                        \
    X(2, eCMD_setPositionLimits)               \
    X(3, eCMD_setVelocity)                     \
    X(4, eCMD_setAcceleration)                 \
    X(5, eCMD_goPosition)                      \
    X(6, eCMD_cancelCommand)                   \
    X(7, eCMD_doPowerOn)                       \
    X(8, eCMD_doPowerOff)                      \
    X(9, eCMD_setJerk)                         \
    X(10, eCMD_setPositionWindow)              \
    X(11, eCMD_setPulseDelay)                  \
    X(12, eCMD_setPulseMode)                   \
    X(13, eCMD_setPulseData)                   \
    X(14, eCMD_setPulsOutputMode)              \
    X(15, eCMD_reserved_1)                     \
    X(16, eCMD_doArc)                          \
    X(17, eCMD_doVector)                       \
    X(18, eCMD_setGantryMode)                  \
    X(19, eCMD_setGearMode)                    \
    X(20, eCMD_restartDrive)                   \
    X(21, eCMD_setCalOffset)                   \
    X(22, eCMD_goVelocity)                     \
    X(23, eCMD_setEncoderEmulationParameter)   \
    X(24, eCMD_FaultReset)                     \
    X(25, eCMD_MessureCuttingEdge)             \
    X(26, eCMD_RdWrCompensationTable)          \
    X(27, eCMD_goPositionJL)                   \
    X(28, eCMD_goVelocityJL)                   \
    X(29, eCMD_getEncoderState)                \
    X(30, eCMD_readVX2_Object)                 \
    X(31, eCMD_writeVX2_Object)                \
    X(33, eCMD_setEncoderEmulationParameterV2) \
    X(34, eCMD_readVersionInfo)                \
    X(35, eCMD_doFocusControl)                 \
    X(36, eCMD_setScannerFreqMax)              \
    X(37, eCMD_getECatObject)                  \
    X(38, eCMD_setECatObject)                  \
    X(39, eCMD_goPosition_StopOnCurrentLimit)  \
    X(40, eCMD_doFocusControlLimits)           \
    X(41, eCMD_doMeander)                      \
    X(42, eCMD_setMeanderParam)                \
    X(43, eCMD_doJumpCut)

enum te_lxc40_command : u8 {
#define Z7_COMMAND(code, name) name = code,
    Z7_STAGE_COMMANDS(Z7_COMMAND)
#undef Z7_COMMAND
};

// A new command may belong into each. By the first a host knows where a running one leads, by the second whether it can
// take it back in any situation: an error stops the machine if ePCTRL_MoveOnMachineFaults is set. By the third it tells a
// fault from a refusal: a drive that lacks an object says so with a number that a fault can have, too.
constexpr bool isParameter1Target(u8 code)
{
    return code == eCMD_goPosition || code == eCMD_goPosition_StopOnCurrentLimit || code == eCMD_goPositionJL
           || code == eCMD_doVector;
}
constexpr bool isCancelledWithoutError(u8 code)
{
    return code == eCMD_goPosition || code == eCMD_goPosition_StopOnCurrentLimit || code == eCMD_goPositionJL
           || code == eCMD_goVelocity || code == eCMD_doFocusControl || code == eCMD_cancelCommand;
}
constexpr bool isForObjectsOfDrive(u8 code)
{
    return code == eCMD_setPulseDelay || code == eCMD_setPulseMode || code == eCMD_setPulseData
           || code == eCMD_setPulsOutputMode || code == eCMD_setEncoderEmulationParameter
           || code == eCMD_setEncoderEmulationParameterV2 || code == eCMD_getEncoderState
           || code == eCMD_RdWrCompensationTable || code == eCMD_setScannerFreqMax || code == eCMD_readVX2_Object
           || code == eCMD_writeVX2_Object || code == eCMD_readVersionInfo;
}

// All bits below are masks, not bit numbers.

// tsPDO_SPT_HDR::Control
constexpr u8 ePCTRL_MoveOnMachineFaults = 1 << 6; // any bit of ErrorFlags stops the machine
constexpr u8 ePCTRL_HeartBeat = 1 << 7;           // inverted by the host in every exchange

// tsPDO_ACT_HDR::state
constexpr u8 ePSTATE_HeartError = 1 << 6;
constexpr u8 ePSTATE_HeartBeat = 1 << 7; // the echo

// tsPDO_SPT_DRV::Control, above the code
constexpr u16 eCTRL_CmdDisable = 1 << 8; // holds back the corrections of a running focus control
constexpr u16 eCTRL_CmdToggle = 1 << 15;

// tsPDO_ACT_DRV::State
constexpr u16 eFLG_Done = 1 << 0;
constexpr u16 eFLG_Cal = 1 << 1; // homed
constexpr u16 eFLG_On = 1 << 2;
constexpr u16 eFLG_Err = 1 << 3;
constexpr u16 eFLG_Msg = 1 << 4;
constexpr u16 eFLG_Busy = 1 << 5;
constexpr u16 eFLG_Zero = 1 << 6;    // stands still
constexpr u16 eFLG_S_Arc = 1 << 7;   // in position
constexpr u16 eFLG_V_Arc = 1 << 8;   // velocity reached
constexpr u16 eFLG_Init = 1 << 9;    // the drive has its parameters
constexpr u16 eFLG_Gantry = 1 << 10; // master of a gantry
constexpr u16 eFLG_Gear = 1 << 11;
constexpr u16 eFLG_Slave = 1 << 12; // slave of a gantry
constexpr u16 eFLG_PowerAvail = 1 << 13;
constexpr u16 eFLG_CmdToggle = 1 << 15;

// Object FOCUS_DEBUG: how the focus control works
constexpr u16 eFD_BN_DisablePositioning = 1 << 0;
constexpr u16 eFD_BN_EnableDelay = 1 << 1;
constexpr u16 eFD_BN_EnableMessages = 1 << 2;
constexpr u16 eFD_BN_PositioningOnly = 1 << 3;
constexpr u16 eFD_BN_DisablePositionLimits = 1 << 4;
constexpr u16 eFD_BN_DisableCheckTurnOn = 1 << 5;
constexpr u16 eFD_BN_EnableInterpolation = 1 << 6;
constexpr u16 eFD_BN_EnableVelCompensation = 1 << 7;
constexpr u16 eFD_BN_UseFilteredPosition = 1 << 8;
constexpr u16 eFD_BN_UseEnableInput = 1 << 9;
constexpr u16 eFD_BN_UseStartPosition = 1 << 10;
constexpr u16 eFD_BN_AutoEnable = 1 << 11;

// --- What the host writes. Lengths are in 100 nm. ---

struct tsPDO_SPT_HDR {
    u8 Control;
    u8 v_scale; // percent; 0 is unscaled
    u8 a_scale;
    u8 j_scale;
    u8 PDO_SPT_DRV_DESEL_SET; // the host's own notes: the controller reads neither
    u8 PDO_SPT_HDR_DESEL_SET;
    u8 reserved[14];
    u32 Outputs[3];
};
static_assert(sizeof(tsPDO_SPT_HDR) == 32 && offsetof(tsPDO_SPT_HDR, Outputs) == 20);

struct tsPDO_SPT_DRV {
    union {
        u16 Control;
        u8 Command; // its low byte, a te_lxc40_command; the controller clears it when it acknowledges
    };
    u8 Parameter_0;
    u8 reserved;
    i32 Parameter_1;
    i32 Parameter_2;
    i32 Parameter_3;
};
static_assert(sizeof(tsPDO_SPT_DRV) == 16);
static_assert(offsetof(tsPDO_SPT_DRV, Parameter_0) == 2 && offsetof(tsPDO_SPT_DRV, Parameter_1) == 4);

struct tsPDO_SPT {
    tsPDO_SPT_HDR HDR;
    tsPDO_SPT_DRV DRV[cMailboxDrives];
};
static_assert(sizeof(tsPDO_SPT) == 160);

// --- What the controller writes ---

struct tsPDO_ACT_HDR {
    u8 state;
    u8 reserved1;
    u16 error; // always 0
    u8 reserved4[4];
    u32 Inputs[3];
    u32 Outputs[3]; // as they were before this cycle
};
static_assert(sizeof(tsPDO_ACT_HDR) == 32 && offsetof(tsPDO_ACT_HDR, error) == 2);
static_assert(offsetof(tsPDO_ACT_HDR, Inputs) == 8 && offsetof(tsPDO_ACT_HDR, Outputs) == 20);

struct tsPDO_ACT_DRV {
    u16 State;
    u16 Error; // of the last command, or the drive's own
    i32 s_actual;
    i32 result_1;
    i32 result_2;
};
static_assert(sizeof(tsPDO_ACT_DRV) == 16 && offsetof(tsPDO_ACT_DRV, s_actual) == 4);

struct tsPDO_ACT {
    tsPDO_ACT_HDR HDR;
    tsPDO_ACT_DRV DRV[cMailboxDrives];
};
static_assert(sizeof(tsPDO_ACT) == 160);

// From the host's toggle until the controller's acknowledgement.
constexpr bool isPending(u16 control, u16 state)
{
    return ((control ^ state) & eCTRL_CmdToggle) != 0;
}

} // namespace NLxc40
