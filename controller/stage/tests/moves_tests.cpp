// A host moves the simulated axes through the mailbox.
#include "CECatMaster.h"
#include "SimulatedStage.h"
#include "drive.h"
#include "mathematics.h"

#include <array>

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;

struct StageMoves : SimulatedStage {
    using Profile = std::array<i64, 3>;
    static Profile profileOf(int drive)
    {
        return { DV::DCMD_getTargetVelocity(drive), DV::DCMD_getAcceleration(drive), DV::DCMD_getJerk(drive) };
    }

    void passes(int drive, i32 position)
    {
        const bool isUpwards = position > host.position(drive);
        ASSERT_TRUE(host.waitUntil([&] { return (host.position(drive) > position) == isUpwards; }));
    }

    // In mm/s, until the drive's command ends.
    double topVelocity(int drive)
    {
        i64 top = 0;
        host.waitUntil([&] {
            top = larger(top, magnitude(Machine::drive(drive).sg_v_out));
            return !host.isPending(drive);
        });
        return static_cast<double>(top) / cIncrement * Machine::cSecond / mm;
    }

    // What a host waits for after a move.
    bool comesToRest(int drive) { return host.waitFor(drive, eFLG_S_Arc | eFLG_Zero, 0.2); }

    // A move is over when the axis is within its window. The last increments come a few cycles later.
    i32 restingPosition(int drive)
    {
        host.wait(0.01);
        return host.position(drive);
    }
};

} // namespace

TEST_F(StageMoves, SwitchesOnHomesAndPositions)
{
    start();
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 10 * mm }), eERR_NotOperationEnabled);
    EXPECT_EQ(host.run(0, eCMD_doPowerOn), 0u);
    EXPECT_TRUE(host.has(0, eFLG_Init | eFLG_On | eFLG_PowerAvail | eFLG_Done));
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 10 * mm }), eERR_NotCalibrated);

    home({ 0 });
    EXPECT_TRUE(host.has(0, eFLG_On | eFLG_Cal));
    EXPECT_EQ(Machine::axis(0).position, 40 * mm); // the zero pulse
    EXPECT_EQ(Machine::axis(0).objects[412], 1u);
    EXPECT_TRUE(comesToRest(0));

    host.start(0, eCMD_goPosition, { 0, 123'4567 });
    passes(0, mm);
    EXPECT_TRUE(host.has(0, eFLG_Busy));
    EXPECT_FALSE(host.has(0, eFLG_S_Arc));
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_TRUE(comesToRest(0));
    EXPECT_EQ(restingPosition(0), 123'4567);
    EXPECT_EQ(Machine::axis(0).position, 40 * mm + 123'4567);

    EXPECT_EQ(host.run(0, eCMD_doPowerOff), 0u);
    EXPECT_FALSE(host.has(0, eFLG_On));
}

TEST_F(StageMoves, GivesUpSwitchingOnAfterAFaultOrACancelButNotTheNextTime)
{
    setStageParameter("DRIVE0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
    start();
    home({ 0, 2 });
    for (const int drive : { 0, 2 }) {
        const int last = drive == 0 ? 1 : drive; // of a gantry the slave
        for (const u32 reason : { u32 { eE2_MotorTemperature }, u32 { eERR_CommandCanceled } }) {
            SCOPED_TRACE(testing::Message() << drive << " " << reason);
            ASSERT_EQ(host.run(drive, eCMD_doPowerOff), 0u);
            host.start(drive, eCMD_doPowerOn);
            ASSERT_TRUE(host.waitUntil([&] { return (Machine::axis(last).status & 0x3F) == 0x33; }));
            if (reason == eERR_CommandCanceled)
                host.out.DRV[drive].Command = eCMD_cancelCommand;
            else
                Machine::axis(last).raiseFault = reason;
            EXPECT_EQ(host.result(drive, 0.1), reason);
            for (const int each : { drive, last })
                EXPECT_TRUE(DV::DCMD_isFlagSet(each, TG::cDFR_PowerStageOff)) << each;

            ASSERT_EQ(host.run(drive, eCMD_FaultReset), 0u);
            ASSERT_EQ(host.run(drive, eCMD_doPowerOn), 0u);
            ASSERT_EQ(host.run(drive, eCMD_goPosition, { 0, mm }), 0u);
        }
    }
}

TEST_F(StageMoves, ShowsInPositionOnlyAtTheTarget)
{
    start();
    home({ 0 });
    ASSERT_TRUE(comesToRest(0));
    block().LOCALS[0].TargetPosition += mm * cIncrement;
    host.wait(0.01);
    EXPECT_FALSE(host.has(0, eFLG_S_Arc));
}

TEST_F(StageMoves, RefusesTargetsBeyondTheLimitsAlsoWhenTheyWrapIntoThem)
{
    setStageParameter("DRIVE0/UNITS", "P_FACTOR", i64 { 4 });
    start();
    home({ 0, 1 });
    constexpr i32 cWraps = (1 << 30) + mm;
    EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 200 * mm + 1 }), eERR_PositionOutOfLimits);
    for (const u8 code :
         { eCMD_goPosition, eCMD_doVector, eCMD_goPositionJL, eCMD_setPositionLimits, eCMD_setCalOffset })
        EXPECT_EQ(host.run(0, code, { 1, cWraps }), eERR_PositionOutOfLimits) << +code;
    EXPECT_TRUE(comesToRest(0) && comesToRest(1));
    EXPECT_EQ(restingPosition(0), 0);

    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, mm }), 0u);
    EXPECT_EQ(restingPosition(0), mm);
    EXPECT_EQ(Machine::axis(0).position, 44 * mm);
}

