// The state machine of the drive profile, seen through its block.
#include "SimulatedMachine.h"
#include "iec61800_7_201.h"

#include <gtest/gtest.h>

using namespace NIEC61800_7_201;

namespace {

using StateAndStatus = std::pair<int, int>;

struct Ds402 : testing::Test {
    void SetUp() override { Machine::start({ "-ds402" }); }

    static tsObjects& drive() { return psIEC61800_7_201->drives[0]; }
    static StateAndStatus after(u16 control)
    {
        drive().O6040_ControlWord = control;
        Machine::runCycles(1);
        return { int { drive().State }, int { drive().O6041_StatusWord } };
    }
};

} // namespace

TEST_F(Ds402, GoesUpAStepInEveryCycleOnceTheMachineHasItsParameters)
{
    EXPECT_EQ(after(0), StateAndStatus(2, 0x40));
    EXPECT_EQ(i32 { drive().O607B_PositionRangeLimit.minimum }, -100000);

    TG::psMachineData->Paramized = 0;
    drive().State = eStateIdle;
    EXPECT_EQ(after(0xF), StateAndStatus(1, 0));
    EXPECT_EQ(u16 { drive().O6040_ControlWord }, 0);
    EXPECT_EQ(after(0xF), StateAndStatus(1, 0));
    TG::psMachineData->Paramized = 1;
    for (const StateAndStatus& expected :
         { StateAndStatus(2, 0x40), { 3, 0x21 }, { 4, 0x23 }, { 5, 0x27 }, { 5, 0x27 } })
        EXPECT_EQ(after(0xF), expected);
    EXPECT_EQ(after(0x7), StateAndStatus(4, 0x23));
}

TEST_F(Ds402, AnswersEveryCommandInEveryState)
{
    constexpr int cBefore = 0xFF7F; // so it shows which bits are kept
    const std::map<char, StateAndStatus> outcomes = {
        { 'D', { 2, 0x40 } },   { 'd', { 2, 0 } },      { 'R', { 3, 0xFF39 } }, { 'r', { 3, 0 } },
        { 'S', { 4, 0xFF3B } }, { 's', { 4, 0xFF7B } }, { 'O', { 5, 0xFF3F } },
    };
    const std::map<u16, std::string> byControlWord = {
        //   0123456789ABCDEF
        { 2, "......RR......RR" }, //
        { 3, "D......SD......S" }, //
        { 4, "rdddddr.ddddddrO" }, //
        { 5, "dddddddsddddddd." }, //
        { 6, "................" }, //
        { 8, "................" },
    };
    for (const auto& [state, row] : byControlWord) {
        for (u16 command = 0; command < 16; ++command) {
            drive().State = state;
            drive().O6041_StatusWord = cBefore;
            const StateAndStatus expected =
                row[command] == '.' ? StateAndStatus(state, cBefore) : outcomes.at(row[command]);
            EXPECT_EQ(after(0xFFF0 | command), expected) << "state " << state << ", command " << command;
        }
    }
}

TEST_F(Ds402, ClearsTheErrorWhileTheStatusHasAWarning)
{
    drive().O603F_ErrorCode = 7;
    after(0x80);
    EXPECT_EQ(u16 { drive().O603F_ErrorCode }, 7) << "the fault reset of the control word isn't looked at";
    drive().O6041_StatusWord = c_warning;
    after(0);
    EXPECT_EQ(u16 { drive().O603F_ErrorCode }, 0);
}
