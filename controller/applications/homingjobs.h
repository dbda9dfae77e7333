// Switching on and homing, of several axes at once: each in a task of its own.
#pragma once

#include "sequence.h"

#include <initializer_list>

namespace NApplication {

struct Axis {
    int master; // 0 to 3
    int slave;  // the master, unless it is a gantry
};

// Returns when all have ended, with the first error. The axes stand at 0 then.
u32 homeTogether(std::initializer_list<Axis> axes);

// Switches both drives off and on, and couples them where they stand.
Sequence startGantry(Axis gantry);

} // namespace NApplication
