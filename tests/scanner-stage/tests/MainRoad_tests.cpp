// From a host on the network to the simulated axes, through the real programs and on the real clock. A machine takes
// seconds to start, so one test goes a long way. The details are tested in controller/stage.
#include "DncClientSettings.h"
#include "NMeander.h"
#include "RunningMachine.h"
#include "TestApplication.h"
#include "UdpHost.h"
#include "drivedatarecord.h"
#include "errorcodes.h"
#include "fpgarecords.h"
#include "jumpcutrecord.h"
#include "z7tEtherCatBus.h"

#include <optional>

using namespace NLxc40;

namespace {

constexpr i32 mm = cMillimetre;
constexpr i32 cZeroPulse = 40 * mm; // where an axis is at position 0

struct MainRoad : testing::Test {
    static constexpr int cDrives = 6;

    template<typename T>
    static void setStageParameter(const QString& group, const QString& key, T value)
    {
        RunningMachine::setParameter(group, key, value, "user.xml");
    }

    void start(const QStringList& options = {})
    {
        setStageParameter("", "VERSION", u8 { 2 });
        setStageParameter("GENERAL", "NO_OF_DRIVES", u16 { cDrives });
        machine.emplace(options + QStringList("-lxc40"));
        setUpDncClient();
        udpHost.emplace();
        ASSERT_TRUE(host().waitFor(cDrives - 1, eFLG_Init));
    }
    void TearDown() override { EXPECT_EQ(RunningMachine::jumps(), 0u); }

    UdpHost& host() { return *udpHost; }
    static SDrivePanel& axis(int drive) { return board_drive(2 * drive); }

    void runOnAll(u8 code, StageHost::Parameters parameters = {})
    {
        for (int drive = 0; drive < cDrives; ++drive)
            host().start(drive, code, parameters);
        for (int drive = 0; drive < cDrives; ++drive)
            ASSERT_EQ(host().result(drive), 0u) << "code " << +code << " on drive " << drive;
    }
    bool axisComesTo(int drive, i32 position, i32 tolerance = 1)
    {
        return host().waitUntil([&] { return std::abs(axis(drive).position - cZeroPulse - position) <= tolerance; });
    }
    bool passes(int drive, i32 position)
    {
        return host().waitUntil([&] { return host().position(drive) > position; });
    }

    void runsMeanders();
    void runsJumpCuts();
    void keepsOffWhatIsSwitchedOffWithAJob();
    void positionsWithCompensation();
    void cancelsAVector();
    void redirectsAJerkLimitedMove();
    void couplesGearAndGantry();
    void stopsTheMachine(const std::function<void()>& mishap);

