// Connecting, and what happens when the controller goes and comes back.
#include "LibraryTest.h"

#include <QDeadlineTimer>

using namespace NLxc40;
using testing::IsEmpty;

namespace {

using Connecting = WithController;

class Restart : public Connected
{
protected:
    // Drive 0 has an old command behind it, drive 1 is in the middle of one, and an output is set.
    Restart()
    {
        EXPECT_EQ(PQ2_enableVoltage(1, 1) | PQ2_setOutputs(0, 1, 1, 0), PQ2_OK);
        peer.hanging = true;
        EXPECT_EQ(PQ2_startMeanderCommand(1), PQ2_OK);
        letCyclesPass(100);
    }

    void expectReturnWithoutOldCommands()
    {
        bePatient(true);
        peer.hanging = false;
        peer.parametrised = true;
        ASSERT_TRUE(eventually([] { return PQ2_isInPosition(0xF) == PQ2_OK; }));
        letCyclesPass(100);
        EXPECT_THAT(peer.takeCommands(), IsEmpty());
        EXPECT_EQ(PQ2_getOutputs(0, 32), 0u);
        EXPECT_EQ(PQ2_isTurnedOn(1), PQ2_POWER_STAGE_OFF);
        EXPECT_EQ(PQ2_enableVoltage(3, 1) | PQ2_isTurnedOn(3), PQ2_OK);
    }
};

} // namespace

TEST_F(Connecting, TakesOverWhatTheControllerHoldsAndStartsNothing)
{
    peer.changeCommands([](tsPDO_SPT& image) {
        image.HDR = { ePCTRL_MoveOnMachineFaults, 70, 80, 90, 1, 1, {}, { 5, 6, 7 } };
        image.DRV[0].Control = eCTRL_CmdToggle | eCMD_doPowerOn; // an earlier host's
    });
    ASSERT_TRUE(eventually([&] { return !peer.takeCommands().empty(); }));
    initialize({ "-nogui", "-ip", "127.0.0.1" });
    bePatient(true);
    EXPECT_EQ(PQ2_setOutputs(0, 1, 0, 0), PQ2_NO_CONNECTION);
    EXPECT_EQ(PQ2_getInputs(0, 8), 0u);
    PQ2_configure_SPT_PDO(0xF0, 0);

    ASSERT_EQ(PQ2_connect(nullptr), PQ2_OK);
    EXPECT_THAT(peer.takeCommands(), IsEmpty());
    const tsPDO_SPT& command = peer.memory().command;
    EXPECT_EQ(command.DRV[0].Control, eCTRL_CmdToggle);
    EXPECT_EQ(command.HDR.Control & ~ePCTRL_HeartBeat, ePCTRL_MoveOnMachineFaults);
    EXPECT_EQ(std::tuple(command.HDR.v_scale, command.HDR.PDO_SPT_DRV_DESEL_SET, command.HDR.Outputs[2]),
              std::tuple(70, 0xF0, 7u));

    PQ2_disconnect();
    u32 drives = 0;
    EXPECT_EQ(PQ2_readObject(0, 0x105, 0, 4, &drives), PQ2_NO_CONNECTION);
    EXPECT_EQ(PQ2_setVelocityScale(50), PQ2_NO_CONNECTION);
    EXPECT_EQ(PQ2_isFaulty(1), PQ2_NO_CONNECTION);
    connect();
    EXPECT_EQ(PQ2_doHoming(1), PQ2_OK);
}

TEST_F(Connecting, GoesOnTryingAfterItHasFailed)
{
    server.reset();
    initialize();
    EXPECT_EQ(PQ2_connect("127.0.0.1"), PQ2_NO_CONNECTION);
    EXPECT_THAT(PQ2_getLastMessageU8(), testing::EndsWith("eERR_NoConnection to PQ2"));
    EXPECT_EQ(PQ2_getInputs(0, 8), 1027u);
    startServer();
    EXPECT_TRUE(eventually([] { return PQ2_isFaulty(1) == 0; }));
}

