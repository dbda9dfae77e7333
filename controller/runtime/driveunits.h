// The controller's own measures: time is counted in cycles, length in increments of 0.1 µm.
//
// A position is increments as a 32.32 fixed-point number. A velocity is the same in a cycle (a "sample"), an acceleration
// in a cycle², a jerk in a cycle³.
#pragma once

#include "NTypes.h"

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

// For traces, which show the two halves of such a value apart.
constexpr u32 upperHalf(i64 value)
{
    return static_cast<u32>(wholeIncrements(value));
}

constexpr u32 lowerHalf(i64 value)
{
    return static_cast<u32>(value);
}
