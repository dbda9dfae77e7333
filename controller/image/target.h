// The process image: the controller's records in shared memory, filled from "parameter.xml" at start.
#pragma once

#include "NTypes.h"
#include "dictionaryrecord.h"
#include "machinerecords.h"
#include "programrecords.h"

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

extern u8* psInputs; // the IO images of the drive bus
extern u8* psOutputs;

u32 initModule(void*);
void closeModule();

// Maps and fills all blocks, whatever goes wrong in between. The first error is the result.
u32 LoadParameter();

// The drive records have 32-bit fields for addresses of this process. Other processes can write to them, so nobody
// follows them: they hold 0 or not 0, and the pointer of the same name stands here.
struct tsDrivePointers {
    u8* pDriveOutImage;
    const u8* pDriveInImage;
    void (*sg_pFunction)(); // the state of the setpoint generator
};
tsDrivePointers& getDrivePointers(u16 drive); // 0 to cMaxDrives - 1

} // namespace TG
