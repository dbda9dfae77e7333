// What stops the machine, and what its drives do then.
#include "SimulatedStage.h"
#include "drive.h"

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;

struct MachineStop : SimulatedStage {
    static bool isOn(int drive) { return !DV::DCMD_isFlagSet(drive, TG::cDFR_PowerStageOff); }

    void startWithStopInput()
    {
        setStageParameter("IO", "STOPPING_INPUTS_MASK", u32 { 1 });
        start();
        setStopInput(false);
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    }
    void setStopInput(bool isOn)
    {
        board_panel().inputs[0] = (board_panel().inputs[0] & ~1U) | isOn;
        host.wait(0.002);
    }

    void resetAll()
    {
        for (int drive = 0; drive < cDrives; ++drive)
            host.start(drive, eCMD_FaultReset);
        for (int drive = 0; drive < cDrives; ++drive)
            EXPECT_EQ(host.result(drive), 0u);
        host.wait(0.05);
        EXPECT_EQ(+block().ErrorFlags, 0);
    }

    void expectPowerAfter(u8 code, std::initializer_list<int> drives)
    {
        for (const int drive : drives)
            host.write(drive, code);
        for (const int drive : drives)
            EXPECT_EQ(host.result(drive), 0u) << drive;
        host.wait(0.1);
        for (const int drive : drives)
            EXPECT_TRUE(isOn(drive)) << drive;
    }
};

struct Reaction {
    u8 mode;
    bool staysOn;
    i32 endsFrom, endsTo; // after a stop at 20 mm, on the way to 100 mm with 40 mm/s and 400 mm/s²
};
constexpr Reaction cReactions[] = {
    { eFR_None, true, 100 * mm, 100 * mm },         { eFR_Off, false, 20 * mm, 21 * mm },
    { eFR_StopOff, false, 22 * mm, 23 * mm },       { eFR_Stop, true, 22 * mm, 23 * mm },
    { eFR_GoToParkPosition, true, 0 * mm, 0 * mm },
};

void PrintTo(const Reaction& reaction, std::ostream* out)
{
    *out << "Mode" << +reaction.mode;
}

struct EachReaction : MachineStop, testing::WithParamInterface<Reaction> {
    // Drives 0 and 1 on a vector and drive 2 by itself, all at the same velocity.
    void SetUp() override
    {
        setStageParameter("GENERAL", "HEART_BEAT_TIME_ms", i32 { 10 });
        start();
        home({ 0, 1, 2, 3 });
        for (int drive = 0; drive < cDrives; ++drive) {
            InitPar[drive].FaultReactionCode = GetParam().mode;
            TG::getDriveInitDataPointer(static_cast<u16>(drive))->StdStop.stop_a_spt = cIncrement;
        }
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        host.start(0, eCMD_doVector, { 1, 100 * mm, 100 * mm, 56'5685 });
        host.start(2, eCMD_goPosition, { 0, 100 * mm, 40 * mm });
        ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > 20 * mm && host.position(2) > 20 * mm; }));
    }

    void expectReaction()
    {
        EXPECT_EQ(host.result(0), eERR_MachineStop);
        EXPECT_EQ(host.result(2), eERR_MachineStop);
        host.wait(3);
        for (const int drive : { 0, 1, 2 }) {
            EXPECT_EQ(host.error(drive), eERR_MachineStop) << drive;
            EXPECT_EQ(host.has(drive, eFLG_On), GetParam().staysOn) << drive;
            EXPECT_GE(host.position(drive), GetParam().endsFrom) << drive;
            EXPECT_LE(host.position(drive), GetParam().endsTo) << drive;
            if (GetParam().endsFrom == GetParam().endsTo) {
                EXPECT_TRUE(host.has(drive, eFLG_S_Arc)) << drive;
            }
        }
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(MachineStop, EachReaction, testing::ValuesIn(cReactions));

TEST_P(EachReaction, FollowsALostHeartbeat)
{
    host.isHeartBeating = false;
    expectReaction();
    EXPECT_NE(host.in.HDR.state & ePSTATE_HeartError, 0);

    host.isHeartBeating = true;
    resetAll();
    EXPECT_EQ(host.in.HDR.state, host.out.HDR.Control & ePCTRL_HeartBeat);
}

TEST_P(EachReaction, FollowsTheFaultOfAnotherDrive)
{
    Machine::axis(3).raiseFault = eE2_MotorTemperature;
    expectReaction();
    EXPECT_EQ(host.error(3), eE2_MotorTemperature);

    resetAll();
    EXPECT_EQ(host.run(3, eCMD_doPowerOn), 0u);
    EXPECT_EQ(host.run(3, eCMD_goPosition, { 0, mm }), 0u);
}

TEST_P(EachReaction, EndsAVelocityMoveThatNothingElseWouldEnd)
{
    host.start(3, eCMD_goVelocity, { 0, 40 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(3) > 20 * mm; }));
    host.isHeartBeating = false;
    EXPECT_EQ(host.result(3), eERR_MachineStop);
    host.wait(3);
    const Reaction& reaction = GetParam().mode == eFR_None ? cReactions[eFR_Stop] : GetParam();
    EXPECT_EQ(host.has(3, eFLG_On), reaction.staysOn);
    EXPECT_GE(host.position(3), reaction.endsFrom);
    EXPECT_LE(host.position(3), reaction.endsTo);
}

