// From floating point to whole numbers, for values from files and hosts: a plain cast is undefined beyond the limits.
#pragma once

#include <cmath>
#include <limits>

// Cuts the fraction off. What doesn't fit ends at the limits of T, and what is no number gives 0.
template<typename T>
T saturated(long double value)
{
    using Limits = std::numeric_limits<T>;
    if (std::isnan(value))
        return 0;
    if (value <= static_cast<long double>(Limits::min()))
        return Limits::min();
    if (value >= static_cast<long double>(Limits::max()))
        return Limits::max();
    return static_cast<T>(value);
}
