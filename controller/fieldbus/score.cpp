// The frame of the score option.
#include "score.h"

#include "CParamFile.h"
#include "commandline.h"
#include "errorcodes.h"
#include "log.h"
#include "moduletasks.h"
#include "objectwriter.h"
#include "startstop.h"
#include "target.h"

#include <algorithm>

namespace NScore {

tsInitPar InitPar[TG::cMaxDrives];
u16 NoOfDrives = 0;

namespace {

constexpr u64 cDebugSetup = 1 << 4;
constexpr u64 cDebugTasks = 1 << 5;

constexpr NShMem::Row cObjects[] = { NShMem::group("SCORE"), NShMem::end() };

void DriveThread(void* drive)
{
    Log::trace(cDebugTasks, "\n  ... SCORE. starting task for drive: %x\n", *static_cast<u32*>(drive));
    RealTime::idleForever();
}

} // namespace

u32 initModule(void*)
{
    void* block = nullptr;
    if (!NShMem::mapCleared(block, NShMem::eBlock_Score))
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, "SCORE");
    loadParameter(); // the default will do
    return RealTime::startDriveTasks("TA_D", NoOfDrives, DriveThread);
}

// The tasks end with the real-time module.
void closeModule() { }

u32 loadParameter()
{
    const char* fileName = NCmdLine::sCmdLine.ParameterFile;
    Log::trace(cDebugSetup, "\n  ... SCORE. loading score parameter from: %s", fileName);
    std::fill(std::begin(InitPar), std::end(InitPar), tsInitPar {});
    CParamFile file;
    file.openParamFile(true, QString::fromLocal8Bit(fileName), true);
    u16 drives = 0;
    // The default isn't written: by this key the other modules know the old layout of the file.
    const bool isThere = file.getValue<u16>("GENERAL", "no_of_drives", drives, 3, false, 1.0, false);
    NoOfDrives = std::min(drives, TG::vx2DriveCount());
    return isThere ? 0 : u32 { eERR_WrongParameterValue };
}

u32 setParameter(u16 drive)
{
    if (!TG::isDrive(drive))
        return eERR_IllegalDriveNo;
    TG::applyUserParameters(drive, InitPar[drive]);
    TG::applyStandardStop(drive, InitPar[drive]);
    return 0;
}

u32 writeObjectDictionary(CCreateObjectDictionary*, u32)
{
    Log::trace(cDebugSetup, "\n  ... SCORE. writeing object dictionary");
    NShMem::writeBlock(NShMem::eBlock_Score, cObjects);
    return 0;
}

} // namespace NScore
