// Keeps when the machine last had to stop, and for each drive what it hasn't heeded of that.
#include "machinestop.h"

#include "commandline.h"
#include "cyclic.h"
#include "drive.h"
#include "driveroutines.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "log.h"
#include "mailbox.h"
#include "powerorders.h"
#include "sharedword.h"
#include "work.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace NLxc40 {

using SharedWord::load;

namespace {

// A drive may have to brake before, and the slave of a gantry has its way to the master. A silent one never comes on.
constexpr u64 cTimeToComeOn = 5 * cCyclesPerSecond;

// Not at once: a positioning that has yet to begin may only miss its drive for a moment, and would begin after the stop.
constexpr u64 cTimeToForget = cCyclesPerSecond / 20;

std::atomic<u64> lastNewError; // cycle
u64 lastFailure;               // the same, of a command; for the tasks
std::atomic<u64> lastOther;    // the last cycle in which something else than a drive was wrong
u16 errorsBefore;              // in the cycle before

std::atomic<u16> unheeded[cMailboxDrives]; // what was new since the drive last rested, or reacted
u64 forgotten[cMailboxDrives];             // for each task the cycle of the last stop that its command has forgotten

// For a drive that reacts anew; only the drives' tasks use them.
enum class Reaction : u8 { None, Braking, Parking };
u64 settledIn[cMailboxDrives]; // the cycle in which it last rested, or began to react
Reaction reactions[cMailboxDrives];

// For the last command of each drive, what was wrong when it came, and what has gone wrong since. A drive that shows only
// that it has stopped is no cause: a host can reset the others together with a job that clears the error of its own drive,
// and until it has, they stop once more.
std::atomic<u16> errorsAtCommand[cMailboxDrives], causesSince[cMailboxDrives];
u16 causesBefore; // in the cycle before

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
    return std::max<u64>(lastNewError, lastFailure);
}

u16 causesAmong(u16 errors)
{
    u16 causes = errors;
    for (const u16 drive : drivesIn(errors))
        if (statusOf(drive).Error == eERR_MachineStop && dataOf(drive).DriveError == 0)
            causes &= static_cast<u16>(~maskOf(drive));
    return causes;
}

void addToEach(std::atomic<u16> (&masks)[cMailboxDrives], u16 errors)
{
    for (std::atomic<u16>& each : masks)
        each |= errors;
}

