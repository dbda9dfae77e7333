// The CNC interface on the simulated machine, with the test as the CNC. Its unit is the increment.
#include "SimulatedMachine.h"
#include "drive.h"
#include "errorcodes.h"
#include "krt88drives.h"
#include "realtime.h"

#include <gtest/gtest.h>

using namespace NKrt88;
using Machine::axis;
using Machine::cSecond;
using Machine::runCycles;
using Machine::runUntil;

namespace {

constexpr i32 cMm = cIncrementsInMillimetre;
constexpr i32 cZeroPulse = 40 * cMm; // of the simulated axes
constexpr i32 cCalibrated = FLG_Cal | FLG_On | FLG_INPos;
constexpr u32 cCover = 1 << 3;

template<typename T>
void setUserParameter(const QString& group, const QString& key, T value)
{
    Machine::setParameter(group, key, value, "user.xml");
}

void setCover(bool isClosed)
{
    board_panel().inputs[0] = (board_panel().inputs[0] & ~cCover) | (isClosed ? cCover : 0);
}

void give(int drive, i32 code, i32 par = 0, i32 par1 = 0, i32 par2 = 0)
{
    paKRT88[drive].N_DNC_PAR = par;
    paKRT88[drive].N_DNC_PAR1 = par1;
    paKRT88[drive].N_DNC_PAR2 = par2;
    paKRT88[drive].N_DNC_CMD = code;
}

u32 result(int drive)
{
    const tsKRT88& record = paKRT88[drive];
    EXPECT_TRUE(runUntil([&] { return record.N_DNC_CMD == CMD_None; }));
    EXPECT_EQ(record.N_DNC_State & (FLG_Done | FLG_Active | FLG_Err), FLG_Done | (record.N_DNC_ERRCode ? FLG_Err : 0));
    return static_cast<u32>(record.N_DNC_ERRCode);
}

u32 command(int drive, i32 code, i32 par = 0, i32 par1 = 0, i32 par2 = 0)
{
    give(drive, code, par, par1, par2);
    return result(drive);
}

i32 calibration(int drive)
{
    return paKRT88[drive].N_DNC_State & cCalibrated;
}

i32 restingPlace(int drive) // the axis is some cycles behind its set point
{
    runCycles(20);
    return axis(drive).position;
}

double increments(i64 value)
{
    return static_cast<double>(value) / cIncrement;
}

struct Cnc : testing::Test {
    static void start(const std::vector<std::string>& options = { "-k88" })
    {
        setCover(true);
        Machine::start(options);
        ASSERT_TRUE(runUntil([] { return (paKRT88[NoOfKRT88Drives - 1].N_DNC_State & FLG_Init) != 0; }));
    }
    static void startOnTheWayTo(i32 target)
    {
        start();
        ASSERT_EQ(command(0, CMD_Cal), 0u);
        give(0, CMD_Pos, target);
        ASSERT_TRUE(runUntil([=] { return paKRT88->N_DNC_Result > target / 4; }));
        EXPECT_EQ(paKRT88->N_DNC_State & (FLG_Done | FLG_Active), FLG_Active);
    }
    void TearDown() override { EXPECT_EQ(Machine::jumps(), 0u); }
};

} // namespace

