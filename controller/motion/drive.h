// The drive commands: how the modules switch drives on, move them and ask for their state.
//
// Units are those of driveunits.h. A `u32` result is 0 or a code of errorcodes.h, which may be the drive's `DriveError`.
// A drive that the machine doesn't have gives eERR_IllegalDriveNo, and 0 or false where values are read.
//
// The commands run in the caller's thread and may wait for cycles, so the cyclic and the non-cyclic task can't use them.
// No wait has a time-out. Two threads that command the same drive aren't kept apart.
#pragma once

#include "driveflags.h"

namespace DV {

u32 initModule(void*);
void closeModule();

// --- Flag word (TG::EDriveFlag). Who changes it gets the new word. ---

bool DCMD_isFlagSet(int drive, u64 mask); // every bit of the mask
u64 DCMD_getFlags(int drive);
u64 DCMD_setFlags(int drive, u64 mask);
u64 DCMD_clearFlags(int drive, u64 mask);
u64 DCMD_modifyFlags(int drive, u64 clear, u64 set);

// --- Power and errors ---

enum EStartCondition : int { eStart_SwitchOn = 1, eStart_Move = 2, eStart_MoveTraced = 3 };
u32 DCMD_testStartCondition(int drive, int kind, bool trace); // any other kind tests only number and type

// Clears errors first; afterwards the drive holds its actual position. A fault, cDFR_Cancel or an "off" (powerorders.h) ends
// it, with the drive off.
u32 DCMD_turnOn(int drive, int = 0);
u32 DCMD_turnOff(int drive, int = 0);
u32 DCMD_clearError(int drive);
u32 DCMD_getError(int drive);    // `DriveError`; a fault of the drive itself is replaced by the drive's own number
u32 DCMD_getVX2Error(int drive); // that number, and `DriveError` stays
u32 xDCMD_getError(int drive);   // `DriveError` as it is
bool DCMD_isVX2ErrorFlagSet(int drive);
bool DCMD_isVX2VoltageEnabled(int drive);

// --- Profile and limits. Profile values below 32768 are refused; equal limits are no limits. ---

u32 DCMD_setTargetVelocity(int drive, i64 velocity);   // outside the limits: refused, and the upper one is set
u32 DCMD_setAcceleration(int drive, i64 acceleration); // above `AccelerationMax`: refused, and that is set
u32 DCMD_setDeceleration(int drive, i64 deceleration);
u32 DCMD_setJerk(int drive, i64 jerk); // above `AccelerationMax`: refused
i64 DCMD_getTargetVelocity(int drive);
i64 DCMD_getAcceleration(int drive);
i64 DCMD_getJerk(int drive);
i64 DCMD_getSetPointPosition(int drive);

u32 DCMD_setLowerPositionLimit(int drive, i64 position);
u32 DCMD_setUpperPositionLimit(int drive, i64 position);
void suspendLimits(int drive); // the drive has no position limits, and those that are set count afterwards
void resumeLimits(int drive);
u32 DCMD_setInPositionWindowSize(int drive, i64 size);
u32 DCMD_setVelocityLimits(int drive, i64 lower, i64 upper);

u32 DCMD_setHomingParameter(int drive); // the homing profile, without position limits
u32 DCMD_restoreParameter(int drive);   // the profile of the init record, with the limits from before
u32 DCMD_setLatchInputNo(int drive, u16 input, bool edge); // arms both latches

u32 DCMD_isValidPosition(int drive, i64 position); // 0: yes
u32 DCMD_isValidVelocity(int drive, i64 velocity);

// --- Status; 0 is the good answer ---

u32 DCMD_isInPosition(int drive); // 1 (eERR_False): not yet
// Both stop a drive that isn't holding at its actual position and answer eERR_ChangeOnTheFly. The second doesn't ask
// for a homed drive, and accepts the slave of a gantry.
u32 DCMD_isReadyToGo(int drive);
u32 DCMD_isReadyToMove(int drive);
u32 DCMD_isDriveOk(int drive);
u32 DCMD_isBusy(int drive);   // 0: switched on, without an error
u32 DCMD_isCancel(int drive); // or it was switched off since the calling task's command

// --- Waits; each also ends with an error of the drive ---

// eERR_ActualPositionNotDestinationPosition when the drive has come to rest elsewhere, eERR_NotCalibrated when it has
// arrived but isn't homed.
u32 DCMD_waitInPosition(int drive);
u32 DCMD_waitStopped(int drive);                        // until the generator holds
u32 DCMD_waitCondition(int drive, u64 mask, u64 value); // for flags; at least one cycle
u32 DCMD_waitSpeedZero(int drive);                      // set point and axis; at least one cycle

// --- Moves of one drive. A velocity of 0 is that of the drive's profile. ---
// A positioning that asks for more than the upper velocity limit runs at that.
// A drive that is busy with another move is stopped at its actual position, without a ramp: eERR_ChangeOnTheFly.

u32 DCMD_startPositioning(int drive, i64 target, i64 velocity);           // returns when the move has begun
u32 DCMD_startPositioningAt(int drive, i64 target, i64 velocity);         // for a job: beyond that limit too
u32 DCMD_startPositioningRelative(int drive, i64 distance, i64 velocity); // from the last destination
u32 DCMD_goPosition(int drive, i64 target, i64 velocity);                 // returns as DCMD_waitInPosition does
u32 DCMD_goPositionRelative(int drive, i64 distance, i64 velocity);
// In mm and mm/s; doesn't wait for the move. While it runs, another call with a velocity changes it on the fly.
u32 DCMD_startPositioningJL(int drive, double target, double velocity);

u32 DCMD_doMove(int drive, i64 velocity); // signed, endless; does nothing while the set point accelerates
bool isOnVelocityMove(int drive);         // still
u32 DCMD_startMeander(int drive);

enum EStopKind : int { eStop_Standard = 0, eStop_Quick = 1, eStop_Profile = -1 };
u32 DCMD_doStop(int drive, int kind); // on a ramp (any other kind: the profile's); doesn't wait
u32 startStop(int drive, int kind);   // the same, when the generator is ready for it: a move may be about to begin
void waitForGenerator(int drive);     // until it has taken the drive's last command
u32 DCMD_doHold(int drive);           // at the set point, without a ramp; doesn't wait
u32 DCMD_stopActualPosition(int drive);
u32 DCMD_setTargetPosition(int drive, i64 position); // the set point jumps there and holds

// Subtracts the offset from all positions of the drive, which doesn't move. Takes a cycle.
u32 DCMD_setReferenceOffset(int drive, i64 offset);

// --- Moves of two drives. Each drive clears its `ipm_Mode` itself: who does it from outside makes the drive jump. ---

// A straight line, no faster than `VelocityMax` lets either drive go; returns when it has begun. If one drive has no
// way to go, it is DCMD_goPosition of the other.
// The path's velocity and acceleration stay in the profile of `drive1`.
u32 DCMD_doVector(int drive1, int drive2, i64 target1, i64 target2, i64 velocity);
// From where the drives stand, `drive1` on the cosine; radius in mm, angles in radians. Waits for the end.
u32 DCMD_doArc(int drive1, int drive2, double radius, double angle1, double angle2, bool direction, i64 velocity);

// The same line and arc, but these return as soon as the path has begun, also when only one drive has a way to go, and
// leave the profile as it was.
u32 startVector(int drive1, int drive2, i64 target1, i64 target2, i64 velocity);
u32 startArc(int drive1, int drive2, double radius, double angle1, double angle2, bool direction, i64 velocity);

// --- Couplings. A follower whose set point would jump stays where it is, and its coupling ends with an error. ---

// Mode 0 ends it. Else `drive` goes `slavePeriod` whole increments for every `masterPeriod` of the master's set point.
// The drive follows at any speed, also beyond its limits. A jump gives eERR_VelocityOutOfLimits.
// In both modes a drive or a master that isn't holding is stopped first, as by DCMD_isReadyToGo.
u32 DCMD_setGearMode(int mode, int drive, u32 objectId, u32 master, u32 objectIndex, i64 masterPeriod, i64 slavePeriod,
                     double offset);

enum EGantryMode : int { eGantry_SwitchOff = 0, eGantry_Couple = 1, eGantry_Release = 2 };
// Couples only drives that hold the same set point. A jump gives eERR_GantryOutOfWindow, and switches the slave off.
u32 DCMD_setGantryMode(int mode, int master, int slave);
u32 DCMD_isGantryOk(int master, int slave); // 0: both are switched on, without an error

// --- Planning ---

u32 computeMoveData(TG::tsSGMoveData& move); // from its v_dest, v_start and *_spt_adj; always 0

} // namespace DV
