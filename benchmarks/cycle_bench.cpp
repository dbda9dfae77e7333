// How long after the interrupt does the cyclic task run? 20,000 cycles of 500 µs, and at the same time on the same
// machine what cyclictest measures for a single wake-up by a timer. Ours takes two: interrupt task, then cyclic task.
#include "Ratio.h"
#include "driveunits.h"
#include "realtime.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

namespace {

constexpr int cLine = 9;
constexpr int cCycles = 20'000;

std::atomic<u64> interruptTime { 0 }; // of the oldest interrupt that the handler hasn't seen yet
std::atomic<u64> cycleTime { 0 };     // of the interrupt that began the cycle
std::vector<u64> delays;
std::atomic<bool> isDone { false };

void raiseInterrupts(void*)
{
    for (u64 next = rt_timer_read();;) {
        rt_sim_sleep_until(next += cCycleTime);
        u64 none = 0;
        interruptTime.compare_exchange_strong(none, rt_timer_read());
        rt_sim_raise_interrupt(cLine);
    }
}

void wakeTasks()
{
    if (const u64 time = interruptTime.exchange(0))
        cycleTime = time;
    RealTime::RT_wakeUp(RealTime::cCyclicSemaphor);
    RealTime::RT_wakeUp(RealTime::cNonCyclicSemaphor);
}

void measureCycles(void*)
{
    while (delays.size() < cCycles) {
        RealTime::RT_waitNextRTCycle();
        const u64 begin = cycleTime;
        delays.push_back(rt_timer_read() - begin);
    }
    isDone = true;
}

double microseconds(double part)
{
    return static_cast<double>(delays[static_cast<size_t>(part * (cCycles - 1))]) / 1000;
}

struct Reference {
    double average = 0, max = 0; // µs
};

Reference readCyclictest(std::FILE* output)
{
    Reference result;
    char line[256];
    while (std::fgets(line, sizeof line, output) != nullptr) {
        const std::string text = line;
        const size_t average = text.find("Avg:"), max = text.find("Max:");
        if (average == std::string::npos || max == std::string::npos)
            continue;
        result.average = std::atof(line + average + 4) / 1000;
        result.max = std::atof(line + max + 4) / 1000;
    }
    return result;
}

} // namespace

int main()
{
    if (RealTime::initModule(nullptr) != 0)
        return 1;
    delays.reserve(cCycles);
    std::FILE* cyclictest = popen("cyclictest -m -p80 -i500 -l20000 -q -N", "r");

    RealTime::RT_installISR("T_ISR", wakeTasks, cLine);
    RealTime::RT_createThread("T_CYC", 40, true, true, measureCycles, nullptr, false, true);
    RtTask board;
    rt_task_create(&board, "board", 0, 99, 0);
    rt_task_start(&board, raiseInterrupts, nullptr);
    while (!isDone)
        RealTime::RT_sleepMS(100);
    rt_task_delete(&board);

    const Reference reference = readCyclictest(cyclictest);
    pclose(cyclictest);
    if (reference.average == 0)
        giveUp("cyclictest has measured nothing.");
    std::sort(delays.begin(), delays.end());
    std::printf("                                     median   99.9 %%      max   [us]\n");
    std::printf("interrupt to cyclic task           %8.1f %8.1f %8.1f\n", microseconds(0.5), microseconds(0.999),
                microseconds(1));
    std::printf("                                    average               max\n");
    std::printf("cyclictest -m -p80 -i500           %8.1f          %8.1f\n", reference.average, reference.max);
    reportRatio({ "interrupt to cyclic task, median", microseconds(0.5) }, { "cyclictest, average", reference.average },
                "us", 2);
}
