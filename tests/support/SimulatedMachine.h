// The whole controller inside a test, on the simulated board and the driven clock: time passes only while the test waits,
// and then as fast as it can. The test is a thread of a module like any other, so it may call what waits for cycles.
//
//     Machine::start({ "-lxc40" }, 4);
//     ASSERT_EQ(DV::DCMD_turnOn(0), 0u);
//     Machine::axis(0).raiseFault = 26;
//     ASSERT_TRUE(Machine::runUntil([] { return Machine::drive(0).DriveError != 0; }));
#pragma once

#include "Arguments.h"
#include "CParamFile.h"
#include "ICTargetOdict.h"
#include "ICTargetOdictLoader.h"
#include "Nz7FileNames.h"
#include "ProcessImageBlocks.h"
#include "commandline.h"
#include "dictionaryexport.h"
#include "driveunits.h"
#include "mainloop.h"
#include "moduletasks.h"
#include "startstop.h"
#include "target.h"
#include "z7tBoard.h"
#include "z7tDrives.h"
#include "z7tRealtime.h"
#include "z7tShm.h"

#include <QDir>

#include <cstdio>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace Machine {

constexpr int cSecond = cCyclesPerSecond;

inline void makeFolders()
{
    for (const char* folder : { "/opt/QUILLON/etc/conf", "/QUILLON/param", "/QUILLON/log" })
        QDir().mkpath(folder);
}

// What the set-up program does.
inline void makeMemory(u32 driveBusBlocks = 4)
{
    createBlocks(cNoBlock, 0);
    void* driveBus = shmMu_initialize(NShMem::cSHM_ZF4MemoryName, 1 << 15, 0);
    for (u32 id = 1; id <= driveBusBlocks; ++id)
        shmMu_allocBlock(driveBus, id, 4096);
    shmMu_allocBlock(shmMu_initialize(NShMem::cECatSharedMemoryName, 1 << 13, 0), 0, 4096);
}

// Before the start. The value has the type that the file has for it: double for all that are scaled.
template<typename T>
void setParameter(const QString& group, const QString& key, T value, const QString& file = "parameter.xml")
{
    makeFolders();
    CParamFile parameters;
    parameters.openParamFile(true, file, true);
    if constexpr (std::is_pointer_v<T>)
        parameters.setValue(group, key, value, 0);
    else
        parameters.setValue(group, key, value, false, 1.0);
}

inline void runCycles(int cycles)
{
    rt_task_sleep(static_cast<u64>(cycles) * cCycleTime);
}

// Looks after every cycle. False when it hasn't happened in time.
template<typename Condition>
bool runUntil(Condition hasHappened, int cycles = 60 * cSecond)
{
    for (; !hasHappened(); runCycles(1))
        if (cycles-- == 0)
            return false;
    return true;
}

// A module that misses parameters adds them to its file and ends the start: so it goes on until all have theirs.
inline void completeParameters()
{
    for (int attempt = 0; attempt < 8; ++attempt) {
        std::fflush(nullptr);
        const pid_t child = fork();
        if (child == 0) {
            rt_sim_drive_clock();
            const bool isQuiet = std::freopen("/dev/null", "w", stdout) != nullptr;
            const u32 error = startModules();
            StartStop::DoShutDown();
            _exit(isQuiet && error == 0 ? 0 : 1);
        }
        int status = 0;
        if (waitpid(child, &status, 0) == child && status == 0)
            return;
    }
}

// All that comes before the start of the modules. A benchmark goes on from here by itself, on the real clock.
inline void prepare(std::vector<std::string> options, u16 drives)
{
    setParameter("MACHINE_CONFIG", "VX2_Drives", drives);
    makeMemory();
    Arguments arguments(std::move(options));
    NCmdLine::readOptions(arguments.argc(), arguments.argv());
    completeParameters();
}

// Once in a test, with the options of motionctl. Afterwards the cycle runs, and the drives are switched off.
inline void start(std::vector<std::string> options = {}, u16 drives = 4)
{
    prepare(std::move(options), drives);

    rt_sim_drive_clock();
    if (const u32 error = startModules())
        throw std::runtime_error("the controller doesn't start: " + std::to_string(error));
    startCycle();
    runCycles(50);
}

// What `motionctl -create` and the start of the object server do: afterwards objects can be found by their numbers.
inline void loadDictionary()
{
    NShMem::writeObjDictionary();
    const std::unique_ptr<ICTargetOdict> odict(ICTargetOdict::create(1, nullptr));
    const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(odict.get(), nullptr));
    QString error;
    if (loader->initOdictInShm("/opt/QUILLON/etc/conf/" + Nz7FileNames::DEFAULT_ODICT_FILENAME, 0, error) != 0)
        throw std::runtime_error(error.toStdString());
}

inline TG::tsDriveData& drive(int number)
{
    return *TG::getDriveDataPointer(static_cast<u16>(number));
}

// The panel of the simulated drive in its usual slot.
inline SDrivePanel& axis(int number)
{
    return board_drive(2 * number);
}

inline void setInput(int input, bool on)
{
    const u32 mask = 1U << input % 32;
    std::atomic<u32>& word = board_panel().inputs[input / 32];
    word = on ? word | mask : word & ~mask;
}

// What the drives have seen of set points that jump.
inline u32 jumps()
{
    u32 sum = 0;
    for (int slot = 0; slot < cBusSlots; ++slot)
        sum += board_drive(slot).jumps;
    return sum;
}

// Afterwards no module gets another task.
inline void useUpTasks()
{
    for (int slot = 1; slot != 0;)
        RealTime::startModuleTask(slot, ("filler" + std::to_string(slot)).c_str(), RealTime::idleForever);
}

// A call that waits, in a thread of its own, so that the test can do something meanwhile.
class Job
{
public:
    explicit Job(std::function<u32()> call) : mCall(std::move(call))
    {
        static int count = 0;
        rt_task_create(&mTask, ("job" + std::to_string(++count)).c_str(), 0, 10, 0);
        rt_task_start(&mTask, run, this);
    }
    ~Job() { rt_task_delete(&mTask); }
    Job(const Job&) = delete;
    Job& operator=(const Job&) = delete;

    bool isDone() const { return mIsDone; }
    u32 result(int cycles = 60 * cSecond) // waits for it; all bits set when it doesn't come
    {
        runUntil([this] { return mIsDone; }, cycles);
        return mResult;
    }

private:
    static void run(void* itself)
    {
        Job& job = *static_cast<Job*>(itself);
        job.mResult = job.mCall();
        job.mIsDone = true;
    }

    std::function<u32()> mCall;
    RtTask mTask;
    u32 mResult = NTypes::U32_MAX;
    bool mIsDone = false;
};

} // namespace Machine
