// The engine drills on the simulated card while a peer plays the stage.
#include "ProductionTest.h"

using namespace NLxc40;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr double cHour = 3.6e9; // µs

class Production : public WithProduction<Connected>
{
protected:
    Production()
    {
        EXPECT_EQ(PQ2_enableVoltage(3, 1) | PQ2_doHoming(3), PQ2_OK);
        peer.takeCommands();
        const auto bits = [this](u16 drive) { return i32(position(drive) * cDefaultScale); };
        scannercard_mount(1, [=] { return SScannerPlace { bits(0), bits(1) }; });
    }
    ~Production() override { scannercard_mount(1, {}); }

    double position(u16 drive) { return peer.position(drive) / cUnitsPerMm; }

    static void armMachineStop()
    {
        pq2Data().cyclicThread.get()->changeHeader(
            [](tsPDO_SPT_HDR& header) { header.Control |= ePCTRL_MoveOnMachineFaults; });
    }

    bool standsStill()
    {
        const double x = position(0), y = position(1);
        letCyclesPass(200);
        return position(0) == x && position(1) == y;
    }

    void startAndPause()
    {
        mHost.pauseAtStripe = 0;
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        ASSERT_TRUE(reaches(PQ2_PAUSED));
        mHost.pauseAtStripe = -1;
    }

    // Ends with two holes fired, and the list of the third waiting for Y, which has to come to 50.
    void startWithObstacleAt(i32 y)
    {
        mShots = loadHoles({ { 1, 0, 11 }, { 1, 49, 11 }, { 1, 74, 11 } });
        peer.obstacle = y;
        PQ2_doProgramCommand(PQ2_START);
        ASSERT_TRUE(eventually(
            [&] { return pq2Data().heads[0].holeCounter == 3 && pq2Data().images.get().status.DRV[1].s_actual == y; }));
    }

    // Ends in a list that runs for an hour, with the stage on its way.
    void startEndlessProduction()
    {
        mHost.pulseTime = cHour;
        loadHoles({ { 1, 1, 11 }, { 1, 100, 11 } });
        PQ2_doProgramCommand(PQ2_START);
        ASSERT_TRUE(eventually([] { return pq2Data().actualPosition(1) > 30; }));
    }

    const Shots& firedShots() // since mFired was cleared
    {
        const Shots shots = takeShots();
        mFired.insert(mFired.end(), shots.begin(), shots.end());
        return mFired;
    }

    Shots mShots; // of all three holes
    Shots mFired;
};

} // namespace

TEST_F(Production, TheStageGoesUpOneStripeAndDownTheNextAndNeverPastTheProduct)
{
    // The change to tool 12 comes when the target has been raised to y = 85.
    const Shots inOrder = loadHoles({ { 1, 10, 11 },
                                      { 2, 40, 11 },
                                      { 3, 70, 11 },
                                      { 4, 71, 12 }, //
                                      { 161, 72, 12 },
                                      { 162, 11, 12 } });
    PQ2_setFlyVelocity(30);
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(takeShots(), inOrder);
    using Command = StagePeer::Command;
    EXPECT_THAT(peer.takeCommands(), ElementsAre(Command { 0, eCMD_doVector, 1, 260000, 350000 }, // to the stripe
                                                 Command { 0, eCMD_doVector, 1, 260000, 350000 }, // with tool 11
                                                 Command { 1, eCMD_goPositionJL, 0, 600000, 300000 },
                                                 Command { 0, eCMD_doVector, 1, 260000, 600000 }, // with tool 12
                                                 Command { 0, eCMD_doVector, 1, 1620000, 470000 },
                                                 Command { 1, eCMD_goPositionJL, 0, 220000, 300000 }));
    EXPECT_EQ(PQ2_isCommandBusy(3), 0);

    pq2Data().configuration.change([](SConfiguration& values) { values.CncType = eStandardMachine; });
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(pq2Data().heads[0].holeCounter, 6);
    EXPECT_THAT(takeShots(), IsEmpty());
}

