// The host's functions: what reaches the controller, and what comes back.
#include "LibraryTest.h"

#include <cmath>
#include <future>

using namespace NLxc40;
using testing::ElementsAre;
using Commands = Connected;

#define CALL(call) #call, [] { return int(call); }

TEST_F(Commands, EachFunctionSendsItsCodeAndParameters)
{
    peer.memory().resolution = 1000;
    const struct {
        const char* text;
        int (*call)();
        StagePeer::Command expected;
    } cases[] = {
        { CALL(PQ2_enableVoltage(2, 1)), { 1, 7 } },
        { CALL(PQ2_enableVoltage(4, 0)), { 2, 8 } },
        { CALL(PQ2_doHoming(8)), { 3, 1 } },
        { CALL(PQ2_resetFault(1)), { 0, 24 } },
        { CALL(PQ2_setJerk(1, 0.12346)), { 1, 9, 0, 1234 } },
        { CALL(PQ2_setAcceleration(1, 0.12346)), { 1, 4, 0, 1235 } },
        { CALL(PQ2_setTargetVelocity(1, 25)), { 1, 3, 0, 250000 } },
        { CALL(PQ2_setPositionLimits(1, -1.00009, 2)), { 1, 2, 0, -10000, 20000 } },
        { CALL(PQ2_setPositionWindow(1, 0.5, 10)), { 1, 10, 0, 5000, 20 } },
        { CALL(PQ2_setHomingOffset(1, -3)), { 1, 21, 0, -30000 } },
        { CALL(PQ2_goPosition(2, 12)), { 2, 5, 0, 120000 } },
        { CALL(PQ2_startPositioning(2, 1, 2)), { 2, 5, 0, 10000, 20000 } },
        { CALL(PQ2_goVector(0, 3, 1, 2)), { 0, 17, 3, 10000, 20000 } },
        { CALL(PQ2_startVector(0, 1, 3, 4)), { 0, 17, 1, 30000, 40000 } },
        { CALL(PQ2_startVectorV(1, 0, 1, 2, 3)), { 1, 17, 0, 10000, 20000, 30000 } },
        { CALL(PQ2_startMeanderCommand(1)), { 1, 41 } },
        { CALL(PQ2_startJumpCutCommand(1)), { 1, 43 } },
        { CALL(PQ2_startFocusControlCommand(2, 5, 0.25)), { 2, 35, 5, 0x31013001, 1, 2500 } },
        { CALL(PQ2_startCommandWithParams(4, 30, 1, INT32_MIN, 3, INT32_MAX)), { 2, 30, 1, INT32_MIN, 3, INT32_MAX } },
        { CALL(PQ2_start_Mode0_SetEncoderParameter(0, 0.5, 1.00006, -2)), { 0, 23, 0, 5000, 10001, -20000 } },
        { CALL(PQ2_start_Mode1_SetEncoderParameter(0, 1, 2, 3)), { 0, 23, 1, 1, 2, 3 } },
        { CALL(PQ2_start_Mode2_SetEncoderParameter(0, -2.5)), { 0, 23, 2, -3, -3 } },
        { CALL(PQ2_start_Mode3_SetEncoderParameter(0, 2.4)), { 0, 23, 3, 0, 2 } },
        { CALL(PQ2_start_Mode4_SetEncoderParameter(0, 9)), { 0, 23, 4, 9 } },
        { CALL(PQ2_start_Mode5_SetEncoderParameter(0, 1, 2, 3)), { 0, 23, 5, 1000000, 2000000, 3000000 } },
        { CALL(PQ2_start_Mode6_SetEncoderParameter(0, 1.5)), { 0, 23, 6, 15000 } },
        { CALL(PQ2_setEncEmulation(0, 0, 0.00024, 1, -1)), { 0, 23, 0, 2, 10000, -9999 } },
        { CALL(PQ2_setEncEmulation(0, 3, 1.9, 2.9, -3.9)), { 0, 23, 3, 1, 2, -3 } },
        { CALL(PQ2_setEncEmulation(0, 4, 7, 8, 9)), { 0, 23, 4, 7 } },
    };
    for (const auto& [text, call, expected] : cases) {
        EXPECT_EQ(call(), PQ2_OK) << text;
        EXPECT_EQ(PQ2_waitCommandReady(0xF), 0xF) << text;
        EXPECT_THAT(peer.takeCommands(), ElementsAre(expected)) << text;
    }
}

