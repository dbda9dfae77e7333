// The lines of the dictionary: errors are written for the people who watch the machine, traces only for a log that
// asks for them.
#pragma once

class ICLogfile;

// To standard output, to the system log and, when there is one, to the log object, whose limit then holds for all three.
[[gnu::format(printf, 2, 3)]] void reportError(ICLogfile* log, const char* format, ...);

// To the log object alone, when it traces the mask.
[[gnu::format(printf, 3, 4)]] void trace(ICLogfile* log, unsigned mask, const char* format, ...);
