// The setpoint generator: gives every drive its next set point, once a cycle. Units are those of driveunits.h.
//
// Others fill the parameters of a move into the drive's record and then its command word `sg_cmd`. The generator's next
// pass turns the command into a state, and runs that state in every cycle until another one takes its place.
#pragma once

#include "drivedatarecord.h"

namespace SG {

using Function = void (*)(); // a command or a state; it works on `pmData`

// The drive whose turn it is; valid only inside the pass.
extern u16 DrNo;
extern TG::tsDriveData* pmData;

u32 Init_SG(void*);
void DoShutDown();
void DoRT(); // the pass

void installSGCmdFunction(Function command, ECmd number); // numbers above 31 are ignored
void installSGFunction(u16 drive, Function state, u8 id);

// The seam to the scanner stage, which owns the meander: after eCmd_Meander the pass calls this function in every cycle,
// and it writes the drive's `sg_s_out` and `sg_v_out`. `sg_a_out` is worked out from them. Null: the set point stands.
using MeanderStep = void (*)(u16 drive, TG::tsDriveData& data);
void installMeanderStep(MeanderStep step);

// --- From any task; they never wait. The set point jumps, and holds. ---

u32 stopActualPosition(u16 drive, bool disableInterpolation);
i32 setTargetPosition(u16 drive, i64 position);

// --- From the threads of the modules; they may wait for a cycle ---

// Subtracts the offset from all positions of a drive, between two of its set points. A coupled gantry must be shifted as
// a pair, or the slave gets its master's new set point with its own old reference.
void shiftPositions(u16 drive, i64 offset);
void shiftPositions(u16 master, u16 slave, i64 offset);
void waitForShift(u16 drive); // by another task, if one is under way

// Starts a jerk-limited positioning, in mm and mm/s, or changes the one that runs. Without a velocity it takes that of
// the last one, else that of the drive's profile. When it is refused, nothing has changed.
u32 doCmdPositioningJL(double s_dest, double v_def, u16 drive);

} // namespace SG
