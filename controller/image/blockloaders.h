// The steps of TG::LoadParameter. Each maps its block, clears it and fills it as far as the blocks before it allow.
// Results: 0, eERR_ShmNotFound, or eERR_WrongParameterValue when a parameter had to be added to the file.
#pragma once

#include "errorcodes.h"
#include "shmem.h"

namespace TG {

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