TEST_F(Production, TheStageStaysWithinTheProductAndReachesEveryHole)
{
    const Holes products[] = {
        { { 190, 190, 11 } },
        { { 0, 0, 11 }, { 40, 10, 11 } },
        { { 0, 0, 11 }, { 200, 0, 11 }, { 60, 60, 11 }, { 120, 199, 11 }, { 0, 200, 11 }, { 200, 200, 11 } },
    };
    for (const Holes& holes : products) {
        Shots shots = loadHoles(holes);
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_THAT(takeShots(), testing::UnorderedElementsAreArray(shots));
        const SBounds bounds = pq2Data().engine.get()->layout()->bounds;
        for (const auto& [drive, code, p0, p1, p2, p3] : peer.takeCommands()) {
            const double y = (code == eCMD_doVector ? p2 : p1) / cUnitsPerMm;
            EXPECT_TRUE(y >= bounds.yMin && y <= bounds.yMax) << y;
            EXPECT_TRUE(code != eCMD_doVector || p1 / cUnitsPerMm <= bounds.xMax) << p1;
        }
    }
}

TEST_F(Production, AProductBelow0IsDrilledWithTheStageAt0)
{
    pq2Data().configuration.change([](SConfiguration& values) { values.PROGRAMM.ANGLE = 180; });
    loadHoles({ { 10, 20, 11 } });
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_THAT(takeShots(), ElementsAre(std::tuple(-104857, -209715, 1)));
    EXPECT_THAT(peer.takeCommands(), testing::Each(StagePeer::Command { 0, eCMD_doVector, 1, 0, 0 }));
}

TEST_F(Production, AListWaitsUntilTheStageIsNear)
{
    startWithObstacleAt(499000);
    letCyclesPass(100);
    EXPECT_EQ(takeShots().size(), 2u);
    peer.obstacle = NTypes::I32_MAX;
    EXPECT_THAT(waitForEnd(), ElementsAre(0));
    EXPECT_EQ(takeShots().size(), 1u);
}

TEST_F(Production, AListGivesUpWhenYHasStoodStillFor35Seconds)
{
    startWithObstacleAt(400000);
    letCyclesPass(2000); // these don't count: Y moves once more
    const auto lastMove = std::chrono::steady_clock::now();
    peer.obstacle = 488000;
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_STAGE_FAULT));
    EXPECT_GE(std::chrono::steady_clock::now() - lastMove, std::chrono::seconds(35));
    EXPECT_EQ(takeShots().size(), 2u);
}

TEST_F(Production, ASlowStageIsWaitedForAsLongAsItMoves)
{
    pq2Data().configuration.change([](SConfiguration& values) { values.PROGRAMM.FILLMAX = 1; });
    loadHoles({ { 1, 0, 11 }, { 1, 50, 11 } });
    startAndPause();
    peer.step = 3; // 0.6 mm/s: all is fired when Y has 25 mm to go
    PQ2_doProgramCommand(PQ2_RESUME);
    const auto start = std::chrono::steady_clock::now();
    ASSERT_TRUE(eventually([&] { return std::chrono::steady_clock::now() - start > std::chrono::seconds(37); }));
    peer.step = 10000;
    EXPECT_THAT(waitForEnd(), ElementsAre(0));
    EXPECT_EQ(position(1), 50);
}

TEST_F(Production, AnAbortAndAReleaseStopTheStageOnItsWayToAStripe)
{
    loadHoles({ { 190, 150, 11 } });
    peer.step = 10; // more than a minute to the stripe
    const auto startMoving = [&] {
        const double before = position(1);
        PQ2_doProgramCommand(PQ2_START);
        ASSERT_TRUE(eventually([&] { return position(1) > before + 1; }));
    };
    startMoving();
    PQ2_doProgramCommand(PQ2_ABORT);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
    EXPECT_TRUE(eventually([&] { return standsStill(); }));

    startMoving();
    PQ2_releaseLibrary();
    EXPECT_TRUE(eventually([&] { return standsStill(); }));
    EXPECT_LT(position(1), 100);
}

