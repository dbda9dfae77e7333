// What reaches the console and the log file.
#include "bytequeue.h"
#include "TestFiles.h"
#include "commandline.h"
#include "errorcodes.h"
#include "log.h"
#include "realtime.h"

#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

constexpr u64 cSecond = 1'000'000'000;
const char cLogFile[] = "/QUILLON/log/motionctl.log";

} // namespace

TEST(Log, AppendsStartAndEndOfEachRunToItsFile)
{
    rt_sim_drive_clock();
    std::filesystem::create_directories("/QUILLON/log");
    std::ofstream(cLogFile) << "last run";

    RealTime::initModule(nullptr);
    ASSERT_EQ(Log::initModule(nullptr), 0u);
    Log::trace(1, "a trace line is for the console only");
    const std::string date = "[0-9]{2}[.][0-9]{2}[.][0-9]{4} [0-9]{2}:[0-9]{2}:[0-9]{2}";
    const std::string start = "last run\nStarting Log at: " + date;
    rt_task_sleep(2 * cSecond);
    EXPECT_THAT(contentOf(cLogFile), testing::MatchesRegex(start)); // it may crash now

    Log::closeModule();
    EXPECT_THAT(contentOf(cLogFile),
                testing::MatchesRegex(start + "\n0000 00:00[.]00[.]000000 >Closing Log at: " + date));
}

TEST(Log, StopsTheStartWhenItsFileCannotBeOpened)
{
    rt_sim_drive_clock();
    std::strcpy(NCmdLine::sCmdLine.LogFile, "missing/motionctl.log");
    testing::internal::CaptureStderr();
    EXPECT_EQ(Log::initModule(nullptr), u32 { eERR_LogFile });
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error opening '/QUILLON/log/missing/motionctl.log'\n");
}

TEST(Log, OfRootFollowsNoLinkOfAnotherUser)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make a link for somebody else";
    rt_sim_drive_clock();
    std::filesystem::create_directories("/QUILLON/log");
    std::filesystem::create_symlink("/tmp/passwd", cLogFile);
    ASSERT_EQ(lchown(cLogFile, 12, 34), 0);
    EXPECT_EQ(Log::initModule(nullptr), u32 { eERR_LogFile });
    EXPECT_FALSE(std::filesystem::exists("/tmp/passwd"));
}

TEST(Log, PrintsTraceLinesOfTheGroupsThatAreSwitchedOn)
{
    rt_sim_drive_clock();
    RealTime::initModule(nullptr);
    ASSERT_EQ(Log::initModule(nullptr), 0u);
    NCmdLine::sCmdLine.DebugLevel = NCmdLine::cDebugErrors;

    testing::internal::CaptureStdout();
    Log::trace(NCmdLine::cDebugErrors, "\nE: TEST, %d of %s", 3, "100%s");
    Log::trace(NCmdLine::cDebugInformation, "\nI: TEST, silent");
    const std::string longText(1500, 'x');
    Log::writeRT(longText.c_str(), 1500);
    rt_task_sleep(2 * cSecond);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "\nE: TEST, 3 of 100%s" + longText);
}

TEST(Log, StampsLinesWithTheTimeSinceTheFirst)
{
    rt_sim_drive_clock();
    RealTime::RT_OpenRTF();
    const int fileChannel = RealTime::RT_OpenRTF();
    Log::log(Log::cNewLineWithTime, "a");
    rt_task_sleep(90'061'000'001'000); // a day, an hour, a minute, a second and a microsecond
    Log::log(Log::cNewLineWithTime, "b");
    Log::log(0, "c");
    char text[100];
    RealTime::RT_ReadRTF(fileChannel, text, sizeof text - 1);
    EXPECT_STREQ(text, "\n0000 00:00.00.000000 >a\n0001 01:01.01.000001 >bc");
}