TEST_F(StageMoves, GoesToTheVeryPositionsThatItsFileNames)
{
    setStageParameter("DRIVE0/HOMING", "CAL_REFERENCE_OFFSET", -0.1);
    setStageParameter("DRIVE0/DEFAULTS", "S_PARK", 10.0);
    start();
    home({ 0 });
    EXPECT_EQ(restingPosition(0), 10 * mm);
    for (const i32 limit : { 200 * mm, -20 * mm, 200 * mm }) {
        EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, limit }), 0u);
        EXPECT_EQ(restingPosition(0), limit);
    }
}

TEST_F(StageMoves, ScalesAMoveAndGivesTheProfileBackHoweverItEnds)
{
    start();
    home({ 0, 1 });
    ASSERT_EQ(host.run(0, eCMD_setVelocity, { 0, 40 * mm }), 0u);
    const Profile own = profileOf(0);
    host.out.HDR.v_scale = host.out.HDR.a_scale = host.out.HDR.j_scale = 50;

    host.start(0, eCMD_goPosition, { 0, 20 * mm });
    EXPECT_NEAR(topVelocity(0), 20, 0.5);
    host.start(0, eCMD_goPosition, { 0, 0, 60 * mm });
    EXPECT_NEAR(topVelocity(0), 30, 0.5);
    host.start(0, eCMD_doVector, { 1, 30 * mm, 40 * mm, 50 * mm });
    EXPECT_NEAR(topVelocity(0), 25 * 0.6, 0.5);
    EXPECT_EQ(profileOf(0), own);

    for (const u8 code : { eCMD_goPosition, eCMD_doVector, eCMD_goPositionJL }) {
        EXPECT_EQ(host.run(0, code, { 1, 900 * mm }), eERR_PositionOutOfLimits) << +code;
        EXPECT_EQ(host.run(2, code, { 1, 10 * mm }), eERR_NotOperationEnabled) << +code;
        EXPECT_EQ(profileOf(0), own) << +code;
        EXPECT_EQ(profileOf(2), profileOf(3)) << +code;
    }
}

TEST_F(StageMoves, KeepsToTheLimitsOfADriveWhatItsProfileOrAScaleAsksFor)
{
    setStageParameter("DRIVE0/LIMITS", "V_MAX", 0.02); // below the defaults of the profile and of homing
    setStageParameter("DRIVE0/LIMITS", "A_MAX", 0.8);
    setStageParameter("DRIVE0/DEFAULTS", "J_SPT", 4.0);
    start();
    for (const u8 scale : { 100, 120, 255 }) {
        SCOPED_TRACE(+scale);
        host.out.HDR.v_scale = host.out.HDR.a_scale = host.out.HDR.j_scale = scale;
        home({ 0, 1 }); // which restores the profile
        const Profile own = profileOf(0);
        i32 target = 0;
        for (const i32 velocity : { 0, 20 * mm }) {
            host.start(0, eCMD_goPosition, { 0, target += 10 * mm, velocity });
            EXPECT_NEAR(topVelocity(0), 20, 0.2);
            EXPECT_EQ(host.error(0), 0u);
            host.start(0, eCMD_goPositionJL, { 0, target += 10 * mm, velocity });
            EXPECT_TRUE(host.waitFor(0, eFLG_S_Arc));
            EXPECT_EQ(host.cancel(0), 0u);
        }
        EXPECT_EQ(host.run(0, eCMD_doVector, { 1, target += 20 * mm, 70 * mm }), 0u);
        EXPECT_EQ(restingPosition(0), target);
        EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 0, 21 * mm }), eERR_VelocityOutOfLimits);
        EXPECT_EQ(profileOf(0), own);
    }
    host.out.HDR.v_scale = 50;
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 0, 40 * mm }), 0u);
}

