// Who leads a drive. Every drive has its own task, but only one task at a time may move, hold or stop it:
//
//   the slave of a gantry     whoever leads its master, while that is led or the two are coupled; else as below
//   a drive that is taken     the task that has taken it for a command or a fault reaction
//   any other                 its own task
//
// Switching on and off, a fault reset and settings need no lead: a move that they disturb doesn't arrive, and says so.
// Tasks are named by their drives. They share a processor and a priority, so between two waits none disturbs another.
#pragma once

#include "drivemask.h"

#include <array>

namespace NLxc40 {

u16 leaderOf(u16 drive);
u16 commanderOf(u16 drive); // the same, but the slave of a gantry that nobody leads has its own task
bool isBeingHomed(u16 drive);

// What a drive is taken for, which decides what becomes of its fault reaction. A job that takes one of its drives anew
// for a step that can't be left halfway makes the reaction wait: the job has lost the drive all the same, and gives up.
enum EPurpose : u8 {
    eFor_Nothing,
    eFor_Command,  // the leader sees to it, or it waits for the end of the command
    eFor_Homing,   // it waits
    eFor_Job,      // the drive's own task takes the drive away for it, and the job fails
    eFor_Reaction, // of the drive's own task, which has no command
};

// For the scope a task leads the drives of a mask: all of them, or none. Scopes of one task may nest.
class Lead
{
public:
    Lead(u16 task, u16 drives, EPurpose purpose);
    ~Lead();
    Lead(const Lead&) = delete;
    Lead& operator=(const Lead&) = delete;

    // 0, eERR_GantrySlave, or eERR_SG_CmdBusy when another task has one of them, or the slave of one of them.
    u32 refusal() const { return mRefusal; }
    bool has(u16 drive) const; // still

    struct Claim {
        u8 task;
        EPurpose purpose;
    };

private:
    const u16 mTask;
    const EPurpose mPurpose;
    const u32 mRefusal;
    const u16 mDrives;
    std::array<Claim, cMailboxDrives> mBefore {};
};

// The job of this task has lost a drive to a fault reaction, or one waits for a drive.
bool hasLostADrive(u16 task);

} // namespace NLxc40
