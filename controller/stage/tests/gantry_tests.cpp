// A gantry is one axis: drive 0 leads it, and drive 1 is its slave.
#include "SimulatedStage.h"
#include "TestFiles.h"
#include "drive.h"
#include "driveflags.h"
#include "vx2.h"

#include <random>

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;
constexpr int cMaster = 0, cSlave = 1, cOther = 2;

struct Gantry : SimulatedStage {
    void SetUp() override { startGantry(); }

    void startGantry()
    {
        setStageParameter("DRIVE0/CONFIG", "GANTRY_SLAVE_ID", u8 { cSlave });
        setStageParameter("IO", "STOPPING_INPUTS_MASK", u32 { 1 << 7 });
        start();
        takeAsLevel();
    }

    void takeAsLevel() { mLevel = Machine::axis(cSlave).position - Machine::axis(cMaster).position; }

    i32 skew() const { return Machine::axis(cSlave).position - Machine::axis(cMaster).position - mLevel; }

    void expectToMoveAsOne(i32 target)
    {
        EXPECT_EQ(host.run(cMaster, eCMD_goPosition, { 0, target }), 0u);
        host.wait(0.01);
        EXPECT_EQ(host.position(cSlave), target);
        EXPECT_NEAR(skew(), 0, 2);
    }

    i32 mLevel = 0;
};

} // namespace

TEST_F(Gantry, ReactsAsOneToEveryMachineStop)
{
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    Machine::drive(cMaster).cal_Method = TG::eCAL_LimitSwitchN;
    for (const u8 mode : { eFR_Off, eFR_StopOff, eFR_Stop, eFR_GoToParkPosition }) {
        SCOPED_TRACE(+mode);
        InitPar[cMaster].FaultReactionCode = InitPar[cSlave].FaultReactionCode = mode;
        home({ cMaster }); // over its limit switch
        for (int stop = 0; stop < 2; ++stop) {
            host.start(cMaster, eCMD_goPosition, { 0, 100 * mm });
            host.wait(0.2);
            board_panel().inputs[0] |= 1 << 7;
            EXPECT_EQ(host.result(cMaster), eERR_MachineStop);
            host.wait(1);
            board_panel().inputs[0] &= ~(1U << 7);
            const bool staysOn = mode >= eFR_Stop;
            EXPECT_EQ(host.has(cMaster, eFLG_On), staysOn);
            EXPECT_EQ(host.has(cSlave, eFLG_On), staysOn);
            host.wait(0.01);
            ASSERT_EQ(host.run(cMaster, eCMD_FaultReset), 0u);
            ASSERT_EQ(staysOn ? 0 : host.run(cMaster, eCMD_doPowerOn), 0u);
            expectToMoveAsOne(10 * mm);
        }
    }
}

TEST_F(Gantry, StaysOffAfterAMachineStopThoughItsSlaveWasComingOn)
{
    InitPar[cMaster].FaultReactionCode = eFR_Off;
    for (int cycles = 1; cycles < 40; ++cycles) {
        SCOPED_TRACE(cycles);
        home({ cMaster });
        ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        host.start(cSlave, eCMD_doPowerOn);
        Machine::runCycles(cycles);
        board_panel().inputs[0] |= 1 << 7;
        EXPECT_NE(host.result(cSlave, 0.5), StageHost::cNoAnswer);
        host.wait(0.05);
        EXPECT_TRUE(DV::DCMD_isFlagSet(cSlave, TG::cDFR_PowerStageOff));

        board_panel().inputs[0] &= ~(1U << 7);
        host.out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
        host.wait(0.01);
        ASSERT_EQ(host.run(cMaster, eCMD_FaultReset), 0u);
    }
}