    TestApplication application;
    std::optional<RunningMachine> machine;
    std::optional<UdpHost> udpHost;
};

// Drive 0 has a table of its own, and between drives 2 and 3 there is one that corrects drive 2 by 0.05 mm everywhere.
void writeCompensationFiles()
{
    const QString folder = "/QUILLON/configurations/param/";
    writeFile(
        folder + "axis.xml",
        "<C_COMPENSATION_FORMAT><HEADER><MIN>0</MIN><MAX>10</MAX></HEADER><POINTLIST><POINT><POSITION>0</POSITION>"
        "<ADJUST>0.00425</ADJUST></POINT></POINTLIST></C_COMPENSATION_FORMAT>");
    const QByteArray row =
        "<ROW>" + QByteArray("<POINT><ADJ_0>0.05</ADJ_0><ADJ_1>0</ADJ_1></POINT>").repeated(2) + "</ROW>";
    writeFile(folder + "xy.xml",
              "<C_TABLE_COMPENSATION_FORMAT><HEADER><DRIVE_0>2</DRIVE_0><DRIVE_1>3</DRIVE_1><START_0>-100</START_0>"
              "<START_1>-100</START_1><DELTA_0>400</DELTA_0><DELTA_1>400</DELTA_1><SIZE_0>2</SIZE_0><SIZE_1>2</SIZE_1>"
              "</HEADER><POINTLIST>"
                  + row.repeated(2) + "</POINTLIST></C_TABLE_COMPENSATION_FORMAT>");
    MainRoad::setStageParameter("DRIVE0/CONFIG", "COMPENSATION_FILENAME", QString("axis.xml"));
    MainRoad::setStageParameter("DRIVE0/CONFIG", "TABLE_COMPENSATION_FILENAME", QString("xy.xml"));
}

// Three lines, with ramps of 1.5 mm. So slow that the drives can follow even if a busy machine lets the queue run dry.
void MainRoad::runsMeanders()
{
    host().write(eOBJ_ME_EX, NMeander::tsExposure { 1, 2, 1, 7, 0.5, 1, 3, 2, {} });
    host().write(eOBJ_ME_PG, NMeander::tsLimits { 50, 50, 1000, 1000, 100'000, 100'000, 0 });
    NMeander::tsParameters parameters {};
    host().read(eOBJ_ME_PA, parameters);
    for (const u8 options : { u8 { 0 }, NMeander::eEnEncoderFct }) {
        parameters.ME_CTRL_FLAGS = options;
        host().write(eOBJ_ME_PA, parameters);
        ASSERT_EQ(host().run(0, eCMD_doMeander), 0u);
        EXPECT_TRUE(axisComesTo(0, 85 * mm / 10, mm / 50) && axisComesTo(1, 25 * mm / 10)); // up to a pixel earlier
        EXPECT_TRUE(host().waitFor(0, eFLG_S_Arc) && host().waitFor(1, eFLG_S_Arc));
    }
}

// Drive 0 is Y and drive 1 is Z, which has a second for its way into the one cut.
void MainRoad::runsJumpCuts()
{
    NJumpCut::tsParameters parameters {};
    host().read(eOBJ_JC_PAR, parameters);
    parameters.JC_NO_CUTS = 1;
    parameters.JC_S_END_Y = 24 * mm;
    host().write(eOBJ_JC_BUFFER, NJumpCut::tsCut { 2 * mm, 22 * mm });
    host().write(eOBJ_JC_PG, NJumpCut::tsVelocities { 20, 0, 50, 0, 0 });
    for (const u16 mode : { u16 { 0 }, NJumpCut::eJC_BN_CTRL_Continous }) {
        parameters.JC_Ctrl = mode;
        host().write(eOBJ_JC_PAR, parameters);
        ASSERT_EQ(host().run(0, eCMD_doJumpCut), 0u);
        EXPECT_TRUE(axisComesTo(0, mode == 0 ? 22 * mm : 24 * mm) && axisComesTo(1, parameters.JC_S_UP_Z0));
    }
}

// Both come in one exchange, at any moment of the cycle.
void MainRoad::keepsOffWhatIsSwitchedOffWithAJob()
{
    NJumpCut::tsParameters parameters {};
    host().read(eOBJ_JC_PAR, parameters);
    parameters.JC_Ctrl = NJumpCut::eJC_BN_CTRL_AutoEnable;
    host().write(eOBJ_JC_PAR, parameters);
    StageHost& stage = host();
    for (int attempt = 0; attempt < 200 && !HasFailure(); ++attempt) {
        ASSERT_EQ(stage.run(1, eCMD_doPowerOff), 0u);
        stage.write(0, eCMD_doJumpCut);
        stage.write(1, eCMD_doPowerOff);
        bool hasPower = false;
        stage.waitUntil([&] {
            hasPower |= (axis(1).status & NFPGA::State::eOperationEnabled) != 0;
            return !stage.isPending(0) && !stage.isPending(1);
        });
        EXPECT_EQ(stage.error(0), eERR_CommandCanceled);
        EXPECT_FALSE(hasPower);
    }
    runOnAll(eCMD_doPowerOn);
}

void MainRoad::positionsWithCompensation()
{
    runOnAll(eCMD_goPosition, { 0, 5 * mm });
    EXPECT_TRUE(host().waitFor(1, eFLG_S_Arc));
    EXPECT_TRUE(axisComesTo(1, 5 * mm));
    EXPECT_TRUE(axisComesTo(2, 5 * mm - 500));
    EXPECT_EQ(axis(0).compensationTable[18], 42); // its first value
}

// Far and slow, so that the host is in time on the busiest machine.
void MainRoad::cancelsAVector()
{
    host().start(0, eCMD_doVector, { 1, 200 * mm, 100 * mm, 10 * mm });
    ASSERT_TRUE(passes(0, 6 * mm));
    EXPECT_EQ(host().cancel(0), eERR_CommandCanceled);
    EXPECT_TRUE(host().waitFor(0, eFLG_S_Arc) && host().waitFor(1, eFLG_S_Arc));
    EXPECT_EQ(host().run(0, eCMD_doVector, { 1, 2 * mm, 3 * mm }), 0u);
    EXPECT_TRUE(axisComesTo(0, 2 * mm) && axisComesTo(1, 3 * mm));
}

void MainRoad::redirectsAJerkLimitedMove()
{
    host().start(0, eCMD_goPositionJL, { 0, 200 * mm, 10 * mm });
    ASSERT_TRUE(passes(0, 3 * mm));
    host().out.DRV[0].Parameter_1 = mm;
    host().out.DRV[0].Parameter_2 = 50 * mm;
    EXPECT_TRUE(axisComesTo(0, mm));
    EXPECT_TRUE(host().waitFor(0, eFLG_S_Arc));
    EXPECT_EQ(host().cancel(0), 0u);
}

void MainRoad::couplesGearAndGantry()
{
    ASSERT_EQ(host().run(1, eCMD_setGearMode, { 0, 1, 2, 1 }), 0u);
    EXPECT_EQ(host().run(0, eCMD_goPosition, { 0, 5 * mm }), 0u);
    EXPECT_TRUE(axisComesTo(1, 5 * mm, 2));

    ASSERT_EQ(host().run(4, eCMD_doPowerOff) | host().run(5, eCMD_doPowerOff), 0u);
    ASSERT_EQ(host().run(4, eCMD_setGantryMode, { 5, 1 }), 0u);
    ASSERT_EQ(host().run(4, eCMD_doHoming), 0u);
    EXPECT_EQ(host().run(4, eCMD_goPosition, { 0, 4 * mm }), 0u);
    EXPECT_TRUE(axisComesTo(4, 4 * mm) && axisComesTo(5, 4 * mm));
    ASSERT_EQ(host().run(4, eCMD_doPowerOff), 0u);
    ASSERT_EQ(host().run(4, eCMD_setGantryMode, { 5, 0 }), 0u);
}

// The number of a drive is that of its fault reaction. Drive 5 stands by.
void MainRoad::stopsTheMachine(const std::function<void()>& mishap)
{
    runOnAll(eCMD_doPowerOn);
    runOnAll(eCMD_goPosition, { 0, 0 });
    for (int drive = 0; drive < 5; ++drive)
        host().start(drive, eCMD_goPosition, { 0, 200 * mm, 5 * mm });
    ASSERT_TRUE(passes(4, mm));
    host().out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    mishap();
    for (int drive = 0; drive < 5; ++drive)
        EXPECT_EQ(host().result(drive), eERR_MachineStop) << drive;

    EXPECT_TRUE(axisComesTo(4, 0));
    EXPECT_TRUE(host().waitFor(3, eFLG_On | eFLG_Zero));
    EXPECT_FALSE(host().has(1, eFLG_On) || host().has(2, eFLG_On));
    EXPECT_TRUE(passes(0, host().position(3) + mm)); // it goes on

    host().isHeartBeating = true;
    host().out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
    runOnAll(eCMD_FaultReset);
}

} // namespace