TEST_P(EachReaction, FollowsOnTheWayToAnAreaOfPixels)
{
    ASSERT_EQ(host.run(3, eCMD_setVelocity, { 0, 40 * mm }), 0u);
    host.start(3, eCMD_setEncoderEmulationParameter, { 0, 10'000, 100 * mm, 110 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(3) > 20 * mm; }));
    host.isHeartBeating = false;
    EXPECT_EQ(host.result(3), GetParam().mode == eFR_None ? eERR_None : eERR_MachineStop);
    host.wait(3);
    EXPECT_EQ(host.has(3, eFLG_On), GetParam().staysOn);
    EXPECT_GE(host.position(3), GetParam().endsFrom - mm / 10);
    EXPECT_LE(host.position(3), GetParam().endsTo);
}

// The host goes on at once: the stop is over before most tasks have looked.
TEST_F(MachineStop, ReachesEveryDriveThatMovesHoweverShortItIs)
{
    startWithStopInput();
    const struct {
        u8 code;
        StageHost::Parameters parameters;
    } moves[] = {
        { eCMD_goPosition, { 0, 100 * mm, 40 * mm } },
        { eCMD_goPosition_StopOnCurrentLimit, { 0, 100 * mm, 40 * mm } },
        { eCMD_goPositionJL, { 0, 100 * mm, 40 * mm } },
        { eCMD_doVector, { 1, 100 * mm, 100 * mm, 56'5685 } },
        { eCMD_goVelocity, { 0, 40 * mm } },
        { eCMD_setEncoderEmulationParameter, { 0, 10'000, 100 * mm, 110 * mm } },
        { eCMD_setGearMode, { 1, 1 } }, // the master runs on
    };
    const std::function<void()> stops[] = {
        [&] { host.start(3, eCMD_doArc); }, // refused
        [&] {
            board_panel().inputs[0] |= 1;
            host.exchange();
            board_panel().inputs[0] &= ~1U;
        },
        [&] {
            Machine::axis(3).raiseFault = eE2_MotorTemperature;
            host.waitUntil([&] { return host.error(3) != 0; });
        },
    };
    for (const auto& move : moves)
        for (const auto& stop : stops)
            for (const u8 next : { eCMD_doPowerOn, eCMD_doHoming, eCMD_FaultReset })
                for (const int cyclesBefore : { 0, 6, 1000 }) {
                    SCOPED_TRACE(testing::Message()
                                 << +move.code << " " << &stop - stops << " " << +next << " " << cyclesBefore);
                    resetAll();
                    home({ 0, 1, 3 });
                    ASSERT_EQ(host.run(0, eCMD_setVelocity, { 0, 40 * mm }), 0u);
                    for (const int drive : { 0, 1 })
                        InitPar[drive].FaultReactionCode = eFR_Stop;
                    host.start(0, move.code, move.parameters);
                    if (move.code == eCMD_setGearMode) {
                        InitPar[1].FaultReactionCode = eFR_None;
                        host.start(1, eCMD_goPosition, { 0, 100 * mm, 40 * mm });
                    }
                    Machine::runCycles(cyclesBefore);
                    const i32 place = Machine::axis(0).position;
                    stop();
                    host.start(3, next);
                    host.wait(1);
                    EXPECT_EQ(host.result(0, 0), eERR_MachineStop);
                    EXPECT_LT(Machine::axis(0).position, place + 5 * mm);
                    for (const int drive : { 1, 3 })
                        ASSERT_NE(host.result(drive), StageHost::cNoAnswer);
                }
}

struct StopInAHoming : MachineStop, testing::WithParamInterface<bool> { // of a gantry
    static constexpr int cSlave = 2;

    void SetUp() override
    {
        if (GetParam())
            setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { cSlave });
        setStageParameter("DRIVE1/CONFIG", "FAULT_REACTION_MODE", u8 { eFR_Stop });
        setStageParameter("DRIVE1/DEFAULTS", "S_PARK", 120.0);
        startWithStopInput();
        home({ 1 });
    }
    bool isMovingBeyond(i32 position, i32 direction)
    {
        return host.waitUntil([=] { return (Machine::axis(1).position - position) * direction > 0; });
    }
};

INSTANTIATE_TEST_SUITE_P(StopInAHoming, StopInAHoming, testing::Bool(),
                         [](const auto& is) { return is.param ? "OfAGantry" : "OfADrive"; });

TEST_P(StopInAHoming, EndsItUnlessItIsTheErrorOfADrive)
{
    const i32 park = Machine::axis(1).position;
    const std::pair<const char*, std::function<bool()>> phases[] = {
        { "before it", [] { return true; } },
        { "in the search", [&] { return isMovingBeyond(park - 20 * mm, -1); } },
        { "on the way to the park position",
          [&] { return isMovingBeyond(park - 110 * mm, -1) && isMovingBeyond(park - 100 * mm, 1); } },
    };
    const struct {
        const char* what;
        std::function<void()> happens;
        u32 result;
    } events[] = {
        { "an open door", [] { board_panel().inputs[0] |= 1; }, eERR_MachineStop },
        { "a door that is open for a cycle",
          [&] {
              board_panel().inputs[0] |= 1;
              host.exchange();
              board_panel().inputs[0] &= ~1U;
          },
          eERR_MachineStop },
        { "the error of another drive", [&] { host.write(3, eCMD_doArc); }, 0 },
        { "a cancel", [&] { host.out.DRV[1].Command = eCMD_cancelCommand; }, eERR_CommandCanceled },
    };
    for (const auto& [when, hasCome] : phases)
        for (const auto& event : events) {
            SCOPED_TRACE(testing::Message() << event.what << ", " << when);
            const bool isBefore = &hasCome == &phases[0].second;
            if (isBefore && event.result == eERR_CommandCanceled)
                continue;
            setStopInput(false);
            resetAll();
            home({ 1 });
            host.write(1, eCMD_doHoming);
            ASSERT_TRUE(hasCome());
            const i32 place = Machine::axis(1).position, slavePlace = Machine::axis(cSlave).position;
            event.happens();
            EXPECT_EQ(host.result(1), event.result);
            host.wait(1);
            if (event.result == 0) {
                EXPECT_NEAR(Machine::axis(1).position, park, 1);
                continue;
            }
            EXPECT_NEAR(Machine::axis(1).position, place, isBefore ? 0 : 5 * mm);
            EXPECT_NEAR(Machine::axis(cSlave).position, slavePlace, isBefore ? 0 : 5 * mm);
            EXPECT_EQ(isOn(1), isBefore);
            EXPECT_EQ(host.has(1, eFLG_Cal), isBefore);
        }
}

TEST_F(MachineStop, StartsNoMoveThatItRefuses)
{
    startWithStopInput();
    home({ 0, 1 });
    setStopInput(true);
    const StageHost::Parameters way { 1, 100 * mm, 100 * mm }, area { 0, 10'000, 100 * mm, 110 * mm };
    const std::pair<u8, StageHost::Parameters> moves[] = { { eCMD_goPosition, way },
                                                           { eCMD_goPosition_StopOnCurrentLimit, way },
                                                           { eCMD_doVector, way },
                                                           { eCMD_goPositionJL, way },
                                                           { eCMD_goVelocity, way },
                                                           { eCMD_setEncoderEmulationParameter, area },
                                                           { eCMD_setEncoderEmulationParameterV2, area } };
    for (const auto& [code, parameters] : moves) {
        EXPECT_EQ(host.run(0, code, parameters), eERR_MachineStop) << +code;
        host.wait(1);
        EXPECT_EQ(host.position(0), 0) << +code;
        EXPECT_EQ(host.position(1), 0) << +code;
    }
    EXPECT_EQ(+InitPar[0].EncAreaEnd, 0) << "no area was set up";
    InitPar[0].FaultReactionCode = eFR_Off;
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 10 * mm }), eERR_MachineStop);
    EXPECT_FALSE(isOn(0));
}

TEST_F(MachineStop, ParksOnlyAHomedDriveAndAtItsOwnSpeed)
{
    start();
    home({ 0, 1 });
    ASSERT_EQ(host.run(2, eCMD_doPowerOn), 0u);
    ASSERT_EQ(host.run(0, eCMD_setVelocity, { 0, 10 * mm }), 0u);
    InitPar[0].FaultReactionCode = InitPar[2].FaultReactionCode = eFR_GoToParkPosition;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    host.start(0, eCMD_doVector, { 1, 50 * mm, 100 * mm, 100 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > 20 * mm; }));
    const i32 unhomed = Machine::axis(2).position;
    ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand); // any error stops the machine
    ASSERT_TRUE(host.waitUntil([&] { return host.position(0) < 15 * mm; }));
    host.wait(1);
    EXPECT_NEAR(host.position(0), 5 * mm, mm / 10);
    EXPECT_EQ(Machine::axis(2).position, unhomed);
}

TEST_F(MachineStop, FailsAJobWhoseDriveItTakesAway)
{
    start();
    InitPar[1].FaultReactionCode = eFR_GoToParkPosition; // Z of the jump cut, X of the meander
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    block().ME.ME_EX.ME_P0_X = block().ME.ME_EX.ME_P1_X = 5;
    block().ME.ME_PG.ME_VEL_Y = 100;
    const std::pair<u8, u16> jobs[] = { { eCMD_doJumpCut, 0 },
                                        { eCMD_doJumpCut, NJumpCut::eJC_BN_CTRL_Continous },
                                        { eCMD_doMeander, 0 } };
    for (const auto& [code, options] : jobs)
        for (const bool isLent : { false, true }) { // by a jerk-limited positioning, which never ends by itself
            SCOPED_TRACE(testing::Message() << +code << " " << options << " " << isLent);
            resetAll();
            home({ 0, 1 });
            if (isLent)
                host.start(1, eCMD_goPositionJL, { 0, 5 * mm });
            host.wait(1);
            block().JC.JC_PAR.JC_Ctrl = options;
            host.start(0, code);
            ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > 55 * mm; })); // in a cut, or on a line
            ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
            EXPECT_EQ(host.result(0), eERR_MachineStop);
            EXPECT_EQ(host.result(1), eERR_MachineStop);
            host.wait(1);
            EXPECT_LT(host.position(0), 60 * mm);
            EXPECT_EQ(host.position(1), 0);
        }
}

