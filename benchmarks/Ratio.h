// What a benchmark has found. ./bench makes its table of these lines, and leaves all other output in a log.
#pragma once

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>

struct Figure {
    std::string name;
    double value;
};

inline std::string textOf(const Figure& figure, const char* unit)
{
    char value[32];
    std::snprintf(value, sizeof value, figure.value < 100 ? "%.3g" : "%.0f", figure.value);
    return figure.name + '\t' + value + (*unit ? " " : "") + unit;
}

// Both figures are in `unit`. Without a limit the ratio is only shown.
inline void reportRatio(const Figure& measured, const Figure& against, const char* unit, std::optional<double> limit)
{
    const double ratio = measured.value == 0 ? 0 : measured.value / against.value;
    char limitText[16] = "-";
    if (limit)
        std::snprintf(limitText, sizeof limitText, "%g", *limit);
    const bool isOver = limit && !(ratio <= *limit); // also what is no number
    // In one piece and on a line of its own: the controller's tasks print meanwhile, and don't end their lines.
    std::printf("\nratio\t%s\t%s\t%.3g\t%s\t%s\n", textOf(measured, unit).c_str(), textOf(against, unit).c_str(), ratio,
                limitText, isOver ? "OVER" : "");
    std::fflush(stdout);
}

// For a limit that is a time or a size.
inline void reportBound(const Figure& measured, double bound, const char* unit)
{
    reportRatio(measured, { "its bound", bound }, unit, 1);
}

// Work that went wrong has no speed. After SkipWithError() the program would end as if all were well.
[[noreturn]] inline void giveUp(const char* reason)
{
    std::printf("\n%s\n", reason);
    std::fflush(stdout);
    std::_Exit(EXIT_FAILURE);
}
