// Homing on the simulated axes, whose true positions say where the reference has come to lie.
#include "SimulatedMachine.h"
#include "drive.h"
#include "errorcodes.h"
#include "mathematics.h"
#include "homing.h"
#include "vx2.h"

#include <gtest/gtest.h>

using namespace DV;
using namespace Machine;
using namespace TG;

namespace {

constexpr i32 cMm = cIncrementsInMillimetre;
constexpr i32 cReference = 7 * cMm;

void prepare(int number, ECalMethod method)
{
    ASSERT_EQ(DCMD_turnOn(number), 0u);
    drive(number).cal_Method = method;
    drive(number).cal_Velocity = 256 * cIncrement;
    getDriveInitDataPointer(static_cast<u16>(number))->cal_ReferenceOffset = cReference * cIncrement;
    DCMD_setLatchInputNo(number, static_cast<u16>(axis(number).camInput), false);
    DCMD_setLowerPositionLimit(number, -10 * cMm * cIncrement); // which no search keeps to
    DCMD_setUpperPositionLimit(number, 900 * cMm * cIncrement);
}

void prepareGantry(ECalMethod method)
{
    prepare(0, method);
    prepare(1, method);
    DCMD_setReferenceOffset(1, drive(1).sg_s_out - drive(0).sg_s_out);
    ASSERT_EQ(DCMD_setGantryMode(eGantry_Couple, 0, 1), 0u);
    runCycles(2);
}

// The true position that has the reference's coordinate.
i64 referencePoint(int number)
{
    runCycles(10);
    return axis(number).position - (drive(number).s_act_0 >> 32) + cReference;
}

void expectAtRestWithItsOwnProfile(int number, bool isHomed)
{
    runCycles(20);
    EXPECT_EQ(hasFlag(drive(number), cDFR_IsCalibrated), isHomed);
    EXPECT_EQ(i64 { drive(number).sg_v_out }, 0);
    EXPECT_EQ(i64 { drive(number).pg_v_spt }, 1024 * cIncrement);
    EXPECT_EQ(i64 { drive(number).UpperPositionLimit }, 900 * cMm * cIncrement);
    EXPECT_EQ(jumps(), 0u);
}

struct Method {
    const char* name;
    ECalMethod method;
    i32 start;     // mm
    i32 reference; // mm
    i32 tolerance = 0;
};
void PrintTo(const Method& method, std::ostream* out)
{
    *out << method.name;
}

struct HomingBy : testing::TestWithParam<Method> {
    void SetUp() override
    {
        axis(0).position = GetParam().start * cMm;
        axis(1).position = GetParam().start * cMm - 1234;
        axis(0).isAbsolute = GetParam().method == eCAL_Absolute;
        start();
    }
};

} // namespace

TEST_P(HomingBy, FindsItsReferenceAgainAndAgain)
{
    const Method& method = GetParam();
    for (int round = 0; round < 2; ++round) {
        prepare(0, method.method);
        ASSERT_EQ(DCMD_doHoming(0), 0u);
        EXPECT_NEAR(referencePoint(0), method.reference * cMm, method.tolerance);
        expectAtRestWithItsOwnProfile(0, true);
    }
}

TEST_P(HomingBy, TakesAGantryAlong)
{
    const Method& method = GetParam();
    prepareGantry(method.method);
    getDriveInitDataPointer(1)->cal_ReferenceOffset = 0;
    ASSERT_EQ(DCMD_doHoming(0), 0u);
    EXPECT_NEAR(referencePoint(0), method.reference * cMm, method.tolerance);
    expectAtRestWithItsOwnProfile(1, true);

    DCMD_setLowerPositionLimit(0, -900 * cMm * cIncrement);
    runCycles(1);
    const i32 apart = axis(0).position - axis(1).position;
    EXPECT_EQ(DCMD_goPositionRelative(0, 5 * cMm * cIncrement, 0), 0u);
    runCycles(10);
    EXPECT_EQ(axis(0).position - axis(1).position, apart);
}

