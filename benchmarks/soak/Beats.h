// Counts the cycles that the controller misses, and the beats that a bare timer task misses on the same processor.
#pragma once

#include "z7tRealtime.h"

class Beats
{
public:
    Beats();
    ~Beats() { rt_task_delete(&mTask); }
    Beats(const Beats&) = delete;
    Beats& operator=(const Beats&) = delete;

    void stopAndReport();

private:
    struct Count {
        u64 time = 0; // ns
        i64 cycles = 0;
        i64 timerRuns = 0;
    };

    [[noreturn]] void run();

    RtTask mTask;
    Count mFirst, mLast; // when the controller's sign of life changed
};
