// What the commands on single objects of a drive share with the encoder emulation: its versions and its output mode.
#pragma once

#include "vx2objects.h"

namespace NLxc40 {

struct DriveVersion {
    i32 ident = 0, version = 0;
    u32 error = 0; // of reading the version
};
DriveVersion readVersion(u16 drive, EDriveObject ident);

// How the drive's pulses leave it; the encoder takes that over at once.
u32 setOutputMode(u16 drive, i32 mode);

} // namespace NLxc40
