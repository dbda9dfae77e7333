// The cyclic and the non-cyclic task, run cycle by cycle by hand.
#include "commandline.h"
#include "cyclic.h"
#include "errorcodes.h"
#include "fpga.h"
#include "noncyclic.h"
#include "realtime.h"
#include "target.h"
#include "z7tShm.h"

#include <gtest/gtest.h>

#include <string>

namespace {

constexpr int cLine = 9;
constexpr u64 cUs = 1000;

TG::tsMachineData machine {};
NFPGA::tsFPGA fpga {};

std::string calls;
template<char name>
void call()
{
    calls += name;
}

struct Cycle : testing::Test {
    void SetUp() override
    {
        rt_sim_drive_clock();
        ASSERT_EQ(RealTime::initModule(nullptr), 0u);
        shmMu_initialize("GLOBAL", 4096, 0);
        TG::psMachineData = &machine;
        NFPGA::psFPGA = &fpga;
        NCmdLine::sCmdLine.InterruptNumber = cLine;
    }
    // Starts the tasks and lets them reach their first wait.
    void start()
    {
        ASSERT_EQ(Cyclic::initModule(nullptr), 0u);
        ASSERT_EQ(NCyclic::initModule(nullptr), 0u);
        rt_task_sleep(0);
        machine.MachineState = 1;
    }
    // One interrupt, and everything that it sets going at that moment.
    std::string cycle()
    {
        calls.clear();
        rt_sim_raise_interrupt(cLine);
        rt_task_sleep(0);
        return calls;
    }
};

Cyclic::te_cycle_function_id list(int number)
{
    return static_cast<Cyclic::te_cycle_function_id>(number);
}
NCyclic::te_ncycle_function_id slot(int number)
{
    return static_cast<NCyclic::te_ncycle_function_id>(number);
}

} // namespace

TEST_F(Cycle, RunsTheListsInOrderOnceTheMachineIsReady)
{
    Cyclic::installRTFunction(call<'r'>, list(0)); // the exchange with the board installs these before the tasks start
    Cyclic::installRTFunction(call<'-'>, list(0));
    Cyclic::installRTFunction(call<'w'>, list(1));
    start();
    Cyclic::installRTFunction(call<'c'>, list(12));
    Cyclic::installRTFunction(call<'a'>, list(2));
    Cyclic::installRTFunction(call<'b'>, list(2));
    Cyclic::installRTFunction(call<'-'>, list(13));
    Cyclic::installRTFunction(call<'-'>, list(-1));
    NCyclic::installNRTFunction(call<'2'>, slot(8));
    NCyclic::installNRTFunction(call<'1'>, slot(0));
    NCyclic::installNRTFunction(call<'-'>, slot(9));

    machine.MachineState = 0;
    EXPECT_EQ(cycle(), "");
    machine.MachineState = 1;
    EXPECT_EQ(cycle(), "rabcw12");
    NCyclic::deinstallNRTFunction(call<'1'>, slot(0));
    EXPECT_EQ(cycle(), "rabcw2");
}

TEST_F(Cycle, KeepsTheListsWithoutGaps)
{
    start();
    for (auto function : { call<'a'>, call<'b'>, call<'c'>, call<'d'>, call<'e'> })
        Cyclic::installRTFunction(function, list(9));
    EXPECT_EQ(cycle(), "abcde");
    Cyclic::installRTFunction(call<'f'>, list(9));
    EXPECT_EQ(cycle(), "abcdf") << "a full list loses its last function";
    Cyclic::deinstallRTFunction(call<'b'>, list(9));
    Cyclic::deinstallRTFunction(call<'x'>, list(9));
    EXPECT_EQ(cycle(), "acdf");
    Cyclic::deinstallRTFunction(call<'f'>, list(9));
    Cyclic::installRTFunction(call<'a'>, list(9));
    EXPECT_EQ(cycle(), "acda");
}

TEST_F(Cycle, MeasuresTheBeatOfTheInterrupt)
{
    start();
    cycle();
    machine.TimingState = 0;
    machine.ISR_CycleTime_Deviation_Max = 0;
    const struct {
        u64 period;
        int deviation, max;
    } beats[] = { { 500, 0, 0 }, { 520, 20, 20 }, { 490, -10, 20 } };
    for (const auto& beat : beats) {
        rt_task_sleep(beat.period * cUs);
        cycle();
        EXPECT_EQ(machine.ISR_CycleTime_Deviation, beat.deviation);
        EXPECT_EQ(machine.ISR_CycleTime_Deviation_Max, beat.max);
    }
    EXPECT_EQ(machine.TimingState, 0);
}

TEST_F(Cycle, NoticesACycleThatTakesTooLong)
{
    start();
    cycle();
    EXPECT_EQ(machine.TimingState, 2) << "the first pass comes without an interrupt";
    machine.TimingState = 0;
    Cyclic::installRTFunction([] { rt_task_sleep(600 * cUs); }, list(5));
    cycle();
    rt_task_sleep(500 * cUs);
    cycle();
    EXPECT_EQ(machine.TimingState, 1);
    rt_task_sleep(500 * cUs);
    cycle();
    EXPECT_EQ(machine.TimingState, 3) << "the interrupt before has woken nobody";
    EXPECT_EQ(machine.CyclicTask_RunTime, 600);
}

TEST_F(Cycle, GivesTheNextCycleAwayWhenANonCyclicPassTakesLong)
{
    start();
    static u64 work = 0;
    NCyclic::installNRTFunction(
        [] {
            calls += 'n';
            rt_task_sleep(work);
        },
        slot(3));
    const auto passesInTwelveCycles = [&] {
        std::string passes;
        for (int i = 0; i < 12; ++i) {
            passes += cycle();
            rt_task_sleep(500 * cUs);
        }
        return passes.size();
    };
    work = 80 * cUs;
    EXPECT_EQ(passesInTwelveCycles(), 12u);
    work = 150 * cUs;
    EXPECT_EQ(passesInTwelveCycles(), 6u);
}

TEST_F(Cycle, GoesOnSlowlyWithoutInterrupts)
{
    start();
    const u32 before = Cyclic::CycleCounter;
    rt_task_sleep(1'000'000 * cUs);
    EXPECT_EQ(Cyclic::CycleCounter - before, 10u);
}

TEST_F(Cycle, DoesNotStartWithoutWhatItNeeds)
{
    NCmdLine::sCmdLine.InterruptNumber = 0x100;
    EXPECT_EQ(Cyclic::initModule(nullptr), u32 { eERR_InstallIsr }) << "its low 8 bits name no line";
    NCmdLine::sCmdLine.InterruptNumber = cLine;

    const auto sleepLong = [](void*) { RealTime::RT_sleepMS(60'000); };
    for (int i = 0; i < 16; ++i)
        RealTime::RT_createThread(std::to_string(i).c_str(), 10, false, false, sleepLong, nullptr, false, true);
    EXPECT_EQ(Cyclic::initModule(nullptr), u32 { eERR_TaskCreate });
    EXPECT_EQ(NCyclic::initModule(nullptr), u32 { eERR_TaskCreate });

    shm_remove("GLOBAL");
    EXPECT_EQ(Cyclic::initModule(nullptr), u32 { eERR_ShmNotFound });
}
