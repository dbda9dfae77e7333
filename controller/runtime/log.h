// Messages from real-time tasks: handed over through memory, printed and written by threads that may wait.
#pragma once

#include "NTypes.h"

namespace Log {

constexpr u16 cNewLine = 0x4000;
constexpr u16 cNewLineWithTime = 0x8000;

u32 initModule(void*);
void closeModule();

// To standard output. From any task, never waits; what doesn't fit is dropped.
void writeRT(const void* data, u16 length);

// Formats a trace line and writes it when one of the `groups` (bits of the debug level) is switched on. From any task;
// a line holds at most 511 characters.
void trace(u64 groups, const char* format, ...) __attribute__((format(printf, 2, 3)));

// To the log file. Main thread only.
void log(u16 flags, const char* text);

} // namespace Log
