// The order in which modules start and close.
#include "startstop.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string calls;

u32 start(void* name)
{
    calls += static_cast<const char*>(name);
    return 0;
}
u32 failToStart(void*)
{
    return 0x108;
}

template<char name>
void close()
{
    calls += name;
}

void queueStart(u32 (*function)(void*), const char* name)
{
    StartStop::QueueStartUpFunction(function, name, const_cast<char*>(name));
}

} // namespace

TEST(StartUp, StopsAtTheModuleThatFailsAndNamesIt)
{
    EXPECT_EQ(StartStop::DoStartUp(), 0u) << "nothing queued";
    queueStart(start, "A");
    queueStart(start, "B");
    queueStart(failToStart, "Broken");
    queueStart(start, "C");
    testing::internal::CaptureStdout();
    EXPECT_EQ(StartStop::DoStartUp(), 0x108u);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "fault in: Broken\n");
    EXPECT_EQ(calls, "AB");
}

TEST(StartUp, RefusesOneFunctionTooMany)
{
    for (int i = 0; i < 50; ++i)
        queueStart(start, ".");
    testing::internal::CaptureStdout();
    queueStart(start, "Overflow");
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Overflow"), std::string::npos);
    StartStop::DoStartUp();
    EXPECT_EQ(calls, std::string(50, '.'));
}

TEST(ShutDown, ClosesTheLastFirstAndOnlyOnce)
{
    StartStop::QueueShutDownFunction(close<'A'>, "A");
    StartStop::QueueShutDownFunction([] { StartStop::QueueShutDownFunction(close<'x'>, "queued while closing"); }, "B");
    StartStop::QueueShutDownFunction(close<'C'>, "C");
    StartStop::DoShutDown();
    StartStop::DoShutDown();
    EXPECT_EQ(calls, "CxA");
}
