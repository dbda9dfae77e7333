// Keeps for every drive which task has taken it, and what for.
#include "leader.h"

#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "mailbox.h"

#include <atomic>

namespace NLxc40 {

namespace {

using Claim = Lead::Claim;

// The cycle reads them.
std::atomic<Claim> claims[cMailboxDrives];
std::atomic<u16> lostDrives[cMailboxDrives]; // a mask for each task
std::atomic<bool> holdsUpAReaction[cMailboxDrives];
static_assert(std::atomic<Claim>::is_always_lock_free);

// A slave that stands uncoupled can be moved alone, to level the gantry, until somebody takes the master.
bool isLedWith(u16 slave, u16 master)
{
    return hasFlag(dataOf(slave), TG::cDFR_Gantry) || claims[master].load().purpose != eFor_Nothing;
}

Claim claimOf(u16 drive)
{
    const std::optional<u16> master = gantryMasterOf(drive);
    const u16 led = master && isLedWith(drive, *master) ? *master : drive;
    const Claim claim = claims[led];
    return claim.purpose != eFor_Nothing ? claim : Claim { static_cast<u8>(led), eFor_Nothing };
}

bool isTakenByAnother(u16 drive, u16 task)
{
    const Claim claim = claims[drive];
    return claim.purpose != eFor_Nothing && claim.task != task;
}

// Alone, a slave can be moved but not homed: that would take it to its limit switch.
u32 findRefusal(u16 task, u16 drives, EPurpose purpose)
{
    u32 refusal = 0;
    for (const u16 drive : drivesIn(drives)) {
        const std::optional<u16> master = gantryMasterOf(drive), slave = gantrySlaveOf(drive);
        if (master && (isLedWith(drive, *master) || (drives & maskOf(*master)) != 0 || purpose == eFor_Homing))
            return eERR_GantrySlave;
        const bool yields = claims[drive].load().purpose == eFor_Job && purpose == eFor_Reaction;
        if ((isTakenByAnother(drive, task) && !yields) || (slave && isTakenByAnother(*slave, task)))
            refusal = eERR_SG_CmdBusy;
    }
    return refusal;
}

void tellJobsOfReaction(u16 drives)
{
    for (const u16 drive : drivesIn(drives)) {
        const u16 task = leaderOf(drive);
        if (claims[task].load().purpose == eFor_Job && leaderOf(task) == task)
            holdsUpAReaction[task] = true;
    }
}

// Also at the end of a lead: it would keep an application from ever switching the drive on.
void forgetCancels(u16 drive)
{
    for (const u16 each : withSlave(drive))
        forgetCancel(each);
}

} // namespace

u16 leaderOf(u16 drive)
{
    return claimOf(drive).task;
}

u16 commanderOf(u16 drive)
{
    const Claim claim = claimOf(drive);
    return claim.purpose != eFor_Nothing ? claim.task : drive;
}

bool isBeingHomed(u16 drive)
{
    return claimOf(drive).purpose == eFor_Homing;
}

bool hasLostADrive(u16 task)
{
    return lostDrives[task] != 0 || holdsUpAReaction[task];
}

Lead::Lead(u16 task, u16 drives, EPurpose purpose)
    : mTask(task), mPurpose(purpose), mRefusal(findRefusal(task, drives, purpose)), mDrives(mRefusal == 0 ? drives : 0)
{
    if (purpose == eFor_Reaction && mRefusal == eERR_SG_CmdBusy)
        tellJobsOfReaction(drives);
    for (const u16 drive : drivesIn(mDrives)) {
        const Claim before = claims[drive].exchange({ static_cast<u8>(task), purpose });
        if (before.purpose != eFor_Nothing && before.task == task) {
            mBefore[drive] = before;
            continue;
        }
        if (before.purpose == eFor_Job)
            lostDrives[before.task] |= maskOf(drive);
        forgetCancels(drive);
    }
}

Lead::~Lead()
{
    for (const u16 drive : drivesIn(mDrives)) {
        if (!has(drive))
            continue;
        claims[drive] = mBefore[drive];
        forgetCancels(drive);
    }
    lostDrives[mTask] &= static_cast<u16>(~mDrives);
    if (mPurpose == eFor_Job)
        holdsUpAReaction[mTask] = false;
}

bool Lead::has(u16 drive) const
{
    return (mDrives & ~lostDrives[mTask] & maskOf(drive)) != 0;
}

} // namespace NLxc40
