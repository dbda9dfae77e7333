// What the commands and jobs of the stage do with whole drives, keeping the host's view of them up to date.
//
// For the tasks of the drives: they wait for cycles. Drives are ones that are served, and a mask has a bit for each.
// Units and results are those of drive.h.
#pragma once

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

std::optional<u16> gantrySlaveOf(u16 drive); // needn't be served
u32 checkPartner(u16 drive, i64 partner);    // another drive that is served, or eERR_IllegalDriveNo
void switchGearOff(u16 drive);
u32 turnOnGantry(bool on, u16 master, u16 slave);
u32 PQ2_turnOn(u16 drive);
u32 PQ2_turnOff(u16 drive);

// Switches on, homes, goes to the position and enables the compensation. After a failure the drive is switched off.
u32 Calibrate(u16 drive, i64 position);
inline u32 PQ2_calibrate(u16 drive, i64 position)
{
    return Calibrate(drive, position);
}

// --- Questions: 0 when it holds for all ---

u32 PQ2_isTurnedOn(u16 mask);
u32 PQ2_isInPosition(u16 mask);
u32 PQ2_isCalibrated(u16 mask);
u32 PQ2_isReadyToGo(u16 mask);
bool PQ2_isFaulty(u16 mask); // any of them

// --- Moves ---

// Gives a drive its velocity, acceleration and jerk back at the end of the scope.
class SavedProfile
{
public:
    explicit SavedProfile(u16 drive);
    ~SavedProfile();
    SavedProfile(const SavedProfile&) = delete;
    SavedProfile& operator=(const SavedProfile&) = delete;

    const u16 drive;
    const i64 velocity, acceleration, jerk;
};

void waitForGenerator(u16 drive); // until it has taken its last command
void holdDrives(Drives drives);

// As DCMD_doVector, but it doesn't wait for the end when one of the drives has no way to go either.
u32 startVector(u16 drive1, u16 drive2, i64 target1, i64 target2, i64 velocity);

// 0 when all are in position, an error when one never will be, and none while they are on their way.
std::optional<u32> outcomeOfMove(Drives drives);

// As DCMD_goPosition, but a cancel of the command that runs on the drive `commanded` stops it: eERR_CommandCanceled.
u32 moveTo(u16 drive, i64 target, u16 commanded);

// These two wait for the end. With a command byte (mailbox.h) they give up when that says "cancel" or nothing, and leave
// the stopping to the caller.
u32 PQ2_doPositioning(u16 drive, i64 target, i64 velocity, const u8* command = nullptr);
u32 PQ2_doVector(u16 drive1, u16 drive2, i64 target1, i64 target2, i64 velocity, const u8* command = nullptr);

u32 PQ2_startMeander(u16 drive1, u16 drive2);
u32 PQ2_waitInPosition(u16 mask); // eERR_False when one of them has a fault

// --- Stops and faults ---

u32 startStop(u16 drive, int kind); // DCMD_doStop, when the generator is ready for it
void waitForStop(u16 drive);
void stopAndWait(Drives drives, int kind); // afterwards they hold where they have stopped
u32 PQ2_stopDrives(u16 mask);              // where they are, without a ramp

// What the drive's parameters ask for in a machine stop. The result is its error, else eERR_MachineStop.
u32 doFaultReaction(u16 drive);
void doFaultReaction(u16 drive1, u16 drive2); // both brake at the same time
u32 PQ2_clearFaults(u16 mask);

} // namespace NLxc40