TEST_F(Production, AnAbortEndsTheWaitsForY)
{
    startWithObstacleAt(488000);
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_ABORT), PQ2_OK);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
    EXPECT_EQ(takeShots().size(), 2u);

    ASSERT_EQ(PQ2_startPositioning(1, 60, 0), PQ2_OK); // the next start waits for this
    ASSERT_TRUE(eventually([] { return PQ2_isInPosition(2) != PQ2_OK; }));
    PQ2_doProgramCommand(PQ2_START);
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_ABORT), PQ2_OK);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
    EXPECT_THAT(takeShots(), IsEmpty());
}

TEST_F(Production, AnAbortOnAnArmedMachineWaitsForAVectorButNotForACancelOfY)
{
    armMachineStop();
    loadHoles({ { 60, 60, 11 } });
    EXPECT_EQ(PQ2_cancelCommand(2), PQ2_OK); // its code stays in the record of an idle drive
    peer.step = 100;
    PQ2_doProgramCommand(PQ2_START);
    ASSERT_TRUE(eventually([&] { return position(1) > 1; }));
    PQ2_doProgramCommand(PQ2_ABORT);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
    EXPECT_EQ(position(1), 60);

    startAndPause();
    EXPECT_EQ(PQ2_startPositioning(1, 160, 0), PQ2_OK);
    peer.parametrised = false; // from now on no drive acknowledges anything
    EXPECT_EQ(PQ2_startCommandWithParams(2, eCMD_cancelCommand, 0, 0, 0, 0), PQ2_OK);
    PQ2_doProgramCommand(PQ2_ABORT);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
}

TEST_F(Production, AnAbortOnAnArmedMachineCancelsAVectorOnlyWhenTheStageStandsStill)
{
    armMachineStop();
    loadHoles({ { 1, 1, 11 } });
    pq2Data().engine.get()->setLongestStandstill(std::chrono::seconds(2));
    const struct {
        u16 leader;
        bool isSilent;
        u32 end;
    } cases[] = { { 0, false, PQ2_ABORT }, { 0, true, PQ2_STAGE_FAULT }, { 1, true, PQ2_STAGE_FAULT } };
    for (const auto& [leader, isSilent, end] : cases) {
        SCOPED_TRACE(testing::Message() << leader << isSilent);
        startAndPause();
        const double x = position(0) + 60, y = position(1);
        peer.step = 100; // X takes 3 s, and Y stays where it is
        peer.hanging = isSilent;
        ASSERT_EQ(leader == 0 ? PQ2_startVector(0, 1, x, y) : PQ2_startVector(1, 0, y, x), PQ2_OK);
        PQ2_doProgramCommand(PQ2_ABORT);
        EXPECT_THAT(waitForEnd(), ElementsAre(end));
        EXPECT_EQ(position(0) == x, !isSilent);
        EXPECT_EQ(PQ2_isCommandBusy(3), 0);
        peer.hanging = false;
        peer.step = 10000;
    }
}

TEST_F(Production, AVectorThatNeverArrivesEndsAFinishedStripeOnAnArmedMachine)
{
    armMachineStop();
    loadHoles({ { 1, 1, 11 }, { 60, 1, 11 } });
    peer.obstacle = 10000; // Y just reaches the holes
    tPQ2_Callbacks callbacks = cCallbacks;
    callbacks.newStripe = [] { return pq2Data().heads[0].stripeIndex == 1 ? PQ2_startVector(1, 0, 2, 60) : PQ2_OK; };
    PQ2_installOemCallBackFunctions(&callbacks);
    pq2Data().engine.get()->setLongestStandstill(std::chrono::seconds(2));
    EXPECT_THAT(produce(), ElementsAre(PQ2_TIME_OUT));
    EXPECT_EQ(PQ2_isCommandBusy(3), 0);
}

