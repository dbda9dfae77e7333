// The plain number types of the system, their names and limits.
#pragma once

#include <limits>

using u8 = unsigned char;
using u16 = unsigned short;
using u32 = unsigned int;
using u64 = unsigned long long; // the same type as quint64
using i8 = signed char;
using i16 = short;
using i32 = int;
using i64 = long long;

namespace NTypes {

using u8 = ::u8;
using u16 = ::u16;
using u32 = ::u32;
using u64 = ::u64;
using i8 = ::i8;
using i16 = ::i16;
using i32 = ::i32;
using i64 = ::i64;

// Data types as they are numbered in files and records; the storage units of NUnits.h have the same numbers.
enum ETypes : i32 { eNone, eU8, eI8, eU16, eI16, eU32, eI32, eF32, eU64, eI64, eF64 };

constexpr u8 U8_MIN = 0;
constexpr u8 U8_MAX = std::numeric_limits<u8>::max();
constexpr u16 U16_MIN = 0;
constexpr u16 U16_MAX = std::numeric_limits<u16>::max();
constexpr u32 U32_MIN = 0;
constexpr u32 U32_MAX = std::numeric_limits<u32>::max();
constexpr u64 U64_MIN = 0;
constexpr u64 U64_MAX = std::numeric_limits<u64>::max();
constexpr i8 I8_MIN = std::numeric_limits<i8>::min();
constexpr i8 I8_MAX = std::numeric_limits<i8>::max();
constexpr i16 I16_MIN = std::numeric_limits<i16>::min();
constexpr i16 I16_MAX = std::numeric_limits<i16>::max();
constexpr i32 I32_MIN = std::numeric_limits<i32>::min();
constexpr i32 I32_MAX = std::numeric_limits<i32>::max();
constexpr i64 I64_MIN = std::numeric_limits<i64>::min();
constexpr i64 I64_MAX = std::numeric_limits<i64>::max();

} // namespace NTypes
