// Loading a drill file of 100,000 holes next to one of 10,000.
#include "CProduct.h"
#include "Fill.h"
#include "FreshProcess.h"
#include "ProcessorTime.h"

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

struct DrillFile {
    const int holes;
    const QString name = writeDrillFile(holes);

    void loadInto(CProduct& engine) const
    {
        engine.loadGerberFile(name, "/tmp", 0, 0, 0, 0, 0);
        if (engine.layout()->plotX.size() != holes)
            giveUp("holes are missing");
    }
};

// In turns, so that both meet the same machine.
void tenTimesTheHoles(benchmark::State& state)
{
    const DrillFile tiny { 10 }, small { 10'000 }, large { 100'000 };
    const auto secondsFor = [&](const DrillFile& file) {
        return inFreshProcess([&] {
            CProduct engine;
            tiny.loadInto(engine); // what only the first load costs would flatter the ratio
            return processorSeconds([&] { file.loadInto(engine); });
        });
    };
    double few = 0, many = 0;
    for (auto _ : state) {
        few += secondsFor(small);
        many += secondsFor(large);
    }
    const double toMs = 1000 / double(state.iterations());
    reportRatio({ "loading 100,000 holes", many * toMs }, { "loading 10,000", few * toMs }, "ms", 15);
}
BENCHMARK(tenTimesTheHoles)->Iterations(50)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
