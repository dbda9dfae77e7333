// What the two jobs share: noticing that the host has withdrawn one, and getting its drives ready.
#include "jobs.h"

#include "commandline.h"
#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "log.h"
#include "machinestop.h"

namespace NLxc40 {

namespace {

u32 home(u16 drive)
{
    const bool isZeroAllowed = DV::DCMD_isValidPosition(drive, 0) == 0;
    return Calibrate(drive, isZeroAllowed ? 0 : i64 { dataOf(drive).ParkPosition });
}

} // namespace

bool isWithdrawn(u16 drive, u8 code)
{
    return commandCode(drive) != code || !isPending(controlWord(drive), stateOf(drive)) || hasLostADrive(drive);
}

u32 resultOfJob(u16 drive, u32 result)
{
    return hasLostADrive(drive) && (result == 0 || result == eERR_CommandCanceled) ? eERR_MachineStop : result;
}

void clearFaultsForJob(u16 commanded, u16 drives)
{
    waitForEndOfWork(drives);
    for (const u16 drive : drivesIn(drives)) // at once: the others would heed it meanwhile
        clearShownFault(drive, commanded);
    forgetOldErrors(drives);
    PQ2_clearFaults(drives, commanded);
    for (const u16 drive : drivesIn(drives))
        localsOf(drive).FaultReactionDone = 0;
    forgetOldErrors(drives); // the cycle may have shown some anew
}

u32 enableDrives(u16 commanded, std::initializer_list<JobDrive> drives)
{
    u16 mask = 0;
    for (const JobDrive& drive : drives)
        mask |= drive.isUsed ? maskOf(drive.number) : 0;
    const bool needsHoming = PQ2_isCalibrated(mask) != 0;
    const bool isReady = !needsHoming && PQ2_isTurnedOn(mask) == 0;

    for (const JobDrive& drive : drives) {
        if (!drive.isUsed || isReady)
            continue;
        Log::trace(NCmdLine::cDebugInformation, "\ndoEnableDrives(). will %s%s: %d",
                   needsHoming ? "calibrate" : "turn on", drive.tag, drive.number);
        if (hasLostADrive(commanded) || isBeingCancelled(commanded) || isAnyOffSince(mask))
            return eERR_CommandCanceled;
        const Lead toTheEnd(commanded, maskOf(drive.number), eFor_Command); // or it goes on after a reaction's "off"
        if (const u32 error = needsHoming ? home(drive.number) : PQ2_turnOn(drive.number))
            return error;
    }
    return isAnyOffSince(mask) ? eERR_CommandCanceled : eERR_None; // it may be on again
}

} // namespace NLxc40
