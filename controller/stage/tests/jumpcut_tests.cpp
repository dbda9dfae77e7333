// Jump cuts: the check of their record, and whole jobs through the mailbox on the simulated drives.
#include "SimulatedStage.h"

#include "drive.h"
#include "jobdefaults.h"
#include "jumpcutplan.h"

#include <cmath>

using namespace NLxc40;
using namespace NJumpCut;

namespace {

constexpr int cY = 0, cZ = 1, cA = 2, cX = 3;

// Two cuts from 20 to 40 and from 60 to 80 mm, or the same way back.
void layOut(tsJumpCut& job, u16 options, bool isBackwards = false)
{
    const auto at = [&](i32 millimetres) { return (isBackwards ? 100 - millimetres : millimetres) * cMillimetre; };
    job.JC_PAR.JC_Ctrl = options;
    job.JC_PAR.JC_ID_A = cA;
    job.JC_PAR.JC_ID_X = cX;
    job.JC_PAR.JC_S_START_X = 12 * cMillimetre;
    job.JC_PAR.JC_S_START_Y = at(0);
    job.JC_PAR.JC_S_END_Y = at(100);
    job.JC_PAR.JC_NO_CUTS = 2;
    job.JC_BUFFER[0] = { at(20), at(40) };
    job.JC_BUFFER[1] = { at(60), at(80) };
}

struct JumpCut : SimulatedStage {
    void SetUp() override { start(); }

    static tsJumpCut& record() { return block().JC; }
    double millimetres(int drive) const { return static_cast<double>(host.position(drive)) / cMillimetre; }

    void expectWhenYPasses(double y, double z, int cut)
    {
        ASSERT_TRUE(
            host.waitUntil([&] { return host.in.DRV[cY].result_2 != 0 && std::fabs(millimetres(cY) - y) < 0.1; }));
        EXPECT_NEAR(millimetres(cZ), z, 0.0002) << "at " << y;
        EXPECT_EQ(host.in.DRV[cY].result_2, cut) << "at " << y;
    }

    void expectAt(int drive, double position)
    {
        EXPECT_TRUE(host.waitFor(drive, eFLG_S_Arc, 1)) << drive;
        EXPECT_NEAR(millimetres(drive), position, 0.0002) << drive;
    }

    void startAndPass(double y)
    {
        host.start(cY, eCMD_doJumpCut);
        ASSERT_TRUE(host.waitUntil([&] { return host.in.DRV[cY].result_2 != 0; }));
        ASSERT_TRUE(host.waitUntil([&] { return millimetres(cY) > y; }));
    }
};

} // namespace

TEST(JumpCutCheck, RefusesSharedDrivesAndCutsOutOfOrder)
{
    const struct {
        void (*change)(tsJumpCut&);
        u32 result;
    } cases[] = {
        { [](tsJumpCut&) {}, 0 },
        { [](tsJumpCut& j) { j.JC_PAR.JC_Ctrl = 0, j.JC_PAR.JC_ID_A = j.JC_PAR.JC_ID_X = cY; }, 0 },
        { [](tsJumpCut& j) { j.JC_PAR.JC_Ctrl = 0, j.JC_PAR.JC_ID_A = 4; }, eERR_ParameterError },
        { [](tsJumpCut& j) { j.JC_PAR.JC_ID_Z = 255; }, eERR_ParameterError },
        { [](tsJumpCut& j) { j.JC_PAR.JC_ID_X = cZ; }, eERR_ParameterError },
        { [](tsJumpCut& j) { j.JC_PAR.JC_ID_A = cY; }, eERR_ParameterError },
        { [](tsJumpCut& j) { j.JC_PAR.JC_NO_CUTS = 129; }, eERR_ParameterOutOfLimits },
        { [](tsJumpCut& j) { j.JC_BUFFER[1].end = j.JC_PAR.JC_S_END_Y; }, 0 },
        { [](tsJumpCut& j) { j.JC_PAR.JC_S_END_Y = j.JC_BUFFER[1].start; }, eERR_ParameterOutOfLimits },
        { [](tsJumpCut& j) { j.JC_PAR.JC_S_START_Y = j.JC_BUFFER[0].end; }, eERR_ParameterOutOfLimits },
        { [](tsJumpCut& j) { j.JC_BUFFER[0].end = j.JC_BUFFER[0].start; }, eERR_ParameterOutOfLimits },
        { [](tsJumpCut& j) { j.JC_BUFFER[1].start = j.JC_PAR.JC_S_START_Y; }, eERR_ParameterOutOfLimits },
        { [](tsJumpCut& j) { j.JC_BUFFER[0].end = j.JC_PAR.JC_S_END_Y; }, eERR_ParameterOutOfLimits },
    };
    for (const bool isBackwards : { false, true }) {
        for (const auto& c : cases) {
            tsJumpCut job;
            initJumpCut(job);
            layOut(job, eJC_BN_CTRL_Enable_A | eJC_BN_CTRL_Enable_X, isBackwards);
            c.change(job);
            EXPECT_EQ(checkParameter(job, 4), c.result) << "case " << &c - cases << ", backwards: " << isBackwards;
        }
    }
}

