// What the commands of the mailbox do. Each runs in the task of its drive for as long as it takes, and its result is
// acknowledged for it. The table in commands.cpp has a row for every code.
#pragma once

#include "mailbox.h"

namespace NLxc40 {

u32 runCommand(const Command& command);

// movecommands.cpp
u32 goPosition(const Command& command);
u32 goVector(const Command& command);
u32 goVelocity(const Command& command);
u32 doDCMD_goPositionJL(const Command& command);

// objectcommands.cpp
u32 setPulseDelay(const Command& command);
u32 setPulseMode(const Command& command);
u32 setPulseData(const Command& command);
u32 setPulseOutputMode(const Command& command);
u32 getEncoderState(const Command& command);
u32 readDriveObject(const Command& command);
u32 writeDriveObject(const Command& command);
u32 readVersionInfo(const Command& command);
i64 getVersion(int drive, int selector); // its two results in one number

// encoderemulation.cpp
u32 setUpEncoder(const Command& command);
u32 setUpEncoderV2(const Command& command);

// ethercatcommands.cpp
u32 getECatObject(const Command& command);
u32 setECatObject(const Command& command);
u32 doFocusControl(const Command& command);

} // namespace NLxc40
