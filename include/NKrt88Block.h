// The block through which a CNC commands the drives: block 52 "KRT88" of area "GLOBAL", one record a drive. The CNC's
// server reaches it as two arrays of markers; a field that moves breaks every CNC program.
//
//   host                                             controller
//   the parameters, then N_DNC_CMD                ->  FLG_Done goes, FLG_Active comes, the command runs
//   (CMD_Cancel into N_DNC_CMD                    ->  a running CMD_Pos stops)
//   N_DNC_CMD is 0 again: done                    <-  N_DNC_ERRCode and N_DNC_Result, then FLG_Done, then N_DNC_CMD
//
// Any other code that comes while a command runs is lost, also eCMD_Off.
//
// There is no lock: the integer markers are loaded with acquire and stored with release. The 64-bit fields of every second
// record, the real markers too, are misaligned: copy them, never point at them.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NKrt88 {

constexpr u16 cRecordCount = 8;
constexpr u32 cMarkerCount = 256; // of each kind
constexpr u8 cNoSlave = 255;      // and every other number that has no record

enum EObject : u32 { eOBJ_Base = 0x3400, eOBJ_IMerker = 0x340F, eOBJ_RMerker = 0x3410 };

enum EState : u32 { eS88_Idle, eS88_WaitMachineReady, eS88_WaitCmd, eS88_DoCmd };

enum ECommand : i32 {
    CMD_None = 0,
    CMD_Cal = 1, // PAR: the position that the reference point gets; PAR1: the same for the slave of a gantry
    // These three last until the next CMD_Cal, which brings back the values of the parameter file.
    CMD_SetPosLimit = 2, // from 0 to PAR, with a margin
    CMD_SetVel = 3,
    CMD_SetAcc = 4,
    CMD_Pos = 5,
    CMD_Cancel = 6,
    CMD_SetWindow = 10,
    CMD_SetPulseDelay = 11,
    CMD_SetPulseMode = 12,
    CMD_SetPulseData = 13, // PAR pulses from position PAR1 to PAR2
    eCMD_Off = 14,
};

// Masks in N_DNC_State. The controller leaves FLG_Msg, FLG_HBeat, FLG_UserOUT and the last two to the host.
enum EFlag : i32 {
    FLG_Done = 1 << 0,
    FLG_Cal = 1 << 1,
    FLG_On = 1 << 2,
    FLG_Err = 1 << 3, // of the last command
    FLG_Msg = 1 << 4,
    FLG_Active = 1 << 5,
    FLG_HBeat = 1 << 6,
    FLG_INPos = 1 << 7, // only calibrating sets it
    FLG_UserOUT = 1 << 8,
    FLG_Init = 1 << 9, // the drive takes commands
    FLG_SyncIN = 1 << 10,
    FLG_SyncOUT = 1 << 11,
};

// What N_DNC_ERRCode can hold besides the codes of errorcodes.h.
enum EResult : u32 {
    eRES_UnknownCommand = 80,
    eRES_NotCalibrated = 86,
    eRES_NotOn = 87,
    eRES_CoverOpen = 90,
    eRES_GantrySlave = 355, // a slave takes its moves from its master
};

#pragma pack(push, 4)
struct tsKRT88 {
    u32 K88_State; // both stay 0
    u32 K88_Error;
    i64 S_FACTOR; // a value of the host × its factor is a value of the drive
    i64 V_FACTOR;
    i64 A_FACTOR;
    i32 ENCODER_SCALE;
    u8 reserved36[28];

    // The integer markers, "IMerker"
    i32 N_DNC_CMD;     //  0: ECommand
    i32 N_DNC_PAR;     //  1
    i32 N_DNC_PAR1;    //  2
    i32 N_DNC_PAR2;    //  3
    i32 N_DNC_State;   //  4: EFlag
    i32 N_DNC_Result;  //  5: the set point after a command, the actual position during CMD_Pos
    i32 N_DNC_USER;    //  6: the last pulse delay or divider
    i32 N_DNC_ERRCode; //  7
    i32 N_DNC_ENABLE;  //  8: from here to 15 they are the host's own
    i32 N_DNC_HBeat;   //  9
    i32 reserved104[3];
    i32 N_Temp;    // 13
    i32 N_MAX_POS; // 14
    i32 reserved124;
    i32 N_OUTPUTS; // 16: of record 0: goes to outputs 2 to 31
    i32 N_INPUTS;  // 17: of record 0: inputs 2 to 31
    i32 N_ADJUST;  // 18: what homing has measured on a gantry
    i32 freeMarkers19[109];
    i32 actualPosition; // 128: of every cycle
    i32 freeMarkers129[127];

    // The real markers, "RMerker": all are the host's own
    double R_Temp;
    double freeRealMarkers[cMarkerCount - 1];

    u8 SLAVE_ID;      // the drive that forms a gantry with this one, or cNoSlave
    u8 isGantrySlave; // 1: another record names this drive
    u8 reserved3138[2];
};
#pragma pack(pop)

constexpr size_t cIMerkerOffset = offsetof(tsKRT88, N_DNC_CMD);
constexpr size_t cRMerkerOffset = offsetof(tsKRT88, R_Temp);

// The number of an integer marker: markerAt(offsetof(tsKRT88, N_DNC_State)) is 4.
constexpr u16 markerAt(size_t offset)
{
    return static_cast<u16>((offset - cIMerkerOffset) / sizeof(i32));
}

static_assert(sizeof(tsKRT88) == 3140 && cIMerkerOffset == 64 && cRMerkerOffset == 1088);
static_assert(offsetof(tsKRT88, S_FACTOR) == 8 && offsetof(tsKRT88, ENCODER_SCALE) == 32);
static_assert(offsetof(tsKRT88, N_Temp) == 116 && offsetof(tsKRT88, N_OUTPUTS) == 128);
static_assert(offsetof(tsKRT88, actualPosition) == 576 && offsetof(tsKRT88, SLAVE_ID) == 3136);

} // namespace NKrt88