TEST_F(MainRoad, LeadsFromPowerOnThroughEveryKindOfMoveToEveryFaultReaction)
{
    writeCompensationFiles();
    setStageParameter("GENERAL", "HEART_BEAT_TIME_ms", i32 { 1000 });
    for (u8 drive = 0; drive < 5; ++drive)
        setStageParameter(QStringLiteral("DRIVE%1/CONFIG").arg(drive), "FAULT_REACTION_MODE", drive);
    start();
    runOnAll(eCMD_doPowerOn);
    runOnAll(eCMD_doHoming);
    runsMeanders();
    runsJumpCuts();
    keepsOffWhatIsSwitchedOffWithAJob();
    positionsWithCompensation();
    cancelsAVector();
    redirectsAJerkLimitedMove();
    couplesGearAndGantry();

    stopsTheMachine([&] {
        host().isHeartBeating = false;
        EXPECT_TRUE(host().waitUntil([&] { return (host().in.HDR.state & ePSTATE_HeartError) != 0; }));
    });
    stopsTheMachine([&] {
        axis(5).raiseFault = eE2_MotorTemperature;
        EXPECT_TRUE(host().waitUntil([&] { return host().error(5) == eE2_MotorTemperature; }));
    });
}

TEST_F(MainRoad, LeadsADriveAfterTheDistanceSensor)
{
    start({ "-ec" });
    ASSERT_EQ(host().run(2, eCMD_doHoming), 0u);
    constexpr u32 cMasterState = 0x3B10, cOperating = 3;
    u8 state = 0;
    ASSERT_TRUE(eventually([&] { return host().read(cMasterState, state), state == cOperating; }));

    ethercat_panel().focusPosition = cZeroPulse;
    host().start(2, eCMD_doFocusControl, { 0, 0x3101'3001, 1 });
    for (const i32 surface : { mm, mm + 30, -mm }) {
        ethercat_panel().focusPosition = cZeroPulse + surface;
        EXPECT_TRUE(axisComesTo(2, surface, 5)) << surface;
    }
    EXPECT_EQ(host().cancel(2), 0u);
}

// Each command leaves its parameters in the drive's record, from where the test wipes them: a second run brings them back.
TEST_F(MainRoad, CarriesTwentyThousandCommandsEachOnceAndWithItsOwnParameters)
{
    start();
    volatile TG::tsDriveData* records =
        *RunningMachine::block<TG::tsDriveData[TG::cMaxDrives]>(NShMem::eBlock_DrivesActual);
    const auto wipe = [&](int drive) { records[drive].LowerPositionLimit = records[drive].UpperPositionLimit = 0; };
    const auto limitsOf = [&](int drive) {
        return std::pair<i64, i64>(records[drive].LowerPositionLimit >> 32, records[drive].UpperPositionLimit >> 32);
    };
    const auto limitsFor = [](i32 number) { return std::pair<i64, i64>(-number, 7 * number); };
    for (int drive = 0; drive < cDrives; ++drive)
        wipe(drive);

    constexpr i32 cCommands = 20'000;
    i32 running[cDrives] = {}; // the number of the command, from 1 on
    i32 started = 0, done = 0;
    const auto serve = [&](int drive) {
        if (host().isPending(drive))
            return;
        const i32 number = std::exchange(running[drive], 0);
        ASSERT_EQ(limitsOf(drive), limitsFor(number)) << "drive " << drive << " after " << done;
        if (number != 0) {
            ASSERT_EQ(host().in.DRV[drive].State & (eFLG_Done | eFLG_Busy | eFLG_Err), eFLG_Done) << number;
            wipe(drive);
            ++done;
        } else if (started < cCommands) {
            running[drive] = ++started;
            host().start(drive, eCMD_setPositionLimits, { 0, -started, 7 * started });
        }
    };
    host().waitUntil(
        [&] {
            for (int drive = 0; drive < cDrives; ++drive)
                serve(drive);
            return done == cCommands || HasFailure();
        },
        240);
    EXPECT_EQ(done, cCommands);
}