TEST_F(Gantry, HasASlaveThatTakesNoMoveOfItsOwn)
{
    const struct {
        int drive;
        u8 code;
        StageHost::Parameters parameters;
    } commands[] = {
        { cSlave, eCMD_doHoming, {} },
        { cSlave, eCMD_goPosition, { 0, mm } },
        { cSlave, eCMD_goPositionJL, { 0, mm } },
        { cSlave, eCMD_goVelocity, { 0, mm } },
        { cSlave, eCMD_doVector, { cOther, mm, mm } },
        { cOther, eCMD_doVector, { cSlave, mm, mm } },
        { cSlave, eCMD_setGearMode, { cOther, 1 } },
        { cOther, eCMD_setGearMode, { cSlave, 1 } },
        { cSlave, eCMD_setEncoderEmulationParameter, { 0, 10'000, mm, 2 * mm } },
        { cSlave, eCMD_doFocusControl, {} },
        { cOther, eCMD_doMeander, {} }, // drive 1 is the other drive of both jobs
        { cOther, eCMD_doJumpCut, {} },
    };
    EXPECT_EQ(host.run(cSlave, eCMD_doHoming), eERR_GantrySlave) << "before it was ever coupled";
    home({ cMaster, cOther });
    i32 place = 0;
    for (const auto& command : commands) {
        SCOPED_TRACE(&command - commands);
        EXPECT_EQ(host.run(command.drive, command.code, command.parameters), eERR_GantrySlave);
        expectToMoveAsOne(place += mm);
    }
}

TEST_F(Gantry, StopsWithinItsWindowWhateverMovesItsMaster)
{
    block().ME.ME_PA.ME_ID_X = cOther;
    const std::function<void()> moves[] = {
        [&] { host.start(cMaster, eCMD_doMeander); },
        [&] {
            host.run(cMaster, eCMD_setGearMode, { cOther, 1 });
            host.start(cOther, eCMD_goPosition, { 0, 150 * mm });
        },
        [&] { // a long stop
            TG::getDriveInitDataPointer(cMaster)->StdStop.stop_a_spt = cIncrement / 16;
            host.start(cMaster, eCMD_goVelocity, { 0, 100 * mm });
            host.waitUntil([&] { return host.position(cMaster) > 40 * mm; });
            host.out.DRV[cMaster].Command = eCMD_setJerk;
        },
    };
    for (const auto& move : moves) {
        SCOPED_TRACE(&move - moves);
        home({ cMaster, cOther });
        move();
        ASSERT_TRUE(host.waitUntil([&] { return host.position(cMaster) > 60 * mm; }));
        Machine::axis(cSlave).raiseFault = eE2_MotorTemperature;
        EXPECT_TRUE(host.waitUntil([&] { return host.error(cMaster) == eERR_GantryOutOfWindow; }, 0.1));
        EXPECT_NE(host.result(cMaster), 0u);
        host.result(cOther);
        EXPECT_NEAR(skew(), 0, mm);
    }
}

TEST_F(Gantry, IsNotTornBackWhenItsMasterMeetsAnObstacle)
{
    home({ cMaster });
    host.start(cMaster, eCMD_goPosition, { 0, 100 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(cMaster) > 50 * mm; }));
    Machine::axis(cMaster).isBlocked = 1;
    EXPECT_EQ(host.result(cMaster), eE2_FollowingError);
    EXPECT_TRUE(host.waitUntil([&] { return host.error(cSlave) == eERR_GantryOutOfWindow; }, 0.1));
    EXPECT_NEAR(skew(), 2 * mm, mm / 10); // as far as the master's set point had gone
    Machine::axis(cMaster).isBlocked = 0;

    ASSERT_EQ(host.run(cMaster, eCMD_FaultReset), 0u);
    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOn), 0u);
    expectToMoveAsOne(10 * mm);
}

TEST_F(Gantry, HasASlaveThatCanBeSwitchedOnAfterACancelledMove)
{
    home({ cMaster });
    host.start(cMaster, eCMD_goPosition, { 0, 100 * mm });
    host.wait(0.2);
    ASSERT_EQ(host.cancel(cMaster), 0u);
    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
    EXPECT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u);
}

TEST_F(Gantry, StaysOnWhenTheHostSwitchesItsSlaveOnToo)
{
    home({ cMaster });
    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
    Machine::axis(cSlave).position += 3 * mm;
    host.start(cMaster, eCMD_doPowerOn);
    ASSERT_TRUE(host.waitUntil([&] { return skew() < 2 * mm; }));
    EXPECT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u) << "on its way to its master";
    EXPECT_EQ(host.result(cMaster), 0u);
    EXPECT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u);
    expectToMoveAsOne(10 * mm);

    ASSERT_EQ(host.run(cMaster, eCMD_goVelocity, { 0, -10 * mm }), eERR_PositionOutOfLimits);
    EXPECT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u) << "while its master shows that error";
    expectToMoveAsOne(10 * mm);
}

