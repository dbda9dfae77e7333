// What the commands of the mailbox do. Each runs in the task of its drive for as long as it takes, and its result is
// acknowledged for it. The table in commands.cpp has a row for every code.
#pragma once

#include "mailbox.h"

namespace NLxc40 {

u32 runCommand(const Command& command);

constexpr i32 cOn = 1; // P1 of setGantryMode and setGearMode; all else is off

// setupcommands.cpp
u32 doHoming(const Command& command);
u32 doPowerOn(const Command& command);
u32 doPowerOff(const Command& command);
u32 resetFault(const Command& command);
u32 setPositionLimits(const Command& command);
u32 setVelocity(const Command& command);
u32 setAcceleration(const Command& command);
u32 setJerk(const Command& command);
u32 setPositionWindow(const Command& command);
u32 setCalOffset(const Command& command);
u32 setScannerFrequency(const Command& command);
u32 setFocusLimits(const Command& command);
u32 transferCompensationTable(const Command& command);
u32 setGearMode(const Command& command);

// gantry.cpp
u32 setGantryMode(const Command& command);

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

// encoderemulation.cpp
u32 setUpEncoder(const Command& command);
u32 setUpEncoderV2(const Command& command);

// ethercatcommands.cpp
u32 getECatObject(const Command& command);
u32 setECatObject(const Command& command);
u32 doFocusControl(const Command& command);

} // namespace NLxc40
