// The modules OEM and CAN. They are twins until one of them gets its work.
#include "skeletons.h"

#include "CParamReader.h"
#include "commandline.h"
#include "errorcodes.h"
#include "log.h"
#include "moduletasks.h"
#include "objectwriter.h"
#include "shmem.h"
#include "startstop.h"

namespace {

constexpr u64 cDebugExport = 1 << 12;

struct Skeleton {
    const char* name;
    const char* nameInText;
    const char* objectGroup;
    NShMem::EBlock block;
    int taskSlot = 0;
};
Skeleton oem { "OEM", "oem", "OEM_GROOP", NShMem::eBlock_OEM };
Skeleton can { "CAN", "can", "CAN_GROOP", NShMem::eBlock_CAN };

u32 loadParameter(const Skeleton& module)
{
    Log::trace(NCmdLine::cDebugInformation, "\nI: %s. loading %s parameter from: 'myfile.xml'", module.name,
               module.nameInText);
    CParamFile file;
    file.openParamFile(true, QString::fromLocal8Bit(NCmdLine::sCmdLine.ParameterFile), true);
    return CParamReader(&file, "GENERAL").read<u32>("dummy", 0);
}

u32 start(Skeleton& module, void (*closeModule)())
{
    u32* firstWord = nullptr;
    if (!NShMem::mapCleared(firstWord, module.block))
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, module.name);
    *firstWord = loadParameter(module);
    return RealTime::startModuleTask(module.taskSlot, module.name, RealTime::idleForever);
}

// All three objects are the first word.
u32 writeObjects(const Skeleton& module, u32 base)
{
    constexpr NShMem::BitName cBits[] = { { 0, "eBit0" }, { 1, "eBit1" } };
    constexpr NShMem::ValueName cStates[] = { { 0, "eState_0" }, { 1, "eState_1" } };
    const NShMem::Row objects[] = {
        NShMem::group(module.name),
        NShMem::group(module.objectGroup),
        NShMem::object<u32>("BitSet", 0x10, NUnits::UNIT_U32, 0).with(cBits),
        NShMem::object<u32>("State", 0x11, NUnits::UNIT_U32, 0).with(cStates),
        NShMem::object<u32>("Outputs", 0x12, NUnits::UNIT_U32, 0),
        NShMem::end(),
        NShMem::end(),
    };
    NShMem::writeBlock(module.block, objects, base);
    return 0;
}

} // namespace

u32 NOEM::initModule(void*)
{
    return start(oem, closeModule);
}

void NOEM::closeModule()
{
    RealTime::endModuleTask(oem.taskSlot);
}

u32 NOEM::writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    Log::trace(cDebugExport, "\n0: OEM. writing object dictionary");
    return writeObjects(oem, base);
}

u32 NCAN::initModule(void*)
{
    return start(can, closeModule);
}

void NCAN::closeModule()
{
    RealTime::endModuleTask(can.taskSlot);
}

u32 NCAN::writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    return writeObjects(can, base);
}
