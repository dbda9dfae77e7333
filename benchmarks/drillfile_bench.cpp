// Loading a drill file of 100,000 holes next to one of 10,000: "ratio" may be 15 at most.
#include "CProduct.h"
#include "Fill.h"

#include <QElapsedTimer>
#include <QFile>

#include <benchmark/benchmark.h>

#include <random>

namespace {

QString writeDrillFile(int holes)
{
    const QString name = fill("%1.gbx", holes);
    QFile file("/tmp/" + name);
    file.open(QIODevice::WriteOnly);
    file.write("%FSLAX34Y34*MOMM*%\n");
    std::mt19937 random(1);
    for (int i = 0; i < holes; ++i) {
        if (i % (holes / 10) == 0)
            file.write(fill("%ADD%1C,0.3*%\n", 10 + i / (holes / 10)).toLatin1());
        file.write(fill("X%1Y%2D03*\n", random() % 2000000, random() % 2000000).toLatin1());
    }
    return name;
}

// In turns, so that both meet the same machine.
void tenTimesTheHoles(benchmark::State& state)
{
    CProduct engine;
    const int holes[] = { 10000, 100000 };
    const QString files[] = { writeDrillFile(holes[0]), writeDrillFile(holes[1]) };
    double ms[2] = {};
    for (auto _ : state) {
        for (const int i : { 0, 1 }) {
            QElapsedTimer timer;
            timer.start();
            engine.loadGerberFile(files[i], "/tmp", 0, 0, 0, 0, 0);
            ms[i] += double(timer.nsecsElapsed()) / 1e6;
            if (engine.layout()->plotX.size() != holes[i])
                state.SkipWithError("holes are missing");
        }
    }
    state.counters["small_ms"] = benchmark::Counter(ms[0], benchmark::Counter::kAvgIterations);
    state.counters["large_ms"] = benchmark::Counter(ms[1], benchmark::Counter::kAvgIterations);
    state.counters["ratio"] = ms[1] / ms[0];
}
BENCHMARK(tenTimesTheHoles)->Unit(benchmark::kMillisecond)->MinTime(2);

} // namespace

BENCHMARK_MAIN();
