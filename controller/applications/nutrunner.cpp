// The frame of a nutrunner: its objects, its parameter file and its task.
#include "nutrunner.h"

#include "CParamReader.h"
#include "cyclic.h"
#include "moduletasks.h"
#include "noncyclic.h"
#include "objectwriter.h"
#include "realtime.h"
#include "signoflife.h"
#include "startstop.h"

namespace NNutrunner {

tsNutRunner* psNutRunner = nullptr;

namespace {

constexpr int cLifeOutput = 124;

int myTaskId = 0;

using Sections = std::remove_extent_t<decltype(tsNutRunner::Section)>; // of one drive

constexpr NShMem::Row cObjects[] = {
    NShMem::group("NUTRUNNER"),
    Z7_OBJECT(0, UNIT_U32, tsNutRunner, Version),
    Z7_OBJECT(1, UNIT_U64, tsNutRunner, runtime),
    NShMem::group("DRIVES"),
    NShMem::dimension(sizeof(Sections), TG::cMaxDrives),
    NShMem::object<Sections>("Section", 2, NUnits::UNIT_U32, offsetof(tsNutRunner, Section)),
    NShMem::end(),
    NShMem::end(), // DRIVES
    NShMem::end(), // NUTRUNNER
};
static_assert(NShMem::isSound(cObjects, sizeof(tsNutRunner)));

u32 Init_NutRunnerParameter()
{
    CParamFile file;
    file.openParamFile(true, QStringLiteral("nutrunner.xml"), true);
    CParamReader in(&file, "PARAMETER");
    psNutRunner->Version = in.read<u32>("Version", 256);
    return in.result();
}

void NutRunnerThread(void*)
{
    SignOfLife life(cLifeOutput);
    for (i64 wakeUp = RealTime::RT_getTimeNS();; wakeUp = RealTime::RT_getTimeNS()) {
        life.tick();
        psNutRunner->runtime = static_cast<u64>(RealTime::RT_getTimeNS() - wakeUp);
        RealTime::RT_waitNextNRTCycle();
    }
}

// They hold the nutrunner's places in the two tasks.
void doRealTime() { }
void doNonRealTime() { }

} // namespace

u32 initModule(void*)
{
    if (!NShMem::mapCleared(psNutRunner, NShMem::eBlock_Nutrunner))
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, "NutRunner");
    if (const u32 error = Init_NutRunnerParameter())
        return error;

    if (const u32 error = RealTime::startModuleTask(myTaskId, "TA_NR", NutRunnerThread))
        return error;
    Cyclic::installRTFunction(doRealTime, Cyclic::eCycle_Nutrunner);
    NCyclic::installNRTFunction(doNonRealTime, NCyclic::eNCycle_Nutrunner);
    return 0;
}

void closeModule()
{
    RealTime::endModuleTask(myTaskId);
}

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    NShMem::writeBlock(NShMem::eBlock_Nutrunner, cObjects, base);
    return 0;
}

} // namespace NNutrunner