TEST_F(Gantry, IsReleasedAfterACancelledHoming)
{
    host.start(cMaster, eCMD_doHoming);
    ASSERT_TRUE(host.waitUntil([] { return Machine::axis(cMaster).position < 48 * mm; }));
    ASSERT_EQ(host.cancel(cMaster), eERR_CommandCanceled);
    EXPECT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u) << "while the host still sends the cancel to its master";
    ASSERT_EQ(host.run(cSlave, eCMD_doPowerOff), 0u);
    ASSERT_EQ(host.run(cMaster, eCMD_setGantryMode, { cSlave, 0 }), 0u);
    EXPECT_FALSE(host.has(cMaster, eFLG_Gantry) || host.has(cSlave, eFLG_Slave));
    home({ cMaster });
    home({ cSlave });
}

TEST_F(Gantry, IsResetThroughItsMasterAlsoWhenItsSlaveHasFaultedDuringAReset)
{
    for (int cycles = 0; cycles < 12; ++cycles) {
        home({ cMaster });
        host.start(cMaster, eCMD_FaultReset);
        Machine::runCycles(cycles);
        Machine::axis(cSlave).raiseFault = eE2_MotorTemperature;
        host.result(cMaster);
        host.wait(0.05);
        ASSERT_EQ(host.run(cMaster, eCMD_FaultReset), 0u);
        host.wait(0.05);
        ASSERT_EQ(host.error(cSlave), 0u) << cycles << " cycles into the first reset";
    }
}

TEST_F(Gantry, LetsItsSlaveMoveAloneWhileTheTwoAreUncoupled)
{
    block().ME.ME_PA.ME_ID_X = cMaster;
    home({ cMaster, cOther });
    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
    ASSERT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u);
    const i32 place = Machine::axis(cMaster).position;
    const struct {
        int drive;
        u8 code;
        StageHost::Parameters parameters;
    } ofThePair[] = {
        { cMaster, eCMD_doHoming, {} },
        { cMaster, eCMD_doPowerOn, {} },
        { cMaster, eCMD_goPosition, { 0, mm } },
        { cMaster, eCMD_setCalOffset, { 0, mm } },
        { cOther, eCMD_doVector, { cMaster, mm, mm } },
        { cOther, eCMD_setGearMode, { cMaster, 1 } },
        { cOther, eCMD_doMeander, {} },
    };
    host.start(cSlave, eCMD_goPosition, { 0, 2 * mm, mm });
    host.wait(0.1);
    for (const auto& command : ofThePair)
        EXPECT_EQ(host.run(command.drive, command.code, command.parameters), eERR_SG_CmdBusy) << +command.code;
    EXPECT_EQ(host.result(cSlave), 0u);
    host.wait(0.01);
    EXPECT_NEAR(skew(), 2 * mm, 2);
    EXPECT_EQ(Machine::axis(cMaster).position, place);

    EXPECT_EQ(host.run(cSlave, eCMD_doHoming), eERR_GantrySlave) << "it would go to its limit switch";
    home({ cMaster });
    EXPECT_NEAR(skew(), 2 * mm, 2) << "which is level now";
}

TEST_F(Gantry, LetsItsSlaveBeJoggedBeforeItIsHomedAndAfterAFault)
{
    for (const bool hasFaulted : { false, true }) {
        SCOPED_TRACE(hasFaulted);
        if (hasFaulted) {
            home({ cMaster });
            Machine::axis(cSlave).raiseFault = eE2_MotorTemperature;
            ASSERT_TRUE(host.waitUntil([&] { return !host.has(cMaster, eFLG_On); }, 1));
            EXPECT_EQ(host.run(cSlave, eCMD_goVelocity, { 0, mm }), eERR_GantrySlave) << "still coupled";
            ASSERT_EQ(host.run(cMaster, eCMD_FaultReset), 0u);
        }
        takeAsLevel();
        ASSERT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u);
        host.start(cSlave, eCMD_goVelocity, { 0, 10 * mm });
        ASSERT_TRUE(host.waitUntil([&] { return skew() > 8 * mm; }, 2));
        EXPECT_EQ(host.cancel(cSlave), 0u);
    }
}

