// The objects of block "KRT88". The two arrays of markers lie over the named fields.
#include "krt88drives.h"
#include "log.h"
#include "objectwriter.h"
#include "shmem.h"

namespace NKrt88 {

namespace {

constexpr NShMem::ValueName cStates[] = {
    Z7_VALUE(eS88_Idle),
    Z7_VALUE(eS88_WaitMachineReady),
    Z7_VALUE(eS88_WaitCmd),
    Z7_VALUE(eS88_DoCmd),
};

constexpr NShMem::ValueName cCommands[] = {
    { CMD_None, "none" },       Z7_VALUE(CMD_Cal),          Z7_VALUE(CMD_SetPosLimit), Z7_VALUE(CMD_SetVel),
    Z7_VALUE(CMD_SetAcc),       Z7_VALUE(CMD_Pos),          Z7_VALUE(CMD_Cancel),      { 7, "illegal" },
    { 8, "illegal" },           { 9, "illegal" },           Z7_VALUE(CMD_SetWindow),   Z7_VALUE(CMD_SetPulseDelay),
    Z7_VALUE(CMD_SetPulseMode), Z7_VALUE(CMD_SetPulseData), Z7_VALUE(eCMD_Off),
};

constexpr NShMem::BitName cFlags[] = {
    Z7_BIT(FLG_Done),    Z7_BIT(FLG_Cal),    Z7_BIT(FLG_On),     Z7_BIT(FLG_Err),
    Z7_BIT(FLG_Msg),     Z7_BIT(FLG_Active), Z7_BIT(FLG_HBeat),  Z7_BIT(FLG_INPos),
    Z7_BIT(FLG_UserOUT), Z7_BIT(FLG_Init),   Z7_BIT(FLG_SyncIN), Z7_BIT(FLG_SyncOUT),
};

constexpr NShMem::Row cObjects[] = {
    NShMem::group("KRT88"),
    NShMem::dimension(sizeof(tsKRT88), cRecordCount),
    NShMem::object<i32[cMarkerCount]>("IMerker", eOBJ_IMerker - eOBJ_Base, NUnits::UNIT_I32, cIMerkerOffset),
    NShMem::object<double[cMarkerCount]>("RMerker", eOBJ_RMerker - eOBJ_Base, NUnits::UNIT_F64, cRMerkerOffset),
    Z7_OBJECT(0x20, UNIT_U32, tsKRT88, K88_State).with(cStates),
    Z7_OBJECT(0x21, UNIT_U32, tsKRT88, K88_Error),
    Z7_OBJECT(0x22, UNIT_I32, tsKRT88, N_DNC_CMD).with(cCommands),
    Z7_OBJECT(0x23, UNIT_I32, tsKRT88, N_DNC_PAR),
    Z7_OBJECT(0x24, UNIT_I32, tsKRT88, N_DNC_PAR1),
    Z7_OBJECT(0x25, UNIT_I32, tsKRT88, N_DNC_PAR2),
    Z7_OBJECT(0x26, UNIT_I32, tsKRT88, N_DNC_State).with(cFlags),
    Z7_OBJECT(0x27, UNIT_I32, tsKRT88, N_DNC_Result),
    Z7_OBJECT(0x28, UNIT_I32, tsKRT88, N_DNC_USER),
    Z7_OBJECT(0x29, UNIT_I32, tsKRT88, N_DNC_ERRCode),
    Z7_OBJECT(0x2A, UNIT_I32, tsKRT88, N_DNC_ENABLE),
    Z7_OBJECT(0x2B, UNIT_I32, tsKRT88, N_DNC_HBeat),
    Z7_OBJECT(0x2C, UNIT_I32, tsKRT88, N_Temp),
    Z7_OBJECT(0x2D, UNIT_I32, tsKRT88, N_MAX_POS),
    Z7_OBJECT(0x2E, UNIT_I32, tsKRT88, N_OUTPUTS),
    Z7_OBJECT(0x2F, UNIT_I32, tsKRT88, N_INPUTS),
    Z7_OBJECT(0x30, UNIT_I32, tsKRT88, N_ADJUST),
    Z7_OBJECT(0x31, UNIT_F64, tsKRT88, R_Temp),
    Z7_OBJECT(0x32, UNIT_I64, tsKRT88, S_FACTOR),
    Z7_OBJECT(0x33, UNIT_I64, tsKRT88, V_FACTOR),
    Z7_OBJECT(0x34, UNIT_I64, tsKRT88, A_FACTOR),
    Z7_OBJECT(0x35, UNIT_I32, tsKRT88, ENCODER_SCALE),
    Z7_OBJECT(0x36, UNIT_U8, tsKRT88, SLAVE_ID),
    NShMem::end(),
    NShMem::end(), // KRT88
};
static_assert(sizeof(tsKRT88) * cRecordCount == NShMem::blockSize(NShMem::eBlock_KRT88));
static_assert(NShMem::isSound(cObjects, sizeof(tsKRT88) * cRecordCount));

} // namespace

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    Log::trace(cDebugParameters, "\n  ... KRT88. writeing object dictionary");
    NShMem::writeBlock(NShMem::eBlock_KRT88, cObjects, base);
    return 0;
}

} // namespace NKrt88