TEST_F(JumpCut, HomesAndCutsStepByStep)
{
    layOut(record(), eJC_BN_CTRL_AutoEnable);
    record().JC_PG.JC_VEL_Z0 = 0.1; // too slow: the drive's own
    host.start(cY, eCMD_doJumpCut);
    expectWhenYPasses(19.5, 5, 1);
    expectWhenYPasses(20.5, 4, 1);
    expectWhenYPasses(39.5, 4, 1);
    expectWhenYPasses(40.5, 5, 2);
    expectWhenYPasses(60.5, 4, 2);
    ASSERT_EQ(host.result(cY), 0u);
    expectAt(cY, 80);
    expectAt(cZ, 7);
    EXPECT_EQ(record().JC_ACT.JC_V_Z + 0, DV::DCMD_getTargetVelocity(cZ));
    EXPECT_EQ(host.in.DRV[cY].result_2, 0);
    EXPECT_FALSE(host.has(cX, eFLG_Cal) || host.has(cA, eFLG_Cal));
}

TEST_F(JumpCut, CutsOnTheFlyInBothDirectionsWithAllFourDrives)
{
    home({ cY, cZ, cA, cX });
    const auto profileOfZ = [] { return std::pair(DV::DCMD_getTargetVelocity(cZ), DV::DCMD_getAcceleration(cZ)); };
    const auto before = profileOfZ();
    for (const bool isBackwards : { false, true }) {
        const auto at = [&](double y) { return isBackwards ? 100 - y : y; };
        layOut(record(), eJC_BN_CTRL_Continous | eJC_BN_CTRL_Enable_A | eJC_BN_CTRL_Enable_X, isBackwards);
        host.start(cY, eCMD_doJumpCut);
        expectWhenYPasses(at(19.5), 5, 1);
        expectWhenYPasses(at(39.5), 4, 1);
        EXPECT_NEAR(millimetres(cA), 3, 0.0002);
        EXPECT_NEAR(std::abs(Machine::drive(cY).sg_v_out) >> 32, 250, 1) << "Y goes on at 50 mm/s";
        expectWhenYPasses(at(59.5), 5, 2);
        expectWhenYPasses(at(79.5), 4, 2);
        ASSERT_EQ(host.result(cY), 0u);
        expectAt(cY, at(100));
        expectAt(cZ, 7);
        expectAt(cA, 0);
        expectAt(cX, 12);
        EXPECT_EQ(profileOfZ(), before);
    }
}

TEST_F(JumpCut, RunsAtTheSpeedsThatTheHostHasWritten)
{
    home({ cY, cZ });
    for (const u16 mode : { u16 { 0 }, eJC_BN_CTRL_Continous }) {
        layOut(record(), mode);
        record().JC_PG.JC_VEL_Y = record().JC_PG.JC_VEL_Z0 = 150;
        record().JC_PAR.JC_NO_CUTS = 1;
        record().JC_BUFFER[0] = { 1 * cMillimetre, 99 * cMillimetre };
        record().JC_PAR.JC_S_UP_Z0 = 100 * cMillimetre;
        i32 last[] = { Machine::axis(cY).position, Machine::axis(cZ).position };
        i32 fastest[] = { 0, 0 }; // increments in a cycle
        host.start(cY, eCMD_doJumpCut);
        host.waitUntil([&] {
            for (const int drive : { cY, cZ }) {
                const i32 position = Machine::axis(drive).position;
                fastest[drive] = std::max(fastest[drive], std::abs(position - std::exchange(last[drive], position)));
            }
            return !host.isPending(cY);
        });
        EXPECT_EQ(host.result(cY), 0u);
        EXPECT_NEAR(fastest[cY], 750, 1);
        EXPECT_NEAR(fastest[cZ], 750, 1);
    }
}

TEST_F(JumpCut, CanBeCancelledWhileItHomesAnotherDrive)
{
    ASSERT_EQ(host.run(cZ, eCMD_cancelCommand), 0u); // the host goes on sending that code, and it doesn't count
    layOut(record(), eJC_BN_CTRL_AutoEnable);
    host.start(cY, eCMD_doJumpCut);
    ASSERT_TRUE(host.waitUntil([] { return Machine::axis(cZ).position < 48 * cMillimetre; }, 1));
    EXPECT_EQ(host.cancel(cY), eERR_CommandCanceled);
    EXPECT_GT(Machine::axis(cZ).position, 45 * cMillimetre);
}

