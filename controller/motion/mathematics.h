// Arithmetic for 32.32 fixed-point values that may be anything, since other processes write to the drive records.
//
// This wing is compiled with -fwrapv, so sums and products wrap. What could still trap or be undefined is done here.
// All take their arguments by value: the fields of the records lie at odd addresses.
#pragma once

#include "driveunits.h"
#include "saturated.h"

__extension__ using i128 = __int128;

constexpr i64 even(i64 value)
{
    return value & ~1LL;
}

constexpr i64 magnitude(i64 value)
{
    return value < 0 ? -value : value;
}

constexpr i64 smaller(i64 a, i64 b)
{
    return a < b ? a : b;
}

constexpr i64 larger(i64 a, i64 b)
{
    return a < b ? b : a;
}

// Toward zero; 0 for a divisor of 0.
constexpr i64 divide(i64 dividend, i64 divisor)
{
    return divisor == 0 ? 0 : divisor == -1 ? -dividend : dividend / divisor;
}

constexpr i64 limited(i128 value)
{
    return value > NTypes::I64_MAX    ? NTypes::I64_MAX
           : value < -NTypes::I64_MAX ? -NTypes::I64_MAX
                                      : static_cast<i64>(value);
}

constexpr bool fitsFixedPoint(double value) // false for NaN
{
    return value > -0x1p63 && value < 0x1p63;
}

// The square root, rounded down.
u64 root_2_64_3(u64 x);
