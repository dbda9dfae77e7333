// Loading an object-server configuration next to what the XML parser alone takes on the same file.
#include <QDomDocument>
#include <QFile>
#include <QTemporaryDir>
#include <QTextStream>

#include <benchmark/benchmark.h>
#include <memory>

#include "CZor7ConfigFactory.h"
#include "ProcessorTime.h"
#include "Ratio.h"

namespace {

constexpr int cObjects = 5000;

// As the controller writes it: blocks of a hundred objects, in groups.
void writeDictionary(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        qFatal("%s can't be written", qPrintable(path));
    QTextStream out(&file);
    out << "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<Zor7ObjectServerConfig version=\"0.1\">\n"
           "<Dictionary id=\"0\">\n<Name>mainOdict</Name>\n<SharedMemory id=\"GLOBAL\">\n";
    for (int id = 0; id < cObjects; ++id) {
        if (id % 100 == 0)
            out << "<Block id=\"" << id / 100 << "\">\n<Group>\n<Name>GROUP" << id / 100 << "</Name>\n";
        out << "<Object id=\"0x" << QString::number(id, 16) << "\" r=\"1\" w=\"1\" v=\"1\">\n"
            << "   <Name>eO" << id << "_value</Name>\n   <Unit>UNIT_I32</Unit>\n"
            << "   <Link offset=\"" << id % 100 * 4 << "\"/>\n</Object>\n";
        if (id % 100 == 99)
            out << "</Group>\n</Block>\n";
    }
    out << "</SharedMemory>\n</Dictionary>\n</Zor7ObjectServerConfig>\n";
}

const QString& dictionary()
{
    static const QTemporaryDir directory;
    static const QString path = [] {
        writeDictionary(directory.filePath("dictionary.xml"));
        return directory.filePath("dictionary.xml");
    }();
    return path;
}

void parse(const QString& path)
{
    QFile file(path);
    QDomDocument document;
    if (!file.open(QIODevice::ReadOnly) || !document.setContent(&file))
        qFatal("the file doesn't parse");
}

void load(const QString& path)
{
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
    if (!reader->loadConfig(path)
        || reader->confData().value<NZor7Config::TMappingDictionaryMap>()[0].objects.size() != cObjects) {
        qFatal("the file doesn't load: %s", qPrintable(reader->lastErrorMessage()));
    }
}

// Both take turns, so that a busy machine slows them alike.
void loadObjectServerConfig(benchmark::State& state)
{
    const QString path = dictionary();
    double parsing = 0;
    double loading = 0;
    for (auto _ : state) {
        parsing += processorSeconds([&] { parse(path); });
        const double seconds = processorSeconds([&] { load(path); });
        loading += seconds;
        state.SetIterationTime(seconds);
    }
    const double toMs = 1000 / double(state.iterations());
    reportRatio({ "loading 5,000 objects", loading * toMs }, { "parsing their file", parsing * toMs }, "ms", 1.5);
}
BENCHMARK(loadObjectServerConfig)->UseManualTime()->Iterations(50)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
