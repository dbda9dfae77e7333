#include "CBenchmarkTimer.h"

#include <chrono>
#include <thread>

#include <x86intrin.h>

void CBenchmarkTimer::start()
{
    mStart = __rdtsc();
}

double CBenchmarkTimer::elapsed() const
{
    return static_cast<double>(__rdtsc() - mStart);
}

double CBenchmarkTimer::ticksPerUs()
{
    static const double cTicks = [] {
        using namespace std::chrono;
        const auto begin = steady_clock::now();
        CBenchmarkTimer timer;
        timer.start();
        std::this_thread::sleep_for(milliseconds(100));
        // Divided by the time that really passed: a busy machine wakes us late.
        return timer.elapsed() / duration<double, std::micro>(steady_clock::now() - begin).count();
    }();
    return cTicks;
}
