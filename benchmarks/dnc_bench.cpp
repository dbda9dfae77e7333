// A client reads 160 bytes of an object from vx3Dnc, next to a bare echo of datagrams of the same sizes: the round trip
// that the network takes anyway. Then with 16 clients at once, and the memory of the server with 5,000 objects. And the
// same read through the PC client.
#include "ICDncClient.h"
#include "ICLogfile.h"
#include "NServerPorts.h"
#include "NTypes.h"
#include "Ratio.h"
#include "z7tShm.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>

#include <arpa/inet.h>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>
#include <numeric>
#include <sched.h>
#include <string>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr u16 cEchoPort = 0x3604;
constexpr u32 cObjectCount = 5000;
constexpr u32 cBlockSize = 1024 * 1024;
constexpr const char* cDictionary = "/tmp/dictionary.xml";

// Return port, header and device; 160 bytes from offset 0 of object 0x400.
using Request = std::array<u8, 26>;
constexpr Request cReadCommand = { 0, 0, 10, 0, 0, 0, 1, 0, 0, 0, 3, 0, 0, 0, 0, 0, 160, 0, 0, 0, 0, 0, 0, 4, 0, 0 };
constexpr size_t cResponseSize = 178;

sockaddr_in address(u16 port)
{
    sockaddr_in result = {};
    result.sin_family = AF_INET;
    result.sin_port = htons(port);
    result.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return result;
}

int boundSocket(u16 port)
{
    const int handle = socket(AF_INET, SOCK_DGRAM, 0);
    const sockaddr_in own = address(port);
    if (bind(handle, reinterpret_cast<const sockaddr*>(&own), sizeof own) != 0)
        abort();
    const timeval limit = { 1, 0 };
    setsockopt(handle, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    return handle;
}

class Client
{
public:
    explicit Client(u16 port) : mServer(address(port))
    {
        sockaddr_in own = {};
        socklen_t size = sizeof own;
        getsockname(mSocket, reinterpret_cast<sockaddr*>(&own), &size);
        const u16 returnPort = ntohs(own.sin_port);
        std::memcpy(mRequest.data(), &returnPort, sizeof returnPort);
        mRequest[4] = std::accumulate(mRequest.begin(), mRequest.end(), u8(0)); // the checksum, which was 0
    }
    ~Client() { close(mSocket); }

    bool ask()
    {
        std::array<u8, 2048> answer;
        sendto(mSocket, mRequest.data(), mRequest.size(), 0, reinterpret_cast<const sockaddr*>(&mServer),
               sizeof mServer);
        return recv(mSocket, answer.data(), answer.size(), 0) == ssize_t(cResponseSize);
    }

private:
    const int mSocket = boundSocket(0);
    const sockaddr_in mServer;
    Request mRequest = cReadCommand;
};

// The same request as a blocking read.
class PcClient
{
public:
    bool ask()
    {
        return mpClient->getArrayValueByIndex({}, mHost, NServerPorts::cObjectServer, 0x400, 0, 160, true, 1000, mValue)
               == NZor7Comm::E_NONE;
    }

private:
    const std::unique_ptr<ICLogfile> mpLog { ICLogfile::createLogfile(ICLogfile::E_NullLog, {}, 0) };
    const std::unique_ptr<ICDncClient> mpClient { ICDncClient::createClient(mpLog.get()) };
    const QHostAddress mHost { QHostAddress::LocalHost };
    QByteArray mValue;
};

pid_t startProcess(void (*run)())
{
    const pid_t process = fork();
    if (process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        run();
        _exit(1);
    }
    return process;
}

void echo()
{
    const int handle = boundSocket(cEchoPort);
    std::array<u8, 2048> buffer = {};
    for (;;) {
        sockaddr_in peer;
        socklen_t size = sizeof peer;
        if (recvfrom(handle, buffer.data(), buffer.size(), 0, reinterpret_cast<sockaddr*>(&peer), &size) > 0)
            sendto(handle, buffer.data(), cResponseSize, 0, reinterpret_cast<const sockaddr*>(&peer), size);
    }
}

// The objects that the server itself reads, the one of the benchmark, and as many others as a controller has.
void makeController()
{
    shm_remove("GLOBAL"); // of an earlier run
    void* const area = shmMu_initialize("GLOBAL", 2 * cBlockSize, SHM_ALLOC_PERSISTANT);
    constexpr u32 cReady = 1;
    std::memcpy(shmMu_allocBlock(area, 7, cBlockSize), &cReady, sizeof cReady);

    std::ofstream file(cDictionary);
    const auto object = [&](u32 id, u32 offset, const char* unit, u32 arrayLength) {
        char name[32];
        snprintf(name, sizeof name, "[%04x]Object", id);
        file << "<Object id='" << id << "' r='1' w='1'><Name>" << name << "</Name><Link offset='" << offset
             << "'/><Unit>" << unit << "</Unit><ArrayLength>" << arrayLength << "</ArrayLength></Object>\n";
    };
    file << "<Zor7ObjectServerConfig version='1.0'><Dictionary id='0'><SharedMemory id='GLOBAL'><Block id='7'>";
    object(0x0000, 0, "UNIT_U32", 1);
    object(0x0100, 4, "UNIT_U32", 1);
    object(0x0105, 8, "UNIT_U32", 1);
    object(0x0300, 16, "UNIT_STRING32", 1);
    object(0x0400, 128, "UNIT_U32", 40);
    for (u32 i = 5; i < cObjectCount; i++)
        object(0x1000 + i, 512 + 8 * i, "UNIT_F64", 1);
    file << "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>";
}

void runServer()
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../bin/vx3Dnc";
    if (!freopen("/tmp/vx3Dnc.out", "w", stdout))
        return;
    execl(program.c_str(), "vx3Dnc", ("-f=" + std::string(cDictionary)).c_str(), nullptr);
}

