// The processor time that the three tasks of the cycle use, in a controller that runs on the real clock.
#pragma once

#include "cyclic.h"
#include "realtime.h"

#include <cstring>

inline i64 processorTimeOf(const char* task)
{
    for (u16 slot = 0; slot < RealTime::getNoOfThreads(); ++slot)
        if (std::strcmp(RealTime::getNameOfThread(slot), task) == 0)
            return RealTime::getProcessedTime(slot);
    return 0;
}

struct Cost {
    i64 cyclicTask = 0, allTasks = 0, cycles = 0; // ns

    void count(int sign)
    {
        const i64 cyclic = processorTimeOf("T_CYC");
        cyclicTask += sign * cyclic;
        allTasks += sign * (cyclic + processorTimeOf("T_ISR") + processorTimeOf("T_NCY"));
        cycles += sign * i64 { Cyclic::CycleCounter };
    }
    void measureASecond()
    {
        count(-1);
        RealTime::RT_sleepMS(1000);
        count(+1);
    }
    double microseconds(i64 time) const { return static_cast<double>(time) / 1000 / static_cast<double>(cycles); }
};
