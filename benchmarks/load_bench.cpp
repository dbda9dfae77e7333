// Does the controller keep its beat while the rest of the machine is busy? Its tasks run on the simulated board, a
// minute with nothing else to do and a minute with load on every other core. A number as argument: so many seconds each.
#include "Load.h"
#include "Ratio.h"
#include "cyclic.h"
#include "machinerecords.h"
#include "noncyclic.h"
#include "qn047100001.h"
#include "realtime.h"
#include "shmem.h"
#include "startstop.h"
#include "target.h"
#include "zfbus4.h"
#include "z7tShm.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr i64 cPeriod = 500'000; // ns
constexpr i64 cSecond = 1'000'000'000;

// --- Controller ---

bool startController()
{
    static TG::tsMachineData machine;
    machine.MachineState = 1;
    TG::psMachineData = &machine;
    shmMu_initialize(NShMem::cSHM_GlobalMemoryName, 4096, 0);
    void* driveBus = shmMu_initialize(NShMem::cSHM_ZF4MemoryName, 1 << 15, 0);
    for (const u32 id :
         { NZfbus4::eBlock_DriveOut, NZfbus4::eBlock_DriveIn, NZfbus4::eBlock_IoIn, NZfbus4::eBlock_IoOut })
        shmMu_allocBlock(driveBus, id, 4096);

    for (const auto start : { RealTime::initModule, QN47100001::initModule, NZfbus4::initModule, Cyclic::initModule,
                              NCyclic::initModule }) {
        if (start(nullptr) != 0)
            return false;
    }
    Cyclic::enableCyclicTaskListExecution(true);
    RealTime::RT_sleepMS(100);
    return true;
}

// --- Measurement ---

// One task that shall run every 500 µs and counts how often it does. Only the task itself writes, until it is done.
class Beat
{
public:
    void start(i64 duration)
    {
        mDuration = duration;
        mRuns = mLongestDelay = 0;
        mIsRunning = true;
    }
    void count()
    {
        if (!mIsRunning)
            return;
        const i64 now = RealTime::RT_getTimeNS();
        if (mRuns++ == 0)
            mFirst = mLast = now - cPeriod;
        mLongestDelay = std::max(mLongestDelay, now - mLast - cPeriod);
        mLast = now;
        mIsRunning = now - mFirst < mDuration;
    }
    void waitForEnd() const
    {
        while (mIsRunning)
            RealTime::RT_sleepMS(10);
    }
    i64 missed() const { return (mLast - mFirst + cPeriod / 2) / cPeriod - mRuns; }
    void print(const char* title) const
    {
        std::printf("%-28s %10lld %10lld %15.1f", title, mRuns, missed(), static_cast<double>(mLongestDelay) / 1000);
    }

private:
    std::atomic<bool> mIsRunning { false };
    i64 mDuration = 0;
    i64 mFirst = 0, mLast = 0; // ns
    i64 mRuns = 0;
    i64 mLongestDelay = 0;
};

Beat cycle; // of the controller
Beat timer; // of a task that does nothing else: what the machine itself misses

void countCycle()
{
    cycle.count();
}

void runTimer(void*)
{
    for (u64 next = rt_timer_read();;) {
        next += ((rt_timer_read() - next) / cPeriod + 1) * cPeriod;
        rt_sim_sleep_until(next);
        timer.count();
    }
}

i64 processorTime() // of the interrupt, cyclic and non-cyclic task
{
    i64 sum = 0;
    for (u16 slot = 0; slot < RealTime::getNoOfThreads(); ++slot)
        sum += RealTime::getProcessedTime(slot);
    return sum;
}

void measure(const char* title, i64 seconds)
{
    const i64 timeBefore = processorTime();
    const u32 interruptsBefore = Cyclic::IntCounter;
    cycle.start(seconds * cSecond);
    timer.start(seconds * cSecond);
    cycle.waitForEnd();
    timer.waitForEnd();
    const i64 time = processorTime() - timeBefore;
    const u32 interrupts = Cyclic::IntCounter - interruptsBefore;

    cycle.print(title);
    std::printf(" %20.1f\n", static_cast<double>(time) / interrupts / 1000);
    timer.print("  a bare timer meanwhile");
    reportRatio({ std::string("missed, ") + title, static_cast<double>(cycle.missed()) },
                { "by a bare timer", static_cast<double>(timer.missed()) }, "beats", {});
}

} // namespace

int main(int argc, char** argv)
{
    const i64 seconds = std::max(argc > 1 ? std::atoi(argv[1]) : 60, 1);
    Load load; // before there are threads
    if (!startController())
        giveUp("The controller's tasks can't be started.");
    Cyclic::installRTFunction(countCycle, Cyclic::eCycle_Application);
    RtTask timerTask;
    rt_task_create(&timerTask, "timer", 0, 99, 0);
    rt_task_start(&timerTask, runTimer, nullptr);

    std::printf("%-28s %10s %10s %15s %20s\n", "", "cycles", "missed", "longest delay", "processor time");
    std::printf("%-28s %10s %10s %15s %20s\n", "", "", "", "[us]", "per cycle [us]");
    measure("nothing else to do", seconds);
    load.start();
    char title[32];
    std::snprintf(title, sizeof title, "load on %d other cores", load.cores());
    measure(title, seconds);
    StartStop::DoShutDown();
}