INSTANTIATE_TEST_SUITE_P(, HomingBy,
                         testing::Values(Method { "WhereItStands", eCAL_ever, 50, 50 },
                                         Method { "NegativeSwitch", eCAL_LimitSwitchN, 50, 40 },
                                         Method { "NegativeSwitchWhileOnIt", eCAL_LimitSwitchN, -251, 40 },
                                         Method { "PositiveSwitch", eCAL_LimitSwitchP, 50, 290 },
                                         Method { "ZeroPulse", eCAL_ZeroPulse, 50, 40 },
                                         Method { "ZeroPulseFromBelow", eCAL_ZeroPulse, 30, 40 },
                                         Method { "CamFromTheNegativeSwitch", eCAL_NokLimitSwitchN, 50, -225, 8 },
                                         Method { "CamFromThePositiveSwitch", eCAL_NokLimitSwitchP, 50, -225, 8 },
                                         Method { "AbsoluteEncoder", eCAL_Absolute, 50, 0 },
                                         Method { "NoSearch", eCAL_CurrentLimit, 50, 7 }),
                         [](const auto& test) { return test.param.name; });

TEST(Homing, FindsAZeroPulseAtOnceThatTheAxisIsParkedOn)
{
    axis(0).position = axis(0).firstZeroPulse.load();
    start();
    prepare(0, eCAL_ZeroPulse);
    Job homing([] { return DCMD_doHoming(0); });
    EXPECT_EQ(homing.result(cSecond), 0u);
    EXPECT_EQ(referencePoint(0), axis(0).firstZeroPulse);
}

TEST(Homing, PassesALimitSwitchWithADriveThatHadAFaultBeforeTheStart)
{
    axis(0).objects[eVX2_Error] = axis(0).objects[eVX2_FirstError] = eE2_MotorTemperature;
    start();
    EXPECT_TRUE(DCMD_isVX2ErrorFlagSet(0));
    EXPECT_EQ(DCMD_getVX2Error(0), eE2_MotorTemperature);
    prepare(0, eCAL_LimitSwitchN);
    EXPECT_EQ(DCMD_doHoming(0), 0u);
    expectAtRestWithItsOwnProfile(0, true);
}

TEST(Homing, SquaresAGantryByItsCamsWithinTheAllowedAdjustment)
{
    start();
    axis(1).camBegin += 3000;
    axis(1).camEnd += 3000;
    prepareGantry(eCAL_NokLimitSwitchN);
    tsDriveInitData& slave = *getDriveInitDataPointer(1);
    slave.cal_ReferenceOffset = -1000 * cIncrement; // so much of it belongs there
    slave.cal_MaximumAdjust = 100 * cIncrement;
    EXPECT_EQ(DCMD_doHoming(0), 0x161u);
    expectAtRestWithItsOwnProfile(0, false);
    expectAtRestWithItsOwnProfile(1, false);

    slave.cal_MaximumAdjust = 0;
    EXPECT_EQ(DCMD_doHoming(0), 0u);
    runCycles(10);
    EXPECT_NEAR(axis(1).position - axis(0).position, 2000, 16);
    EXPECT_EQ(drive(1).sg_function, SG_STATE_Gantry);
}

TEST(Homing, LeavesTheLimitsOfADriveAloneThatRunsWithoutThemAlready)
{
    start();
    prepare(0, eCAL_ever);
    suspendLimits(0); // for a jog
    ASSERT_EQ(DCMD_doHoming(0), 0u);
    EXPECT_EQ(DCMD_isValidPosition(0, -20 * cMm * cIncrement), 0u) << "the jog goes on";
    resumeLimits(0);
    expectAtRestWithItsOwnProfile(0, true);
}

