// A stopwatch on the processor's time-stamp counter: a few nanoseconds a reading, no system call.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT CBenchmarkTimer
{
public:
    void start();
    double elapsed() const; // in ticks since start()

    // Measured at the first call, which takes 100 ms.
    static double ticksPerUs();

private:
    u64 mStart = 0;
};
