// The library against the whole simulated machine, on the real clock.
#include "ProductionTest.h"
#include "RunningMachine.h"
#include "z7tEtherCatBus.h"

#include <future>
#include <random>

using namespace NLxc40;
using namespace NMeander;
using testing::ElementsAre;

namespace {

constexpr u16 cStage = 3;
const QStringList cOptions = { "-lxc40" };

class WholeMachine : public Installation
{
protected:
    explicit WholeMachine(const QStringList& options = cOptions) : machine(options)
    {
        initialize();
        connect();
    }
    ~WholeMachine() override { PQ2_releaseLibrary(); } // while the machine answers

    RunningMachine machine;
};

class WholeMachineWithBus : public WholeMachine
{
protected:
    WholeMachineWithBus() : WholeMachine(cOptions + QStringList("-ec")) { }

    static bool isBusComplete()
    {
        constexpr u32 cMasterState = 0x3B10, cOperating = 3;
        u8 state = 0;
        return PQ2_readObject(0, cMasterState, 0, sizeof state, &state) == PQ2_OK && state == cOperating;
    }
};

using WholeExample = Installation;
using WholeProduction = WithProduction<WholeMachine>;
using ProductionInFocus = WithProduction<WholeMachineWithBus>;

// Of drives 0 and 1, in mm.
double truePosition(u16 drive)
{
    const SDrivePanel& axis = board_drive(2 * drive);
    return (axis.position - axis.firstZeroPulse) / cUnitsPerMm;
}

Shots sorted(Shots shots)
{
    std::sort(shots.begin(), shots.end());
    return shots;
}

} // namespace

TEST_F(WholeExample, AHostInPlainCRunsFromStartToRelease)
{
    const RunningMachine machine(cOptions);
    const SProgramResult example = runProgram(PROGRAM_DIR "/pq2host", { "-nogui", "-ip", "127.0.0.1" });
    ASSERT_EQ(example.status, 0) << example.output << example.errors;
    for (const char* line : { "the stage is at 10.00, 7.50", "the stage is at 13.00, ", "inputs 0 to 7 are 0x07",
                              "the type plate names 8 drives", "power off: done" })
        EXPECT_THAT(example.output.toStdString(), testing::HasSubstr(line));
    EXPECT_EQ(RunningMachine::jumps(), 0u);
}

TEST_F(WholeProduction, EveryHoleIsFiredOnceAPassThroughPauseResumeAndRewind)
{
    // Three stripes of three windows, in four tools. No hole lies on the border between two bits of the card.
    std::mt19937 random(7);
    Holes holes;
    for (int i = 0; i < 4000; ++i) {
        const double x = (1 + 2 * (random() % 440)) / 8.0;
        const double y = (1 + 2 * (random() % 240)) / 8.0;
        holes.push_back({ x, y, i % 1000 ? 11 + int(y) / 20 : 14 });
    }
    const Shots all = sorted(loadHoles(holes));
    pq2Data().configuration.change([](SConfiguration& values) { values.PROGRAMM.FILLMAX = 100; });
    ASSERT_EQ(PQ2_enableVoltage(cStage, 1), PQ2_OK) << PQ2_getLastMessageU8();
    ASSERT_EQ(PQ2_doHoming(cStage), PQ2_OK) << PQ2_getLastMessageU8();
    ASSERT_EQ(PQ2_setFlyVelocity(100) | PQ2_setTargetVelocity(0, 100), PQ2_OK);

    mHost.pauseAtStripe = 1;
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
    ASSERT_TRUE(reaches(PQ2_PAUSED));
    const int holesAtPause = pq2Data().heads[0].holeCounter;
    QThread::msleep(50);
    EXPECT_EQ(pq2Data().heads[0].holeCounter, holesAtPause);
    EXPECT_EQ(PQ2_goPosition(0, 5000), 339); // which doesn't end the pause

    mHost.pauseAtStripe = 2;
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_RESUME), PQ2_OK);
    ASSERT_TRUE(eventually([] { return pq2Data().heads[0].stripeIndex == 2; }) && reaches(PQ2_PAUSED));
    const Shots firstPass = sorted(takeShots());
    EXPECT_EQ(int(firstPass.size()), pq2Data().heads[0].holeCounter);
    EXPECT_GT(firstPass.size(), 3000u);
    EXPECT_TRUE(std::includes(all.begin(), all.end(), firstPass.begin(), firstPass.end()));

    mHost.pauseAtStripe = -1;
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_REWIND), PQ2_OK);
    EXPECT_TRUE(eventually([&] { return mHost.ends.get().size() == 2; }));
    EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_REWIND, 0));
    EXPECT_EQ(sorted(takeShots()), all);

    // A release stops the stage on its way to a stripe. It is slow, so that a busy machine releases in time.
    loadHoles({ { 190, 190, 11 } });
    ASSERT_EQ(PQ2_setTargetVelocity(0, 10), PQ2_OK); // that takes 13 s
    const SDrivePanel& y = board_drive(2);
    const i32 start = y.position;
    EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
    ASSERT_TRUE(eventually([&] { return y.position > start + 10000; }));
    PQ2_releaseLibrary();
    EXPECT_TRUE(eventually([&] {
        const i32 before = y.position;
        QThread::msleep(20);
        return y.position == before;
    }));
    EXPECT_LT(y.position, start + 1000000);
    EXPECT_EQ(RunningMachine::jumps(), 0u);
}