struct JobWithOneReaction : MachineStop { // that of its Y
    void begin(u8 code, u8 mode)
    {
        InitPar[0].FaultReactionCode = mode;
        setStopInput(false);
        resetAll();
        home({ 0, 1 });
        block().ME.ME_EX.ME_P0_X = block().ME.ME_EX.ME_P1_X = 5;
        block().ME.ME_PG.ME_VEL_Y = 100;
        host.write(0, code);
    }
    bool isOnItsWay()
    {
        return host.waitUntil([&] { return host.position(1) > 2 * mm; });
    }
    bool isAtWork()
    {
        return host.waitUntil([&] { return host.position(0) > 55 * mm; });
    }
};

TEST_F(JobWithOneReaction, EndsForAMachineStop)
{
    startWithStopInput();
    const std::pair<const char*, std::function<bool()>> phases[] = {
        { "before it", [] { return true; } },
        { "on its way to the start", [&] { return isOnItsWay(); } },
        { "at work", [&] { return isAtWork(); } },
    };
    for (const u8 code : { eCMD_doMeander, eCMD_doJumpCut })
        for (const u8 mode : { eFR_Off, eFR_Stop })
            for (const auto& [when, hasCome] : phases) {
                SCOPED_TRACE(testing::Message() << "code " << +code << ", mode " << +mode << ", " << when);
                begin(code, mode);
                ASSERT_TRUE(hasCome());
                const i32 places[] = { host.position(0), host.position(1) };
                setStopInput(true);
                EXPECT_EQ(host.result(0), eERR_MachineStop);
                host.wait(1);
                EXPECT_NEAR(host.position(0), places[0], 10 * mm);
                EXPECT_NEAR(host.position(1), places[1], mm);
                EXPECT_EQ(isOn(1), mode == eFR_Stop);
            }
}

