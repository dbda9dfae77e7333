#include "jobs.h"

#include "commandline.h"
#include "drive.h"
#include "driveroutines.h"
#include "log.h"

namespace NLxc40 {

namespace {

u32 home(u16 drive)
{
    if (!hasState(drive, eFLG_Busy)) // only its own next command would forget that its last one was cancelled
        DV::DCMD_clearFlags(drive, TG::cDFR_Cancel);
    return Calibrate(drive, 0);
}

} // namespace

bool isWithdrawn(u16 drive, u8 code)
{
    return commandCode(drive) != code || !isPending(controlWord(drive), stateOf(drive));
}

u32 enableDrives(std::initializer_list<JobDrive> drives)
{
    u16 mask = 0;
    for (const JobDrive& drive : drives)
        mask |= drive.isUsed ? maskOf(drive.number) : 0;
    const bool needsHoming = PQ2_isCalibrated(mask) != 0;
    if (!needsHoming && PQ2_isTurnedOn(mask) == 0)
        return 0;

    for (const JobDrive& drive : drives) {
        if (!drive.isUsed)
            continue;
        Log::trace(NCmdLine::cDebugInformation, "\ndoEnableDrives(). will %s%s: %d",
                   needsHoming ? "calibrate" : "turn on", drive.tag, drive.number);
        if (const u32 error = needsHoming ? home(drive.number) : PQ2_turnOn(drive.number))
            return error;
    }
    return 0;
}

} // namespace NLxc40
