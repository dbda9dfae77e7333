// The simulated drives, walked through their states and watched by the cyclic task.
#include "SimulatedMachine.h"
#include "drive.h"
#include "drive_state_machine.h"
#include "errorcodes.h"
#include "mathematics.h"
#include "fpga.h"
#include "machine.h"
#include "scalecompensation.h"

#include <gtest/gtest.h>

using namespace Machine;
using namespace NDriveStateMachine;
using namespace TG;

namespace {

u32 walk(ECommand command, u16 number = 0)
{
    return VX2_doStateMachineCmd(number, command, cNoMode);
}

void enable(u16 number = 0)
{
    for (const ECommand command : { eDC_evShutDown, eDC_evSwitchOn, eDC_evEnableOperation })
        ASSERT_EQ(walk(command, number), 0u);
}

// As a generator would, in every cycle.
void moveBy(i64 step, int cycles, int number = 0)
{
    for (int i = 0; i < cycles; ++i, runCycles(1))
        drive(number).sg_s_out += step * cIncrement;
}

} // namespace

TEST(DriveStates, AreWalkedUpAndDown)
{
    start();
    const i32 position = axis(0).position;
    const struct {
        ECommand command;
        u32 status;
        EDriveState state;
        bool isOff;
    } steps[] = {
        { eDC_evShutDown, 0x0231, eReadyToSwitchOn, true },
        { eDC_evSwitchOn, 0x0233, eSwitchedOn, false },
        { eDC_evEnableOperation, 0x1237, eOperationEnabled, false },
        { eDC_evDisableOperation, 0x0233, eSwitchedOn, false },
        { eDC_evEnableOperation, 0x1237, eOperationEnabled, false },
        { eDC_evShutDown, 0x0231, eReadyToSwitchOn, true },
        { eDC_evDisableVoltage, 0x0250, eSwitchOnDisabled, true },
    };
    for (const auto& step : steps) {
        EXPECT_EQ(walk(step.command), 0u) << step.command;
        runCycles(3);
        EXPECT_EQ(axis(0).status, step.status);
        EXPECT_EQ(u16 { drive(0).DriveState }, step.state);
        EXPECT_EQ(hasFlag(drive(0), cDFR_PowerStageOff), step.isOff);
        EXPECT_EQ(getFlags(drive(0), cDFR_Status) >> 48, step.status >> 3 << 5 | step.state);
        EXPECT_EQ(u32 { drive(0).DriveError }, 0u);
    }
    EXPECT_EQ(axis(0).position, position);
    EXPECT_EQ(i64 { drive(0).s_act_0 }, position * cIncrement);
    EXPECT_EQ(walk(eDC_evShutDown, 4), eERR_IllegalDriveNo);
    EXPECT_EQ(VX2_doStateMachineCmd(0, 7, cNoMode), eERR_DriveParameterFault);
}

TEST(DriveStates, AFaultArrivesWithItsNumberAndIsReset)
{
    start();
    enable();
    moveBy(100, 10);
    axis(0).raiseFault = eE2_MotorTemperature;
    moveBy(100, 1);
    runCycles(2);
    EXPECT_EQ(u32 { drive(0).DriveError }, eERR_VX2Fault);
    EXPECT_TRUE(DV::DCMD_isFlagSet(0, cDFR_VX2Fault | cDFR_PowerStageOff | cDFR_Fault));
    EXPECT_EQ(walk(eDC_evEnableOperation), eE2_MotorTemperature);

    axis(0).objects[69] = 0;
    EXPECT_EQ(walk(eDC_evSwitchOn), eERR_NotReadyToSwitchOn) << "a drive that doesn't say why has failed all the same";
    EXPECT_EQ(walk(eDC_evFaultReset), 0u);
    enable();
    EXPECT_EQ(jumps(), 0u);
}

TEST(DriveStates, ASilentDriveGivesATimeOut)
{
    start();
    enable(1);
    axis(0).raiseFault = eE2_PowerLost;
    runCycles(3);
    axis(0).isSilent = axis(1).isSilent = axis(2).isSilent = 1;
    EXPECT_EQ(walk(eDC_evFaultReset, 0), eERR_VX2Fault);
    EXPECT_EQ(walk(eDC_evShutDown, 1), eERR_VX2Fault);
    EXPECT_EQ(walk(eDC_evSwitchOn, 2), eERR_NotReadyToSwitchOn);
}