TEST_F(JobWithOneReaction, AnswersTheFaultOfItsY)
{
    startWithStopInput();
    for (const u8 code : { eCMD_doMeander, eCMD_doJumpCut })
        for (const bool isWorking : { false, true }) {
            begin(code, eFR_Stop);
            ASSERT_TRUE(isWorking ? isAtWork() : isOnItsWay());
            Machine::axis(0).raiseFault = eE2_MotorTemperature;
            EXPECT_EQ(host.result(0), eE2_MotorTemperature) << +code << " " << isWorking;
        }
}

TEST_F(JobWithOneReaction, RunsWhenItsHostHasResetTheOtherDrivesInTheSameExchange)
{
    startWithStopInput();
    for (const u8 code : { eCMD_doMeander, eCMD_doJumpCut })
        for (const int refused : { 0, 3 }) {
            begin(code, eFR_Stop);
            host.wait(0.1);
            host.cancel(0);
            host.run(refused, eCMD_doArc);
            for (const int drive : { 1, 2, 3 })
                host.write(drive, eCMD_FaultReset);
            host.start(0, code);
            EXPECT_TRUE(isAtWork() && host.isPending(0)) << +code << " " << refused << " answers " << host.error(0);
            host.cancel(0);
        }
}

TEST_F(JobWithOneReaction, HeedsARefusalAlsoOfADriveThatShowedAnErrorBefore)
{
    startWithStopInput();
    InitPar[0].FaultReactionCode = eFR_Stop;
    for (const u8 code : { eCMD_doMeander, eCMD_doJumpCut }) {
        home({ 0, 1 });
        ASSERT_EQ(host.run(1, eCMD_doArc), eERR_WrongCommand);
        host.wait(0.1);
        host.write(0, code);
        host.start(1, eCMD_doArc);
        EXPECT_EQ(host.result(0, 1), eERR_MachineStop) << +code;
    }
}