TEST_F(Commands, WhatIsRefusedIsNeverWritten)
{
    peer.hanging = true;
    ASSERT_EQ(PQ2_startPositioning(3, 1, 1), PQ2_OK);
    const tsPDO_SPT before = pq2Data().images.get().command;
    const struct {
        const char* text;
        int (*call)();
        int result;
    } cases[] = {
        { CALL(PQ2_goPosition(0, NAN)), 266 },
        { CALL(PQ2_goPosition(0, 214748.37)), 266 },
        { CALL(PQ2_startPositioningJL(0, 1, INFINITY)), 266 },
        { CALL(PQ2_startVector(0, 1, 0, -1e9)), 266 },
        { CALL(PQ2_setJerk(0, 0.05)), 266 },
        { CALL(PQ2_setTargetVelocity(0, 0.0001)), 266 },
        { CALL(PQ2_start_Mode5_SetEncoderParameter(0, 3000, 0, 0)), 266 },
        { CALL(PQ2_setEncEmulation(0, 256, 0, 0, 0)), 266 },
        { CALL(PQ2_getPosition(0, nullptr)), 266 },
        { CALL(PQ2_goPosition(3, 1)), 1 },
        { CALL(PQ2_goPositionJL(3, 1, 1)), 1 },
        { CALL(PQ2_goVector(0, 3, 1, 1)), 1 },
        { CALL(PQ2_doHoming(9)), 1 },
        { CALL(PQ2_startMeanderCommand(3)), 1030 },
        { CALL(PQ2_start_Mode4_SetEncoderParameter(3, 1)), 1030 },
        { CALL(PQ2_goVector(0, 256, 1, 1)), 326 },
        { CALL(PQ2_getError(4)), 326 },
        { CALL(PQ2_isCommandBusy(0x10)), 326 },
        { CALL(PQ2_isFaulty(0x8021)), 326 },
    };
    for (const auto& [text, call, result] : cases)
        EXPECT_EQ(call(), result) << text;
    EXPECT_STREQ(PQ2_getLastMessageU8(), "eERR_IllegalDriveNo [5 15 ]");
    EXPECT_EQ(std::memcmp(before.DRV, pq2Data().images.get().command.DRV, sizeof before.DRV), 0);
}

TEST_F(Commands, TheStatusTellsWhatTheDrivesDid)
{
    EXPECT_EQ(PQ2_enableVoltage(3, 1), PQ2_OK);
    EXPECT_EQ(PQ2_isTurnedOn(3), PQ2_OK);
    EXPECT_EQ(PQ2_isTurnedOn(7), PQ2_POWER_STAGE_OFF);
    peer.memory().status.DRV[1].result_1 = 11;
    peer.memory().status.DRV[1].result_2 = 22;
    EXPECT_EQ(PQ2_goPosition(1, -123.45), PQ2_OK);
    double position = 0;
    i32 results[2] = {};
    EXPECT_EQ(PQ2_getPosition(1, &position) | PQ2_getResult(1, results) | PQ2_getResult2(1, results + 1), PQ2_OK);
    EXPECT_EQ(position, -123.45);
    EXPECT_THAT(results, ElementsAre(11, 22));
    EXPECT_EQ(PQ2_isInPosition(0xF), PQ2_OK);

    peer.fail(2, 336);
    EXPECT_EQ(PQ2_doHoming(5), 1);
    const std::string failure = "PQ2_doHoming(). could not not calibrate drives [b'101], result:  Drive[2] has fault "
                                "'eERR_EmergencyStop'";
    EXPECT_EQ(PQ2_getLastMessageU8(), failure);
    EXPECT_EQ(takeErrors(), failure);
    EXPECT_EQ(PQ2_isCalibrated(1), PQ2_OK);
    EXPECT_EQ(PQ2_isCalibrated(3), PQ2_NOT_CALIBRATED);
    EXPECT_EQ(PQ2_isInPosition(4), PQ2_NOT_IN_POSITION);
    EXPECT_EQ(PQ2_waitCommandReady(7), 3);
    EXPECT_EQ(PQ2_startPositioningJL(2, 1, 1), 336);
    EXPECT_EQ(PQ2_goPosition(2, 1), 336);
    EXPECT_EQ(PQ2_goVector(2, 0, 1, 1), 336);
    EXPECT_EQ(PQ2_resetFault(4), PQ2_OK);
    EXPECT_EQ(PQ2_isFaulty(0xF), 0);
}