TEST(Homing, FailsAtRestAndWithoutAReference)
{
    start({}, 8);
    const struct {
        const char* what;
        ECalMethod method;
        void (*mishap)(int number);
        u32 error;
    } cases[] = {
        { "no such method", static_cast<ECalMethod>(11), [](int) {}, eERR_IllegalCalMothod },
        { "no absolute encoder", eCAL_Absolute, [](int) {}, eE2_Feedback },
        { "no zero pulse", eCAL_LimitSwitchN, [](int n) { axis(n).firstZeroPulse = 400 * cMm; }, eERR_LimitSwitchN },
        { "no cam", eCAL_NokLimitSwitchN, [](int n) { axis(n).camInput = 100; }, 0x162 },
        { "cancel", eCAL_LimitSwitchN, [](int n) { DCMD_setFlags(n, cDFR_Cancel); }, eERR_CommandCanceled },
        { "stop", eCAL_LimitSwitchN, [](int n) { DCMD_doHold(n); }, eERR_ActualPositionNotDestinationPosition },
        { "fault", eCAL_ZeroPulse, [](int n) { axis(n).raiseFault = eE2_OverSpeed; }, eE2_OverSpeed },
        { "silence", eCAL_ZeroPulse, [](int n) { axis(n).isSilent = 1; }, NVX2::cTransferFailed },
    };
    int number = 0;
    for (const auto& failure : cases) {
        SCOPED_TRACE(failure.what);
        prepare(number, failure.method);
        DCMD_setFlags(number, cDFR_IsCalibrated);
        Job homing([&] { return DCMD_doHoming(number); });
        runCycles(200);
        failure.mishap(number);
        EXPECT_EQ(homing.result(), failure.error);
        expectAtRestWithItsOwnProfile(number++, false);
    }
    DCMD_turnOff(0);
    EXPECT_EQ(DCMD_doHoming(0), eERR_WrongStartCondition);
    EXPECT_EQ(DCMD_doHoming(8), eERR_IllegalDriveNo);
}

TEST(Homing, IsCancelledInEveryMoveOfACamMeasurement)
{
    start();
    axis(1).camBegin += 30'000;
    axis(1).camEnd += 30'000;
    for (const int marker : { 1, 2, 3, 4, 14 }) { // the last: the slave on its way to its master
        SCOPED_TRACE(marker);
        DCMD_clearFlags(0, cDFR_Cancel);
        prepareGantry(eCAL_NokLimitSwitchN);
        getDriveInitDataPointer(1)->cal_ReferenceOffset = cIncrement;
        drive(0).test_3 = 0;
        Job homing([] { return DCMD_doHoming(0); });
        ASSERT_TRUE(runUntil([=] { return drive(0).test_3 == marker; }));
        runCycles(5);
        axis(0).isBlocked = axis(1).isBlocked = marker == 2; // then it would never arrive
        const i32 place = axis(1).position;
        DCMD_setFlags(0, cDFR_Cancel);
        EXPECT_EQ(homing.result(cSecond / 4), eERR_CommandCanceled);
        EXPECT_NEAR(axis(1).position, place, cMm / 4);
        expectAtRestWithItsOwnProfile(1, false);
        DCMD_setGantryMode(eGantry_SwitchOff, 0, 1);
        axis(0).isBlocked = axis(1).isBlocked = 0;
    }
}

TEST(Homing, LeavesACanceledGantryCoupled)
{
    start();
    prepareGantry(eCAL_ZeroPulse);
    Job homing([] { return DCMD_doHoming(0); });
    runCycles(200);
    DCMD_setFlags(0, cDFR_Cancel);
    EXPECT_EQ(homing.result(), eERR_CommandCanceled);
    DCMD_clearFlags(0, cDFR_Cancel);
    runCycles(20);
    EXPECT_EQ(DCMD_doHoming(0), 0u);
    expectAtRestWithItsOwnProfile(1, true);

    drive(0).gantry_SlaveAxis = 999;
    EXPECT_EQ(DCMD_doHoming(0), eERR_IllegalDriveNo);
    expectAtRestWithItsOwnProfile(0, false);
}

TEST(Homing, FailsWhenTheSlaveDropsOutOnTheLastRamp)
{
    start();
    prepareGantry(eCAL_LimitSwitchN);
    Job homing([] { return DCMD_doHoming(0); });
    ASSERT_TRUE(runUntil([] { return drive(0).sg_function == SG_STATE_Stop; }));
    axis(1).raiseFault = eE2_OverSpeed;
    EXPECT_EQ(homing.result(), eE2_OverSpeed);
    expectAtRestWithItsOwnProfile(0, false);
}