TEST_F(Gantry, StopsASlaveThatMovesAloneInItsMastersWay)
{
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    InitPar[cSlave].FaultReactionCode = eFR_None;
    for (const u8 mode : { eFR_Off, eFR_StopOff, eFR_Stop, eFR_GoToParkPosition }) {
        SCOPED_TRACE(+mode);
        InitPar[cMaster].FaultReactionCode = mode;
        home({ cMaster });
        ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
        ASSERT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u);
        host.start(cSlave, eCMD_goPosition, { 0, 20 * mm, 10 * mm });
        host.wait(0.5);
        const i32 place = Machine::axis(cSlave).position;
        board_panel().inputs[0] |= 1 << 7;
        EXPECT_EQ(host.result(cSlave), eERR_MachineStop);
        host.wait(1);
        EXPECT_NEAR(Machine::axis(cSlave).position, place, mm);
        EXPECT_EQ(host.has(cSlave, eFLG_On), mode >= eFR_Stop);
        board_panel().inputs[0] &= ~(1U << 7);
        host.wait(0.01);
        ASSERT_EQ(host.run(cMaster, eCMD_FaultReset), 0u);
    }
}

TEST_F(Gantry, CountsAsLevelAsItStandsOnceItsOldLevelMeansNothing)
{
    const std::function<void()> events[] = {
        [&] { // squared by hand
            ASSERT_EQ(host.run(cMaster, eCMD_setGantryMode, { cSlave, 0 }), 0u);
            ASSERT_EQ(host.run(cMaster, eCMD_setGantryMode, { cSlave, 1 }), 0u);
        },
        [&] { Machine::axis(cMaster).objects[eVX2_Reference] = cVX2_ReferenceLost; },
        [&] { Machine::axis(cSlave).objects[eVX2_Reference] = cVX2_ReferenceLost; },
    };
    Machine::drive(cMaster).cal_Method = TG::eCAL_LimitSwitchN;
    Machine::axis(cMaster).negativeSwitch = Machine::axis(cSlave).negativeSwitch - mm;
    for (const auto& event : events) {
        home({ cMaster });
        EXPECT_NEAR(skew(), 0, 2);
        ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
        Machine::axis(cSlave).position += 7 * mm;
        takeAsLevel();
        event();
        home({ cMaster });
        EXPECT_NEAR(skew(), 0, 2);
        for (const int drive : { cMaster, cSlave })
            Machine::axis(drive).objects[eVX2_Reference] = 0;
    }
}

TEST_F(Gantry, IsOffWhenOneOfItsDrivesFaultsWhileItIsSwitchedOn)
{
    for (const int victim : { cMaster, cSlave }) {
        for (int moment = 0;; ++moment) {
            SCOPED_TRACE(testing::Message() << "drive " << victim << ", " << moment * 10 << " ms after the command");
            home({ cMaster });
            ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
            host.start(cMaster, eCMD_doPowerOn);
            host.wait(moment * 0.01);
            if (!host.isPending(cMaster))
                break;
            Machine::axis(victim).raiseFault = eE2_MotorTemperature;
            const u32 result = host.result(cMaster);
            host.wait(0.01);
            for (const int drive : { cMaster, cSlave })
                EXPECT_EQ(host.has(drive, eFLG_On), result == 0);
            if (result == 0) // the fault was cleared in time
                expectToMoveAsOne(mm);
            else
                EXPECT_EQ(result, eE2_MotorTemperature);
        }
    }
}

TEST_F(Gantry, SaysWhichFaultHasEndedItsHomingBeforeItMoved)
{
    const auto isOn = [](int drive) { return !TG::hasFlag(Machine::drive(drive), TG::cDFR_PowerStageOff); };
    for (const int victim : { cMaster, cSlave }) {
        host.start(cMaster, eCMD_doHoming);
        ASSERT_TRUE(host.waitUntil([&] { return isOn(cMaster) && isOn(cSlave); }));
        Machine::axis(victim).raiseFault = eE2_MotorTemperature;
        EXPECT_EQ(host.result(cMaster), eE2_MotorTemperature) << "drive " << victim;
    }
}

