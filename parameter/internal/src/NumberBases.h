// The bases in which CStr and CDomDoc read the numbers of parameter files.
#pragma once

constexpr int cByPrefix = 0; // 0x1f, 037, 31
constexpr int cDecimal = 10;
