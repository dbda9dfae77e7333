// The library's copies of the controller's mailbox, and what they say about the drives.
#pragma once

#include "NLxc40Mailbox.h"

#include <QVarLengthArray>

constexpr double cUnitsPerMm = 10000; // of lengths in the mailbox

// A set has a bit for each drive.
constexpr u16 setOf(u16 drive)
{
    return u16(1 << drive);
}

// for (const u16 drive : drivesIn(set))
inline QVarLengthArray<u16, 16> drivesIn(u16 set)
{
    QVarLengthArray<u16, 16> drives;
    for (u16 drive = 0; set >> drive; ++drive) {
        if (set & setOf(drive))
            drives.append(drive);
    }
    return drives;
}

struct SImages {
    NLxc40::tsPDO_SPT command;
    NLxc40::tsPDO_ACT status;

    double position(u16 drive) const { return status.DRV[drive].s_actual / cUnitsPerMm; } // mm

    // The set of drives whose command isn't acknowledged yet.
    u16 busy() const
    {
        return select(
            [&](u16 drive) { return NLxc40::isPending(command.DRV[drive].Control, status.DRV[drive].State); });
    }

    // The set of drives that show one of the flags eFLG_.
    u16 with(u16 flags) const
    {
        return select([&](u16 drive) { return status.DRV[drive].State & flags; });
    }

private:
    template<typename Condition>
    static u16 select(Condition holds)
    {
        u16 set = 0;
        for (u16 drive = 0; drive < NLxc40::cMailboxDrives; ++drive) {
            if (holds(drive))
                set |= setOf(drive);
        }
        return set;
    }
};