pid_t server = 0;

void ask(benchmark::State& state, u16 port)
{
    Client client(port);
    for (auto _ : state) {
        if (!client.ask())
            giveUp("no answer, or a wrong one");
    }
    state.SetItemsProcessed(state.iterations());
}

void bareEcho(benchmark::State& state)
{
    ask(state, cEchoPort);
}

void readObject(benchmark::State& state)
{
    ask(state, NServerPorts::cObjectServer);
}

// The round trips of two clients. In turns, so that both meet the same machine.
template<class Measured>
void compare(benchmark::State& state, const char* what, Measured measured, const char* against, Client base,
             double limit)
{
    using Clock = std::chrono::steady_clock;
    constexpr int cRoundTrips = 500;
    const auto measure = [&](auto& client) {
        const Clock::time_point start = Clock::now();
        for (int i = 0; i < cRoundTrips; i++)
            if (!client.ask())
                giveUp("no answer, or a wrong one");
        return std::chrono::duration<double>(Clock::now() - start).count();
    };
    double baseTime = 0;
    double measuredTime = 0;
    for (auto _ : state) {
        baseTime += measure(base);
        measuredTime += measure(measured);
    }
    const double toUs = 1e6 / cRoundTrips / double(state.iterations());
    reportRatio({ what, measuredTime * toUs }, { against, baseTime * toUs }, "us", limit);
}

void readObjectByBareEcho(benchmark::State& state)
{
    compare(state, "a read from vx3Dnc", Client(NServerPorts::cObjectServer), "a bare echo", Client(cEchoPort), 2);
}

void comparePcClient(benchmark::State& state, const char* what)
{
    compare(state, what, PcClient(), "a read with a bare socket", Client(NServerPorts::cObjectServer), 2.5);
}

void pcClientByReadObject(benchmark::State& state)
{
    comparePcClient(state, "a blocking read of the PC client");
}

// Left to the scheduler, the ratio mostly tells whether the bare client happened to share a processor with the server,
// which a PC never does. Here the PC's threads stay on one processor, and the server on the others.
void pcClientByReadObjectApart(benchmark::State& state)
{
    cpu_set_t all;
    sched_getaffinity(0, sizeof all, &all);
    cpu_set_t pc = {};
    CPU_SET(sched_getcpu(), &pc);
    cpu_set_t others;
    CPU_XOR(&others, &all, &pc);
    const auto place = [](const cpu_set_t& ofPc, const cpu_set_t& ofServer) {
        sched_setaffinity(0, sizeof ofPc, &ofPc);
        for (const auto& thread : std::filesystem::directory_iterator("/proc/" + std::to_string(server) + "/task"))
            sched_setaffinity(std::stoi(thread.path().filename()), sizeof ofServer, &ofServer);
    };
    place(pc, others);
    comparePcClient(state, "the same, on its own processor");
    place(all, all);
}

void residentMemory(benchmark::State& state)
{
    for (auto _ : state) { }
    std::ifstream status("/proc/" + std::to_string(server) + "/status");
    std::string word;
    while (status >> word && word != "VmRSS:") { }
    double kilobytes = 0;
    if (!(status >> kilobytes))
        giveUp("vx3Dnc is gone");
    reportBound({ "vx3Dnc with 5,000 objects, resident", kilobytes / 1024 }, 30, "MB");
}

BENCHMARK(bareEcho)->UseRealTime()->Threads(1)->Threads(16);
BENCHMARK(readObject)->UseRealTime()->Threads(1)->Threads(16);
BENCHMARK(readObjectByBareEcho)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(pcClientByReadObject)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(pcClientByReadObjectApart)->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(residentMemory)->Iterations(1);

} // namespace

int main(int argc, char** argv)
{
    makeController();
    startProcess(echo);
    server = startProcess(runServer);
    for (int i = 0; !Client(NServerPorts::cObjectServer).ask(); i++) {
        if (i == 10)
            giveUp("vx3Dnc doesn't answer");
        usleep(100000);
    }
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    kill(server, SIGTERM);
    return 0;
}