TEST_F(JobWithOneReaction, SharesItWithADriveThatAnotherJobHasYetToLetGo)
{
    startWithStopInput();
    home({ 2 });
    InitPar[2].FaultReactionCode = eFR_Stop;
    TG::getDriveInitDataPointer(0)->StdStop.stop_a_spt = cIncrement / 8;
    begin(eCMD_doMeander, eFR_Stop);
    ASSERT_TRUE(isAtWork());
    setStopInput(true);
    setStopInput(false);
    for (const int drive : { 1, 3 })
        host.write(drive, eCMD_FaultReset);
    host.start(2, eCMD_doJumpCut);
    ASSERT_TRUE(host.isPending(0));
    EXPECT_EQ(host.result(0), eERR_MachineStop);
    ASSERT_TRUE(host.isPending(2));
    setStopInput(true);
    EXPECT_EQ(host.result(2, 1), eERR_MachineStop);
}

TEST_F(JobWithOneReaction, SharesItWithTheSlaveOfAGantryThatIsSwitchedOff)
{
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 2 });
    startWithStopInput();
    block().ME.ME_PA.ME_ID_X = block().JC.JC_PAR.JC_ID_Z = 2;
    for (const u8 code : { eCMD_doMeander, eCMD_doJumpCut }) {
        begin(eCMD_doNothing, eFR_Stop);
        ASSERT_EQ(host.run(1, eCMD_doPowerOff), 0u);
        ASSERT_EQ(host.run(2, eCMD_doPowerOn), 0u);
        host.start(0, code);
        ASSERT_TRUE(isAtWork());
        setStopInput(true);
        EXPECT_EQ(host.result(0, 1), eERR_MachineStop) << +code;
    }
}

TEST_F(MachineStop, ReachesAJobAlsoWhileItsDriveIsBeingReset)
{
    start();
    home({ 0, 1, 3 });
    for (int drive = 0; drive < cDrives; ++drive)
        InitPar[drive].FaultReactionCode = eFR_Stop;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    const auto expectStop = [&] { // by an error that is over at once
        EXPECT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
        EXPECT_EQ(host.run(3, eCMD_setVelocity, { 0, mm }), 0u);
        EXPECT_EQ(host.result(0, 1), eERR_MachineStop);
    };
    host.start(0, eCMD_doJumpCut);
    host.wait(0.5);
    host.start(1, eCMD_FaultReset); // its Z
    expectStop();

    host.wait(0.1);
    ASSERT_EQ(host.run(3, eCMD_FaultReset), 0u);
    host.start(0, eCMD_doJumpCut); // resets the errors that its drives still show
    expectStop();
}

// It rests on the drive that the cut uses. Had it kept the stop in mind, its answer would bring the next one.
TEST_F(MachineStop, IsOverForAPositioningThatCouldNotHeedIt)
{
    start();
    home({ 0, 1 });
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    host.start(1, eCMD_goPositionJL, { 0, 5 * mm });
    host.wait(1);
    host.start(0, eCMD_doJumpCut);
    ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > 55 * mm; }));
    ASSERT_EQ(host.run(2, eCMD_doArc), eERR_WrongCommand);
    ASSERT_EQ(host.run(2, eCMD_FaultReset), 0u);
    EXPECT_EQ(host.result(0), 0u);
    host.wait(0.1);
    EXPECT_TRUE(host.isPending(1)) << host.error(1);
    EXPECT_EQ(+block().ErrorFlags, 0);
}

// The reaction waits until the gantry is coupled, and comes before the job, which gives up, switches it off again.
TEST_F(MachineStop, IsHeededByAPositioningWhoseDriveAJobIsSwitchingOn)
{
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 2 });
    start();
    home({ 0, 1 });
    InitPar[1].FaultReactionCode = eFR_Stop;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    ASSERT_EQ(host.run(0, eCMD_doPowerOff), 0u);
    host.start(1, eCMD_goPositionJL, { 0, 5 * mm });
    host.wait(1);
    host.start(0, eCMD_doJumpCut);
    ASSERT_TRUE(host.waitUntil([] { return !isOn(2); }));
    ASSERT_TRUE(host.waitUntil([] { return isOn(1) && isOn(2); }));
    host.wait(0.2); // the slave is level, and about to be coupled
    ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
    ASSERT_EQ(host.run(3, eCMD_FaultReset), 0u);
    EXPECT_EQ(host.result(0), eERR_MachineStop);
    EXPECT_EQ(host.result(1), eERR_MachineStop);
    host.wait(0.1);
    EXPECT_TRUE(isOn(1) && isOn(2));
}

