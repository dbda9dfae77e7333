// The cycle of the controller, nominally 500 µs:
//
//   interrupt   |____________________________________|______
//   handler     |# acknowledge, statistics, wake-ups  |#
//   cyclic task |  ##### lists 0, 2 .. 12, 1          |  ####
//   non-cyclic  |        ######                       |
//
// The handler is also called every 100 ms while no interrupt comes, so the tasks never stop altogether.
#include "cyclic.h"

#include "commandline.h"
#include "driveunits.h"
#include "errorcodes.h"
#include "fpga.h"
#include "log.h"
#include "qn047100001.h"
#include "realtime.h"
#include "sharedword.h"
#include "shmem.h"
#include "startstop.h"
#include "target.h"
#include "z7tShm.h"

#include <algorithm>

namespace Cyclic {

std::atomic<u32> CycleCounter { 0 };
std::atomic<u32> IntCounter { 0 };
std::atomic<u64> CycleNumber { 1 };

namespace {

constexpr int cLists = 13;
constexpr int cFunctions = 5;      // of a list
constexpr u16 cBlinkCycles = 1000; // the first output changes after so many cycles, as a sign of life

constexpr i32 cInterruptDuringCycle = 1 << 0; // bits of TimingState
constexpr i32 cCycleLost = 1 << 1;

// Changed by the main thread while the cyclic task reads them; filled from the front, without gaps.
using Function = void (*)();
std::atomic<Function> sRTList[cLists][cFunctions];

std::atomic<bool> bBinInCyclic { false }; // the cyclic task works, it doesn't wait
int CyclicThreadId = 0;

// The low 32 bits: these times wrap after 71 minutes, their differences don't mind.
u32 microseconds(i64 ns)
{
    return static_cast<u32>(ns / 1000);
}

void raise(i32& maximum, i32 value)
{
    maximum = std::max(maximum, value);
}

// --- Interrupt ---

void countLinkErrors(u32 links)
{
    constexpr u32 cAllLinks = 0xFFFFFF;
    if ((links & cAllLinks) == cAllLinks)
        return;
    ++TG::psMachineData->CRC_ErrorSum;
    for (int link = 0; link < 24; ++link)
        if ((links >> link & 1) == 0)
            ++TG::psMachineData->CRC_ErrorDrives[link];
}

void countZeroDataTelegrams()
{
    static u32 last = 0;
    const u32 counter = QN47100001::getZeroCounterRegister();
    i32& sum = TG::psMachineData->ZeroDataTelegramCounter;
    sum = static_cast<i32>(static_cast<u32>(sum) + counter - last);
    last = counter;
}

void intr_handler()
{
    static i64 lastCall = 0;
    TG::tsMachineData& machine = *TG::psMachineData;

    const i64 start = RealTime::RT_getTimeNS();
    machine.ISR_StartTime = static_cast<i32>(microseconds(start));
    machine.ISR_CycleTime_Deviation = static_cast<i32>(static_cast<u32>(start - lastCall) - cCycleTime) / 1000;
    raise(machine.ISR_CycleTime_Deviation_Max, machine.ISR_CycleTime_Deviation);
    lastCall = start;

    countLinkErrors(QN47100001::doInterruptAcknowledge());
    ++IntCounter;
    if (bBinInCyclic) {
        Log::trace(NCmdLine::cDebugErrors, "\nE: ISR, Cyclic Thread noch aktiv: %x", 0u);
        machine.TimingState |= cInterruptDuringCycle;
    }
    RealTime::RT_wakeUp(RealTime::cCyclicSemaphor);
    RealTime::RT_wakeUp(RealTime::cNonCyclicSemaphor);
    countZeroDataTelegrams();
    machine.ISR_RunTime = static_cast<i32>(RealTime::RT_getTimeNS() - start);
}

// --- Cyclic task ---

void countCycle()
{
    const u32 cycle = ++CycleCounter;
    const u32 interrupts = IntCounter;
    if (cycle == interrupts)
        return;
    TG::psMachineData->TimingState |= cCycleLost;
    Log::trace(NCmdLine::cDebugInformation, "\nI: CYCLIC, err cycle: %x, %x", interrupts, cycle);
    CycleCounter = interrupts;
}

void blink()
{
    static u16 divider = cBlinkCycles;
    if (NFPGA::psFPGA == nullptr || !QN47100001::isInterruptEnabled() || --divider != 0)
        return;
    divider = cBlinkCycles;
    SharedWord::toggleBits(&NFPGA::psFPGA->DigitalOut[0], 1);
}

void runFirstOf(te_cycle_function_id list)
{
    if (const Function function = sRTList[list][0])
        function();
}

void runLists()
{
    runFirstOf(eCycle_FpgaRead);
    for (int list = eCycle_FpgaWrite + 1; list < cLists; ++list) {
        if (list == eCycle_Application) // it looks at the commands: if it is late, tasks run before that
            ++CycleNumber;
        for (const auto& entry : sRTList[list]) {
            const Function function = entry;
            if (function == nullptr)
                break;
            function();
        }
    }
    runFirstOf(eCycle_FpgaWrite);
}

void CyclicThread(void*)
{
    TG::tsMachineData& machine = *TG::psMachineData;
    machine.CyclicTask_RunTime = 0;
    i64 start = RealTime::RT_getTimeNS();
    for (;;) {
        countCycle();
        if (machine.MachineState != 0) {
            blink();
            runLists();
            QN47100001::setBRAM_DataAddr(0);
        }
        machine.CyclicTask_RunTime = static_cast<i32>(microseconds(RealTime::RT_getTimeNS() - start));
        raise(machine.CyclicTask_RunTime_Max, machine.CyclicTask_RunTime);

        bBinInCyclic = false;
        RealTime::RT_waitNextRTCycle();
        bBinInCyclic = true;

        start = RealTime::RT_getTimeNS();
        const u32 sinceInterrupt = microseconds(start) - static_cast<u32>(machine.ISR_StartTime);
        machine.ISR_to_CyclicStartTime = static_cast<i32>(sinceInterrupt);
        raise(machine.ISR_to_CyclicStartTimeMax, machine.ISR_to_CyclicStartTime);
    }
}

} // namespace

// --- Functions of the modules ---

void installRTFunction(void (*function)(), te_cycle_function_id list)
{
    if (list < 0 || list >= cLists)
        return;
    auto& entries = sRTList[list];
    int free = 0;
    while (free < cFunctions - 1 && entries[free] != nullptr)
        ++free;
    entries[free] = function; // a full list loses its last function
}

void deinstallRTFunction(void (*function)(), te_cycle_function_id list)
{
    if (list < 0 || list >= cLists)
        return;
    auto& entries = sRTList[list];
    int found = 0;
    while (found < cFunctions && entries[found] != function) {
        if (entries[found] == nullptr)
            return;
        ++found;
    }
    if (found == cFunctions)
        return;
    for (int i = found; i < cFunctions - 1; ++i)
        entries[i] = entries[i + 1].load();
    entries[cFunctions - 1] = nullptr;
}

void enableCyclicTaskListExecution(bool enable)
{
    QN47100001::enableInterrupt(enable);
}

// --- Module ---

u32 init_interrupt_routine(void*)
{
    u16 line = 0;
    if (NCmdLine::sCmdLine.InterruptNumber != 0)
        line = NCmdLine::sCmdLine.InterruptNumber & 0xFF;
    else
        QN47100001::getInterruptNumber(line);
    if (line == 0) {
        Log::trace(NCmdLine::cDebugErrors, "\nE: CYCLIC, keine irq Nummer");
        return eERR_ISRInstall;
    }
    Log::trace(NCmdLine::cDebugInformation, "\nI: CYCLIC, irq_no: %d", line);
    return static_cast<u32>(RealTime::RT_installISR("T_ISR", intr_handler, line));
}

void release_irq_routine()
{
    QN47100001::setControlRegister(0);
    RealTime::RT_deinstallISR();
}

u32 initModule(void*)
{
    // Lists 0 to 10 stay as they are: the exchange with the board has installed its functions before.
    for (int list = 11; list < cLists; ++list)
        for (auto& entry : sRTList[list])
            entry = nullptr;
    if (shm_getHandleByName(NShMem::cSHM_GlobalMemoryName) == nullptr || TG::psMachineData == nullptr)
        return eERR_ShmNotFound;
    if (init_interrupt_routine(nullptr) != 0)
        return eERR_InstallIsr;
    CyclicThreadId = RealTime::RT_createThread("T_CYC", 40, true, true, CyclicThread, nullptr, false, true);
    if (CyclicThreadId == 0) {
        release_irq_routine();
        return eERR_TaskCreate;
    }
    StartStop::QueueShutDownFunction(closeModule, "Cyclic");
    return 0;
}

void closeModule()
{
    QN47100001::enableInterrupt(false);
    RealTime::RT_deleteThread(CyclicThreadId);
    release_irq_routine();
}

} // namespace Cyclic
