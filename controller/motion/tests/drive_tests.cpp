// The drive commands in the whole controller, with the simulated drives as witnesses.
#include "SimulatedMachine.h"
#include "cyclic.h"
#include "drive.h"
#include "errorcodes.h"
#include "fpgarecords.h"
#include "mathematics.h"
#include "pg.h"
#include "sg.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

using namespace DV;
using namespace TG;
using Machine::axis;
using Machine::drive;

namespace {

struct DriveCommands : testing::Test {
    void SetUp() override
    {
        Machine::start();
        for (int n = 0; n < 2; ++n) {
            ASSERT_EQ(DCMD_turnOn(n), 0u);
            DCMD_setFlags(n, cDFR_IsCalibrated);
        }
    }

    void TearDown() override { EXPECT_EQ(Machine::jumps(), 0u); }

    // Where the two axes come to rest, in increments.
    static std::pair<i32, i32> axesAtRest()
    {
        Machine::runCycles(10);
        return { axis(0).position, axis(1).position };
    }
};

} // namespace

TEST_F(DriveCommands, EveryKindOfMoveEndsOnItsIncrement)
{
    EXPECT_EQ(DCMD_goPosition(0, 1'234'567 * cIncrement, 0), 0u);
    EXPECT_EQ(DCMD_goPosition(1, -3 * cIncrement, 300 * cIncrement), 0u);
    EXPECT_EQ(axesAtRest(), std::pair(1'234'567, -3));

    EXPECT_EQ(DCMD_doVector(1, 0, 77'777 * cIncrement, -100'001 * cIncrement, 0), 0u);
    EXPECT_EQ(DCMD_waitInPosition(0), 0u);
    EXPECT_EQ(axesAtRest(), std::pair(-100'001, 77'777));

    EXPECT_EQ(DCMD_doArc(0, 1, 10, M_PI / 2, 2 * M_PI, false, 0), 0u);
    EXPECT_EQ(axesAtRest(), std::pair(-1, -22'223));

    EXPECT_EQ(DCMD_setGearMode(1, 1, 0, 0, 0, 4000, -3000, 0), 0u);
    EXPECT_EQ(DCMD_goPositionRelative(0, 800'000 * cIncrement, 0), 0u);
    EXPECT_EQ(axesAtRest(), std::pair(799'999, -622'223));
}

TEST_F(DriveCommands, MillimetresEndOnTheirIncrement)
{
    for (i32 target = -2'400'001; target < 3'400'000; target += 123'457) {
        EXPECT_EQ(DCMD_startPositioningJL(0, target / 10'000.0, 400), 0u);
        EXPECT_EQ(DCMD_waitInPosition(0), 0u);
        EXPECT_EQ(axesAtRest().first, target);
    }
}

TEST_F(DriveCommands, AMoveKeepsItsVelocityThroughAShiftOfTheReference)
{
    ASSERT_EQ(DCMD_doMove(0, -200 * cIncrement), 0u);
    ASSERT_EQ(DCMD_waitCondition(0, cDFR_VelocityReached, cDFR_VelocityReached), 0u);
    const i32 before = axesAtRest().first;
    DCMD_setReferenceOffset(0, 1'000'000 * cIncrement);
    EXPECT_NEAR(axesAtRest().first - before, -200 * 11, 1);

    ASSERT_EQ(DCMD_doStop(0, eStop_Standard), 0u);
    EXPECT_EQ(DCMD_waitSpeedZero(0), 0u);
    EXPECT_EQ(axesAtRest().first, wholeIncrements(drive(0).sg_s_out) + 1'000'000);
}

TEST_F(DriveCommands, AFaultEndsTheMoveWithTheDrivesOwnNumber)
{
    Machine::Job move([] { return DCMD_goPosition(0, 2'000'000 * cIncrement, 0); });
    Machine::runCycles(200);
    axis(0).raiseFault = eE2_MotorTemperature;
    EXPECT_EQ(move.result(), eERR_VX2Fault);
    EXPECT_EQ(DCMD_getError(0), eE2_MotorTemperature);
    EXPECT_EQ(DCMD_goPosition(0, 0, 0), eERR_WrongStartCondition);

    EXPECT_EQ(DCMD_turnOn(0), 0u);
    EXPECT_EQ(DCMD_isReadyToGo(0), 0u); // such a fault doesn't cost the reference
    EXPECT_EQ(DCMD_goPosition(0, 0, 0), 0u);
}

TEST_F(DriveCommands, TurningOnSaysWhyADriveIsOff)
{
    DCMD_setFlags(0, cDFR_UnderVoltage | cDFR_OverLoad);
    EXPECT_EQ(DCMD_turnOn(0), eERR_DriveOverload);
    EXPECT_EQ(DCMD_isBusy(0), eERR_NotOperationEnabled);

    Machine::Job turnOn([] { return DCMD_turnOn(2); });
    ASSERT_TRUE(Machine::runUntil([] { return (axis(2).status & NFPGA::State::InterpolatedPositionModeActive) != 0; }));
    axis(2).raiseFault = eE2_PowerLost; // too late for the last step to notice
    EXPECT_EQ(turnOn.result(), eERR_NotOperationEnabled);
}

TEST_F(DriveCommands, SwitchingOnEndsAtOnceWithAFaultOrACancelAndTheDriveIsOff)
{
    constexpr int cSoon = Machine::cSecond / 10;
    for (const u32 reason : { u32 { eE2_MotorTemperature }, u32 { eERR_CommandCanceled } }) {
        int ended = 0;
        for (int cycles = 0; cycles < 60; ++cycles) {
            SCOPED_TRACE(testing::Message() << reason << " after " << cycles);
            Machine::Job turnOn([] { return DCMD_turnOn(0); });
            Machine::runCycles(cycles);
            if (turnOn.isDone())
                break;
            if (reason == eERR_CommandCanceled)
                DCMD_setFlags(0, cDFR_Cancel);
            else
                axis(0).raiseFault = reason;
            const u32 result = turnOn.result(cSoon);
            DCMD_clearFlags(0, cDFR_Cancel);
            const bool isOn = DCMD_isDriveOk(0) == 0; // it was reset with the old faults, or came too late
            EXPECT_TRUE(isOn ? result == 0 : result == reason || result == eERR_NotOperationEnabled) << result;
            ended += result == reason;
        }
        EXPECT_GT(ended, 10);
    }
}

TEST_F(DriveCommands, SwitchingOffIsSoonDoneAlsoWhileAnotherTaskSwitchesTheDriveOn)
{
    for (int cycles = 0; cycles < 60; ++cycles) {
        SCOPED_TRACE(cycles);
        Machine::Job turnOff([=] {
            Machine::runCycles(cycles);
            return DCMD_turnOff(0);
        });
        Machine::Job turnOn([] { return DCMD_turnOn(0); });
        EXPECT_EQ(turnOff.result(Machine::cSecond / 10), 0u);
        DCMD_setFlags(0, cDFR_Cancel);
        turnOn.result();
        DCMD_clearFlags(0, cDFR_Cancel);
    }
}

TEST_F(DriveCommands, TwoTasksThatSwitchTheSameDriveAreBothSoonDone)
{
    constexpr int cSoon = Machine::cSecond / 10;
    for (u32 (*const other)(int, int) : { DCMD_turnOn, DCMD_turnOff })
        for (int cycles = 0; cycles < 60; ++cycles) {
            SCOPED_TRACE(cycles);
            Machine::Job turnOn([] { return DCMD_turnOn(0); });
            Machine::runCycles(cycles);
            Machine::Job second([=] { return other(0, 0); });
            EXPECT_NE(turnOn.result(cSoon), NTypes::U32_MAX);
            EXPECT_EQ(second.result(cSoon), 0u);
            EXPECT_TRUE(other == DCMD_turnOff || DCMD_isBusy(0) == 0);
        }
}

TEST_F(DriveCommands, ADriveComesOnWhereItStandsWhateverItsSetPointDidMeanwhile)
{
    const i32 position = axesAtRest().second;
    ASSERT_EQ(DCMD_turnOff(1), 0u);
    ASSERT_EQ(DCMD_setGearMode(1, 1, 0, 0, 0, 1, 1, 0), 0u);
    ASSERT_EQ(DCMD_goPositionRelative(0, 100'000 * cIncrement, 0), 0u);
    EXPECT_EQ(DCMD_turnOn(1), 0u);
    EXPECT_EQ(axesAtRest().second, position);
}

TEST_F(DriveCommands, AGantryThatGoesAskewIsSwitchedOff)
{
    ASSERT_EQ(DCMD_goPosition(1, drive(0).sg_s_out, 0), 0u);
    ASSERT_EQ(DCMD_setGantryMode(eGantry_Couple, 0, 1), 0u);
    EXPECT_EQ(DCMD_goPosition(0, 600'000 * cIncrement, 0), 0u);
    EXPECT_EQ(axesAtRest(), std::pair(600'000, 600'000));

    drive(0).PositionErrorWindowSize = 5000 * cIncrement;
    axis(1).isBlocked = 1;
    EXPECT_EQ(DCMD_goPosition(0, 0, 0), 0x160u);
    axesAtRest();
    EXPECT_EQ(DCMD_isDriveOk(0), eERR_NotOperationEnabled);
    EXPECT_EQ(DCMD_isDriveOk(1), eERR_NotOperationEnabled);
}

// nojumps_tests.cpp aims at the generators; here all lists run, and the commands meet the rubbish too.
TEST(DriveRecords, MayHoldRubbishWhileTheListsRun)
{
    Machine::start({ "-d", "0" }, 8);
    std::mt19937 random;
    u8* const bytes = reinterpret_cast<u8*>(psDrivesData);
    for (int round = 0; round < 400; ++round) {
        std::generate_n(bytes, cMaxDrives * sizeof(tsDriveData), [&] { return static_cast<u8>(random()); });
        for (int n = 0; n < cMaxDrives; ++n) {
            drive(n).sg_cmd = static_cast<u16>(random() % 16);
            PG::computeBaseParameters(drive(n));
            PG::computeProfilData(drive(n));
            computeMoveData(drive(n).sg_move_next);
            DCMD_isReadyToGo(n);
            SG::doCmdPositioningJL(drive(n).SG_JL_s_dest, drive(n).v_new, static_cast<u16>(n));
        }
        DCMD_setReferenceOffset(round % cMaxDrives, drive(0).s_adjust);
        Machine::runCycles(5);
    }
    const u32 cycles = Cyclic::CycleCounter;
    Machine::runCycles(10);
    EXPECT_EQ(Cyclic::CycleCounter, cycles + 10);
}
