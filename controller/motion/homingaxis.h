// What the files of homing share: the axis that is homed, and the searches on it.
#pragma once

#include "commandline.h"
#include "drive.h"
#include "gantrylevel.h"
#include "log.h"
#include "realtime.h"
#include "sg.h"
#include "target.h"

#include <optional>

namespace DV {

using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;
using RealTime::RT_waitNextNRTCycle;

// One drive, or a coupled gantry. Its numbers have been checked.
struct HomingAxis {
    u16 master;
    u16 slave; // the master, where there is no other
    std::optional<i64> level {}; // of a gantry that has to end the homing as it was

    bool isGantry() const { return slave != master; }
    u32 isCancelled() const // 0: no
    {
        const u32 canceled = DCMD_isCancel(master);
        return canceled != 0 ? canceled : DCMD_isCancel(slave);
    }
    TG::tsDriveData& masterData() const { return *TG::getDriveDataPointer(master); }
    TG::tsDriveData& slaveData() const { return *TG::getDriveDataPointer(slave); }

    void setFlag(u64 mask, bool on) const
    {
        TG::setFlag(masterData(), mask, on);
        TG::setFlag(slaveData(), mask, on);
    }
    // Moves the coordinates of both drives, not the drives, so that the master's `position` becomes its reference point.
    void setReference(i64 position) const { SG::shiftPositions(master, slave, position - configuredReference(master)); }

    // What the slave's positions have to be shifted by before it goes to its master, for the gantry to be level there.
    i64 adjustment() const { return level ? *level - skewOf(master, slave) : 0; }

    // The position that the reference point of a drive gets.
    static i64 configuredReference(u16 drive) { return TG::getDriveInitDataPointer(drive)->cal_ReferenceOffset; }
};

enum class Goal { LimitSwitch, ZeroPulse, Cam };

struct SectionResult {
    u32 error = 0;
    std::optional<i32> pulse; // increments as the encoder counts them; none when a limit switch came first
    std::optional<i32> slavePulse;
};

// Moves the axis until it has found the goal or a limit switch, and stops it.
SectionResult DCMD_homingSection_VX2(const HomingAxis& axis, i64 velocity, Goal goal);

// The slave goes back alone to where it stood in a level gantry, which is coupled again.
u32 levelGantry(const HomingAxis& axis);

// Both begin against `velocity`, and find the reference on the way back.
u32 DCMD_movetoLimitSwitch_VX2(const HomingAxis& axis, i64 velocity, bool zeroPulseFirst);
u32 DCMD_movetoLimitSwitchNok_VX2(const HomingAxis& axis, i64 velocity);

} // namespace DV