TEST_F(Production, EachSingleStepFiresOneHoleFromWhereTheStageWasSent)
{
    const Shots shots = loadHoles({ { 1, 0, 11 }, { 1, 49, 11 }, { 1, 50, 11 } });
    mHost.pauseAtStripe = 0;
    pq2Data().singleStep = true;
    PQ2_doProgramCommand(PQ2_START);
    ASSERT_TRUE(reaches(PQ2_PAUSED));
    PQ2_doProgramCommand(PQ2_START);
    ASSERT_TRUE(eventually([] { return pq2Data().heads[0].holeCounter == 1; }) && reaches(PQ2_PAUSED));
    EXPECT_THAT(takeShots(), ElementsAre(shots[0]));

    ASSERT_EQ(PQ2_goVector(0, 1, 190, 0), PQ2_OK);
    peer.takeCommands();
    pq2Data().singleStep = false;
    PQ2_doProgramCommand(PQ2_RESUME);
    EXPECT_THAT(waitForEnd(), ElementsAre(0));
    EXPECT_THAT(takeShots(), ElementsAre(shots[1], shots[2]));
    EXPECT_THAT(peer.takeCommands(), testing::Contains(StagePeer::Command { 0, eCMD_doVector, 1, 10000, 250000 }));
}

TEST_F(Production, NoListStartsOnAStageThatIsOffOrUnhomedOrElsewhere)
{
    const std::pair<const char*, int (*)()> mishaps[] = {
        { "X is switched off", [] { return PQ2_enableVoltage(1, 0); } },
        { "X is moved", [] { return PQ2_goPosition(0, 190); } },
        { "Y is steered back", [] { return PQ2_startPositioningJL(1, 0, 10); } },
    };
    for (const auto& [what, happen] : mishaps) {
        SCOPED_TRACE(what);
        ASSERT_EQ(PQ2_enableVoltage(3, 1), PQ2_OK);
        pq2Data().heads[0].holeCounter = 0;
        startWithObstacleAt(400000);
        EXPECT_EQ(happen(), PQ2_OK);
        ASSERT_TRUE(eventually([&] { return !mHost.ends.get().empty(); }));
        EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_STAGE_FAULT));
        EXPECT_EQ(takeShots().size(), 2u);
    }

    peer.obstacle = NTypes::I32_MAX;
    peer.restart();
    ASSERT_TRUE(eventually([] { return PQ2_isCalibrated(3) == PQ2_NOT_CALIBRATED; }));
    peer.parametrised = true;
    ASSERT_EQ(PQ2_enableVoltage(3, 1), PQ2_OK);
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT));
    EXPECT_THAT(takeShots(), IsEmpty());
}

TEST_F(Production, XMayStrayAsFarAsTheMirrorsReachEveryHole)
{
    // The second stripe is drilled from x = 60, and its holes are reached from 10 to 102.
    const Shots shots = loadHoles({ { 0, 0, 11 }, { 40, 1, 11 }, { 60, 1, 11 }, { 52, 0, 11 } });
    tPQ2_Callbacks callbacks = cCallbacks;
    callbacks.newStripe = [] {
        return pq2Data().heads[0].stripeIndex == 1 ? PQ2_goPosition(0, 60 + host->shift) : PQ2_OK;
    };
    PQ2_installOemCallBackFunctions(&callbacks);
    for (const auto& [shift, end] : { std::pair(3, 0u), { 41, 0 }, { -49, 0 }, { 43, 4 }, { -51, 4 } }) {
        SCOPED_TRACE(shift);
        mHost.shift = shift;
        EXPECT_THAT(produce(), ElementsAre(end));
        EXPECT_EQ(takeShots(), end ? Shots(shots.begin(), shots.begin() + 2) : shots);
    }
}

TEST_F(Production, NoListStartsWhileXIsLeavingTheReachOfTheMirrors)
{
    for (const bool isCancelled : { true, false }) {
        startWithObstacleAt(499000);
        ASSERT_TRUE(eventually([&] { return firedShots().size() == 2; }));
        peer.step = 1; // X has minutes to go until it is out of reach
        PQ2_startPositioning(0, 190, 0);
        peer.obstacle = NTypes::I32_MAX;
        ASSERT_TRUE(eventually([&] { return position(1) >= 49.99; }));
        letCyclesPass(100);
        EXPECT_EQ(firedShots().size(), 2u);
        if (isCancelled)
            PQ2_cancelCommand(1);
        else
            peer.step = 10000;
        EXPECT_THAT(waitForEnd(), ElementsAre(isCancelled ? 0 : PQ2_STAGE_FAULT));
        EXPECT_EQ(firedShots(), isCancelled ? mShots : Shots(mShots.begin(), mShots.begin() + 2));
        mFired.clear();
        peer.step = 10000;
    }
}

