// Power follows the latest order: what is switched off stays off, also while another task is switching it on, and what the
// host switches on stays on, also when an older command fails.
#include "SimulatedStage.h"
#include "drive.h"
#include "fpgarecords.h"
#include "sequence.h"

using namespace NLxc40;

namespace {

constexpr int cFirst = 0, cOther = 1, cSlave = 2, cLast = 3;

// The other drive of each job stands alone, or is the master of a gantry.
struct PowerOff : SimulatedStage, testing::WithParamInterface<bool> {
    void SetUp() override
    {
        if (GetParam())
            setStageParameter("DRIVE1/CONFIG", "GANTRY_SLAVE_ID", u8 { cSlave });
        start();
        block().ME.ME_PA.ME_ID_X = block().JC.JC_PAR.JC_ID_Z = cOther;
    }

    static bool hasPower(int drive) { return (Machine::axis(drive).status & NFPGA::State::eOperationEnabled) != 0; }

    void homeAndSwitchOff()
    {
        home({ cFirst, cOther, cLast });
        for (const int drive : { cFirst, cOther, cLast })
            ASSERT_EQ(host.run(drive, eCMD_doPowerOff), 0u);
    }

    // In cycles; with none, what is written next goes out in the same exchange.
    void startCommand(int drive, u8 code, int cyclesAgo, StageHost::Parameters parameters = {})
    {
        host.write(drive, code, parameters);
        for (int cycle = 0; cycle < cyclesAgo; ++cycle)
            host.exchange();
    }

    // Its task then asks for the number of the fault, which takes cycles.
    void makeFaulty(int drive)
    {
        ASSERT_EQ(host.run(drive, eCMD_doPowerOn), 0u);
        Machine::axis(drive).raiseFault = eE2_MotorTemperature;
        Machine::runCycles(3);
    }

    void endJob(int drive)
    {
        if (host.isPending(drive))
            host.cancel(drive);
    }

    u32 switchOff(int drive)
    {
        host.start(drive, eCMD_doPowerOff);
        return host.result(drive, 0.1);
    }

    // Of a job, while which the other drive stands without power.
    u32 resultWithoutPower(int job)
    {
        const i32 place = Machine::axis(cOther).position;
        bool hasComeOn = false;
        const auto hasEnded = [&] {
            hasComeOn |= hasPower(cOther) || hasPower(cSlave);
            return !host.isPending(job);
        };
        EXPECT_TRUE(host.waitUntil(hasEnded, 1));
        EXPECT_FALSE(hasComeOn);
        EXPECT_EQ(Machine::axis(cOther).position, place);
        return host.error(job);
    }

