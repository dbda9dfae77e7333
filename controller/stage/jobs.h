// The two jobs of the stage, which move several drives for one command. That goes to the drive that is to be Y.
//
// A job copies its record when it begins and only shows its progress there: what is written meanwhile can't move a drive.
// It leads all its drives (leader.h), and leaves one alone that a fault reaction has taken away.
#pragma once

#include "mailbox.h"

#include <initializer_list>

namespace NLxc40 {

u32 doCMD_Meander(const Command& command);
u32 doCMD_JumpCut(const Command& command);

// --- What the two share ---

// Of a job that runs on this drive: the host has changed the code or taken its toggle back, or it has lost a drive.
bool isWithdrawn(u16 drive, u8 code);

// A job that has lost a drive gives up as if it was cancelled, but that isn't what the host is told.
u32 resultOfJob(u16 drive, u32 result);

// The job counts as a command to each of them: a drive that has reacted to a machine stop reacts to the next one too.
void clearFaultsForJob(u16 commanded, u16 drives);

struct JobDrive {
    u16 number;
    const char* tag; // in the trace
    bool isUsed = true;
};

// Homes all drives if one of them isn't, else switches all on if one of them is off; in this order, up to the first error.
// After a homing they stand at 0, or at their park position where their limits leave 0 out.
u32 enableDrives(u16 commanded, std::initializer_list<JobDrive> drives);

} // namespace NLxc40