TEST_F(StageMoves, GoesBackFromBeyondItsLimitsAndNoFurtherOut)
{
    setStageParameter("DRIVE0/LIMITS", "S_LIMIT_N", 2.0); // the reference lies outside
    setStageParameter("DRIVE0/LIMITS", "S_LIMIT_P", 30.0);
    setStageParameter("DRIVE0/DEFAULTS", "S_PARK", 5.0);
    start();
    home({ 0, 1 });
    EXPECT_EQ(Machine::axis(0).position, 45 * mm);

    const std::pair<u8, StageHost::Parameters> waysBack[] = { { eCMD_goPosition, { 0, 10 * mm } },
                                                              { eCMD_doVector, { 1, 10 * mm, 10 * mm } },
                                                              { eCMD_doVector, { 1, 10 * mm, 10 * mm } } }; // alone
    for (const i32 velocity : { 50 * mm, -50 * mm })
        for (const auto& [code, parameters] : waysBack) {
            EXPECT_EQ(host.run(0, eCMD_goVelocity, { 0, velocity }), eERR_PositionOutOfLimits);
            const i32 place = restingPosition(0);
            EXPECT_NEAR(place, velocity > 0 ? 30 * mm : 2 * mm, mm);
            EXPECT_EQ(host.run(0, eCMD_goVelocity, { 0, velocity }), eERR_PositionOutOfLimits);
            EXPECT_NEAR(restingPosition(0), place, 2);
            EXPECT_EQ(host.run(0, code, parameters), 0u);
            EXPECT_EQ(restingPosition(0), 10 * mm);
            EXPECT_EQ(Machine::axis(0).position, 50 * mm);
        }
}

TEST_F(StageMoves, CancelsEveryKindOfMoveAndGoesOnFromThere)
{
    constexpr u8 cCancel = eCMD_cancelCommand, cOther = eCMD_setJerk;
    const struct {
        u8 code;
        StageHost::Parameters parameters;
        u8 by;
        u32 result;
    } cases[] = {
        { eCMD_goPosition, { 0, 100 * mm }, cCancel, 0 },
        { eCMD_goPosition, { 0, 100 * mm }, cOther, eERR_CommandCanceled },
        { eCMD_doVector, { 1, 100 * mm, 70 * mm }, cCancel, eERR_CommandCanceled },
        { eCMD_doVector, { 1, 100 * mm, 0 }, cCancel, eERR_CommandCanceled }, // along one axis
        { eCMD_goVelocity, { 0, 50 * mm }, cCancel, 0 },
        { eCMD_goVelocity, { 0, 50 * mm }, cOther, eERR_CommandCanceled },
        { eCMD_goPositionJL, { 0, 100 * mm }, cCancel, 0 },
    };
    start();
    home({ 0, 1 });
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        host.start(0, c.code, c.parameters);
        passes(0, 20 * mm);
        EXPECT_EQ(host.cancel(0, c.by), c.result);
        EXPECT_TRUE(comesToRest(0) && comesToRest(1));
        EXPECT_NEAR(host.position(0), 21 * mm, mm);

        ASSERT_EQ(host.run(0, eCMD_doVector, { 1, 0, 0 }), 0u);
        EXPECT_TRUE(comesToRest(0) && comesToRest(1));
    }
}

