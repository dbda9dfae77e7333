// What the files of the setpoint generator share: its commands and states, which all work on `pmData`.
//
// Every state keeps `sg_v_out` and `sg_a_out` true, with their signs, because a stop may take over at any sample and
// knows nothing else. `sg_s`, `sg_v` and `sg_a` are a state's own, and count in the direction of its profile.
#pragma once

#include "driveflags.h"
#include "mathematics.h"
#include "sg.h"

namespace SG {

// Where the next positioning comes from (`sg_mode`); any other value: the profile generator's jerk phases alone.
enum EProfileMode : u8 { eMode_JerkOnly, eMode_ProfileGenerator, eMode_JerkAndAcceleration };

// Values of a positioning's `sg_state` behind the sections of its curve.
constexpr u8 cSectionFinish = 10;
constexpr u8 cSectionFinished = 16;

constexpr int cGearFractionBits = 12; // of a gear's `ipm_Scale`

// What a gear publishes there: the ratio of its periods, cut off.
inline i64 scaleOfGear(const TG::tsDriveData& drive)
{
    return divide(wholeIncrements(drive.ipm_SPeriode) * (1 << cGearFractionBits), wholeIncrements(drive.ipm_MPeriode));
}

void CmdHold();
void CmdStop();
void CmdMove();
void CmdPos();
void CmdGear();
void CmdGantry();
void CmdMeander();
void CmdStopOff(); // not in the table: goes on with the stop wherever `sg_stop_state` stands

void DoHold();
void DoStop();
void DoMove();
void DoPos();
void DoPosJL();
void DoGear();
void DoGantry();
void DoMeander();

// The guard of positionings and moves. False: a switch or a limit has stopped the drive, which holds now.
bool isOperationEnabled();
bool isGantryInWindow();       // the part of it that also guards stops, gears and meanders
void stopWithFault(u32 fault); // without a ramp

// For a follower whose set point turns back: its master may have been stopped dead.
void expectOvershoot(u16 drive);

// Plans a stop from `sg_v` and `sg_a`. The result is its first section, or 0 when the drive holds now.
u8 computeSCurveStopParameter();

// What other threads want done between two samples.
void serveRequests();
void acceptRequests(bool accept); // while the pass doesn't run, the callers do the work themselves
void requestChangeJL(u16 drive, double s_dest, double v_def);
void changeJL(u16 drive, double s_dest, double v_def);
void shiftJL(TG::tsDriveData& drive, i64 offset);

inline void installHold(u16 drive)
{
    installSGFunction(drive, DoHold, TG::SG_STATE_Hold);
}

inline void countSample(TG::tsDriveData& drive)
{
    ++drive.sg_n_profile;
    ++drive.sg_n;
}

// One sample of a curve in whole numbers.
inline void advance(TG::tsDriveData& drive, i64 jerk)
{
    drive.sg_a += jerk;
    drive.sg_v += drive.sg_a;
    drive.sg_s += drive.sg_v;
    countSample(drive);
}

// Runs the sample if it belongs to the three sections that gain velocity. False: `sg_state` is past them.
bool accelerate(TG::tsDriveData& drive, i64 jerk, i64 n_up, i64 n_const, i64 n_down);

// The set point moves on by `sg_v`.
inline void putOutVelocity(TG::tsDriveData& drive, bool isNegative)
{
    drive.sg_v_out = isNegative ? -drive.sg_v : drive.sg_v;
    drive.sg_a_out = isNegative ? -drive.sg_a : drive.sg_a;
    drive.sg_s_out += drive.sg_v_out;
}

// For states that know only the position.
inline void putOutPosition(TG::tsDriveData& drive, i64 position)
{
    const i64 velocity = position - drive.sg_s_out;
    drive.sg_a_out = velocity - drive.sg_v_out;
    drive.sg_v_out = velocity;
    drive.sg_s_out = position;
}

inline void standStill(TG::tsDriveData& drive)
{
    drive.sg_v = drive.sg_a = drive.sg_v_out = drive.sg_a_out = 0;
}

} // namespace SG
