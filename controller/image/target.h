// The process image: the controller's records in shared memory, filled from "parameter.xml" at start.
#pragma once

#include "NTypes.h"
#include "dictionaryrecord.h"
#include "drivebusrecords.h"
#include "drivedatarecord.h"
#include "factorrecord.h"
#include "machinerecords.h"
#include "powerrecords.h"
#include "programrecords.h"
#include "unitrecords.h"

class CParamFile;

namespace TG {

extern void* pShMem;            // area "GLOBAL"
extern CParamFile* pcParamFile; // "parameter.xml", open from start to close

// The blocks, null unless the module runs. Other modules reach them only here.
extern tsDictionaryData* psDictionaryData;
extern tsProgramConfig* psProgramConfig;
extern tsProgramInitData* psProgramInitData;
extern tsProgramData* psProgramData;
extern tsMachineConfig* psMachineConfig;
extern tsMachineInitData* psMachineInitData;
extern tsMachineData* psMachineData;
extern tsUnitConfig* psUnitConfig;
extern tsUnitInitData* psUnitInitData;
extern tsUnitData* psUnitData;
extern tsPowerConfig* psPowerConfig;
extern tsPowerInitData* psPowerInitData;
extern tsPowerData* psPowerData;
extern tsDriveConfig* psDrivesConfig; // these four are arrays of cMaxDrives
extern tsDriveInitData* psDrivesInitData;
extern tsDriveData* psDrivesData;
extern tsUnitTable* psUnits;

extern u8* psInputs; // the IO images of the drive bus
extern u8* psOutputs;

u32 initModule(void*);
void closeModule();

// Maps and fills all blocks, whatever goes wrong in between. The first error is the result.
u32 LoadParameter();

// --- Drives ---

// The counts in shared memory can be written from the network. Loops and checks take them from here.
inline u16 driveCount()
{
    const u16 count = __atomic_load_n(&psMachineData->ActiveDrives, __ATOMIC_RELAXED);
    return count < cMaxDrives ? count : cMaxDrives;
}
inline u16 vx2DriveCount() // the first drives are those of the older family
{
    const u16 count = __atomic_load_n(&psMachineData->VX2_Drives, __ATOMIC_RELAXED);
    return count < cMaxDrives ? count : cMaxDrives;
}
inline bool isDrive(i64 drive)
{
    return drive >= 0 && drive < driveCount();
}

// These check nothing: a number that comes from outside goes through isDrive() first.
inline tsDriveConfig* getDriveConfigDataPointer(u16 drive)
{
    return psDrivesConfig + drive;
}
inline tsDriveInitData* getDriveInitDataPointer(u16 drive)
{
    return psDrivesInitData + drive;
}
inline tsDriveData* getDriveDataPointer(u16 drive)
{
    return psDrivesData + drive;
}

void setP_Factor(double factor, int drive); // the drive's position factor in its table of units

// The drive records have 32-bit fields for addresses of this process. Other processes can write to them, so nobody
// follows them: they hold 0 or not 0, and the pointer of the same name stands here.
struct tsDrivePointers {
    NZfbus4::tsDriveOut* pDriveOutImage; // the two are never null while the module runs, for any of the records
    const NZfbus4::tsDriveIn* pDriveInImage;
    void (*sg_pFunction)();                 // the state of the setpoint generator
    const tsScaleCompensation* p_scale_compensation;
};
tsDrivePointers& getDrivePointers(u16 drive); // 0 to cMaxDrives - 1

} // namespace TG