// Hosts rely on what the mailbox's header says of the commands that take long.
TEST_F(StageMoves, LeavesAnErrorWhenItIsCancelledOnlyWhereTheHeaderSaysSo)
{
    start({ "-ec" });
    ASSERT_TRUE(host.waitUntil([] { return piCECatMaster->getState() == NECatMaster::eECM_Operating; }));
#define Z7_CODE(code, name) code,
    for (const u8 code : { Z7_STAGE_COMMANDS(Z7_CODE) }) {
#undef Z7_CODE
        bool wasCancelled = code == eCMD_cancelCommand;
        for (const u8 partner : { 0, 1 }) {                     // or device, or mode
            ASSERT_EQ(host.run(0, eCMD_setPositionLimits), 0u); // none
            home({ 0, 1 });
            ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 30 * mm }), 0u); // from where every move takes its time
            host.start(0, code, { partner, partner * 10 * mm, 10 * mm, 20 * mm });
            host.wait(0.02);
            if (!host.isPending(0))
                continue;
            wasCancelled = true;
            EXPECT_EQ(host.cancel(0) == 0, isCancelledWithoutError(code))
                << "isCancelledWithoutError() in NLxc40Mailbox.h is wrong about code " << +code;
        }
        EXPECT_TRUE(wasCancelled || !isCancelledWithoutError(code))
            << "code " << +code
            << " has ended before it could be cancelled: it needs parameters here for more than 20 ms";
    }
}

TEST_F(StageMoves, KeepsAVectorOnItsLine)
{
    start();
    home({ 0, 1 });
    EXPECT_EQ(host.run(1, eCMD_doVector, { 4, mm, mm }), eERR_IllegalDriveNo);
    EXPECT_EQ(host.run(1, eCMD_doVector, { 1, mm, mm }), eERR_IllegalDriveNo);

    host.start(1, eCMD_doVector, { 0, 30 * mm, -10 * mm });
    i32 farthest = 0;
    host.waitUntil([&] {
        farthest = std::max(farthest, std::abs(host.position(1) / 3 + host.position(0)));
        return !host.isPending(1);
    });
    EXPECT_EQ(host.error(1), 0u);
    EXPECT_LT(farthest, 100);
    EXPECT_TRUE(comesToRest(0) && comesToRest(1));
    EXPECT_EQ(restingPosition(0), -10 * mm);
}

TEST_F(StageMoves, FollowsNewTargetsOfAJerkLimitedMoveOnceTheyAreWrittenWhole)
{
    start();
    home({ 0 });
    host.start(0, eCMD_goPositionJL, { 0, 100 * mm, 50 * mm });
    passes(0, 10 * mm);
    *pWriteSemaphor = 1;
    host.out.DRV[0].Parameter_1 = 5 * mm;
    passes(0, 20 * mm);
    *pWriteSemaphor = 0;
    EXPECT_TRUE(host.waitFor(0, eFLG_S_Arc));
    EXPECT_EQ(restingPosition(0), 5 * mm);
    EXPECT_TRUE(host.isPending(0));
    EXPECT_EQ(host.cancel(0), 0u);
}

TEST_F(StageMoves, BrakesWhenItRefusesTheNewTargetOrSpeedOfAJerkLimitedMove)
{
    start();
    home({ 0 });
    for (const bool isSpeed : { false, true }) {
        const i32 from = restingPosition(0);
        host.start(0, eCMD_goPositionJL, { 0, 150 * mm, 50 * mm });
        passes(0, from + 20 * mm);
        if (isSpeed)
            host.out.DRV[0].Parameter_2 = 500 * mm;
        else
            host.out.DRV[0].Parameter_1 = 500 * mm;
        EXPECT_EQ(host.result(0), isSpeed ? eERR_VelocityOutOfLimits : eERR_PositionOutOfLimits);
        host.wait(1);
        EXPECT_NEAR(host.position(0), from + 21 * mm, mm);
    }
}

TEST_F(StageMoves, GivesADriveThatRestsUnderAJerkLimitedMoveToOtherCommands)
{
    start();
    home({ 0, 1, 2 });
    block().ME.ME_PA.ME_CTRL_FLAGS = 0;
    block().ME.ME_EX = { 20, 60, 20, 70, 5, 5, 2, 0, {} };
    host.out.HDR.a_scale = 50;
    const Profile own = profileOf(1);
    const struct {
        u8 code;
        StageHost::Parameters parameters;
    } others[] = {
        { eCMD_doVector, { 1, 100 * mm, 100 * mm } },
        { eCMD_setGearMode, { 1, 1 } },
        { eCMD_doMeander, {} },
        { eCMD_doJumpCut, {} },
    };
    for (const auto& other : others) {
        SCOPED_TRACE(+other.code);
        host.start(1, eCMD_goPositionJL, { 0, 50 * mm });
        EXPECT_EQ(host.run(0, other.code, other.parameters), eERR_SG_CmdBusy) << "on its way";
        ASSERT_TRUE(host.waitUntil([&] { return host.position(1) == 50 * mm; }, 10));
        EXPECT_EQ(profileOf(1), own);

        EXPECT_EQ(host.run(0, other.code, other.parameters), 0u);
        EXPECT_TRUE(host.isPending(1));
        host.out.DRV[1].Parameter_1 = 60 * mm;
        host.wait(3);
        EXPECT_EQ(restingPosition(1), 60 * mm);
        EXPECT_EQ(host.cancel(1), 0u);
        ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 0 }), 0u);
    }
}

