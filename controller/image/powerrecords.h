// The power supply of the drives (DC link, pre-charge, brake chopper): blocks 14 "POWER_CONFIG", 15 "POWER_INIT" and
// 16 "POWER_ACTUAL" of area "GLOBAL". Other processes read them; a field that moves breaks them.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace TG {

enum EPowerState : u32 { e_idle, e_wait_input_voltage, e_preload, e_running, e_running_timed, e_fault };

// Masks of PowerFlagRegister.
enum EPowerFlag : u32 {
    cPFR_NoSupply = 1U << 0,
    cPFR_Overload = 1U << 1,
    cPFR_OverVoltage = 1U << 2,
    cPFR_UnderVoltage = 1U << 3,
    cPFR_Safty = 1U << 4,
    cPFR_ChopperOverload = 1U << 5,
    cPFR_ChopperEnabled = 1U << 6,
    cPFR_res7 = 1U << 7,
    cPFR_DC0_VoltageFault = 1U << 8,
    cPFR_DC1_VoltageFault = 1U << 9,
    cPFR_DC2_VoltageFault = 1U << 10,
    cPFR_DCDC_ConverterFault = 1U << 11,
    cPFR_DCDC_Overload = 1U << 12,
    cPFR_PFC_Fault = 1U << 13,
    cPFR_res14 = 1U << 14,
    cPFR_res15 = 1U << 15,
    cPFR_ChopperIIt = 1U << 16,
    cPFR_Preload = 1U << 17,
    cPFR_PowerIIt = 1U << 18,
    cPFR_InputPhasesLost = 1U << 19,
    cPFR_PowerOff = 1U << 20,
};

// Masks of PowerCtrlRegister.
enum EPowerCtrl : u32 {
    cCtrl_PowerWD = 1U << 0,
    cCtrl_PowerOn = 1U << 1,
    cCtrl_PreloadOn = 1U << 2,
    cCtrl_CopperEnable = 1U << 3,
    cCtrl_PowerOK = 1U << 4,
    cCtrl_PFC_Enable = 1U << 5,
    cCtrl_DCDC_Enable = 1U << 6,
};

#pragma pack(push, 1)
// The ratings in physical units.
struct tsPowerConfig {
    u32 Version;
    double MaxPreloadTime;
    double ShutOffTime;
    double SupplyDCVoltage;
    double Chopper_KI; // this and the next are derived from the brake resistor
    double Chopper_ScaleFaktor;
    double MinimalDCVoltage;
    double MinPreloadVoltage;
    double ShutOffDCVoltage;
    double ChopperDCVoltage;
    double MaxSupplyLostTime;
    double NoOfPhases;
    double N_Frequence;
    double Chopper_R_Ppeak; // the brake resistor: its powers, how long it bears the peak, its resistance
    double Chopper_R_Pcont;
    double Chopper_R_Tmax;
    double Chopper_R_R;
    double Preload_Cext;
};

// The same in the controller's units: samples, 0.1 V, mW, mOhm, µF.
struct tsPowerInitData {
    u32 Version;
    i32 MaxPreloadTime;
    i32 ShutOffTime;
    i32 SupplyDCVoltage;
    i32 Chopper_KI;
    i32 Chopper_ScaleFaktor;
    i32 MinimalDCVoltage;
    i32 MinPreloadVoltage;
    i32 ShutOffDCVoltage;
    i32 ChopperDCVoltage;
    i32 MaxSupplyLostTime;
    i32 NoOfPhases;
    i32 N_Frequence;
    i32 Chopper_R_Ppeak;
    i32 Chopper_R_Pcont;
    i32 Chopper_R_Tmax;
    i32 Chopper_R_R;
    i32 Preload_Cext;
    i32 P_ScaleFactor; // this and the next are derived
    i32 ChopperSampleMask;
};

// Written by the power module alone.
struct tsPowerData {
    u32 reserved0;
    u32 state; // EPowerState
    u32 error;
    u32 PowerFlagRegister;
    u32 PowerCtrlRegister;
    u8 reserved20[2];
    u16 pwr_chopper_counter;
    i16 pwr_u_act_0;
    i16 pwr_u_act_1;
    i16 pwr_u_act_2;
    i16 pwr_i_act_0;
    u8 reserved32[12];
    u16 pwr_setpoint;
    u8 reserved46[6];
    u16 iit_act; // from here on: the load of the chopper
    u16 ChopperOnTime;
    i32 r_iit_act;
    i64 Chopper_IItSum;
    i32 p_act;
};
#pragma pack(pop)

