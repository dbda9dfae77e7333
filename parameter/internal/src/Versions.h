// Versions of files. Only the major number tells whether a file can be read.
#pragma once

#include <optional>

#include "CStr.h"

constexpr u32 cFirstFileVersion = 0x10000; // 1.000

// No answer when one of the texts is no version.
inline std::optional<bool> haveSameMajorNumber(const QString& one, const QString& other)
{
    u32 first = 0;
    u32 second = 0;
    if (!CStr::stringToRevision(one, first) || !CStr::stringToRevision(other, second))
        return std::nullopt;
    return first >> 16 == second >> 16;
}