TEST_F(StageMoves, GivesSuchADriveAwayAlsoWhileTheHostIsWriting)
{
    start();
    home({ 0, 1 });
    host.start(1, eCMD_goPositionJL, { 0, 50 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(1) == 50 * mm; }, 10));
    *pWriteSemaphor = 1;
    host.start(0, eCMD_doVector, { 1, 10 * mm, 60 * mm });
    *pWriteSemaphor = 0;
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_EQ(restingPosition(1), 60 * mm);
}

TEST_F(StageMoves, LeavesADriveAloneThatAJerkLimitedMoveHasGivenAway)
{
    start();
    home({ 0, 1 });
    host.start(1, eCMD_goPositionJL, { 0, 50 * mm });
    ASSERT_TRUE(host.waitUntil([&] { return host.position(1) == 50 * mm; }, 10));
    host.start(0, eCMD_doVector, { 1, 100 * mm, 100 * mm });
    passes(0, 20 * mm);
    host.out.DRV[1].Parameter_1 = 10 * mm;
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_TRUE(host.waitUntil([&] { return host.position(1) == 10 * mm; }, 10)) << "afterwards it goes there";

    ASSERT_EQ(host.run(0, eCMD_doVector, { 1, 110 * mm, 110 * mm }), 0u);
    host.out.HDR.v_scale = 50;
    host.wait(0.1);
    EXPECT_EQ(host.position(1), 110 * mm);
    ++host.out.DRV[1].Parameter_3;
    EXPECT_TRUE(host.waitUntil([&] { return host.position(1) == 10 * mm; }, 10)) << "the host wants it there again";

    host.start(0, eCMD_doVector, { 1, 0, 100 * mm });
    passes(0, 80 * mm);
    EXPECT_EQ(host.cancel(1), 0u);
    EXPECT_TRUE(host.isPending(0));
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_EQ(restingPosition(1), 100 * mm);
}

TEST_F(StageMoves, ForgetsAReferenceThatTheDriveHasLost)
{
    start();
    home({ 0 });
    Machine::axis(0).objects[87] = 1 << 17;
    const i32 axis = Machine::axis(0).position;
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 10 * mm }), eERR_NotCalibrated);
    host.wait(0.1);
    EXPECT_FALSE(host.has(0, eFLG_Cal));
    EXPECT_EQ(Machine::axis(0).position, axis);

    // One that it only doubts is lost with a fault that may have cost it counts.
    Machine::axis(0).objects[87] = 1 << 16;
    for (const u32 fault : { eE2_MotorTemperature, eE2_Feedback }) {
        home({ 0 });
        Machine::axis(0).raiseFault = fault;
        ASSERT_TRUE(host.waitUntil([&] { return host.error(0) == fault; }));
        ASSERT_EQ(host.run(0, eCMD_doPowerOn), 0u);
        EXPECT_EQ(host.has(0, eFLG_Cal), fault == eE2_MotorTemperature);
    }
}

TEST_F(StageMoves, LiftsTheLimitsOfAnUnhomedDriveOnlyForItsVelocityMove)
{
    start();
    ASSERT_EQ(host.run(0, eCMD_setPositionLimits, { 0, -mm, mm }), 0u);
    ASSERT_EQ(host.run(0, eCMD_doPowerOn), 0u);
    EXPECT_EQ(host.run(0, eCMD_goVelocity, { 0, 5000 * mm }), eERR_VelocityOutOfLimits);
    host.start(0, eCMD_goVelocity, { 0, -50 * mm });
    passes(0, -10 * mm);
    EXPECT_TRUE(host.has(0, eFLG_V_Arc));
    EXPECT_EQ(host.cancel(0), 0u);
    EXPECT_EQ(+Machine::drive(0).LowerPositionLimit, -mm * cIncrement);
}

