// What the drive commands of this wing share: their checks before a move, and the command word.
#pragma once

#include "driveflags.h"

namespace DV {

// The record of a drive that the machine has, else null.
TG::tsDriveData* findDrive(int drive);

// A drive of the older family, ready to move and without an error: 0, or what is wrong.
u32 checkStart(int drive);

// Hands a command to the setpoint generator, unless it has yet to take the last one (eERR_SG_CmdBusy). Doesn't wait.
u32 giveCommand(TG::tsDriveData& data, SG::ECmd command);

} // namespace DV
