// The controller's shared memory: its areas, and the blocks of the process image.
#pragma once

#include "NTypes.h"

#include <cstring>
#include <iterator>

namespace NShMem {

// Areas. The program never creates them: the set-up program does, from the layout files.
inline constexpr char cSHM_GlobalMemoryName[] = "GLOBAL"; // the process image, with the blocks below
inline constexpr char cSHM_ZF4MemoryName[] = "ZFBUS4";    // the images of the drive bus
inline constexpr char cECatSharedMemoryName[] = "ETHCAT"; // the process image of EtherCAT

enum EBlock : u32 {
    eBlock_Dictionary = 0,
    eBlock_TypePlate = 1,
    eBlock_ProgramConfig = 2,
    eBlock_MachineConfig = 3,
    eBlock_UnitConfig = 4,
    eBlock_DrivesConfig = 5,
    eBlock_ProgramInit = 6,
    eBlock_MachineInit = 7,
    eBlock_UnitInit = 8,
    eBlock_DrivesInit = 9,
    eBlock_ProgramActual = 10,
    eBlock_MachineActual = 11,
    eBlock_UnitActual = 12,
    eBlock_DrivesActual = 13,
    eBlock_PowerConfig = 14,
    eBlock_PowerInit = 15,
    eBlock_PowerActual = 16,
    eBlock_Factors = 17,
    eBlock_ErrorText = 18,
    eBlock_FPGA = 32,
    eBlock_Scope = 33,
    eBlock_DriveFPGA = 34,
    eBlock_Nutrunner = 35,
    eBlock_Fieldbus = 36,
    eBlock_Application = 37,
    eBlock_KRT88 = 52,
    eBlock_VX2 = 53,
    eBlock_Profibus = 54,
    eBlock_Score = 55,
    eBlock_LXC40 = 56,
    eBlock_CAN = 57,
    eBlock_OEM = 58,
    eBlock_ECat = 59,
    eBlock_DS402 = 256,
};

struct tsShMemBlock {
    u32 id;
    u32 size;
    char name[20];
};
static_assert(sizeof(tsShMemBlock) == 28);

// The blocks of "GLOBAL", in the order of the layout file.
inline constexpr tsShMemBlock ShMemBlocks[] = {
    { eBlock_Dictionary, 256, "DICTIONARY" },
    { eBlock_TypePlate, 512, "TYPEPLATE" },
    { eBlock_ProgramConfig, 2688, "PROGRAM_CONFIG" },
    { eBlock_MachineConfig, 92, "MACHINE_CONFIG" },
    { eBlock_UnitConfig, 104, "UNIT_CONFIG" },
    { eBlock_DrivesConfig, 9216, "DRIVES_CONFIG" },
    { eBlock_ProgramInit, 8, "PROGRAM_INIT" },
    { eBlock_MachineInit, 8, "MACHINE_INIT" },
    { eBlock_UnitInit, 8, "UNIT_INIT" },
    { eBlock_DrivesInit, 4272, "DRIVES_INIT" },
    { eBlock_ProgramActual, 32, "PROGRAM_ACTUAL" },
    { eBlock_MachineActual, 200, "MACHINE_ACTUAL" },
    { eBlock_UnitActual, 8, "UNIT_ACTUAL" },
    { eBlock_DrivesActual, 222488, "DRIVES_ACTUAL" },
    { eBlock_PowerConfig, 140, "POWER_CONFIG" },
    { eBlock_PowerInit, 80, "POWER_INIT" },
    { eBlock_PowerActual, 72, "POWER_ACTUAL" },
    { eBlock_Factors, 32768, "FACTORS" },
    { eBlock_FPGA, 120, "FPGA" },
    { eBlock_Scope, 65946, "SCOPE" },
    { eBlock_DriveFPGA, 4896, "DRIVE_FPGA" },
    { eBlock_Nutrunner, 33036, "NUTRUNNER" },
    { eBlock_Fieldbus, 20, "FIELDBUS" },
    { eBlock_Application, 1672, "APPLICATION" },
    { 48, 4096, "ZF4_DriveOut" }, // nobody uses these four: the images lie in "ZFBUS4"
    { 49, 4096, "ZF4_DriveIn" },
    { 50, 4096, "ZF4_IOIn" },
    { 51, 4096, "ZF4_IOOut" },
    { eBlock_KRT88, 25120, "KRT88" },
    { eBlock_VX2, 2976, "VX2" },
    { eBlock_Profibus, 634, "PROFIBUS" },
    { eBlock_Score, 1024, "SCORE" },
    { eBlock_LXC40, 7082, "LXC40" },
    { eBlock_DS402, 32768, "DS402" },
    { eBlock_ErrorText, 34808, "ERROR_TEXT" },
    { eBlock_CAN, 4, "CAN" },
    { eBlock_OEM, 4096, "OEN" }, // sic
    { eBlock_ECat, 4212, "ECAT" },
};
static_assert(std::size(ShMemBlocks) == 38);

constexpr u32 blockSize(u32 id) // 0: no such block
{
    for (const tsShMemBlock& block : ShMemBlocks)
        if (block.id == id)
            return block.size;
    return 0;
}

// The address of a block of "GLOBAL" in this process. Null when the area or the block is missing, or smaller than
// the table says. Blocks stay mapped until the process ends.
void* findBlock(u32 id);

// The same as the record, or the first of the records, that it holds.
template<typename Record>
Record* findBlock(u32 id)
{
    return static_cast<Record*>(findBlock(id));
}

// How a module begins: the whole block is set to 0. False, and a null pointer, when it isn't found.
template<typename Record>
bool mapCleared(Record*& record, EBlock id)
{
    record = findBlock<Record>(id);
    if (record != nullptr)
        std::memset(static_cast<void*>(record), 0, blockSize(id));
    return record != nullptr;
}

} // namespace NShMem
