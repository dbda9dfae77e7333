// What a drive does when the machine has to stop: nothing, switch off, brake and switch off, brake, or brake and park.
#include "driveroutines.h"

#include "commandline.h"
#include "cyclic.h"
#include "drive.h"
#include "drivechecks.h"
#include "errorcodes.h"
#include "jobs.h"
#include "log.h"
#include "machinestop.h"
#include "mailbox.h"
#include "powerorders.h"
#include "realtime.h"

#include <algorithm>

namespace NLxc40 {

namespace {

using namespace DV;
using NCmdLine::cDebugInformation;

// With its slave, also in a gantry that only an application or the CNC has coupled.
void switchOff(u16 drive, u64 reactionCycle)
{
    const TG::tsDriveData& data = dataOf(drive);
    const bool isCoupled = hasFlag(data, TG::cDFR_GantryMaster);
    const u16 slave = isCoupled ? u16 { data.gantry_SlaveAxis } : gantrySlaveOf(drive).value_or(drive);
    noteOff(drive, reactionCycle);
    noteOff(slave, reactionCycle);
    DCMD_turnOff(drive);
    if (slave != drive)
        DCMD_turnOff(slave);
}

std::optional<u16> followed[cMailboxDrives]; // in a job: the drive whose reaction counts for this one, too

// The slave of a gantry has that of its master, but doesn't park without it.
u8 reactionOf(u16 drive)
{
    const u16 leading = followed[drive].value_or(drive);
    const u8 mode = InitPar[gantryMasterOf(leading).value_or(leading)].FaultReactionCode;
    return gantryMasterOf(drive) && mode == eFR_GoToParkPosition ? u8 { eFR_Stop } : mode;
}

// In two halves, so that several drives can brake before anybody waits for one.
class Reaction
{
public:
    explicit Reaction(u16 drive) : mDrive(drive), mMode(reactionOf(drive)), mError(dataOf(drive).DriveError)
    {
        noteReaction(drive);
        if (mMode == eFR_StopOff || mMode == eFR_Stop || mMode == eFR_GoToParkPosition)
            startStop(drive, eStop_Standard);
        else if (mMode == eFR_Off)
            switchOff(drive, mCycle);
    }

    u32 finish() const
    {
        const u32 cause = findCause();
        finishMotion();
        holdTarget(mDrive);
        if (localsOf(mDrive).FaultReactionDone != 0) { // else it would look like the answer to a command since
            noteLateStop(mDrive, mCycle);
            showError(mDrive, cause);
        }
        const u32 result = mError != 0 ? mError : u32 { eERR_MachineStop };
        Log::trace(cDebugInformation, "\n  ... LXC40. Fault Reaction. Drive: %x, Return, Fault: %x, Error: %x", mDrive,
                   statusOf(mDrive).Error, mError);
        Log::trace(cDebugInformation, "\n  ... LXC40. Fault Reaction. Drive: %x, FctReturn: %x", mDrive, result);
        return result;
    }

private:
    u32 findCause() const
    {
        u32 cause = mError;
        if (mError == 0) {
            cause = eERR_MachineStop;
            Log::trace(cDebugInformation, "\n  ... LXC40. Fault Reaction. Drive: %x, Code: %x, Mask: %x", mDrive, mMode,
                       psQN_Lxc40->ErrorFlags);
        } else {
            Log::trace(cDebugInformation, "\n  ... LXC40. Fault Reaction. Drive: %x, No reaction, Fault: %x, Mask: %x",
                       mDrive, mError, psQN_Lxc40->ErrorFlags);
        }
        if (mError == eERR_VX2Fault) {
            cause = DCMD_getError(mDrive);
            statusOf(mDrive).Error = static_cast<u16>(cause);
            Log::trace(cDebugInformation, "\n  ... LXC40. Fault Reaction. Drive: %x, Lese Fehler, Fault: %x", mDrive,
                       cause);
        }
        Log::trace(cDebugInformation, "\n  ... LXC40. Control: %x", psQN_Lxc40->PDO_SPT.HDR.Control);
        return cause;
    }

