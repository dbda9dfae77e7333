// The states that every application task goes through before its own program.
#include "taskframe.h"

#include "application.h"
#include "errorcodes.h"
#include "log.h"
#include "power.h"
#include "sequence.h"
#include "target.h"
#include "work.h"

#include <cstdint>

namespace NApplication {

namespace {

// By a host or a machine stop. Which of the two it gives depends on who has braked the drive.
bool isStoppedByOthers(u32 error)
{
    return error == eERR_CommandCanceled || error == eERR_ActualPositionNotDestinationPosition;
}

} // namespace

TaskFrame::TaskFrame(tsAplData& app, const Style& style) : mApp(app), mStyle(style)
{
    while (TG::psMachineData->MachineState == 0) {
        countPass(2);
        RealTime::RT_sleepMS(mStyle.machinePollMs);
    }
    mApp.State = eWaitParameters;
    Log::trace(mStyle.loopText, "\nI: APPLICATION, starting application loop");
}

u16 TaskFrame::nextPass()
{
    for (;;) {
        RealTime::RT_waitNextNRTCycle();
        DV::goOnWorking();
        countPass(1);
        const u16 state = mApp.State;
        if (isTasksTurn(state))
            return state;
    }
}

void TaskFrame::endHoming(u32 error)
{
    waitForInput(cStartInput, false);
    DV::beginWork();
    if (!isStoppedByOthers(error))
        mApp.State = eRun;
}

void TaskFrame::countPass(int count)
{
    TG::psMachineData->runtime_application += count;
    if (mStyle.hasHeartbeat)
        mHeartbeat.tick();
}

bool TaskFrame::isTasksTurn(u16 state)
{
    const bool hasParameters = TG::psMachineData->Paramized != 0;
    if (state == eWaitParameters && hasParameters) {
        if (mStyle.drive)
            Log::trace(mStyle.parameterText, "\nI: APPLICATION, drive: %x paramized", *mStyle.drive);
        else
            Log::trace(mStyle.parameterText, "\nI: APPLICATION, paramized");
        setParameter();
        mApp.State = eWaitPower;
    }
    if (state != eWaitPower)
        return state > eWaitPower;
    if (!hasParameters)
        mApp.State = eWaitParameters;
    return hasParameters && NPower::isPowerOk() && (!mStyle.needsStartInput || isOn(cStartInput));
}

void LastError::setForHoming(u32 error)
{
    mError = error;
    mRestart = eNever;
}

void LastError::setForProgram(u32 error)
{
    if (mError == 0 && isStoppedByOthers(error))
        mRestart = eWhenReleased;
    mError = error;
}

bool LastError::isCancelled(bool isPressed)
{
    if (mRestart == eWhenReleased && !isPressed)
        mRestart = eWhenPressed;
    else if (mRestart == eWhenPressed && isPressed)
        *this = {};
    return mRestart != eNever;
}

void traceStart(const char* start, const void* argument, int drive)
{
    const auto low = [](const void* pointer) { return static_cast<u32>(reinterpret_cast<std::uintptr_t>(pointer)); };
    Log::trace(NCmdLine::cDebugInformation, "\n%s task[%x][%x], Drive: %x", start, low(paAplData), low(argument),
               drive);
}

void tracePowerOk(u64 groups)
{
    Log::trace(groups, "\nI: APPLICATION, power ok");
}

} // namespace NApplication
