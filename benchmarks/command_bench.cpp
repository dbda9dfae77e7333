// A command without motion, from call to return, against the whole simulated machine. "ratio" compares it with two
// cycles plus three blocking reads, and may be 1 at most.
#include "PQ2_Interface.h"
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
    const auto measure = [&](auto call) {
        QElapsedTimer timer;
        timer.start();
        if (call() != PQ2_OK)
            state.SkipWithError(PQ2_getLastMessageU8());
        return double(timer.nsecsElapsed()) / 1000;
    };
    uint32_t drives = 0;
    for (auto _ : state) {
        readUs += measure([&] { return PQ2_readObject(0, cNumberOfDrives, 0, sizeof drives, &drives); });
        commandUs += measure([] { return PQ2_setTargetVelocity(0, 10); });
    }
    state.counters["read_us"] = benchmark::Counter(readUs, benchmark::Counter::kAvgIterations);
    state.counters["command_us"] = benchmark::Counter(commandUs, benchmark::Counter::kAvgIterations);
    state.counters["ratio"] = commandUs / (2 * cCycleUs * double(state.iterations()) + 3 * readUs);
}
BENCHMARK(setTargetVelocity)->Iterations(4000)->UseRealTime()->Unit(benchmark::kMicrosecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);
    writeFile("/opt/QUILLON/etc/conf/vx3Dnc.xml", readFile(SERVER_SETTINGS));
    const RunningMachine machine({ "-lxc40" });
    const int connected = PQ2_connect("127.0.0.1");
    std::puts("");
    if (connected == PQ2_OK)
        benchmark::RunSpecifiedBenchmarks();
    PQ2_releaseLibrary();
    return connected == PQ2_OK ? 0 : 1;
}
