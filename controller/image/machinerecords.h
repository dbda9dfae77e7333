// The machine: blocks 3 "MACHINE_CONFIG", 7 "MACHINE_INIT" and 11 "MACHINE_ACTUAL" of area "GLOBAL". Other processes
// read them; a field that moves breaks them.
#pragma once

#include "objecttable.h"
#include "shmem.h"

namespace TG {

constexpr u16 cMaxDrives = 8;

struct tsMachineConfig {
    u32 Version;
    u16 Name[32];   // of the controller
    u16 VX2_Drives; // of the older family
    u16 VX3_Drives;
    u16 VX3_Power;
    u16 TotalDrives;
    u32 DriveSet;
    u8 ZF4_DriveList[8];
    u8 reserved[4];
};
static_assert(sizeof(tsMachineConfig) == NShMem::blockSize(NShMem::eBlock_MachineConfig));
static_assert(offsetof(tsMachineConfig, VX2_Drives) == 68 && offsetof(tsMachineConfig, TotalDrives) == 74);
static_assert(offsetof(tsMachineConfig, DriveSet) == 76 && offsetof(tsMachineConfig, ZF4_DriveList) == 80);

struct tsMachineInitData {
    u32 Version;
    u32 reserved;
};
static_assert(sizeof(tsMachineInitData) == NShMem::blockSize(NShMem::eBlock_MachineInit));

// Drive counts (written at start) and statistics (written by the tasks that they are about).
struct tsMachineData {
    u32 reserved0;
    u16 ActiveDrives;
    u16 VX2_Drives; // drives 0 to VX2_Drives - 1 are of the older family
    u16 VX3_Drives;
    u16 VX3_Power;
    u32 MachineState; // 0 until all modules have started: the tasks run no function of a module
    u32 Paramized;
    u32 ErrorNo;
    i32 ISR_RunTime;           // ns
    i32 CyclicTask_RunTime;    // µs
    i32 NonCyclicTask_RunTime; // ns
    i32 runtime_application;
    i32 ISR_CycleTime_Deviation_Max; // µs
    i32 CyclicTask_RunTime_Max;      // µs
    i32 NonCyclicTask_RunTime_Max;   // ns
    i32 max_runtime_application;
    i32 ISR_CycleTime_Deviation; // µs
    i32 ZeroDataTelegramCounter;
    i32 test0;
    i32 test1;
    i32 test2;
    i32 ISR_StartTime; // low 32 bits of the clock, µs
    i32 FPGA_ReadStartTime;
    i32 FPGA_WriteEndTime;
    i32 FPGA_ReadToWriteTime;
    i32 FPGA_ReadToWriteTimeMax;
    i32 ISR_to_FPGA_WriteTime;
    i32 ISR_to_FPGA_WriteTimeMax;
    i32 ISR_to_CyclicStartTime;    // µs
    i32 ISR_to_CyclicStartTimeMax; // µs
    i32 TimingState;               // bit 0: an interrupt found the cyclic task still working, bit 1: a cycle was lost
    i32 TimingCount;
    i32 ISR_CycleTime_Deviation_Min;
    u32 CRC_ErrorSum;
    u32 CRC_SamplData;
    u8 CRC_ErrorDrives[24]; // interrupts that reported a fault of this link
    u8 reserved156[44];
};
static_assert(sizeof(tsMachineData) == NShMem::blockSize(NShMem::eBlock_MachineActual));
static_assert(offsetof(tsMachineData, MachineState) == 12 && offsetof(tsMachineData, ISR_RunTime) == 24);
static_assert(offsetof(tsMachineData, ISR_StartTime) == 76 && offsetof(tsMachineData, TimingState) == 112);
static_assert(offsetof(tsMachineData, CRC_ErrorSum) == 124 && offsetof(tsMachineData, CRC_ErrorDrives) == 132);

inline constexpr NShMem::Row cMachineConfigObjects[] = {
    NShMem::group("MACHINE"),
    Z7_OBJECT(0x300, UNIT_STRING32, tsMachineConfig, Name),
    Z7_OBJECT(0x301, UNIT_U32, tsMachineConfig, DriveSet),
    Z7_OBJECT(0x302, UNIT_U8, tsMachineConfig, ZF4_DriveList),
    NShMem::end(),
};
static_assert(NShMem::isSound(cMachineConfigObjects, sizeof(tsMachineConfig)));

inline constexpr NShMem::Row cMachineInitObjects[] = {
    NShMem::group("MACHINE"),
    Z7_OBJECT(0x700, UNIT_U32, tsMachineInitData, Version),
    NShMem::end(),
};
static_assert(NShMem::isSound(cMachineInitObjects, sizeof(tsMachineInitData)));

inline constexpr NShMem::Row cMachineDataObjects[] = {
    NShMem::group("MACHINE"),
    Z7_OBJECT(0xB00, UNIT_U16, tsMachineData, ActiveDrives),
    Z7_OBJECT(0xB01, UNIT_U16, tsMachineData, VX2_Drives),
    Z7_OBJECT(0xB02, UNIT_U16, tsMachineData, VX3_Drives),
    Z7_OBJECT(0xB03, UNIT_U16, tsMachineData, VX3_Power),
    Z7_OBJECT(0xB04, UNIT_U32, tsMachineData, MachineState),
    Z7_OBJECT(0xB05, UNIT_U32, tsMachineData, Paramized),
    Z7_OBJECT(0xB06, UNIT_U32, tsMachineData, ErrorNo),
    NShMem::group("TIMING"),
    Z7_OBJECT(0xB07, UNIT_I32, tsMachineData, ISR_CycleTime_Deviation),
    Z7_OBJECT(0xB08, UNIT_I32, tsMachineData, ISR_CycleTime_Deviation_Max),
    Z7_OBJECT(0xB28, UNIT_I32, tsMachineData, ISR_CycleTime_Deviation_Min),
    Z7_OBJECT(0xB09, UNIT_I32, tsMachineData, ISR_RunTime),
    Z7_OBJECT(0xB0A, UNIT_I32, tsMachineData, CyclicTask_RunTime),
    Z7_OBJECT(0xB0B, UNIT_I32, tsMachineData, CyclicTask_RunTime_Max),
    Z7_OBJECT(0xB0C, UNIT_I32, tsMachineData, NonCyclicTask_RunTime),
    Z7_OBJECT(0xB0D, UNIT_I32, tsMachineData, NonCyclicTask_RunTime_Max),
    Z7_OBJECT(0xB0E, UNIT_I32, tsMachineData, runtime_application),
    Z7_OBJECT(0xB0F, UNIT_I32, tsMachineData, max_runtime_application),
    Z7_OBJECT(0xB10, UNIT_I32, tsMachineData, ISR_StartTime),
    Z7_OBJECT(0xB11, UNIT_I32, tsMachineData, FPGA_ReadStartTime),
    Z7_OBJECT(0xB12, UNIT_I32, tsMachineData, FPGA_WriteEndTime),
    Z7_OBJECT(0xB13, UNIT_I32, tsMachineData, FPGA_ReadToWriteTime),
    Z7_OBJECT(0xB14, UNIT_I32, tsMachineData, FPGA_ReadToWriteTimeMax),
    Z7_OBJECT(0xB15, UNIT_I32, tsMachineData, ISR_to_FPGA_WriteTime),
    Z7_OBJECT(0xB16, UNIT_I32, tsMachineData, ISR_to_FPGA_WriteTimeMax),
    Z7_OBJECT(0xB17, UNIT_I32, tsMachineData, ISR_to_CyclicStartTime),
    Z7_OBJECT(0xB18, UNIT_I32, tsMachineData, ISR_to_CyclicStartTimeMax),
    Z7_OBJECT(0xB19, UNIT_I32, tsMachineData, TimingState),
    Z7_OBJECT(0xB1A, UNIT_I32, tsMachineData, TimingCount),
    Z7_OBJECT(0xB1B, UNIT_U32, tsMachineData, CRC_ErrorSum),
    Z7_OBJECT(0xB1C, UNIT_U8, tsMachineData, CRC_ErrorDrives),
    Z7_OBJECT(0xB1D, UNIT_U32, tsMachineData, CRC_SamplData),
    NShMem::end(), // TIMING
    NShMem::group("COMMUNICATION"),
    Z7_OBJECT(0xB1E, UNIT_I32, tsMachineData, ZeroDataTelegramCounter),
    NShMem::end(),
    Z7_OBJECT(0xB1F, UNIT_I32, tsMachineData, test0),
    Z7_OBJECT(0xB20, UNIT_I32, tsMachineData, test1),
    Z7_OBJECT(0xB21, UNIT_I32, tsMachineData, test2),
    NShMem::end(), // MACHINE
};
static_assert(NShMem::isSound(cMachineDataObjects, sizeof(tsMachineData)));

} // namespace TG
