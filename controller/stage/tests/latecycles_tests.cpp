// On a busy machine a cycle can come late. The drives' tasks run before it then, and a fast host that has their answer
// writes its next command before the cycle looks at the mailbox.
//
//   interrupt   |_____________________________________|______
//   cycle       |                     # it looks      |#
//   tasks       |##                                   | ##
//   host        |     # next command                  |
#include "SimulatedStage.h"
#include "cyclic.h"
#include "drive.h"

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;
constexpr u64 cMicrosecond = 1000;

class FastHost : public DirectHost
{
    void transfer() override
    {
        psQN_Lxc40->PDO_SPT = out;
        rt_task_sleep(50 * cMicrosecond);
        in = psQN_Lxc40->PDO_ACT;
    }
};

struct LateCycles : SimulatedStage, testing::WithParamInterface<int> { // so many in a row
    static inline int cyclesLeft = 0;
    FastHost fast;

    void SetUp() override
    {
        setStageParameter("IO", "STOPPING_INPUTS_MASK", u32 { 1 });
        start();
        board_panel().inputs[0] &= ~1U;
        home({ 0, 1 });
        fast.out = host.out;
        for (int drive = 0; drive < cDrives; ++drive)
            InitPar[drive].FaultReactionCode = eFR_Stop;
        const auto comeLate = [] {
            if (cyclesLeft == 0)
                return;
            --cyclesLeft;
            rt_task_sleep(300 * cMicrosecond);
        };
        Cyclic::installRTFunction(comeLate, Cyclic::eCycle_DriveErrors);
    }

    void arm(bool on)
    {
        fast.out.HDR.Control = on ? ePCTRL_MoveOnMachineFaults : u8 { 0 };
    }
    void awaitLook()
    {
        const u64 cycle = Cyclic::CycleNumber;
        fast.waitUntil([&] { return Cyclic::CycleNumber != cycle; });
    }
    void makeNextLate()
    {
        awaitLook();
        cyclesLeft = GetParam();
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(LateCycles, LateCycles, testing::Values(1, 3));

TEST_P(LateCycles, LeaveEveryCommandAsOldAsItIs)
{
    const StageHost::Parameters velocity { 0, 40 * mm };
    const std::pair<const char*, std::function<void()>> cases[] = {
        { "off, a quick command, homing",
          [&] {
              ASSERT_EQ(fast.run(1, eCMD_doPowerOff), 0u);
              makeNextLate();
              ASSERT_EQ(fast.run(1, eCMD_setVelocity, velocity), 0u);
              EXPECT_EQ(fast.run(1, eCMD_doHoming), 0u);
          } },
        { "a quick command, then a job with the off of its partner",
          [&] {
              makeNextLate();
              ASSERT_EQ(fast.run(0, eCMD_setVelocity, velocity), 0u);
              fast.write(0, eCMD_doJumpCut);
              fast.write(1, eCMD_doPowerOff);
              EXPECT_EQ(fast.result(0), eERR_CommandCanceled);
              EXPECT_TRUE(DV::DCMD_isFlagSet(1, TG::cDFR_PowerStageOff));
          } },
        { "a refusal, then resets with a job",
          [&] {
              arm(true);
              makeNextLate();
              ASSERT_EQ(fast.run(3, eCMD_doArc), eERR_WrongCommand);
              for (const int drive : { 1, 2, 3 })
                  fast.write(drive, eCMD_FaultReset);
              fast.start(0, eCMD_doJumpCut);
              EXPECT_EQ(fast.result(0, 0.2), StageHost::cNoAnswer);
              fast.cancel(0);
          } },
        { "a move with a stop of one cycle",
          [&] {
              arm(true);
              makeNextLate();
              board_panel().inputs[0] |= 1;
              fast.start(0, eCMD_goPosition, { 0, 20 * mm, 40 * mm });
              awaitLook();
              board_panel().inputs[0] &= ~1U;
              EXPECT_EQ(fast.result(0), eERR_MachineStop);
          } },
    };
    for (const auto& [what, run] : cases)
        for (int phase = 0; phase < 10; ++phase) {
            SCOPED_TRACE(testing::Message() << what << ", " << phase);
            run();
            arm(false);
            for (const int drive : { 0, 1 })
                EXPECT_EQ(fast.run(drive, eCMD_doPowerOn), 0u);
            fast.exchange(); // begins elsewhere in the cycle
        }
}
