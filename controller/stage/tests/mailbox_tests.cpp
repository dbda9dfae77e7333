// The handshake of the mailbox, and the commands that move nothing.
#include "SimulatedStage.h"
#include "SingleSteps.h"
#include "drive.h"
#include "machine.h"
#include "mailbox.h"
#include "mathematics.h"

#include <random>

using namespace NLxc40;

namespace {

using Mailbox = SimulatedStage;
constexpr i32 mm = cMillimetre;

} // namespace

TEST_F(Mailbox, RunsACommandOnceForEachToggle)
{
    start();
    host.out.DRV[1] = { { eCMD_setScannerFreqMax }, 0, 0, 15'000, 0, 0 };
    host.wait(0.01);
    EXPECT_EQ(InitPar[1].F_Scanner, 25);

    EXPECT_EQ(host.run(1, eCMD_setScannerFreqMax, { 0, 15'000 }), 0u);
    EXPECT_EQ(InitPar[1].F_Scanner, 15);
    EXPECT_EQ(host.in.DRV[1].State & (eFLG_Done | eFLG_Busy | eFLG_Err), eFLG_Done);
    EXPECT_EQ(block().PDO_SPT.DRV[1].Command, eCMD_doNothing);
    EXPECT_EQ(block().PDO_SPT.DRV[1].Parameter_1, 15'000);

    InitPar[1].F_Scanner = 0;
    host.wait(0.01); // and writes its code again and again
    EXPECT_EQ(InitPar[1].F_Scanner, 0);
}

TEST_F(Mailbox, RefusesUnknownCodesAndForgetsThatWithTheNextCommand)
{
    start();
    for (const u8 code : { 15, 16, 25, 32, 254, 255 }) {
        EXPECT_EQ(host.run(0, code), eERR_WrongCommand) << +code;
        EXPECT_TRUE(host.has(0, eFLG_Done));
        host.exchange();
        EXPECT_EQ(+block().ErrorFlags, 1);

        EXPECT_EQ(host.run(0, eCMD_doNothing), 0u);
        EXPECT_FALSE(host.has(0, eFLG_Done));
        EXPECT_EQ(host.in.DRV[0].Error, 0);
    }
}

TEST_F(Mailbox, TakesNoCommandWhileTheHostIsWriting)
{
    start();
    *pWriteSemaphor = 1;
    host.start(0, eCMD_setScannerFreqMax, { 0, 1000 }); // the toggle has come, the parameter is still the old one
    EXPECT_EQ(host.result(0, 0.2), StageHost::cNoAnswer);
    host.out.DRV[0].Parameter_1 = 2000;
    *pWriteSemaphor = 0;
    EXPECT_EQ(host.result(0), 0u);
    EXPECT_EQ(InitPar[0].F_Scanner, 2);
}

#if defined(__x86_64__)
// An "off" and a job that come together must count as such. The host writes its image from either end.
TEST_F(Mailbox, NotesTheCommandsOfOneExchangeInOneCycleWheneverTheHostWritesThem)
{
    start();
    const auto flip = [](int drive) { block().PDO_SPT.DRV[drive].Control ^= eCTRL_CmdToggle; };
    for (const int first : { 0, cDrives - 1 })
        for (const int length : { 1, 20 }) { // instructions between the two
            bool hasWritten = true;
            for (int begin = 0; hasWritten; ++begin) {
                int step = 0;
                const auto write = [&] {
                    if (step == begin)
                        *pWriteSemaphor = 1, flip(first);
                    if (step == begin + length)
                        flip(cDrives - 1 - first), *pWriteSemaphor = 0;
                    ++step;
                };
                SingleSteps::run([] { return noteArrivals(), 0; }, write);
                hasWritten = step > begin + length;
                EXPECT_TRUE(!hasWritten || arrivalOf(0) == arrivalOf(cDrives - 1)) << begin << " " << length;
                *pWriteSemaphor = 0;
                noteArrivals();
            }
        }
}
#endif

TEST_F(Mailbox, PassesInputsAndAllButTheReservedOutputs)
{
    setStageParameter("IO", "RESERVED_OUTPUTS_MASK", u32 { 0x0F });
    start();
    board_panel().inputs[1] = 0x1234;
    NMachine::MCMD_setOutput(0, 0x5, 4);
    host.out.HDR.Outputs[0] = 0xAA;
    host.out.HDR.Outputs[2] = 0x77;
    host.wait(0.01);
    EXPECT_EQ(host.in.HDR.Inputs[1], 0x1234u);
    EXPECT_EQ(host.in.HDR.Outputs[0], 0xA5u);
    EXPECT_EQ(board_panel().outputs[0], 0xA5u);
    EXPECT_EQ(board_panel().outputs[2], 0x77u);
}

TEST_F(Mailbox, ConvertsSettingsIntoTheUnitsOfTheDrive)
{
    start();
    const TG::tsDriveData& data = Machine::drive(2);
    const auto increments = [](i64 value) { return static_cast<double>(value) / cIncrement; };
    EXPECT_EQ(host.run(2, eCMD_setVelocity, { 0, 20 * mm }), 0u);
    EXPECT_NEAR(increments(data.pg_v_spt), 100, 0.01);
    EXPECT_EQ(host.run(2, eCMD_setAcceleration, { 0, 800 * mm }), 0u);
    EXPECT_NEAR(increments(data.pg_a_spt), 2, 0.01);
    EXPECT_NEAR(increments(data.pg_d_spt), 2, 0.01);
    EXPECT_EQ(host.run(2, eCMD_setJerk, { 0, 400 * mm }), 0u);
    EXPECT_NEAR(increments(data.pg_j_spt), 1, 0.01);
    EXPECT_EQ(host.run(2, eCMD_setPositionLimits, { 0, -3, 5 }), 0u);
    EXPECT_EQ(increments(data.LowerPositionLimit), -3);
    EXPECT_EQ(increments(data.UpperPositionLimit), 5);
    EXPECT_EQ(host.run(2, eCMD_setPositionWindow, { 0, 7 }), 0u);
    EXPECT_EQ(increments(data.PositionWindowSize), 7);
    EXPECT_EQ(host.run(2, eCMD_setVelocity, { 0, 200 * mm }), eERR_VelocityOutOfLimits);
}

TEST_F(Mailbox, WritesObjectsOfTheDriveOrRefusesWithoutAWrite)
{
    constexpr u32 cUntouched = 9999, cRefused = eERR_WrongParameterValue;
    const struct {
        u8 code;
        StageHost::Parameters parameters;
        u16 object;
        u32 value, result = 0;
    } cases[] = {
        { eCMD_setPulseDelay, { 0, 170 }, 403, 8160 },
        { eCMD_setPulseDelay, { 0, 171 }, 403, cUntouched, cRefused },
        { eCMD_setPulseDelay, { 0, 1366 }, 403, cUntouched, cRefused }, // 32 in 16 bits
        { eCMD_setPulseDelay, { 0, -1 }, 403, cUntouched, cRefused },
        { eCMD_setPulseMode, { 0, 2 }, 401, 2 },
        { eCMD_setPulseMode, { 0, -1 }, 401, cUntouched, cRefused },
        { eCMD_setPulseData, { 0, 11, 3000, 1000 }, 402, 199 },
        { eCMD_setPulseData, { 0, 2, 0, 65'536 }, 402, 4095 },
        { eCMD_setPulseData, { 0, 2, NTypes::I32_MIN, NTypes::I32_MAX }, 402, 4095 },
        { eCMD_setPulseData, { 0, 12, 0, 10 }, 402, cUntouched, cRefused },
        { eCMD_setPulseData, { 0, 1, 0, 1000 }, 402, cUntouched, cRefused },
        { eCMD_setPulsOutputMode, { 0, 21 }, 418, 21 },
        { eCMD_setPulsOutputMode, { 0, 21 }, 417, 0x8000 },
        { eCMD_writeVX2_Object, { 0, 256, -2 }, 256, 0xFFFE },
        { eCMD_writeVX2_Object, { 0, 300, 1 }, 300, cUntouched, cDriveHasNoSuchObject },
    };
    start();
    for (const auto& c : cases) {
        Machine::axis(1).objects[c.object] = cUntouched;
        EXPECT_EQ(host.run(1, c.code, c.parameters), c.result) << &c - cases;
        EXPECT_EQ(Machine::axis(1).objects[c.object], c.value) << &c - cases;
    }
}

TEST_F(Mailbox, AnswersQuestionsInTheResults)
{
    const struct {
        u8 code;
        StageHost::Parameters parameters;
        i32 first, second;
    } cases[] = {
        { eCMD_readVersionInfo, { 0, 0 }, 0x30003, 0 },
        { eCMD_getEncoderState, { 9 }, 7, 0 },
        { eCMD_getEncoderState, { 1 }, -8, 0 },
        { eCMD_readVX2_Object, { 0, 181 }, 10, 0 },
        { eCMD_readVersionInfo, { 0, 1 }, 0x201, 0x40020 },
        { eCMD_readVersionInfo, { 0, 2 }, 0x202, 0x40020 },
        { eCMD_setMeanderParam, { 0 }, 0, 0 },
    };
    start();
    Machine::axis(3).objects[507] = 7;
    Machine::axis(3).objects[508] = 0xFFF8;
    for (const auto& c : cases) {
        EXPECT_EQ(host.run(3, c.code, c.parameters), 0u) << &c - cases;
        EXPECT_EQ(host.in.DRV[3].result_1, c.first) << &c - cases;
        EXPECT_EQ(host.in.DRV[3].result_2, c.second) << &c - cases;
    }
}

TEST_F(Mailbox, HandsACompensationTableOutAndTakesAChangedOneToTheDrive)
{
    setStageParameter("DRIVE0/CONFIG", "COMPENSATION_FILENAME", "x.xml");
    start();
    InitPar[0].CompensationTable.Values[0] = 11;
    ASSERT_EQ(host.run(0, eCMD_RdWrCompensationTable, { 0, 0 }), 0u);
    block().CompensationTable.Values[1] = 22;
    ASSERT_EQ(host.run(0, eCMD_RdWrCompensationTable, { 0, 1 }), 0u);
    const u8* values = Machine::axis(0).compensationTable + 4 + offsetof(tsCompensationTable, Values);
    EXPECT_EQ(values[0], 11);
    EXPECT_EQ(values[2], 22);
    const std::atomic<u32>& isEnabled = Machine::axis(0).objects[412];
    EXPECT_EQ(isEnabled, 0u) << "before the first homing";

    home({ 0 });
    const auto startInDrive = [=] { return std::vector<u8>(values - 6, values - 2); };
    const std::vector<u8> start = startInDrive();
    ASSERT_EQ(host.run(0, eCMD_RdWrCompensationTable, { 0, 1 }), 0u);
    EXPECT_EQ(isEnabled, 1u);
    EXPECT_EQ(startInDrive(), start) << "at the reference offset";
}

TEST_F(Mailbox, AcknowledgesOrCancelsWhateverItIsGiven)
{
    start();
    std::mt19937 random(16);
    const auto number = [&]() -> i32 {
        constexpr i32 cTelling[] = { 0, 1, -1, 2, 1000, 20 * mm, 100'000'000, NTypes::I32_MAX, NTypes::I32_MIN };
        return random() % 4 != 0 ? cTelling[random() % std::size(cTelling)]
                                 : static_cast<i32>(random()) >> random() % 32;
    };
    for (int round = 0; round < 1500; ++round) {
        const int drive = static_cast<int>(random() % cDrives);
        // Without homings hardly anything would move.
        const u8 code = round % 10 == 0 ? u8 { eCMD_doHoming } : static_cast<u8>(random() % 46);
        const StageHost::Parameters parameters { static_cast<u8>(random() % 9), number(), number(), number() };
        host.out.HDR.v_scale = static_cast<u8>(random() % 130);
        host.start(drive, code, parameters);
        if (host.result(drive, code == eCMD_doHoming ? 3 : 0.1) == StageHost::cNoAnswer) {
            ASSERT_NE(host.cancel(drive), StageHost::cNoAnswer)
                << "round " << round << ": code " << +code << " (" << +parameters.P0 << ", " << parameters.P1 << ", "
                << parameters.P2 << ", " << parameters.P3 << ")";
        }
    }
    for (int drive = 0; drive < cDrives; ++drive) // a gear of 1000 to 1 is allowed, though no axis can follow it
        Machine::axis(drive).jumps = 0;
}
