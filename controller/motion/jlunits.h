// The jerk-limited positioning thinks in millimetres and seconds, all the rest in increments and samples.
#pragma once

#include "driveunits.h"

namespace JLUnits {

constexpr double cSample = 1.0 / cCyclesPerSecond; // s

// What one step of a 32.32 value is worth.
constexpr double cPosition = 2.3283064365386964e-14; // mm
constexpr double cVelocity = 4.656612873077393e-11;  // mm/s
constexpr double cAcceleration = 400 * 0x1p-32;      // mm/s²
constexpr double cJerk = 800'000 * 0x1p-32;          // mm/s³

} // namespace JLUnits