TEST_F(WholeProduction, AStartWorksAtOnceAfterAMoveThatWasBrokenOff)
{
    const Shots shots = loadHoles({ { 40, 40, 11 }, { 41, 41, 11 } });
    ASSERT_EQ(PQ2_enableVoltage(cStage, 1) | PQ2_doHoming(cStage) | PQ2_setTargetVelocity(0, 100), PQ2_OK);
    for (int i = 0; i < 12; ++i) {
        const double start = truePosition(1);
        ASSERT_EQ(PQ2_startVector(0, 1, 20, i % 2 ? 80 : 5), PQ2_OK);
        ASSERT_TRUE(eventually([&] { return std::abs(truePosition(1) - start) > 1; }));
        ASSERT_EQ(PQ2_cancelCommand(1), PQ2_OK); // which leaves an error in X
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeShots(), shots);
    }
}

TEST_F(WholeProduction, AnAbortOnTheWayToAStripeDoesNotStopAnArmedMachine)
{
    const Shots shots = loadHoles({ { 60, 60, 11 } });
    ASSERT_EQ(PQ2_enableVoltage(cStage, 1) | PQ2_doHoming(cStage) | PQ2_setTargetVelocity(0, 100), PQ2_OK);
    pq2Data().cyclicThread.get()->changeHeader(
        [](tsPDO_SPT_HDR& header) { header.Control |= ePCTRL_MoveOnMachineFaults; });
    for (const bool isOnAWayOfItsOwn : { false, true }) { // which the start waits for
        ASSERT_EQ(PQ2_goVector(0, 1, 0, 0), PQ2_OK);
        ASSERT_EQ(isOnAWayOfItsOwn ? PQ2_startVector(1, 0, 50, 50) : PQ2_OK, PQ2_OK);
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        ASSERT_TRUE(eventually([] { return truePosition(1) > 1; }));
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_ABORT), PQ2_OK);
        EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
        EXPECT_THAT(takeShots(), testing::IsEmpty());
        EXPECT_NEAR(truePosition(1), 60, 0.1);
        EXPECT_EQ(PQ2_isFaulty(cStage), 0);
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeShots(), shots);
    }
}

