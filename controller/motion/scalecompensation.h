// Corrects the positions of two drives from a table of what was measured on a grid.
#pragma once

#include "drivedatarecord.h"

namespace NDriveStateMachine {

// Sets `s_scale_compensation` of both drives for their present set points; to 0 unless both are homed and have their
// compensation enabled. The table has at least two points each way, at least one increment apart.
void doScaleCompensation(const TG::tsScaleCompensation& table);

} // namespace NDriveStateMachine
