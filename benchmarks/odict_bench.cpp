// Reading an object through the dictionary, next to the least that such an access must do: a binary search and a copy.
// And loading a dictionary, next to parsing its file.
#include "CZor7ConfigFactory.h"
#include "ICTargetOdict.h"
#include "ICTargetOdictLoader.h"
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

constexpr u32 objectCount = 5000;
constexpr u32 idStep = 7;
constexpr const char* path = "/tmp/dictionary.xml";

QByteArray dictionaryFile()
{
    QByteArray text = "<Zor7ObjectServerConfig version='1.0'><Dictionary id='0'><SharedMemory id='GLOBAL'>"
                      "<Block id='7'><Object id='0'><Link offset='0'/><Unit>UNIT_U32</Unit></Object>";
    for (u32 i = 1; i < objectCount; i++) {
        text += "<Object id='" + QByteArray::number(i * idStep) + "' r='1' w='1'><Name>[" + QByteArray::number(i)
                + "]Object</Name><Link offset='" + QByteArray::number(i * 8) + "'/><Unit>UNIT_F64</Unit></Object>\n";
    }
    return text + "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>";
}

ICTargetOdict& filledDictionary()
{
    static const std::unique_ptr<ICTargetOdict> odict(ICTargetOdict::create(1, nullptr));
    static const bool isFilled = [] {
        void* const area = shmMu_initialize("GLOBAL", objectCount * 8 + 4096, SHM_ALLOC_PERSISTANT);
        void* const block = shmMu_allocBlock(area, 7, objectCount * 8);
        constexpr u32 dataAreValid = 1;
        std::memcpy(block, &dataAreValid, sizeof(dataAreValid));

        QFile file(path);
        const QByteArray content = dictionaryFile();
        QString error;
        const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(odict.get(), nullptr));
        return file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush()
               && loader->initOdictInShm(path, 0, error) == 0;
    }();
    if (!isFilled)
        abort();
    return *odict;
}

std::vector<u32> idsInRandomOrder()
{
    std::vector<u32> ids;
    for (u32 i = 1; i < objectCount; i++)
        ids.push_back(i * idStep);
    std::shuffle(ids.begin(), ids.end(), std::mt19937(1));
    return ids;
}

// Calls `read` with one id after the other.
template<typename Read>
void readAll(benchmark::State& state, Read read)
{
    const std::vector<u32> ids = idsInRandomOrder();
    read(ids[0]);
    const size_t before = allocations;
    if (before == 0)
        abort(); // they aren't counted
    size_t i = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(read(ids[i]));
        i = i + 1 == ids.size() ? 0 : i + 1;
    }
    state.counters["allocations"] = static_cast<double>(allocations - before);
}

void readObjectById(benchmark::State& state)
{
    ICTargetOdict& odict = filledDictionary();
    readAll(state, [&](u32 id) {
        double value = 0;
        if (odict.readObject(0, id, 0, 0, sizeof(value), &value) != sizeof(value))
            abort();
        return value;
    });
}
BENCHMARK(readObjectById);

void binarySearchAndCopy(benchmark::State& state)
{
    std::vector<COdictEntry> entries(objectCount);
    std::vector<double> values(objectCount);
    for (u32 i = 0; i < objectCount; i++) {
        entries[i].object.objectId = i * idStep;
        entries[i].object.offset = i * 8;
    }
    readAll(state, [&](u32 id) {
        const auto entry =
            std::lower_bound(entries.begin(), entries.end(), id,
                             [](const COdictEntry& probed, u32 wanted) { return probed.object.objectId < wanted; });
        double value;
        std::memcpy(&value, reinterpret_cast<const char*>(values.data()) + entry->object.offset, sizeof(value));
        return value;
    });
}
BENCHMARK(binarySearchAndCopy);

void loadDictionary(benchmark::State& state)
{
    const std::unique_ptr<ICTargetOdictLoader> loader(ICTargetOdictLoader::create(&filledDictionary(), nullptr));
    QString error;
    for (auto _ : state)
        if (loader->initOdictInShm(path, 0, error) != 0)
            abort();
}
BENCHMARK(loadDictionary)->Unit(benchmark::kMillisecond);

void parseFileAlone(benchmark::State& state)
{
    filledDictionary();
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createObjectServerConfig(nullptr));
    for (auto _ : state)
        if (!reader->loadConfig(path))
            abort();
}
BENCHMARK(parseFileAlone)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
