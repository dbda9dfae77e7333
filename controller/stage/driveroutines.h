// What the commands and jobs of the stage do with whole drives, keeping the host's view of them up to date.
//
// For the tasks of the drives: they wait for cycles. Drives are ones that are served, and a mask has a bit for each.
// Who moves, holds or stops a drive leads it (leader.h). Units and results are those of drive.h.
// The functions PQ2_* are the controller's own; the host's library has others of the same names.
#pragma once

#include "drive.h"
#include "errorcodes.h"
#include "gantry.h"
#include "leader.h"
#include "target.h"

#include <initializer_list>
#include <optional>

namespace NLxc40 {

using Drives = std::initializer_list<u16>;

inline TG::tsDriveData& dataOf(u16 drive)
{
    return *TG::getDriveDataPointer(drive);
}

// --- Power and homing. The master of a gantry takes its slave with it. ---

u32 checkPartner(u16 drive, i64 partner); // another drive that is served, or eERR_IllegalDriveNo
void switchGearOff(u16 drive);
u32 turnOff(u16 drive); // without its slave, and a gear stays
u32 PQ2_turnOn(u16 drive);
u32 PQ2_turnOff(u16 drive); // after a job, failed or not, unless the host has switched the drive on since

// Switches on, homes, goes to the position and enables the compensation. After a failure the drive is switched off, unless
// the host has switched it on since.
u32 Calibrate(u16 drive, i64 position);

// By the host, which then switches off the drive and its slave: whoever is switching them on gives up.
void noteOffWithSlave(u16 drive);
bool isAnyOffSince(u16 mask); // of the drives or their slaves, since the calling task's command

// Switches a drive on or homes it. What fails because that is switched off meanwhile has many names.
template<typename Call>
u32 unlessOffSince(u16 drive, Call call)
{
    const auto isOff = [=] { return isAnyOffSince(maskOf(drive)); };
    const u32 result = isOff() ? u32 { eERR_CommandCanceled } : call();
    return result != 0 && isOff() ? u32 { eERR_CommandCanceled } : result;
}

// --- Questions: 0 when it holds for all ---

u32 PQ2_isTurnedOn(u16 mask);
u32 PQ2_isInPosition(u16 mask);
u32 PQ2_isCalibrated(u16 mask);
bool PQ2_isFaulty(u16 mask); // any of them

// --- Moves ---

// Gives a drive its velocity, acceleration and jerk back at the end of the scope.
class SavedProfile
{
public:
    explicit SavedProfile(u16 drive);
    ~SavedProfile() { restore(); }
    SavedProfile(const SavedProfile&) = delete;
    SavedProfile& operator=(const SavedProfile&) = delete;

    void restore() const; // sooner

    const u16 drive;
    const i64 velocity, acceleration, jerk;
};

// For the scope a drive has no position limits. Those that the host gives it meanwhile count afterwards.
class WithoutLimits
{
public:
    explicit WithoutLimits(u16 drive) : mDrive(drive) { DV::suspendLimits(drive); }
    ~WithoutLimits() { DV::resumeLimits(mDrive); }
    WithoutLimits(const WithoutLimits&) = delete;
    WithoutLimits& operator=(const WithoutLimits&) = delete;

private:
    const u16 mDrive;
};

void waitForEndOfWork(u16 drives); // the host has cancelled an application, which may have yet to stop them
void holdDrives(Drives drives);

// The drive's own destination says too little: whoever stops it or switches it on may make that the place where it is.
struct Goal {
    u16 drive;
    i64 target;
};
using Goals = std::initializer_list<Goal>;

// 0 when all are in position there, an error when one never will be, and none while they are on their way.
std::optional<u32> outcomeOfMove(Goals goals);

// As DCMD_goPosition, but a cancel of the command that leads the drive stops it: eERR_CommandCanceled. One that heeds a
// machine stop doesn't begin in it, and on its way gives way to the drive's reaction: eERR_MachineStop.
enum EMachineStop { eMachineStop_Ignored, eMachineStop_Heeded };
u32 moveTo(u16 drive, i64 target, EMachineStop machineStop = eMachineStop_Ignored);

// For the job of a task; they wait for the end. When the job is withdrawn they give up, and leave the stopping to it.
// Only the vector keeps to the velocity limits of its drives. The positioning also ends when one of `held`, which stand at
// their goals, drops out.
u32 PQ2_doPositioning(u16 drive, i64 target, i64 velocity, u16 task, Goals held = {});
u32 PQ2_doVector(u16 drive1, u16 drive2, i64 target1, i64 target2, i64 velocity, u16 task);

u32 PQ2_startMeander(u16 drive1, u16 drive2);

// --- Stops and faults ---

void waitForStop(u16 drive);
void stopAndWait(Drives drives, int kind); // afterwards they hold where they have stopped
u32 PQ2_stopDrives(u16 mask);              // where they are, without a ramp

// What the drive's parameters ask for in a machine stop; a gantry's slave goes with it. The result is its error, else
// eERR_MachineStop.
u32 doFaultReaction(u16 drive);
void doFaultReaction(u16 drive1, u16 drive2); // both brake at the same time
bool hasFaultReaction(u16 drive);             // one that does something
bool reactWithoutCommand(u16 drive);          // unless another task leads the drive, and isn't a job
u32 PQ2_clearFaults(u16 mask, u16 task);

// For the scope of a job: if only its commanded drive has a fault reaction, that counts for all its drives.
class SharedReaction
{
public:
    SharedReaction(u16 commanded, u16 drives);
    ~SharedReaction();
    SharedReaction(const SharedReaction&) = delete;
    SharedReaction& operator=(const SharedReaction&) = delete;

    // The result of the job, but the fault of the commanded drive if the others have reacted to that.
    u32 faultOr(u32 result) const;

private:
    const u16 mCommanded, mFollowers;
};

} // namespace NLxc40
