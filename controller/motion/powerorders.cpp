// Keeps for every drive when it was last ordered on and off.
#include "powerorders.h"

#include "realtime.h"
#include "target.h"

#include <atomic>

namespace DV {

namespace {

// In cycles; 0 is never.
std::atomic<u64> lastOn[TG::cMaxDrives];
std::atomic<u64> lastOff[TG::cMaxDrives];

u64 ageOfCaller()
{
    const u64* age = RealTime::ownValue();
    return age != nullptr ? *age : 0;
}

// An older order never takes the place of a newer one.
void note(std::atomic<u64>& last, u64 cycle)
{
    for (u64 before = last; before < cycle && !last.compare_exchange_weak(before, cycle);) { }
}

} // namespace

Order::Order(u64 cycle) : mAge(ageOfCaller() == 0 ? RealTime::ownValue() : nullptr)
{
    if (mAge != nullptr)
        *mAge = cycle;
}

Order::~Order()
{
    if (mAge != nullptr)
        *mAge = 0;
}

void noteOff(int drive)
{
    if (TG::isDrive(drive))
        note(lastOff[drive], Cyclic::CycleNumber);
}

void noteOn(int drive)
{
    if (TG::isDrive(drive))
        note(lastOn[drive], ageOfCaller());
}

void takeBackOn(int drive)
{
    u64 own = ageOfCaller();
    if (TG::isDrive(drive))
        lastOn[drive].compare_exchange_strong(own, 0);
}

bool isOffSince(int drive)
{
    const u64 age = ageOfCaller();
    return age != 0 && TG::isDrive(drive) && lastOff[drive] >= age;
}

bool isOnSince(int drive)
{
    const u64 age = ageOfCaller();
    return age != 0 && TG::isDrive(drive) && lastOn[drive] > age && lastOn[drive] > lastOff[drive];
}

} // namespace DV
