// Switching on and homing, of several axes at once: each in a task of its own.
#pragma once

#include "sequence.h"

#include <initializer_list>

namespace NApplication {

struct Axis {
    int master; // 0 to 3
    int slave;  // the master, unless it is a gantry
};

constexpr int cNoTool = -1;

// Returns when all have ended, with the first error. The axes stand at 0 then. They stop when the `tool` drops out, which may
// sink into the work, and its error comes first.
u32 homeTogether(std::initializer_list<Axis> axes, int tool = cNoTool);
// The same for the drive of the tool, if the machine has it. It comes first: nothing else travels before the tool is up.
u32 homeTool(int drive);

// Switches both drives off and on, and couples them where they stand.
Sequence startGantry(Axis gantry);

} // namespace NApplication
