// The states of the setpoint generator, sample by sample, and the commands that lead to them.
#include "Generators.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace DV;
using namespace TG;
using testing::ElementsAre;

namespace {

struct Motion : Generators {
    tsDriveData& x = drives[0];
    tsDriveData& y = drives[1];

    // 30 increments a sample, in five samples of 6, which take three of 2.
    void takeRoundProfile()
    {
        x.pg_v_spt = inc(30);
        x.pg_a_spt = inc(7);
        x.pg_j_spt = inc(3);
    }
};

} // namespace

// --- Positioning ---

TEST_F(Motion, APositioningSpreadsWhatThePlateauLeavesOverItsDeceleration)
{
    takeRoundProfile();
    ASSERT_EQ(DCMD_startPositioning(0, inc(240 + 2 * 30 + 15), 0), 0u);
    EXPECT_EQ(x.sg_s_out, inc(2));
    EXPECT_EQ(DCMD_isInPosition(0), 1u);
    EXPECT_THAT(stepsUntilHold(0), ElementsAre(6, 12, 18, 24, 28, 30, 30, 30, 30, 29, 26, 21, 15, 9, 4, 1, 0));
    EXPECT_EQ(getFlags(x, cDFR_AllReached), cDFR_PositionReached);
    EXPECT_EQ(DCMD_waitInPosition(0), 0u);
}

TEST_F(Motion, LessThanAnIncrementIsNoMove)
{
    EXPECT_EQ(DCMD_goPositionRelative(0, inc(-0.5), 0), 0u);
    EXPECT_EQ(x.sg_s_out, inc(-0.5));
    EXPECT_LE(cycles, 2);
}