static_assert(sizeof(tsPowerConfig) == NShMem::blockSize(NShMem::eBlock_PowerConfig));
static_assert(offsetof(tsPowerConfig, MaxPreloadTime) == 4 && offsetof(tsPowerConfig, ChopperDCVoltage) == 68);
static_assert(sizeof(tsPowerInitData) == NShMem::blockSize(NShMem::eBlock_PowerInit));
static_assert(offsetof(tsPowerInitData, ChopperDCVoltage) == 36 && offsetof(tsPowerInitData, P_ScaleFactor) == 72);
static_assert(sizeof(tsPowerData) == NShMem::blockSize(NShMem::eBlock_PowerActual));
static_assert(offsetof(tsPowerData, PowerFlagRegister) == 12 && offsetof(tsPowerData, pwr_u_act_0) == 24);
static_assert(offsetof(tsPowerData, pwr_setpoint) == 44 && offsetof(tsPowerData, iit_act) == 52);

inline constexpr NShMem::ValueName cPowerStates[] = {
    Z7_VALUE(e_idle),    Z7_VALUE(e_wait_input_voltage), Z7_VALUE(e_preload),
    Z7_VALUE(e_running), Z7_VALUE(e_running_timed),      Z7_VALUE(e_fault),
};

inline constexpr NShMem::BitName cPowerFlagBits[] = {
    Z7_BIT(cPFR_NoSupply),
    Z7_BIT(cPFR_Overload),
    Z7_BIT(cPFR_OverVoltage),
    Z7_BIT(cPFR_UnderVoltage),
    Z7_BIT(cPFR_Safty),
    Z7_BIT(cPFR_ChopperOverload),
    Z7_BIT(cPFR_ChopperEnabled),
    Z7_BIT(cPFR_res7),
    Z7_BIT(cPFR_DC0_VoltageFault),
    Z7_BIT(cPFR_DC1_VoltageFault),
    Z7_BIT(cPFR_DC2_VoltageFault),
    Z7_BIT(cPFR_DCDC_ConverterFault),
    Z7_BIT(cPFR_DCDC_Overload),
    Z7_BIT(cPFR_PFC_Fault),
    Z7_BIT(cPFR_res14),
    Z7_BIT(cPFR_res15),
    Z7_BIT(cPFR_ChopperIIt),
    Z7_BIT(cPFR_Preload),
    Z7_BIT(cPFR_PowerIIt),
    Z7_BIT(cPFR_InputPhasesLost),
    Z7_BIT(cPFR_PowerOff),
};

inline constexpr NShMem::BitName cPowerCtrlBits[] = {
    Z7_BIT(cCtrl_PowerWD), Z7_BIT(cCtrl_PowerOn),    Z7_BIT(cCtrl_PreloadOn),   Z7_BIT(cCtrl_CopperEnable),
    Z7_BIT(cCtrl_PowerOK), Z7_BIT(cCtrl_PFC_Enable), Z7_BIT(cCtrl_DCDC_Enable),
};

inline constexpr NShMem::Row cPowerConfigObjects[] = {
    NShMem::group("POWER"),
    Z7_OBJECT(0xE00, UNIT_F64, tsPowerConfig, MaxPreloadTime),
    Z7_OBJECT(0xE01, UNIT_F64, tsPowerConfig, ShutOffTime),
    Z7_OBJECT(0xE02, UNIT_F64, tsPowerConfig, SupplyDCVoltage),
    Z7_OBJECT(0xE03, UNIT_F64, tsPowerConfig, Chopper_KI),
    Z7_OBJECT(0xE04, UNIT_F64, tsPowerConfig, Chopper_ScaleFaktor),
    Z7_OBJECT(0xE05, UNIT_F64, tsPowerConfig, MinimalDCVoltage),
    Z7_OBJECT(0xE06, UNIT_F64, tsPowerConfig, MinPreloadVoltage),
    Z7_OBJECT(0xE07, UNIT_F64, tsPowerConfig, ShutOffDCVoltage),
    Z7_OBJECT(0xE08, UNIT_F64, tsPowerConfig, ChopperDCVoltage),
    Z7_OBJECT(0xE09, UNIT_F64, tsPowerConfig, MaxSupplyLostTime),
    Z7_OBJECT(0xE0A, UNIT_F64, tsPowerConfig, NoOfPhases),
    Z7_OBJECT(0xE0B, UNIT_F64, tsPowerConfig, N_Frequence),
    Z7_OBJECT(0xE0C, UNIT_F64, tsPowerConfig, Chopper_R_Ppeak),
    Z7_OBJECT(0xE0D, UNIT_F64, tsPowerConfig, Chopper_R_Pcont),
    Z7_OBJECT(0xE0E, UNIT_F64, tsPowerConfig, Chopper_R_Tmax),
    Z7_OBJECT(0xE0F, UNIT_F64, tsPowerConfig, Chopper_R_R),
    Z7_OBJECT(0xE10, UNIT_F64, tsPowerConfig, Preload_Cext),
    NShMem::end(),
};
static_assert(NShMem::isSound(cPowerConfigObjects, sizeof(tsPowerConfig)));