    template<typename Try>
    void atEachMomentOfAStart(int cycles, Try trial)
    {
        for (const u8 code : { eCMD_doMeander, eCMD_doJumpCut })
            for (const int drive : { cFirst, cLast }) // its task comes before or after that of the other drive
                for (int cycle = 0; cycle < cycles && !HasFailure(); ++cycle) {
                    SCOPED_TRACE(testing::Message()
                                 << "code " << +code << " of drive " << drive << ", cycle " << cycle);
                    homeAndSwitchOff();
                    startCommand(drive, code, cycle);
                    trial(drive);
                    endJob(drive);
                }
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(PowerOff, PowerOff, testing::Bool(),
                         [](const auto& is) { return is.param ? "OfAGantry" : "OfADrive"; });

TEST_P(PowerOff, EndsAJobThatIsSwitchingTheDriveOn)
{
    atEachMomentOfAStart(60, [this](int job) {
        const bool wasOn = hasPower(cOther);
        ASSERT_EQ(switchOff(cOther), 0u);
        ASSERT_EQ(host.run(cOther, eCMD_FaultReset), 0u); // doesn't revive the job
        const u32 result = resultWithoutPower(job);
        EXPECT_TRUE(result == eERR_CommandCanceled || (wasOn && result != 0)) << result;
    });
}

TEST_P(PowerOff, EndsAJobThatItsTaskHasYetToTake)
{
    for (const bool isSilent : { false, true })
        for (int cycle = 0; cycle < 8; ++cycle) {
            SCOPED_TRACE(testing::Message() << cycle << isSilent);
            homeAndSwitchOff();
            makeFaulty(cFirst);
            Machine::axis(cFirst).isSilent = isSilent;
            startCommand(cFirst, eCMD_doJumpCut, cycle);
            EXPECT_EQ(switchOff(cOther), 0u);
            EXPECT_EQ(resultWithoutPower(cFirst), eERR_CommandCanceled);
            Machine::axis(cFirst).isSilent = 0;
        }
}

TEST_P(PowerOff, CountsForASlaveWhoseTaskHasYetToSwitchItOn)
{
    if (!GetParam())
        return;
    for (int cycle = 0; cycle < 12; ++cycle) {
        SCOPED_TRACE(cycle);
        homeAndSwitchOff();
        makeFaulty(cSlave);
        startCommand(cSlave, eCMD_doPowerOn, cycle);
        EXPECT_EQ(switchOff(cOther), 0u);
        host.result(cSlave);
        EXPECT_FALSE(hasPower(cSlave));
    }
}

TEST_P(PowerOff, EndsAJobThatMovesTheSlaveAlone)
{
    if (!GetParam())
        return;
    block().JC.JC_PAR.JC_ID_Z = cFirst;
    for (int cycle = 0; cycle < 40; ++cycle) {
        SCOPED_TRACE(cycle);
        homeAndSwitchOff();
        startCommand(cSlave, eCMD_doJumpCut, cycle);
        EXPECT_EQ(switchOff(cOther), 0u);
        EXPECT_EQ(resultWithoutPower(cSlave), eERR_CommandCanceled);
    }
}

TEST_P(PowerOff, LetsTheHostSwitchTheDriveOnAgain)
{
    atEachMomentOfAStart(20, [this](int job) {
        ASSERT_EQ(switchOff(cOther), 0u);
        host.result(GetParam() ? job : cOther);    // a gantry belongs to the job until that has ended
        for (const int drive : { cOther, cSlave }) // with one call
            host.write(drive, eCMD_doPowerOn);
        for (const int drive : { cOther, cSlave }) {
            EXPECT_EQ(host.result(drive, 1), 0u) << drive;
            EXPECT_TRUE(hasPower(drive)) << drive;
        }
    });
}

// Its task isn't one of the stage's, so nobody would take back a cancel that has stayed behind.
TEST_P(PowerOff, KeepsNoDriveFromAnApplication)
{
    const auto expectToComeOn = [] {
        for (const int drive : { cOther, cSlave }) {
            EXPECT_EQ(DV::DCMD_turnOn(drive), 0u) << drive;
            EXPECT_EQ(DV::DCMD_turnOff(drive), 0u) << drive;
        }
    };
    atEachMomentOfAStart(30, [&](int job) {
        ASSERT_EQ(switchOff(cOther), 0u);
        host.run(cOther, eCMD_doPowerOn); // which a gantry refuses during the job
        endJob(job);
        expectToComeOn();

        startCommand(cSlave, eCMD_doPowerOn, 10);
        ASSERT_EQ(switchOff(cOther), 0u);
        host.result(cSlave);
        expectToComeOn();
    });

    const std::pair<u8, StageHost::Parameters> commands[] = { { eCMD_doVector, { cOther, cMillimetre, cMillimetre } },
                                                              { eCMD_setGearMode, { cOther, 1 } } };
    for (const auto& [code, parameters] : commands) {
        home({ cFirst, cOther });
        startCommand(cFirst, code, 20, parameters);
        ASSERT_EQ(switchOff(cOther), 0u);
        host.result(cFirst);
        expectToComeOn();
    }
}

// As the built-in ones do it: in one step, and in several for a gantry.
TEST_P(PowerOff, EndsAnApplicationThatIsSwitchingTheDriveOn)
{
    static std::optional<u32> result;
    static void (*const cTasks[])(void*) = {
        [](void*) { result = NApplication::Sequence().turnOn(cOther).result(); },
        [](void*) { result = NApplication::Sequence().turnOnPair(cOther, cSlave).result(); },
    };
    const int cycles = GetParam() ? 1000 : 60; // a gantry needs half a second
    for (int cycle = 0; cycle < cycles; cycle += 1 + cycles / 100) {
        SCOPED_TRACE(cycle);
        homeAndSwitchOff();
        result.reset();
        int slot = 0;
        ASSERT_EQ(RealTime::startModuleTask(slot, "application", cTasks[GetParam()]), 0u);
        Machine::runCycles(cycle);
        const bool wasOn = hasPower(cOther);
        EXPECT_EQ(switchOff(cOther), 0u);
        ASSERT_TRUE(host.waitUntil([] { return result.has_value(); }, 1));
        EXPECT_TRUE(wasOn || result == eERR_CommandCanceled) << *result;
        EXPECT_FALSE(hasPower(cOther) || hasPower(cSlave));
    }
}

// Its fault can't be reset at first, so that it takes long.
TEST_P(PowerOff, CountsForASlaveThatIsComingOnWhateverItsMasterDoesNext)
{
    if (!GetParam())
        return;
    const auto runWhileFaulty = [this](int drive, u8 code) {
        host.start(drive, code);
        host.waitUntil([&] {
            Machine::axis(cSlave).raiseFault = eE2_MotorTemperature;
            return !host.isPending(drive);
        });
        return host.error(drive);
    };
    for (int cycle = 0; cycle < 20; ++cycle) {
        SCOPED_TRACE(cycle);
        homeAndSwitchOff();
        makeFaulty(cSlave);
        startCommand(cSlave, eCMD_doPowerOn, cycle);
        EXPECT_EQ(runWhileFaulty(cOther, eCMD_doPowerOff), 0u);
        EXPECT_NE(runWhileFaulty(cOther, eCMD_goPosition), 0u);
        EXPECT_EQ(host.result(cSlave), eERR_CommandCanceled);
        EXPECT_FALSE(hasPower(cSlave));
    }
}

TEST_P(PowerOff, ByAMachineStopCountsForAPartnerThatIsComingOn)
{
    InitPar[cOther].FaultReactionCode = eFR_Off;
    InitPar[cFirst].FaultReactionCode = eFR_Off;
    InitPar[cLast].FaultReactionCode = eFR_StopOff; // it takes 0.1 s to brake
    for (const int drive : { cFirst, cLast })
        for (int cycle = 0; cycle < 300; cycle += 1 + cycle / 20) {
            SCOPED_TRACE(testing::Message() << "drive " << drive << ", cycle " << cycle);
            home({ cFirst, cOther, cLast });
            host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
            startCommand(drive, eCMD_doVector, 100, { cOther, 100 * cMillimetre, 100 * cMillimetre });
            Machine::axis(cFirst + cLast - drive).raiseFault = eE2_MotorTemperature;
            Machine::runCycles(cycle);
            host.start(cOther, eCMD_doPowerOn);
            EXPECT_EQ(host.result(drive, 1), eERR_MachineStop);
            const u32 on = host.result(cOther, 1);
            EXPECT_TRUE(on == 0 || (on != StageHost::cNoAnswer && !hasPower(cOther))) << on;
            host.wait(0.1);
            EXPECT_FALSE(hasPower(drive) || hasPower(cOther) || hasPower(cSlave));
            host.out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
        }
}

TEST_P(PowerOff, AfterAJobHasFailedSparesADriveThatTheHostHasSwitchedOnSince)
{
    if (GetParam()) // it belongs to the job until that has ended
        return;
    block().JC.JC_PAR.JC_S_UP_Z0 = NTypes::I32_MAX; // beyond its limits
    for (const int drive : { cFirst, cLast })
        for (int cycle = -20; cycle < 60; ++cycle) { // up to 0 the host's "on" comes first
            SCOPED_TRACE(testing::Message() << "drive " << drive << ", cycle " << cycle);
            homeAndSwitchOff();
            if (cycle <= 0)
                startCommand(cOther, eCMD_doPowerOn, -cycle);
            startCommand(drive, eCMD_doJumpCut, std::max(cycle, 0));
            if (cycle > 0)
                startCommand(cOther, eCMD_doPowerOn, 0);
            host.exchange();
            EXPECT_EQ(host.result(cOther, 1), 0u);
            EXPECT_NE(host.result(drive, 1), 0u);
            EXPECT_TRUE(cycle <= 0 || hasPower(cOther));
        }
}

TEST_P(PowerOff, IsNotWhatTheCancelOfAJobMeansForADriveThatTheHostHasSwitchedOnSince)
{
    if (GetParam())
        return;
    for (int cycles = 0; cycles < 2000; cycles += 1 + cycles / 10) {
        SCOPED_TRACE(cycles);
        homeAndSwitchOff();
        DV::DCMD_clearFlags(cOther, TG::cDFR_IsCalibrated); // so that the job homes its drives
        startCommand(cFirst, eCMD_doJumpCut, 5);
        startCommand(cOther, eCMD_doPowerOn, cycles);
        host.cancel(cFirst);
        EXPECT_EQ(host.result(cOther, 1), 0u);
        host.wait(0.02);
        EXPECT_TRUE(hasPower(cOther) && host.has(cOther, eFLG_On));
    }
}

TEST_P(PowerOff, IsForgottenWithAJobThatTheHostHasTakenBack)
{
    for (int cycle = 0; cycle < 12; ++cycle) {
        SCOPED_TRACE(cycle);
        homeAndSwitchOff();
        makeFaulty(cFirst);
        startCommand(cFirst, eCMD_doJumpCut, cycle);
        host.start(cOther, eCMD_doPowerOff);
        host.out.DRV[cFirst].Control ^= eCTRL_CmdToggle;
        EXPECT_EQ(host.result(cOther), 0u);
        host.waitUntil([&] { return !host.has(cFirst, eFLG_Busy); });
        host.start(cFirst, eCMD_doJumpCut);
        EXPECT_TRUE(host.waitUntil([] { return hasPower(cOther); }, 1));
        endJob(cFirst);
    }
}
