// The programs of four machines: HARLO1 and PENVIK drill and rout, HARLO2 and the print process run a meander.
//
// A program repeats while its input is held. Releasing it gives the rest up, and the next run begins anew. After an error,
// in homing too, nothing moves until the machine has been switched on again.
#include "application.h"
#include "figures.h"
#include "homingjobs.h"
#include "log.h"
#include "mathematics.h"
#include "taskframe.h"

namespace NApplication {

namespace {

using NCmdLine::cDebugInformation;

constexpr i64 cMm = cOneMillimetre;
constexpr int cZ = 2;         // where Y is no gantry
constexpr int cSettle = 10;   // ms after a move
constexpr int cRest = 3000;   // ms after a program
constexpr int cGridInput = 2; // of the routers, for their second program

Sequence& step(int number, Sequence& steps)
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, %d: %x", number, steps.result());
    return steps;
}

Sequence& checked(const char* move, Sequence& steps)
{
    if (steps.result() != 0)
        Log::trace(cDebugInformation, "\nI: APPLICATION, %s result: %x", move, steps.result());
    return steps;
}

// --- Switching on ---

void traceCalibration(u64 groups, u32 error)
{
    Log::trace(error != 0 ? cDebugInformation | NCmdLine::cDebugErrors : groups,
               "\nI: APPLICATION, Calibration result: %x", error);
}

u32 homeZFirst(const char* firstWait = "I: APPLICATION")
{
    tracePowerOk(cDebugFrame);
    Log::trace(cDebugFrame, "\n%s, waiting for calibration", firstWait);
    u32 error = homeTool(cZ);
    if (error == 0) {
        Log::trace(cDebugFrame, "\nI: APPLICATION, waiting for calibration");
        error = homeTogether({ { cY, cY }, { cX, cX } }, cZ);
    }
    traceCalibration(0, error);
    Log::trace(cDebugFrame, "\nI: APPLICATION, waiting for input-0 off");
    return error;
}

// `work` gets the error so far, and gives it back or its own.
template<typename Home, typename Work>
void runMachine(void* block, const TaskFrame::Style& style, Home home, Work work, int otherInput = cStartInput)
{
    tsAplData& app = *static_cast<tsAplData*>(block);
    TaskFrame frame(app, style);
    for (LastError error;;) {
        const u16 state = frame.nextPass();
        if (state == eWaitPower) {
            const u32 result = home();
            error.setForHoming(result);
            frame.endHoming(result);
        } else if (state == eRun && !error.isCancelled(isOn(cStartInput) || isOn(otherInput))) {
            error.setForProgram(work(app, error.get()));
        }
    }
}

TaskFrame::Style introduce(const char* machine)
{
    Log::trace(cDebugFrame, "\nI: APPLICATION, starting application task for %s machine", machine);
    TaskFrame::Style style;
    style.loopText = style.parameterText = cDebugFrame;
    return style;
}

// --- The tool ---

Sequence& up(Sequence& steps, int tool)
{
    return steps.then(doZ, tool, 0, paAplData->v_retract);
}

// Every program begins so. One that was given up may have left the tool in the work, and when its drive has lost its power,
// it may have sunk there.
Sequence withToolUp(int enableInput, u32 error, int tool)
{
    Sequence steps(enableInput, error);
    steps.then(DV::DCMD_isReadyToGo, tool);
    return DV::DCMD_getSetPointPosition(tool) != 0 ? up(steps, tool) : steps;
}

// --- Routing ---

struct Point {
    i64 x, y;
};

struct Router {
    int z;
    Point start;         // of the sockets, and the left corner of the square
    bool returnsToStart; // before the arc
    int columns;         // of the grid
    Point finale;        // where the last arc begins
    i64 finaleRadius;
    u64 finaleTexts;
};
constexpr Router cHarlo1 { cZ, { 100 * cMm, 200 * cMm }, true, 2, { 350 * cMm, 175 * cMm }, 100 * cMm, 0 };
constexpr Router cPenvik {
    3, { 200 * cMm, 200 * cMm }, false, 6, { 325 * cMm, 175 * cMm }, 150 * cMm, cDebugInformation
};

constexpr i64 cPitch = 100 * cMm; // of the grid, and half the diagonal of the square

class RoutingPrograms
{
public:
    RoutingPrograms(const Router& machine, const tsAplData& app) : mMachine(machine), mApp(app) { }

    u32 run(u32 error) const
    {
        if (isOn(cStartInput))
            error = socketsArcAndSquare(withToolUp(cStartInput, error, mMachine.z));
        if (isOn(cGridInput))
            error = gridOfArcs(withToolUp(cGridInput, error, mMachine.z));
        return error;
    }

private:
    Sequence& line(Sequence& steps, i64 x, i64 y, i64 velocity = 0) const
    {
        return steps.line(x, y, velocity, mMachine.z);
    }
    Sequence& down(Sequence& steps) const { return steps.then(doZ, mMachine.z, mApp.s_depth, mApp.v_z_dip); }
    Sequence& up(Sequence& steps) const { return NApplication::up(steps, mMachine.z); }
    Sequence& arc(Sequence& steps, i64 radius) const
    {
        return steps.then(doArc, radius, cY, mApp.v_routing, mMachine.z);
    }