TEST(SimulatedDrive, FaultsOnWhatNoAxisCouldFollow)
{
    start();
    const struct {
        const char* what;
        i64 before;
        i64 step;
        u32 fault;
    } cases[] = {
        { "a sharp start", 0, 500, 0 },
        { "a jump from rest", 0, 501, eE2_InterpolationFault },
        { "a jump on the way", 400, 1000, eE2_InterpolationFault },
        { "back to where it was seen", 400, -3200, 0 },
        { "a jump back", 400, -4000, eE2_InterpolationFault },
    };
    for (const auto& move : cases) {
        ASSERT_EQ(DV::DCMD_turnOn(0), 0u);
        moveBy(move.before, 10);
        moveBy(move.step, 1);
        runCycles(5);
        EXPECT_EQ(DV::DCMD_getError(0), move.fault) << move.what;
    }
    EXPECT_EQ(jumps(), 3u);
}

TEST(SimulatedDrive, FallsBehindWhenItIsBlocked)
{
    start();
    enable();
    axis(0).isBlocked = 1;
    axis(0).objects[209] = 100;
    moveBy(400, 200);
    EXPECT_TRUE(DV::DCMD_isFlagSet(0, cDFR_InternalLimitActive | cDFR_PositionErrorOutLimits | cDFR_VelocityZero));
    axis(0).objects[209] = 0;
    runCycles(3);
    EXPECT_EQ(DV::DCMD_getError(0), eE2_FollowingError);
}

TEST(DriveFlags, FollowWindowsAndLimits)
{
    start();
    ASSERT_EQ(DV::DCMD_turnOn(0), 0u);
    tsDriveData& data = drive(0);
    constexpr u64 cAtRest = cDFR_InPosition | cDFR_VelocityZero | cDFR_InVelocityWindow;
    constexpr u64 cWatched = cAtRest | cDFR_PositionOutLimits | cDFR_VelocityOutLimits | cDFR_VelocityTreshold;
    data.LowerPositionLimit = data.s_act_0 - 1000 * cIncrement;
    data.LowerVelocityLimit = -50 * cIncrement;
    data.PositionWindowTime = 20;
    runCycles(10);
    EXPECT_EQ(getFlags(data, cWatched), cAtRest | cDFR_VelocityTreshold);

    moveBy(-100, 20);
    EXPECT_EQ(getFlags(data, cWatched), cDFR_PositionOutLimits | cDFR_VelocityOutLimits);
    EXPECT_EQ(i64 { data.v_act_0 }, -100 * cIncrement);
    runCycles(10);
    data.pg_s_dest = data.sg_s_out;
    runCycles(20);
    EXPECT_FALSE(hasFlag(data, cDFR_InPosition));
    runCycles(1);
    EXPECT_TRUE(hasFlag(data, cDFR_InPosition));
}

TEST(DriveFlags, SayInPositionOnlyWithinTheWindowOnEitherSide)
{
    start();
    ASSERT_EQ(DV::DCMD_turnOn(0), 0u);
    drive(0).PositionWindowSize = 100 * cIncrement;
    axis(0).isBlocked = 1;
    const i64 place = drive(0).s_act_0;
    for (const int away : { 100, 101, -100, -101 }) {
        drive(0).pg_s_dest = drive(0).sg_s_out = place + away * cIncrement;
        runCycles(10);
        EXPECT_EQ(hasFlag(drive(0), cDFR_InPosition), std::abs(away) == 100) << away;
    }
}

TEST(DriveFlags, LatchEachEdgeOnceOnAnyInputOfTheWord)
{
    start();
    enable();
    DV::DCMD_setLatchInputNo(0, 17, false); // which is on
    moveBy(10, 10);
    EXPECT_FALSE(hasFlag(drive(0), cDFR_Latched_N | cDFR_Latched_P));

    runCycles(10);
    const i64 atTheEdge = drive(0).s_act_0;
    for (const u64 latched :
         { u64 { cDFR_Latched_N }, cDFR_Latched_N | cDFR_Latched_P, cDFR_Latched_N | cDFR_Latched_P }) {
        board_panel().inputs[0] ^= 1 << 17;
        moveBy(10, 10);
        EXPECT_EQ(getFlags(drive(0), cDFR_Latched_N | cDFR_Latched_P), latched);
        EXPECT_EQ(i64 { drive(0).s_latched_N }, atTheEdge);
    }
}

