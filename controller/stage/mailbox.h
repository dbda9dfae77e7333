// The controller's end of the mailbox (NLxc40Mailbox.h): how a command is taken out, and how the host is told.
//
// Drive numbers aren't checked here: one that comes from the host goes through isServed() first.
#pragma once

#include "lxc40.h"

namespace NLxc40 {

inline bool isServed(i64 drive)
{
    return drive >= 0 && drive < NoOfLXC40Drives;
}
inline tsLocals& localsOf(u16 drive)
{
    return psQN_Lxc40->LOCALS[drive];
}

// --- From the host ---

// A command as it stood in the mailbox at one moment.
struct Command {
    u16 drive;
    u8 code;
    u8 P0;
    i32 P1, P2, P3;
};

// Waits while the host is writing. `retries` counts the cycles that this takes.
Command readCommand(u16 drive, u8* retries = nullptr);

// In which cycle the last command came, however late the drive's task takes it. Noted in every cycle, by the toggle.
u16 noteArrivals(); // a mask of the drives that have a new one
u64 arrivalOf(u16 drive);
bool hasNewCommand(u16 drive); // for its task, which takes none before it is noted: the next one would look the same

// These are read live: the host cancels a command by changing its code.
u16 controlWord(u16 drive);
u8 commandCode(u16 drive);

// The command that leads this drive has to give up: the host cancels it, it has lost another of its drives, or it is a
// homing and the machine stops.
// Three others are like it:
//
//   isCancelled     for a job that waits for one positioning or vector: true for eCMD_doNothing too
//   isWithdrawn     for a job in its own waits: true for any other code, and when the toggle is taken back
//   DCMD_isCancel   for switching on and homing, which know no mailbox: a flag that the cycle sets for this one, an "off"
//                   (powerorders.h), or for other modules a cancel of their work (work.h)
bool isCancelRequested(u16 drive);

// What DCMD_isCancel has to tell: from the cancel to the end of the command, whatever the host writes meanwhile or after.
void setRunning(u16 drive, u8 code); // at the beginning of a command, and with eCMD_doNothing at its end
void noteExchange();                 // of the host, by its heartbeat
void noteCancel(u16 drive);          // in every cycle; it counts for applications and the CNC, too
bool isBeingCancelled(u16 drive);
bool isEndedByStop(u16 drive); // the machine stop came before any cancel
void forgetCancel(u16 drive);  // one that was meant for a command before

// From now on this output doesn't follow the host. Only outputs 0 to 31 can be kept from it.
void reserveOutput(u8 number);
bool isOutputReserved(u8 number);

// --- To the host ---

// Several tasks change `State`, so only changeState() may. The results are the running command's own.
inline tsPDO_ACT_DRV& statusOf(u16 drive)
{
    return psQN_Lxc40->PDO_ACT.DRV[drive];
}
u16 stateOf(u16 drive);
inline bool hasState(u16 drive, u16 mask) // any of the bits eFLG_
{
    return (stateOf(drive) & mask) != 0;
}
void changeState(u16 drive, u16 clear, u16 set);
inline void setState(u16 drive, u16 mask, bool on = true)
{
    changeState(drive, mask, on ? mask : 0);
}
inline void clearState(u16 drive, u16 mask)
{
    changeState(drive, mask, 0);
}

inline void clearResults(u16 drive)
{
    statusOf(drive).result_1 = statusOf(drive).result_2 = 0;
}

void showError(u16 drive, u32 error);      // unless one is shown already
bool hasFailedSince(u16 drive, u64 cycle); // it shows the answer to a command
void clearShownError(u16 drive);
// The same for a command of any task. It leaves an answer that another drive has given since that command came, or up to
// `unread` cycles before: the host may have yet to read it, and would take a refusal for done.
void clearShownFault(u16 drive, u16 task, u32 unread = 2);

// The host sees "in position" only at the drive's `TargetPosition`: after a command, that must be where the drive holds.
// runCommand() sees to it for the drive of the command and those that its row leads; whoever moves others calls this.
void holdTarget(u16 drive);

// The one acknowledgement of a command; only the drive's task gives it. Always 0.
int quitCommand(int drive, int result);

// 0 for a drive that the host sees homed and switched on.
u32 isDriveReady(u16 drive);

} // namespace NLxc40