TEST_F(Production, AStageThatIsBusyWithTheHostsCommandEndsItWithAReason)
{
    loadHoles({ { 1, 1, 11 } });
    ASSERT_EQ(PQ2_startPositioningJL(0, 5, 10), PQ2_OK);
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT));
}

TEST_F(Production, AnOldErrorOfXIsNoObstacleWhileTheHostStillMovesY)
{
    const Shots shots = loadHoles({ { 1, 1, 11 } });
    peer.showRefusal(0, 279); // as after a vector that was cancelled
    peer.step = 1000;
    EXPECT_EQ(PQ2_startPositioning(1, 20, 0), PQ2_OK);
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(takeShots(), shots);
}

TEST_F(Production, TheHostsDecisionCountsAndNotThePendingCommand)
{
    tPQ2_Callbacks callbacks = cCallbacks;
    callbacks.userBreak = [] { return host->decision.load(); };
    PQ2_installOemCallBackFunctions(&callbacks);
    loadHoles({ { 1, 1, 11 } });
    mHost.pauseAtStripe = 0;
    for (const auto& [decision, end] : { std::pair(1, 1u), { 2, 2 }, { 3, 3 }, { 4, 0 }, { 77, 77 } }) {
        mHost.decision = 0;
        PQ2_doProgramCommand(PQ2_START);
        ASSERT_TRUE(reaches(PQ2_PAUSED));
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_REWIND) | PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        letCyclesPass(50);
        EXPECT_EQ(PQ2_getProgramState(), PQ2_PAUSED);
        mHost.decision = decision;
        EXPECT_THAT(waitForEnd(), ElementsAre(end));
    }
}

TEST_F(Production, AnErrorInAPauseCountsWhenItGoesOn)
{
    const Shots shots = loadHoles({ { 1, 1, 11 } });
    for (const bool isReset : { true, false }) {
        startAndPause();
        peer.fail(1, 339); // as after a move that was refused
        letCyclesPass(200);
        EXPECT_EQ(PQ2_getProgramState(), PQ2_PAUSED);
        ASSERT_EQ(isReset ? PQ2_resetFault(2) : PQ2_OK, PQ2_OK);
        PQ2_doProgramCommand(PQ2_RESUME);
        EXPECT_THAT(waitForEnd(), ElementsAre(isReset ? 0 : PQ2_STAGE_FAULT));
        EXPECT_EQ(takeShots(), isReset ? shots : Shots());
    }
}

TEST_F(Production, AnOldErrorOfXIsNoObstacleWhileYComesToRest)
{
    const Shots shots = loadHoles({ { 1, 1, 11 } });
    peer.ringing = 50; // Y is in position in one cycle of four
    for (int i = 0; i < 10; ++i) {
        peer.showRefusal(0, 279);
        letCyclesPass(2);
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeShots(), shots);
    }
}

TEST_F(Production, TheHostMayMoveTheWholeStageInAPause)
{
    const Shots shots = loadHoles({ { 1, 1, 11 }, { 60, 74, 11 }, { 60, 1, 11 } });
    mHost.pauseAtStripe = 1;
    PQ2_doProgramCommand(PQ2_START);
    ASSERT_TRUE(reaches(PQ2_PAUSED)); // with Y sent on, for the third hole
    EXPECT_EQ(PQ2_goPosition(1, 5), PQ2_OK);
    EXPECT_EQ(PQ2_goVector(0, 1, 3, 4), PQ2_OK);
    PQ2_doProgramCommand(PQ2_RESUME);
    EXPECT_THAT(waitForEnd(), ElementsAre(0));
    EXPECT_EQ(takeShots(), shots);
}