TEST_F(MachineStop, EndsForAJobWithTheErrorsOfItsDrives)
{
    startWithStopInput();
    home({ 0, 1 });
    InitPar[1].FaultReactionCode = eFR_Stop;
    ASSERT_EQ(host.run(0, eCMD_doArc), eERR_WrongCommand);
    host.start(0, eCMD_doJumpCut);
    host.wait(0.1);
    EXPECT_TRUE(host.isPending(0)) << host.error(0);
}

TEST_F(MachineStop, ReachesTheDriveOfAJobAgainWhenTheJobHasClearedItsFault)
{
    startWithStopInput();
    home({ 0, 1 });
    InitPar[1].FaultReactionCode = eFR_GoToParkPosition;
    for (int time = 0; time < 2; ++time) {
        host.start(0, eCMD_doJumpCut);
        ASSERT_TRUE(host.waitUntil([&] { return host.position(0) < 50 * mm; }));
        ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > 55 * mm; }));
        setStopInput(true);
        EXPECT_EQ(host.result(0), eERR_MachineStop);
        host.wait(1);
        EXPECT_LT(host.position(0), 60 * mm);
        setStopInput(false);
    }
}

// The reaction takes the drive away while the job is clearing its faults.
TEST_F(MachineStop, LeavesTheRefusalThatADriveGivesWhenAJobHasLostIt)
{
    startWithStopInput();
    home({ 1, 2 });
    InitPar[1].FaultReactionCode = eFR_Stop;
    block().ME.ME_PA.ME_CTRL_FLAGS = 0;
    setStopInput(true);
    for (int cycles = 1; cycles < 20; ++cycles) {
        host.start(2, eCMD_doMeander);
        Machine::runCycles(cycles);
        EXPECT_EQ(host.run(1, eCMD_doVector, { 2, mm, mm }), eERR_SG_CmdBusy) << cycles;
        EXPECT_EQ(host.result(2), eERR_MachineStop) << cycles;
    }
}

TEST_F(MachineStop, EndsTheHomingThatAJobHasBegunForAnotherDrive)
{
    startWithStopInput();
    InitPar[1].FaultReactionCode = eFR_Stop;
    Machine::axis(1).position = 150 * mm;
    host.start(0, eCMD_doMeander);
    ASSERT_TRUE(host.waitUntil([] { return Machine::axis(1).position < 140 * mm; }));
    setStopInput(true);
    EXPECT_EQ(host.result(0), eERR_MachineStop);
    EXPECT_GT(Machine::axis(1).position, 137 * mm);
}

TEST_F(MachineStop, LeavesOffWhatItSwitchesOffWhileAJobSwitchesItOn)
{
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 2 });
    startWithStopInput();
    home({ 0, 1 });
    InitPar[1].FaultReactionCode = eFR_Off;
    for (int cycles = 0; cycles < 100; cycles += 3) {
        setStopInput(false);
        resetAll();
        ASSERT_EQ(host.run(1, eCMD_doPowerOff), 0u);
        host.start(0, eCMD_doMeander);
        host.wait(static_cast<double>(cycles) / Machine::cSecond);
        setStopInput(true);
        EXPECT_EQ(host.result(0), eERR_MachineStop) << cycles;
        host.wait(0.1);
        EXPECT_FALSE(isOn(1) || isOn(2)) << cycles;
    }
}

TEST_F(MachineStop, ComesFromTheStoppingInputsOnlyWhenTheHostAsksForIt)
{
    setStageParameter("IO", "STOPPING_INPUTS", u32 { 0x100 });
    setStageParameter("IO", "STOPPING_INPUTS_MASK", u32 { 0x300 });
    setStageParameter("DRIVE0/CONFIG", "FAULT_REACTION_MODE", u8 { eFR_StopOff });
    start();
    home({ 0 });
    EXPECT_EQ(+block().ErrorFlags, cErrorFlag_Stop);

    board_panel().inputs[0] = 0x101;
    host.wait(0.01);
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    host.start(0, eCMD_goPositionJL, { 0, 100 * mm });
    host.wait(0.2);
    EXPECT_TRUE(host.isPending(0));

    board_panel().inputs[0] = 0x301;
    EXPECT_EQ(host.result(0), eERR_MachineStop);
    EXPECT_TRUE(host.waitUntil([] { return !isOn(0); }, 0.2));
    EXPECT_EQ(host.error(1), 0u); // it has never had a command
}