TEST_F(WholeProduction, AnAbortOnAnArmedMachineStopsYWhereverTheHostHadSentIt)
{
    loadHoles({ { 60, 60, 11 } });
    ASSERT_EQ(PQ2_enableVoltage(cStage, 1) | PQ2_doHoming(cStage) | PQ2_setTargetVelocity(0, 100), PQ2_OK);
    pq2Data().cyclicThread.get()->changeHeader(
        [](tsPDO_SPT_HDR& header) { header.Control |= ePCTRL_MoveOnMachineFaults; });
    SDrivePanel& y = board_drive(2);
    const struct {
        u8 code;
        bool isInPause; // or before the start, which waits for Y
        bool isSilent;  // Y, so it never arrives
    } cases[] = {
        { eCMD_goPosition, false, false },
        { eCMD_goPosition, true, false },
        { eCMD_goPosition_StopOnCurrentLimit, true, false },
        { eCMD_goPosition, true, true },
    };
    for (const auto& [code, isInPause, isSilent] : cases) {
        SCOPED_TRACE(testing::Message() << int(code) << isInPause << isSilent);
        ASSERT_EQ(PQ2_goVector(0, 1, 0, 0), PQ2_OK);
        mHost.pauseAtStripe = isInPause ? 0 : -1;
        if (isInPause) {
            EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
            ASSERT_TRUE(reaches(PQ2_PAUSED));
        }
        const double start = truePosition(1);
        ASSERT_EQ(PQ2_startCommandWithParams(2, code, 0, i32((start + 100) * cUnitsPerMm), 5 * i32(cUnitsPerMm), 0),
                  PQ2_OK); // that takes 20 s
        ASSERT_TRUE(eventually([&] { return truePosition(1) > start + 1; }));
        y.isSilent = isSilent;
        EXPECT_EQ(isInPause ? PQ2_OK : PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_ABORT), PQ2_OK);
        EXPECT_THAT(waitForEnd(), ElementsAre(PQ2_ABORT));
        EXPECT_EQ(PQ2_isCommandBusy(cStage), 0);
        EXPECT_LT(truePosition(1), start + 50);
        EXPECT_EQ(PQ2_isFaulty(cStage), 0);
    }
}

