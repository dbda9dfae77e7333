// Scripts.
#include "CUtil.h"
#include "realtime.h"

#include <gtest/gtest.h>

#include <QFile>

#include <cstdio>
#include <cstdlib>
#include <utility>

TEST(Script, ReturnsTheStatusOfTheShell)
{
    rt_sim_drive_clock();
    EXPECT_EQ(CUtil::executeScript("true"), 0);
    EXPECT_EQ(CUtil::executeScript("exit 2"), 512);
    EXPECT_EQ(CUtil::executeScript("kill -HUP $$"), 1) << "a status of 1 is no success";
    EXPECT_EQ(CUtil::executeScript("touch /tmp/ran #" + QString(240, '-')), -1);
    EXPECT_FALSE(QFile::exists("/tmp/ran"));
}

TEST(Script, PrintsThroughTheOutputOfTheController)
{
    char* text = nullptr;
    size_t length = 0;
    std::FILE* const output = std::exchange(stdout, open_memstream(&text, &length));
    const int status = CUtil::executeScript("echo stopping; echo 'no master' >&2");
    std::fclose(std::exchange(stdout, output));
    EXPECT_EQ(status, 0);
    EXPECT_STREQ(text, "stopping\nno master\n");
    std::free(text);
}

TEST(Script, RunsAfterThatOfATaskWhichWasDeletedMeanwhile)
{
    const auto startDriver = [](void*) {
        CUtil::executeScript("touch /tmp/begun; until [ -e /tmp/deleted ]; do sleep 0.01; done; touch /tmp/started");
    };
    const int task = RealTime::RT_createThread("starter", 10, false, false, startDriver, nullptr, false, true);
    while (!QFile::exists("/tmp/begun"))
        RealTime::RT_sleepMS(1);
    RealTime::RT_deleteThread(task);
    ASSERT_TRUE(QFile("/tmp/deleted").open(QFile::WriteOnly));
    EXPECT_EQ(CUtil::executeScript("test -e /tmp/started"), 0);
}