TEST_F(MachineStop, IsNotNeededToStopTheOtherDriveOfAVector)
{
    start();
    home({ 0, 1 });
    host.start(0, eCMD_doVector, { 1, 100 * mm, 100 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > 20 * mm; }));
    Machine::axis(1).raiseFault = eE2_MotorTemperature;
    EXPECT_EQ(host.result(0), eE2_MotorTemperature);
    host.wait(0.5);
    EXPECT_LT(host.position(0), 23 * mm);
}

// The set point of a master that faults steps back to where the axis is.
TEST_F(MachineStop, DoesNotBrakeAGearedDriveFromTheStepOfItsMaster)
{
    start();
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    InitPar[1].FaultReactionCode = eFR_Stop;
    for (const u8 master : { 0, 2 }) {
        resetAll();
        home({ master, 1 });
        ASSERT_EQ(host.run(1, eCMD_setGearMode, { master, 1 }), 0u);
        host.start(master, eCMD_goPosition, { 0, 100 * mm, 100 * mm });
        ASSERT_TRUE(host.waitUntil([&] { return host.position(master) > 50 * mm; }));
        Machine::axis(master).raiseFault = eE2_MotorTemperature;
        host.wait(1);
        EXPECT_GT(host.position(1), 50 * mm) << +master;
        EXPECT_LT(host.position(1), 53 * mm) << +master;
    }
}

// The reactions begin before the answer and end after it: what the host sends then is newer than they are.
TEST_F(MachineStop, LetsTheHostHomeOrSwitchOnAllDrivesWhileSomeStillBrake)
{
    start();
    for (int drive = 0; drive < cDrives; ++drive)
        InitPar[drive].FaultReactionCode = eFR_StopOff;
    for (const i32 place : { 0, 20 * mm }) // of Y in the jump cut: on its way to the start or in the cuts
        for (int cycles = 0, code = eCMD_doPowerOn; cycles < 200; cycles += 1 + cycles / 10) {
            code = code == eCMD_doPowerOn ? eCMD_doHoming : eCMD_doPowerOn;
            SCOPED_TRACE(testing::Message() << place << " " << cycles);
            home({ 0, 1, 2, 3 });
            host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
            host.start(0, eCMD_doJumpCut);
            ASSERT_TRUE(host.waitUntil([&] { return host.position(0) > place; }));
            Machine::axis(1).raiseFault = eE2_MotorTemperature;
            EXPECT_EQ(host.result(0), eERR_MachineStop);
            Machine::runCycles(cycles);
            expectPowerAfter(static_cast<u8>(code), { 0, 1, 2, 3 });
        }
}

TEST_F(MachineStop, LetsTheHostHomeTheDriveThatStillBrakesAndSwitchTheOthersOn)
{
    start();
    for (int drive = 0; drive < cDrives; ++drive)
        InitPar[drive].FaultReactionCode = eFR_StopOff;
    for (int cycles = 0; cycles < 100; cycles += 7) {
        SCOPED_TRACE(cycles);
        home({ 0, 1, 2, 3 });
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        host.start(0, eCMD_doJumpCut);
        host.wait(0.3);
        ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
        EXPECT_EQ(host.result(0), eERR_MachineStop);
        Machine::runCycles(cycles);
        host.write(1, eCMD_doHoming);
        expectPowerAfter(eCMD_doPowerOn, { 0, 2, 3 });
        EXPECT_EQ(host.result(1), 0u);
        EXPECT_TRUE(isOn(0) && isOn(1));
    }
}

TEST_F(MachineStop, LetsTheHostMoveInTheCycleAfterTheOn)
{
    start();
    home({ 0, 1, 2, 3 });
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    const struct {
        u8 reaction; // of drive 0: one that is off takes less time to come on
        std::initializer_list<int> awaited;
        u8 code;
    } cases[] = { { eFR_Off, { 0 }, eCMD_goPosition }, { eFR_Stop, { 0, 1, 2, 3 }, eCMD_doJumpCut } };
    for (const auto& c : cases) {
        for (int drive = 0; drive < cDrives; ++drive)
            InitPar[drive].FaultReactionCode = drive == 0 ? c.reaction : u8 { eFR_Stop };
        ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
        host.wait(0.1);
        for (int drive = 0; drive < cDrives; ++drive)
            host.write(drive, eCMD_doPowerOn);
        for (const int drive : c.awaited)
            ASSERT_EQ(host.result(drive), 0u);
        host.start(0, c.code, { 0, 100 * mm });
        host.wait(0.1);
        EXPECT_TRUE(host.isPending(0)) << +c.code << " answers " << host.error(0);
        host.cancel(0);
        host.wait(0.5);
    }
}

