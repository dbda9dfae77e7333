// The jerk-limited profiles of a meander: functions of the numbers in its record, which know no drive and no cycle.
// Each planner fills one tsPG_Params, and the function under it gives the way at a time, counted from the start.
#pragma once

#include "NMeander.h"

namespace NLxc40 {

using NMeander::tsMeander;
using NMeander::tsPG_Params;

// Y from standstill to the velocity of the lines: ME_RAMP_Y.
void compute_start_ramp(tsMeander& meander);
double wayOfRampUp(const tsMeander& meander, double t);
double wayOfRampDown(const tsMeander& meander, double t);

// The part of that ramp which may lie in the line, if exposing can begin at velocity `v`.
void compute_ramp_offset(tsMeander& meander, double v);

// A line of this length: ME_MOVE_Y.
void compute_move_y(tsMeander& meander, double length);

// Y beyond the end of a line and back, without a pause (mode 0): ME_STEP_Y holds the first half.
void compute_step_y(tsMeander& meander);
double wayOfTurn(const tsMeander& meander, double t);

// The same with a pause for a step that takes longer (mode 1). Y starts back at `t_idle` of the step.
double wayOfPausedTurn(const tsMeander& meander, const tsPG_Params& step, double t);

// X from standstill to standstill, over a width of 0 or more. `index` is 0 for the short step and 1 for the large one.
void compute_step(const tsMeander& meander, tsPG_Params& step, double width);
void compute_step_mode(tsMeander& meander, tsPG_Params& step, int index); // places it in a turn; after all the others
double do_step_x(const tsMeander& meander, double t, const tsPG_Params& step, int index); // signed by ME_DIR_X

} // namespace NLxc40
