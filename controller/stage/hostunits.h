// From the host's units (100 nm, seconds) to those of a drive, by the factors of its parameters.
#pragma once

#include "NTypes.h"

#include <optional>

class QString;

namespace NLxc40 {

constexpr double cHostUnitsInMillimetre = 10'000;

// None for a length that doesn't fit: cut to size, it would be a valid place somewhere else.
std::optional<i32> toIncrements(u16 drive, i32 length);
std::optional<i64> toPosition(u16 drive, i32 position);

// What doesn't fit becomes the largest value, which the drive's limits then refuse.
i64 toVelocity(u16 drive, i32 velocity);
i64 toAcceleration(u16 drive, i32 acceleration);
i64 toJerk(u16 drive, i32 jerk);

// By one of the scales in the head of the mailbox.
i64 scaled(i64 value, u8 percent);

i32 toHostPosition(u16 drive, i64 position);

// A length in the user's unit, in increments. 0 unless `ok` is true before and after.
double getValue(int drive, const QString& text, bool& ok);

} // namespace NLxc40