TEST_F(Cnc, CalibratesPositionsAndSwitchesOffInTheHostsUnits)
{
    setUserParameter("DRIVE-1/UNITS", "S_SCALE", i64 { 10 } << 32); // µm
    start();
    const tsKRT88& record = paKRT88[1];
    EXPECT_EQ(command(1, CMD_Pos, 1000), eRES_NotCalibrated);

    ASSERT_EQ(command(1, CMD_Cal, 5'000), 0u);
    EXPECT_EQ(calibration(1), cCalibrated);
    EXPECT_EQ(command(1, CMD_Pos, 25'000), 0u);
    EXPECT_EQ(restingPlace(1), cZeroPulse + 20 * cMm);
    EXPECT_EQ(record.N_DNC_Result, 25'000);
    EXPECT_EQ(record.actualPosition, 25'000);
    EXPECT_EQ(calibration(1), FLG_Cal | FLG_On);

    EXPECT_EQ(command(1, CMD_SetPosLimit, 30'000), 0u); // and 5 mm more
    EXPECT_EQ(command(1, CMD_Pos, 35'000), 0u);
    EXPECT_EQ(command(1, CMD_Pos, 35'001), eERR_PositionOutOfLimits);
    EXPECT_EQ(calibration(1), 0);

    ASSERT_EQ(command(1, CMD_Cal), 0u);
    EXPECT_EQ(command(1, CMD_Pos, 100'000), 0u); // the limits are those of the file again
    EXPECT_EQ(command(1, eCMD_Off), 0u);
    EXPECT_EQ(calibration(1), 0);
    EXPECT_NE(DV::DCMD_isDriveOk(1), 0u);
}

TEST_F(Cnc, MovesAGantryOnlyThroughItsMaster)
{
    setUserParameter("DRIVE-0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
    setUserParameter("DRIVE-1/LIMITS", "IP_S_LIMIT_P", 1.0);
    setUserParameter("DRIVE-2/CONFIG", "GANTRY_SLAVE_ID", u8 { 8 }); // none
    start({ "-k88", "-score" });                                     // which reads the same file
    EXPECT_EQ(command(1, CMD_Cal), eRES_GantrySlave);
    EXPECT_EQ(command(2, CMD_Cal), 0u);

    const i32 skew = axis(1).position - axis(0).position; // homing measures it, and leaves it
    for (const i32 target : { 30 * cMm, 10 * cMm }) {     // the second time they are coupled already
        ASSERT_EQ(command(0, CMD_Cal), 0u);
        EXPECT_EQ(calibration(0) & calibration(1), cCalibrated);
        EXPECT_EQ(command(0, CMD_Pos, target), 0u);
        EXPECT_EQ(restingPlace(0), cZeroPulse + target);
        EXPECT_EQ(restingPlace(1), cZeroPulse + target + skew);
    }
    EXPECT_EQ(paKRT88->N_ADJUST, cZeroPulse);
    EXPECT_EQ(command(1, CMD_Pos), eRES_GantrySlave);

    axis(0).isSilent = 1;
    EXPECT_NE(command(0, eCMD_Off), 0u); // though the slave has obeyed
    EXPECT_NE(DV::DCMD_isDriveOk(1), 0u);
}

TEST_F(Cnc, KeepsTheSkewOfAGantryThroughAllCalibrations)
{
    setUserParameter("DRIVE-0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
    start();
    Machine::drive(0).cal_Method = TG::eCAL_LimitSwitchN;
    axis(0).negativeSwitch = axis(1).negativeSwitch - cMm; // each stops where it finds its own
    const i32 skew = axis(1).position - axis(0).position;
    for (int round = 0; round < 8; ++round) {
        const i32 slaveReference = round % 2 * 2 * cMm; // only a search for cams squares the gantry by it
        ASSERT_EQ(command(0, CMD_Cal, cMm, slaveReference), 0u);
        EXPECT_NEAR(restingPlace(1) - restingPlace(0), skew, 2) << round;
        give(0, CMD_Pos, 50 * cMm);
        runCycles(cSecond / 2);
        axis(1).raiseFault = eE2_MotorTemperature;
        EXPECT_NE(result(0), 0u);
    }
}

TEST_F(Cnc, StandsWhileTheCoverIsOpenAndThenGoesOn)
{
    startOnTheWayTo(100 * cMm);
    setCover(false);
    runCycles(cSecond);
    const i32 stopped = axis(0).position;
    runCycles(cSecond);
    EXPECT_EQ(axis(0).position, stopped);
    EXPECT_LT(stopped, cZeroPulse + 30 * cMm);
    EXPECT_EQ(paKRT88->N_DNC_CMD, CMD_Pos);

    setCover(true);
    EXPECT_EQ(result(0), 0u);
    EXPECT_EQ(restingPlace(0), cZeroPulse + 100 * cMm);

    setCover(false);
    runCycles(5);
    EXPECT_EQ(command(0, CMD_Pos, 0), eRES_CoverOpen);
    EXPECT_EQ(command(0, CMD_Cal), eRES_CoverOpen);
    EXPECT_EQ(calibration(0), 0);
    EXPECT_EQ(restingPlace(0), cZeroPulse + 100 * cMm);
}

// With this deceleration the axis counts as standing before its ramp has ended.
TEST_F(Cnc, GoesOnAfterACoverThatOnlyBounces)
{
    setUserParameter("DRIVE-0/QUICKSTOP", "IP_QSTOP_A_SPT", 0.35);
    start();
    ASSERT_EQ(command(0, CMD_Cal), 0u);
    i32 target = 0;
    for (int cycles = 100; cycles < 400; cycles += 10) {
        SCOPED_TRACE(cycles);
        target = 100 * cMm - target;
        give(0, CMD_Pos, target);
        runCycles(cycles);
        setCover(false);
        runCycles(1 + cycles / 10 % 2);
        setCover(true);
        ASSERT_EQ(result(0), 0u);
        EXPECT_EQ(restingPlace(0), cZeroPulse + target);
    }
}

TEST_F(Cnc, GoesToTheVeryLimitsThatItsFileNames)
{
    start();
    ASSERT_EQ(command(0, CMD_Cal), 0u);
    for (const i32 limit : { 200 * cMm, -20 * cMm }) {
        EXPECT_EQ(command(0, CMD_Pos, limit), 0u);
        EXPECT_EQ(restingPlace(0), cZeroPulse + limit);
    }
}

TEST_F(Cnc, ArrivesInTheWidestWindowToo)
{
    start();
    ASSERT_EQ(command(0, CMD_Cal), 0u);
    EXPECT_EQ(command(0, CMD_SetWindow, NTypes::I32_MAX), 0u);
    EXPECT_EQ(command(0, CMD_Pos, 20 * cMm), 0u);
}

TEST_F(Cnc, GivesUpCalibratingWhenTheCoverOpens)
{
    start();
    const i32 begin = axis(0).position;
    give(0, CMD_Cal);
    ASSERT_TRUE(runUntil([=] { return axis(0).position < begin - cMm; }));
    setCover(false);
    EXPECT_EQ(result(0), eERR_CommandCanceled);
    EXPECT_EQ(calibration(0), 0);
}

TEST_F(Cnc, CancelsAMoveOnTheWayOrWhileItWaitsForTheCover)
{
    startOnTheWayTo(100 * cMm);
    paKRT88->N_DNC_CMD = CMD_Cancel;
    EXPECT_EQ(result(0), 0u);
    EXPECT_LT(paKRT88->N_DNC_Result, 30 * cMm);
    EXPECT_NEAR(axis(0).position, cZeroPulse + paKRT88->N_DNC_Result, 1);

    give(0, CMD_Pos, 100 * cMm);
    runCycles(cSecond / 2);
    setCover(false);
    runCycles(cSecond);
    paKRT88->N_DNC_CMD = CMD_Cancel;
    EXPECT_EQ(result(0), 0u);
    EXPECT_LT(paKRT88->N_DNC_Result, 60 * cMm);
    EXPECT_EQ(calibration(0), FLG_Cal | FLG_On);
}

TEST_F(Cnc, ReportsADriveThatDropsOutOnTheWay)
{
    startOnTheWayTo(100 * cMm);
    axis(0).raiseFault = eE2_MotorTemperature;
    EXPECT_EQ(result(0), eERR_VX2Fault);
    EXPECT_EQ(calibration(0), 0);
    EXPECT_EQ(command(0, CMD_Cal), 0u);
}

TEST_F(Cnc, SetsTheProfileAndThePulses)
{
    start();
    EXPECT_EQ(command(0, CMD_SetVel, 20), 0u);
    EXPECT_EQ(command(0, CMD_SetAcc, 800), 0u);
    EXPECT_EQ(command(0, CMD_SetWindow, 77), 0u);
    EXPECT_EQ(increments(Machine::drive(0).pg_v_spt), 100);
    EXPECT_NEAR(increments(Machine::drive(0).pg_d_spt), 2, 1e-6);
    EXPECT_EQ(increments(Machine::drive(0).PositionWindowSize), 77);

    constexpr u32 cWrong = eERR_WrongParameterValue;
    const struct {
        i32 code, par, par1, par2;
        u32 result;
        i32 user;
        u32 mode, divider, delay; // of the drive afterwards
    } steps[] = {
        { CMD_SetPulseDelay, 170, 0, 0, 0, 8160, 0, 0, 8160 },
        { CMD_SetPulseDelay, 171, 0, 0, cWrong, 8208, 0, 0, 8160 },
        { CMD_SetPulseDelay, 89'478'486, 0, 0, cWrong, NTypes::I32_MAX, 0, 0, 8160 }, // 32 in 32 bits
        { CMD_SetPulseDelay, -1, 0, 0, 0, 0, 0, 0, 0 },
        { CMD_SetPulseMode, 2, 0, 0, 0, 0, 2, 0, 0 },
        { CMD_SetPulseMode, 3, 0, 0, cWrong, 0, 2, 0, 0 },
        { CMD_SetPulseMode, -1, 0, 0, cWrong, 0, 2, 0, 0 },
        { CMD_SetPulseData, 11, 3000, 1000, 0, 199, 2, 199, 0 },
        { CMD_SetPulseData, 1, 0, 1000, cWrong, 199, 2, 199, 0 },
        { CMD_SetPulseData, 12, 0, 10, cWrong, 199, 2, 199, 0 },
        { CMD_SetPulseData, 2, 0, 65'537, cWrong, 199, 2, 199, 0 },
        { CMD_SetAcc, 2000, 0, 0, eERR_AccelerationOutOfLimits, 199, 2, 199, 0 },
        { CMD_Cancel, 0, 0, 0, 0, 199, 2, 199, 0 },
        { 7, 0, 0, 0, eRES_UnknownCommand, 199, 2, 199, 0 },
        { -1, 0, 0, 0, eRES_UnknownCommand, 199, 2, 199, 0 },
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        EXPECT_EQ(command(0, step.code, step.par, step.par1, step.par2), step.result);
        EXPECT_EQ(paKRT88->N_DNC_USER, step.user);
        EXPECT_EQ(axis(0).objects[401], step.mode);
        EXPECT_EQ(axis(0).objects[402], step.divider);
        EXPECT_EQ(axis(0).objects[403], step.delay);
    }
}

TEST_F(Cnc, SurvivesWhatTheNetworkWritesIntoItsFactors)
{
    start();
    ASSERT_EQ(command(0, CMD_Cal), 0u);
    ASSERT_EQ(command(0, CMD_Pos, 1234), 0u);
    runCycles(10);
    paKRT88->S_FACTOR = paKRT88->ENCODER_SCALE = 0;
    paKRT88->SLAVE_ID = 200;
    EXPECT_EQ(command(0, CMD_SetPulseData, 2, 0, 10), eERR_WrongParameterValue);
    EXPECT_EQ(paKRT88->actualPosition, 1234);

    paKRT88->S_FACTOR = i64 { 1 } << 62; // four of them must not wrap round to position 0
    paKRT88->ENCODER_SCALE = -1;
    EXPECT_EQ(command(0, CMD_Pos, 4), eERR_PositionOutOfLimits);
    EXPECT_EQ(command(0, CMD_SetPulseData, 2, 0, -2), eERR_WrongParameterValue); // the lowest i32, divided by -1
    EXPECT_EQ(command(0, eCMD_Off), 0u);
}

TEST_F(Cnc, HoldsACommandBackWhileTheHostWrites)
{
    start();
    TG::psProgramData->eO0A03_WriteSemaphor = 1;
    give(0, CMD_Cancel);
    runCycles(100);
    EXPECT_EQ(paKRT88->N_DNC_CMD, CMD_Cancel);
    TG::psProgramData->eO0A03_WriteSemaphor = 0;
    EXPECT_EQ(result(0), 0u);
}

TEST_F(Cnc, PassesTheWiresOnAndSaysWhenAllDrivesAreReady)
{
    setUserParameter("CONFIG", "NO_OF_DRIVES", u16 { 2 });
    start();
    const auto outputs = [] { return runCycles(10), board_panel().outputs[0] >> 1; }; // output 0 blinks
    paKRT88->N_OUTPUTS = -1 ^ 2;
    board_panel().inputs[0] = 0x8000000B;
    EXPECT_EQ(outputs(), 0x7FFFFFFAu);
    EXPECT_EQ(paKRT88->N_INPUTS, 0x20000002);

    paKRT88->N_OUTPUTS = 0;
    ASSERT_EQ(command(0, CMD_Cal), 0u);
    EXPECT_EQ(outputs(), 0u);
    ASSERT_EQ(command(1, CMD_Cal), 0u);
    EXPECT_EQ(outputs(), 1u);
    axis(0).raiseFault = eE2_MotorTemperature;
    EXPECT_EQ(outputs(), 0u);
    EXPECT_EQ(calibration(0), FLG_On);
}

TEST_F(Cnc, ReadsTheFirstLayoutOfItsFile)
{
    setUserParameter("GENERAL", "no_of_drives", u16 { 7 });
    setUserParameter("GENERAL", "CoverInputNo", u8 { 40 });
    setUserParameter("Drive3", "ip_a_spt", 2.0); // m/s²
    start();
    EXPECT_EQ(NoOfKRT88Drives, 4); // the machine has no more
    EXPECT_NEAR(increments(Machine::drive(3).AccelerationMax), 5, 1e-6);
    EXPECT_NEAR(increments(TG::psDrivesInitData[3].StdStop.stop_a_spt), 5, 1e-6);
    EXPECT_EQ(loadParameter(), 0u); // the start has completed the file
    EXPECT_EQ(command(3, CMD_Cal), eRES_CoverOpen);
    board_panel().inputs[1] = 1 << 8;
    runCycles(5);
    EXPECT_EQ(command(3, CMD_Cal), 0u);
}

TEST_F(Cnc, DoesNotStartWhenADriveGetsNoTask)
{
    Machine::start();
    Machine::useUpTasks();
    EXPECT_EQ(initModule(nullptr), eERR_TaskCreate);
}
