// Maps the controller's records in shared memory and fills them from "parameter.xml".
//
// The file completes itself: a parameter that is missing gets its default, in the record and in the file, and the start
// ends with eERR_WrongParameterValue. The next start finds them all.
#include "target.h"

#include "CParamReader.h"
#include "CStr.h"
#include "Nz7FileNames.h"
#include "blockloaders.h"
#include "commandline.h"
#include "realtime.h"
#include "startstop.h"
#include "z7tShm.h"
#include "zfbus4.h"

#include <algorithm>
#include <cstdio>

namespace TG {

void* pShMem = nullptr;
CParamFile* pcParamFile = nullptr;

tsDictionaryData* psDictionaryData = nullptr;
tsProgramConfig* psProgramConfig = nullptr;
tsProgramInitData* psProgramInitData = nullptr;
tsProgramData* psProgramData = nullptr;
tsMachineConfig* psMachineConfig = nullptr;
tsMachineInitData* psMachineInitData = nullptr;
tsMachineData* psMachineData = nullptr;
tsUnitConfig* psUnitConfig = nullptr;
tsUnitInitData* psUnitInitData = nullptr;
tsUnitData* psUnitData = nullptr;
tsPowerConfig* psPowerConfig = nullptr;
tsPowerInitData* psPowerInitData = nullptr;
tsPowerData* psPowerData = nullptr;
tsDriveConfig* psDrivesConfig = nullptr;
tsDriveInitData* psDrivesInitData = nullptr;
tsDriveData* psDrivesData = nullptr;
tsUnitTable* psUnits = nullptr;

u8* psInputs = nullptr;
u8* psOutputs = nullptr;

namespace {

tsDrivePointers drivePointers[cMaxDrives];

constexpr u32 cDictionaryVersion = 0x102;
constexpr u32 cHostsUseSemaphors = 1; // bit 0 of the feature set

u32 Block00_ObjectDictionary()
{
    if (!NShMem::mapCleared(psDictionaryData, NShMem::eBlock_Dictionary))
        return eERR_ShmNotFound;
    psDictionaryData->eO0001_objDictVersion = cDictionaryVersion;
    CStr::toUtf16(QStringLiteral("BRENNA_OBJECT_DICTIONARY"), psDictionaryData->eO0002_objDictName,
                  sizeof psDictionaryData->eO0002_objDictName);
    psDictionaryData->eO0003_objFeatureSet = cHostsUseSemaphors;
    return 0;
}

u32 Block03_MachineConfig()
{
    if (!NShMem::mapCleared(psMachineConfig, NShMem::eBlock_MachineConfig))
        return eERR_ShmNotFound;
    tsMachineConfig& config = *psMachineConfig;
    CParamReader reader(pcParamFile, QStringLiteral("MACHINE_CONFIG"));
    config.Version = reader.read<u32>("Version", 1);
    CStr::toUtf16(NCmdLine::sCmdLine.MachineName, config.Name, sizeof config.Name);
    config.VX2_Drives = std::min(reader.read<u16>("VX2_Drives", cMaxDrives), cMaxDrives);

    // The controller has neither drives nor a power unit of the current family. Their parameters stay in the file.
    reader.read<u16>("VX3_Drives", 0);
    reader.read<u16>("VX3_Power", 0);
    config.TotalDrives = config.VX2_Drives;
    return reader.result();
}

u32 Block11_MachineData()
{
    if (!NShMem::mapCleared(psMachineData, NShMem::eBlock_MachineActual))
        return eERR_ShmNotFound;
    tsMachineData& data = *psMachineData;
    if (psMachineConfig != nullptr) {
        data.ActiveDrives = std::min(psMachineConfig->TotalDrives, cMaxDrives);
        data.VX2_Drives = psMachineConfig->VX2_Drives;
        data.VX3_Drives = psMachineConfig->VX3_Drives;
        data.VX3_Power = psMachineConfig->VX3_Power;
    }
    CParamReader reader(pcParamFile, QStringLiteral("MACHINE_DATA"));
    data.Paramized = reader.read<u32>("Paramized", 0);
    data.runtime_application = reader.read<i32>("runtime_application", 0);
    return reader.result();
}

template<auto& record, NShMem::EBlock id>
u32 clear()
{
    return NShMem::mapCleared(record, id) ? 0 : u32 { eERR_ShmNotFound };
}

// In this order: later blocks use what earlier ones have loaded.
constexpr u32 (*cBlocks[])() = {
    Block00_ObjectDictionary,
    clear<psProgramConfig, NShMem::eBlock_ProgramConfig>,
    Block03_MachineConfig,
    Block04_UnitConfig,
    Block05_DrivesConfig,
    Block17_Factors,
    Block14_PowerConfig,
    clear<psProgramInitData, NShMem::eBlock_ProgramInit>,
    clear<psMachineInitData, NShMem::eBlock_MachineInit>,
    clear<psUnitInitData, NShMem::eBlock_UnitInit>,
    Block15_PowerInitData,
    Block09_DrivesInitData,
    clear<psProgramData, NShMem::eBlock_ProgramActual>,
    Block11_MachineData,
    clear<psUnitData, NShMem::eBlock_UnitActual>,
    clear<psPowerData, NShMem::eBlock_PowerActual>,
    Block13_DrivesData,
};

} // namespace

u32 LoadParameter()
{
    u32 result = 0;
    for (const auto load : cBlocks) {
        const u32 error = load();
        if (result == 0)
            result = error;
    }
    return result;
}

tsDrivePointers& getDrivePointers(u16 drive)
{
    return drivePointers[drive];
}

// --- Module ---

u32 initModule(void*)
{
    std::printf("\ntarget::initModule <<<<<<<<<<<<<<");
    pShMem = shm_getHandleByName(NShMem::cSHM_GlobalMemoryName);
    if (pShMem == nullptr)
        return eERR_ShmNotFound;

    pcParamFile = new CParamFile;
    pcParamFile->openParamFile(true, Nz7FileNames::PQ2_COMMON_PARAMETER_FILENAME, true);
    StartStop::QueueShutDownFunction(closeModule, "Target");

    const u32 result = LoadParameter();
    psOutputs = NZfbus4::pIO_Out;
    psInputs = NZfbus4::pIO_In == nullptr ? nullptr : NZfbus4::pIO_In + offsetof(NZfbus4::tsIoInImage, inputs);
    if (psMachineData != nullptr)
        psMachineData->Paramized = 1;
    if (psDictionaryData != nullptr)
        psDictionaryData->eO0000_objDictClass = 1;
    std::printf("\ntarget::initModule. result: %d, 0x%x >>>>>>>>>>>>>>", static_cast<int>(result), result);
    return result;
}

void closeModule()
{
    RealTime::closeModule(); // threads that other modules have left running still work on the blocks

    if (psDictionaryData != nullptr)
        psDictionaryData->eO0000_objDictClass = 0;
    if (RealTime::isTaskLeftBehind())
        return;
    delete pcParamFile;
    pcParamFile = nullptr;

    psDictionaryData = nullptr;
    psProgramConfig = nullptr;
    psProgramInitData = nullptr;
    psProgramData = nullptr;
    psMachineConfig = nullptr;
    psMachineInitData = nullptr;
    psMachineData = nullptr;
    psUnitConfig = nullptr;
    psUnitInitData = nullptr;
    psUnitData = nullptr;
    psPowerConfig = nullptr;
    psPowerInitData = nullptr;
    psPowerData = nullptr;
    psDrivesConfig = nullptr;
    psDrivesInitData = nullptr;
    psDrivesData = nullptr;
    psInputs = nullptr;
    psOutputs = nullptr;
    std::fill(std::begin(drivePointers), std::end(drivePointers), tsDrivePointers {});
}

} // namespace TG
