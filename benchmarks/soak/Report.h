// What the soak tells, from any thread. Standard output itself is left to the chatter of the machine interface library.
#pragma once

#include <QString>

#include <atomic>
#include <cstdio>
#include <unistd.h>

class Report
{
public:
    static void say(const QString& line)
    {
        std::fprintf(mOutput, "%s\n", qPrintable(line));
        std::fflush(mOutput);
    }

    // A line that is said either way.
    static void judge(bool holds, const QString& line)
    {
        mFailures += !holds;
        say((holds ? "ok      " : "FAILED  ") + line);
    }

    static void complain(const QString& line)
    {
        if (++mFailures <= mcMostComplaints)
            say("FAILED  " + line);
    }

    static int failures() { return mFailures; }

private:
    static constexpr int mcMostComplaints = 50;
    static inline std::FILE* const mOutput = fdopen(dup(STDOUT_FILENO), "w");
    static inline std::atomic<int> mFailures { 0 };
};