TEST_F(Restart, ACodeIsClearedWhenItIsAcknowledged)
{
    EXPECT_EQ(peer.memory().command.DRV[0].Control, eCTRL_CmdToggle);
    EXPECT_EQ(peer.memory().command.DRV[1].Control, eCTRL_CmdToggle | eCMD_doMeander);
}

TEST_F(Restart, ACommandOutlastsALossOfTheNetwork)
{
    loseNetworkDuring(PQ2_waitCommandReady);
    EXPECT_TRUE(eventually([] { return PQ2_isCommandBusy(3) == 2; }));
    EXPECT_EQ(PQ2_getOutputs(0, 1), 1u);
}

TEST_F(Restart, AScaleThatWasntSentYetOutlastsALossOfTheNetwork)
{
    PQ2_setCycleTime(60000);
    letCyclesPass(100);
    EXPECT_EQ(PQ2_setVelocityScale(50), PQ2_OK);
    loseNetworkDuring(PQ2_waitCommandReady);
    EXPECT_TRUE(eventually([] { return PQ2_isCommandBusy(3) == 2; }));
    EXPECT_EQ(peer.memory().command.HDR.v_scale, 50);
}

TEST_F(Restart, AfterARegularEnd)
{
    peer.memory().valid = 0;
    EXPECT_EQ(PQ2_waitCommandReady(2), PQ2_NO_CONNECTION);
    EXPECT_EQ(PQ2_enableVoltage(4, 1), PQ2_NO_CONNECTION);
    peer.restart();
    peer.memory().valid = 1;
    expectReturnWithoutOldCommands();
}

TEST_F(Restart, AfterAKillThatTheServerDoesntNotice)
{
    bePatient(false);
    peer.dead = true;
    EXPECT_EQ(PQ2_enableVoltage(4, 1), PQ2_NO_CONNECTION);
    for (const QDeadlineTimer several(800); !several.hasExpired(); QThread::msleep(10)) // of its attempts
        ASSERT_EQ(PQ2_isCommandBusy(1), PQ2_NO_CONNECTION);
    peer.restart();
    expectReturnWithoutOldCommands();
}

TEST_F(Restart, BetweenTwoExchanges)
{
    pq2Data().cyclicThread.get()->changeHeader([&](tsPDO_SPT_HDR&) { peer.restart(); });
    EXPECT_EQ(PQ2_waitCommandReady(2), PQ2_NO_CONNECTION);
    expectReturnWithoutOldCommands();
}

TEST_F(Restart, FromEndToParametersWhileTheLibraryStandsStill)
{
    pq2Data().cyclicThread.get()->changeHeader([&](tsPDO_SPT_HDR&) {
        peer.restart();
        peer.parametrised = true;
        letCyclesPass(1200); // no real start is quicker
    });
    EXPECT_EQ(PQ2_waitCommandReady(2), PQ2_NO_CONNECTION);
    expectReturnWithoutOldCommands();
}

TEST_F(Restart, StandingStillAloneIsNoFailure)
{
    pq2Data().cyclicThread.get()->changeHeader([&](tsPDO_SPT_HDR& header) {
        header.Outputs[0] = 3;
        peer.changeCommands([](tsPDO_SPT& image) {
            image.DRV[1].Command = eCMD_doNothing;           // an acknowledgement
            image.HDR.Control |= ePCTRL_MoveOnMachineFaults; // an operator arms the machine stop
        });
        letCyclesPass(1200);
    });
    EXPECT_EQ(PQ2_setOutputs(2, 1, 1, 0), PQ2_OK);
    EXPECT_EQ(peer.memory().command.HDR.Outputs[0], 7u);
    EXPECT_TRUE(peer.memory().command.HDR.Control & ePCTRL_MoveOnMachineFaults);
}
