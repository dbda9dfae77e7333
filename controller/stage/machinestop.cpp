// Keeps in which cycle the machine last had to stop, and up to which one each drive has heeded that.
#include "machinestop.h"

#include "commandline.h"
#include "cyclic.h"
#include "drive.h"
#include "driveroutines.h"
#include "driveunits.h"
#include "log.h"
#include "mailbox.h"
#include "powerorders.h"
#include "sharedword.h"

#include <algorithm>
#include <atomic>

namespace NLxc40 {

using SharedWord::load;

namespace {

// A drive may have to brake before, and the slave of a gantry has its way to the master. A silent one never comes on.
constexpr u64 cTimeToComeOn = 5 * cCyclesPerSecond;

// In cycles. Only tasks use those of the second line.
std::atomic<u64> lastErrors;
u64 lastFailure, heededStops[cMailboxDrives]; // each drive has heeded that one and all before

bool isArmed()
{
    return (load(&psQN_Lxc40->PDO_SPT.HDR.Control) & ePCTRL_MoveOnMachineFaults) != 0;
}

bool isStopped(u16 errors = NTypes::U16_MAX)
{
    return isArmed() && (load(&psQN_Lxc40->ErrorFlags) & errors) != 0;
}

u64 lastStop()
{
    return std::max<u64>(lastErrors, lastFailure);
}

u8 pendingCode(u16 drive)
{
    return isPending(controlWord(drive), stateOf(drive)) ? commandCode(drive) : u8 { eCMD_doNothing };
}

// The drives that a host resets together aren't done at the same time, and the first would stop again for the others.
bool isStoppingTheMachine(u16 drive)
{
    return hasState(drive, eFLG_Err) && pendingCode(drive) != eCMD_FaultReset;
}

// The slave of a gantry stands as far as it is concerned: its master reacts for both.
bool isMoving(u16 drive)
{
    const TG::tsDriveData& data = dataOf(drive);
    const u8 state = data.sg_function;
    const bool stands = state == TG::SG_STATE_Hold || state == TG::SG_STATE_None || state == TG::SG_STATE_Gantry;
    return commanderOf(drive) != drive || data.sg_cmd != SG::eCmd_None || !stands;
}

bool isFaulty(u16 drive)
{
    return dataOf(drive).DriveError != 0 || DV::DCMD_isVX2ErrorFlagSet(drive);
}

bool isComingOn(u16 drive)
{
    const u8 code = pendingCode(drive);
    return (code == eCMD_doPowerOn || code == eCMD_doHoming) && !isFaulty(drive)
           && Cyclic::CycleNumber < arrivalOf(drive) + cTimeToComeOn;
}

// All but the errors that others show from before the last command of this drive, and lose when they have come on.
u16 errorsForResting(u16 drive)
{
    u16 errors = NTypes::U16_MAX;
    for (u16 other = 0; other < NoOfLXC40Drives; ++other)
        if (isComingOn(other) && !hasFailedSince(other, arrivalOf(drive)))
            errors &= static_cast<u16>(~maskOf(other));
    return errors;
}

} // namespace

void watchMachine(u16 otherErrors)
{
    u16 errors = otherErrors;
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive)
        errors |= isStoppingTheMachine(drive) ? maskOf(drive) : 0;
    __atomic_store_n(&psQN_Lxc40->ErrorFlags, errors, __ATOMIC_RELAXED);
    if (errors != 0 && isArmed())
        lastErrors = Cyclic::CycleNumber.load();
}

void noteFailure(u64 cycle)
{
    if (isArmed())
        lastFailure = cycle;
}

bool isMachineStop()
{
    return isStopped() || DV::hasComeSince(lastStop());
}

void traceMachineStop()
{
    Log::trace(NCmdLine::cDebugErrors, "\nisMachineStop Errorflags: %x \n", psQN_Lxc40->ErrorFlags);
}

bool mustReact(u16 drive)
{
    const bool hasReacted = localsOf(drive).FaultReactionDone != 0;
    if (!hasReacted && isMoving(drive))
        return isStopped() || lastStop() > heededStops[drive];
    heededStops[drive] = lastStop();
    return !hasReacted && !isPending(controlWord(drive), stateOf(drive)) && isStopped(errorsForResting(drive));
}

void forgetShownErrors(u16 drive)
{
    heededStops[drive] = std::max<u64>(heededStops[drive], lastErrors);
}

} // namespace NLxc40
