// Keeps the program in memory, so that no task ever waits for the disk.
#pragma once

namespace RealTime {

// All that the process has and will get. False, with errno set, when it may not.
bool lockMemory();

} // namespace RealTime