inline constexpr NShMem::Row cPowerInitObjects[] = {
    NShMem::group("POWER"),
    Z7_OBJECT(0xF00, UNIT_I32, tsPowerInitData, MaxPreloadTime),
    Z7_OBJECT(0xF01, UNIT_I32, tsPowerInitData, ShutOffTime),
    Z7_OBJECT(0xF02, UNIT_I32, tsPowerInitData, SupplyDCVoltage),
    Z7_OBJECT(0xF03, UNIT_I32, tsPowerInitData, Chopper_KI),
    Z7_OBJECT(0xF04, UNIT_I32, tsPowerInitData, Chopper_ScaleFaktor),
    Z7_OBJECT(0xF05, UNIT_I32, tsPowerInitData, MinimalDCVoltage),
    Z7_OBJECT(0xF06, UNIT_I32, tsPowerInitData, MinPreloadVoltage),
    Z7_OBJECT(0xF07, UNIT_I32, tsPowerInitData, ShutOffDCVoltage),
    Z7_OBJECT(0xF08, UNIT_I32, tsPowerInitData, ChopperDCVoltage),
    Z7_OBJECT(0xF09, UNIT_I32, tsPowerInitData, MaxSupplyLostTime),
    Z7_OBJECT(0xF0A, UNIT_I32, tsPowerInitData, NoOfPhases),
    Z7_OBJECT(0xF0B, UNIT_I32, tsPowerInitData, N_Frequence),
    Z7_OBJECT(0xF0C, UNIT_I32, tsPowerInitData, Chopper_R_Ppeak),
    Z7_OBJECT(0xF0D, UNIT_I32, tsPowerInitData, Chopper_R_Pcont),
    Z7_OBJECT(0xF0E, UNIT_I32, tsPowerInitData, Chopper_R_Tmax),
    Z7_OBJECT(0xF0F, UNIT_I32, tsPowerInitData, Chopper_R_R),
    Z7_OBJECT(0xF10, UNIT_I32, tsPowerInitData, Preload_Cext),
    Z7_OBJECT(0xF11, UNIT_I32, tsPowerInitData, P_ScaleFactor),
    Z7_OBJECT(0xF12, UNIT_I32, tsPowerInitData, ChopperSampleMask),
    NShMem::end(),
};
static_assert(NShMem::isSound(cPowerInitObjects, sizeof(tsPowerInitData)));

inline constexpr NShMem::Row cPowerDataObjects[] = {
    NShMem::group("POWER"),
    Z7_OBJECT(0x1000, UNIT_U32, tsPowerData, state).with(cPowerStates),
    Z7_OBJECT_NAMED("state_2", 0x1001, UNIT_U32, tsPowerData, state),
    Z7_OBJECT(0x1002, UNIT_U32, tsPowerData, error),
    Z7_OBJECT(0x1003, UNIT_U32, tsPowerData, PowerFlagRegister).with(cPowerFlagBits),
    Z7_OBJECT(0x1004, UNIT_I16, tsPowerData, pwr_u_act_0),
    Z7_OBJECT(0x1005, UNIT_I16, tsPowerData, pwr_i_act_0),
    Z7_OBJECT(0x1006, UNIT_I16, tsPowerData, pwr_u_act_1),
    Z7_OBJECT(0x1007, UNIT_I16, tsPowerData, pwr_u_act_2),
    Z7_OBJECT(0x1008, UNIT_U16, tsPowerData, iit_act),
    Z7_OBJECT(0x1009, UNIT_U16, tsPowerData, ChopperOnTime),
    Z7_OBJECT(0x100A, UNIT_I32, tsPowerData, r_iit_act),
    Z7_OBJECT(0x100B, UNIT_I64, tsPowerData, Chopper_IItSum),
    Z7_OBJECT(0x100C, UNIT_I32, tsPowerData, p_act),
    Z7_OBJECT(0x100D, UNIT_U32, tsPowerData, PowerCtrlRegister).with(cPowerCtrlBits),
    NShMem::end(),
};
static_assert(NShMem::isSound(cPowerDataObjects, sizeof(tsPowerData)));

} // namespace TG
