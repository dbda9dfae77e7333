// The stage beside a built-in application or the CNC: they command the same drives, and an order of the host reaches a drive
// whoever moves it.
#include "SimulatedStage.h"
#include "application.h"
#include "drive.h"
#include "drivemask.h"
#include "fpgarecords.h"
#include "krt88drives.h"

#include <array>
#include <functional>

using namespace NLxc40;
using Machine::axis;
using Machine::setInput;

namespace {

constexpr i32 cZeroPulse = 40 * cMillimetre;
constexpr i32 cFar = 250 * cMillimetre; // a homing has a long way from here
constexpr int cDoor = 9, cCover = 3;    // inputs, on while all is well
constexpr u16 cAll = 0xF;

bool hasPower(int drive)
{
    return (axis(drive).status & NFPGA::State::eOperationEnabled) != 0;
}

struct Commanders : SimulatedStage {
    void startWith(std::vector<std::string> options)
    {
        board_panel().inputs[0] = 1 | 1 << cDoor | 1 << cCover; // the operator's are off
        board_panel().inputs[1] = 0;
        start(std::move(options));
        placeAxes();
    }

    // Away from where an earlier homing has left them.
    void placeAxes()
    {
        for (int drive = 0; drive < cDrives; ++drive)
            ASSERT_EQ(host.run(drive, eCMD_doPowerOff), 0u);
        for (int drive = 0; drive < cDrives; ++drive)
            axis(drive).position = cFar + drive * 1000;
        host.wait(0.05);
    }

    void cancel(u16 drives)
    {
        for (const u16 drive : drivesIn(drives))
            host.out.DRV[drive].Command = eCMD_cancelCommand;
        host.exchange();
        host.exchange();
        for (const u16 drive : drivesIn(drives)) // as the PC's library does it
            host.out.DRV[drive].Command = eCMD_doNothing;
    }

    double millimetresIn(double seconds) // of the axis that moves most
    {
        std::array<i32, cDrives> from;
        for (int drive = 0; drive < cDrives; ++drive)
            from[drive] = axis(drive).position;
        i32 most = 0;
        host.waitUntil(
            [&] {
                for (int drive = 0; drive < cDrives; ++drive)
                    most = std::max(most, std::abs(axis(drive).position - from[drive]));
                return false;
            },
            seconds);
        return most / static_cast<double>(cMillimetre);
    }

    // --- As the CNC's host ---