TEST_F(Production, NothingStartsBeforeTheLastOneIsIdle)
{
    tPQ2_Callbacks callbacks = cCallbacks;
    callbacks.end = [](u32 result) {
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_WRONG_STATE);
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_RESUME), PQ2_WRONG_STATE);
        return cCallbacks.end(result);
    };
    PQ2_installOemCallBackFunctions(&callbacks);
    loadHoles({ { 1, 1, 11 } });
    startAndPause();
    PQ2_doProgramCommand(PQ2_ABORT);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));

    startAndPause();
    PQ2_doProgramCommand(PQ2_REWIND);
    EXPECT_TRUE(eventually([&] { return mHost.ends.get().size() == 2; }));
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_REWIND, 0));

    startAndPause();
    bePatient(false);
    server.reset();
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_STAGE_FAULT));
}

TEST_F(Production, AStartTakesBackNoAbortOrRewindThatWasAccepted)
{
    tPQ2_Callbacks callbacks = cCallbacks;
    callbacks.newStripe = [] {
        if (const int command = host->decision.exchange(PQ2_CLEAR)) {
            EXPECT_EQ(PQ2_doProgramCommand(u16(command)), PQ2_OK);
            EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_WRONG_STATE);
            EXPECT_EQ(PQ2_doProgramCommand(PQ2_RESUME), PQ2_WRONG_STATE);
        }
        return cCallbacks.newStripe();
    };
    PQ2_installOemCallBackFunctions(&callbacks);
    loadHoles({ { 1, 1, 11 }, { 60, 1, 11 } });
    const auto firstEnd = [&] {
        EXPECT_TRUE(eventually([&] { return !mHost.ends.get().empty(); }));
        const u32 first = mHost.ends.get()[0];
        EXPECT_TRUE(eventually([&] { return first != PQ2_REWIND || mHost.ends.get().size() == 2; }));
        waitForEnd();
        return first;
    };
    for (const u16 command : { PQ2_ABORT, PQ2_REWIND }) {
        mHost.decision = command;
        PQ2_doProgramCommand(PQ2_START);
        EXPECT_EQ(firstEnd(), command);

        startAndPause();
        EXPECT_EQ(PQ2_doProgramCommand(command), PQ2_OK);
        PQ2_doProgramCommand(PQ2_START); // on a busy machine this may be a new one already
        EXPECT_EQ(firstEnd(), command);
    }
}

TEST_F(Production, OnlyAProductThatIsLoadedCanBeStarted)
{
    CProduct& engine = *pq2Data().engine.get();
    loadHoles({ { 1, 1, 11 } });
    EXPECT_EQ(engine.loadGerberFile("missing", "/tmp", 0, 0, 0, 0, 0), 258);
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_WRONG_STATE);
    EXPECT_EQ(load(engine, "X1"), 25376);
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_WRONG_STATE);

    int answer = PQ2_OK;
    setMessageLog([&](int, const QString& text) {
        if (text.startsWith("parsing"))
            answer = PQ2_doProgramCommand(PQ2_START);
    });
    const Shots shots = loadHoles({ { 2, 2, 12 } });
    EXPECT_EQ(answer, PQ2_WRONG_STATE);
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(takeShots(), shots);
}

TEST_F(Production, CommandsAreAcceptedOnlyInTheirStates)
{
    const auto answers = [](std::initializer_list<u16> commands) {
        std::vector<int> results;
        for (const u16 command : commands)
            results.push_back(PQ2_doProgramCommand(command));
        return results;
    };
    Guarded<std::vector<std::pair<int, int>>> buttons;
    CProduct& engine = *pq2Data().engine.get();
    QObject::connect(&engine, &CProduct::updateButtons, [&](int clicked, int enabled) {
        buttons.change([&](auto& seen) { seen.emplace_back(clicked, enabled); });
    });
    EXPECT_THAT(answers({ 0, 2, 3, 4, 5, 6 }), ElementsAre(0, 5, 5, 5, 5, 6));

    loadHoles({ { 1, 1, 11 } });
    peer.hanging = true;
    EXPECT_THAT(answers({ 1, 1, 4, 5, 2 }), ElementsAre(0, 5, 5, 0, 0));
    EXPECT_EQ(load(engine, ""), 323);
    peer.hanging = false;
    ASSERT_TRUE(reaches(PQ2_PAUSED));
    EXPECT_THAT(answers({ 2, 3 }), ElementsAre(5, 0));
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
    engine.stop();
    EXPECT_THAT(buttons.get(), ElementsAre(std::pair(1, 1), std::pair(0, 3), std::pair(0, 7)));
}

