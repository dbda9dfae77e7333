// The commands that need the EtherCAT bus: single entries, and the focus control on the simulated sensor.
#include "CECatMaster.h"
#include "SimulatedStage.h"
#include "mathematics.h"
#include "z7tEtherCatBus.h"

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;

struct StageOnBus : SimulatedStage {
    void SetUp() override
    {
        start({ "-ec" });
        ASSERT_TRUE(host.waitUntil([] { return piCECatMaster->getState() == NECatMaster::eECM_Operating; }));
    }
};

struct FocusControl : StageOnBus {
    static constexpr int mcZ = 2;
    static constexpr i32 cStart = 50 * mm; // of the axis

    void SetUp() override
    {
        StageOnBus::SetUp();
        home({ mcZ });
        ASSERT_EQ(host.run(mcZ, eCMD_goPosition, { 0, 10 * mm }), 0u);
        surfaceAt(0);
    }

    // Both from the start.
    void surfaceAt(i32 height)
    {
        ethercat_panel().focusPosition = cStart + height;
        host.wait(0.2);
    }
    static i32 height() { return Machine::axis(mcZ).position - cStart; }
    bool isSuppressed() const { return (host.in.DRV[mcZ].result_2 & 1) != 0; }
};

} // namespace

TEST_F(SimulatedStage, HasNoBusCommandsWithoutTheMaster)
{
    start();
    for (const u8 code : { eCMD_doFocusControl, eCMD_getECatObject, eCMD_setECatObject })
        EXPECT_EQ(host.run(0, code), 281u) << +code;
}

TEST_F(StageOnBus, ReadsEntriesAndWritesThemWithoutTouchingTheirNeighbours)
{
    ethercat_panel().slaves[1].inputs[0] = static_cast<u32>(-4711);
    host.wait(0.01);
    EXPECT_EQ(host.run(0, eCMD_getECatObject, { 1, 0x6000, 1 }), 0u);
    EXPECT_EQ(host.in.DRV[0].result_1, -4711);
    for (const u8 code : { eCMD_getECatObject, eCMD_setECatObject, eCMD_doFocusControl })
        EXPECT_EQ(host.run(0, code, { 1, 0x6000, 9 }), eERR_ObjectNotFound) << +code;

    const struct {
        u8 slave;
        i32 subIndex, value;
        u32 arrives;
    } writes[] = {
        { 1, 2, 0x1234, 0x1234 }, { 1, 1, -1, 0xFFFF },                  // fetched from their staged place
        { 3, 4, 1, 1 },           { 3, 3, 2, 0 },       { 3, 2, -1, 1 }, // bits that aren't
        { 7, 3, 0x1A5, 0xA5 },    { 7, 2, 0, 0 },       { 7, 1, 1, 1 },
    };
    for (const auto& w : writes)
        EXPECT_EQ(host.run(0, eCMD_setECatObject, { w.slave, 0x7000, w.subIndex, w.value }), 0u);
    host.wait(0.01);
    for (const auto& w : writes)
        EXPECT_EQ(ethercat_panel().slaves[w.slave].outputs[w.subIndex - 1], w.arrives) << &w - writes;
}

TEST_F(StageOnBus, ReadsAnEntryWithoutItsNeighbours)
{
    const struct {
        u8 slave;
        i32 subIndex;
        int input;
        i32 value;
    } reads[] = {
        { 4, 17, 7, -5 }, // the others have no sign
        { 4, 1, 0, 0 },          { 4, 2, 1, 1 },           { 6, 1, 0, 15 },  { 6, 2, 1, 128 },
        { 6, 3, 2, 16'777'211 }, { 6, 4, 3, 210'305'019 }, { 7, 1, 0, 255 },
    };
    for (const auto& r : reads)
        ethercat_panel().slaves[r.slave].inputs[r.input] = static_cast<u32>(r.value);
    host.wait(0.01);
    for (const auto& r : reads) {
        EXPECT_EQ(host.run(0, eCMD_getECatObject, { r.slave, 0x6000, r.subIndex }), 0u);
        EXPECT_EQ(host.in.DRV[0].result_1, r.value) << &r - reads;
    }
}

TEST_F(StageOnBus, NeitherReadsNorWritesWhileSomethingIsMissing)
{
    SEtherCatPanel& bus = ethercat_panel();
    bus.slaves[1].inputs[0] = 4711;
    for (std::atomic<u32>* missing : { &bus.linkIsDown, &bus.slaves[1].isPulled }) {
        *missing = 1;
        host.wait(0.1);
        EXPECT_EQ(host.run(0, eCMD_getECatObject, { 1, 0x6000, 1 }), eERR_EtherCatInactive);
        EXPECT_EQ(host.run(0, eCMD_setECatObject, { 1, 0x7000, 1, 5 }), eERR_EtherCatInactive);
        *missing = 0;
        ASSERT_TRUE(host.waitUntil([] { return piCECatMaster->getState() == NECatMaster::eECM_Operating; }));
        host.wait(0.1);
        EXPECT_EQ(bus.slaves[1].outputs[0], 0u);
        EXPECT_EQ(host.run(0, eCMD_getECatObject, { 1, 0x6000, 1 }), 0u);
        EXPECT_EQ(host.in.DRV[0].result_1, 4711);
    }
}