TEST_F(StageMoves, StopsWhereTheAxisPressesOnSomethingAndGivesTheCurrentLimitBack)
{
    start();
    home({ 0 });
    std::atomic<u32>& limit = Machine::axis(0).objects[209];
    limit = 900;
    EXPECT_EQ(host.run(0, eCMD_goPosition_StopOnCurrentLimit, { 0, 10 * mm, 0, 1500 }), 0u);
    EXPECT_EQ(restingPosition(0), 10 * mm); // nothing was in the way

    host.start(0, eCMD_goPosition_StopOnCurrentLimit, { 0, 100 * mm, 0, 1500 });
    passes(0, 30 * mm);
    EXPECT_EQ(limit, 150u);
    Machine::axis(0).isBlocked = 1;
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_EQ(limit, 900u);
    Machine::axis(0).isBlocked = 0;
    EXPECT_TRUE(comesToRest(0));
    EXPECT_NEAR(host.position(0), 30 * mm, mm);
}

TEST_F(StageMoves, KeepsThePositionLimitsThatADriveGetsWhileAJobHomesIt)
{
    start();
    const i32 axis = Machine::axis(1).position;
    host.start(0, eCMD_doMeander);
    ASSERT_TRUE(host.waitUntil([&] { return Machine::axis(1).position != axis; }));
    ASSERT_EQ(host.run(1, eCMD_setPositionLimits, { 0, -10 * mm, 150 * mm }), 0u);
    ASSERT_EQ(host.result(0), 0u);
    ASSERT_EQ(host.run(1, eCMD_doPowerOn), 0u);
    EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 160 * mm }), eERR_PositionOutOfLimits);
    EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 140 * mm }), 0u);
}

TEST_F(StageMoves, TakesAHomingOffsetWithoutMovingAndGivesItToTheNextHoming)
{
    setStageParameter("DRIVE0/HOMING", "CAL_NO_PARK_POSTION", u8 { 1 });
    start();
    home({ 0 });
    const i32 axis = Machine::axis(0).position;
    for (const i32 offset : { 0, 7 * mm }) {
        EXPECT_EQ(host.run(0, eCMD_setCalOffset, { 0, offset }), 0u);
        EXPECT_EQ(restingPosition(0), axis - 40 * mm + offset);
        EXPECT_EQ(Machine::axis(0).position, axis);
    }
    home({ 0 });
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 7 * mm }), 0u);
    EXPECT_EQ(Machine::axis(0).position, 40 * mm);
}

TEST_F(StageMoves, LeavesADriveSwitchedOffAndUnmarkedWhenItsHomingIsCancelled)
{
    setStageParameter("DRIVE1/DEFAULTS", "S_PARK", 150.0);
    start();
    host.start(0, eCMD_doHoming);
    host.start(1, eCMD_doHoming);
    passes(0, 48 * mm); // in the search
    EXPECT_EQ(host.cancel(0), eERR_CommandCanceled);
    passes(1, 100 * mm); // on the way to the park position
    EXPECT_EQ(host.cancel(1), eERR_CommandCanceled);
    for (const int drive : { 0, 1 }) {
        EXPECT_FALSE(host.has(drive, eFLG_On) || host.has(drive, eFLG_Cal));
        EXPECT_TRUE(DV::DCMD_isFlagSet(drive, TG::cDFR_PowerStageOff));
        EXPECT_EQ(Machine::axis(drive).objects[412], 0u);
    }
    home({ 0 }); // the cancel doesn't outlast its command
}

// --- Couplings ---

TEST_F(StageMoves, GearsADriveToAnotherUntilItGetsAMoveOfItsOwn)
{
    start();
    home({ 0, 1, 2 });
    EXPECT_EQ(host.run(2, eCMD_setGearMode, { 3, 1 }), eERR_PowerStageOff);
    EXPECT_EQ(host.run(2, eCMD_setGearMode, { 4, 1 }), eERR_IllegalDriveNo);
    EXPECT_EQ(host.run(2, eCMD_setGearMode, { 1, 1, -4, 1 }), eERR_DriveParameterFault);
    EXPECT_FALSE(host.has(2, eFLG_Gear));

    EXPECT_EQ(host.run(2, eCMD_setGearMode, { 1, 1, 4, 1 }), 0u);
    EXPECT_TRUE(host.has(2, eFLG_Gear));
    EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 40 * mm }), 0u);
    EXPECT_EQ(restingPosition(2), 10 * mm);

    host.start(0, eCMD_goPosition, { 0, 50 * mm }); // has nothing to do with the two
    passes(0, mm);
    EXPECT_EQ(host.run(2, eCMD_goPosition, { 0, 5 * mm }), 0u);
    EXPECT_FALSE(host.has(2, eFLG_Gear));
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 0 }), 0u);
    EXPECT_EQ(restingPosition(2), 5 * mm);
}

