// The plain number types of the system, their names and limits.
#pragma once

#include <cstdint>

using u8 = unsigned char;
using u16 = unsigned short;
using u32 = unsigned int;
using u64 = unsigned long long; // the same type as quint64
using i8 = signed char;
using i16 = short;
using i32 = int;
using i64 = long long;
