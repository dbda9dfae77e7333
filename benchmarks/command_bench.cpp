// A command without motion, from call to return, against the whole simulated machine.
#include "PQ2_Interface.h"
#include "Ratio.h"
#include "RunningMachine.h"

#include <QElapsedTimer>

#include <benchmark/benchmark.h>

namespace {

constexpr double cCycleUs = 500;
constexpr uint32_t cNumberOfDrives = 0x0105;

// In turns, so that both meet the same machine.
void setTargetVelocity(benchmark::State& state)
{
    double readUs = 0;
    double commandUs = 0;
    const auto measure = [](auto call) {
        QElapsedTimer timer;
        timer.start();
        if (call() != PQ2_OK)
            giveUp(PQ2_getLastMessageU8());
        return double(timer.nsecsElapsed()) / 1000;
    };
    uint32_t drives = 0;
    for (auto _ : state) {
        readUs += measure([&] { return PQ2_readObject(0, cNumberOfDrives, 0, sizeof drives, &drives); });
        commandUs += measure([] { return PQ2_setTargetVelocity(0, 10); });
    }
    const double times = double(state.iterations());
    reportRatio({ "a command without motion", commandUs / times },
                { "2 cycles and 3 blocking reads", 2 * cCycleUs + 3 * readUs / times }, "us", 1);
}
BENCHMARK(setTargetVelocity)->Iterations(4000)->UseRealTime()->Unit(benchmark::kMicrosecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);
    writeFile("/opt/QUILLON/etc/conf/vx3Dnc.xml", readFile(SERVER_SETTINGS));
    const RunningMachine machine({ "-lxc40" });
    if (PQ2_connect("127.0.0.1") != PQ2_OK)
        giveUp("The library doesn't connect.");
    benchmark::RunSpecifiedBenchmarks();
    PQ2_releaseLibrary();
}