TEST_F(Gantry, IsBroughtIntoLineWhereverItsSlavesOwnLimitsAre)
{
    home({ cMaster });
    ASSERT_EQ(host.run(cSlave, eCMD_setPositionLimits, { 0, -mm, 5 * mm }), 0u);
    const auto expectLimits = [] {
        EXPECT_EQ(i64 { Machine::drive(cSlave).LowerPositionLimit }, -mm * cIncrement);
        EXPECT_EQ(i64 { Machine::drive(cSlave).UpperPositionLimit }, 5 * mm * cIncrement);
    };
    expectToMoveAsOne(20 * mm);
    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
    Machine::axis(cSlave).position += 3 * mm;
    host.start(cMaster, eCMD_doPowerOn);
    ASSERT_TRUE(host.waitUntil([&] { return skew() < 2 * mm; }));
    EXPECT_EQ(host.cancel(cMaster), eERR_CommandCanceled);
    expectLimits();
    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOn), 0u);
    expectLimits();
    EXPECT_NEAR(skew(), 0, 2);
    expectToMoveAsOne(25 * mm);

    ASSERT_EQ(host.run(cMaster, eCMD_doPowerOff), 0u);
    Machine::axis(cSlave).position += 3 * mm;
    host.start(cMaster, eCMD_doPowerOn);
    ASSERT_TRUE(host.waitUntil([&] { return skew() < 2 * mm; }));
    ASSERT_EQ(host.run(cSlave, eCMD_setPositionLimits, { 0, 30 * mm, 50 * mm }), 0u);
    EXPECT_EQ(host.result(cMaster), 0u);
    EXPECT_EQ(i64 { Machine::drive(cSlave).LowerPositionLimit }, 30 * mm * cIncrement) << "as the host wants it";
}

TEST_F(Gantry, TakesLimitsForItsSlaveDuringAHomingWhichTheyDontDisturb)
{
    Machine::drive(cMaster).cal_Method = TG::eCAL_LimitSwitchN;
    Machine::axis(cMaster).negativeSwitch = Machine::axis(cSlave).negativeSwitch - mm; // the slave has to be levelled
    host.start(cMaster, eCMD_doHoming);
    ASSERT_TRUE(host.waitUntil([] { return Machine::drive(cMaster).sg_function == TG::SG_STATE_Move; }));
    ASSERT_EQ(host.run(cSlave, eCMD_setPositionLimits, { 0, 30 * mm, 40 * mm }), 0u);
    EXPECT_EQ(host.result(cMaster), 0u);
    EXPECT_EQ(i64 { Machine::drive(cSlave).LowerPositionLimit }, 30 * mm * cIncrement);
    EXPECT_EQ(i64 { Machine::drive(cSlave).UpperPositionLimit }, 40 * mm * cIncrement);
}

TEST_F(Gantry, IsAdjustedByAnyDistanceWithoutAMaximum)
{
    TG::getDriveInitDataPointer(cSlave)->cal_ReferenceOffset = 6 * mm * cIncrement;
    EXPECT_EQ(host.run(cMaster, eCMD_doHoming), eERR_AdjustmentTooBig);
    Machine::drive(cSlave).cal_MaximumAdjust = 0;
    home({ cMaster });
}

TEST_F(Gantry, ShowsWhyItsMasterWentOff)
{
    home({ cMaster });
    Machine::axis(cSlave).raiseFault = eE2_MotorTemperature;
    ASSERT_TRUE(host.waitUntil([&] { return !host.has(cMaster, eFLG_On); }, 1));
    host.wait(0.1);
    EXPECT_TRUE(TG::hasFlag(Machine::drive(cMaster), TG::cDFR_GantryOutOfWindow));
    home({ cMaster });
    EXPECT_FALSE(TG::hasFlag(Machine::drive(cMaster), TG::cDFR_GantryOutOfWindow));
}

TEST_F(SimulatedStage, TakesTheLowerOfTwoDrivesThatNameEachOtherAsTheMaster)
{
    setStageParameter("DRIVE0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 0 });
    start();
    home({ 0 });
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 10 * mm }), 0u);
    EXPECT_NEAR(host.position(1), 10 * mm, mm / 10);

    Machine::axis(0).raiseFault = eE2_MotorTemperature;
    ASSERT_TRUE(host.waitUntil([&] { return host.has(0, eFLG_Err); }));
    EXPECT_EQ(host.run(1, eCMD_FaultReset), 0u);
    EXPECT_TRUE(host.has(0, eFLG_Err)) << "a slave resets only itself";
}

// --- Its skew ---

