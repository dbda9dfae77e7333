// What the host switches off stays off, also while another task is switching it on.
#include "SimulatedStage.h"
#include "drive.h"
#include "fpgarecords.h"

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
            ASSERT_EQ(host.run(cFirst, eCMD_doPowerOn), 0u);
            Machine::axis(cFirst).raiseFault = eE2_MotorTemperature; // the task asks for its number, which takes cycles
            Machine::runCycles(3);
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
        ASSERT_EQ(host.run(cSlave, eCMD_doPowerOn), 0u);
        Machine::axis(cSlave).raiseFault = eE2_MotorTemperature;
        Machine::runCycles(3);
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