TEST(DriveFlags, AGantryWhoseSlaveDropsOutIsSwitchedOffAndLosesItsReference)
{
    axis(1).position = axis(0).position.load();
    start();
    for (const int number : { 0, 1 }) {
        ASSERT_EQ(DV::DCMD_turnOn(number), 0u);
        DV::DCMD_setFlags(number, cDFR_IsCalibrated);
    }
    ASSERT_EQ(DV::DCMD_setGantryMode(DV::eGantry_Couple, 0, 1), 0u);
    moveBy(100, 50);
    EXPECT_FALSE(hasFlag(drive(0), cDFR_GantryOutOfWindow));
    axis(1).raiseFault = eE2_OverSpeed;
    runCycles(10);
    EXPECT_EQ(getFlags(drive(0), cDFR_IsCalibrated | cDFR_PowerStageOff), cDFR_PowerStageOff);
    EXPECT_FALSE(hasFlag(drive(1), cDFR_IsCalibrated));
}

TEST(ScaleCompensation, InterpolatesInsideTheGridAndHoldsItsBorder)
{
    start();
    struct {
        tsScaleCompensation head {
            0, 1, 3, 2, 1000 * cIncrement, 100 * cIncrement, -200 * cIncrement, 400 * cIncrement
        };
        tsScaleCompensation::Point points[3][2] { { { 0, 8 }, { 40, 16 } },
                                                  { { 20, 8 }, { 100, 0 } },
                                                  { { -20, 0 }, { -60, 4 } } };
    } table;
    for (const int number : { 0, 1 })
        DV::DCMD_setFlags(number, cDFR_IsCalibrated | cDFR_CompensationEnabled);
    // The far border is a hair before the last point, and the way across counts whole increments: 3.99 becomes 3.
    const struct {
        i64 x, y;
        double first, second;
    } places[] = {
        { 1100, -200, 20, 8 }, { 1050, 0, 40, 8 }, { 1125, -100, 22.5, 4.75 }, { 0, -999, 0, 8 }, { 9999, 999, -60, 3 }
    };
    for (const auto& place : places) {
        drive(0).sg_s_out = place.x * cIncrement;
        drive(1).sg_s_out = place.y * cIncrement;
        doScaleCompensation(table.head);
        EXPECT_NEAR(static_cast<double>(drive(0).s_scale_compensation) / cIncrement, place.first, 0.3) << place.x;
        EXPECT_NEAR(static_cast<double>(drive(1).s_scale_compensation) / cIncrement, place.second, 0.3) << place.x;
    }
    for (const int number : { 0, 1 })
        for (const u64 flag : { cDFR_IsCalibrated, cDFR_CompensationEnabled }) {
            DV::DCMD_clearFlags(number, flag);
            doScaleCompensation(table.head);
            EXPECT_EQ(i64 { drive(0).s_scale_compensation }, 0) << number;
            DV::DCMD_setFlags(number, flag);
        }
}

TEST(MachineSignals, AreFieldsOfAWordThatKeepToTheirBits)
{
    start();
    board_panel().inputs[1] = 0xA5;
    EXPECT_EQ(NMachine::MCMD_setOutput(36, 0xFE, 2), 0u);
    EXPECT_EQ(NMachine::MCMD_setOutput(64, 0x12345678, 0), 0u);
    runCycles(2);
    EXPECT_EQ(NMachine::MCMD_getInput(34, 4), 9u);
    EXPECT_EQ(board_panel().outputs[1], 0x20u);
    EXPECT_EQ(board_panel().outputs[2], 0x12345678u);
    for (const int bit : { -1, 288 }) {
        EXPECT_EQ(NMachine::MCMD_setOutput(bit, 1, 1), eERR_WrongParameterValue);
        EXPECT_EQ(NMachine::MCMD_getInput(bit, 32), 0u);
    }
}
