// The tasks that switch an axis on and home it, and the wait for all of them.
#include "homingjobs.h"

#include "cyclic.h"
#include "errorcodes.h"
#include "log.h"
#include "moduletasks.h"
#include "powerorders.h"
#include "target.h"
#include "taskframe.h"
#include "work.h"

#include <algorithm>
#include <atomic>

namespace NApplication {

namespace {

constexpr int cSettle = 10; // ms between the steps
constexpr int cPoll = 1000; // ms

struct tsCalibrationTask {
    int slot;
    Axis axis;
    u64 beginOfWork;
    std::atomic<bool> isRunning;
    u32 result;
};
tsCalibrationTask asMyTaskList[4]; // by the number of the master

void TA_Calibrate(void* itsJob)
{
    tsCalibrationTask& job = *static_cast<tsCalibrationTask*>(itsJob);
    const int drive = job.axis.master;
    DV::shareWork(job.beginOfWork);
    Log::trace(cDebugHoming, "\nI: APPLICATION, calibration task starting, drive: %x", drive);
    Sequence steps = drive != job.axis.slave ? startGantry(job.axis) : Sequence().turnOn(drive);
    steps.pause(cSettle).home(drive).pause(cSettle).goTo(drive, 0);
    if (drive == job.axis.slave)
        steps.pause(cSettle);
    Log::trace(cDebugHoming, "\nI: APPLICATION, homing drive: %x, result: %x", drive, steps.result());
    job.result = steps.result();
    job.isRunning = false;
    for (;;) // keeps its slot until the starter deletes it: else that might hit the next task there
        RealTime::RT_sleepMS(1);
}

void start(Axis axis)
{
    tsCalibrationTask& job = asMyTaskList[axis.master];
    char name[] = "TA_C0";
    name[4] = static_cast<char>('0' + axis.master);
    job.axis = axis;
    job.beginOfWork = DV::beginOfWork();
    job.result = eERR_TaskCreate;
    job.isRunning = true;
    if (RealTime::startModuleTask(job.slot, name, TA_Calibrate, &job) != 0)
        job.isRunning = false;
}

} // namespace

u32 homeTogether(std::initializer_list<Axis> axes, int tool)
{
    std::for_each(axes.begin(), axes.end(), start);
    while (
        std::any_of(axes.begin(), axes.end(), [](Axis axis) -> bool { return asMyTaskList[axis.master].isRunning; })) {
        RealTime::RT_waitNextNRTCycle();
        for (int ms = 0; ms < cPoll; ++ms) {
            RealTime::RT_sleepMS(1);
            if (TG::isDrive(tool) && DV::DCMD_isBusy(tool) != 0)
                for (const Axis axis : axes)
                    DV::cancelWork(axis.master, Cyclic::CycleNumber);
        }
    }
    u32 error = TG::isDrive(tool) ? DV::xDCMD_getError(tool) : 0; // it has stopped the others
    for (const Axis axis : axes) {
        const tsCalibrationTask& job = asMyTaskList[axis.master];
        RealTime::RT_deleteThread(job.slot);
        if (error == 0)
            error = job.result;
    }
    return error;
}

u32 homeTool(int drive)
{
    return TG::isDrive(drive) ? homeTogether({ { drive, drive } }) : 0;
}

Sequence startGantry(Axis gantry)
{
    const auto [master, slave] = gantry;
    const DV::Order order;
    Sequence steps;
    steps.turnOff(master).turnOff(slave).unlessCancelled(master, slave);
    steps.then(DV::DCMD_setGantryMode, DV::eGantry_SwitchOff, master, slave);
    return steps.turnOnPair(master, slave).couplePair(master, slave);
}

} // namespace NApplication