    static void give(int drive, i32 code, i32 value = 0)
    {
        NKrt88::paKRT88[drive].N_DNC_PAR = value;
        NKrt88::paKRT88[drive].N_DNC_CMD = code;
    }
    u32 result(int drive)
    {
        const auto& record = NKrt88::paKRT88[drive];
        EXPECT_TRUE(host.waitUntil([&] { return record.N_DNC_CMD == NKrt88::CMD_None; }));
        return static_cast<u32>(record.N_DNC_ERRCode);
    }
    u32 command(int drive, i32 code, i32 value = 0)
    {
        give(drive, code, value);
        return result(drive);
    }
};

struct Operator {
    int mode;
    int startInput;
    std::vector<int> drives; // that it homes
};

struct BesideAnApplication : Commanders, testing::WithParamInterface<Operator> {
    void SetUp() override
    {
        for (int drive = 0; drive < cDrives; ++drive)
            setStageParameter(QString("DRIVE%1/CONFIG").arg(drive), "FAULT_REACTION_MODE", u8 { eFR_Stop });
        startWith({ "-demo", "-m", std::to_string(GetParam().mode) });
        const int ready = GetParam().mode == 9 ? NApplication::eRun : NApplication::eWaitPower; // 9 homes at once
        ASSERT_TRUE(host.waitUntil([=] { return NApplication::paAplData->State == ready; }));
    }
    void press()
    {
        setInput(GetParam().startInput, true);
        host.wait(0.01);
        setInput(GetParam().startInput, false);
    }
    void startHoming()
    {
        placeAxes();
        NApplication::paAplData->State = GetParam().mode == 9 ? NApplication::eRun : NApplication::eWaitPower;
        host.wait(0.01);
        press();
    }
    bool homesAll()
    {
        const auto isHomed = [](int drive) { return DV::DCMD_isFlagSet(drive, TG::cDFR_IsCalibrated); };
        const std::vector<int>& drives = GetParam().drives;
        return host.waitUntil([&] { return std::all_of(drives.begin(), drives.end(), isHomed); }, 100);
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, BesideAnApplication,
                         testing::Values(Operator { 2, 1, { 2 } }, Operator { 9, 58, { 0, 1, 2, 3 } },
                                         Operator { 10, 1, { 1, 2 } }, Operator { 11, 1, { 0, 1, 2, 3 } }),
                         [](const auto& is) { return "InMode" + std::to_string(is.param.mode); });

TEST_P(BesideAnApplication, ACancelEndsItsHomingAndThenItIsOver)
{
    for (const double seconds : { 0.0005, 0.004, 0.02, 0.07, 0.2, 0.45, 0.6, 2.0, 8.2, 9.0 }) {
        SCOPED_TRACE(seconds);
        startHoming();
        host.wait(seconds);
        cancel(cAll);
        EXPECT_LT(millimetresIn(10), 1);
        press();
        EXPECT_TRUE(homesAll());
    }
}

TEST_P(BesideAnApplication, AnOffForAllDrivesEndsItsStartThoughThatGoesDriveByDrive)
{
    for (const double seconds : { 0.004, 0.02, 0.2, 2.0 }) {
        SCOPED_TRACE(seconds);
        startHoming();
        host.wait(seconds);
        for (int drive = 0; drive < cDrives; ++drive)
            host.write(drive, eCMD_doPowerOff);
        for (int drive = 0; drive < cDrives; ++drive)
            EXPECT_EQ(host.result(drive), 0u);
        EXPECT_LT(millimetresIn(10), 0.1);
        for (int drive = 0; drive < cDrives; ++drive)
            EXPECT_FALSE(hasPower(drive)) << drive;
    }
}

TEST_P(BesideAnApplication, ADoorThatOpensWithTheFirstMoveStopsIt)
{
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    for (const u8 reaction : { eFR_Off, eFR_StopOff, eFR_Stop, eFR_GoToParkPosition })
        for (int cycles = 20; cycles < 60; ++cycles) { // when the first drive has come on
            SCOPED_TRACE(testing::Message() << "reaction " << +reaction << ", cycle " << cycles);
            for (tsInitPar& par : InitPar)
                par.FaultReactionCode = reaction;
            startHoming();
            host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
            Machine::runCycles(cycles);
            setInput(cDoor, false);
            EXPECT_LT(millimetresIn(1), 1);
            setInput(cDoor, true);
            host.out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
            host.wait(0.01);
            for (int drive = 0; drive < cDrives; ++drive)
                ASSERT_EQ(host.run(drive, eCMD_FaultReset), 0u);
        }
}

TEST_P(BesideAnApplication, ADoorThatIsOpenForAMomentEndsItsHomingAlsoBetweenTwoSteps)
{
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    for (double seconds = 0.02; seconds < 12; seconds += 0.02 + seconds / 20) {
        SCOPED_TRACE(seconds);
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        startHoming();
        host.wait(seconds);
        setInput(cDoor, false);
        host.wait(0.02);
        setInput(cDoor, true);
        EXPECT_LT(millimetresIn(10), 1);
        host.out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
        host.exchange();
    }
}

TEST_P(BesideAnApplication, NothingSetsOffWhileTheDoorIsOpen)
{
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    for (const double seconds : { -1.0, 0.6, 2.0 }) { // after the operator's start
        SCOPED_TRACE(seconds);
        setInput(cDoor, seconds > 0);
        startHoming();
        host.wait(std::max(seconds, 0.0));
        setInput(cDoor, false);
        EXPECT_LT(millimetresIn(20), 1);
        setInput(cDoor, true);
        host.wait(0.01);
        for (int drive = 0; drive < cDrives; ++drive)
            ASSERT_EQ(host.run(drive, eCMD_FaultReset), 0u);
        startHoming();
        EXPECT_TRUE(homesAll());
    }
}

// Releasing its start input would send all drives home.
TEST_F(Commanders, AfterACancelTheCommandDrivenApplicationMovesNothingUntilTheNextPress)
{
    constexpr int cGo = 1 << 3, cToggle = 1 << 4, cMove = 1 << 5, cWaitStart = 4;
    startWith({ "-demo", "-m", "8" });
    board_panel().inputs[0] = 1;
    NApplication::tsAplData& app = *NApplication::paAplData;
    ASSERT_TRUE(host.waitUntil([&] { return app.State == cWaitStart; }));
    app.s_dest = 100 * cOneMillimetre;
    app.v_dest = 20 * cIncrement;
    for (const int code : { cToggle, cToggle, cMove }) { // it homes for the first
        SCOPED_TRACE(code);
        board_panel().inputs[0] = 1 | cGo | code;
        EXPECT_GT(millimetresIn(40), 1);
        cancel(cAll);
        EXPECT_LT(millimetresIn(3), 3);
        board_panel().inputs[0] = 1;
        EXPECT_LT(millimetresIn(3), 0.01);
    }
}

namespace {

struct BesideTheCommandApplication : Commanders {
    enum Code { eToggle = 1, eMove, eDrill, eArc, eGear };
    static constexpr int cLid = 10, cWell = 1 | 1 << cDoor | 1 << cLid, cGo = 1 << 3, cZ = 2;
    static constexpr int cWaitStart = 4, cExecute = 5;