    u32 socketsArcAndSquare(Sequence steps) const
    {
        const auto [x, y] = mMachine.start;
        line(step(1, steps), x, y).pause(cSettle);
        if (step(2, steps).mayGoOn())
            doSocked(steps, static_cast<int>(mApp.n_steps_x), static_cast<int>(mApp.n_steps_y), mApp.ds_socket_x,
                     mApp.ds_socket_y, mApp.s_depth, mApp.t_dwell, mMachine.z);
        if (mMachine.returnsToStart)
            line(step(1, steps), x, y).pause(cSettle);
        down(step(3, steps));
        checked("arc", arc(step(4, steps), mApp.s_diameter));
        up(step(5, steps));
        down(step(6, steps));
        line(step(7, steps), x + cPitch, y + cPitch, mApp.v_routing).pause(cSettle);
        line(step(8, steps), x + 2 * cPitch, y, mApp.v_routing).pause(cSettle);
        line(step(9, steps), x + cPitch, y - cPitch, mApp.v_routing).pause(cSettle);
        line(step(10, steps), x, y, mApp.v_routing).pause(cSettle);
        up(step(11, steps));
        return line(step(12, steps), 0, 0).pause(cRest).result();
    }

    u32 gridOfArcs(Sequence steps) const
    {
        constexpr int cRows = 3;
        for (int row = 1; row <= cRows; ++row) {
            for (int column = 1; column <= mMachine.columns; ++column) {
                Log::trace(cDebugInformation, "\nI: APPLICATION, Step: %x", steps.result());
                checked("vec", line(steps, column * cPitch, row * cPitch)).pause(cSettle);
                checked("zdown", down(steps)).pause(cSettle);
                checked("arc", arc(steps, mApp.s_diameter)).pause(cSettle);
                checked("zup", up(steps)).pause(cSettle);
            }
        }
        down(line(steps, mMachine.finale.x, mMachine.finale.y));
        Log::trace(mMachine.finaleTexts, "\nI: APPLICATION, do arc");
        up(arc(steps, mMachine.finaleRadius));
        Log::trace(mMachine.finaleTexts, "\nI: APPLICATION, go park");
        return checked("re", line(steps, 0, 0).pause(100)).pause(cRest).result();
    }

    const Router& mMachine;
    const tsAplData& mApp;
};

template<const Router& machine>
u32 rout(const tsAplData& app, u32 error)
{
    return RoutingPrograms(machine, app).run(error);
}

u32 homePenvik()
{
    Log::trace(cDebugHoming, "\nI: APPLICATION. Calibration ...");
    u32 error = homeTool(cPenvik.z);
    if (error == 0)
        error = homeTogether({ { cY, 2 }, { cX, cX } }, cPenvik.z);
    if (error == 0)
        Log::trace(cDebugHoming, "\nI: APPLICATION. All drives Calibrated");
    traceCalibration(cDebugInformation, error);
    return error;
}

// --- Meander ---

// Both go to the same position on X and Y.
Sequence& oneAfterTheOther(Sequence& steps, i64 position)
{
    return steps.travel(cX, position, cZ).travel(cY, position, cZ);
}

Sequence& onALine(Sequence& steps, i64 position)
{
    return steps.line(position, position, paAplData->v_feed_meander, cZ);
}

template<Sequence& travel(Sequence&, i64)>
u32 meander(const tsAplData& app, u32 error)
{
    constexpr i64 cStart = 20 * cMm;
    if (!isOn(cStartInput))
        return error;
    Sequence steps = withToolUp(cStartInput, error, cZ);
    travel(step(1, steps), cStart).pause(cSettle);
    step(2, steps)
        .then(doMeander, app.ds_meander_x, app.ds_meander_y, static_cast<int>(app.n_steps_meander_y),
              app.v_feed_meander, cZ)
        .pause(cSettle);
    return travel(step(12, steps), 0).pause(cRest).result();
}

} // namespace

void Harlo1ApplicationThread(void* block)
{
    runMachine(
        block, introduce("HARLO1"), [] { return homeZFirst(); }, rout<cHarlo1>, cGridInput);
}

void PenvikApplicationThread(void* block)
{
    Log::trace(cDebugHoming, "\nI: APPLICATION.Penvik, starting application task for penvik machine");
    TaskFrame::Style style;
    style.loopText = 0;
    style.machinePollMs = 1000;
    runMachine(block, style, homePenvik, rout<cPenvik>, cGridInput);
}

void Harlo2ApplicationThread(void* block)
{
    runMachine(
        block, introduce("HARLO2"), [] { return homeZFirst(); }, meander<oneAfterTheOther>);
}

void PrintProcessApplicationThread(void* block)
{
    runMachine(
        block, introduce("PrintProcess"), [] { return homeZFirst("INF: Application"); }, meander<onALine>);
}

} // namespace NApplication
