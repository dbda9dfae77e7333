// The objects of block 53 "VX2", the mailbox for objects of drives of the older family.
#pragma once

#include "NVX2Block.h"
#include "machinerecords.h"

namespace NVX2 {

static_assert(sizeof(tsVX2Block) == NShMem::blockSize(NShMem::eBlock_VX2) && cInternalCount == TG::cMaxDrives);

inline constexpr NShMem::ValueName cSlotStates[] = {
    Z7_VALUE(eVX2_Idle), Z7_VALUE(eVX2_Ready), Z7_VALUE(eVX2_Done), Z7_VALUE(eVX2_Busy), Z7_VALUE(eVX2_NotAvailable),
};

inline constexpr NShMem::ValueName cLocalStates[] = {
    Z7_VALUE(eVX2_Idle),
    Z7_VALUE(eVX2_Ready),
    Z7_VALUE(eVX2_Done),
    Z7_VALUE(eVX2_Busy),
};

inline constexpr NShMem::ValueName cTransferStates[] = {
    Z7_VALUE(eZF4_Idle),     Z7_VALUE(eZF4_WaitReady),       Z7_VALUE(eZF4_WaitCmd),
    Z7_VALUE(eZF4_StartCmd), Z7_VALUE(eZF4_WriteArrayIndex), Z7_VALUE(eZF4_Data),
    Z7_VALUE(eZF4_Ready),    Z7_VALUE(eZF4_Error),
};

inline constexpr NShMem::ValueName cDirections[] = {
    { eVX2_Read, "read" },
    { eVX2_Write, "write" },
};

inline constexpr NShMem::Row cVx2Objects[] = {
    NShMem::group("WAVEBENCH-2"),
    NShMem::group("INTERFACE"),
    NShMem::dimension(sizeof(tsVX2Interface), cInterfaceCount),
    Z7_OBJECT_NAMED("VX2_State", 0x3500, UNIT_U32, tsVX2Block, interfaces[0].VX2_State).with(cSlotStates),
    Z7_OBJECT_NAMED("VX2_Error", 0x3501, UNIT_U32, tsVX2Block, interfaces[0].VX2_Error),
    Z7_OBJECT_NAMED("VX2_Length", 0x3502, UNIT_U8, tsVX2Block, interfaces[0].VX2_Length),
    Z7_OBJECT_NAMED("VX2_RdWr", 0x3503, UNIT_U8, tsVX2Block, interfaces[0].VX2_RdWr).with(cDirections),
    Z7_OBJECT_NAMED("VX2_ObjID", 0x3504, UNIT_U16, tsVX2Block, interfaces[0].VX2_ObjID),
    Z7_OBJECT_NAMED("VX2_ObjSubIndex", 0x3505, UNIT_U32, tsVX2Block, interfaces[0].VX2_ObjSubIndex),
    Z7_OBJECT_NAMED("VX2_ObjData", 0x3506, UNIT_U8, tsVX2Block, interfaces[0].VX2_ObjData),
    NShMem::end(),
    NShMem::end(), // INTERFACE

    NShMem::group("INTERNAL"),
    NShMem::dimension(sizeof(tsVX2Internal), cInternalCount),
    Z7_OBJECT_NAMED("VX2_INT_State", 0x3507, UNIT_U8, tsVX2Block, internals[0].VX2_INT_State).with(cTransferStates),
    Z7_OBJECT_NAMED("VX2_INT_Length", 0x3508, UNIT_I8, tsVX2Block, internals[0].VX2_INT_Length),
    Z7_OBJECT_NAMED("VX2_INT_Time", 0x3509, UNIT_I16, tsVX2Block, internals[0].VX2_INT_Time),
    Z7_OBJECT_NAMED("VX2_INT_RdWr", 0x350A, UNIT_U8, tsVX2Block, internals[0].VX2_INT_RdWr).with(cDirections),
    Z7_OBJECT_NAMED("VX2_INT_Count", 0x350B, UNIT_I8, tsVX2Block, internals[0].VX2_INT_Count),
    Z7_OBJECT_NAMED("VX2_INT_ObjID", 0x350C, UNIT_U16, tsVX2Block, internals[0].VX2_INT_ObjID),
    Z7_OBJECT_NAMED("VX2_INT_ObjSubIndex", 0x350D, UNIT_U32, tsVX2Block, internals[0].VX2_INT_ObjSubIndex),
    Z7_OBJECT_NAMED("VX2_INT_ObjData", 0x350E, UNIT_U8, tsVX2Block, internals[0].VX2_INT_ObjData),
    Z7_OBJECT_NAMED("VX2_INT_Index", 0x350F, UNIT_U32, tsVX2Block, internals[0].VX2_INT_Index),
    Z7_OBJECT_NAMED("VX2_INT_RdIndex", 0x3510, UNIT_U32, tsVX2Block, internals[0].VX2_INT_RdIndex),
    Z7_OBJECT_NAMED("VX2_INT_Error", 0x3511, UNIT_U32, tsVX2Block, internals[0].VX2_INT_Error),
    Z7_OBJECT_NAMED("VX2_LOC_State", 0x3512, UNIT_U8, tsVX2Block, internals[0].VX2_LOC_State).with(cLocalStates),
    Z7_OBJECT_NAMED("VX2_LOC_Length", 0x3513, UNIT_I8, tsVX2Block, internals[0].VX2_LOC_Length),
    Z7_OBJECT_NAMED("VX2_LOC_RdWr", 0x3514, UNIT_U8, tsVX2Block, internals[0].VX2_LOC_RdWr).with(cDirections),
    Z7_OBJECT_NAMED("VX2_LOC_ObjID", 0x3515, UNIT_U16, tsVX2Block, internals[0].VX2_LOC_ObjID),
    Z7_OBJECT_NAMED("VX2_LOC_ObjSubIndex", 0x3516, UNIT_U32, tsVX2Block, internals[0].VX2_LOC_ObjSubIndex),
    Z7_OBJECT_NAMED("VX2_LOC_ObjData", 0x3517, UNIT_U8, tsVX2Block, internals[0].VX2_LOC_ObjData),
    Z7_OBJECT_NAMED("VX2_LOC_Error", 0x3518, UNIT_U32, tsVX2Block, internals[0].VX2_LOC_Error),
    Z7_OBJECT_NAMED("VX2_ErrorCounter", 0x3519, UNIT_U32, tsVX2Block, internals[0].VX2_ErrorCounter),
    NShMem::end(),
    NShMem::end(), // INTERNAL
    NShMem::end(), // WAVEBENCH-2
};
static_assert(NShMem::isSound(cVx2Objects, sizeof(tsVX2Block)));

} // namespace NVX2
