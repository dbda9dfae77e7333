// The frame of the score option.
#include "score.h"

#include "CParamReader.h"
#include "commandline.h"
#include "log.h"
#include "moduleframe.h"
#include "objectwriter.h"
#include "startstop.h"
#include "target.h"

#include <algorithm>
#include <string>

namespace NScore {

tsInitPar InitPar[TG::cMaxDrives];
u16 NoOfDrives = 0;

namespace {

constexpr u64 cDebugSetup = 1 << 4;
constexpr u64 cDebugTasks = 1 << 5;

struct tsScore {
    u8 unused[NShMem::blockSize(NShMem::eBlock_Score)];
};
constexpr NShMem::Row objects[] = { NShMem::group("SCORE"), NShMem::end() };

struct {
    int slot;
    u32 drive;
} MyTaskList[TG::cMaxDrives];

void DriveThread(void* drive)
{
    Log::trace(cDebugTasks, "\n  ... SCORE. starting task for drive: %x\n", *static_cast<u32*>(drive));
    NModuleFrame::idleForever();
}

template<typename Record>
void transfer(const tsInitPar& from, Record& to)
{
    to.pg_v_spt = from.pg_v_spt;
    to.pg_a_spt = from.pg_a_spt;
    to.pg_j_spt = from.pg_j_spt;
    to.VelocityMax = from.VelocityMax;
    to.AccelerationMax = from.AccelerationMax;
    to.LowerPositionLimit = from.LowerPositionLimit;
    to.UpperPositionLimit = from.UpperPositionLimit;
    to.cal_ReferenceOffset = from.cal_ReferenceOffset;
    to.PositionErrorWindowSize = from.PositionErrorWindowSize;
    to.PositionWindowSize = from.PositionWindowSize;
    to.StdStop.stop_a_spt = to.StdStop.stop_d_spt = from.stop_a_spt;
    to.StdStop.stop_j_spt = from.stop_j_spt;
    to.cal_Velocity = from.cal_Velocity;
    to.cal_Acceleration = from.cal_Acceleration;
    to.cal_Jerk = from.cal_Jerk;
    to.cal_Method = from.cal_Method;
}

} // namespace

u32 initModule(void*)
{
    if (NModuleFrame::findClearedBlock<tsScore>(NShMem::eBlock_Score) == nullptr)
        return eERR_ShmNotFound;
    StartStop::QueueShutDownFunction(closeModule, "SCORE");
    loadParameter(); // the default will do

    for (u32 drive = 0; drive < NoOfDrives; ++drive) {
        auto& task = MyTaskList[drive];
        task.drive = drive;
        const std::string name = "TA_D" + std::to_string(drive);
        if (const u32 error = NModuleFrame::startTask(task.slot, name.c_str(), DriveThread, &task.drive))
            return error;
    }
    return 0;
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
    CParamReader reader(&file, "GENERAL");
    NoOfDrives = std::min(reader.read<u16>("no_of_drives", 3), TG::vx2DriveCount());
    return reader.result();
}

u32 setParameter(u16 drive)
{
    if (!TG::isDrive(drive))
        return eERR_IllegalDriveNo;
    transfer(InitPar[drive], *TG::getDriveInitDataPointer(drive));
    transfer(InitPar[drive], *TG::getDriveDataPointer(drive));
    return 0;
}

u32 writeObjectDictionary(CCreateObjectDictionary*, u32)
{
    Log::trace(cDebugSetup, "\n  ... SCORE. writeing object dictionary");
    NShMem::writeBlock(NShMem::eBlock_Score, objects);
    return 0;
}

} // namespace NScore
