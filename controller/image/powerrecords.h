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

} // namespace TG