TEST_F(FocusControl, FollowsTheSurfaceWithinItsWindow)
{
    ASSERT_EQ(host.run(mcZ, eCMD_doFocusControlLimits, { 0, -1'000'000, 1'000'000 }), 0u);
    host.start(mcZ, eCMD_doFocusControl);
    for (const i32 surface : { 5000, 5020, 4990, -9000 }) { // positionings, and steps of the set point
        surfaceAt(surface);
        EXPECT_NEAR(height(), surface, 2);
        EXPECT_FALSE(isSuppressed());
    }
    EXPECT_NEAR(static_cast<i32>(ethercat_panel().slaves[0].outputs[0]), -100 * (10 * mm - 9000), 200);

    surfaceAt(-11'000);
    EXPECT_NEAR(height(), -9000, 2);
    EXPECT_TRUE(isSuppressed());
    EXPECT_NEAR(host.in.DRV[mcZ].result_1, 200'000, 200);
    surfaceAt(0);
    EXPECT_NEAR(height(), 0, 2);

    EXPECT_EQ(host.cancel(mcZ), 0u);
    EXPECT_TRUE(host.waitFor(mcZ, eFLG_S_Arc, 0.1));
}

TEST_F(FocusControl, StandsStillWhenOnlyTheNeighbourOfItsSensorChanges)
{
    host.start(mcZ, eCMD_doFocusControl, { 6, 0x7000'6000, 1 });
    for (const u32 neighbour : { 1, 0x7F }) {
        ethercat_panel().slaves[6].inputs[1] = neighbour;
        host.wait(0.2);
        EXPECT_EQ(height(), 0) << neighbour;
    }
    EXPECT_TRUE(host.isPending(mcZ));
}

TEST_F(FocusControl, GoesTheRightWayWithASensorWithoutASign)
{
    ethercat_panel().slaves[7].inputs[0] = 200; // of 10 nm
    host.start(mcZ, eCMD_doFocusControl, { 7, 0x7000'6000, 1 });
    host.wait(0.2);
    EXPECT_EQ(height(), 20);
}

TEST_F(FocusControl, InterpolatesWithoutAJumpAndStandsWhileItIsHeldBack)
{
    constexpr u32 cEnableInput = 1 << 5;
    block().FOCUS_DEBUG = eFD_BN_EnableInterpolation | eFD_BN_EnableVelCompensation | eFD_BN_UseEnableInput;
    const auto toggleHoldBack = [&](int way) {
        if (way == 0)
            board_panel().inputs[0] ^= cEnableInput;
        else if (way == 1)
            host.out.DRV[mcZ].Control ^= eCTRL_CmdDisable;
        else
            block().FOCUS_DEBUG ^= eFD_BN_DisablePositioning;
        host.wait(0.05);
    };
    board_panel().inputs[0] = cEnableInput;
    surfaceAt(10'000);
    host.start(mcZ, eCMD_doFocusControl);
    for (int way = 0; way < 3; ++way) {
        surfaceAt(10'000);
        EXPECT_NEAR(height(), 10'000, 30) << way;
        toggleHoldBack(way);
        surfaceAt(-10'000);
        toggleHoldBack(way); // and the sensor shows nothing new
        EXPECT_NEAR(height(), 10'000, 30) << way;
        surfaceAt(10'020);
    }
    EXPECT_TRUE(host.isPending(mcZ));
}

TEST_F(FocusControl, NeitherBeginsTheWayToItsStartInAMachineStopNorGoesOnWithIt)
{
    block().FOCUS_DEBUG = eFD_BN_PositioningOnly;
    InitPar[mcZ].FaultReactionCode = eFR_Stop;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    ASSERT_EQ(host.run(0, eCMD_doArc), eERR_WrongCommand); // any error stops the machine
    EXPECT_EQ(host.run(mcZ, eCMD_doFocusControl, { 0, 0, 0, 100 * mm }), eERR_MachineStop);
    EXPECT_EQ(height(), 0);

    host.write(0, eCMD_FaultReset);
    ASSERT_EQ(host.run(mcZ, eCMD_FaultReset), 0u);
    host.start(mcZ, eCMD_doFocusControl, { 0, 0, 0, 100 * mm });
    ASSERT_TRUE(host.waitUntil([] { return height() > 20 * mm; }));
    ASSERT_EQ(host.run(0, eCMD_doArc), eERR_WrongCommand);
    EXPECT_EQ(host.result(mcZ), eERR_MachineStop);
    EXPECT_LT(height(), 30 * mm);
}

TEST_F(FocusControl, HeedsEveryShortStopButOneOnAWayThatRunsOnToItsEnd)
{
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    const auto stopShortly = [&] {
        ASSERT_EQ(host.run(0, eCMD_doArc), eERR_WrongCommand);
        ASSERT_EQ(host.run(0, eCMD_FaultReset), 0u);
    };
    block().FOCUS_DEBUG = eFD_BN_PositioningOnly;
    host.start(mcZ, eCMD_doFocusControl, { 0, 0, 0, 100 * mm });
    ASSERT_TRUE(host.waitUntil([] { return height() > 20 * mm; }));
    stopShortly();
    host.wait(5);
    EXPECT_TRUE(host.isPending(mcZ)) << host.error(mcZ);
    EXPECT_EQ(height(), 90 * mm);

    block().FOCUS_DEBUG = eFD_BN_EnableDelay; // it looks every 150 ms
    host.wait(0.2);
    stopShortly();
    EXPECT_EQ(host.result(mcZ, 1), eERR_MachineStop);
}

TEST_F(FocusControl, StandsAfterEveryMeanderThatHasSwitchedItOn)
{
    constexpr u32 cEnable = 1 << 5; // the output, wired to the input
    const auto isOn = [] { return (board_panel().outputs[0] & cEnable) != 0; };
    home({ 0, 1 });
    block().FOCUS_DEBUG = eFD_BN_UseEnableInput;
    block().ME.ME_PA.ME_CTRL_FLAGS = 0;
    block().ME.ME_PG.ME_VEL_Y = 10; // it ends within the frame of its line
    block().ME.ME_EX = { 0, 10, 0, 15, 1, 1, 1, 0, {} };
    host.start(mcZ, eCMD_doFocusControl);
    for (const u32 end : std::vector<u32> { eERR_None, eERR_CommandCanceled, 26 }) {
        host.start(0, eCMD_doMeander);
        ASSERT_TRUE(host.waitUntil(isOn));
        if (end == 26)
            Machine::axis(0).raiseFault = 26;
        EXPECT_EQ(end == eERR_CommandCanceled ? host.cancel(0) : host.result(0), end);

        board_panel().inputs[0] = board_panel().outputs[0] & cEnable;
        surfaceAt(mm);
        EXPECT_EQ(height(), 0) << "after " << end;
        surfaceAt(0);
    }
}

TEST_F(FocusControl, FindsTheSurfaceWhenAnIncrementIsNoWholeNumberOfNanometres)
{
    InitPar[mcZ].p_factor = 8;
    block().FOCUS_PH_SCALE = -1; // a unit of the sensor is a tenth of an increment
    host.start(mcZ, eCMD_doFocusControl);
    surfaceAt(500);
    EXPECT_NEAR(height(), 500, 2);
}

TEST_F(FocusControl, BeginsAtItsStartAndTakesItsTimeOrOnlyPositions)
{
    const auto followsAfter = [&](i32 surface) { // in cycles
        int cycles = 0;
        ethercat_panel().focusPosition = cStart + surface;
        EXPECT_TRUE(host.waitUntil([&] { return ++cycles, height() == surface; }, 1));
        return cycles;
    };
    for (const u16 option : { eFD_BN_PositioningOnly, eFD_BN_EnableDelay }) {
        const i32 start = option == eFD_BN_EnableDelay ? 20 * mm : 10 * mm; // beyond the window of the one before
        block().FOCUS_DEBUG = option;
        surfaceAt(start);
        host.start(mcZ, eCMD_doFocusControl, { 0, 0, 0, 10 * mm + start });
        host.wait(1);
        followsAfter(start + 20);
        EXPECT_GT(followsAfter(start + 60), option == eFD_BN_EnableDelay ? 280 : 0);
        EXPECT_EQ(wholeIncrements(Machine::drive(mcZ).pg_s_dest) == 10 * mm + start + 60,
                  option == eFD_BN_PositioningOnly);
        EXPECT_EQ(host.cancel(mcZ), 0u);
    }
}

TEST_F(FocusControl, TakesTheLimitsOfTheDriveInPlaceOfItsWindow)
{
    block().FOCUS_DEBUG = eFD_BN_DisablePositionLimits;
    ASSERT_EQ(host.run(mcZ, eCMD_setPositionLimits, { 0, 0, 14 * mm }), 0u);
    host.start(mcZ, eCMD_doFocusControl);
    for (const i32 surface : { 3 * mm, 5 * mm }) {
        surfaceAt(surface);
        EXPECT_EQ(height(), 3 * mm);
        EXPECT_EQ(isSuppressed(), surface == 5 * mm);
    }
}

TEST_F(FocusControl, EndsWhenItCannotWork)
{
    EXPECT_EQ(host.run(0, eCMD_doFocusControl), eERR_NotOperationEnabled);
    block().FOCUS_POS_SCALE = 0; // every target would be 0
    EXPECT_EQ(host.run(mcZ, eCMD_doFocusControl), eERR_ParameterError);
    block().FOCUS_POS_SCALE = -1;

    host.start(mcZ, eCMD_doFocusControl, { 0, 0x3101'3001, 1 });
    surfaceAt(100);
    ethercat_panel().linkIsDown = 1;
    EXPECT_EQ(host.result(mcZ), eERR_EtherCatInactive);
}
