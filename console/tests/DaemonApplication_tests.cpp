// Daemons as processes: the start in the background, the PID file, and signals.
#include "CDaemonApplication.h"
#include "TestApplication.h"
#include "TestTools.h"

#include <csignal>
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

using testing::ElementsAre;

namespace {

const std::string cTestDaemon = PROGRAM_DIR "/../tests/testDaemon ";
constexpr char cPidFile[] = "/var/run/testDaemon.pid";
constexpr char cLogFile[] = "/QUILLON/log/testDaemon.log";
constexpr char cOutputFile[] = "/QUILLON/log/testDaemon.out";

// The application object of a program "unit", in this process.
struct Unit {
    char name[16] = "./bin/unit";
    char* argv[2] = { name, nullptr };
    int argc = 1;
    CDaemonApplication application { argc, argv };
};
constexpr char cUnitPidFile[] = "/var/run/unit.pid";

} // namespace

TEST(Daemon, HandsItsStartResultToWhoeverStartedIt)
{
    const struct {
        std::string command;
        int exitCode;
        std::string output;
    } cases[] = {
        { "start 3 'port 100%s%n is taken'", 3, "Child Result = 3, Message = \"port 100%s%n is taken\".\n" },
        { "start 256 ''", 1, "Child Result = 256, Message = \"\".\n" }, // its low 8 bits would say success
        { "start 3 x <&- >&- 2>&-", 3, "" },
        { "die", 1, "Stream Error while reading Result.\n" },
        { "start 0 ''", 0, "" },
    };
    for (const auto& [command, exitCode, output] : cases) {
        const Outcome start = run(cTestDaemon + command);
        EXPECT_EQ(start.exitCode, exitCode) << command;
        EXPECT_EQ(start.output, output) << command;
        // A failed one may still be on its way out.
        if (exitCode != 0) {
            EXPECT_TRUE(eventually([] { return !QFile::exists(cPidFile); })) << command;
        }
    }
    EXPECT_EQ(contentOf(cOutputFile), "printed by the daemon\n");
}

// More than once on a machine that is so busy that the report needs more than that second.
TEST(Daemon, MayReportInTheLastSecondInWhichItIsWaitedFor)
{
    EXPECT_TRUE(
        eventually([] { return run(cTestDaemon + "startSlow 3 x").output == "Child Result = 3, Message = \"x\".\n"; }));
}

TEST(Daemon, IsASingleInstanceThatCanBeSignalledAndStopped)
{
    EXPECT_EQ(run(cTestDaemon + "1").exitCode, 1) << "nobody is there yet";
    ASSERT_EQ(run(cTestDaemon + "start 0 ''").exitCode, 0);
    ASSERT_TRUE(eventuallyContains(cLogFile, "running"));
    const std::string pid = contentOf(cPidFile);
    EXPECT_EQ(run("cd /proc/" + pid.substr(0, pid.size() - 1) + " && cut -d ' ' -f 7 stat && readlink cwd fd/0").output,
              "0\n/\n/dev/null\n")
        << "no terminal, no directory, no input";

    const Outcome second = run(cTestDaemon + "start 0 ''");
    EXPECT_EQ(second.exitCode, 7);
    EXPECT_EQ(contentOf(cPidFile), pid);

    EXPECT_EQ(run(cTestDaemon + "1").exitCode, 0);
    EXPECT_TRUE(eventuallyContains(cLogFile, "signal 1\n"));
    EXPECT_EQ(run(cTestDaemon + "2").exitCode, 0);
    EXPECT_TRUE(eventuallyContains(cLogFile, "signal 2\n"));
    EXPECT_EQ(run(cTestDaemon + "15").exitCode, 0);
    EXPECT_TRUE(eventually([] { return !QFile::exists(cPidFile); }));
}

TEST(Daemon, StartsAgainAfterItWasKilled)
{
    ASSERT_EQ(run(cTestDaemon + "start 0 ''").exitCode, 0);
    const int pid = std::stoi(contentOf(cPidFile));
    ::kill(pid, SIGKILL);
    ASSERT_TRUE(eventually([pid] { return ::kill(pid, 0) != 0; }));
    EXPECT_EQ(run(cTestDaemon + "start 0 ''").exitCode, 0);
    EXPECT_NE(std::stoi(contentOf(cPidFile)), pid);
}

TEST(Daemon, IsNotTakenForAStrangerWhoGotItsNumber)
{
    const pid_t stranger = ::fork();
    if (stranger == 0)
        ::_exit(::execlp("sleep", "sleep", "infinity", nullptr));
    writeFile(cPidFile, QByteArray::number(stranger) + '\n');
    EXPECT_EQ(run(cTestDaemon + "15").exitCode, 1);
    EXPECT_EQ(run(cTestDaemon + "start 0 ''").exitCode, 0);
    EXPECT_EQ(::waitpid(stranger, nullptr, WNOHANG), 0) << "it was ended";
    ::kill(stranger, SIGKILL);
    ::waitpid(stranger, nullptr, 0);
}

TEST(Daemon, IsNotTakenForAProcessThatHasEndedAndIsStillListed)
{
    const pid_t ended = ::fork();
    if (ended == 0)
        ::_exit(0);
    siginfo_t end;
    ASSERT_EQ(::waitid(P_PID, static_cast<id_t>(ended), &end, WEXITED | WNOWAIT), 0);
    writeFile(cPidFile, QByteArray::number(ended) + '\n');
    EXPECT_EQ(run(cTestDaemon + "15").exitCode, 1);
    EXPECT_EQ(run(cTestDaemon + "start 0 ''").exitCode, 0);
    ::waitpid(ended, nullptr, 0);
}