TEST_F(Production, NothingIsFiredWhenTheHostOrTheStageRefuses)
{
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(takeErrors(), "nothing was drilled: no product is loaded");
    loadHoles({ { 1, 1, 11 } });
    mHost.refusal = 9;
    EXPECT_THAT(produce(), IsEmpty());
    EXPECT_EQ(takeErrors(), "preprocessing faulty. result: 9");
    EXPECT_THAT(peer.takeCommands(), IsEmpty());

    mHost.refusal = 0;
    peer.fail(0, 339);
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT));
    peer.fail(1, 339);
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT));
    EXPECT_THAT(takeShots(), IsEmpty());
}

TEST_F(Production, AFaultOfADriveEndsEveryWait)
{
    startEndlessProduction();
    peer.fail(1, 39);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_STAGE_FAULT));
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT)); // the card is still busy
}

TEST_F(Production, HolesWithoutAPulseAreReportedOnceForEachTool)
{
    tPQ2_Callbacks callbacks = cCallbacks;
    callbacks.toolChange = [](u16, u16 number, tPQ2_Tool* tool) { // from the second stripe on, tool 12 has its pulse
        tool->pulseTime = number == 11 || (number == 12 && pq2Data().heads[0].stripeIndex == 1) ? 10 : 9;
        return 0;
    };
    PQ2_installOemCallBackFunctions(&callbacks);
    loadHoles({ { 1, 1, 12 }, { 1, 2, 11 }, { 1, 3, 12 }, { 1, 4, 13 }, { 60, 4, 12 }, { 60, 3, 13 } });
    for (int run = 0; run < 2; ++run) {
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeErrors(), "the holes of tool 12 weren't fired: its pulse time was below 10 µs. number: 2"
                                "the holes of tool 13 weren't fired: its pulse time was below 10 µs. number: 2");
    }
    pq2Data().configuration.change([](SConfiguration& values) { values.CncType = eStandardMachine; });
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(takeErrors(), "");
}

TEST_F(Production, AFaultOfAnotherDriveIsReportedOnceInEachRunAndEndsNone)
{
    const Shots shots = loadHoles({ { 1, 1, 11 }, { 60, 1, 11 }, { 110, 1, 11 } });
    mHost.pauseAtStripe = 0;
    PQ2_doProgramCommand(PQ2_START);
    for (const u16 fault : { 4352, 26, 36 }) { // at first the controller doesn't know which one it is
        ASSERT_TRUE(eventually([] { return pq2Data().heads[0].stripeIndex == host->pauseAtStripe; }));
        ASSERT_TRUE(reaches(PQ2_PAUSED));
        EXPECT_EQ(PQ2_resetFault(4), PQ2_OK);
        peer.fail(2, fault);
        ++mHost.pauseAtStripe;
        PQ2_doProgramCommand(PQ2_RESUME);
    }
    EXPECT_THAT(waitForEnd(), ElementsAre(0));
    EXPECT_EQ(takeErrors(), "Drive[2] had fault 'eERR_MotorTemperature' while the product was drilled");
    EXPECT_EQ(takeShots(), shots);

    armMachineStop();
    for (const u16 answer : { 280, 339, 368 }) { // it has only stopped for drive 2, was refused, or lacks the bus
        peer.fail(3, answer);
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeErrors(), "Drive[2] had fault 'eERR_Encoder0' while the product was drilled");
    }

    pq2Data().configuration.change([](SConfiguration& values) { values.NoOfDrives = 2; });
    EXPECT_THAT(produce(), ElementsAre(0));
    peer.fail(1, 39);
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT));
    EXPECT_EQ(takeErrors(), "");
}

