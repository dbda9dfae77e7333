// How long the processor works on something: other programs on the machine change that far less than the clock time.
#pragma once

#include <ctime>

template<typename Work>
double processorSeconds(Work&& work)
{
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}
