// What a developer at the debugger gets to see.
#include "SimulatedMachine.h"
#include "testdumps.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(Dumps, ShowTheRunningMachine)
{
    Machine::axis(1).position = -2;
    Machine::start({}, 2);
    const u32 words[9] { 0xA, 0, 0, 0, 0, 0, 0, 0, 0xB };
    testing::internal::CaptureStdout();
    NTest::showBuffer(words, 9, 2);
    NTest::showConfiguration();
    NTest::showZF4Data(1);
    NTest::showFPGA(1);
    NTest::showActualData(0);
    NTest::showPCIData();
    const std::string shown = testing::internal::GetCapturedStdout();
    for (const char* line :
         { "\n   8:        a        0", "\n  28:        b\n", "Drive[ 1]->",
           "\nIN:  7070707,   OUT: ", " [1] CTRL: 8000, M0_L:    0,",
           " STATE:  250, M0: fffffffe, M1: fffe, I_ACT:    0,", "DFR[2]:        0, ", "      401      402" })
        EXPECT_THAT(shown, HasSubstr(line));
}