TEST_F(Commands, ARunningPositioningIsSteeredAndCancelledWhileAnotherThreadWaitsForIt)
{
    auto waiting = std::async(std::launch::async, PQ2_goPositionJL, 1, 10.0, 5.0);
    const auto reaches = [](double target) {
        return eventually([&] { return pq2Data().actualPosition(1) == target; });
    };
    EXPECT_TRUE(reaches(10));
    EXPECT_EQ(PQ2_startPositioningJL(1, 20, 5), PQ2_OK);
    EXPECT_TRUE(reaches(20));
    EXPECT_EQ(PQ2_isCommandBusy(0xF), 2);
    EXPECT_EQ(PQ2_stopJumpCutCommand(1), PQ2_OK);
    EXPECT_EQ(waiting.get(), PQ2_OK);
    EXPECT_THAT(peer.takeCommands(), ElementsAre(StagePeer::Command { 1, 27, 0, 100000, 50000 }));
}

TEST_F(Commands, NoThreadOverwritesWhatAnotherHasSent)
{
    const std::pair<int (*)(), int (*)()> rivals[] = {
        { [] { return PQ2_goPosition(1, 1); }, [] { return PQ2_goPosition(1, 2); } },
        { [] { return PQ2_enableVoltage(2, 0); }, [] { return PQ2_setTargetVelocity(1, 10); } },
        { [] { return PQ2_startVector(0, 1, 3, 3); }, [] { return PQ2_goPosition(1, 2); } },
    };
    for (int i = 0; i < 300; ++i) {
        const auto [first, second] = rivals[i % std::size(rivals)];
        auto inAnotherThread = std::async(std::launch::async, first);
        const int results[] = { second(), inAnotherThread.get() };
        EXPECT_EQ(PQ2_waitCommandReady(3), 3);
        EXPECT_EQ(peer.takeCommands().size(), size_t(std::count(results, results + 2, PQ2_OK)));
        EXPECT_THAT(results, testing::Each(testing::AnyOf(PQ2_OK, PQ2_PENDING)));
    }
}