namespace {

struct Build {
    const char* name;
    u8 method;
    int firstOnSwitch = cSlave;
    bool hasTable = false;
    double slaveReference = 0; // mm
};
void PrintTo(const Build& build, std::ostream* out)
{
    *out << build.name;
}

struct HomedGantry : Gantry, testing::WithParamInterface<Build> {
    void SetUp() override
    {
        const Build& build = GetParam();
        for (const int drive : { cMaster, cSlave }) {
            if (build.method != TG::eCAL_ever) // which begins anew wherever it stands
                Machine::axis(drive).negativeSwitch = (drive == build.firstOnSwitch ? -19 : -20) * mm;
            Machine::axis(drive).camBegin = 0;
            Machine::axis(drive).camEnd = 10 * mm;
            const QString group = QString("DRIVE%1/HOMING").arg(drive);
            setStageParameter(group, "CAL_MODE", build.method);
            setStageParameter(group, "CAL_INPUT_NO", static_cast<u8>(Machine::axis(drive).camInput));
        }
        setStageParameter("DRIVE1/HOMING", "CAL_REFERENCE_OFFSET", build.slaveReference);
        if (build.hasTable) { // corrects the master by up to 40 um, but not where it parks
            writeFile("/QUILLON/configurations/param/xy.xml",
                      "<C_TABLE_COMPENSATION_FORMAT version='1'><HEADER><DRIVE_0>0</DRIVE_0><DRIVE_1>2</DRIVE_1>"
                      "<START_0>0</START_0><START_1>0</START_1><DELTA_0>10</DELTA_0><DELTA_1>10</DELTA_1>"
                      "<SIZE_0>2</SIZE_0><SIZE_1>2</SIZE_1></HEADER><POINTLIST><ROW/>"
                      "<ROW><POINT><ADJ_0>0.04</ADJ_0></POINT><POINT><ADJ_0>0.04</ADJ_0></POINT></ROW>"
                      "</POINTLIST></C_TABLE_COMPENSATION_FORMAT>");
            setStageParameter("DRIVE0/CONFIG", "TABLE_COMPENSATION_FILENAME", "xy.xml");
        }
        startGantry();
    }

    int pick(int count) { return static_cast<int>(mRandom() % static_cast<u32>(count)); }

    i32 anyPlace() { return (pick(39) - 19) * mm; }

    void disturb()
    {
        const int what = pick(6);
        SCOPED_TRACE(what);
        host.run(cMaster, eCMD_goPosition, { 0, anyPlace() });
        if (what < 2) {
            host.start(cMaster, eCMD_goPosition, { 0, anyPlace() });
            host.wait(0.1);
            Machine::axis(what).raiseFault = eE2_MotorTemperature;
            host.result(cMaster);
        } else if (what == 2) {
            host.start(cMaster, eCMD_doHoming);
            host.wait(pick(500) * 0.01);
            host.cancel(cMaster);
        } else if (what == 3) {
            host.run(cMaster, eCMD_doPowerOff);
            Machine::axis(cSlave).position += pick(2 * mm) - mm;
            EXPECT_EQ(host.run(cMaster, eCMD_doPowerOn), 0u);
        } else if (what == 4) {
            host.run(cMaster, eCMD_doPowerOff);
            Machine::axis(cMaster).position += pick(2 * mm) - mm;
        }
    }

    std::mt19937 mRandom { 1 };
};

} // namespace

TEST_P(HomedGantry, StaysLevelThroughAllHomingsAndMishaps)
{
    home({ cOther, cMaster });
    if (GetParam().slaveReference != 0)
        takeAsLevel();
    for (int round = 0; round < 40; ++round) {
        ASSERT_NEAR(skew(), 0, 16) << "after " << round << " homings";
        disturb();
        home({ cMaster });
    }
}

INSTANTIATE_TEST_SUITE_P(, HomedGantry,
                         testing::Values(Build { "SlaveFirstOnItsSwitch", TG::eCAL_LimitSwitchN },
                                         Build { "MasterFirstOnItsSwitch", TG::eCAL_LimitSwitchN, cMaster },
                                         Build { "WithATable", TG::eCAL_ZeroPulse, cSlave, true },
                                         Build { "Cam", TG::eCAL_NokLimitSwitchN }, Build { "NoSearch", TG::eCAL_ever },
                                         Build { "SquaredByPulses", TG::eCAL_LimitSwitchN, cSlave, false, 0.5 },
                                         Build { "SquaredByCams", TG::eCAL_NokLimitSwitchN, cSlave, false, 0.5 },
                                         Build { "NothingToSquareBy", TG::eCAL_ever, cSlave, false, 0.5 }),
                         [](const auto& test) { return test.param.name; });
