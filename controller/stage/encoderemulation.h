// A drive can send a pulse for every pixel that its axis passes, and the scanner cards count these. Here that is set up.
//
// For the drive's task. The result is 0, or the first error of the drive.
#pragma once

#include "driveroutines.h"
#include "initpar.h"

namespace NLxc40 {

// Positions are in 100 nm, and `PIXEL_RESOLUTION` units of a pixel size make as much.

// Whether the drive can count such pixels, and takes what the parameters say of its pulses.
bool canCountPixels(u16 drive, i32 pixelSize);

// Lays a grid of such pixels over an area and moves the drive in front of it.
u32 setEncoderEmulation_Mode0(u16 drive, i32 pixelSize, i32 areaStart, i32 areaEnd, EMachineStop machineStop);

// Around a move to the drive's `TargetPosition`; they do nothing while the emulation is off.
void clearEncoderRemainder(u16 drive, const char* message);
void setEncoderParameter(u16 drive);             // the direction of counting, when an area is set up
void reportEncoder(u16 drive, const char* move); // state and remainder become the results of the command

} // namespace NLxc40
