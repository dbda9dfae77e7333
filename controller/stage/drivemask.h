// Sets of drives: a bit for each.
#pragma once

#include "lxc40.h"

#include <array>

namespace NLxc40 {

constexpr u16 maskOf(u16 drive) // a drive that no mailbox has gets no bit
{
    return drive < cMailboxDrives ? static_cast<u16>(1 << drive) : 0;
}

class DriveList
{
public:
    void append(u16 drive) { mDrives[mCount++] = drive; }
    const u16* begin() const { return mDrives.data(); }
    const u16* end() const { return begin() + mCount; }

private:
    std::array<u16, cMailboxDrives> mDrives {};
    size_t mCount = 0;
};

// for (const u16 drive : drivesIn(mask)): those that are served
inline DriveList drivesIn(u16 mask)
{
    DriveList drives;
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive)
        if ((mask & maskOf(drive)) != 0)
            drives.append(drive);
    return drives;
}

} // namespace NLxc40
