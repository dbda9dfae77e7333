// The images of the drive bus, the four blocks of area "ZFBUS4". The board exchanges them with the drives and IO
// nodes every cycle, so the layout is that of the hardware.
#pragma once

#include "objecttable.h"

namespace NZfbus4 {

constexpr int cElementCount = 24; // drives and nodes on the bus

#pragma pack(push, 1)
struct tsDriveOut {
    u16 ctrl;
    u16 m0_l; // set point, bits 16 to 31
    i32 m0_h; // set point, bits 32 to 63
    u8 ictrl; // steps of the interpolation, counted
    u8 sv_ctrl;
    u16 sv_i; // service channel: object and value
    i32 sv_v;
};

struct tsDriveIn {
    u16 state;
    i32 m0; // position
    i16 m1; // second position
    i16 i_act;
    i32 sv_v;
    u8 res;
    u8 sv_state;
};

struct tsDriveOutImage {
    tsDriveOut VX2_DRIVES[cElementCount];
};

struct tsDriveInImage {
    u32 head;
    tsDriveIn VX2_DRIVE[cElementCount];
};

struct tsIoInImage {
    u32 state;
    u32 inputs[4];
    u32 reserved[4];
    u32 local_inputs; // of the board itself
    u32 reserved40;
};

struct tsIoOutImage {
    u32 outputs[4];
    u32 reserved[4];
    u32 local_outputs;
    u32 reserved36;
    u8 WDog;
    u8 reserved41[3];
};
#pragma pack(pop)

static_assert(sizeof(tsDriveOut) == 16 && sizeof(tsDriveIn) == 16);
static_assert(offsetof(tsDriveOut, sv_v) == 12 && offsetof(tsDriveIn, sv_v) == 10);
static_assert(sizeof(tsDriveOutImage) == 384 && sizeof(tsDriveInImage) == 388);
static_assert(sizeof(tsIoInImage) == 44 && offsetof(tsIoInImage, local_inputs) == 36);
static_assert(sizeof(tsIoOutImage) == 44 && offsetof(tsIoOutImage, WDog) == 40);

inline constexpr NShMem::BitName cCtrlBits[] = {
    { 0, "c_switch_on" },
    { 1, "c_enable_voltage" },
    { 2, "c_quick_stop", true },
    { 3, "c_enable_operation" },
    { 4, "c_mode_0" },
    { 5, "c_mode_1" },
    { 6, "c_mode_2" },
    { 7, "c_fault_reset" },
    { 8, "c_halt" },
    { 9, "c_res_0" },
    { 10, "c_res_1" },
    { 11, "c_qn_res_0" },
    { 12, "c_qn_res_1" },
    { 13, "c_qn_res_2" },
    { 14, "c_id_0" },
    { 15, "c_id_1" },
};

inline constexpr NShMem::BitName cServiceCtrlBits[] = {
    { 0, "c_service_valid_toggle" },
    { 1, "c_service_function_0" },
    { 2, "c_service_function_1" },
    { 3, "c_service_last_valid_byte_index_0" },
    { 4, "c_service_last_valid_byte_index_1" },
    { 5, "c_sctrl_res_0" },
    { 6, "c_sctrl_res_1" },
    { 7, "c_sctrl_res_2" },
};

inline constexpr NShMem::BitName cStateBits[] = {
    { 0, "c_ready_to_switch_on" },
    { 1, "c_switched_on" },
    { 2, "c_operation_enabled" },
    { 3, "c_fault" },
    { 4, "c_voltage_enabled" },
    { 5, "c_quick_stop_on" },
    { 6, "c_switch_on_disabled" },
    { 7, "c_warning" },
    { 8, "c_state_res_0" },
    { 9, "c_remote" },
    { 10, "c_target_reached" },
    { 11, "c_internal_limit_active" },
    { 12, "c_om_0" },
    { 13, "c_om_1" },
    { 14, "c_state_id_0" },
    { 15, "c_state_id_1" },
};

inline constexpr NShMem::BitName cServiceStateBits[] = {
    { 0, "c_service_done_toggle" },
    { 1, "c_service_fault" },
};

// The first bytes of an image as they are. What lies behind them isn't published.
template<size_t length>
constexpr NShMem::Row wholeImage(const char* name, u32 index)
{
    return NShMem::object<u8[length]>(name, index, NUnits::UNIT_U8, 0);
}

inline constexpr NShMem::Row cDriveOutObjects[] = {
    NShMem::group("DRIVEOUT"),
    NShMem::group("VX2_DRIVES"),
    NShMem::dimension(sizeof(tsDriveOut), cElementCount),
    Z7_OBJECT_NAMED("ctrl", 0x3000, UNIT_U16, tsDriveOutImage, VX2_DRIVES[0].ctrl).with(cCtrlBits),
    Z7_OBJECT_NAMED("m0_l", 0x3001, UNIT_U16, tsDriveOutImage, VX2_DRIVES[0].m0_l),
    Z7_OBJECT_NAMED("m0_h", 0x3002, UNIT_I32, tsDriveOutImage, VX2_DRIVES[0].m0_h),
    Z7_OBJECT_NAMED("ictrl", 0x3003, UNIT_U8, tsDriveOutImage, VX2_DRIVES[0].ictrl),
    Z7_OBJECT_NAMED("sv_ctrl", 0x3004, UNIT_U8, tsDriveOutImage, VX2_DRIVES[0].sv_ctrl).with(cServiceCtrlBits),
    Z7_OBJECT_NAMED("sv_i", 0x3005, UNIT_U16, tsDriveOutImage, VX2_DRIVES[0].sv_i),
    Z7_OBJECT_NAMED("sv_v", 0x3006, UNIT_I32, tsDriveOutImage, VX2_DRIVES[0].sv_v),
    NShMem::end(), // dimension
    NShMem::end(), // VX2_DRIVES
    wholeImage<384>("ZFBUS_SHM_DMA_DRVOUT", 0x3007),
    NShMem::end(), // DRIVEOUT
};
static_assert(NShMem::isSound(cDriveOutObjects, sizeof(tsDriveOutImage)));

inline constexpr NShMem::Row cDriveInObjects[] = {
    NShMem::group("DRIVE_IN"),
    NShMem::group("VX2_DRIVE"),
    NShMem::dimension(sizeof(tsDriveIn), cElementCount),
    Z7_OBJECT_NAMED("state", 0x3100, UNIT_U16, tsDriveInImage, VX2_DRIVE[0].state).with(cStateBits),
    Z7_OBJECT_NAMED("m0", 0x3101, UNIT_I32, tsDriveInImage, VX2_DRIVE[0].m0),
    Z7_OBJECT_NAMED("m1", 0x3102, UNIT_I16, tsDriveInImage, VX2_DRIVE[0].m1),
    Z7_OBJECT_NAMED("i_act", 0x3103, UNIT_I16, tsDriveInImage, VX2_DRIVE[0].i_act),
    Z7_OBJECT_NAMED("sv_v", 0x3104, UNIT_I32, tsDriveInImage, VX2_DRIVE[0].sv_v),
    Z7_OBJECT_NAMED("res", 0x3105, UNIT_U8, tsDriveInImage, VX2_DRIVE[0].res),
    Z7_OBJECT_NAMED("sv_state", 0x3106, UNIT_U8, tsDriveInImage, VX2_DRIVE[0].sv_state).with(cServiceStateBits),
    NShMem::end(), // dimension
    NShMem::end(), // VX2_DRIVE
    wholeImage<384>("ZFBUS_SHM_DMA_DRVIN", 0x3107),
    NShMem::end(), // DRIVE_IN
};
static_assert(NShMem::isSound(cDriveInObjects, sizeof(tsDriveInImage)));

inline constexpr NShMem::Row cIoInObjects[] = {
    NShMem::group("IO_IN"),
    Z7_OBJECT(0x3200, UNIT_U32, tsIoInImage, state),
    Z7_OBJECT(0x3201, UNIT_U32, tsIoInImage, inputs),
    Z7_OBJECT(0x3202, UNIT_U32, tsIoInImage, local_inputs),
    wholeImage<40>("ZFBUS_SHM_DMA_IOIN", 0x3203),
    NShMem::end(),
};
static_assert(NShMem::isSound(cIoInObjects, sizeof(tsIoInImage)));

inline constexpr NShMem::Row cIoOutObjects[] = {
    NShMem::group("IO_OUT"),
    Z7_OBJECT(0x3300, UNIT_U32, tsIoOutImage, outputs),
    Z7_OBJECT(0x3301, UNIT_U32, tsIoOutImage, local_outputs),
    Z7_OBJECT(0x3302, UNIT_U8, tsIoOutImage, WDog),
    wholeImage<36>("ZFBUS_SHM_DMA_IOOUT", 0x3303),
    NShMem::end(),
};
static_assert(NShMem::isSound(cIoOutObjects, sizeof(tsIoOutImage)));

} // namespace NZfbus4