TEST_F(StageMoves, GearsADriveAtAnySpeedAndBeyondItsLimits)
{
    setStageParameter("DRIVE1/LIMITS", "V_MAX", 0.01);
    setStageParameter("DRIVE1/LIMITS", "S_LIMIT_P", 20.0);
    start();
    home({ 0, 1 });
    ASSERT_EQ(host.run(1, eCMD_setGearMode, { 0, 1, 1, 2 }), 0u);
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 100 * mm, 100 * mm }), 0u);
    EXPECT_EQ(restingPosition(1), 200 * mm);

    host.start(0, eCMD_goPosition, { 0, 0, 100 * mm });
    passes(0, 50 * mm);
    ASSERT_EQ(DV::DCMD_stopActualPosition(0), 0u); // is no jump for the follower
    host.result(0);
    EXPECT_EQ(restingPosition(1), 2 * restingPosition(0));
    EXPECT_TRUE(host.has(1, eFLG_Gear));
    EXPECT_EQ(host.error(1), 0u);
}

TEST_F(StageMoves, EndsAGearWhereItsMasterIsNoLongerWhereItWas)
{
    start();
    const std::function<void()> mishaps[] = {
        [&] { // an obstacle
            host.start(0, eCMD_goPosition, { 0, 100 * mm });
            passes(0, 50 * mm);
            Machine::axis(0).isBlocked = 1;
            EXPECT_EQ(host.result(0), eE2_FollowingError);
            Machine::axis(0).isBlocked = 0;
        },
        [&] { // somebody's hand
            ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 52 * mm }), 0u);
            ASSERT_EQ(host.run(0, eCMD_doPowerOff), 0u);
            Machine::axis(0).position -= 30 * mm;
            host.wait(0.1);
            ASSERT_EQ(host.run(0, eCMD_doPowerOn), 0u);
        },
    };
    for (const auto& happen : mishaps) {
        SCOPED_TRACE(&happen - mishaps);
        home({ 0, 1 });
        ASSERT_EQ(host.run(1, eCMD_setGearMode, { 0, 1 }), 0u);
        happen();
        EXPECT_TRUE(host.waitUntil([&] { return host.error(1) == eERR_VelocityOutOfLimits; }, 0.1));
        EXPECT_NEAR(Machine::axis(1).position, 92 * mm, mm / 2);
        EXPECT_TRUE(host.has(1, eFLG_On));
        EXPECT_FALSE(host.has(1, eFLG_Gear));
        EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, 10 * mm }), 0u);
    }
}

TEST_F(StageMoves, EndsAGearRightAfterItsMasterWasStoppedDead)
{
    start();
    home({ 0, 1 });
    for (int cycles = 0; cycles < 7; ++cycles) {
        ASSERT_EQ(host.run(1, eCMD_setGearMode, { 0, 1, 1, 2 }), 0u);
        host.start(0, eCMD_goPosition, { 0, 100 * mm, 100 * mm });
        passes(0, 50 * mm);
        ASSERT_EQ(DV::DCMD_stopActualPosition(0), 0u);
        Machine::runCycles(cycles);
        EXPECT_EQ(host.run(1, eCMD_setGearMode, { 0, 0 }), 0u);
        host.result(0);
        EXPECT_EQ(restingPosition(1), 2 * restingPosition(0)) << cycles;
        ASSERT_EQ(host.run(1, eCMD_goPosition, { 0, 0 }), 0u);
        ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 0 }), 0u);
    }
}

TEST_F(StageMoves, ShowsNoGearOnADriveThatFaultsAsItIsGeared)
{
    start();
    home({ 0, 2 });
    for (int cycles = 0; cycles < 12; ++cycles) {
        home({ 1 });
        ASSERT_EQ(host.run(0, eCMD_setGearMode, { 2, 1 }), 0u); // a master that isn't holding makes it take longer
        host.start(1, eCMD_setGearMode, { 0, 1 });
        host.wait(static_cast<double>(cycles) / Machine::cSecond);
        Machine::axis(1).raiseFault = eE2_MotorTemperature;
        host.wait(0.1);
        EXPECT_FALSE(host.has(1, eFLG_Gear)) << cycles;
    }
}

