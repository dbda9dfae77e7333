// What the encoder emulation leaves in the objects of the drive.
#include "SimulatedStage.h"
#include "drive.h"

#include <map>

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;
constexpr i32 cPixel = 10'050'000; // pm: 100.5 increments

struct EncoderEmulation : SimulatedStage {
    void SetUp() override
    {
        setStageParameter("DRIVE0/UNITS", "PIXEL_RESOLUTION", i64 { 100'000 });
        setStageParameter("DRIVE0/SPECIAL", "F_SCANNER", 4.0);
        start();
        home({ 0 });
    }

    u32 setUp(u8 mode, i32 p1 = 0, i32 p2 = 0, i32 p3 = 0)
    {
        return host.run(0, eCMD_setEncoderEmulationParameter, { mode, p1, p2, p3 });
    }

    static void expectObjects(const std::map<int, i32>& values)
    {
        for (const auto& [object, value] : values)
            EXPECT_EQ(static_cast<i32>(Machine::axis(0).objects[object]), value) << "object " << object;
    }
};

} // namespace

TEST_F(EncoderEmulation, LaysItsGridOverAnAreaAndWaitsHalfAPixelInFrontOfIt)
{
    // 10 mm are 995 pixels and 2.5 increments, the 10 mm of the area round up to 1990 - 995.
    ASSERT_EQ(setUp(0, cPixel, 10 * mm, 20 * mm), 0u);
    expectObjects({ { 402, 99 },
                    { 441, 50'000 },
                    { 415, 995 },
                    { 414, 1990 },
                    { 424, 995 },
                    { 423, 1990 },
                    { 417, 8 },
                    { 418, 21 },
                    { 403, 96 },
                    { 506, 23 } });
    EXPECT_NEAR(host.position(0), 10 * mm - 50, 1);
    EXPECT_TRUE(host.waitFor(0, eFLG_S_Arc, 0.1));

    ASSERT_EQ(setUp(1, -3, 2, 5), 0u);
    expectObjects({ { 424, 992 }, { 423, 1987 }, { 403, 192 }, { 422, 480 } });
}

TEST_F(EncoderEmulation, TellsTheDriveTheDirectionOfEveryScanAndReportsAfterIt)
{
    ASSERT_EQ(host.run(0, eCMD_setEncoderEmulationParameterV2, { 0, cPixel, 10 * mm, 995 }), 0u);
    EXPECT_EQ(host.in.DRV[0].result_1, 19'9998);

    Machine::axis(0).objects[509] = 77; // of an earlier scan
    host.start(0, eCMD_goPosition, { 0, 21 * mm, -1 });
    ASSERT_TRUE(host.waitFor(0, eFLG_V_Arc));
    EXPECT_NEAR(static_cast<double>(Machine::drive(0).sg_v_out >> 32) * Machine::cSecond, 100.5 * 4000 * 0.94 * 0.94,
                4000);
    expectObjects({ { 417, 8 | 0x44 }, { 509, 0 } });
    Machine::axis(0).objects[507] = 3;
    Machine::axis(0).objects[509] = 12;
    ASSERT_EQ(host.result(0), 0u);
    EXPECT_EQ(host.in.DRV[0].result_1, 3);
    EXPECT_EQ(host.in.DRV[0].result_2, 12);

    ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 9 * mm }), 0u);
    expectObjects({ { 417, 8 | 0xC2 } });