void tellCommands(u16 errors, u16 arrived)
{
    const u16 causes = causesAmong(errors);
    addToEach(causesSince, causes & static_cast<u16>(~std::exchange(causesBefore, causes)));
    for (const u16 drive : drivesIn(arrived)) {
        errorsAtCommand[drive] = errors;
        causesSince[drive] = 0;
    }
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

// The slave of a gantry, whoever has coupled it: its master reacts for both.
bool isLedByMaster(u16 drive)
{
    return dataOf(drive).sg_function == TG::SG_STATE_Gantry;
}

// An application or the CNC may wait with a drive at rest, between two moves or for a cover. It would go on after the stop,
// or switch the drive on in it.
void endWaitingWork(u16 drive)
{
    if (!isLedByMaster(drive) && hasFaultReaction(drive) && lastOther > settledIn[drive])
        DV::cancelWork(drive, lastOther);
}

// For a drive that has reacted, or had no command since the start. Applications and the CNC move it all the same. The errors
// of drives don't count: a homing that looks for its limit switch would stop itself.
bool mustReactAnew(u16 drive)
{
    if (!isMoving(drive)) {
        endWaitingWork(drive);
        reactions[drive] = Reaction::None;
        settledIn[drive] = Cyclic::CycleNumber;
        return false;
    }
    const TG::tsDriveData& data = dataOf(drive);
    const bool isBraking = data.sg_function == TG::SG_STATE_Stop || data.sg_cmd == SG::eCmd_Stop;
    const bool isBrakedByWork = reactions[drive] == Reaction::None && DV::isAtWork(drive);
    const bool isReaction = reactions[drive] == Reaction::Parking || (isBraking && !isBrakedByWork);
    const bool isMovedByOthers = !isReaction && commanderOf(drive) == drive && !hasFlag(data, TG::cDFR_PowerStageOff);
    return isMovedByOthers && hasFaultReaction(drive) && lastOther > settledIn[drive];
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

void watchMachine(u16 otherErrors, u16 arrived)
{
    u16 errors = otherErrors;
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive)
        errors |= isStoppingTheMachine(drive) ? maskOf(drive) : 0;
    __atomic_store_n(&psQN_Lxc40->ErrorFlags, errors, __ATOMIC_RELAXED);

    tellCommands(errors, arrived);
    const u16 stopping = isArmed() ? errors : u16 {};
    if ((stopping & otherErrors) != 0)
        lastOther = Cyclic::CycleNumber.load();
    const u16 newErrors = stopping & static_cast<u16>(~std::exchange(errorsBefore, stopping));
    if (newErrors == 0)
        return;
    lastNewError = Cyclic::CycleNumber.load();
    addToEach(unheeded, newErrors);
}

void noteFailure(u16 drive, u64 cycle)
{
    if (!isArmed())
        return;
    lastFailure = cycle;
    addToEach(unheeded, maskOf(drive));
    addToEach(causesSince, maskOf(drive));
    for (std::atomic<u16>& errors : errorsAtCommand) // what it shows now is new
        errors &= static_cast<u16>(~maskOf(drive));
}

void noteLateStop(u16 drive, u64 cycle)
{
    if (pendingCode(drive) == eCMD_FaultReset)
        return;
    for (u16 each = 0; each < NoOfLXC40Drives; ++each)
        if (each != drive && arrivalOf(each) > cycle)
            errorsAtCommand[each] |= maskOf(drive);
}

bool isMachineStop(u16 task)
{
    return isStopped() || (lastStop() > forgotten[task] && DV::hasComeSince(lastStop()));
}

void forgetMachineStop(u16 task)
{
    const u64 last = lastStop();
    if (Cyclic::CycleNumber >= last + cTimeToForget)
        forgotten[task] = last;
}

bool isStopForHoming(u16 drive)
{
    return lastOther >= arrivalOf(drive) && hasFaultReaction(drive);
}

void traceMachineStop()
{
    Log::trace(NCmdLine::cDebugErrors, "\nisMachineStop Errorflags: %x \n", psQN_Lxc40->ErrorFlags);
}

bool mustReact(u16 drive)
{
    if (localsOf(drive).FaultReactionDone != 0)
        return mustReactAnew(drive);
    if (isMoving(drive))
        return isStopped() || unheeded[drive] != 0;
    unheeded[drive] = 0;
    return !isLedByMaster(drive) && !isPending(controlWord(drive), stateOf(drive))
           && isStopped(errorsForResting(drive));
}

void noteReaction(u16 drive)
{
    localsOf(drive).FaultReactionDone = 1;
    reactions[drive] = Reaction::Braking;
    settledIn[drive] = Cyclic::CycleNumber - 1; // what it reacts to also ends waiting work
}

void noteParking(u16 drive)
{
    reactions[drive] = Reaction::Parking;
}

void awaitNextStop(u16 drive)
{
    if (std::exchange(localsOf(drive).FaultReactionDone, u8 { 0 }) != 0)
        unheeded[drive] = 0;
}

void forgetOldErrors(u16 drives)
{
    const bool isOver = !DV::hasComeSince(lastStop());
    for (const u16 drive : drivesIn(drives)) {
        const bool isHeeded = isOver || localsOf(drive).FaultReactionDone != 0;
        unheeded[drive] &= isHeeded ? u16 {} : static_cast<u16>(~drives);
    }
}

bool startHeeding(u16 commanded, u16 drives)
{
    const u16 cleared = errorsAtCommand[commanded] & drives;
    errorsAtCommand[commanded] &= static_cast<u16>(~cleared);
    causesSince[commanded] &= static_cast<u16>(~cleared);
    if (!isArmed() || !concernsJob(commanded))
        return false;
    for (const u16 drive : drivesIn(drives)) // it may be over
        unheeded[drive] |= errorsAtCommand[commanded] | causesSince[commanded];
    return true;
}

bool concernsJob(u16 commanded)
{
    return (errorsAtCommand[commanded] | causesSince[commanded]) != 0;
}

} // namespace NLxc40