TEST_F(Commands, ACancelIsNeverOverwrittenByAStart)
{
    for (int i = 0; i < 100; ++i) {
        ASSERT_EQ(PQ2_startPositioningJL(1, 5, 5), PQ2_OK);
        auto cancel = std::async(std::launch::async, PQ2_cancelCommand, 2);
        while (cancel.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            PQ2_startPositioningJL(1, 6, 5);
        ASSERT_EQ(cancel.get(), PQ2_OK);
        ASSERT_EQ(PQ2_cancelCommand(2), PQ2_OK);
    }
}

TEST_F(Commands, EachCancelOfADriveAtRestReachesTheControllerHoweverLongTheCycle)
{
    PQ2_setCycleTime(3000);
    for (u32 i = 1; i <= 300; ++i) {
        ASSERT_EQ(PQ2_cancelCommand(2), PQ2_OK);
        ASSERT_EQ(peer.cancels, i);
    }
}

TEST_F(Commands, AnEarlierErrorDoesntCountWhileAJobRuns)
{
    const std::pair<const char*, int (*)()> jobs[] = {
        { CALL(PQ2_startJumpCutCommand(1)) },
        { CALL(PQ2_startFocusControlCommand(1, 5, 0.25)) },
    };
    for (const auto& [text, start] : jobs) {
        SCOPED_TRACE(text);
        peer.hanging = true;
        peer.showRefusal(1, 339);
        ASSERT_TRUE(eventually([] { return PQ2_getError(1) == 339; }));
        EXPECT_EQ(start(), PQ2_OK);
        EXPECT_EQ(PQ2_isCommandBusy(2), 2);
        EXPECT_EQ(PQ2_cancelCommand(2), PQ2_OK);

        peer.hanging = false;
        peer.fail(1, 336);
        ASSERT_TRUE(eventually([] { return PQ2_getError(1) == 336; }));
        EXPECT_EQ(start(), 1);
        EXPECT_EQ(PQ2_resetFault(2), PQ2_OK);
    }
}

TEST_F(Commands, AnEarlierErrorDoesntCountOnTheWayWhenTheNetworkWasLostThere)
{
    peer.hanging = true;
    peer.showRefusal(1, 339);
    ASSERT_TRUE(eventually([] { return PQ2_getError(1) == 339; }));
    ASSERT_EQ(PQ2_startVector(0, 1, 5, 5), PQ2_OK);
    loseNetworkDuring(PQ2_waitPosition);
    ASSERT_TRUE(eventually([] { return PQ2_isCommandBusy(1) == 1; }));
    peer.step = 100;
    peer.hanging = false;
    EXPECT_EQ(PQ2_waitPosition(2), PQ2_OK);
    EXPECT_NEAR(peer.position(1), 50000, StagePeer::mcWindow);
}

TEST_F(Commands, AVectorIsDoneWhenItsAxesRingAndNotWhenOneHasStoppedShort)
{
    ASSERT_EQ(PQ2_enableVoltage(3, 1) | PQ2_doHoming(3), PQ2_OK);
    peer.ringing = 100;
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(PQ2_goVector(0, 1, i % 2, i % 2), PQ2_OK);
    peer.ringing = 0;

    peer.setPositionFactor(10);
    peer.obstacle = 50000 - 5 * StagePeer::mcWindow;
    auto vector = std::async(std::launch::async, PQ2_goVector, 1, 0, 5.0, 5.0);
    ASSERT_TRUE(eventually([&] { return pq2Data().images.get().status.DRV[1].s_actual == peer.obstacle; }));
    EXPECT_EQ(PQ2_cancelCommand(2), PQ2_OK);
    EXPECT_EQ(vector.get(), PQ2_NOT_IN_POSITION);
}

TEST_F(Commands, StepsFromWhereADriveStandsLeadThereAndBack)
{
    for (const double step : { 0.1, -0.1 }) {
        for (int i = 0; i < 100; ++i) {
            double position = 0;
            EXPECT_EQ(PQ2_getPosition(1, &position) | PQ2_goPosition(1, position + step), PQ2_OK);
        }
        EXPECT_EQ(pq2Data().images.get().status.DRV[1].s_actual, step > 0 ? 100000 : 0);
    }
}

TEST_F(Commands, InputsOutputsAndScalesAreBitsAndBytesOfTheHeader)
{
    peer.memory().status.HDR.Inputs[0] = 0x87654321;
    peer.memory().status.HDR.Inputs[1] = 0x0000000F;
    EXPECT_EQ(PQ2_getInputs(0, 32), 0x87654321u);
    EXPECT_EQ(PQ2_getInputs(28, 6), 0x38u);
    EXPECT_EQ(PQ2_getInputs(64, 1), 0u);

    PQ2_setVelocityScale(10);
    PQ2_setVelocityScale(9);
    PQ2_setAccelerationScale(120);
    PQ2_setAccelerationScale(121);
    PQ2_setJerkScale(50);
    EXPECT_EQ(PQ2_setOutputs(24, 16, 0xFFFF, 0), PQ2_OK);
    EXPECT_EQ(PQ2_setOutputs(30, 3, 0xFFFFFFF2, 1), PQ2_OK); // more bits than were asked for
    EXPECT_EQ(PQ2_setOutputs(-1, 1, 1, 0), PQ2_WRONG_VALUE);
    const tsPDO_SPT_HDR header = peer.memory().command.HDR;
    EXPECT_THAT(header.Outputs, ElementsAre(0xBF000000, 0xFE, 0));
    EXPECT_EQ(std::tuple(header.v_scale, header.a_scale, header.j_scale), std::tuple(10, 120, 50));
    EXPECT_TRUE(eventually([] { return PQ2_getOutputs(24, 16) == 0xFEBF; }));
}

TEST_F(Commands, ParameterBlocksTravelWhole)
{
    StagePeer::SMemory& memory = peer.memory();
    const struct {
        int (*set)(u16, const void*);
        int (*get)(u16, void*);
        const void* place;
        size_t size;
    } blocks[] = {
        { PQ2_setExposureParameter, PQ2_getExposureParameter, &memory.exposure, 64 },
        { PQ2_setProfileParameter, PQ2_getProfileParameter, &memory.profile, 56 },
        { PQ2_setTriggerParameter, PQ2_getTriggerParameter, &memory.trigger, 80 },
        { PQ2_setMeanderParameter, PQ2_getMeanderParameter, &memory.parameters, 64 },
    };
    char filling = 'a';
    for (const auto& [set, get, place, size] : blocks) {
        const std::string written(size, ++filling);
        std::string read(size, ' ');
        EXPECT_EQ(set(1, written.data()), PQ2_OUT_OF_LIMITS);
        EXPECT_EQ(get(1, read.data()), PQ2_OUT_OF_LIMITS);
        EXPECT_EQ(set(0, written.data()) | get(0, read.data()), PQ2_OK);
        EXPECT_EQ(std::string(static_cast<const char*>(place), size), written);
        EXPECT_EQ(read, written);
    }

    u16 flags = 0;
    EXPECT_EQ(PQ2_setFocusControlFlags(0x123) | PQ2_getFocusControlFlags(&flags), PQ2_OK);
    EXPECT_EQ(memory.focusFlags, 0x123);
    EXPECT_EQ(flags, 0x123);
    EXPECT_EQ(PQ2_readObject(0, 0x7777, 0, 2, &flags), PQ2_NO_CONNECTION);
}

TEST_F(Commands, TheWindowIsToldTheWorkingAreaOfTheMeandersDrives)
{
    StagePeer::SMemory& memory = peer.memory();
    memory.parameters.ME_ID_X = 2;
    memory.parameters.ME_ID_Y = 3;
    memory.exposure.ME_NO_TOTAL = 7;
    memory.limits[2][0] = -50000 * (1LL << 32);
    memory.limits[2][1] = 3000000 * (1LL << 32) + 99;
    EXPECT_EQ(PQ2_adaptGui(0), PQ2_OK);
    EXPECT_FALSE(pq2Data().replotRequest.get()); // there is no window

    pq2Data().guiActive = true;
    EXPECT_EQ(PQ2_adaptGui(1), PQ2_OUT_OF_LIMITS);
    EXPECT_EQ(PQ2_adaptGui(0), PQ2_OK);
    const SMachineView view = pq2Data().replotRequest.set({}).value();
    EXPECT_EQ(view.area, QRectF(-5, -10, 305, 210));
    peer.setPositionFactor(10);
    EXPECT_EQ(PQ2_adaptGui(0), PQ2_OK);
    EXPECT_EQ(pq2Data().replotRequest.set({}).value().area, QRectF(-0.5, -10, 30.5, 210));
    EXPECT_TRUE(view.alongY && view.meander.ME_NO_TOTAL == 7);
    EXPECT_THAT(pq2Data().axisSubDevices.get(), ElementsAre(2, 3));
}