    // As the drive command. But an application may give the next move before it has seen that the drive was stopped.
    void waitSpeedZero() const
    {
        const TG::tsDriveData& data = dataOf(mDrive);
        for (RealTime::RT_waitNextNRTCycle(); data.DriveError == 0 && !stands(data); RealTime::RT_waitNextNRTCycle())
            if (data.sg_function == TG::SG_STATE_Pos || data.sg_function == TG::SG_STATE_Move)
                startStop(mDrive, eStop_Standard);
    }

    void finishMotion() const
    {
        if (mMode != eFR_StopOff && mMode != eFR_GoToParkPosition)
            return;
        waitForStop(mDrive);
        if (mMode == eFR_StopOff) {
            waitSpeedZero(); // the axis is some cycles behind its set point
            switchOff(mDrive, mCycle);
        } else if (isDriveReady(mDrive) == 0) { // without a reference the park position could lie anywhere
            noteParking(mDrive);
            DCMD_startPositioning(mDrive, dataOf(mDrive).ParkPosition, 0);
        }
    }

    const u16 mDrive;
    const u8 mMode;
    const u32 mError;
    const u64 mCycle = Cyclic::CycleNumber - 1; // what comes in the one in which it begins waits already
};

u16 followersOf(u16 commanded, u16 drives)
{
    const u16 others = drives & static_cast<u16>(~maskOf(commanded));
    const DriveList list = drivesIn(others);
    const bool isOnlyOne = hasFaultReaction(commanded) && std::none_of(list.begin(), list.end(), hasFaultReaction);
    return isOnlyOne ? others : u16 {};
}

} // namespace

bool hasFaultReaction(u16 drive)
{
    const u8 mode = reactionOf(drive);
    return mode != eFR_None && mode <= eFR_GoToParkPosition;
}

u32 doFaultReaction(u16 drive)
{
    return Reaction(drive).finish();
}

void doFaultReaction(u16 drive1, u16 drive2)
{
    const Reaction first(drive1);
    const Reaction second(drive2);
    first.finish();
    second.finish();
}

// A reaction that does nothing takes nothing from a job. A gantry has that of its master, unless its slave is on alone.
bool reactWithoutCommand(u16 drive)
{
    if (gantryMasterOf(drive) && DCMD_isFlagSet(drive, TG::cDFR_PowerStageOff))
        return false;
    if (followed[drive] && !concernsJob(*followed[drive])) // as without a reaction
        return false;
    const Lead lead(drive, maskOf(drive), hasFaultReaction(drive) ? eFor_Reaction : eFor_Command);
    if (lead.refusal() != 0)
        return false;
    doFaultReaction(drive);
    followed[drive].reset(); // a job has lost it, and another may take it before that one ends
    return true;
}

// --- In a job ---

SharedReaction::SharedReaction(u16 commanded, u16 drives)
    : mCommanded(commanded), mFollowers(followersOf(commanded, drives))
{
    if (mFollowers == 0)
        return;
    for (const u16 drive : drivesIn(mFollowers))
        followed[drive] = commanded;
    if (startHeeding(commanded, drives))
        RealTime::RT_waitNextNRTCycle(); // their tasks react before the job takes them any further
}

SharedReaction::~SharedReaction()
{
    for (const u16 drive : drivesIn(mFollowers))
        if (followed[drive] == mCommanded)
            followed[drive].reset();
}

u32 SharedReaction::faultOr(u32 result) const
{
    const bool hasGivenUp = resultOfJob(mCommanded, result) != result; // because it has lost a drive
    if (mFollowers == 0 || !hasGivenUp || !hasState(mCommanded, eFLG_Err))
        return result;
    const u32 fault = DCMD_getError(mCommanded);
    return fault != 0 ? fault : result;
}

} // namespace NLxc40
