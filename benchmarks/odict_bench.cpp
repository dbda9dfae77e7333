// Reading an object through the dictionary, next to the least that such an access must do: a binary search and a copy.
// And loading a dictionary, next to parsing its file.
#include "CZor7ConfigFactory.h"
#include "ICTargetOdict.h"
#include "ICTargetOdictLoader.h"
#include "ProcessorTime.h"
#include "Ratio.h"
#include "z7Export.h"
#include "z7tShm.h"

#include <QFile>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <random>
#include <vector>

extern "C" void* __libc_malloc(size_t size);

static size_t allocations = 0;

// Takes the place of the C library's for the whole program.
extern "C" Z7_EXPORT void* malloc(size_t size)
{
    allocations++;
    return __libc_malloc(size);
}

namespace {

constexpr u32 cObjectCount = 5000;
constexpr u32 cIdStep = 7;
constexpr const char* cPath = "/tmp/dictionary.xml";

QByteArray dictionaryFile()
{
    QByteArray text = "<Zor7ObjectServerConfig version='1.0'><Dictionary id='0'><SharedMemory id='GLOBAL'>"
                      "<Block id='7'><Object id='0'><Link offset='0'/><Unit>UNIT_U32</Unit></Object>";
    for (u32 i = 1; i < cObjectCount; i++) {
        text += "<Object id='" + QByteArray::number(i * cIdStep) + "' r='1' w='1'><Name>[" + QByteArray::number(i)
                + "]Object</Name><Link offset='" + QByteArray::number(i * 8) + "'/><Unit>UNIT_F64</Unit></Object>\n";
    }
    return text + "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>";
}

ICTargetOdict& filledDictionary()
{
    static const std::unique_ptr<ICTargetOdict> odict(ICTargetOdict::create(1, nullptr));
    static const bool isFilled = [] {
        void* const area = shmMu_initialize("GLOBAL", cObjectCount * 8 + 4096, SHM_ALLOC_PERSISTANT);
        void* const block = shmMu_allocBlock(area, 7, cObjectCount * 8);
        constexpr u32 cDataAreValid = 1;
        std::memcpy(block, &cDataAreValid, sizeof(cDataAreValid));

        QFile file(cPath);
        const QByteArray content = dictionaryFile();
        QString error;
        const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(odict.get(), nullptr));
        return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush()
               && loader->initOdictInShm(cPath, 0, error) == 0;
    }();
    if (!isFilled)
        abort();
    return *odict;
}

std::vector<u32> idsInRandomOrder()
{
    std::vector<u32> ids;
    for (u32 i = 1; i < cObjectCount; i++)
        ids.push_back(i * cIdStep);
    std::shuffle(ids.begin(), ids.end(), std::mt19937(1));
    return ids;
}

// Calls `read` with one id after the other.
template<typename Read>
double secondsOfReading(const std::vector<u32>& ids, Read read)
{
    return processorSeconds([&] {
        for (const u32 id : ids)
            benchmark::DoNotOptimize(read(id));
    });
}

class BareTable
{
public:
    BareTable()
    {
        for (u32 i = 0; i < cObjectCount; i++) {
            mEntries[i].object.objectId = i * cIdStep;
            mEntries[i].object.offset = i * 8;
        }
    }

    double read(u32 id) const
    {
        const auto entry =
            std::lower_bound(mEntries.begin(), mEntries.end(), id,
                             [](const COdictEntry& probed, u32 wanted) { return probed.object.objectId < wanted; });
        double value;
        std::memcpy(&value, reinterpret_cast<const char*>(mValues.data()) + entry->object.offset, sizeof(value));
        return value;
    }

private:
    std::vector<COdictEntry> mEntries = std::vector<COdictEntry>(cObjectCount);
    std::vector<double> mValues = std::vector<double>(cObjectCount);
};

// Here and below both take turns, so that a busy machine slows them alike.
void readObjectById(benchmark::State& state)
{
    ICTargetOdict& odict = filledDictionary();
    const auto read = [&](u32 id) {
        double value = 0;
        if (odict.readObject(0, id, 0, 0, sizeof(value), &value) != sizeof(value))
            giveUp("an object can't be read");
        return value;
    };
    const BareTable table;
    const std::vector<u32> ids = idsInRandomOrder();
    read(ids[0]);
    if (allocations == 0)
        giveUp("allocations aren't counted");

    double reading = 0, searching = 0;
    size_t allocated = 0;
    for (auto _ : state) {
        const size_t before = allocations;
        reading += secondsOfReading(ids, read);
        allocated += allocations - before;
        searching += secondsOfReading(ids, [&](u32 id) { return table.read(id); });
    }
    const double reads = double(state.iterations()) * double(ids.size());
    const Figure oneRead = { "reading one of 5,000 objects", reading * 1e9 / reads };
    reportBound(oneRead, 150, "ns");
    reportRatio(oneRead, { "a binary search and a copy", searching * 1e9 / reads }, "ns", {});
    reportRatio({ "allocations in reading", double(allocated) }, { "reads", reads }, "", 0);
}
BENCHMARK(readObjectById)->Iterations(1000)->Unit(benchmark::kMillisecond);

void loadDictionary(benchmark::State& state)
{
    const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(&filledDictionary(), nullptr));
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
    QString error;
    bool isGood = true;
    double loading = 0, parsing = 0;
    for (auto _ : state) {
        loading += processorSeconds([&] { isGood &= loader->initOdictInShm(cPath, 0, error) == 0; });
        parsing += processorSeconds([&] { isGood &= reader->loadConfig(cPath); });
    }
    if (!isGood)
        giveUp("the dictionary doesn't load");
    const double toMs = 1000 / double(state.iterations());
    reportRatio({ "loading 5,000 objects", loading * toMs }, { "parsing their file, and 200 ms", parsing * toMs + 200 },
                "ms", 1);
}
BENCHMARK(loadDictionary)->Iterations(20)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
