// Meanders through the mailbox, on the simulated drives. Drive 0 is Y and drive 1 is X, unless a test says otherwise.
#include "SimulatedStage.h"

#include "encoderobjects.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>

using namespace NLxc40;
using namespace NMeander;

namespace {

constexpr int cY = 0, cX = 1;

struct Meander : SimulatedStage {
    void SetUp() override
    {
        start();
        record().ME_PA.ME_CTRL_FLAGS = 0;
    }

    static tsMeander& record() { return block().ME; }
    static bool isFocusOn() { return (board_panel().outputs[0] >> 5 & 1) != 0; }

    double millimetres(int drive) const { return static_cast<double>(host.position(drive)) / cMillimetre; }
    int line(int y = cY) const { return host.in.DRV[y].result_2 & 0xFFFF; }

    static u32 pixels() { return Machine::axis(cY).objects[414] - Machine::axis(cY).objects[415]; }

    void expectAt(double x, double y)
    {
        EXPECT_TRUE(host.waitFor(cX, eFLG_S_Arc, 1));
        EXPECT_TRUE(host.waitFor(cY, eFLG_S_Arc, 1));
        EXPECT_NEAR(millimetres(cX), x, 0.0002);
        EXPECT_NEAR(millimetres(cY), y, 0.0002);
    }

    void startAndReach(int number, double y)
    {
        host.start(cY, eCMD_doMeander);
        ASSERT_TRUE(host.waitUntil([&] { return line() == number && std::fabs(millimetres(cY) - y) < 0.1; }));
    }

    // Runs to the end, and calls `look` in every cycle.
    template<typename Look>
    u32 watch(Look look)
    {
        host.start(cY, eCMD_doMeander);
        host.waitUntil([&] { return look(), !host.isPending(cY); });
        return host.result(cY, 0);
    }
};

} // namespace

