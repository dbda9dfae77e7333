// A log line next to the same text through a plain buffered stream.
#include "ICLogfile.h"
#include "Ratio.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

namespace {

constexpr char cFormat[] = "Server 192.168.0.7:0x3603 : CMD %i received after %i ms.";

struct TemporaryFile {
    std::string name = "/tmp/log_benchXXXXXX";
    TemporaryFile() { std::fclose(fdopen(mkstemp(name.data()), "w")); }
    ~TemporaryFile() { std::remove(name.c_str()); }
};

double nsOfABufferedWrite()
{
    const TemporaryFile file;
    std::FILE* const stream = std::fopen(file.name.c_str(), "w");
    constexpr int cLines = 200'000;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < cLines; ++i) {
        std::fprintf(stream, cFormat, i, 7);
        std::fputc('\n', stream);
    }
    std::fflush(stream);
    const std::chrono::duration<double, std::nano> spent = std::chrono::steady_clock::now() - start;
    std::fclose(stream);
    return spent.count() / cLines;
}

template<class WriteLine>
void measure(benchmark::State& state, const char* what, WriteLine writeLine)
{
    const double plain = nsOfABufferedWrite();
    const TemporaryFile file;
    const std::unique_ptr<ICLogfile> log(
        ICLogfile::createLogfile(ICLogfile::E_FileLog, QString::fromStdString(file.name), 0x3));
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        writeLine(log.get());
    const std::chrono::duration<double, std::nano> spent = std::chrono::steady_clock::now() - start;
    const double each = spent.count() / static_cast<double>(state.iterations());
    reportBound({ what, each }, 3000, "ns");
    reportRatio({ what, each }, { "a buffered write", plain }, "ns", {});
}

void formattedLine(benchmark::State& state)
{
    measure(state, "a formatted line into a file", [](ICLogfile* log) { log->printf(cFormat, 4711, 7); });
}

void finishedText(benchmark::State& state)
{
    const QString text = QString::asprintf(cFormat, 4711, 7);
    measure(state, "a finished text into a file", [&text](ICLogfile* log) { logText(log, text); });
}

BENCHMARK(formattedLine)->Iterations(500'000);
BENCHMARK(finishedText)->Iterations(500'000);

} // namespace

BENCHMARK_MAIN();
