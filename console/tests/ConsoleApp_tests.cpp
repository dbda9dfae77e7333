// The base of console programs: where its reports go, and when it runs.
#include "CConsoleApp.h"
#include "TestApplication.h"
#include "TestLog.h"

#include <gtest/gtest.h>

namespace {

class Program : public CConsoleApp
{
public:
    explicit Program(ICLogfile* log) : CConsoleApp(log, nullptr) { }
    void run() override { ++runs; }
    int runs = 0;
};

std::string reported(Program& program, bool quiet)
{
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    program.setQuiet(quiet);
    program.log(0, "1%s");
    program.debug("2%s");
    program.terror("3%s");
    program.error("4%s");
    return testing::internal::GetCapturedStdout() + "|" + testing::internal::GetCapturedStderr();
}

} // namespace

TEST(ConsoleApp, ReportsToLogAndConsole)
{
    const TestLog log(0xC0000000);
    Program program(nullptr); // begins without a log
    EXPECT_EQ(reported(program, false), "2%s\n3%s\n|4%s\n");
    program.setLogfile(log.get());
    EXPECT_EQ(reported(program, true), "|4%s\n");
    EXPECT_EQ(log.text(), "Tracelog started.\n1%s\n2%s\n3%s\n4%s\n");
}

TEST(ConsoleApp, RunsOnceFromTheEventLoop)
{
    TestApplication application;
    Program program(nullptr);
    program.startDeferred();
    EXPECT_EQ(program.runs, 0);
    for (int i = 0; i < 3; ++i)
        QCoreApplication::processEvents();
    EXPECT_EQ(program.runs, 1);
}