TEST_F(StageMoves, StaysWhereItWasStoppedDeadWhenItIsStoppedAgainAtOnce)
{
    start();
    home({ 0 });
    for (int cycles = 1; cycles < 8; ++cycles) {
        host.start(0, eCMD_goPosition, { 0, 150 * mm, 100 * mm });
        passes(0, cycles * 15 * mm);
        ASSERT_EQ(DV::DCMD_stopActualPosition(0), 0u);
        const i64 place = Machine::drive(0).sg_s_out;
        Machine::runCycles(cycles);
        ASSERT_EQ(DV::DCMD_stopActualPosition(0), 0u);
        EXPECT_EQ(host.result(0), eERR_ActualPositionNotDestinationPosition);
        EXPECT_NEAR(restingPosition(0), place >> 32, 1) << cycles;
    }
}

TEST_F(StageMoves, StopsNoOtherCommandsMoveForAGear)
{
    start();
    home({ 0, 1 });
    host.start(0, eCMD_goPosition, { 0, 100 * mm });
    passes(0, 20 * mm);
    EXPECT_EQ(host.run(1, eCMD_setGearMode, { 0, 1 }), eERR_SG_CmdBusy);
    EXPECT_EQ(host.run(1, eCMD_setGearMode, { 0, 0 }), 0u);
    EXPECT_EQ(host.result(0), 0u);
}

TEST_F(StageMoves, HomesMovesAndSwitchesAGantryAsOne)
{
    start();
    ASSERT_EQ(host.run(1, eCMD_doPowerOn), 0u);
    EXPECT_EQ(host.run(0, eCMD_setGantryMode, { 1, 1 }), eERR_PowerStageOn);
    ASSERT_EQ(host.run(1, eCMD_doPowerOff), 0u);
    ASSERT_EQ(host.run(0, eCMD_setGantryMode, { 1, 1 }), 0u);
    EXPECT_TRUE(host.has(0, eFLG_Gantry) && host.has(1, eFLG_Slave));
    EXPECT_EQ(host.run(0, eCMD_doPowerOn), eERR_NotCalibrated);

    home({ 0 });
    EXPECT_TRUE(host.has(1, eFLG_On | eFLG_Cal));
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 30 * mm }), 0u);
    EXPECT_EQ(restingPosition(1), 30 * mm);

    EXPECT_EQ(host.run(0, eCMD_doPowerOff), 0u);
    EXPECT_FALSE(host.has(0, eFLG_On) || host.has(1, eFLG_On));
    Machine::axis(1).position += mm / 2; // it sags
    EXPECT_EQ(host.run(0, eCMD_doPowerOn), 0u);
    EXPECT_EQ(host.run(0, eCMD_goPosition, { 0, 20 * mm }), 0u);
    EXPECT_EQ(restingPosition(1), 20 * mm);

    Machine::axis(0).isSilent = 1;
    EXPECT_NE(host.run(0, eCMD_doPowerOff), 0u);
    EXPECT_TRUE(DV::DCMD_isFlagSet(1, TG::cDFR_PowerStageOff));
}

TEST_F(StageMoves, LevelsAGantryUnlessItStandsTooFarAskew)
{
    setStageParameter("DRIVE0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
    setStageParameter("DRIVE2/CONFIG", "GANTRY_SLAVE_ID", u8 { 6 });
    setStageParameter("DRIVE1/HOMING", "CAL_REFERENCE_OFFSET", 3.0); // level, the slave is so far ahead
    start();
    EXPECT_EQ(host.run(2, eCMD_doHoming), eERR_IllegalDriveNo);

    Machine::axis(1).position = Machine::axis(0).position + 2 * mm;
    home({ 0 });
    EXPECT_NEAR(std::abs(host.in.DRV[0].result_2), mm, 1);
    EXPECT_EQ(Machine::axis(0).position, 40 * mm);
    EXPECT_NEAR(Machine::axis(1).position, 43 * mm, 1);

    ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 20 * mm }), 0u);
    ASSERT_EQ(host.run(0, eCMD_doPowerOff), 0u);
    Machine::axis(1).position += 6 * mm;
    EXPECT_EQ(host.run(0, eCMD_doHoming), eERR_AdjustmentTooBig);
    EXPECT_NEAR(std::abs(host.in.DRV[0].result_2), 6 * mm, 1);
    EXPECT_TRUE(DV::DCMD_isFlagSet(0, TG::cDFR_PowerStageOff) && DV::DCMD_isFlagSet(1, TG::cDFR_PowerStageOff));
}