    ASSERT_EQ(setUp(3, 0, 1), 0u); // pulses by the clock: moves leave them alone
    ASSERT_EQ(host.run(0, eCMD_goPosition, { 0, 21 * mm }), 0u);
    expectObjects({ { 417, 1 }, { 418, 0x75 }, { 420, 48'000 } });
}

TEST_F(EncoderEmulation, TakesNegativeDelaysAndAFrequencyThatIsOnlyForPulsesByTheClock)
{
    InitPar[0].EncPulseDelay_N = -96;
    InitPar[0].EncCountFreq = 100'000;
    Machine::axis(0).objects[420] = 4711;
    ASSERT_EQ(setUp(0, cPixel, 10 * mm, 20 * mm), 0u);
    expectObjects({ { 403, 96 }, { 422, 0x10000 - 96 }, { 420, 4711 } });
    ASSERT_EQ(setUp(1, 0, -3, -1), 0u);
    expectObjects({ { 403, 0x10000 - 288 }, { 422, 0x10000 - 96 } });
    ASSERT_EQ(setUp(3), 0u);
    expectObjects({ { 420, 480 } });
}

TEST_F(EncoderEmulation, LaysAnAreaOfPixelsOfTheDefaultSize)
{
    ASSERT_EQ(host.run(0, eCMD_setEncoderEmulationParameterV2, { 0, 0, 10 * mm, 995 }), 0u);
    EXPECT_EQ(host.in.DRV[0].result_1, 10 * mm + 9950);
    EXPECT_EQ(Machine::axis(0).objects[414] - Machine::axis(0).objects[415], 995u);
}

TEST_F(EncoderEmulation, ScansNoFasterThanTheDriveMayGo)
{
    ASSERT_EQ(setUp(0, cPixel, 10 * mm, 20 * mm), 0u);
    DV::DCMD_setVelocityLimits(0, -100 * cIncrement, 100 * cIncrement);
    host.start(0, eCMD_goPosition, { 0, 21 * mm, -1 });
    ASSERT_TRUE(host.waitFor(0, eFLG_V_Arc));
    EXPECT_NEAR(static_cast<double>(Machine::drive(0).sg_v_out >> 32), 100, 1);
    EXPECT_EQ(host.result(0), 0u);
}

TEST_F(EncoderEmulation, SplitsAShiftIntoWholePixelsAndOffsets)
{
    ASSERT_EQ(setUp(0, 10'000'000, 10 * mm, 20 * mm), 0u);
    ASSERT_EQ(setUp(6, 230), 0u);
    expectObjects({ { 415, 1002 }, { 414, 2002 }, { 545, 30 }, { 424, 1003 }, { 423, 2003 }, { 546, 70 } });
    ASSERT_EQ(setUp(6, -230), 0u);
    expectObjects({ { 415, 997 }, { 414, 1997 }, { 545, 70 }, { 424, 998 }, { 423, 1998 }, { 546, 30 } });
    ASSERT_EQ(setUp(0, 10'000'000, 10 * mm, 20 * mm), 0u);
    expectObjects({ { 415, 0 }, { 414, 1000 }, { 545, 0 }, { 424, 0 }, { 423, 1000 }, { 546, 0 } });

    ASSERT_EQ(setUp(6, 230), 0u);
    ASSERT_EQ(host.run(0, eCMD_writeVX2_Object, { 0, 545, 40 }), 0u);
    ASSERT_EQ(setUp(0, 10'000'000, 10 * mm, 20 * mm), 0u);
    expectObjects({ { 545, 40 }, { 546, 0 } }); // the host's own stays

    ASSERT_EQ(setUp(5, 10'000'000, 99'000'000, -5), 0u);
    expectObjects({ { 545, 100 }, { 546, 0 } });
    Machine::axis(0).objects[25] = 0x40012; // too old for offsets
    EXPECT_EQ(setUp(5, 10'000'000, 0, 0), 369u);
    expectObjects({ { 545, 100 } });
}

TEST_F(EncoderEmulation, RunsFreeOrRefusesWhatItWouldDivideByZero)
{
    ASSERT_EQ(setUp(2, cPixel), 0u);
    const std::map<int, i32> freeRunning = { { 418, 17 }, { 402, 99 }, { 441, 50'000 }, { 417, 8 }, { 415, 0 } };
    expectObjects(freeRunning);

    InitPar[0].PIXEL_RESOLUTION = InitPar[0].EncCountFreq = 0;
    for (const u8 mode : { 0, 2, 3, 5, 6, 7 })
        EXPECT_EQ(setUp(mode), eERR_ParameterError) << +mode;
    expectObjects(freeRunning);
}

TEST_F(EncoderEmulation, RefusesWhatTheDriveCannotHoldBeforeItWritesAnything)
{
    constexpr i32 cWide = 655'360'000; // pm: as many increments as a pixel can have at P_FACTOR 10
    using Par = tsInitPar;
    const struct {
        u8 mode;
        i32 p1, p2, p3;
        void (*change)(Par&) = [](Par&) {};
    } cases[] = {
        { 0, 9'999, 0, mm },
        { 0, cWide + 10'000, 0, mm },
        { 0, cPixel, 0, mm, [](Par& par) { par.EncPulseDelay = 32'768; } },
        { 0, cPixel, 0, mm, [](Par& par) { par.EncPulseDelay_N = -32'769; } },
        { 0, cPixel, 0, mm, [](Par& par) { par.EncPulseWidth = 65'536; } },
        { 0, cWide, 0, mm, [](Par& par) { par.EncPulseShift_N = 4e8; } },
        { 1, 0, 342, 0 },
        { 1, 0, 0, -342 },
        { 2, 9'999, 0, 0 },
        { 2, cWide + 10'000, 0, 0 },
        { 3, 0, 342, 0 },
        { 3, 0, 0, 0, [](Par& par) { par.EncCountFreq = 732; } },
        { 4, 65'536, 0, 0 },
        { 5, cWide, 400'000'000, 0 },
        { 5, cWide, -400'000'000, 0 },
        { 6, 4000, 0, 0 },
    };
    InitPar[0].p_factor = 10;
    ASSERT_EQ(setUp(0, cWide, mm, 2 * mm), 0u);
    expectObjects({ { 402, 65'535 } });
    const Par sound = InitPar[0];
    SDrivePanel& panel = Machine::axis(0);
    panel.objects[509] = 77;
    const auto objects = [&] { return std::vector<u32>(panel.objects + 401, std::end(panel.objects)); };
    const std::vector<u32> before = objects();
    for (const auto& c : cases) {
        c.change(InitPar[0] = sound);
        EXPECT_EQ(setUp(c.mode, c.p1, c.p2, c.p3), eERR_ParameterError) << "case " << &c - cases;
        EXPECT_EQ(objects(), before) << "case " << &c - cases;
    }
}

namespace {

struct Resolution {
    i64 resolution, factor;
};
void PrintTo(const Resolution& each, std::ostream* out)
{
    *out << each.resolution << "x" << each.factor;
}

struct PulsePitch : SimulatedStage, testing::WithParamInterface<Resolution> {
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, PulsePitch,
                         testing::Values(Resolution { 100, 1 }, Resolution { 1000, 1 }, Resolution { 100'000, 1 },
                                         Resolution { 100, 10 }, Resolution { 100'000, 10 }));

TEST_P(PulsePitch, IsThatOfThePixelByEveryCommand)
{
    constexpr u8 cDrive = 2;
    const auto [resolution, factor] = GetParam();
    setStageParameter("DRIVE0/UNITS", "PIXEL_RESOLUTION", i64 { 10'000 });
    setStageParameter("DRIVE2/UNITS", "PIXEL_RESOLUTION", resolution);
    setStageParameter("DRIVE2/UNITS", "P_FACTOR", factor);
    start();
    home({ 1, cDrive });
    SDrivePanel& panel = Machine::axis(cDrive);
    panel.positiveSwitch = 2000 * mm;
    ASSERT_EQ(host.run(cDrive, eCMD_setPositionLimits, { 0, -mm, 190 * mm }), 0u);
    block().ME.ME_PA.ME_CTRL_FLAGS = NMeander::eEnEncoderFct;

    const i32 pixel = static_cast<i32>(100 * resolution); // 10 µm
    const std::pair<u8, StageHost::Parameters> commands[] = {
        { eCMD_setEncoderEmulationParameter, { 0, pixel, 40 * mm, 140 * mm } },
        { eCMD_setEncoderEmulationParameterV2, { 0, pixel, 40 * mm, 10'000 } },
        { eCMD_doMeander, {} },
    };
    for (const auto& [code, parameters] : commands) {
        SCOPED_TRACE(+code);
        panel.objects[402] = panel.objects[414] = panel.objects[415] = 0;
        ASSERT_EQ(host.run(cDrive, code, parameters), 0u);
        EXPECT_EQ(panel.objects[402], 100 * factor - 1);
        EXPECT_EQ(panel.objects[414] - panel.objects[415], 10'000u);
    }
}
