// Keeps the workpiece in focus: a drive follows a distance sensor on the EtherCAT bus.
#pragma once

#include "ecatentry.h"

namespace NLxc40 {

// For the drive's task, as its command; the bits of FOCUS_DEBUG say how it works. It runs until the host changes the code
// (0), or something is wrong. `output` is told the drive's position in nm; `start` is in 100 nm.
u32 doCMD_adjustFocus(u16 drive, NECatMaster::Entry sensor, NECatMaster::Entry output, i32 start);

} // namespace NLxc40
