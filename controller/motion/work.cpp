// Keeps when the host has last cancelled work on each drive, and when that of each task has begun.
#include "work.h"

#include "cyclic.h"
#include "drive.h"
#include "drivechecks.h"
#include "realtime.h"

#include <atomic>

namespace DV {

namespace {

std::atomic<u64> lastCancel[TG::cMaxDrives]; // cycle; 0 is never

struct Movers {
    std::atomic<int> count { 0 };     // scopes, of any task
    std::atomic<u64> lastBegin { 0 }; // of the work of the last one: cycle
} movers[TG::cMaxDrives];

constexpr u64 cHasHeard = u64 { 1 } << 63; // beside the drives

// Of the calling task.
struct Work {
    u64* begin = RealTime::ownValue(RealTime::eOwn_WorkBegin);   // cycle; 0 while it has none
    u64* drives = RealTime::ownValue(RealTime::eOwn_WorkDrives); // a mask of those that this round has used

    explicit operator bool() const { return begin != nullptr && *begin != 0; }

    bool isCancelled(int drive) const { return lastCancel[drive] >= *begin; }

    // A cancel that is heard of here needn't be remembered for the next round.
    bool hearsOfCancel(int drive) const
    {
        const u64 bit = u64 { 1 } << drive;
        const bool isOver = isCancelled(drive);
        *drives = isOver ? (*drives & ~bit) | cHasHeard : *drives | bit;
        return isOver;
    }

    bool hasMissedACancel() const
    {
        for (int drive = 0; drive < TG::cMaxDrives; ++drive)
            if ((*drives >> drive & 1) != 0 && isCancelled(drive))
                return true;
        return false;
    }
};

} // namespace

void beginWork()
{
    shareWork(Cyclic::CycleNumber);
}

void goOnWorking()
{
    const u64 now = Cyclic::CycleNumber; // first: a cancel that comes meanwhile is for the new round
    const Work work;
    if (work && work.hasMissedACancel())
        *work.drives = 0;
    else
        shareWork(now);
}

u64 beginOfWork()
{
    const Work work;
    return work ? *work.begin : 0;
}

void shareWork(u64 begin)
{
    const Work work;
    if (work.begin == nullptr)
        return;
    *work.begin = begin;
    *work.drives = 0;
}

void cancelWork(int drive, u64 cycle)
{
    if (TG::isDrive(drive))
        Cyclic::noteLatest(lastCancel[drive], cycle);
}

bool isAtWork(int drive)
{
    return TG::isDrive(drive) && movers[drive].count > 0;
}

bool isLeavingWork(int drive)
{
    return isAtWork(drive) && lastCancel[drive] >= movers[drive].lastBegin;
}

u32 isWorkCancelled(int drive)
{
    const Work work;
    const TG::tsDriveData* data = findDrive(drive);
    if (!work || data == nullptr)
        return 0;
    const int slave = hasFlag(*data, TG::cDFR_GantryMaster) ? data->gantry_SlaveAxis : drive;
    const bool isOver = work.hearsOfCancel(drive);
    return isOver || (TG::isDrive(slave) && work.hearsOfCancel(slave)) ? eERR_CommandCanceled : eERR_None;
}

bool hasHeardOfCancel()
{
    const Work work;
    return work && (*work.drives & cHasHeard) != 0;
}

u32 stopCancelledWork(int drive)
{
    const u32 canceled = isWorkCancelled(drive);
    if (canceled == 0)
        return 0;
    const InWork untilItStands(drive);
    startStop(drive, eStop_Profile);
    DCMD_waitSpeedZero(drive);
    return canceled;
}

InWork::InWork(int drive) : mDrive(TG::isDrive(drive) && beginOfWork() != 0 ? drive : cNoDrive)
{
    if (mDrive == cNoDrive)
        return;
    movers[mDrive].lastBegin = beginOfWork();
    ++movers[mDrive].count;
}

InWork::~InWork()
{
    if (mDrive != cNoDrive)
        --movers[mDrive].count;
}

} // namespace DV
