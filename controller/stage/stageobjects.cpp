// The objects of the scanner stage in the dictionary.
#include "lxc40.h"

#include "log.h"
#include "objectwriter.h"

#include <vector>

namespace NLxc40 {

namespace {

using namespace NJumpCut;
using namespace NMeander;
using NShMem::BitName;
using NShMem::dimension;
using NShMem::end;
using NShMem::group;
using NShMem::Row;
using NShMem::ValueName;

#define COMMAND(code, name) Z7_VALUE(name),
constexpr ValueName cCommands[] = { Z7_STAGE_COMMANDS(COMMAND) };
constexpr ValueName cTaskStates[] = { Z7_VALUE(eS40_Idle), Z7_VALUE(eS40_WaitMachineReady), Z7_VALUE(eS40_WaitCmd),
                                      Z7_VALUE(eS40_DoCmd) };

constexpr BitName cHostControlBits[] = { Z7_BIT(ePCTRL_MoveOnMachineFaults), Z7_BIT(ePCTRL_HeartBeat) };
constexpr BitName cControllerStateBits[] = { Z7_BIT(ePSTATE_HeartError), Z7_BIT(ePSTATE_HeartBeat) };
constexpr BitName cCommandBits[] = {
    { 0, "eCTRL_Cmd_0" }, { 1, "eCTRL_Cmd_1" }, { 2, "eCTRL_Cmd_2" }, { 3, "eCTRL_Cmd_3" },     { 4, "eCTRL_Cmd_4" },
    { 5, "eCTRL_Cmd_5" }, { 6, "eCTRL_Cmd_6" }, { 7, "eCTRL_Cmd_7" }, Z7_BIT(eCTRL_CmdDisable), Z7_BIT(eCTRL_CmdToggle),
};
constexpr BitName cDriveStateBits[] = {
    Z7_BIT(eFLG_Done),   Z7_BIT(eFLG_Cal),  Z7_BIT(eFLG_On),    Z7_BIT(eFLG_Err),        Z7_BIT(eFLG_Msg),
    Z7_BIT(eFLG_Busy),   Z7_BIT(eFLG_Zero), Z7_BIT(eFLG_S_Arc), Z7_BIT(eFLG_V_Arc),      Z7_BIT(eFLG_Init),
    Z7_BIT(eFLG_Gantry), Z7_BIT(eFLG_Gear), Z7_BIT(eFLG_Slave), Z7_BIT(eFLG_PowerAvail), Z7_BIT(eFLG_CmdToggle),
};
constexpr BitName cFocusBits[] = {
    Z7_BIT(eFD_BN_DisablePositioning),  Z7_BIT(eFD_BN_EnableDelay),           Z7_BIT(eFD_BN_EnableMessages),
    Z7_BIT(eFD_BN_PositioningOnly),     Z7_BIT(eFD_BN_DisablePositionLimits), Z7_BIT(eFD_BN_DisableCheckTurnOn),
    Z7_BIT(eFD_BN_EnableInterpolation), Z7_BIT(eFD_BN_EnableVelCompensation), Z7_BIT(eFD_BN_UseFilteredPosition),
    Z7_BIT(eFD_BN_UseEnableInput),      Z7_BIT(eFD_BN_UseStartPosition),      Z7_BIT(eFD_BN_AutoEnable),
};
constexpr BitName cErrorBits[] = {
    { 0, "Drive_0" }, { 1, "Drive_1" }, { 2, "Drive_2" }, { 3, "Drive_3" }, { 4, "Drive_4" },
    { 5, "Drive_5" }, { 6, "Drive_6" }, { 7, "Drive_7" }, { 14, "STOPP" },  { 15, "HEART_BEAT" },
};
constexpr BitName cDriveBits[] = {
    { 0, "Drive_0" }, { 1, "Drive_1" }, { 2, "Drive_2" }, { 3, "Drive_3" },
    { 4, "Drive_4" }, { 5, "Drive_5" }, { 6, "Drive_6" }, { 7, "Drive_7" },
};
constexpr BitName cHeaderBits[] = { { 0, "Header" } };
constexpr BitName cMeanderControlBits[] = {
    Z7_BIT(eSmooth),
    Z7_BIT(eRotate),
    Z7_BIT(eEnEncoderFct),
    Z7_BIT(eEnFocus),
    Z7_BIT(eEnDrives),
    Z7_BIT(eME_BN_CTRL_UseParkPosition),
    Z7_BIT(eME_BN_CTRL_Simulation),
    Z7_BIT(eInitEncoderFct),
};
constexpr BitName cMeanderEventBits[] = {
    Z7_BIT(eME_BN_EV_ChangeDir),
    Z7_BIT(eME_BN_EV_EnableFocusCtrl),
    Z7_BIT(eME_BN_EV_IncrementStep),
};
constexpr BitName cJumpCutControlBits[] = {
    Z7_BIT(eJC_BN_CTRL_Continous),  Z7_BIT(eJC_BN_CTRL_Enable_A), Z7_BIT(eJC_BN_CTRL_Enable_X),
    Z7_BIT(eJC_BN_CTRL_AutoEnable), Z7_BIT(eJC_BN_CTRL_Debug),
};
constexpr BitName cDirectionBits[] = { { 0, "neg" } };
constexpr BitName cDriveSetBits[] = {
    { 0, "drive-0" }, { 1, "drive-1" }, { 2, "drive-2" }, { 3, "drive-3" },
    { 4, "drive-4" }, { 5, "drive-5" }, { 6, "drive-6" }, { 7, "drive-7" },
};

// A field of the block, a field of one of its parts, and a whole part as bytes.
#define OBJECT(index, unit, field) Z7_OBJECT(index, unit, tsLxc40, field)
#define FIELD(index, unit, part, field) Z7_OBJECT_NAMED(#field, index, unit, tsLxc40, part.field)
#define BYTES(name, index, part) \
    NShMem::object<u8[sizeof(tsLxc40::part)]>(name, index, NUnits::UNIT_U8, offsetof(tsLxc40, part))

constexpr size_t cResult2 = offsetof(tsLxc40, PDO_ACT.DRV[0].result_2);
constexpr u32 cLastRelativeIndex = eOBJ_Base + 5;

constexpr Row cObjects[] = {
    group("LXC40"),

    group("MACHINE"),
    FIELD(0x1310, UNIT_U8, PDO_SPT.HDR, Control).with(cHostControlBits),
    FIELD(0x1311, UNIT_U8, PDO_SPT.HDR, v_scale),
    FIELD(0x1312, UNIT_U8, PDO_SPT.HDR, a_scale),
    FIELD(0x1313, UNIT_U8, PDO_SPT.HDR, j_scale),
    FIELD(0x1314, UNIT_U32, PDO_SPT.HDR, Outputs),
    FIELD(0x1315, UNIT_U8, PDO_ACT.HDR, state).with(cControllerStateBits),
    FIELD(0x1316, UNIT_U16, PDO_ACT.HDR, error),
    FIELD(0x1317, UNIT_U32, PDO_ACT.HDR, Inputs),
    FIELD(0x1318, UNIT_U32, PDO_ACT.HDR, Outputs),
    end(),

    group("DRIVES"),
    dimension(sizeof(tsLocals), cMailboxDrives),
    FIELD(0x1319, UNIT_U16, LOCALS[0], State).with(cTaskStates),
    FIELD(0x131A, UNIT_U16, LOCALS[0], TaskId),
    FIELD(0x131B, UNIT_U8, LOCALS[0], Gantry),
    FIELD(0x131C, UNIT_U8, LOCALS[0], GantryAxisId),
    FIELD(0x13CA, UNIT_U8, LOCALS[0], FaultReactionCode),
    FIELD(eOBJ_PixelResolution, UNIT_I64, LOCALS[0], PixelResolution),
    end(),
    end(),

    group("PDO_SPT"),
    dimension(sizeof(tsPDO_SPT_DRV), cMailboxDrives),
    FIELD(0x131D, UNIT_U8, PDO_SPT.DRV[0], Command).with(cCommands),
    FIELD(0x131E, UNIT_U16, PDO_SPT.DRV[0], Control).with(cCommandBits),
    FIELD(0x131F, UNIT_U8, PDO_SPT.DRV[0], Parameter_0),
    FIELD(0x1320, UNIT_I32, PDO_SPT.DRV[0], Parameter_1),
    FIELD(0x1321, UNIT_I32, PDO_SPT.DRV[0], Parameter_2),
    FIELD(0x1322, UNIT_I32, PDO_SPT.DRV[0], Parameter_3),
    end(),
    end(),

    group("PDO_ACT"),
    dimension(sizeof(tsPDO_ACT_DRV), cMailboxDrives),
    FIELD(0x1323, UNIT_U16, PDO_ACT.DRV[0], State).with(cDriveStateBits),
    FIELD(0x1324, UNIT_U16, PDO_ACT.DRV[0], Error),
    FIELD(0x1325, UNIT_I32, PDO_ACT.DRV[0], s_actual),
    FIELD(0x1326, UNIT_I32, PDO_ACT.DRV[0], result_1),
    FIELD(0x1327, UNIT_I32, PDO_ACT.DRV[0], result_2),
    NShMem::object<i16>("result_2_low", 0x1328, NUnits::UNIT_I16, cResult2),
    NShMem::object<i16>("result_2_high", 0x1329, NUnits::UNIT_I16, cResult2 + sizeof(i16)),
    end(),
    end(),

    group("FOCUS"),
    OBJECT(eOBJ_FOCUS_DEBUG, UNIT_U16, FOCUS_DEBUG).with(cFocusBits),
    OBJECT(0x132A, UNIT_I32, FOCUS_PH_SCALE),
    OBJECT(0x132B, UNIT_I64, FOCUS_POS_SCALE),
    OBJECT(0x132C, UNIT_I64, FOCUS_CORR_MAX),
    OBJECT(0x132D, UNIT_I64, FOCUS_CORR_MIN),
    OBJECT(0x132E, UNIT_I32, FOCUS_PROFILE_LEVEL),
    OBJECT(0x132F, UNIT_U8, FOCUS_EN_INPUT_NO),
    end(),

    group("LOCALS"),
    OBJECT(eOBJ_Base, UNIT_U32, Version),
    OBJECT(eOBJ_Base + 4, UNIT_U16, ActiveDrives),
    OBJECT(eOBJ_Base + 5, UNIT_U16, ErrorFlags).with(cErrorBits),
    OBJECT(0x13CB, UNIT_U32, StoppingInputs),
    OBJECT(0x13CC, UNIT_U32, StoppingMask),
    OBJECT(0x13CD, UNIT_I32, HeartBeatTime),
    OBJECT(0x13CE, UNIT_U32, HostSilence),
    BYTES("PDO_SPT", eOBJ_PDO_SPT, PDO_SPT),
    BYTES("PDO_ACT", eOBJ_PDO_ACT, PDO_ACT),
    group("PDO_SPT_HDR"),
    BYTES("PDO_SPT_HDR", 0x3807, PDO_SPT.HDR),
    FIELD(0x1330, UNIT_U8, PDO_SPT.HDR, PDO_SPT_DRV_DESEL_SET).with(cDriveBits),
    FIELD(0x1331, UNIT_U8, PDO_SPT.HDR, PDO_SPT_HDR_DESEL_SET).with(cHeaderBits),
    end(),
    dimension(sizeof(tsPDO_SPT_DRV), cMailboxDrives),
    BYTES("PDO_SPT_DRV", 0x3808, PDO_SPT.DRV[0]),
    end(),
    BYTES("PDO_ACT_HDR", 0x3809, PDO_ACT.HDR),
    dimension(sizeof(tsPDO_ACT_DRV), cMailboxDrives),
    BYTES("PDO_ACT_DRV", 0x380A, PDO_ACT.DRV[0]),
    end(),
    BYTES("CompensationTable", eOBJ_CompensationTable, CompensationTable),
    OBJECT(0x380F, UNIT_I32, LXC40_TEST),
    OBJECT(0x1332, UNIT_S_INC_32x32, LXC40_TEST64),
    OBJECT(0x1333, UNIT_S_INC_32x32, LXC40_TESTOUT),
    end(), // LOCALS

    group("ME"),
    dimension(sizeof(tsMeander), 1),
    group("EXP"),
    FIELD(0x1334, UNIT_F64, ME.ME_EX, ME_P0_X),
    FIELD(0x1335, UNIT_F64, ME.ME_EX, ME_P0_Y),
    FIELD(0x1336, UNIT_F64, ME.ME_EX, ME_P1_X),
    FIELD(0x1337, UNIT_F64, ME.ME_EX, ME_P1_Y),
    FIELD(0x1338, UNIT_F64, ME.ME_EX, ME_WIDTH_X1),
    FIELD(0x1339, UNIT_F64, ME.ME_EX, ME_WIDTH_X2),
    FIELD(0x133A, UNIT_U32, ME.ME_EX, ME_NO_TOTAL),
    FIELD(0x133B, UNIT_U32, ME.ME_EX, ME_NO_SEG),
    BYTES("ME_EX", eOBJ_ME_EX, ME.ME_EX),
    end(),
    group("PG"),
    FIELD(0x133C, UNIT_F64, ME.ME_PG, ME_VEL_X),
    FIELD(0x133D, UNIT_F64, ME.ME_PG, ME_VEL_Y),
    FIELD(0x133E, UNIT_F64, ME.ME_PG, ME_ACC_X),
    FIELD(0x133F, UNIT_F64, ME.ME_PG, ME_ACC_Y),
    FIELD(0x1340, UNIT_F64, ME.ME_PG, ME_JERK_X),
    FIELD(0x1341, UNIT_F64, ME.ME_PG, ME_JERK_Y),
    FIELD(0x1342, UNIT_F64, ME.ME_PG, ME_VEL_Y_MIN),
    BYTES("ME_PG", eOBJ_ME_PG, ME.ME_PG),
    end(),
    group("TR"),
    FIELD(0x1343, UNIT_F64, ME.ME_TR, ME_FREQ_MAX),
    FIELD(0x1344, UNIT_F64, ME.ME_TR, ME_PIXEL_SIZE),
    FIELD(0x1345, UNIT_U32, ME.ME_TR, ME_PIXEL_COUNT),
    FIELD(0x1346, UNIT_F64, ME.ME_TR, ME_FREQ_MAX_SCALE),
    FIELD(0x1347, UNIT_F64, ME.ME_TR, ME_PULSE_SHIFT_N),
    FIELD(0x1348, UNIT_F64, ME.ME_TR, ME_PULSE_SHIFT_P),
    FIELD(0x1349, UNIT_F64, ME.ME_TR, ME_PULSE_DELAY_N),
    FIELD(0x134A, UNIT_F64, ME.ME_TR, ME_PULSE_DELAY_P),
    FIELD(0x134B, UNIT_F64, ME.ME_TR, ME_PULSE_OFFSET),
    FIELD(0x134C, UNIT_F64, ME.ME_TR, ME_EXP_ADJUST),
    BYTES("ME_TR", eOBJ_ME_TR, ME.ME_TR),
    end(),
    group("PA"),
    FIELD(0x134D, UNIT_U8, ME.ME_PA, ME_ID_X),
    FIELD(0x134E, UNIT_U8, ME.ME_PA, ME_ID_Y),
    FIELD(0x134F, UNIT_U8, ME.ME_PA, ME_CTRL_FLAGS).with(cMeanderControlBits),
    FIELD(0x1350, UNIT_U8, ME.ME_PA, ME_IO_NO),
    FIELD(0x1351, UNIT_F64, ME.ME_PA, ME_FRAME_WIDTH),
    FIELD(0x1352, UNIT_F64, ME.ME_PA, ME_SURFACE_OFFSET),
    FIELD(0x1353, UNIT_F64, ME.ME_PA, ME_VEL_SCALE),
    FIELD(0x1354, UNIT_F64, ME.ME_PA, ME_FOCUS_TIME),
    FIELD(0x1355, UNIT_F64, ME.ME_PA, ME_S_PARK_Y),
    FIELD(0x1356, UNIT_F64, ME.ME_PA, ME_S_PARK_X),
    FIELD(0x1357, UNIT_F64, ME.ME_PA, ME_S_RAMP_MAX_Y),
    BYTES("ME_PA", eOBJ_ME_PA, ME.ME_PA),
    end(),
    group("ME_RAMP_Y"),
    FIELD(0x1358, UNIT_U8, ME.ME_RAMP_Y, mode),
    FIELD(0x1359, UNIT_F64, ME.ME_RAMP_Y, scale),
    FIELD(0x135A, UNIT_F64, ME.ME_RAMP_Y, t_offset),
    FIELD(0x135B, UNIT_F64, ME.ME_RAMP_Y, t_jerk),
    FIELD(0x135C, UNIT_F64, ME.ME_RAMP_Y, v_jerk),
    FIELD(0x135D, UNIT_F64, ME.ME_RAMP_Y, s_jerk),
    FIELD(0x135E, UNIT_F64, ME.ME_RAMP_Y, t_acc),
    FIELD(0x135F, UNIT_F64, ME.ME_RAMP_Y, v_acc),
    FIELD(0x1360, UNIT_F64, ME.ME_RAMP_Y, s_acc),
    FIELD(0x1361, UNIT_F64, ME.ME_RAMP_Y, t_ramp),
    FIELD(0x1362, UNIT_F64, ME.ME_RAMP_Y, v_ramp),
    FIELD(0x1363, UNIT_F64, ME.ME_RAMP_Y, s_ramp),
    FIELD(0x1364, UNIT_F64, ME.ME_RAMP_Y, t_roof),
    FIELD(0x1365, UNIT_F64, ME.ME_RAMP_Y, v_roof),
    FIELD(0x1366, UNIT_F64, ME.ME_RAMP_Y, s_roof),
    FIELD(0x1367, UNIT_F64, ME.ME_RAMP_Y, t_all),
    FIELD(0x1368, UNIT_F64, ME.ME_RAMP_Y, v_all),
    FIELD(0x1369, UNIT_F64, ME.ME_RAMP_Y, s_all),
    BYTES("ME_RAMP_Y", 0x136A, ME.ME_RAMP_Y),
    end(),
    group("ME_STEP_Y"),
    BYTES("ME_STEP_Y", 0x136B, ME.ME_STEP_Y),
    end(),
    group("ME_MOVE_Y"),
    BYTES("ME_MOVE_Y", 0x136C, ME.ME_MOVE_Y),
    end(),
    group("ME_STEP_X0"),
    BYTES("ME_STEP_X0", 0x136D, ME.ME_STEP_X0),
    end(),
    group("ME_STEP_X1"),
    BYTES("ME_STEP_X1", 0x136E, ME.ME_STEP_X1),
    end(),
    group("ME_TRANS"),
    FIELD(0x136F, UNIT_U8, ME.ME_TRANS, ME_MODE),
    FIELD(0x1370, UNIT_F64, ME.ME_TRANS, ME_ScaleX),
    FIELD(0x1371, UNIT_F64, ME.ME_TRANS, ME_ScaleY),
    FIELD(0x1372, UNIT_F64, ME.ME_TRANS, ME_OffsetX),
    FIELD(0x1373, UNIT_F64, ME.ME_TRANS, ME_OffsetY),
    FIELD(0x1374, UNIT_F64, ME.ME_TRANS, ME_SIN),
    FIELD(0x1375, UNIT_F64, ME.ME_TRANS, ME_COS),
    BYTES("ME_TRANS", 0x1376, ME.ME_TRANS),
    end(),
    group("ME_ACT"),
    FIELD(0x1377, UNIT_U8, ME.ME_ACT, ME_MODE0),
    FIELD(0x1378, UNIT_U8, ME.ME_ACT, ME_MODE1),
    FIELD(0x1379, UNIT_U32, ME.ME_ACT, ME_N_PIXEL_RAMP),
    FIELD(0x137A, UNIT_U32, ME.ME_ACT, ME_N_PIXEL_EXPOSURE),
    FIELD(0x137B, UNIT_F64, ME.ME_ACT, ME_DS),
    FIELD(0x137C, UNIT_F64, ME.ME_ACT, ME_DX),
    FIELD(0x137D, UNIT_F64, ME.ME_ACT, ME_DY),
    FIELD(0x137E, UNIT_F64, ME.ME_ACT, ME_DS_ROOF),
    FIELD(0x137F, UNIT_F64, ME.ME_ACT, ME_PS_X),
    FIELD(0x1380, UNIT_F64, ME.ME_ACT, ME_PS_Y),
    FIELD(0x1381, UNIT_F64, ME.ME_ACT, ME_PAS_X),
    FIELD(0x1382, UNIT_F64, ME.ME_ACT, ME_PAS_Y),
    FIELD(0x1383, UNIT_F64, ME.ME_ACT, ME_ME_DIR_X),
    FIELD(0x1384, UNIT_F64, ME.ME_ACT, ME_ME_DIR_Y),
    FIELD(0x1385, UNIT_F64, ME.ME_ACT, ME_FRAME_LOW),
    FIELD(0x1386, UNIT_F64, ME.ME_ACT, ME_FRAME_HIGH),
    FIELD(0x1387, UNIT_F64, ME.ME_ACT, ME_MIN),
    FIELD(0x1388, UNIT_F64, ME.ME_ACT, ME_MAX),
    FIELD(0x1389, UNIT_F64, ME.ME_ACT, ME_WIDTH_X),
    FIELD(0x138A, UNIT_F64, ME.ME_ACT, ME_WIDTH_Y),
    FIELD(0x138B, UNIT_F64, ME.ME_ACT, ME_T_EX_START_OFFSET),
    FIELD(0x138C, UNIT_F64, ME.ME_ACT, ME_S_EX_START_OFFSET),
    FIELD(0x138D, UNIT_F64, ME.ME_ACT, ME_T_RAMP_START_OFFSET),
    FIELD(0x138E, UNIT_F64, ME.ME_ACT, ME_S_RAMP_START_OFFSET),
    FIELD(0x138F, UNIT_F64, ME.ME_ACT, ME_S_SCALE_X),
    FIELD(0x1390, UNIT_F64, ME.ME_ACT, ME_S_SCALE_Y),
    FIELD(0x1391, UNIT_F64, ME.ME_ACT, ME_V_SCALE_X),
    FIELD(0x1392, UNIT_F64, ME.ME_ACT, ME_V_SCALE_Y),
    FIELD(0x1393, UNIT_F64, ME.ME_ACT, ME_A_SCALE_X),
    FIELD(0x1394, UNIT_F64, ME.ME_ACT, ME_A_SCALE_Y),
    FIELD(0x1395, UNIT_F64, ME.ME_ACT, ME_J_SCALE_X),
    FIELD(0x1396, UNIT_F64, ME.ME_ACT, ME_J_SCALE_Y),
    FIELD(0x1397, UNIT_U32, ME.ME_ACT, ME_RESULT2_PTR),
    BYTES("ME_ACT", 0x1398, ME.ME_ACT),
    end(),
    group("ME_OUT"),
    FIELD(0x1399, UNIT_U8, ME.ME_OUT, ME_ID_X),
    FIELD(0x139A, UNIT_U8, ME.ME_OUT, ME_ID_Y),
    FIELD(0x139B, UNIT_I32, ME.ME_OUT, ME_InCounter),
    FIELD(0x139C, UNIT_I32, ME.ME_OUT, ME_OutCounterX),
    FIELD(0x139D, UNIT_I32, ME.ME_OUT, ME_OutCounterY),
    FIELD(0x139E, UNIT_I32, ME.ME_OUT, ME_EXP_NO),
    FIELD(0x139F, UNIT_F64, ME.ME_OUT, ME_DIR_X),
    FIELD(0x13A0, UNIT_F64, ME.ME_OUT, ME_DIR_Y),
    FIELD(0x13A1, UNIT_F64, ME.ME_OUT, ME_P_X),
    FIELD(0x13A2, UNIT_F64, ME.ME_OUT, ME_P_Y),
    FIELD(0x13A3, UNIT_U8, ME.ME_OUT, ME_EV).with(cMeanderEventBits),
    FIELD(0x13A4, UNIT_F64, ME.ME_OUT, ME_T),
    FIELD(0x13A5, UNIT_F64, ME.ME_OUT, ME_V),
    FIELD(0x13A6, UNIT_F64, ME.ME_OUT, ME_S),
    FIELD(0x13A7, UNIT_F64, ME.ME_OUT, ME_DT),
    FIELD(0x13A8, UNIT_F64, ME.ME_OUT, ME_mm_to_sg_X),
    FIELD(0x13A9, UNIT_F64, ME.ME_OUT, ME_mm_to_sg_Y),
    FIELD(0x13AA, UNIT_F64, ME.ME_OUT, ME_mm_s_to_sg_X),
    FIELD(0x13AB, UNIT_F64, ME.ME_OUT, ME_mm_s_to_sg_Y),
    BYTES("ME_OUT", 0x13AC, ME.ME_OUT),
    end(),
    group("ME_BUFFER"),
    FIELD(0x13AD, UNIT_F64, ME.ME_OUT.ME_BUFFER, ME_POINTS),
    FIELD(0x13AE, UNIT_F64, ME.ME_OUT.ME_BUFFER, ME_V),
    FIELD(0x13AF, UNIT_U8, ME.ME_OUT.ME_BUFFER, ME_EVENTS),
    end(),
    end(),
    end(), // ME

    group("JC"),
    dimension(sizeof(tsJumpCut), 1),
    group("PAR"),
    FIELD(0x13B0, UNIT_U16, JC.JC_PAR, JC_Ctrl).with(cJumpCutControlBits),
    FIELD(0x13B1, UNIT_U8, JC.JC_PAR, JC_ID_Y),
    FIELD(0x13B2, UNIT_U8, JC.JC_PAR, JC_ID_X),
    FIELD(0x13B3, UNIT_U8, JC.JC_PAR, JC_ID_Z),
    FIELD(0x13B4, UNIT_U8, JC.JC_PAR, JC_ID_A),
    FIELD(0x13B5, UNIT_I16, JC.JC_PAR, JC_NO_CUTS),
    FIELD(0x13B6, UNIT_I16, JC.JC_PAR, JC_NO_STEPS),
    FIELD(0x13B7, UNIT_I32, JC.JC_PAR, JC_S_UP_Z0),
    FIELD(0x13B8, UNIT_I32, JC.JC_PAR, JC_S_CUT_Z0),
    FIELD(0x13B9, UNIT_I32, JC.JC_PAR, JC_S_BRIDGE_Z0),
    FIELD(0x13BA, UNIT_I32, JC.JC_PAR, JC_S_UP_Z1),
    FIELD(0x13BB, UNIT_I32, JC.JC_PAR, JC_S_CUT_Z1),
    FIELD(0x13BC, UNIT_I32, JC.JC_PAR, JC_S_BRIDGE_Z1),
    FIELD(0x13BD, UNIT_I32, JC.JC_PAR, JC_S_START_Y),
    FIELD(0x13BE, UNIT_I32, JC.JC_PAR, JC_S_START_X),
    FIELD(0x13BF, UNIT_I32, JC.JC_PAR, JC_S_END_Y),
    FIELD(0x13C0, UNIT_I32, JC.JC_PAR, JC_S_DX),
    BYTES("JC_PAR", eOBJ_JC_PAR, JC.JC_PAR),
    end(),
    group("PG"),
    FIELD(0x13C1, UNIT_F64, JC.JC_PG, JC_VEL_Y),
    FIELD(0x13C2, UNIT_F64, JC.JC_PG, JC_VEL_X),
    FIELD(0x13C3, UNIT_F64, JC.JC_PG, JC_VEL_Z0),
    FIELD(0x13C4, UNIT_F64, JC.JC_PG, JC_VEL_Z1),
    BYTES("JC_PG", eOBJ_JC_PG, JC.JC_PG),
    end(),
    group("TBL"),
    FIELD(eOBJ_JC_BUFFER, UNIT_I32, JC, JC_BUFFER),
    end(),
    group("ACT"),
    FIELD(0x13C5, UNIT_U16, JC.JC_ACT, JC_CUT_NO),
    FIELD(0x13C6, UNIT_U8, JC.JC_ACT, JC_DIR).with(cDirectionBits),
    FIELD(0x13C7, UNIT_U16, JC.JC_ACT, JC_XY_SET).with(cDriveSetBits),
    FIELD(0x13C8, UNIT_U16, JC.JC_ACT, JC_ZA_SET).with(cDriveSetBits),
    BYTES("JC_ACT", 0x13C9, JC.JC_ACT),
    end(),
    end(),
    end(), // JC

    end(),
};
static_assert(NShMem::isSound(cObjects, sizeof(tsLxc40)));

} // namespace

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    Log::trace(cDebugAcknowledge, "\n0: LXC40. writing object dictionary");
    std::vector<Row> rows(std::begin(cObjects), std::end(cObjects));
    for (Row& row : rows)
        if (row.index >= eOBJ_Base && row.index <= cLastRelativeIndex)
            row.index += base - eOBJ_Base;
    NShMem::writeBlock(NShMem::eBlock_LXC40, rows.data(), rows.data() + rows.size());
    return 0;
}

} // namespace NLxc40