TEST(Daemon, IsStillFoundWhenAnUpdateHasReplacedItsProgram)
{
    const std::string copy = "cp " + cTestDaemon + "/tmp/new; mv /tmp/new /tmp/testDaemon; ";
    ASSERT_EQ(run(copy + "/tmp/testDaemon start 0 ''").exitCode, 0);
    EXPECT_EQ(run(copy + "/tmp/testDaemon start 0 ''").exitCode, 7);
    EXPECT_EQ(run("/tmp/testDaemon 15").exitCode, 0);
}

TEST(Daemon, SurvivesAReportThatNobodyWaitsForAnyMore)
{
    const Outcome start = run(cTestDaemon + "startLate 0 ''");
    EXPECT_EQ(start.exitCode, 1);
    EXPECT_EQ(start.output, "Timeout wihle waiting for init result of child.\n");
    EXPECT_TRUE(eventuallyContains(cLogFile, "Child: Error 32 while writing into the pipe. -> Broken pipe"));
    EXPECT_TRUE(eventuallyContains(cLogFile, "running"));
}

TEST(PidFile, DecidesWhoMayStart)
{
    const std::string self = std::to_string(::getpid());
    const struct {
        std::string content;
        bool mayStart;
        int running;
    } cases[] = {
        { "4194305\n", true, 0 }, // higher than any process id: a dead one
        { self + "\n", false, ::getpid() },
        { "", false, 0 },
        { "0\n", false, 0 },
        { "-1\n", false, 0 }, // would signal every process
        { "99999999999\n", false, 0 },
        { "garbage\n", false, 0 },
    };
    for (const auto& [content, mayStart, running] : cases) {
        writeFile(cUnitPidFile, content.c_str());
        {
            Unit unit;
            EXPECT_EQ(unit.application.unixGetRunningInstancePid(), running) << content;
            EXPECT_EQ(unit.application.makeSingleInstance(), mayStart) << content;
            EXPECT_EQ(contentOf(cUnitPidFile), mayStart ? self + "\n" : content);
        }
        EXPECT_EQ(QFile::exists(cUnitPidFile), !mayStart) << "only the one who wrote it removes it: " << content;
    }
}

TEST(PidFile, OfAServerBeforeThatHadTheSameNumberNamesNobody)
{
    writeFile(cUnitPidFile, QByteArray::number(::getpid()));
    constexpr std::timespec cLongAgo[2] = {};
    ASSERT_EQ(::utimensat(AT_FDCWD, cUnitPidFile, cLongAgo, 0), 0);
    Unit unit;
    EXPECT_EQ(unit.application.unixGetRunningInstancePid(), 0);
    EXPECT_TRUE(unit.application.makeSingleInstance());
}

TEST(PidFile, OfADeadProcessGoesToOneOfManyWhoStartAtOnce)
{
    Unit unit;
    for (int round = 0; round < 30; ++round) {
        writeFile(cUnitPidFile, "4194305\n");
        int go[2], results[2];
        ASSERT_TRUE(::pipe(go) == 0 && ::pipe(results) == 0);
        pid_t starters[4];
        for (pid_t& starter : starters) {
            if ((starter = ::fork()) != 0)
                continue;
            char result;
            ::close(go[1]);
            result = ::read(go[0], &result, 1) == 0 && unit.application.makeSingleInstance();
            ::_exit(::write(results[1], &result, 1) == 1 ? ::pause() : 1);
        }
        ::close(go[1]);
        int winners = 0;
        char result = 0;
        for (size_t i = 0; i < std::size(starters) && ::read(results[0], &result, 1) == 1; ++i)
            winners += result;
        for (const pid_t starter : starters) {
            ::kill(starter, SIGKILL);
            ::waitpid(starter, nullptr, 0);
        }
        ASSERT_EQ(winners, 1);
    }
}

TEST(PidFile, StaysWhenItHasBecomeAnothers)
{
    {
        Unit unit;
        ASSERT_TRUE(unit.application.makeSingleInstance());
        writeFile(cUnitPidFile, "1\n");
    }
    EXPECT_EQ(contentOf(cUnitPidFile), "1\n");
}

TEST(PidFile, IsNotNeededOnAMachineThatHasNoPlaceForIt)
{
    QFile::link("/missing/directory/unit.pid", cUnitPidFile); // nothing can be written there
    Unit unit;
    EXPECT_TRUE(unit.application.makeSingleInstance());
    EXPECT_FALSE(unit.application.isSingleInstance());
}

TEST(Signals, ArriveInOrderInTheEventLoop)
{
    Unit unit;
    std::vector<int> arrived;
    QObject::connect(&unit.application, &CDaemonApplication::daemonControlActivated,
                     [&](int signal) { arrived.push_back(signal); });
    for (const int signal : { SIGHUP, SIGINT })
        unit.application.unixActivateSignalPassing(signal);
    for (const int signal : { SIGHUP, SIGINT, SIGHUP })
        ::raise(signal);
    EXPECT_TRUE(arrived.empty());
    EXPECT_TRUE(soon([&] { return arrived.size() == 3; }));
    EXPECT_THAT(arrived, ElementsAre(SIGHUP, SIGINT, SIGHUP));
}
