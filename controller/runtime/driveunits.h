// The controller's own measures: time is counted in cycles, length in increments of 0.1 µm.
//
// A position is increments as a 32.32 fixed-point number. A velocity is the same in a cycle (a "sample"), an acceleration
// in a cycle², a jerk in a cycle³.
#pragma once

#include "NTypes.h"
#include "saturated.h"

constexpr u32 cCycleTime = 500'000; // ns
constexpr i32 cCyclesPerSecond = 1'000'000'000 / cCycleTime;

constexpr i32 cIncrementsInMillimetre = 10'000; // unless the stage's P_FACTOR makes them finer

// As 32.32 values
constexpr i64 cIncrement = 1LL << 32;
constexpr i64 cOneMillimetre = cIncrementsInMillimetre * cIncrement;
constexpr i64 cOneMillimetrePerSecond = cOneMillimetre / cCyclesPerSecond;

constexpr i64 wholeIncrements(i64 value) // rounded down
{
    return value >> 32;
}

// From floating point, in steps of 2^-32 increments. What is meant to be a whole increment becomes one: the drives cut
// fractions off, and would stand an increment short for a wrong last bit.
inline i64 nearestPosition(double steps)
{
    constexpr i64 cNoise = 0x8000; // less than the bus carries
    const i64 position = saturated<i64>(steps + 0.5);
    const i64 whole = saturated<i64>(static_cast<long double>(position) + cNoise) & -cIncrement;
    return position - whole < cNoise ? whole : position;
}

// For traces, which show the two halves of such a value apart.
constexpr u32 upperHalf(i64 value)
{
    return static_cast<u32>(wholeIncrements(value));
}

constexpr u32 lowerHalf(i64 value)
{
    return static_cast<u32>(value);
}
