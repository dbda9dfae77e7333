// The data image of the Profibus option.
#include "profibus.h"

#include "errorcodes.h"
#include "objectwriter.h"
#include "startstop.h"

namespace NProfibus {

tsProfibus* pPB = nullptr;

namespace {

constexpr NShMem::Row cObjects[] = {
    NShMem::group("PROFIBUS"),
    NShMem::group("GENERAL"),
    Z7_OBJECT(0, UNIT_U32, tsProfibus, Version),
    Z7_OBJECT(1, UNIT_U16, tsProfibus, NoOfDrives),
    NShMem::end(),
    NShMem::group("DRIVE"),
    NShMem::dimension(sizeof(tsDriveWords), TG::cMaxDrives),
    Z7_OBJECT_NAMED("DataIn", 2, UNIT_U16, tsProfibus, drives[0].DataIn),
    Z7_OBJECT_NAMED("DataOut", 3, UNIT_U16, tsProfibus, drives[0].DataOut),
    NShMem::end(),
    NShMem::end(),
    NShMem::end(),
};
static_assert(NShMem::isSound(cObjects, sizeof(tsProfibus)));

} // namespace

u32 initModule(void*)
{
    if (!NShMem::mapCleared(pPB, NShMem::eBlock_Profibus))
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, "PROFI");
    return 0;
}

void closeModule() { }

u32 writeObjectDictionary(int, CCreateObjectDictionary*, u32 base)
{
    NShMem::writeBlock(NShMem::eBlock_Profibus, cObjects, base);
    return 0;
}

} // namespace NProfibus
