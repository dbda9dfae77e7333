// The library's copies of the controller's mailbox, and what they say about the drives.
#pragma once

#include "NLxc40Mailbox.h"

#include <QVarLengthArray>

#include <array>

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
    std::array<u8, NLxc40::cMailboxDrives> cyclesToNotice {}; // until the controller has surely read a drive's record
    u16 oldErrors = 0;   // the set of drives that show an error from before the command that they run
    u16 heldCancels = 0; // those for which the controller may not have seen yet that a cancel was taken back
    std::array<u8, NLxc40::cMailboxDrives> started {}; // the codes of the last commands, also after their end

    double position(u16 drive) const { return status.DRV[drive].s_actual / cUnitsPerMm; } // mm

    // The set of drives whose command isn't acknowledged yet.
    u16 busy() const
    {
        return select(
            [&](u16 drive) { return NLxc40::isPending(command.DRV[drive].Control, status.DRV[drive].State); });
    }

    // The set of drives that the host is cancelling, also those at rest: something else than a command may move them.
    u16 cancelled() const
    {
        return select([&](u16 drive) { return command.DRV[drive].Command == NLxc40::eCMD_cancelCommand; });
    }

    // The same as busy(), with the second drives of vectors.
    u16 led() const
    {
        const u16 leaders = busy();
        u16 set = leaders;
        for (const u16 drive : drivesIn(leaders)) {
            const NLxc40::tsPDO_SPT_DRV record = command.DRV[drive];
            if (record.Command == NLxc40::eCMD_doVector && record.Parameter_0 < NLxc40::cMailboxDrives)
                set |= setOf(record.Parameter_0);
        }
        return set;
    }

    // The set of drives that show one of the flags eFLG_.
    u16 with(u16 flags) const
    {
        return select([&](u16 drive) { return status.DRV[drive].State & flags; });
    }

    // The status that comes with a start is older than the command, and the drive still in its old position. A move is
    // acknowledged when it has arrived; the two commands that hold a drive until they are cancelled never are.
    u16 inPosition() const
    {
        const u16 held = select([&](u16 drive) {
            const u8 code = command.DRV[drive].Command;
            return cyclesToNotice[drive] == 0
                   && (code == NLxc40::eCMD_goPositionJL || code == NLxc40::eCMD_doFocusControl);
        });
        return with(NLxc40::eFLG_S_Arc) & (held | ~led());
    }

    // Without those whose error is older than their command. When that has ended, it counts.
    u16 faulty() const { return with(NLxc40::eFLG_Err) & ~oldErrors; }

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