TEST_F(MachineStop, TakesThePowerOfOthersForADriveThatRefusesOrStaysSilent)
{
    startWithStopInput();
    home({ 0, 3 });
    InitPar[0].FaultReactionCode = eFR_Off;
    ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
    EXPECT_EQ(host.run(3, eCMD_doPowerOn), 0u);
    host.wait(0.1);
    EXPECT_FALSE(isOn(0));

    ASSERT_EQ(host.run(3, eCMD_doArc), eERR_WrongCommand);
    Machine::axis(3).isSilent = 1;
    host.write(3, eCMD_doPowerOn);
    expectPowerAfter(eCMD_doPowerOn, { 0 });
    EXPECT_TRUE(host.waitUntil([] { return !isOn(0); }, 10));
    EXPECT_TRUE(host.isPending(3));
}

// The slave's error goes with its master's homing or "on".
TEST_F(MachineStop, LetsTheHostHomeOrSwitchOnAllDrivesRightAfterASlaveHasRefused)
{
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 2 });
    startWithStopInput();
    home({ 0, 1, 3 });
    for (int drive = 0; drive < cDrives; ++drive)
        InitPar[drive].FaultReactionCode = eFR_Off;
    for (const u8 code : { eCMD_doHoming, eCMD_doPowerOn }) {
        ASSERT_EQ(host.run(2, eCMD_goPosition), eERR_GantrySlave);
        expectPowerAfter(code, { 0, 1, 3 });
    }
}

TEST_F(MachineStop, LeavesTheErrorOfASlaveThatIsStillHotWhenItsMasterIsSwitchedOn)
{
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 2 });
    startWithStopInput();
    home({ 1 });
    host.start(1, eCMD_doPowerOn);
    EXPECT_TRUE(host.waitUntil([&] {
        Machine::axis(2).raiseFault = eE2_MotorTemperature;
        return !host.isPending(1);
    }));
    EXPECT_NE(host.error(1), 0u);
    EXPECT_EQ(host.error(2), eE2_MotorTemperature);
}

TEST_F(MachineStop, FollowsAFaultAlsoWhenTheHostTriesTheDriveAgainAtOnce)
{
    startWithStopInput();
    home({ 0 });
    InitPar[0].FaultReactionCode = eFR_Off;
    host.start(0, eCMD_goPosition, { 0, 100 * mm, 40 * mm });
    for (int tries = 0; tries < 5; ++tries) {
        host.start(3, eCMD_doPowerOn);
        EXPECT_TRUE(host.waitUntil([&] { // it stays hot
            Machine::axis(3).raiseFault = eE2_MotorTemperature;
            return !host.isPending(3);
        }));
    }
    EXPECT_EQ(host.error(0), eERR_MachineStop);
    EXPECT_FALSE(isOn(0));
}

TEST_F(MachineStop, LeavesNoPowerToASlaveThatIsSwitchedOnWhileItsMasterIsSwitchedOff)
{
    setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { 2 });
    startWithStopInput();
    home({ 1 });
    for (const u8 mode : { eFR_Off, eFR_StopOff })
        for (int cycles = 0; cycles < 40; ++cycles) {
            SCOPED_TRACE(testing::Message() << +mode << " " << cycles);
            InitPar[1].FaultReactionCode = mode;
            setStopInput(false);
            resetAll();
            ASSERT_EQ(host.run(1, eCMD_doPowerOn), 0u);
            board_panel().inputs[0] |= 1;
            Machine::runCycles(cycles);
            host.run(2, eCMD_doPowerOn);
            host.wait(0.1);
            EXPECT_FALSE(isOn(1) || isOn(2));
        }
}

TEST_F(MachineStop, EndsWhenAllDrivesAreResetTogetherWhateverTheFaultyOneIsBusyWith)
{
    startWithStopInput();
    home({ 0, 1 });
    for (int cycles = 0; cycles < 16; ++cycles) {
        ASSERT_EQ(host.run(1, eCMD_doPowerOn), 0u);
        host.start(1, eCMD_goPosition, { 0, 10 * mm }); // clears the fault, so its task asks for the number in vain
        host.exchange();
        Machine::axis(1).raiseFault = eE2_MotorTemperature;
        host.wait(0.1 + static_cast<double>(cycles) / Machine::cSecond);
        for (int drive = 0; drive < cDrives; ++drive)
            host.write(drive, eCMD_FaultReset);
        host.wait(0.1);
        EXPECT_EQ(+block().ErrorFlags, 0) << cycles;
    }
}

TEST_F(MachineStop, EndsWithAResetOfTheMasterAlsoForTheSlaveOfAGantry)
{
    setStageParameter("DRIVE0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
    start();
    home({ 0 });
    Machine::axis(1).raiseFault = eE2_MotorTemperature;
    ASSERT_TRUE(host.waitUntil([&] { return host.error(1) == eE2_MotorTemperature; }));
    EXPECT_EQ(host.run(0, eCMD_FaultReset), 0u);
    host.wait(0.05);
    EXPECT_EQ(+block().ErrorFlags, 0);
}
