// Finding an area and a block in it, as done on every access to an object, next to a plain read of memory.
#include "Ratio.h"
#include "z7tShm.h"

#include <benchmark/benchmark.h>

#include <chrono>

namespace {

constexpr u32 cBlocks = 40;
constexpr char cName[] = "BENCH";

template<class Work>
double nsOf(u64 times, Work work)
{
    const auto start = std::chrono::steady_clock::now();
    for (u64 i = 0; i < times; ++i)
        work();
    const std::chrono::duration<double, std::nano> spent = std::chrono::steady_clock::now() - start;
    return spent.count() / static_cast<double>(times);
}

void findBlock(benchmark::State& state)
{
    void* const area = shmMu_initialize(cName, 0x10000, SHM_ALLOC_NOPLUGINS);
    shmMu_reset(area);
    for (u32 id = 0; id < cBlocks; ++id)
        shmMu_allocBlock(area, id, 100);
    const u32 areaId = shmMu_shmId(area);
    const u32 blockId = static_cast<u32>(state.range(0));
    if (!shmMu_findBlock(area, blockId, 100))
        giveUp("no shared memory");

    volatile u32 value = 1;
    const double plain = nsOf(100'000'000, [&value] { benchmark::DoNotOptimize(value); });
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        benchmark::DoNotOptimize(shmMu_findBlock(shm_getHandle(areaId), blockId, 100));
    const std::chrono::duration<double, std::nano> spent = std::chrono::steady_clock::now() - start;
    const double each = spent.count() / static_cast<double>(state.iterations());
    const Figure finding = { "finding block " + std::to_string(blockId + 1) + " of " + std::to_string(cBlocks), each };
    reportBound(finding, 50, "ns");
    reportRatio(finding, { "a read of memory", plain }, "ns", {});
    shm_remove(cName);
}

BENCHMARK(findBlock)->ArgName("block")->Arg(0)->Arg(cBlocks / 2)->Arg(cBlocks - 1)->Iterations(20'000'000);

} // namespace

BENCHMARK_MAIN();