TEST_F(Motion, ARefusedMoveLeavesTheDriveAsItWas)
{
    const auto position = [] { return DCMD_startPositioning(0, inc(20'000), inc(7)); };
    const auto jerkLimited = [] { return DCMD_startPositioningJL(0, 2, 50); };
    const auto move = [] { return DCMD_doMove(0, inc(7)); };
    const auto line = [] { return DCMD_doVector(0, 1, inc(300), inc(400), 0); };
    const struct {
        std::function<void()> cause;
        std::function<u32()> command;
        u32 error;
    } cases[] = {
        { [] { machine.ActiveDrives = 0; }, position, eERR_IllegalDriveNo },
        { [&] { x.CONF_DriveType = eDT_VX3; }, position, eERR_WrongDriveType },
        { [&] { setFlag(x, cDFR_PowerStageOff); }, position, eERR_WrongStartCondition },
        { [&] { clearFlag(x, cDFR_OM_0); }, move, eERR_WrongStartCondition },
        { [&] { x.DriveError = 39; }, jerkLimited, 39 },
        { [&] { x.UpperPositionLimit = inc(19'999); }, position, eERR_PositionOutOfLimits },
        { [&] { x.UpperPositionLimit = inc(19'999); }, jerkLimited, eERR_PositionOutOfLimits },
        { [&] { y.UpperPositionLimit = inc(399); }, line, eERR_PositionOutOfLimits },
        { [&] { x.UpperVelocityLimit = inc(6); }, move, eERR_VelocityOutOfLimits },
        { [&] { x.sg_cmd = 3; }, position, eERR_SG_CmdBusy }, // no such command: it stays for ever
        { [&] { y.sg_cmd = 3; }, line, eERR_SG_CmdBusy },
        { [&] { y.DriveError = 39; }, line, 39 },
        { [] {}, [] { return DCMD_startPositioning(0, inc(500), 1); }, eERR_VelocityOutOfLimits },
        { [] {}, [] { return DCMD_startPositioning(0, inc(20'000), 0x8000); }, eERR_Profile },
        { [&] { x.pg_a_spt = 1; }, move, eERR_AccelerationOutOfLimits },
        { [&] { x.pg_j_spt = 1; }, move, eERR_JerkOutOfLimits },
        { [&] { x.pg_a_spt = 0; }, jerkLimited, eERR_AccelerationOutOfLimits },
        { [&] { x.pg_j_spt = 0; }, jerkLimited, eERR_JerkOutOfLimits },
        { [] {}, [] { return DCMD_setGearMode(1, 0, 0, 1, 0, 1LL << 31, 1, 0); }, eERR_DriveParameterFault },
        { [] {}, [] { return DCMD_setGearMode(1, 0, 0, 0x10001, 0, 1, 1, 0); }, eERR_IllegalDriveNo },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        reset();
        c.cause();
        EXPECT_EQ(c.command(), c.error);
        machine.ActiveDrives = cDrives;
        run(3);
        EXPECT_EQ(x.sg_s_out | x.pg_s_dest | x.ipm_Mode | y.ipm_Mode, 0);
        EXPECT_EQ(x.pg_v_spt, inc(1024));
    }
}

TEST_F(Motion, TheWaitForAPositionSaysHowTheMoveHasEnded)
{
    afterCycle = [&] { cycles == 20 ? DCMD_doStop(0, eStop_Standard) : 0; };
    EXPECT_EQ(DCMD_goPosition(0, inc(1e6), 0), eERR_ActualPositionNotDestinationPosition);
    EXPECT_EQ(DCMD_isInPosition(0), eERR_ActualPositionNotDestinationPosition);

    clearFlag(x, cDFR_IsCalibrated);
    EXPECT_EQ(DCMD_goPosition(0, 0, 0), eERR_NotCalibrated);
    EXPECT_EQ(x.sg_s_out, 0);
    EXPECT_EQ(DCMD_isInPosition(0), 1u);
}

TEST_F(Motion, TheGuardHoldsADriveThatRunsIntoDanger)
{
    const struct {
        u64 flag;
        double target;
        u32 error;
    } cases[] = {
        { cDFR_LimitSwitchP, 5000, eERR_LimitSwitchP },   { cDFR_LimitSwitchP, -5000, 0 },
        { cDFR_LimitSwitchN, -5000, eERR_LimitSwitchN },  { cDFR_LimitSwitchN, 5000, 0 },
        { cDFR_EmergencyStop, 5000, eERR_EmergencyStop },
    };
    for (const auto& c : cases) {
        reset();
        ASSERT_EQ(DCMD_startPositioning(0, inc(c.target), 0), 0u);
        const i64 reached = x.sg_s_out;
        setFlag(x, c.flag);
        EXPECT_EQ(DCMD_waitInPosition(0), c.error);
        EXPECT_EQ(x.sg_s_out, c.error != 0 ? reached : inc(c.target));
    }
}

TEST_F(Motion, APositionLimitStopsOnlyADriveThatLeavesIt)
{
    const std::function<u32()> waysIn[] = {
        [] { return DCMD_startPositioning(0, inc(500), 0); },
        [] { return DCMD_startPositioningJL(0, 0.05, 0); },
        [] { return DCMD_doVector(0, 1, inc(500), inc(300), 0); },
    };
    const struct {
        double place;
        bool isStopped; // on the way out
    } cases[] = { { 1000.5, false }, { 1001.5, true }, { 5e6, true }, { -0.5, false }, { -1.5, true }, { -5e6, true } };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.place);
        reset();
        x.UpperPositionLimit = inc(1000);
        DCMD_setTargetPosition(0, inc(c.place));
        run(1);
        ASSERT_EQ(DCMD_doMove(0, inc(c.place > 0 ? 0.1 : -0.1)), 0u);
        run(3);
        EXPECT_EQ(+x.DriveError, c.isStopped ? eERR_PositionOutOfLimits : 0u);
        EXPECT_NEAR(increments(x.sg_s_out), c.place, 0.2);

        for (const auto& goIn : waysIn) {
            reset();
            x.UpperPositionLimit = inc(1000);
            DCMD_setTargetPosition(0, inc(c.place));
            run(1);
            ASSERT_EQ(goIn(), 0u);
            EXPECT_EQ(DCMD_waitInPosition(0), 0u) << &goIn - waysIn;
            EXPECT_NEAR(increments(x.sg_s_out), 500, 1e-3);
        }
    }
    reset();
    x.UpperPositionLimit = inc(1000);
    ASSERT_EQ(DCMD_doMove(0, inc(10)), 0u);
    run(1);
    EXPECT_EQ(DCMD_waitStopped(0), eERR_PositionOutOfLimits);
    EXPECT_NEAR(increments(x.sg_s_out), 1000, 30);
}

TEST_F(Motion, TheTestModeGoesToAndFroUnlessItsProfileIsUseless)
{
    x.pg_s_dest_test = inc(100);
    x.pg_test_state = 1;
    fpga.DigitalIn[0] = 0xC0;
    x.pg_j_spt = 0;
    run(10);
    EXPECT_EQ(x.sg_s_out | x.pg_s_dest, 0);

    x.pg_j_spt = inc(1);
    for (const i64 end : { inc(100), 0LL, inc(100) }) {
        ASSERT_EQ(DCMD_waitCondition(0, cDFR_PositionReached, 0), 0u);
        stepsUntilHold(0);
        EXPECT_EQ(x.sg_s_out, end);
    }
}

// --- Velocity move and stop ---

TEST_F(Motion, AMoveRampsUpAndAStopRampsDown)
{
    x.pg_a_spt = inc(6);
    x.pg_j_spt = inc(3);
    ASSERT_EQ(DCMD_doMove(0, inc(-30)), 0u);
    for (const double speed : { 2, 6, 12, 18, 24, 28, 30, 30 }) {
        run(1);
        EXPECT_EQ(x.sg_v_out, inc(-speed));
    }
    EXPECT_TRUE(hasFlag(x, cDFR_VelocityReached));
    ASSERT_EQ(DCMD_doStop(0, eStop_Profile), 0u);
    EXPECT_THAT(stepsUntilHold(0), ElementsAre(-28, -24, -18, -12, -6, -2, 0, 0, 0));
}

TEST_F(Motion, AStopWithoutARampHolds)
{
    for (const long when : { 5, 100, 150 }) { // accelerating, on the plateau, braking
        reset();
        init[0].QuickStop.stop_j_spt = 0;
        ASSERT_EQ(DCMD_startPositioning(0, inc(120'000), 0), 0u);
        run(when);
        ASSERT_EQ(DCMD_doStop(0, eStop_Quick), 0u);
        EXPECT_THAT(stepsUntilHold(0), ElementsAre(0)) << when;
    }
}

// --- Jerk-limited positioning ---

TEST_F(Motion, AJerkLimitedMoveTakesANewVelocityOnItsPlateau)
{
    ASSERT_EQ(DCMD_startPositioningJL(0, -40, 0), 0u); // without a velocity: that of the profile
    ASSERT_EQ(DCMD_waitCondition(0, cDFR_VelocityReached, cDFR_VelocityReached), 0u);
    EXPECT_NEAR(increments(x.sg_v_out), -1024, 1e-6);

    ASSERT_EQ(DCMD_startPositioningJL(0, -50, 100), 0u);
    ASSERT_EQ(DCMD_waitCondition(0, cDFR_VelocityReached, 0), 0u);
    ASSERT_EQ(DCMD_waitCondition(0, cDFR_VelocityReached, cDFR_VelocityReached), 0u);
    EXPECT_NEAR(increments(x.sg_v_out), -500, 1e-6);
    EXPECT_NEAR(increments(x.pg_v_spt), 500, 1e-6);
    EXPECT_EQ(DCMD_waitInPosition(0), 0u);
    EXPECT_EQ(wholeIncrements(x.sg_s_out), -500'000);
    EXPECT_EQ(x.SG_JL_error, 0);
}

// --- Two drives ---

TEST_F(Motion, TwoDrivesStayOnTheirLine)
{
    afterCycle = [&] { EXPECT_NEAR(increments(y.sg_s_out), increments(x.sg_s_out) * -4 / 3, 0.01); };
    y.VelocityMax = inc(400);
    ASSERT_EQ(DCMD_doVector(0, 1, inc(30'000), inc(-40'000), inc(2000)), 0u);
    EXPECT_EQ(DCMD_waitInPosition(1), 0u);
    EXPECT_EQ(x.sg_s_out, inc(30'000));
    EXPECT_EQ(y.sg_s_out, inc(-40'000));
    EXPECT_EQ(x.pg_v_spt, inc(500)); // what the slower drive allows

    afterCycle = [&] { EXPECT_LE(increments(y.sg_v_out), 400) << "also along its axis"; };
    EXPECT_EQ(DCMD_doVector(0, 1, inc(30'000), 0, inc(2000)), 0u);
}

TEST_F(Motion, TwoDrivesStayOnTheirCircle)
{
    const struct {
        double from, to;
        bool direction;
        double centreX, centreY, endX, endY; // in radii
    } cases[] = {
        { 0, M_PI / 2, false, -1, 0, -1, 1 },
        { M_PI / 2, M_PI, false, 0, -1, -1, -1 },
        { 0, M_PI / 2, true, 1, 0, 1, -1 },
    };
    constexpr double cRadius = 20'000;
    for (const auto& c : cases) {
        reset();
        afterCycle = [&] {
            const double dx = increments(x.sg_s_out) - c.centreX * cRadius;
            EXPECT_NEAR(std::hypot(dx, increments(y.sg_s_out) - c.centreY * cRadius), cRadius, 0.01);
        };
        EXPECT_EQ(DCMD_doArc(0, 1, 2, c.from, c.to, c.direction, 0), 0u);
        EXPECT_NEAR(increments(x.sg_s_out), c.endX * cRadius, 1e-6);
        EXPECT_NEAR(increments(y.sg_s_out), c.endY * cRadius, 1e-6);
    }
}

TEST_F(Motion, AGearKeepsItsRatioOverPeriodsOfAnyLength)
{
    for (const i64 period : { 2LL, 2'000'000LL, 0x7FFF'FFFELL }) {
        reset();
        ASSERT_EQ(DCMD_setGearMode(1, 1, 0, 0, 0, period, -period / 2, 0), 0u);
        for (const double target : { 3e6, -1e6 }) {
            ASSERT_EQ(DCMD_goPosition(0, inc(target), 0), 0u);
            EXPECT_EQ(y.sg_s_out, inc(-target / 2)) << period;
        }
        EXPECT_EQ(DCMD_setGearMode(0, 1, 0, 0, 0, 0, 0, 0), 0u);
        ASSERT_EQ(DCMD_goPosition(0, 0, 0), 0u);
        EXPECT_EQ(y.sg_s_out, inc(5e5));
    }
}

TEST_F(Motion, AGearTakesAScaleThatAClientWritesAndKeepsToNoVelocityLimit)
{
    ASSERT_EQ(DCMD_setGearMode(1, 1, 0, 0, 0, 3600, 2400, 0), 0u);
    EXPECT_EQ(+y.ipm_Scale, 2730);
    y.ipm_Scale = 3 * 4096;
    ASSERT_EQ(DCMD_goPosition(0, inc(-10'000), inc(100)), 0u);
    EXPECT_EQ(y.sg_s_out, inc(-30'000));

    DCMD_setVelocityLimits(1, inc(-200), inc(200));
    ASSERT_EQ(DCMD_goPosition(0, 0, inc(100)), 0u);
    EXPECT_EQ(+y.sg_s_out, 0);
    EXPECT_EQ(+y.DriveError, 0u);
}

TEST_F(Motion, ADriveThatWasStoppedDeadStaysThereWhileItsAxisOvershoots)
{
    constexpr int cBehind = 8; // cycles; the newest in the history is that of the cycle before
    afterCycle = [&] {
        x.s_act_0 = x.s_spt_history[(x.s_spt_history_index + cHistoryLength + 1 - cBehind) % cHistoryLength];
    };
    for (int pause = 0; pause < 20; ++pause) {
        reset();
        ASSERT_EQ(DCMD_startPositioning(0, inc(1e6), 0), 0u);
        ASSERT_EQ(DCMD_waitCondition(0, cDFR_VelocityReached, cDFR_VelocityReached), 0u);
        run(cBehind);
        ASSERT_NEAR(increments(x.sg_s_out - x.s_act_0), cBehind * 1024, 0.01);
        SG::stopActualPosition(0, false);
        const i64 place = x.sg_s_out;
        run(pause);
        SG::stopActualPosition(0, false);
        EXPECT_EQ(x.sg_s_out, place) << pause;
    }
}

TEST_F(Motion, AFollowerEndsItsCouplingWhereItsSetPointWouldJump)
{
    for (const bool isGantry : { false, true }) {
        const auto couple = [&] {
            reset();
            return isGantry ? DCMD_setGantryMode(eGantry_Couple, 0, 1) : DCMD_setGearMode(1, 1, 0, 0, 0, 1, 1, 0);
        };
        for (const double step : { 499, -499, 501, -501 }) { // from rest
            SCOPED_TRACE(step);
            ASSERT_EQ(couple(), 0u);
            run(1);
            DCMD_setTargetPosition(0, inc(step));
            run(2);
            const bool isJump = std::fabs(step) > 500;
            EXPECT_EQ(+y.DriveError, !isJump ? 0u : isGantry ? eERR_GantryOutOfWindow : eERR_VelocityOutOfLimits);
            EXPECT_EQ(+y.sg_function == SG_STATE_Hold, isJump);
            EXPECT_EQ(y.sg_s_out, isJump ? 0 : inc(step));
        }
        for (const double cyclesBack : { 8, 10 }) { // at 1024 increments a cycle
            SCOPED_TRACE(cyclesBack);
            ASSERT_EQ(couple(), 0u);
            ASSERT_EQ(DCMD_startPositioning(0, inc(1e6), 0), 0u);
            ASSERT_EQ(DCMD_waitCondition(0, cDFR_VelocityReached, cDFR_VelocityReached), 0u);
            const i64 place = y.sg_s_out;
            DCMD_setTargetPosition(0, place - inc(cyclesBack * 1024));
            run(2);
            EXPECT_EQ(y.sg_s_out, cyclesBack > 8 ? place : +x.sg_s_out);
        }
    }
}

TEST_F(Motion, AGantryMovesAndIsShiftedAsOne)
{
    DCMD_setTargetPosition(1, 1);
    EXPECT_EQ(DCMD_setGantryMode(eGantry_Couple, 0, 1), eERR_GantryPositionsNotEqual);
    DCMD_setTargetPosition(1, 0);
    ASSERT_EQ(DCMD_setGantryMode(eGantry_Couple, 0, 1), 0u);
    ASSERT_EQ(DCMD_goPosition(0, inc(700), 0), 0u);
    EXPECT_EQ(DCMD_setGantryMode(eGantry_Couple, 0, 1), eERR_NotInHoldMode);

    afterCycle = [&] { EXPECT_EQ(y.sg_s_out - y.cal_ReferenceOffset, inc(700)); };
    SG::shiftPositions(0, 1, inc(500));
    machine.MachineState = 0; // then the caller does it
    SG::shiftPositions(0, 1, inc(200));
    EXPECT_EQ(x.sg_s_out | y.sg_s_out | x.pg_s_dest, 0);

    x.gantry_SlaveAxis = 0xFFFF;
    EXPECT_EQ(DCMD_isReadyToGo(0), eERR_IllegalDriveNo);
}

TEST_F(Motion, AStopTakesOverFromAMeander)
{
    SG::installMeanderStep([](u16, tsDriveData& drive) { drive.sg_s_out += drive.sg_v_out = inc(-30); });
    init[0].StdStop.stop_a_spt = inc(6);
    init[0].StdStop.stop_j_spt = inc(3);
    ASSERT_EQ(DCMD_startMeander(0), 0u);
    run(1); // its first sample is a step, which the stop must not take for an acceleration
    ASSERT_EQ(DCMD_doStop(0, eStop_Standard), 0u);
    EXPECT_THAT(stepsUntilHold(0), ElementsAre(-28, -24, -18, -12, -6, -2, 0, 0, 0));
}

// --- Parameters ---

TEST_F(Motion, SettersRefuseWhatLiesOutsideTheLimits)
{
    const auto getDeceleration = [](int drive) { return +getDriveDataPointer(u16(drive))->pg_d_spt; };
    const struct {
        u32 (*set)(int, i64);
        i64 (*get)(int);
        i64 value;
        u32 error;
        i64 kept;
    } cases[] = {
        { DCMD_setTargetVelocity, DCMD_getTargetVelocity, inc(50), 0, inc(50) },
        { DCMD_setTargetVelocity, DCMD_getTargetVelocity, inc(101), eERR_VelocityOutOfLimits, inc(100) },
        { DCMD_setTargetVelocity, DCMD_getTargetVelocity, inc(-11), eERR_VelocityOutOfLimits, inc(100) },
        { DCMD_setTargetVelocity, DCMD_getTargetVelocity, 0x7FFF, eERR_VelocityOutOfLimits, inc(1024) },
        { DCMD_setAcceleration, DCMD_getAcceleration, 0x8000, 0, 0x8000 },
        { DCMD_setAcceleration, DCMD_getAcceleration, 0x7FFF, eERR_AccelerationOutOfLimits, inc(13) },
        { DCMD_setDeceleration, getDeceleration, inc(21), eERR_AccelerationOutOfLimits, inc(20) },
        { DCMD_setJerk, DCMD_getJerk, inc(20), 0, inc(20) },
        { DCMD_setJerk, DCMD_getJerk, inc(21), eERR_JerkOutOfLimits, inc(1) },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        reset();
        DCMD_setVelocityLimits(0, inc(-10), inc(100));
        x.AccelerationMax = inc(20);
        EXPECT_EQ(c.set(0, c.value), c.error);
        EXPECT_EQ(c.get(0), c.kept);
        EXPECT_EQ(c.set(-1, c.value), eERR_IllegalDriveNo);
    }
}
