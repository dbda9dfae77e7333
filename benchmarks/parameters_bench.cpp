// Loading the controller's 4,700 parameters next to what the XML parser and writer alone take on the same file.
#include "CParamFile.h"
#include "ProcessImageBlocks.h"
#include "ProcessorTime.h"
#include "Ratio.h"
#include "target.h"

#include <QDir>
#include <QDomDocument>
#include <QFile>

#include <benchmark/benchmark.h>

#include <cstdio>
#include <fcntl.h>
#include <unistd.h>

namespace {

const QString cFileName = QStringLiteral("parameter.xml");

void createMemory()
{
    QDir().mkpath(CParamFile::path(true, QString()));
    createBlocks(cNoBlock, 0);
}

// What the loading prints would bury the results, and writing it down would be measured too.
class Silence
{
public:
    Silence() { redirectTo(open("/dev/null", O_WRONLY)); }
    ~Silence() { redirectTo(mOutput); }

private:
    static void redirectTo(int file)
    {
        std::fflush(stdout);
        dup2(file, STDOUT_FILENO);
        close(file);
    }
    const int mOutput = dup(STDOUT_FILENO);
};

u32 load()
{
    CParamFile file;
    file.openParamFile(true, cFileName, true);
    TG::pcParamFile = &file;
    const u32 result = TG::LoadParameter();
    TG::pcParamFile = nullptr;
    return result;
}

void parseAndWrite()
{
    QFile file(CParamFile::path(true, cFileName));
    QFile copy(file.fileName() + ".copy");
    QDomDocument document;
    if (!file.open(QIODevice::ReadOnly) || !document.setContent(&file) || !copy.open(QIODevice::WriteOnly))
        qFatal("the file doesn't parse");
    copy.write(document.toByteArray());
}

// All three take turns, so that a busy machine slows them alike.
void loadParameters(benchmark::State& state)
{
    createMemory();
    double completing = 0, loading = 0, reference = 0;
    for (auto _ : state) {
        const Silence silence;
        QFile::remove(CParamFile::path(true, cFileName));
        const double seconds = processorSeconds(load);
        completing += seconds;
        loading += processorSeconds([] {
            if (load() != 0)
                qFatal("the file isn't complete");
        });
        reference += processorSeconds(parseAndWrite);
        state.SetIterationTime(seconds);
    }
    const double toMs = 1000 / double(state.iterations());
    const Figure once = { "parsing and writing their file", reference * toMs };
    reportRatio({ "4,700 parameters, first start", completing * toMs }, once, "ms", 3);
    reportRatio({ "4,700 parameters, second start", loading * toMs }, once, "ms", 3);
}
BENCHMARK(loadParameters)->UseManualTime()->Iterations(30)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
