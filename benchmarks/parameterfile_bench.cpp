// Loading and saving a pair of parameter files, next to what the XML parser alone takes, and next to a smaller pair.
#include <QDomDocument>
#include <QFile>

#include <benchmark/benchmark.h>
#include <memory>

#include "FreshProcess.h"
#include "ICLogfile.h"
#include "ICParameterFile.h"
#include "ProcessorTime.h"

namespace {

constexpr int cParameters = 5000;
constexpr u32 cVersion = 0x10000;

class CFilePair
{
public:
    explicit CFilePair(int count) : mCount(count) { }

    // Parameters in groups of a hundred, each with hint, default and limits, every tenth with a selection list.
    double secondsToSave() const
    {
        const auto content = newObject();
        content->addHardwareId("A7-Axis");
        for (int i = 0; i < mCount; ++i) {
            const QString name = QString("Parameter%1").arg(i);
            CParamDefItem& definition = content->addDef(name, NParamDef::E_TYPE_I32, i + 1);
            definition.setHint("What this parameter does to the drive");
            definition.setDefVal(0);
            definition.setMinVal(-mCount);
            definition.setMaxVal(mCount);
            if (i % 10 == 0)
                definition.addEnums({ { 0, "off" }, { 1, "slow" }, { 2, "fast" } });
            content->addParameter(content->subGroup(QString("Group%1").arg(i / 100), 0), name, i);
        }
        return processorSeconds([&] {
            if (!content->saveParamDefFile(mDefinitions, cVersion) || !content->saveParamFile(mValues, "", cVersion))
                qFatal("%s", qPrintable(content->errorMsg()));
        });
    }

    double secondsToLoad() const
    {
        return processorSeconds([this] { load(); });
    }

    double secondsToParse() const
    {
        return processorSeconds([this] { parse(); });
    }

private:
    void load() const
    {
        const auto file = newObject();
        if (!file->loadParamDefFile(mDefinitions, cVersion) || !file->loadParamFile(mValues, "", cVersion))
            qFatal("%s", qPrintable(file->errorMsg()));
    }

    void parse() const
    {
        for (const QString& path : { mDefinitions, mValues }) {
            QFile file(path);
            if (!file.open(QIODevice::ReadOnly) || !QDomDocument().setContent(&file))
                qFatal("%s doesn't parse", qPrintable(path));
        }
    }

    std::unique_ptr<ICParameterFile> newObject() const
    {
        return std::unique_ptr<ICParameterFile>(
            ICParameterFile::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, mLog.get()));
    }

    const int mCount;
    const QString mDefinitions = QString("/tmp/axis%1.7pdef").arg(mCount);
    const QString mValues = QString("/tmp/axis%1.7param").arg(mCount);
    const std::unique_ptr<ICLogfile> mLog { ICLogfile::createLogfile(ICLogfile::E_NullLog, "", 0) };
};

// Ten times as many take 10 to 13 times as long, because the processor's caches hold much of the small job, and would take
// up to 100 times as long if each was looked for among all others.
constexpr double cGrowth = 20;

// Here and below the two take turns, so that a busy machine slows them alike.
void tenTimesAsMany(benchmark::State& state)
{
    const CFilePair files[] = { CFilePair(cParameters), CFilePair(10 * cParameters) };
    double saving[2] = {}, loading[2] = {};
    for (auto _ : state) {
        for (const int i : { 0, 1 }) {
            saving[i] += inFreshProcess([&] { return files[i].secondsToSave(); });
            loading[i] += inFreshProcess([&] { return files[i].secondsToLoad(); });
        }
    }
    const double toMs = 1000 / double(state.iterations());
    reportRatio({ "loading 50,000 parameters", loading[1] * toMs }, { "loading 5,000", loading[0] * toMs }, "ms",
                cGrowth);
    reportRatio({ "saving 50,000 parameters", saving[1] * toMs }, { "saving 5,000", saving[0] * toMs }, "ms", cGrowth);
}
BENCHMARK(tenTimesAsMany)->Iterations(5)->UseRealTime()->Unit(benchmark::kMillisecond);

// Last, because it leaves a used heap.
void loadAgainstParser(benchmark::State& state)
{
    const CFilePair files(cParameters);
    files.secondsToSave();
    double loading = 0, parsing = 0;
    for (auto _ : state) {
        files.secondsToParse(); // not counted: it pays for tidying the heap that the loading has left
        parsing += files.secondsToParse();
        loading += files.secondsToLoad();
    }
    const double toMs = 1000 / double(state.iterations());
    reportRatio({ "loading 5,000 parameters", loading * toMs }, { "parsing their files", parsing * toMs }, "ms", 2);
}
BENCHMARK(loadAgainstParser)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