TEST_F(ProductionInFocus, ReportsALostFocusAndAHotMotorButNothingThatTheHostHasAskedForInVain)
{
    constexpr u16 cZ = 2;
    static SEtherCatPanel& bus = ethercat_panel();
    static SDrivePanel& z = board_drive(2 * cZ);
    const auto showsError = [](int error) { return eventually([=] { return PQ2_getError(cZ) == error; }); };
    const std::string lost = "Drive[2] had fault 'focus lost, EtherCAT inactive' while the product was drilled";
    const std::string hot = "Drive[2] had fault 'eERR_MotorTemperature' while the product was drilled";
    const struct {
        const char* name;
        std::function<bool()> happens; // between two stripes
        std::string report;
    } cases[] = {
        { "Z follows the surface",
          [] {
              const i32 surface = bus.focusPosition += 100;
              return eventually([=] { return std::abs(z.position - surface) <= 2; });
          },
          "" },
        { "the surface leaves the window", [] { return (bus.focusPosition += 50'000) != 0; }, "" },
        { "the host asks for an object that Z lacks",
          [&] {
              return PQ2_stopFocusControlCommand(setOf(cZ)) == PQ2_OK
                     && PQ2_startCommandWithParams(setOf(cZ), eCMD_readVX2_Object, 0, 100, 0, 0) == PQ2_OK
                     && showsError(cDriveHasNoSuchObject);
          },
          "" },
        { "the motor gets hot", [&] { return (z.raiseFault = 26) && showsError(26); }, hot },
        { "the motor is still hot when the host switches it on",
          [&] {
              EXPECT_EQ(PQ2_stopFocusControlCommand(setOf(cZ)), PQ2_OK);
              auto on = std::async(std::launch::async, PQ2_enableVoltage, setOf(cZ), 1);
              while (on.wait_for(std::chrono::microseconds(100)) != std::future_status::ready)
                  z.raiseFault = 26;
              return on.get() != PQ2_OK && showsError(26);
          },
          hot },
        { "the link breaks", [&] { return (bus.linkIsDown = 1) && showsError(368); }, lost },
        { "a slave is pulled", [&] { return (bus.slaves[1].isPulled = 1) && showsError(368); }, lost },
        { "the host reads from a broken bus",
          [&] {
              return PQ2_stopFocusControlCommand(setOf(cZ)) == PQ2_OK && (bus.linkIsDown = 1)
                     && eventually([] { return !isBusComplete(); })
                     && PQ2_startCommandWithParams(setOf(cZ), eCMD_getECatObject, 1, 0x6000, 1, 0) == PQ2_OK
                     && showsError(368);
          },
          "" },
    };

    const Shots shots = loadHoles({ { 1, 1, 11 }, { 60, 1, 11 } });
    ASSERT_EQ(PQ2_doHoming(cStage | setOf(cZ)) | PQ2_goPosition(cZ, 10), PQ2_OK);
    ASSERT_EQ(PQ2_setFlyVelocity(100) | PQ2_setTargetVelocity(0, 100), PQ2_OK);
    mHost.pauseAtStripe = 1;
    for (const auto& [name, happens, report] : cases) {
        SCOPED_TRACE(name);
        bus.linkIsDown = bus.slaves[1].isPulled = 0;
        ASSERT_TRUE(eventually(isBusComplete));
        bus.focusPosition = z.position.load();
        ASSERT_EQ(PQ2_enableVoltage(setOf(cZ), 1) | PQ2_startFocusControlCommand(cZ, 0, 0), PQ2_OK);
        collectErrors();
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_START), PQ2_OK);
        ASSERT_TRUE(reaches(PQ2_PAUSED));
        EXPECT_TRUE(happens());
        takeErrors(); // of the host's own calls
        EXPECT_EQ(PQ2_doProgramCommand(PQ2_RESUME), PQ2_OK);
        EXPECT_THAT(waitForEnd(), ElementsAre(0));
        EXPECT_EQ(takeShots(), shots);
        EXPECT_EQ(takeErrors(), report);
        PQ2_stopFocusControlCommand(setOf(cZ));
    }
}

TEST_F(ProductionInFocus, ReportsTheSameWhenTheAnswerFallsIntoAnOutageOfTheNetwork)
{
    constexpr u16 cZ = 2;
    static SEtherCatPanel& bus = ethercat_panel();
    struct SMailbox {
        u32 reserved;
        tsPDO_SPT command;
        tsPDO_ACT status;
    };
    constexpr u32 cMailbox = 56;
    const SMailbox& mailbox = *RunningMachine::block<SMailbox>(cMailbox);
    const auto isLibraryAsleep = [&] {
        const u8 heartBeat = mailbox.command.HDR.Control;
        QThread::msleep(20);
        return mailbox.command.HDR.Control == heartBeat;
    };
    const struct {
        int (*start)();
        int answer; // when the link breaks
        const char* report;
    } commands[] = {
        { [] { return PQ2_startFocusControlCommand(cZ, 0, 0); }, 368,
          "Drive[2] had fault 'focus lost, EtherCAT inactive' while the product was drilled" },
        { [] { return PQ2_startCommandWithParams(setOf(cZ), eCMD_readVX2_Object, 0, 100, 0, 0); },
          cDriveHasNoSuchObject, "" },
    };

    const Shots shots = loadHoles({ { 1, 1, 11 } });
    ASSERT_EQ(PQ2_doHoming(cStage | setOf(cZ)) | PQ2_goPosition(cZ, 10), PQ2_OK);
    for (const auto& [start, answer, report] : commands) {
        SCOPED_TRACE(answer);
        bus.linkIsDown = 0;
        ASSERT_TRUE(eventually(isBusComplete));
        bus.focusPosition = board_drive(2 * cZ).position.load();
        PQ2_setCycleTime(60000);
        ASSERT_TRUE(eventually(isLibraryAsleep));
        ASSERT_EQ(start(), PQ2_OK);
        machine.objectServer().reset();
        bus.linkIsDown = 1;
        ASSERT_TRUE(eventually([&, answer = answer] { return mailbox.status.DRV[cZ].Error == answer; }));

        PQ2_setCycleTime(2);
        bePatient(false);
        EXPECT_EQ(PQ2_waitCommandReady(setOf(cZ)), PQ2_NO_CONNECTION);
        machine.objectServer() = RunningMachine::startObjectServer();
        bePatient(true);
        ASSERT_TRUE(eventually([] { return pq2Data().online.load(); }));
        collectErrors();
        EXPECT_THAT(produce(), ElementsAre(0));
        EXPECT_EQ(takeShots(), shots);
        EXPECT_EQ(takeErrors(), report);
    }
}

TEST_F(WholeProduction, OnlyAMoveThatWasDoneAnswersZero)
{
    loadHoles({ { 1, 1, 11 } });
    EXPECT_THAT(produce(), ElementsAre(PQ2_STAGE_FAULT)); // the drives were never on
    EXPECT_EQ(PQ2_goVector(0, 1, 10, 80), 324);
    EXPECT_EQ(PQ2_goPositionJL(1, 10, 10), 324);

    ASSERT_EQ(PQ2_doHoming(cStage), PQ2_OK);
    for (int i = 0; i < 200; ++i) { // the next command clears the error of a refusal
        auto refused = std::async(std::launch::async, PQ2_goPosition, 1, 5000.0);
        while (refused.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            PQ2_setTargetVelocity(1, 50);
        EXPECT_THAT(refused.get(), testing::AnyOf(339, PQ2_PENDING));
    }
    for (int i = 0; i < 30; ++i) { // and may bring an error of its own
        auto done = std::async(std::launch::async, PQ2_goPosition, 1, double(i % 2));
        eventually([&] {
            return PQ2_isCommandBusy(2) || done.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
        });
        while (done.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            PQ2_setTargetVelocity(1, 1e5);
        EXPECT_NE(done.get(), 331);
    }
    EXPECT_EQ(PQ2_goPositionJL(1, 5000, 10), 339);
    EXPECT_EQ(PQ2_goVector(0, 1, 1, 1), PQ2_OK); // although Y still shows that error
    board_drive(2).isBlocked = 1;
    EXPECT_EQ(PQ2_goVector(0, 1, 1, 1.05), PQ2_OK); // Y stays within its position window
    board_drive(2).isBlocked = 0;

    const std::pair<const char*, int (*)()> mishaps[] = {
        { "switched off", [] { return PQ2_enableVoltage(2, 0); } },
        { "cancelled", [] { return PQ2_cancelCommand(1); } },
        { "sent elsewhere", [] { return PQ2_startPositioningJL(1, 0, 10); } }, // the controller may refuse that
    };
    for (const auto& [what, happen] : mishaps) {
        SCOPED_TRACE(what);
        ASSERT_EQ(PQ2_cancelCommand(cStage), PQ2_OK);
        ASSERT_EQ(PQ2_resetFault(cStage), PQ2_OK);
        ASSERT_EQ(PQ2_enableVoltage(cStage, 1), PQ2_OK);
        ASSERT_EQ(PQ2_setTargetVelocity(0, 15), PQ2_OK);
        const double start = pq2Data().actualPosition(1);
        auto vector = std::async(std::launch::async, PQ2_goVector, 0, 1, 20.0, 80.0);
        ASSERT_TRUE(eventually([&] { return pq2Data().actualPosition(1) > start + 1; }));
        EXPECT_EQ(happen(), PQ2_OK);
        const int result = vector.get();
        const double trueY = truePosition(1);
        EXPECT_EQ(result == PQ2_OK, std::abs(trueY - 80) <= 0.1) << result << " at " << trueY;
        EXPECT_NE(result, PQ2_TIME_OUT);
    }
}

TEST_F(WholeMachine, ComesBackAfterEveryKindOfRestartAndNoOldCommandRuns)
{
    const std::pair<const char*, std::function<void()>> stops[] = {
        { "ended", [&] { machine.endController(); } },
        { "killed", [&] { machine.killController(); } },
        { "killed, with new memory",
          [&] {
              machine.killController();
              machine.makeMemoryAnew(cOptions);
          } },
    };
    for (const auto& [how, stop] : stops) {
        SCOPED_TRACE(how);
        ASSERT_EQ(PQ2_enableVoltage(cStage, 1), PQ2_OK);
        ASSERT_EQ(PQ2_startCommandWithParams(1, eCMD_goVelocity, 0, 1000, 0, 0), PQ2_OK); // never ends
        const double start = pq2Data().actualPosition(0);
        ASSERT_TRUE(eventually([&] { return pq2Data().actualPosition(0) > start + 0.01; }));
        bePatient(false);
        stop();
        EXPECT_EQ(PQ2_enableVoltage(8, 1), PQ2_NO_CONNECTION);
        EXPECT_EQ(PQ2_isFaulty(1), PQ2_NO_CONNECTION);

        machine.startController(cOptions);
        bePatient(true);
        ASSERT_TRUE(eventually([] { return pq2Data().online.load(); }));
        EXPECT_EQ(PQ2_waitCommandReady(0xF), 0xF); // the old motion would have failed
        for (const u16 drive : drivesIn(0xF))
            EXPECT_EQ(PQ2_setTargetVelocity(drive, 10), PQ2_OK); // the drives take commands by now
        EXPECT_EQ(pq2Data().images.get().with(eFLG_On | eFLG_Cal), 0);
    }
}

TEST_F(WholeMachine, NoWaitEndsBeforeTheDrivesAreWhereTheyWereSent)
{
    ASSERT_EQ(PQ2_enableVoltage(cStage, 1) | PQ2_doHoming(cStage), PQ2_OK);
    ASSERT_EQ(PQ2_setTargetVelocity(0, 100) | PQ2_setTargetVelocity(1, 100), PQ2_OK);
    enum { eWindow = 1, ePosition = 2, eReady = 4, eAll = 7 };
    const struct {
        int bit;
        const char* name;
        int (*wait)(u16 drives);
    } waits[] = {
        { eWindow, "PQ2_waitPositionWindow", PQ2_waitPositionWindow },
        { ePosition, "PQ2_waitPosition", PQ2_waitPosition },
        { eReady, "PQ2_waitCommandReady", [](u16 drives) { return int(PQ2_waitCommandReady(drives) != drives); } },
    };
    const struct {
        const char* name;
        int (*start)(double place);
        u16 drives;
        int waits;
    } starts[] = {
        { "positioning", [](double place) { return PQ2_startPositioning(1, place, 0); }, 2, eAll },
        { "vector", [](double place) { return PQ2_startVector(0, 1, place, place); }, 3, eAll },
        { "second drive", [](double place) { return PQ2_startVectorV(0, 1, 8, place, 50); }, 2, eWindow | ePosition },
        { "any command",
          [](double place) {
              return PQ2_startCommandWithParams(2, eCMD_goPosition, 0, i32(place * cUnitsPerMm), 0, 0);
          },
          2, eAll },
        { "jerk-limited", [](double place) { return PQ2_startPositioningJL(1, place, 100); }, 2, eWindow },
    };
    for (const auto& start : starts) {
        for (const auto& wait : waits) {
            if (!(start.waits & wait.bit))
                continue;
            int early = 0;
            for (const double place : { 5., 5.02, 6., 5., 5., 5.02, 6., 5., 7., 6. }) { // some within the window
                EXPECT_EQ(start.start(place), PQ2_OK);
                EXPECT_EQ(wait.wait(start.drives), PQ2_OK);
                for (const u16 drive : drivesIn(start.drives))
                    early += std::abs(truePosition(drive) - place) > 0.001;
            }
            EXPECT_EQ(early, 0) << start.name << ", " << wait.name;
            EXPECT_EQ(PQ2_cancelCommand(cStage), PQ2_OK);
        }
    }

    const tsExposure area = { 10, 10, 10, 12, 1, 1, 2, 2, {} };
    const double limits[7] = { 50, 50, 1000, 1000, 1e5, 1e5 };
    const tsParameters parameters = {};
    ASSERT_EQ(PQ2_setExposureParameter(0, &area) | PQ2_setProfileParameter(0, limits), PQ2_OK);
    ASSERT_EQ(PQ2_setMeanderParameter(0, &parameters), PQ2_OK);
    for (const auto& wait : waits) {
        EXPECT_EQ(PQ2_startMeanderCommand(1), PQ2_OK);
        EXPECT_EQ(wait.wait(2), PQ2_OK);
        EXPECT_EQ(PQ2_isCommandBusy(2) | PQ2_getError(1), 0) << wait.name;
    }
}

TEST_F(WholeMachine, ADriveGoesBackToItsPlaceWhenItIsSentThereAgain)
{
    ASSERT_EQ(PQ2_enableVoltage(cStage, 1) | PQ2_doHoming(cStage), PQ2_OK);
    const tsExposure area = { 10, 10, 10, 12, 1, 1, 2, 2, {} };
    const double limits[7] = { 50, 50, 1000, 1000, 1e5, 1e5 };
    const tsParameters parameters = {};
    ASSERT_EQ(PQ2_setExposureParameter(0, &area) | PQ2_setProfileParameter(0, limits), PQ2_OK);
    ASSERT_EQ(PQ2_setMeanderParameter(0, &parameters), PQ2_OK);
    for (int time = 0; time < 2; ++time) {
        // A host may repeat its order without a pause, from when the drive sets off.
        EXPECT_TRUE(eventually([] {
            EXPECT_EQ(PQ2_startPositioningJL(0, 30, 100), PQ2_OK);
            return std::abs(truePosition(0) - 30) < 0.001;
        }));
        EXPECT_EQ(PQ2_waitPositionWindow(1), PQ2_OK);
        for (int job = 0; job < 5; ++job) { // what it repeats during a job keeps it from none
            EXPECT_EQ(PQ2_startMeanderCommand(1), PQ2_OK);
            while (PQ2_isCommandBusy(2))
                EXPECT_EQ(PQ2_startPositioningJL(0, 30, 100), PQ2_OK);
            EXPECT_EQ(PQ2_getError(1), PQ2_OK);
        }
        EXPECT_LT(truePosition(0), 20);
    }

    // One order is enough, even if the job has left the drive within its window, or if it has yet to settle.
    const i16 settlingTime = 100; // cycles
    ASSERT_EQ(PQ2_writeObject(0, 0x0D56, 0, sizeof settlingTime, &settlingTime), PQ2_OK);
    for (const double place : { 10.95, 30.0 }) { // the job ends at 11
        for (int time = 0; time < 2; ++time) {
            EXPECT_EQ(PQ2_startPositioningJL(0, place, 100) | PQ2_waitPositionWindow(1), PQ2_OK);
            EXPECT_NEAR(truePosition(0), place, 0.001);
            EXPECT_EQ(PQ2_startMeanderCommand(1), PQ2_OK);
            EXPECT_EQ(PQ2_waitCommandReady(2), 2);
        }
    }
}

TEST_F(WholeMachine, ADriveThatIsSwitchedOffStaysOffWhileAJobIsSwitchingItOn)
{
    constexpr u16 cOther = 1, cSlave = 2;
    for (const bool isGantry : { false, true }) {
        ASSERT_EQ(PQ2_startCommandWithParams(setOf(cOther), eCMD_setGantryMode, cSlave, isGantry, 0, 0), PQ2_OK);
        ASSERT_EQ(PQ2_waitCommandReady(setOf(cOther)), setOf(cOther));
        ASSERT_EQ(PQ2_doHoming(cStage), PQ2_OK);
        ASSERT_EQ((board_drive(4).status >> 12 & 1) != 0, isGantry);
        for (const auto start : { PQ2_startMeanderCommand, PQ2_startJumpCutCommand }) {
            for (int milliseconds = 0; milliseconds < 20; ++milliseconds) {
                SCOPED_TRACE(testing::Message() << isGantry << " after " << milliseconds << " ms");
                ASSERT_EQ(PQ2_enableVoltage(cStage, 0), PQ2_OK);
                ASSERT_EQ(start(0), PQ2_OK);
                QThread::msleep(milliseconds);
                EXPECT_EQ(PQ2_enableVoltage(setOf(cOther), 0), PQ2_OK);
                const std::pair<i32, i32> places = { board_drive(2).position, board_drive(4).position };
                EXPECT_EQ(PQ2_resetFault(setOf(cOther)), PQ2_OK); // doesn't revive the job
                bool hasFollowed = false;
                EXPECT_TRUE(eventually([&] {
                    hasFollowed |= ((board_drive(2).status | board_drive(4).status) & 1 << 12) != 0;
                    return !PQ2_isCommandBusy(1);
                }));
                ASSERT_FALSE(hasFollowed);
                EXPECT_NE(PQ2_getError(0), PQ2_OK);
                EXPECT_EQ(std::pair(+board_drive(2).position, +board_drive(4).position), places);
                ASSERT_EQ(PQ2_resetFault(cStage), PQ2_OK);
            }
        }
    }
}

namespace {

struct BesideAnApplication : WholeMachine {
    static constexpr u32 cStart = 1 << 1; // the operator's input

    BesideAnApplication() : WholeMachine(cOptions + QStringList { "-demo", "-m", "10" }) { }

    static bool isGantryMoving()
    {
        const i32 place = board_drive(2).position;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        return std::abs(board_drive(2).position - place) > 1000;
    }
};

} // namespace

TEST_F(BesideAnApplication, EveryCancelReachesWhatMovesADriveWithoutACommand)
{
    board_panel().inputs[0] = 1;
    ASSERT_EQ(PQ2_enableVoltage(15, 0), PQ2_OK);
    for (const int slot : { 2, 4 })
        board_drive(slot).position = 250 * cUnitsPerMm;
    for (int round = 0; round < 3; ++round) {
        SCOPED_TRACE(round);
        board_panel().inputs[0] = 1 | cStart;
        ASSERT_TRUE(eventually(isGantryMoving));
        board_panel().inputs[0] = 1;
        EXPECT_EQ(PQ2_cancelCommand(15), PQ2_OK);
        EXPECT_TRUE(eventually([] { return !isGantryMoving(); }));
        EXPECT_GT(board_drive(2).position, 100 * cUnitsPerMm) << "it has gone on to its end";
    }
}
