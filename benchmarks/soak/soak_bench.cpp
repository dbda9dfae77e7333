// Does the whole machine hold? Eight drives move under a host, EtherCAT and the oscilloscope run, PC tools talk to both
// servers, the cores are loaded, and again and again the servers are killed. Run it with tools/sandbox.
//
//     soak_bench [SECONDS [SECONDS BETWEEN KILLS [NICENESS OF THE LOAD]]]     1800 60 0
//
// "Early" sizes are taken a quarter of the way to the next kill. With only a second or two that is before the programs
// are warm, and they seem to grow.
#include "Beats.h"
#include "Clients.h"
#include "Fill.h"
#include "Host.h"
#include "Load.h"
#include "PQ2_Interface.h"
#include "RunningMachine.h"
#include "Sizes.h"

using namespace std::chrono_literals;

namespace {

struct Plan {
    int seconds, secondsBetweenKills, niceness;
};

void install()
{
    writeFile("/opt/QUILLON/etc/conf/vx3Dnc.xml", readFile(SERVER_SETTINGS));
    writeFile("/opt/QUILLON/etc/conf/vx2Dnc.xml", readFile(SERVER_SETTINGS));
    RunningMachine::setParameter("", "VERSION", u8 { 2 }, "user.xml");
    RunningMachine::setParameter("GENERAL", "NO_OF_DRIVES", cDrives, "user.xml");
    qputenv("PUBLIC", "/tmp");
    writeFile("/tmp/QN_AG/PQ2/etc/conf/PQ2_Configuration.xml",
              "<PQ2_CONFIG><NoOfDrives>8</NoOfDrives><EnableGUI>0</EnableGUI></PQ2_CONFIG>");
}

class Soak
{
public:
    void run(const Plan& plan, const Load& load)
    {
        load.start(plan.niceness);
        mHost.start();
        mClients.start();
        Beats beats;
        const auto start = std::chrono::steady_clock::now();
        const std::chrono::seconds period(plan.secondsBetweenKills);
        const int rounds = std::max(plan.seconds / plan.secondsBetweenKills, 1);
        for (int round = 1; round <= rounds; ++round) {
            const auto end = start + round * period;
            std::this_thread::sleep_until(end - 0.75 * period);
            sampleSizes();
            std::this_thread::sleep_until(end);
            Report::say(fill("        round %1 of %2, KB of data:%3", round, rounds, sampleSizes()));
            restartServers(round);
        }
        beats.stopAndReport();
        mClients.stopAndReport();
        mHost.stop();
        Report::judge(RunningMachine::jumps() == 0, fill("drives: %1 set points jumped", RunningMachine::jumps()));
        for (const Sizes* sizes : { &mControllerSizes, &mObjectServerSizes, &mGatewaySizes, &mOwnSizes })
            sizes->report();
        mMachine.endController(); // now its trace is complete
        mHost.report(RunningProgram::outputOf("motionctl"));
    }

private:
    QString sampleSizes()
    {
        return mControllerSizes.sample(mMachine.controller().pid())
               + mObjectServerSizes.sample(mMachine.objectServer()->pid()) + mGatewaySizes.sample(mGateway->pid())
               + mOwnSizes.sample(getpid());
    }

    // The clients' own repeats may bridge the quick restarts, but not the slow ones. Every other time the gateway is
    // there before the object server, which then loads the dictionary under it.
    void restartServers(int round)
    {
        mMachine.objectServer()->kill();
        mGateway->kill();
        std::this_thread::sleep_for(round % 3 == 0 ? 1s : 0s);
        if (round % 2 == 0)
            mGateway = startGateway();
        mMachine.objectServer() = RunningMachine::startObjectServer();
        if (round % 2 != 0)
            mGateway = startGateway();
    }

    static std::unique_ptr<RunningServer> startGateway() { return std::make_unique<RunningServer>("vx2Dnc"); }

    RunningMachine mMachine { { "-lxc40", "-ec", "-d", "3" } }; // traces every command
    std::unique_ptr<RunningServer> mGateway = startGateway();
    Clients mClients;
    Host mHost;
    Sizes mControllerSizes { "motionctl", 64 }, mObjectServerSizes { "vx3Dnc", 20 }, mGatewaySizes { "vx2Dnc", 20 };
    Sizes mOwnSizes { "host and clients", 0 };
};

// The helpers of the tests expect things too, for example that a program ends regularly.
void reportExpectations()
{
    const testing::TestResult& result = testing::UnitTest::GetInstance()->ad_hoc_test_result();
    for (int i = 0; i < result.total_part_count(); ++i)
        Report::complain(result.GetTestPartResult(i).message());
}

} // namespace

int main(int argc, char** argv)
{
    const auto argument = [&](int index, int otherwise) { return argc > index ? std::atoi(argv[index]) : otherwise; };
    const Plan plan = { argument(1, 1800), std::max(argument(2, 60), 1), argument(3, 0) };
    const Load load;
    Report::say(fill("%1 s with load on %2 cores; the servers are killed every %3 s", plan.seconds, load.cores(),
                     plan.secondsBetweenKills));
    if (!std::freopen("/dev/null", "w", stdout))
        return 1;

    install();
    PQ2_initializeLibrary(0, nullptr, nullptr, nullptr, 0, 0);
    try {
        Soak().run(plan, load);
    } catch (const std::exception& error) {
        Report::complain(error.what());
    }
    PQ2_releaseLibrary();
    reportExpectations();
    Report::say(Report::failures() == 0 ? "It holds." : "It doesn't hold.");
    return Report::failures() == 0 ? 0 : 1;
}
