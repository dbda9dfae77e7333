// How much faster does a meander come into its queue than the cycle takes it out? Planning, sampling and queueing of a
// long meander, without the waits, next to the time that its points last.
#include "Ratio.h"
#include "SimulatedMachine.h"
#include "jobdefaults.h"
#include "meanderplan.h"
#include "meanderqueue.h"

#include <chrono>

namespace {

using namespace NLxc40;

void measure(const char* name, double velocityOfSteps)
{
    static tsMeander meander;
    static i32 status;
    initMeander(meander);
    meander.ME_EX.ME_NO_TOTAL = 2000;
    meander.ME_PG.ME_VEL_X = velocityOfSteps;

    const auto start = std::chrono::steady_clock::now();
    planMeander(meander, { 1, 0, 0, 0 }, { 1, 0, 0, 0 });
    MeanderQueue::open(meander, meander.ME_OUT, status);
    sampleRaster(meander, meander.ME_OUT, [](const RasterPoint& point) {
        MeanderQueue::push(point);
        return 0;
    });
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const double points = meander.ME_OUT.ME_InCounter;
    MeanderQueue::close();
    reportRatio({ name, seconds * 1e9 / points }, { "taking it out", 1e9 / cPointsPerSecond }, "ns", 1.0 / 20);
}

} // namespace

int main()
{
    Machine::start();
    measure("queueing a point, no pauses", 200);
    measure("queueing a point, pauses at turns", 10);
    StartStop::DoShutDown();
}