TEST_F(Meander, HomesRunsItsLinesParksAndSwitchesOff)
{
    record().ME_PA.ME_CTRL_FLAGS = eEnDrives | eME_BN_CTRL_UseParkPosition;
    record().ME_PA.ME_S_PARK_Y = 5;
    record().ME_PA.ME_S_PARK_X = 7;
    std::map<std::pair<int, i32>, int> cyclesOn; // line and X, while Y is over the area
    ASSERT_EQ(watch([&] {
                  if (line() != 0 && millimetres(cY) > 40.05 && millimetres(cY) < 139.95)
                      ++cyclesOn[{ line(), std::lround(millimetres(cX) * 1000) }];
              }),
              0u);

    const i32 expected[] = { 0, 10'000, 30'000, 40'000 }; // µm
    ASSERT_EQ(cyclesOn.size(), 4u);
    for (int number = 1; number <= 4; ++number)
        EXPECT_NEAR((cyclesOn[{ number, expected[number - 1] }]), 999, 1) << "line " << number;
    host.wait(0.1);
    EXPECT_NEAR(millimetres(cX), 5, 0.0002);
    EXPECT_NEAR(millimetres(cY), 7, 0.0002);
    EXPECT_FALSE(host.has(cX, eFLG_On) || host.has(cY, eFLG_On));
    EXPECT_EQ(host.in.DRV[cY].result_2, 0);

    record().ME_EX.ME_NO_TOTAL = 0;
    EXPECT_EQ(host.run(cY, eCMD_doMeander), 0u) << "homed drives are only switched on";
}

TEST_F(Meander, HomesDrivesThatMayNotStandAt0ToTheirParkPosition)
{
    for (const u16 drive : { cX, cY }) {
        TG::getDriveInitDataPointer(drive)->cal_ReferenceOffset = 6 * cMillimetre * cIncrement;
        Machine::drive(drive).LowerPositionLimit = 5 * cMillimetre * cIncrement;
        Machine::drive(drive).ParkPosition = 10 * cMillimetre * cIncrement;
    }
    record().ME_PA.ME_CTRL_FLAGS = eEnDrives;
    record().ME_EX = { 20, 60, 20, 70, 5, 5, 2, 0, {} };
    EXPECT_EQ(host.run(cY, eCMD_doMeander), 0u);
}

TEST_F(Meander, SetsTheEncoderUpAndStillBeginsAtItsStart)
{
    home({ cX, cY });
    record().ME_PA.ME_CTRL_FLAGS = eEnEncoderFct;
    record().ME_EX.ME_NO_TOTAL = 3;
    record().ME_EX.ME_WIDTH_X1 = record().ME_EX.ME_WIDTH_X2 = -4;
    const auto control = [] { return Machine::axis(cY).objects[eVX2_EncoderControl] & ~u32 { InitPar[cY].EncConfig }; };
    startAndReach(2, 100);
    EXPECT_EQ(control(), 0xC0u);
    EXPECT_EQ(InitPar[cY].EncPixelPm, 10'000'000);
    EXPECT_EQ(InitPar[cY].EncAreaStart >> 32, 40 * cMillimetre);
    EXPECT_EQ(InitPar[cY].EncAreaEnd >> 32, 140 * cMillimetre);
    record().ME_OUT.ME_DIR_REQUEST = 1;
    EXPECT_TRUE(host.waitUntil([&] { return control() == 0x42; }, 0.1));

    ASSERT_EQ(host.result(cY), 0u);
    EXPECT_EQ(control(), 0xC6u);
    expectAt(-8, 40 - 21.02 + 100 + 2 * 21.01875);
}

TEST_F(Meander, GivesALineItsPixelsHoweverItIsTurned)
{
    home({ cX, cY });
    record().ME_PA.ME_CTRL_FLAGS = eEnEncoderFct | eRotate;
    record().ME_EX = { 0, 40, 6, 48, 5, 5, 2, 0, {} }; // the second line begins 3 mm lower
    for (const double velocity : { 100, 5 }) {         // and so does the run-up of the first, or not
        record().ME_PG.ME_VEL_Y = velocity;
        ASSERT_EQ(host.run(cY, eCMD_doMeander), 0u);
        EXPECT_EQ(InitPar[cY].EncAreaStart >> 32, 40 * cMillimetre);
        EXPECT_EQ(pixels(), 1000u);
    }
}

TEST_F(Meander, GivesALineItsPixelsAlsoWhereTheirSizeIsRounded)
{
    home({ cX, cY });
    record().ME_PA.ME_CTRL_FLAGS = eEnEncoderFct;
    record().ME_EX.ME_NO_TOTAL = 1;
    record().ME_TR.ME_PIXEL_SIZE = 25.4 / 7200; // 3527.8 nm, and this drive counts whole ones
    ASSERT_EQ(host.run(cY, eCMD_doMeander), 0u);
    EXPECT_EQ(record().ME_TR.ME_PIXEL_COUNT + 0, 28'346u);
    EXPECT_EQ(pixels(), 28'346u);
}

TEST_F(Meander, GivesEveryCopyOfARasterTheSamePixels)
{
    home({ cX, cY });
    record().ME_PA.ME_CTRL_FLAGS = eEnEncoderFct;
    const auto run = [&](double length, u32 inDrive, u32 shown) {
        record().ME_EX = { 0, 40, 0, 40 + length, 1, 1, 1, 0, {} };
        ASSERT_EQ(host.run(cY, eCMD_doMeander), 0u);
        EXPECT_EQ(pixels(), inDrive);
        EXPECT_EQ(record().ME_ACT.ME_N_PIXEL_EXPOSURE + 0, shown);
    };
    for (int copy = 0; copy < 3; ++copy)
        run(5.267, 527, 527);
    run(3.004, 300, 300);
    record().ME_TR.ME_PIXEL_COUNT = 500; // the host's
    for (int copy = 0; copy < 3; ++copy)
        run(5.267, 526, 500);
}

TEST_F(Meander, EnablesTheFocusAtP0AndOverTheArea)
{
    home({ cX, cY });
    record().ME_PA.ME_CTRL_FLAGS = eEnFocus;
    record().ME_PA.ME_FOCUS_TIME = 0.05;
    record().ME_PG.ME_VEL_X = 5; // Y has to pause in its turns
    record().ME_EX.ME_NO_TOTAL = 2;
    int cyclesAtP0 = 0, lastLine = 0;
    double low = 1000, high = 0;
    ASSERT_EQ(watch([&] {
                  lastLine = std::max(lastLine, line());
                  if (!isFocusOn())
                      return;
                  cyclesAtP0 += line() == 0;
                  low = std::min(low, millimetres(cY));
                  high = std::max(high, millimetres(cY));
              }),
              0u);
    EXPECT_NEAR(cyclesAtP0, 200, 3);
    EXPECT_NEAR(low, 39, 0.4); // the actual position is some cycles old
    EXPECT_NEAR(high, 141, 0.4);
    EXPECT_EQ(lastLine, 2);
    expectAt(10, -1);

    record().ME_PA.ME_FOCUS_TIME = 100;
    host.start(cY, eCMD_doMeander);
    ASSERT_TRUE(host.waitUntil(isFocusOn));
    EXPECT_EQ(host.cancel(cY), eERR_CommandCanceled);
    EXPECT_TRUE(host.waitUntil([] { return !isFocusOn(); }, 0.01));
}

TEST_F(Meander, BrakesAtOnceInItsDirectionOfTravelWhenCancelled)
{
    home({ cX, cY });
    record().ME_EX = { 0, 140, 20, 40, 1, 1, 4, 0, {} }; // mirrored and sheared: both drives differ from the meander
    startAndReach(1, 120);
    host.out.DRV[cY].Command = eCMD_cancelCommand;
    host.wait(0.01);
    EXPECT_EQ(Machine::drive(cY).sg_function, TG::SG_STATE_Stop);
    EXPECT_EQ(host.result(cY), eERR_CommandCanceled);
    EXPECT_LT(millimetres(cY), 119);
    EXPECT_GT(millimetres(cX), 4.1);
    expectAt(millimetres(cX), millimetres(cY));

    EXPECT_EQ(host.run(cY, eCMD_FaultReset), 0u);
    host.start(cY, eCMD_doMeander);
    host.wait(0.1);
    EXPECT_EQ(host.cancel(cY), eERR_CommandCanceled) << "on the way to the start";
    EXPECT_EQ(Machine::drive(cY).sg_v_out + 0, 0);
    EXPECT_EQ(host.run(cY, eCMD_doMeander), 0u);
}

TEST_F(Meander, EndsWhenOneOfItsDrivesDropsOut)
{
    home({ cX, cY });
    for (const int faulty : { cX, cY }) {
        startAndReach(2, 100);
        Machine::axis(faulty).raiseFault = 26;
        EXPECT_EQ(host.result(cY, 1), 26u) << faulty;
        EXPECT_EQ(Machine::drive(1 - faulty).sg_function, TG::SG_STATE_Hold);
        home({ cX, cY });
    }
    startAndReach(1, 50);
    host.start(cX, eCMD_doPowerOff);
    EXPECT_EQ(host.result(cY, 1), 1030u);
}

TEST_F(Meander, MovesNoDriveThatIsNotHomedOrIsOnItsOwnWay)
{
    home({ cY });
    ASSERT_EQ(host.run(cX, eCMD_doPowerOn), 0u);
    const i32 unhomed = Machine::axis(cX).position;
    EXPECT_EQ(host.run(cY, eCMD_doMeander), eERR_NotCalibrated);
    EXPECT_EQ(Machine::axis(cX).position, unhomed);

    record().ME_PA.ME_CTRL_FLAGS = eEnDrives;
    for (const auto& [code, end] : { std::pair { eCMD_doHoming, 0 }, { eCMD_goPosition, 50 } }) {
        host.start(cX, code, { 0, end * cMillimetre });
        host.wait(0.1);
        EXPECT_EQ(host.run(cY, eCMD_doMeander), eERR_SG_CmdBusy);
        EXPECT_EQ(host.result(cX), 0u);
        EXPECT_NEAR(millimetres(cX), end, 0.0002);
    }
}

TEST_F(Meander, RunsAtTheSpeedThatTheHostHasWritten)
{
    home({ cX, cY });
    for (const double shear : { 50, 0 }) { // a tilted product, and one after it
        record().ME_EX.ME_P0_X = 50;
        record().ME_EX.ME_P1_X = 50 + shear;
        int cyclesOnALine = 0;
        ASSERT_EQ(watch([&] { cyclesOnALine += line() == 1 && millimetres(cY) > 40 && millimetres(cY) < 140; }), 0u);
        EXPECT_NEAR(cyclesOnALine, Machine::cSecond / 2, 2);
        EXPECT_EQ(record().ME_PG.ME_VEL_X + 0, 200);
        EXPECT_EQ(record().ME_PG.ME_VEL_Y + 0, 200);
    }
}

TEST_F(Meander, ClearsOldErrorsOfItsDrivesButNoAnswerThatTheHostHasYetToRead)
{
    home({ cX, cY });
    const DirectHost::Parameters tooFar { 0, 5000 * cMillimetre };
    for (const auto& [y, x] : { std::pair { 0, 1 }, { 1, 0 } }) { // whichever task comes first
        record().ME_PA.ME_ID_X = static_cast<u8>(x);
        host.write(x, eCMD_goPosition, tooFar);
        host.start(y, eCMD_doMeander);
        host.wait(0.1);
        EXPECT_NE(host.result(x), 0u);
        host.cancel(y);

        host.start(y, eCMD_doMeander);
        host.wait(0.1);
        EXPECT_EQ(host.error(x), 0u);
        host.cancel(y);
    }
}

TEST_F(Meander, IsNotDisturbedByTheNextJob)
{
    home({ cX, cY });
    startAndReach(1, 60);
    std::memset(&record(), 0xFF, sizeof(tsMeander));
    record().ME_PA.ME_ID_X = 3;
    EXPECT_EQ(host.run(2, eCMD_doMeander), eERR_SG_CmdBusy);
    EXPECT_EQ(host.result(cY), 0u);
    expectAt(40, -1);
}

TEST_F(Meander, OnlyComputesInASimulation)
{
    home({ cX, cY });
    record().ME_PA.ME_CTRL_FLAGS = eME_BN_CTRL_Simulation;
    double computed = 0, moved = 0;
    ASSERT_EQ(watch([&] {
                  computed = std::fmax(computed, Machine::drive(cY).ME_s);
                  moved = std::fmax(moved, millimetres(cY));
              }),
              0u);
    EXPECT_GT(computed, 180);
    EXPECT_LT(moved, 0.001);
    expectAt(0, -1);
}

TEST_F(Meander, RefusesBeforeAnythingMoves)
{
    const tsMeander sound = record();
    const auto refusal = [&](void (*change)(tsMeander&), u8 set = 0) {
        record() = sound;
        record().ME_PA.ME_CTRL_FLAGS = eEnDrives | eEnEncoderFct;
        change(record());
        host.start(cY, eCMD_doMeander, { set });
        return host.result(cY, 0.01);
    };
    EXPECT_EQ(refusal([](tsMeander&) {}, 1), eERR_ParameterError);
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_PA.ME_ID_X = cY; }), eERR_ParameterError);
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_PA.ME_ID_X = cDrives; }), eERR_IllegalDriveNo);
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_PG.ME_VEL_Y = NAN; }), eERR_ParameterError);
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_TR.ME_PIXEL_SIZE = 7; }), eERR_ParameterError) << "too many increments";
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_EX.ME_P1_Y = 20; }), eERR_ParameterError) << "pulses on lines downwards";
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_EX.ME_P1_Y = 180; }), eERR_PositionOutOfLimits) << "in the turns";
    EXPECT_EQ(refusal([](tsMeander& m) { m.ME_EX.ME_NO_TOTAL = 15; }), eERR_PositionOutOfLimits) << "the last line";

    record() = sound;
    EXPECT_EQ(host.run(cY, eCMD_doMeander), eERR_WrongStartCondition) << "the drives are off";
}