    void startIt(std::vector<std::string> options = {})
    {
        options.insert(options.end(), { "-demo", "-m", "8" });
        startWith(options);
        board_panel().inputs[0] = cWell;
        app().s_dest = 50 * cOneMillimetre;
        app().v_dest = 20 * cIncrement;
        app().s_diameter = 30 * cOneMillimetre;
    }
    static NApplication::tsAplData& app() { return *NApplication::paAplData; }

    // The operator presses the start twice, since it may have to switch on for the first. Then he goes on holding it.
    void hold(Code code, int presses = 2)
    {
        const auto isMoved = [&](int drive, u8 state) { return Machine::drive(drive).sg_function == state; };
        const auto isAtIt = [&] {
            return app().State == cExecute
                   && (isMoved(0, TG::SG_STATE_Move) || isMoved(0, TG::SG_STATE_Pos) || isMoved(1, TG::SG_STATE_Gear));
        };
        for (int press = 0; press < presses; ++press) {
            board_panel().inputs[0] = cWell;
            ASSERT_TRUE(host.waitUntil([] { return app().State == cWaitStart; }));
            board_panel().inputs[0] = cWell | cGo | code << 4;
            ASSERT_TRUE(host.waitUntil(isAtIt, 60));
            host.wait(0.2);
        }
    }
};

} // namespace

// In the gear X leads Y and Z.
TEST_F(BesideTheCommandApplication, AnOrderEndsWhatWouldGoOnForEver)
{
    startIt();
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    InitPar[0].FaultReactionCode = eFR_Off;
    const struct {
        const char* name;
        Code code;
        std::function<void()> give;
        bool hasPower;
    } orders[] = {
        { "off", eMove, [this] { EXPECT_EQ(host.run(0, eCMD_doPowerOff), 0u); }, false },
        { "door", eMove, [] { setInput(cDoor, false); }, false },
        { "cancel of X", eGear, [this] { cancel(1 << 0); }, true },
        { "cancel of Y", eGear, [this] { cancel(1 << 1); }, true },
        { "door that closes again", eDrill,
          [this] {
              InitPar[0].FaultReactionCode = eFR_Stop;
              setInput(cDoor, false);
              host.wait(1);
              setInput(cDoor, true);
          },
          true },
    };
    for (const auto& order : orders) {
        SCOPED_TRACE(order.name);
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        hold(order.code);
        EXPECT_GT(millimetresIn(0.1), 0.1);
        order.give();
        host.wait(0.2);
        EXPECT_LT(millimetresIn(5), 0.01);
        EXPECT_EQ(hasPower(0), order.hasPower);
    }
}

// It switches on what it needs, and once for each press. But that press is older than the "off".
TEST_F(BesideTheCommandApplication, ADriveThatIsOffStaysSoWhenAnotherOneFails)
{
    startIt();
    hold(eToggle);
    ASSERT_EQ(host.run(1, eCMD_doPowerOff), 0u);
    host.wait(2);
    axis(cZ).raiseFault = eE2_MotorTemperature;
    host.wait(2);
    EXPECT_FALSE(hasPower(1));
    EXPECT_LT(millimetresIn(10), 0.01);
    hold(eToggle);
    EXPECT_TRUE(hasPower(1));
}

// It switches on and homes by itself when the mains come back, but not after a stop.
TEST_F(BesideTheCommandApplication, NothingSetsOffWhenADoorThatCutsTheMainsCloses)
{
    startIt();
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    InitPar[0].FaultReactionCode = eFR_Stop;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    for (const bool isHeld : { true, false }) {
        SCOPED_TRACE(isHeld);
        hold(eToggle);
        setInput(cDoor, false);
        TG::psPowerData->PowerFlagRegister = TG::cPFR_PowerOff;
        host.wait(1);
        if (!isHeld)
            board_panel().inputs[0] = cWell & ~(1 << cDoor);
        host.wait(1);
        TG::psPowerData->PowerFlagRegister = 0;
        setInput(cDoor, true);
        EXPECT_LT(millimetresIn(20), 0.01);
    }
}

TEST_F(BesideTheCommandApplication, AFailedGearKeepsNoDriveFromTheHost)
{
    startIt();
    hold(eGear);
    axis(0).raiseFault = eE2_MotorTemperature;
    host.wait(1);
    cancel(1 << 1);
    EXPECT_EQ(host.run(1, eCMD_FaultReset), 0u);
}

TEST_F(BesideTheCommandApplication, TheCncHomesADriveRightBehindTheCancelOfAnArc)
{
    startIt({ "-k88" });
    NKrt88::CoverInputNo = cLid; // else it would be the operator's start
    for (int drive = 0; drive < cDrives; ++drive)
        axis(drive).camInput = 100; // else it would be the operator's
    for (int cycles = 0; cycles < 20; ++cycles) {
        SCOPED_TRACE(cycles);
        hold(eArc, 1);
        cancel(cAll);
        Machine::runCycles(cycles);
        EXPECT_EQ(command(0, NKrt88::CMD_Cal), 0u);
    }
}

// Both drills are on their way down, 40 mm deep.
TEST_F(Commanders, ACancelOfOneDrillStopsBoth)
{
    constexpr int cDrill = 59, cHomeAgain = 58;
    startWith({ "-demo", "-m", "9" });
    NApplication::tsAplData& app = *NApplication::paAplData;
    app.s_depth = 40 * cOneMillimetre;
    for (const u16 drives : { 1 << 2, 1 << 3, 1 << 2 | 1 << 3 }) {
        SCOPED_TRACE(drives);
        setInput(cHomeAgain, true);
        host.wait(0.01);
        setInput(cHomeAgain, false);
        host.wait(0.01);
        ASSERT_TRUE(host.waitUntil([&] { return app.State == NApplication::eRun; }, 100));
        const std::array<i32, 2> up = { axis(2).position, axis(3).position };
        setInput(cDrill, true);
        ASSERT_TRUE(host.waitUntil([&] { return axis(2).position > up[0] + cMillimetre; }, 20));
        cancel(drives);
        host.wait(20);
        EXPECT_LT(axis(2).position, up[0] + 5 * cMillimetre);
        EXPECT_LT(axis(3).position, up[1] + 5 * cMillimetre);
        setInput(cDrill, false);
    }
}

// An input that starts nothing there.
TEST_F(Commanders, AMeanderStartsAgainAfterACancelWhateverInput2Says)
{
    startWith({ "-demo", "-m", "13" });
    NApplication::paAplData->ds_meander_y = cOneMillimetre;
    setInput(2, true);
    setInput(1, true);
    ASSERT_TRUE(host.waitUntil([] { return DV::DCMD_isFlagSet(0, TG::cDFR_IsCalibrated); }, 100));
    setInput(1, false);
    ASSERT_TRUE(host.waitUntil([] { return NApplication::paAplData->State == NApplication::eRun; }, 100));
    for (int round = 0; round < 2; ++round) {
        setInput(1, true);
        EXPECT_GT(millimetresIn(1), 1);
        cancel(cAll);
        setInput(1, false);
        host.wait(10);
    }
}

// Y is still short of where it was to go. X travels first.
TEST_F(Commanders, AMeanderStartsAgainAfterACancelOnTheWayOfY)
{
    startWith({ "-demo", "-m", "13" });
    ASSERT_TRUE(host.waitUntil([] { return NApplication::paAplData->State == NApplication::eWaitPower; }));
    setInput(1, true);
    ASSERT_TRUE(host.waitUntil([] { return DV::DCMD_isFlagSet(0, TG::cDFR_IsCalibrated); }, 100));
    host.wait(5);
    setInput(1, false);
    ASSERT_TRUE(host.waitUntil([] { return NApplication::paAplData->State == NApplication::eRun; }, 100));
    setInput(1, true);
    ASSERT_TRUE(host.waitUntil([] { return axis(1).position > cZeroPulse + cMillimetre; }));
    cancel(cAll);
    setInput(1, false);
    host.wait(5);
    setInput(1, true);
    EXPECT_GT(millimetresIn(5), 1);
}

namespace {

// It travels 100 mm to and fro while the operator holds the start input.
struct ToAndFro : Commanders {
    void SetUp() override
    {
        startWith({ "-demo", "-m", "1" });
        ASSERT_TRUE(host.waitUntil([] { return NApplication::paAplData->State == NApplication::eWaitPower; }));
        setInput(1, true);
        host.wait(15);
        setInput(1, false);
        ASSERT_TRUE(host.waitUntil([] { return NApplication::paAplData->State == NApplication::eRun; }));
        ASSERT_EQ(host.run(1, eCMD_FaultReset), 0u);
        NApplication::paAplData->ds_master = 100 * cOneMillimetre;
    }
};

} // namespace

TEST_F(ToAndFro, StaysWhereTheDoorHasStoppedItUntilTheNextPress)
{
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    InitPar[1].FaultReactionCode = eFR_Stop;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    for (const bool isInPause : { true, false, true }) {
        SCOPED_TRACE(isInPause);
        setInput(1, true);
        EXPECT_GT(millimetresIn(1), 1);
        ASSERT_TRUE(host.waitUntil([=] { return !isInPause || Machine::drive(1).sg_function == TG::SG_STATE_Hold; }));
        host.wait(0.03);
        setInput(cDoor, false);
        host.wait(0.3);
        setInput(cDoor, true);
        EXPECT_LT(millimetresIn(5), 0.01);
        setInput(1, false);
        host.wait(0.01);
    }
}

TEST_F(ToAndFro, ACancelEndsItAndTheHostCanMoveTheDriveAtOnce)
{
    for (const double seconds : { 0.11, 0.3, 0.8, 2.13, 4.2 }) {
        SCOPED_TRACE(seconds);
        setInput(1, true);
        host.wait(seconds);
        const i32 place = axis(1).position;
        cancel(cAll);
        host.out.DRV[1].Command = eCMD_doNothing;
        const i32 target = (place - cZeroPulse) / 2;
        EXPECT_EQ(host.run(1, eCMD_goPosition, { 0, target }), 0u);
        EXPECT_LT(millimetresIn(5), 0.01) << "the program goes on";
        EXPECT_NEAR(axis(1).position, cZeroPulse + target, 2);
        setInput(1, false);
        EXPECT_LT(millimetresIn(1), 0.01);
        setInput(1, true);
        EXPECT_GT(millimetresIn(5), 49);
        setInput(1, false);
        host.wait(5);
    }
}

namespace {

struct BesideTheCnc : Commanders {
    void startWithGantry()
    {
        setStageParameter("DRIVE-0/CONFIG", "GANTRY_SLAVE_ID", u8 { 1 });
        startWith({ "-k88" });
    }
};

} // namespace

TEST_F(BesideTheCnc, ItsOffLastsWhateverSwitchesTheDriveOn)
{
    startWithGantry();
    const auto expectOff = [this](std::initializer_list<int> drives) {
        EXPECT_LT(millimetresIn(1), 0.1);
        for (const int drive : drives)
            EXPECT_FALSE(hasPower(drive)) << drive;
    };
    for (int cycles = 0; cycles < 60; cycles += 5) {
        SCOPED_TRACE(testing::Message() << "the stage's homing, cycle " << cycles);
        placeAxes();
        host.start(2, eCMD_doHoming);
        Machine::runCycles(cycles);
        EXPECT_EQ(command(2, NKrt88::eCMD_Off), 0u);
        expectOff({ 2 });
        EXPECT_NE(host.result(2), 0u);
    }
    for (int cycles = 0; cycles < 1300; cycles += 50) {
        SCOPED_TRACE(testing::Message() << "its own gantry, cycle " << cycles);
        placeAxes();
        give(0, NKrt88::CMD_Cal);
        Machine::runCycles(cycles);
        EXPECT_EQ(command(1, NKrt88::eCMD_Off), 0u);
        expectOff({ 0, 1 });
        EXPECT_NE(result(0), 0u);
    }
    EXPECT_EQ(command(0, NKrt88::CMD_Cal), 0u);
    EXPECT_EQ(command(2, NKrt88::CMD_Cal), 0u);
}

TEST_F(BesideTheCnc, ItsCancelledGantryLeavesADriveOnThatTheHostSwitchesOn)
{
    startWithGantry();
    for (int cycles = 10; cycles < 1000; cycles += 1 + cycles / 10)
        for (const int drive : { 0, 1 }) {
            SCOPED_TRACE(testing::Message() << "drive " << drive << ", cycle " << cycles);
            placeAxes();
            give(0, NKrt88::CMD_Cal);
            Machine::runCycles(cycles);
            cancel(1 << drive);
            EXPECT_EQ(host.run(drive, eCMD_doPowerOn), 0u);
            EXPECT_EQ(result(0), eERR_CommandCanceled);
            host.wait(0.1);
            EXPECT_TRUE(hasPower(drive));
        }
}

TEST_F(BesideTheCnc, ACancelOfTheHostEndsWhatItDoes)
{
    startWithGantry();
    for (const int drive : { 0, 2 }) {
        SCOPED_TRACE(drive);
        give(drive, NKrt88::CMD_Cal);
        host.wait(2);
        cancel(cAll);
        EXPECT_LT(millimetresIn(2), 1);
        EXPECT_EQ(result(drive), eERR_CommandCanceled);
        EXPECT_EQ(command(drive, NKrt88::CMD_Cal), 0u);

        give(drive, NKrt88::CMD_Pos, 100 * cMillimetre);
        host.wait(0.5);
        cancel(cAll);
        EXPECT_LT(millimetresIn(2), 3);
        EXPECT_EQ(result(drive), eERR_CommandCanceled);
        EXPECT_EQ(command(drive, NKrt88::CMD_Cal), 0u);
        EXPECT_EQ(command(drive, NKrt88::CMD_Pos, 10 * cMillimetre), 0u);
    }
}

TEST_F(BesideTheCnc, AMoveThatTheHostInterruptsHasNotArrived)
{
    startWith({ "-k88" });
    for (const int drive : { 0, 1 })
        ASSERT_EQ(command(drive, NKrt88::CMD_Cal), 0u);
    for (int cycles = 100; cycles < 120; ++cycles) {
        SCOPED_TRACE(cycles);
        const auto interruptWith = [&](u8 code, StageHost::Parameters parameters) {
            give(0, NKrt88::CMD_Pos, 100 * cMillimetre);
            Machine::runCycles(cycles);
            const u32 answer = host.run(0, code, parameters);
            EXPECT_EQ(result(0), eERR_CommandCanceled);
            EXPECT_LT(millimetresIn(1), 0.1);
            EXPECT_EQ(command(0, NKrt88::CMD_Cal), 0u);
            return answer;
        };
        EXPECT_EQ(interruptWith(eCMD_goPosition, { 0, 50 * cMillimetre }), eERR_ChangeOnTheFly);
        EXPECT_EQ(interruptWith(eCMD_doVector, { 1, 50 * cMillimetre, 10 * cMillimetre }), 0u);
    }
}

TEST_F(BesideTheCnc, ACoverThatStaysOpenKeepsNoDriveFromTheHost)
{
    startWith({ "-k88" });
    for (const bool isCancelled : { true, false }) {
        SCOPED_TRACE(isCancelled);
        setInput(cCover, true);
        ASSERT_EQ(command(0, NKrt88::CMD_Cal), 0u);
        give(0, NKrt88::CMD_Pos, 100 * cMillimetre);
        host.wait(0.5);
        setInput(cCover, false);
        host.wait(1);
        if (isCancelled) {
            cancel(cAll);
            EXPECT_EQ(host.run(0, eCMD_FaultReset), 0u);
        }
        EXPECT_EQ(host.run(0, eCMD_doPowerOff), 0u);
        EXPECT_FALSE(hasPower(0));
        EXPECT_EQ(result(0), eERR_CommandCanceled);
    }
}

// It brakes for that by itself, and would go on when the cover is closed.
TEST_F(BesideTheCnc, ACoverThatIsTheDoorToTakesThePowerInItsMoves)
{
    startWith({ "-k88" });
    block().StoppingMask = block().StoppingInputs = 1 << cCover;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    for (const u8 reaction : { eFR_Off, eFR_StopOff }) {
        SCOPED_TRACE(+reaction);
        InitPar[0].FaultReactionCode = reaction;
        ASSERT_EQ(command(0, NKrt88::CMD_Cal), 0u);
        give(0, NKrt88::CMD_Pos, 100 * cMillimetre);
        host.wait(0.5);
        setInput(cCover, false);
        host.wait(1);
        EXPECT_FALSE(hasPower(0));
        setInput(cCover, true);
        EXPECT_LT(millimetresIn(2), 0.01);
        EXPECT_NE(result(0), 0u);
    }
}

TEST_F(BesideTheCnc, AStopEndsAMoveThatWaitsForItsCover)
{
    startWith({ "-k88" });
    const struct {
        const char* name;
        int input; // opens and closes while the move waits
        bool isArmed;
        u8 reaction;
        u32 result;
    } stops[] = {
        { "a door", cDoor, true, eFR_Stop, eERR_CommandCanceled },
        { "the cover itself", cCover, true, eFR_Stop, eERR_CommandCanceled },
        { "a door that the drive ignores", cDoor, true, eFR_None, 0 },
        { "a door that isn't armed", cDoor, false, eFR_Stop, 0 },
    };
    for (const bool isKnownToTheStage : { false, true }) {
        for (const auto& [name, input, isArmed, reaction, expected] : stops) {
            SCOPED_TRACE(testing::Message() << name << ", " << isKnownToTheStage);
            ASSERT_EQ(command(0, NKrt88::CMD_Cal), 0u);
            if (isKnownToTheStage) {
                ASSERT_EQ(host.run(0, eCMD_FaultReset), 0u);
            }
            block().StoppingMask = block().StoppingInputs = static_cast<u16>(1 << input);
            InitPar[0].FaultReactionCode = reaction;
            if (isArmed)
                host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
            give(0, NKrt88::CMD_Pos, 200 * cMillimetre);
            host.wait(0.5);
            setInput(cCover, false);
            host.wait(1);
            setInput(input, false);
            host.wait(0.02);
            setInput(input, true);
            host.wait(0.1);
            setInput(cCover, true);
            if (expected == 0)
                EXPECT_GT(millimetresIn(1), 1);
            else
                EXPECT_LT(millimetresIn(1), 0.01);
            EXPECT_EQ(result(0), expected);
            host.out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
            host.exchange();
        }
    }
}

// The stage knows nothing of that gantry.
TEST_F(BesideTheCnc, AnOpenDoorTakesThePowerOfBothDrivesOfItsGantry)
{
    startWithGantry();
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    for (const u8 reaction : { eFR_Off, eFR_StopOff }) {
        SCOPED_TRACE(+reaction);
        InitPar[0].FaultReactionCode = InitPar[1].FaultReactionCode = reaction;
        ASSERT_EQ(command(0, NKrt88::CMD_Cal), 0u);
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        give(0, NKrt88::CMD_Pos, 100 * cMillimetre);
        host.wait(0.5);
        setInput(cDoor, false);
        host.wait(1);
        EXPECT_FALSE(hasPower(0));
        EXPECT_FALSE(hasPower(1));
        EXPECT_NE(result(0), 0u);
        setInput(cDoor, true);
        host.out.HDR.Control &= ~ePCTRL_MoveOnMachineFaults;
        host.exchange();
    }
}

TEST_F(BesideTheCnc, AStopOfOneCycleEndsAMoveThatWaitsForItsCover)
{
    startWith({ "-k88" });
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    InitPar[0].FaultReactionCode = eFR_Stop;
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    ASSERT_EQ(command(0, NKrt88::CMD_Cal), 0u);
    give(0, NKrt88::CMD_Pos, 200 * cMillimetre);
    host.wait(0.5);
    setInput(cCover, false);
    host.wait(1);
    setInput(cDoor, false);
    Machine::runCycles(1);
    setInput(cDoor, true);
    host.wait(0.1);
    setInput(cCover, true);
    EXPECT_LT(millimetresIn(1), 0.01);
}

// The stage knows nothing of that gantry, and its slave has a reaction of its own.
TEST_F(BesideTheCnc, ItsGantryStaysCoupledWhenTheDoorOpens)
{
    startWithGantry();
    block().StoppingMask = block().StoppingInputs = 1 << cDoor;
    InitPar[0].FaultReactionCode = InitPar[1].FaultReactionCode = eFR_Stop;
    ASSERT_EQ(command(0, NKrt88::CMD_Cal), 0u);
    host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
    for (const bool isOnItsWay : { false, true }) {
        SCOPED_TRACE(isOnItsWay);
        for (int drive = 0; drive < cDrives; ++drive)
            host.write(drive, eCMD_FaultReset);
        for (int drive = 0; drive < cDrives; ++drive)
            ASSERT_EQ(host.result(drive), 0u);
        if (isOnItsWay)
            give(0, NKrt88::CMD_Pos, 100 * cMillimetre);
        host.wait(0.5);
        setInput(cDoor, false);
        host.wait(1);
        setInput(cDoor, true);
        host.wait(0.1);
        EXPECT_TRUE(hasPower(0) && hasPower(1));
        EXPECT_EQ(+Machine::drive(1).sg_function, TG::SG_STATE_Gantry);
    }
}

// The host homes the later slave of a gantry that comes to life meanwhile.
TEST_F(BesideTheCnc, AGantryDoesntShiftADriveThatIsBeingHomed)
{
    startWithGantry();
    int homed = 0;
    for (int cycles = 0; cycles < 1000; cycles += (cycles > 800 && cycles < 820) ? 1 : 20) {
        SCOPED_TRACE(cycles);
        placeAxes();
        give(0, NKrt88::CMD_Cal);
        Machine::runCycles(cycles);
        if (host.run(1, eCMD_doHoming) == 0) {
            EXPECT_NEAR(axis(1).position - host.position(1), cZeroPulse, 2);
            ++homed;
        }
        result(0);
    }
    EXPECT_GT(homed, 0);
}

TEST_F(BesideTheCnc, ACancelOfADriveAtRestEndsNothingThatBeginsBehindIt)
{
    startWithGantry();
    constexpr int cPartner = 2, cCutter = 3;
    block().JC.JC_PAR.JC_ID_Z = cPartner;
    for (int cycles = 0; cycles < 4; ++cycles) {
        SCOPED_TRACE(cycles);
        const auto cancelTheIdle = [&] {
            host.out.DRV[cPartner].Command = eCMD_doNothing;
            host.exchange();
            host.out.DRV[cPartner].Command = eCMD_cancelCommand;
            for (int cycle = 0; cycle < cycles; ++cycle)
                host.exchange();
        };
        cancelTheIdle();
        EXPECT_EQ(command(cPartner, NKrt88::CMD_Cal), 0u);

        placeAxes();
        DV::DCMD_clearFlags(cPartner, TG::cDFR_IsCalibrated);
        cancelTheIdle();
        host.start(cCutter, eCMD_doJumpCut); // it homes both
        EXPECT_TRUE(host.waitUntil([] { return DV::DCMD_isFlagSet(cPartner, TG::cDFR_IsCalibrated); }));
        host.cancel(cCutter);
    }
}
