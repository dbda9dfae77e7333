// Three tests for a new machine: one axis to and fro, the same with a gantry, and drilling with two spindles.
// After an error none of them moves until it has switched on again.
#include "application.h"
#include "figures.h"
#include "homingjobs.h"
#include "log.h"
#include "target.h"
#include "taskframe.h"

#include <algorithm>

namespace NApplication {

namespace {

using namespace DV;
using NCmdLine::cDebugInformation;

constexpr int cRest = 100; // ms at each end of a stroke

void traceOn(int drive, u32 result)
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, On Drive: %x, result: %x", drive, result);
}

void traceHoming(int drive, u32 result)
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, Homeing Drive: %x, result: %x", drive, result);
}

// --- Gantry ---

constexpr Axis cGantry { 1, 2 };

u32 homeGantry()
{
    Log::trace(cDebugFrame, "\nI: APPLICATION, calibration task starting, drive: %x", cGantry.master);
    Sequence steps = startGantry(cGantry);
    steps.pause(100).home(cGantry.master).pause(10);
    Log::trace(cDebugFrame, "\nI: APPLICATION, homing drive: %x, result: %x", cGantry.master, steps.result());
    Log::trace(cDebugInformation, "\nI: APPLICATION, fertig: %x", steps.result());
    traceOn(cGantry.master, steps.result());
    return steps.result();
}

// --- Drilling ---

constexpr int cRestartInput = 58;
constexpr int cDrillInput = 59;

struct Spindles { // that the machine has
    static constexpr int cDrives[] = { 2, 3 };

    const int* begin() const { return cDrives; }
    const int* end() const { return std::find_if_not(begin(), std::end(cDrives), TG::isDrive); }
};

u32 turnOnAndHome(int drive)
{
    Sequence steps;
    if (steps.turnOn(drive).result() != 0)
        traceOn(drive, steps.result());
    else if (steps.home(drive).result() != 0)
        traceHoming(drive, steps.result());
    return steps.result();
}

// X and Y move only when the drills are known to be up.
u32 homeOneByOne() // the last error
{
    u32 error = 0;
    for (const int spindle : Spindles())
        if (const u32 result = Steps().then(turnOnAndHome, spindle).then(goToZero, spindle).result())
            error = result;
    if (error != 0)
        return error;
    for (const int drive : { cX, cY })
        if (const u32 result = turnOnAndHome(drive))
            error = result;
    return error;
}

u32 waitForSpindles()
{
    const Spindles spindles;
    if (spindles.begin() == spindles.end())
        return 0;
    const int first = spindles.begin()[0], last = spindles.end()[-1];
    return waitForBoth(first, last, first);
}

void drillWithAllSpindles(Sequence& steps)
{
    for (const i64 depth : { i64 { paAplData->s_depth }, i64 { 0 } }) {
        for (const int spindle : Spindles())
            steps.then(DCMD_startPositioning, spindle, depth, 0);
        steps.then(waitForSpindles);
    }
}

u32 drill(u32 error)
{
    Sequence steps(cDrillInput, error);
    for (const int spindle : Spindles())
        steps.thenUnasked(DCMD_goPosition, spindle, 0, 0);
    steps.goTo(cX, 0).goTo(cY, 0);
    drillPattern(steps, cX, drillWithAllSpindles);

    // The enable may have gone while the drills were down: they come out before X and Y go home.
    steps.thenUnasked(waitForSpindles);
    for (const int spindle : Spindles())
        steps.thenUnasked(DCMD_goPosition, spindle, 0, 0);
    for (const int drive : { cX, cY })
        steps.thenUnasked(DCMD_goPosition, drive, 0, 0);
    return steps.result();
}

} // namespace

void SingleAxisApplicationThread(void* block)
{
    tsAplData& app = *static_cast<tsAplData*>(block);
    const int drive = NCmdLine::sCmdLine.ApplicationSelection;
    traceStart("LI, APPLICATION, starting single axis test application", block, drive);
    TaskFrame frame(app, {});
    for (LastError error;;) {
        const u16 state = frame.nextPass();
        if (state == eWaitPower) {
            tracePowerOk();
            Sequence steps;
            traceOn(drive, steps.turnOn(drive).result());
            traceHoming(drive, steps.home(drive).result());
            error.setForHoming(steps.result());
            frame.endHoming(steps.result());
        } else if (state == eRun && !error.isCancelled(isOn(cStartInput))) {
            Sequence steps(std::nullopt, error.get());
            if (isOn(cStartInput))
                steps.goTo(drive, 0).pause(cRest).goTo(drive, app.ds_master).pause(cRest);
            error.setForProgram(steps.goTo(drive, 0).result());
        }
    }
}

// It homes at every press of the start input, until a host sets eRun.
void GantryAxisApplicationThread(void* block)
{
    tsAplData& app = *static_cast<tsAplData*>(block);
    traceStart("I: APPLICATION, starting test application", block, cGantry.master);
    TaskFrame frame(app, {});
    for (LastError error;;) {
        const u16 state = frame.nextPass();
        if (state == eWaitPower) {
            tracePowerOk();
            error.setForHoming(homeGantry());
            waitForInput(cStartInput, false);
        } else if (state == eRun && !error.isCancelled(isOn(cStartInput))) {
            Sequence steps(std::nullopt, error.get());
            if (isOn(cStartInput))
                steps.goTo(cGantry.master, app.ds_master).pause(cRest).goTo(cGantry.master, 0).pause(cRest);
            error.setForProgram(steps.result());
        }
    }
}

void DrillApplicationThread(void* block)
{
    tsAplData& app = *static_cast<tsAplData*>(block);
    traceStart("I: APPLICATION, starting drilling application", block, app.Drive);
    TaskFrame::Style style;
    style.needsStartInput = false;
    style.hasHeartbeat = true;
    TaskFrame frame(app, style);
    for (LastError error;;) {
        const u16 state = frame.nextPass();
        if (state == eWaitPower) {
            tracePowerOk();
            error.setForHoming(homeOneByOne());
            app.State = eRun;
        } else if (state == eRun) {
            if (!error.isCancelled(isOn(cDrillInput)) && isOn(cDrillInput))
                error.setForProgram(drill(error.get()));
            if (isOn(cRestartInput)) {
                waitForInput(cRestartInput, false);
                app.State = eWaitPower;
            }
        }
    }
}

} // namespace NApplication
