// The steps of TG::LoadParameter. Each maps its block, clears it and fills it as far as the blocks before it allow.
// Results: 0, eERR_ShmNotFound, or eERR_WrongParameterValue when a parameter had to be added to the file.
#pragma once

#include "errorcodes.h"
#include "shmem.h"

#include <cstring>

namespace TG {

// The pointer stays null when there is no such block.
template<typename Record>
bool mapCleared(Record*& record, NShMem::EBlock id)
{
    record = static_cast<Record*>(NShMem::findBlock(id));
    if (record == nullptr)
        return false;
    std::memset(static_cast<void*>(record), 0, NShMem::blockSize(id));
    return true;
}

// factors.cpp
u32 Block17_Factors();

// powerparameters.cpp
u32 Block04_UnitConfig();
u32 Block14_PowerConfig();
u32 Block15_PowerInitData();

// driveparameters.cpp
u32 Block05_DrivesConfig();
u32 Block09_DrivesInitData();
u32 Block13_DrivesData();

} // namespace TG
