// The two jobs of the stage, which move several drives for one command. That goes to the drive that is to be Y.
//
// A job copies its record when it begins and only shows its progress there: what is written meanwhile can't move a drive.
#pragma once

#include "mailbox.h"

#include <initializer_list>

namespace NLxc40 {

u32 doCMD_Meander(const Command& command);
u32 doCMD_JumpCut(const Command& command);

// --- What the two share ---

constexpr u16 maskOf(u16 drive) // a drive that no mailbox has gets no bit
{
    return drive < cMailboxDrives ? static_cast<u16>(1 << drive) : 0;
}

// Of a job that runs on this drive: the host has changed the code, or taken its toggle back.
bool isWithdrawn(u16 drive, u8 code);

// Of a job's other drive: a command of its own moves or homes it. The job would take it over, and that command would
// report the job's position as its own arrival.
bool isOnItsOwnWay(u16 drive);

struct JobDrive {
    u16 number;
    const char* tag; // in the trace
    bool isUsed = true;
};

// Homes all drives if one of them isn't, else switches all on if one of them is off; in this order, up to the first error.
u32 enableDrives(u16 commanded, std::initializer_list<JobDrive> drives);

} // namespace NLxc40
