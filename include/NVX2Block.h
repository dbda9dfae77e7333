// The mailbox through which objects of drives of the older family are read and written: block 53 "VX2" of area
// "GLOBAL". The controller serves it, other processes put their requests there; a field that moves breaks them.
//
// There is no lock, the state is the hand-over: a client waits for eVX2_Idle or eVX2_Done, fills in its request and
// then sets eVX2_Ready. The controller sets eVX2_Busy, and eVX2_Done when the answer is complete.
#pragma once

#include "NTypes.h"

#include <cstddef>

namespace NVX2 {

constexpr int cInterfaceCount = 24; // one for each servo address
constexpr int cInternalCount = 8;   // one for each drive
constexpr int cDataSize = 48;
constexpr u32 cTransferFailed = 0x10000; // as an error: the drive gave no code of its own

enum EState : u8 { eVX2_Idle, eVX2_Ready, eVX2_Done, eVX2_Busy, eVX2_NotAvailable };
enum EDirection : u8 { eVX2_Read, eVX2_Write };

enum ETransferState : u8 {
    eZF4_Idle,
    eZF4_WaitReady,
    eZF4_WaitCmd,
    eZF4_StartCmd,
    eZF4_WriteArrayIndex,
    eZF4_Data,
    eZF4_Ready,
    eZF4_Error,
};

struct tsVX2Interface {
    u32 VX2_State; // EState
    u32 VX2_Error; // 0, the drive's code, or cTransferFailed
    u8 VX2_Length; // bytes to write or expected; after a read those received
    u8 VX2_RdWr;   // EDirection
    u16 VX2_ObjID;
    u32 VX2_ObjSubIndex;
    u8 VX2_ObjData[cDataSize];
};

// What the controller keeps of one drive.
struct tsVX2Internal {
    // The transfer on the bus
    u8 VX2_INT_State; // ETransferState
    i8 VX2_INT_Length;
    u8 VX2_INT_RdWr;
    i8 VX2_INT_Count; // bytes still to go
    u16 VX2_INT_ObjID;
    i16 VX2_INT_Time; // cycles until this step times out
    u32 VX2_INT_ObjSubIndex;
    u8 VX2_INT_ObjData[cDataSize];
    u32 VX2_INT_Index;   // the 32-bit word of the data that is next
    u32 VX2_INT_RdIndex; // the sub-index that a read has reached
    u32 repetitions;     // that are left
    u32 VX2_INT_Error;
    u32 received; // bytes

    // The request of the controller's own code; its caller sets eVX2_Idle when it has taken the answer
    u8 VX2_LOC_State; // EState
    i8 VX2_LOC_Length;
    u8 VX2_LOC_RdWr;
    u8 reserved83;
    u16 VX2_LOC_ObjID;
    u8 reserved86[2];
    u32 VX2_LOC_ObjSubIndex;
    u8 VX2_LOC_ObjData[cDataSize];
    u32 VX2_LOC_Error;
    u8 reserved144[4];

    u32 VX2_ErrorCounter; // steps that failed
    u8 reserved152[28];
};

struct tsVX2Block {
    tsVX2Interface interfaces[cInterfaceCount];
    tsVX2Internal internals[cInternalCount];
};

static_assert(sizeof(tsVX2Interface) == 64 && offsetof(tsVX2Interface, VX2_ObjData) == 16);
static_assert(sizeof(tsVX2Internal) == 180 && offsetof(tsVX2Internal, VX2_INT_Index) == 60);
static_assert(offsetof(tsVX2Internal, VX2_LOC_State) == 80 && offsetof(tsVX2Internal, VX2_ErrorCounter) == 148);
static_assert(sizeof(tsVX2Block) == 2976 && offsetof(tsVX2Block, internals) == 1536);

} // namespace NVX2
