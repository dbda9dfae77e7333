// What do eight drives in jerk-limited moves cost, with the oscilloscope on their set points? The whole controller runs
// on the simulated board. An empty cycle is the interrupt and the wake-ups of the two tasks. The cyclic lists must
// allocate nothing, lock nothing and make no system call.
// And how long does it take to plan a profile?
#include "CycleCost.h"
#include "Ratio.h"
#include "SimulatedMachine.h"
#include "cyclic.h"
#include "drive.h"
#include "fpga.h"
#include "jerkprofile.h"
#include "mathematics.h"
#include "ramp.h"
#include "realtime.h"
#include "scoperecord.h"
#include "scurve.h"

#include <benchmark/benchmark.h>

#include <dlfcn.h>
#include <pthread.h>
#include <sys/prctl.h>

namespace {

constexpr int cDrives = 8;
constexpr int cRounds = 10; // of an empty second and a busy one: the machine's mood changes

// --- What the lists must not do ---

thread_local bool isInLists = false;
std::atomic<int> allocations { 0 }, locks { 0 };
std::atomic<bool> areCallsWatched { false };
volatile char systemCalls = SYSCALL_DISPATCH_FILTER_ALLOW; // the kernel looks here; a blocked one ends the program

void beginLists()
{
    if (!areCallsWatched)
        areCallsWatched = prctl(PR_SET_SYSCALL_USER_DISPATCH, PR_SYS_DISPATCH_ON, 0, 0, &systemCalls) == 0;
    isInLists = true;
    systemCalls = SYSCALL_DISPATCH_FILTER_BLOCK;
    NFPGA::readFPGA();
}

void endLists()
{
    NFPGA::writeFPGA();
    systemCalls = SYSCALL_DISPATCH_FILTER_ALLOW;
    isInLists = false;
}

// The first function of a cycle, and the last.
void watchLists()
{
    Cyclic::deinstallRTFunction(NFPGA::readFPGA, Cyclic::eCycle_FpgaRead);
    Cyclic::deinstallRTFunction(NFPGA::writeFPGA, Cyclic::eCycle_FpgaWrite);
    Cyclic::installRTFunction(beginLists, Cyclic::eCycle_FpgaRead);
    Cyclic::installRTFunction(endLists, Cyclic::eCycle_FpgaWrite);
}

// --- The cycle ---

// It records for as long as it waits for its trigger, which never comes.
bool startOscilloscope()
{
    constexpr u32 cSetPoint = 0xD98;
    Machine::loadDictionary();
    auto& scope = *NShMem::findBlock<SCOPE::tsScopeBlock>(NShMem::eBlock_Scope);
    scope.command.CurveCount = cDrives;
    for (u8 drive = 0; drive < cDrives; ++drive)
        scope.command.trigger = scope.command.CURVES[drive] = { cSetPoint, 0, drive, 0 };
    scope.command.TRIGGER_CONDITION = SCOPE::eTrigger_Never;
    scope.STATE = SCOPE::eTS_Armed;
    RealTime::RT_sleepMS(500);
    return scope.STATE == SCOPE::eTS_WaitingForTrigger;
}

bool startMachine()
{
    Machine::prepare({}, cDrives);
    NCmdLine::sCmdLine.DebugLevel = 0;
    if (startModules() != 0)
        return false;
    watchLists();
    startCycle();
    RealTime::RT_sleepMS(100);
    for (int drive = 0; drive < cDrives; ++drive) {
        if (DV::DCMD_turnOn(drive) != 0)
            return false;
        DV::DCMD_setFlags(drive, TG::cDFR_IsCalibrated);
    }
    return startOscilloscope();
}

bool measureMoves(double target, Cost& cost)
{
    bool isGood = true;
    for (int drive = 0; drive < cDrives; ++drive)
        isGood &= DV::DCMD_startPositioningJL(drive, target, 100) == 0;
    cost.measureASecond();
    for (int drive = 0; drive < cDrives; ++drive)
        isGood &= DV::DCMD_isInPosition(drive) == 1;
    for (int drive = 0; drive < cDrives; ++drive)
        isGood &= DV::DCMD_waitInPosition(drive) == 0;
    return isGood;
}

// --- The planners ---

template<typename Planner>
void printPlanningTime(const char* what, Planner plan)
{
    constexpr i64 cTimes = 1'000'000;
    const i64 start = RealTime::RT_getTimeNS();
    for (i64 i = 0; i < cTimes; ++i)
        benchmark::DoNotOptimize(plan(i));
    std::printf("%-44s %8.0f ns\n", what, static_cast<double>(RealTime::RT_getTimeNS() - start) / cTimes);
}

void printPlanningTimes()
{
    constexpr i64 cVelocity = 1024 * cIncrement, cAcceleration = 13 * cIncrement, cJerk = cIncrement;
    const auto positioning = [](i64 increments) {
        return [=](i64 i) {
            return SCurve::plan(*SCurve::fitLimits(cVelocity + i, cAcceleration, cJerk), increments * cIncrement);
        };
    };
    printPlanningTime("planning a short positioning", positioning(1000));
    printPlanningTime("a medium one", positioning(50'000));
    printPlanningTime("a long one", positioning(1'000'000));
    printPlanningTime("a velocity move", [](i64 i) { return Ramp::forMove(cVelocity + i, cAcceleration, cJerk); });
    printPlanningTime("a stop", [](i64 i) { return Ramp::forStop(cVelocity + i, cAcceleration, cJerk); });
    printPlanningTime("a jerk-limited positioning", [](i64 i) {
        return JerkProfile::planFromRest(static_cast<double>(i) / 50'000, { 200, 5000, 800'000 });
    });
}

} // namespace

extern "C" {

void* __libc_malloc(size_t size);

__attribute__((visibility("default"))) void* malloc(size_t size) noexcept
{
    if (isInLists)
        ++allocations;
    return __libc_malloc(size);
}

__attribute__((visibility("default"))) int pthread_mutex_lock(pthread_mutex_t* mutex) noexcept
{
    static const auto lock = reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_NEXT, "pthread_mutex_lock"));
    if (isInLists)
        ++locks;
    return lock(mutex);
}

} // extern "C"

int main()
{
    bool isGood = startMachine();
    Cost empty, busy;
    for (int round = 0; round < cRounds && isGood; ++round) {
        TG::psMachineData->MachineState = 0;
        empty.measureASecond();
        TG::psMachineData->MachineState = 1;
        isGood = measureMoves(round % 2 == 0 ? -65 : 55, busy);
    }
    StartStop::DoShutDown();
    if (!isGood)
        giveUp("The drives don't move, or the oscilloscope doesn't record.");

    const double emptyCycle = empty.microseconds(empty.allTasks);
    const double lists = busy.microseconds(busy.cyclicTask) - empty.microseconds(empty.cyclicTask);
    reportRatio({ "the lists, 8 moving drives, 8 curves", lists }, { "an empty cycle", emptyCycle }, "us", 1);
    const Figure cycles = { "cycles", static_cast<double>(busy.cycles) };
    reportRatio({ "allocations in the lists", static_cast<double>(allocations) }, cycles, "", 0);
    reportRatio({ "locks in the lists", static_cast<double>(locks) }, cycles, "", 0);
    std::puts(areCallsWatched ? "no system call in the lists" : "system calls can't be watched on this kernel");
    printPlanningTimes();
}
