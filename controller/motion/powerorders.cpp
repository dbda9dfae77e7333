// Keeps for every drive when it was last ordered on and off.
#include "powerorders.h"

#include "realtime.h"
#include "target.h"
#include "work.h"

#include <algorithm>
#include <atomic>

namespace DV {

namespace {

// In cycles; 0 is never.
std::atomic<u64> lastOn[TG::cMaxDrives];
std::atomic<u64> lastOff[TG::cMaxDrives];
std::atomic<u64> comingOn[TG::cMaxDrives]; // the newest order that is being carried out

u64 ageOfCaller()
{
    const u64* age = RealTime::ownValue(RealTime::eOwn_Order);
    return age != nullptr ? *age : 0;
}

u64 newestOn(int drive)
{
    return std::max<u64>(lastOn[drive], comingOn[drive]);
}

} // namespace

Order::Order(u64 cycle) : mAge(ageOfCaller() == 0 ? RealTime::ownValue(RealTime::eOwn_Order) : nullptr)
{
    if (mAge != nullptr)
        *mAge = cycle;
}

Order::~Order()
{
    if (mAge != nullptr)
        *mAge = 0;
}

// The drive has been checked.
ComingOn::ComingOn(int drive) : mDrive(drive), mAge(ageOfCaller())
{
    Cyclic::noteLatest(comingOn[drive], mAge);
}

ComingOn::~ComingOn()
{
    u64 own = mAge;
    comingOn[mDrive].compare_exchange_strong(own, 0);
}

void ComingOn::succeed()
{
    Cyclic::noteLatest(lastOn[mDrive], mAge);
}

void noteOff(int drive, u64 reactionCycle)
{
    const bool isReaction = ageOfCaller() == 0;
    const u64 now = Cyclic::CycleNumber;
    if (TG::isDrive(drive))
        Cyclic::noteLatest(lastOff[drive], isReaction ? reactionCycle : now);
    cancelWork(drive, isReaction ? reactionCycle + 1 : now); // which would switch it on again at its next step
}

bool isOffLast(int drive)
{
    return TG::isDrive(drive) && lastOff[drive] != 0 && lastOff[drive] >= newestOn(drive);
}

bool hasComeSince(u64 cycle)
{
    const u64 age = ageOfCaller();
    return age != 0 && cycle >= age;
}

bool isOffSince(int drive)
{
    return TG::isDrive(drive) && hasComeSince(lastOff[drive]);
}

bool isOnSince(int drive)
{
    const u64 age = ageOfCaller();
    return age != 0 && TG::isDrive(drive) && newestOn(drive) > age && !isOffLast(drive);
}

bool isComingOnSince(int drive)
{
    const u64 age = ageOfCaller();
    return age != 0 && TG::isDrive(drive) && comingOn[drive] > age;
}

} // namespace DV
