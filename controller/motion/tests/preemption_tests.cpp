// The cyclic task may run between any two instructions of a command. Here it runs between all of them: the processor
// goes in single steps, and each step is followed by a cycle.
#if defined(__x86_64__)

#include "Generators.h"
#include "SingleSteps.h"
#include "commandline.h"

using namespace DV;
using namespace TG;

namespace {

struct Preemption : Generators {
    double largestGain = 0; // from one step of an axis to the next

    void SetUp() override
    {
        Generators::SetUp();
        NCmdLine::sCmdLine.DebugLevel = 0;
        afterCycle = [this, positions = std::vector<i64>(cDrives), steps = std::vector<i64>(cDrives)]() mutable {
            for (size_t n = 0; n < cDrives; ++n) {
                const i64 position = drives[n].sg_s_out - drives[n].cal_ReferenceOffset;
                const i64 step = position - std::exchange(positions[n], position);
                largestGain = std::max(largestGain, std::abs(increments(step - std::exchange(steps[n], step))));
            }
        };
    }

    // The steps end with the command, or where it first waits.
    template<typename Command>
    u32 preempted(Command command)
    {
        return SingleSteps::run(
            command, [this] { cycle(); }, RealTime::RT_waitNextNRTCycle);
    }

    static void expectToArrive(int drive, double position)
    {
        EXPECT_EQ(DCMD_waitInPosition(drive), 0u);
        EXPECT_EQ(increments(drives[drive].sg_s_out), position);
    }
};

} // namespace

TEST_F(Preemption, NoMoveStartsOrChangesWithHalfOfItsNumbers)
{
    EXPECT_EQ(preempted([] { return DCMD_startPositioning(0, inc(300'000), inc(500)); }), 0u);
    expectToArrive(0, 300'000);
    EXPECT_EQ(preempted([] { return DCMD_doVector(1, 0, inc(200'000), inc(-100'000), 0); }), 0u);
    expectToArrive(0, -100'000);
    expectToArrive(1, 200'000);

    EXPECT_EQ(preempted([] { return DCMD_startPositioningJL(0, 900, 100); }), 0u);
    EXPECT_EQ(preempted([] { return DCMD_startPositioningJL(0, 1000, 200); }), 0u);
    EXPECT_EQ(preempted([] { return DCMD_setReferenceOffset(0, inc(4'000'000)); }), 0u);
    expectToArrive(0, 6'000'000);

    EXPECT_EQ(preempted([] { return DCMD_setGearMode(1, 2, 0, 0, 0, 2000, -1000, 0); }), 0u);
    EXPECT_EQ(preempted([] { return DCMD_doMove(0, inc(-700)); }), 0u);
    EXPECT_EQ(preempted([] { return DCMD_doStop(0, eStop_Profile); }), 0u);
    EXPECT_EQ(DCMD_waitSpeedZero(0), 0u);
    EXPECT_NEAR(increments(drives[2].sg_s_out), (6'000'000 - increments(drives[0].sg_s_out)) / 2, 0.01);
    EXPECT_LT(largestGain, 14); // 13, fitted to whole samples
}

TEST_F(Preemption, AMoveDoesNotUndoTheHoldThatEndsIt)
{
    ASSERT_EQ(DCMD_doVector(0, 1, inc(90'000'000), inc(90'000'000), 0), 0u);
    EXPECT_EQ(preempted([] { return DCMD_setTargetPosition(0, inc(5)); }), 0u);
    EXPECT_EQ(stepsUntilHold(0), std::vector { 0.0 });
    EXPECT_EQ(increments(drives[0].sg_s_out), 5);
    EXPECT_EQ(+drives[0].ipm_Mode, eIPM_NoInterpolation);
}

TEST_F(Preemption, AMoveThatTheGuardStopsAtOnceLeavesTheDriveHolding)
{
    drives[0].gantry_SlaveAxis = 1;
    setFlag(drives[0], cDFR_GantryMaster);
    DCMD_setTargetPosition(1, inc(100'000));
    run(2);
    EXPECT_EQ(preempted([] { return DCMD_startPositioningJL(0, 50, 100); }), 0u);
    run(2);
    EXPECT_EQ(+drives[0].DriveError, eERR_GantryOutOfWindow);
    EXPECT_EQ(+drives[0].sg_function, SG_STATE_Hold);
}

#endif