TEST_F(Production, AfterAnOutageAnErrorIsJudgedByTheCommandThatTheDriveHasReallyHad)
{
    constexpr u8 cFocus = eCMD_doFocusControl, cQuestion = eCMD_readVX2_Object;
    constexpr u16 cFocusLost = 368, cRefusal = 0x81; // which is a fault, unless it answers a question
    enum EFate { eArrives, eIsLost, eIsLostInRestart };
    const struct {
        const char* name;
        u8 before; // for drives 2 and 3
        u8 during; // for drive 2
        EFate fate;
        u16 error; // of drive 2; drive 3 has the refusal
        const char* reported;
    } cases[] = {
        { "a focus control arrives", cQuestion, cFocus, eArrives, cFocusLost, "2" },
        { "a question arrives", cFocus, cQuestion, eArrives, cRefusal, "3" },
        { "a focus control is lost", cQuestion, cFocus, eIsLost, cRefusal, "" },
        { "a question is lost", cFocus, cQuestion, eIsLost, cFocusLost, "23" },
        { "the controller forgets all", cQuestion, cQuestion, eIsLostInRestart, cRefusal, "23" },
    };
    const Shots shots = loadHoles({ { 1, 1, 11 } });
    for (const auto& [name, before, during, fate, error, reported] : cases) {
        SCOPED_TRACE(name);
        ASSERT_EQ(PQ2_startCommandWithParams(0xC, before, 1, 2, 3, 4), PQ2_OK);
        ASSERT_NE(PQ2_waitCommandReady(0xC), PQ2_NO_CONNECTION);
        PQ2_setCycleTime(60000);
        letCyclesPass(100);
        bePatient(false);
        server.reset();
        EXPECT_EQ(PQ2_startCommandWithParams(4, during, 5, 6, 7, 8), PQ2_NO_CONNECTION);
        Runs runs; // another thread may have found the library online before
        EXPECT_EQ(pq2Data().cyclicThread.get()->startRecords(0xC, {}, 0, runs), PQ2_NO_CONNECTION);
        if (fate == eArrives) {
            peer.changeCommands([](tsPDO_SPT& image) { // and is acknowledged
                image.DRV[2] = { { u16(~image.DRV[2].Control & eCTRL_CmdToggle) }, 5, 0, 6, 7, 8 };
            });
        } else if (fate == eIsLostInRestart) {
            peer.restart();
            peer.parametrised = true;
        }
        letCyclesPass(10);
        peer.showRefusal(2, error);
        peer.showRefusal(3, cRefusal);

        PQ2_setCycleTime(2);
        startServer();
        bePatient(true);
        ASSERT_TRUE(eventually([] { return pq2Data().online.load(); }));
        ASSERT_EQ(PQ2_enableVoltage(3, 1) | PQ2_doHoming(3), PQ2_OK);
        takeErrors();
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeShots(), shots);
        const std::string errors = takeErrors();
        std::string drives;
        for (const char drive : { '2', '3' })
            drives += errors.find(std::string("Drive[") + drive) == std::string::npos ? "" : std::string(1, drive);
        EXPECT_EQ(drives, reported) << errors;
    }
}

TEST_F(Production, AStageThatTheHostHasStoppedIsNotWaitedFor)
{
    startWithObstacleAt(400000);
    EXPECT_EQ(PQ2_cancelCommand(2), PQ2_OK);
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_STAGE_FAULT));
}

TEST_F(Production, ALostConnectionEndsItAndTheNextStartIsANewOne)
{
    startEndlessProduction();
    bePatient(false);
    server.reset();
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_STAGE_FAULT));

    free_rtc5_dll(); // ends the list
    mHost.pulseTime = 10;
    startServer();
    bePatient(true);
    ASSERT_TRUE(eventually([] { return PQ2_isCommandBusy(3) == 2; })); // nobody could cancel Y
    EXPECT_THAT(produce(), ElementsAre(0));
    EXPECT_EQ(takeShots().size(), 2u);
}

TEST_F(Production, AReleaseEndsItAndCancelsTheMotion)
{
    startEndlessProduction();
    PQ2_releaseLibrary();
    EXPECT_THAT(mHost.ends.get(), ElementsAre(PQ2_STAGE_FAULT));
    EXPECT_NE(peer.memory().command.DRV[1].Command, eCMD_goPositionJL);
}
