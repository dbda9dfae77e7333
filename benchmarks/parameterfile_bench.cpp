// Loading and saving a pair of parameter files, next to what the XML parser alone takes, and next to a smaller pair.
#include <QDomDocument>
#include <QFile>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <memory>

#include "ICLogfile.h"
#include "ICParameterFile.h"
#include "ProcessorTime.h"

namespace {

constexpr int cParameters = 5000;
constexpr u32 cVersion = 0x10000;

// Parameters in groups of a hundred, each with hint, default and limits, every tenth with a selection list.
class CFilePair
{
public:
    explicit CFilePair(int count)
    {
        mContent->addHardwareId("A7-Axis");
        for (int i = 0; i < count; ++i) {
            const QString name = QString("Parameter%1").arg(i);
            CParamDefItem& definition = mContent->addDef(name, NParamDef::E_TYPE_I32, i + 1);
            definition.setHint("What this parameter does to the drive");
            definition.setDefVal(0);
            definition.setMinVal(-count);
            definition.setMaxVal(count);
            if (i % 10 == 0)
                definition.addEnums({ { 0, "off" }, { 1, "slow" }, { 2, "fast" } });
            mContent->addParameter(mContent->subGroup(QString("Group%1").arg(i / 100), 0), name, i);
        }
        save();
    }

    void save() const
    {
        if (!mContent->saveParamDefFile(mDefinitions, cVersion) || !mContent->saveParamFile(mValues, "", cVersion))
            qFatal("%s", qPrintable(mContent->errorMsg()));
    }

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

private:
    std::unique_ptr<ICParameterFile> newObject() const
    {
        return std::unique_ptr<ICParameterFile>(
            ICParameterFile::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, mLog.get()));
    }

    const QTemporaryDir mDirectory;
    const QString mDefinitions = mDirectory.filePath("axis.7pdef");
    const QString mValues = mDirectory.filePath("axis.7param");
    const std::unique_ptr<ICLogfile> mLog { ICLogfile::createLogfile(ICLogfile::E_NullLog, "", 0) };
    const std::unique_ptr<ICParameterFile> mContent = newObject();
};

// Sets "ratio" to the processor time of the work against that of the yardstick. Both take turns, so that a busy machine
// slows them alike.
template<typename Work, typename Yardstick>
void compare(benchmark::State& state, Work work, Yardstick yardstick)
{
    double working = 0;
    double measure = 0;
    for (auto _ : state) {
        yardstick(); // not counted: it pays for tidying the heap that the work has left
        measure += processorSeconds(yardstick);
        const double seconds = processorSeconds(work);
        working += seconds;
        state.SetIterationTime(seconds);
    }
    state.counters["ratio"] = working / measure;
}

// Should stay below 2.
void loadAgainstParser(benchmark::State& state)
{
    const CFilePair files(cParameters);
    compare(
        state, [&] { files.load(); }, [&] { files.parse(); });
}
BENCHMARK(loadAgainstParser)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

// Should stay below 12.
void tenTimesAsMany(benchmark::State& state, void (CFilePair::*work)() const)
{
    const CFilePair few(cParameters);
    const CFilePair many(10 * cParameters);
    compare(
        state, [&] { (many.*work)(); }, [&] { (few.*work)(); });
}
BENCHMARK_CAPTURE(tenTimesAsMany, load, &CFilePair::load)
    ->UseManualTime()
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(tenTimesAsMany, save, &CFilePair::save)
    ->UseManualTime()
    ->Iterations(5)
    ->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
