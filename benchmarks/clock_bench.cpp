// How much faster than the real clock is the driven one? A board's beat of 500 µs wakes 17 tasks that have nothing to do.
#include "Ratio.h"
#include "z7tRealtime.h"

#include <chrono>
#include <cstdio>
#include <string>

namespace {

constexpr int cTasks = 18;
constexpr u64 cPeriod = 500'000; // ns
constexpr u64 cSeconds = 1000;

RtSemaphore cycle;
u64 turns = 0;

void beat(void*)
{
    for (;; ++turns) {
        rt_task_sleep(cPeriod);
        rt_sem_broadcast(&cycle);
    }
}

void follow(void*)
{
    for (;; ++turns)
        rt_sem_p(&cycle, cRT_Infinite);
}

} // namespace

int main()
{
    rt_sim_drive_clock();
    rt_sem_create(&cycle, "cycle", 0, cRT_WaitFifo);
    for (int i = 0; i < cTasks; ++i) {
        RtTask task;
        rt_task_create(&task, std::to_string(i).c_str(), 0, i < 4 ? 50 - 10 * i : 10, 0);
        rt_task_start(&task, i == 0 ? beat : follow, nullptr);
    }
    const auto start = std::chrono::steady_clock::now();
    rt_task_sleep(cSeconds * 1'000'000'000);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    std::printf("%.0f ns a turn\n", seconds * 1e9 / static_cast<double>(turns));
    reportRatio({ "the driven clock, 18 idle tasks", seconds }, { "the real clock", cSeconds }, "s", {});
}
