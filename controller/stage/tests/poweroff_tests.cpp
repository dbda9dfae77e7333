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
    void startJob(int drive, u8 code, int cyclesAgo)
    {
        host.write(drive, code);
        for (int cycle = 0; cycle < cyclesAgo; ++cycle)
            host.exchange();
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
                    startJob(drive, code, cycle);
                    trial(drive);
                    host.result(drive);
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
        host.start(cOther, eCMD_doPowerOff);
        ASSERT_EQ(host.result(cOther, 0.1), 0u);
        const i32 place = Machine::axis(cOther).position;
        ASSERT_EQ(host.run(cOther, eCMD_FaultReset), 0u); // doesn't revive the job
        bool hasComeOn = false;
        ASSERT_TRUE(host.waitUntil(
            [&] {
                hasComeOn |= hasPower(cOther) || hasPower(cSlave);
                return !host.isPending(job);
            },
            1));
        EXPECT_FALSE(hasComeOn);
        EXPECT_TRUE(host.error(job) == eERR_CommandCanceled || (wasOn && host.error(job) != 0)) << host.error(job);
        EXPECT_EQ(Machine::axis(cOther).position, place);

        EXPECT_EQ(DV::DCMD_turnOn(cOther), 0u) << "by an application";
        EXPECT_EQ(DV::DCMD_turnOn(cSlave), 0u);
        for (const int drive : { cOther, cSlave })
            EXPECT_EQ(DV::DCMD_turnOff(drive), 0u);
    });
}

TEST_P(PowerOff, LetsTheHostSwitchTheDriveOnAgain)
{
    atEachMomentOfAStart(20, [this](int job) {
        ASSERT_EQ(host.run(cOther, eCMD_doPowerOff), 0u);
        host.result(GetParam() ? job : cOther);    // a gantry belongs to the job until that has ended
        for (const int drive : { cOther, cSlave }) // with one call
            host.write(drive, eCMD_doPowerOn);
        for (const int drive : { cOther, cSlave }) {
            EXPECT_EQ(host.result(drive, 1), 0u) << drive;
            EXPECT_TRUE(hasPower(drive)) << drive;
        }
        for (const int drive : { cOther, cSlave })
            host.write(drive, eCMD_doPowerOff);
        for (const int drive : { cOther, cSlave })
            EXPECT_EQ(host.result(drive, 1), 0u) << drive;
        EXPECT_EQ(DV::DCMD_turnOn(cSlave), 0u) << "by an application";
        EXPECT_EQ(DV::DCMD_turnOff(cSlave), 0u);
    });
}

TEST_P(PowerOff, KeepsNoDriveFromAnApplication)
{
    const struct {
        int drive;
        u8 code;
        StageHost::Parameters parameters;
    } commands[] = {
        { cOther, eCMD_doNothing, {} },
        { cOther, eCMD_doHoming, {} },
        { cFirst, eCMD_doVector, { cOther, cMillimetre, cMillimetre } },
        { cFirst, eCMD_setGearMode, { cOther, 1 } },
    };
    for (const auto& [commanded, code, parameters] : commands) {
        SCOPED_TRACE(+code);
        home({ cFirst, cOther });
        host.start(commanded, code, parameters);
        host.wait(0.01);
        const int drive = commanded == cOther ? cSlave : cOther;
        ASSERT_EQ(host.run(drive, eCMD_doPowerOff), 0u);
        host.result(commanded);
        EXPECT_EQ(DV::DCMD_turnOn(drive), 0u);
        EXPECT_EQ(DV::DCMD_turnOff(drive), 0u);
        host.run(commanded, eCMD_FaultReset);
    }
}