TEST_F(JumpCut, IsCancelledInOneExchangeWhateverItsOtherDriveIsToldThen)
{
    layOut(record(), eJC_BN_CTRL_AutoEnable);
    for (int cycles = 1; cycles < 100; cycles += 1 + cycles / 4) {
        SCOPED_TRACE(cycles);
        home({ cZ });
        const i32 place = Machine::axis(cZ).position;
        host.start(cY, eCMD_doJumpCut);
        Machine::runCycles(cycles - 1);
        host.out.DRV[cY].Command = eCMD_cancelCommand;
        host.exchange();
        host.out.DRV[cY].Command = eCMD_doNothing;
        EXPECT_EQ(host.run(cZ, eCMD_setVelocity, { 0, 100 * cMillimetre }), 0u);
        EXPECT_EQ(host.result(cY, 0.1), eERR_CommandCanceled);
        EXPECT_NEAR(Machine::axis(cZ).position, place, cMillimetre);
        EXPECT_TRUE(host.has(cZ, eFLG_Cal) || cycles > 8);
    }
}

TEST_F(JumpCut, StopsWhenZIsTooSlowForTheTable)
{
    home({ cY, cZ });
    layOut(record(), eJC_BN_CTRL_Continous);
    record().JC_PG.JC_VEL_Z0 = 1;
    EXPECT_EQ(host.run(cY, eCMD_doJumpCut), eERR_ChangeOnTheFly);
    EXPECT_NEAR(millimetres(cY), 40, 0.3);
    expectAt(cY, millimetres(cY));
    expectAt(cZ, millimetres(cZ));
}

TEST_F(JumpCut, SeesACancelAndAFaultUpToItsEnd)
{
    const struct {
        u16 mode;
        double y; // behind 80 only the end of Y's move is waited for
        bool isFault;
        u32 result;
    } cases[] = {
        { 0, 30, false, eERR_CommandCanceled },
        { 0, 30, true, 26 },
        { eJC_BN_CTRL_Continous, 30, false, eERR_CommandCanceled },
        { eJC_BN_CTRL_Continous, 90, false, eERR_CommandCanceled },
        { eJC_BN_CTRL_Continous, 30, true, 1 },
        { eJC_BN_CTRL_Continous, 90, true, 1 },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        home({ cY, cZ });
        layOut(record(), c.mode);
        startAndPass(c.y);
        if (c.isFault)
            Machine::axis(cZ).raiseFault = 26;
        EXPECT_EQ(c.isFault ? host.result(cY) : host.cancel(cY), c.result);
        host.wait(0.2);
        EXPECT_NEAR(millimetres(cY), c.y, 0.5);
        EXPECT_TRUE(host.has(cY, eFLG_S_Arc));
    }
}

TEST_F(JumpCut, EndsWhereTheHostSwitchesItsToolOff)
{
    for (const u16 mode : { u16 { 0 }, eJC_BN_CTRL_Continous }) {
        home({ cY, cZ });
        layOut(record(), mode);
        startAndPass(30);
        EXPECT_EQ(host.run(cZ, eCMD_doPowerOff), 0u);
        EXPECT_EQ(host.result(cY), eERR_PowerStageOff);
        EXPECT_NEAR(millimetres(cY), 30, 0.5);
    }
}

TEST_F(JumpCut, ReportsWhatKeepsItFromBeginningOrEnding)
{
    layOut(record(), eJC_BN_CTRL_Continous);
    EXPECT_EQ(host.run(cY, eCMD_doJumpCut, { 1 }), eERR_ParameterError);
    EXPECT_EQ(host.run(cY, eCMD_doJumpCut), eERR_NotOperationEnabled);

    home({ cY, cZ });
    startAndPass(90);
    ASSERT_EQ(host.run(cZ, eCMD_setPositionLimits, { 0, 0, 6 * cMillimetre }), 0u);
    EXPECT_EQ(host.result(cY), eERR_PositionOutOfLimits) << "the last lift";
    EXPECT_EQ(host.run(cY, eCMD_doJumpCut), eERR_PositionOutOfLimits) << "the first";
    EXPECT_TRUE(host.waitUntil([&] { return !host.has(cY, eFLG_On) && !host.has(cZ, eFLG_On); }, 0.1));
}

TEST_F(JumpCut, LeavesADriveAloneThatIsOnItsOwnWay)
{
    home({ cY, cZ });
    layOut(record(), 0);
    host.start(cZ, eCMD_goPosition, { 0, 50 * cMillimetre });
    host.wait(0.1);
    EXPECT_EQ(host.run(cY, eCMD_doJumpCut), eERR_SG_CmdBusy);
    EXPECT_EQ(host.result(cZ), 0u);
    expectAt(cZ, 50);
}
