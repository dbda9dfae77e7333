// The built-in applications on the simulated machine, with the test as the operator at the panel.
#include "SimulatedMachine.h"
#include "application.h"
#include "drive.h"
#include "errorcodes.h"
#include "nutrunner.h"
#include "realtime.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <optional>
#include <utility>

using namespace NApplication;
using Machine::axis;
using Machine::cSecond;
using Machine::drive;
using Machine::runCycles;
using Machine::runUntil;
using Machine::setInput;

namespace {

constexpr int cMm = cIncrementsInMillimetre;
constexpr int cStart = 1;
constexpr int cPatience = 300 * cSecond;

template<typename T>
void setApplicationParameter(const char* key, T value)
{
    Machine::setParameter("PARAMETER", key, value, "application.xml");
}

tsAplData& app()
{
    return *paAplData;
}

bool reachesState(int state)
{
    return runUntil([=] { return app().State == state; });
}

double millimetres(int number) // of the set point, to the µm
{
    return std::round(static_cast<double>(drive(number).sg_s_out) / cIncrement / 10) / 1000;
}

using Place = std::array<double, 2>;
using Places = std::vector<Place>;

double trueWay(int number) // from the place that homing finds
{
    constexpr double cZeroPulse = 40;
    return static_cast<double>(axis(number).position) / cMm - cZeroPulse;
}

// Watches every cycle what the tool does.
struct Witness {
    int z = 2;
    Places plunges;     // where it went down
    Places stops;       // where X and Y came to rest
    int clashes = 0;    // cycles in which Z moved together with X or Y
    int drags = 0;      // cycles in which X or Y moved with the tool down
    double dragged = 0; // mm that X and Y have truly gone with the tool in the work

    template<typename Condition>
    bool watchUntil(Condition hasHappened)
    {
        return runUntil([&] { return look(), hasHappened(); }, cPatience);
    }
    bool watchUntilHome(size_t plungeCount)
    {
        return watchUntil([&] { return plunges.size() >= plungeCount && isHome(); });
    }
    void watchFor(int cycles)
    {
        watchUntil([&] { return cycles-- == 0; });
    }
    bool isHome() const { return !mWasTravelling && !mWasDown && Place { millimetres(0), millimetres(1) } == Place {}; }

private:
    void look()
    {
        const auto isMoving = [](int number) { return drive(number).sg_function == TG::SG_STATE_Pos; };
        const bool isTravelling = isMoving(0) || isMoving(1);
        const bool isDown = drive(z).sg_s_out != 0;
        if (isDown && !mWasDown)
            plunges.push_back({ millimetres(0), millimetres(1) });
        const Place place { millimetres(0), millimetres(1) };
        if (mWasTravelling && !isTravelling)
            stops.push_back(place);
        clashes += isTravelling && isMoving(z);
        drags += isTravelling && isDown;
        const Place truePlace { trueWay(0), trueWay(1) };
        if (trueWay(z) > 0.1 && mTruePlace)
            dragged += std::fabs(truePlace[0] - (*mTruePlace)[0]) + std::fabs(truePlace[1] - (*mTruePlace)[1]);
        mTruePlace = truePlace;
        mWasTravelling = isTravelling;
        mWasDown = isDown;
    }

    bool mWasTravelling = false;
    bool mWasDown = false;
    std::optional<Place> mTruePlace;
};

struct Application : testing::Test {
    static inline double upperLimit = 700; // mm

    // A big and fast machine.
    static void start(int mode, u16 drives = 4)
    {
        for (int number = 0; number < 4; ++number) {
            const std::pair<const char*, double> values[] = { { "ip_s_limit_n", -200 },
                                                              { "ip_s_limit_p", upperLimit },
                                                              { "ip_v_spt", 0.4 },
                                                              { "ip_a_spt", 8 },
                                                              { "ip_j_spt", 2 } };
            CParamFile file;
            Machine::makeFolders();
            file.openParamFile(true, "user.xml", true);
            for (const auto& [key, value] : values)
                file.setValue(QString("Drive%1").arg(number), key, value, false, 1.0);
            axis(number).positiveSwitch = 800 * cMm;
        }
        board_panel().inputs[0] = 1;
        board_panel().inputs[1] = 0;
        Machine::start({ "-demo", "-m", std::to_string(mode) }, drives);
    }
    static void pressStart() // for as long as homing takes
    {
        ASSERT_TRUE(reachesState(eWaitPower));
        setInput(cStart, true);
        runCycles(10);
        setInput(cStart, false);
    }
    static void startAndHome(int mode)
    {
        start(mode);
        pressStart();
        ASSERT_TRUE(reachesState(eRun));
    }
    void TearDown() override
    {
        EXPECT_EQ(Machine::jumps(), 0u);
        EXPECT_EQ(tool.clashes, 0);
    }

    Witness tool;
};

Places drillingPattern() // with holes 2.54 mm apart
{
    Places holes;
    for (int pass = 0; pass < 10; ++pass)
        for (int hole = 1; hole < 20; ++hole)
            holes.push_back({ std::min(hole, 20 - hole) * 2540 / 1000.0, hole > 10 ? 5.08 : 0 });
    return holes;
}

} // namespace

// --- The module ---

TEST_F(Application, CompletesItsFilesAndStartsNoTaskForAModeWithoutAProgram)
{
    setApplicationParameter("v_dest", 0.1);
    start(5);
    EXPECT_NEAR(static_cast<double>(app().v_feed) / cIncrement, 500, 1e-6); // its default is v_dest
    EXPECT_EQ(Init_ApplicationParameter(), 0u);
    EXPECT_EQ(loadParameter(), 0u);
    EXPECT_EQ(+app().State, 0);
}

TEST_F(Application, SwitchesOnOnlyWithParametersAndPower)
{
    start(0);
    ASSERT_TRUE(reachesState(eWaitPower));
    TG::psMachineData->Paramized = 0;
    ASSERT_TRUE(reachesState(eWaitParameters));
    drive(0).pg_v_spt = 0;
    TG::psPowerData->PowerFlagRegister = TG::cPFR_PowerOff;
    TG::psMachineData->Paramized = 1;
    setInput(cStart, true);
    runCycles(cSecond);
    EXPECT_NE(+drive(0).pg_v_spt, 0);
    EXPECT_NE(DV::DCMD_isDriveOk(0), 0u);

    TG::psPowerData->PowerFlagRegister = 0;
    EXPECT_TRUE(runUntil([] { return DV::DCMD_isFlagSet(0, TG::cDFR_IsCalibrated); }));
    runCycles(cSecond);
    EXPECT_EQ(+app().State, eWaitPower); // until the input is released
}

TEST_F(Application, KeepsTheReferenceOfAnAxisWhenItTakesItsParametersAgain)
{
    Machine::setParameter("Drive1", "ip_s_cal_offset", 5.0, "user.xml");
    startAndHome(1);
    app().ds_master = 20 * cOneMillimetre;
    const auto goesTo = [](double end) {
        setInput(cStart, true);
        return runUntil([=] { return millimetres(1) == 20 && std::fabs(trueWay(1) - end) < 0.001; });
    };
    EXPECT_TRUE(goesTo(15));
    setInput(cStart, false);
    ASSERT_TRUE(runUntil([] { return millimetres(1) == 0; }));
    runCycles(cSecond);
    app().State = eWaitParameters;
    runCycles(cSecond);
    EXPECT_NEAR(trueWay(1), -5, 0.001);
    app().State = eRun;
    EXPECT_TRUE(goesTo(15));
}

// --- Tests of a machine ---

TEST_F(Application, MovesASingleAxisToAndFro)
{
    startAndHome(1);
    setInput(cStart, true);
    ASSERT_TRUE(tool.watchUntil([&] { return tool.stops.size() == 5; }));
    setInput(cStart, false);
    tool.watchFor(cSecond);
    EXPECT_EQ(millimetres(1), 0);
    EXPECT_GE(std::count(tool.stops.begin(), tool.stops.end(), Place { 0, 1 }), 2);
}

TEST_F(Application, MovesAGantryOnceTheHostHasSaidSo)
{
    start(10);
    pressStart();
    ASSERT_TRUE(runUntil([] { return DV::DCMD_isFlagSet(2, TG::cDFR_IsCalibrated | TG::cDFR_Gantry); }));
    runCycles(cSecond);
    EXPECT_EQ(+app().State, eWaitPower);
    app().State = eRun;
    setInput(cStart, true);
    for (const double end : { 1.0, 0.0, 1.0 })
        EXPECT_TRUE(runUntil([=] { return millimetres(1) == end && millimetres(2) == end; }));
}

TEST_F(Application, DrillsItsPatternWithTwoSpindles)
{
    constexpr int cRestart = 58, cEnable = 59;
    start(9);
    ASSERT_TRUE(reachesState(eRun));
    setInput(cEnable, true);
    ASSERT_TRUE(runUntil([] { return millimetres(3) == 0; })); // from where homing has left them
    ASSERT_TRUE(tool.watchUntilHome(190));
    EXPECT_EQ(tool.plunges, drillingPattern());

    ASSERT_TRUE(tool.watchUntil([] { return millimetres(3) > 1; }));
    setInput(cEnable, false);
    ASSERT_TRUE(tool.watchUntilHome(0));
    EXPECT_EQ(tool.drags, 0);

    setInput(cRestart, true);
    runCycles(cSecond);
    setInput(cRestart, false);
    EXPECT_TRUE(runUntil([] { return !DV::DCMD_isFlagSet(0, TG::cDFR_IsCalibrated); }));
}

TEST_F(Application, DrillsWithTheOneSpindleThatTheMachineHas)
{
    start(9, 3);
    setInput(59, true);
    ASSERT_TRUE(tool.watchUntilHome(190));
    EXPECT_EQ(tool.plunges, drillingPattern());
}

// --- Commands by inputs ---

namespace {

struct Commands : Application {
    static constexpr int cGo = 3;
    static constexpr int cWaitStart = 4, cFinished = 6;

    static void switchOn()
    {
        start(8);
        ASSERT_TRUE(reachesState(cWaitStart));
    }
    void give(u32 code)
    {
        tool.stops.clear();
        board_panel().inputs[0] = 1 | 1 << cGo | code << 4;
    }
    bool release()
    {
        setInput(cGo, false);
        return tool.watchUntil([] { return app().State == cWaitStart; }) && tool.isHome();
    }
    bool stopsTimes(size_t count)
    {
        return tool.watchUntil([&] { return tool.stops.size() == count; });
    }
};

} // namespace

TEST_F(Commands, TogglesMovesAndDrills)
{
    setApplicationParameter("v_dest", 0.01);
    switchOn();
    give(1);
    ASSERT_TRUE(stopsTimes(3));
    EXPECT_EQ(tool.stops, (Places { { 2.54, 0 }, { 0, 0 }, { 2.54, 0 } }));
    EXPECT_EQ(board_panel().outputs[3] & 0xF, 1u);
    EXPECT_TRUE(release());

    give(3);
    ASSERT_TRUE(tool.watchUntilHome(190));
    EXPECT_EQ(tool.plunges, drillingPattern());
    ASSERT_TRUE(tool.watchUntil([] { return millimetres(2) > 1; }));
    EXPECT_TRUE(release());
    EXPECT_EQ(tool.drags, 0);

    give(2);
    runCycles(2 * cSecond);
    EXPECT_NEAR(millimetres(0), 20, 0.1);
    axis(2).raiseFault = eE2_MotorTemperature; // the tool can't be lifted, but the move has to end
    setInput(cGo, false);
    ASSERT_TRUE(reachesState(cWaitStart));
    runCycles(10);
    EXPECT_EQ(+drive(0).sg_v_out, 0);
}

TEST_F(Commands, EndsEachLineBeforeTheNext)
{
    setApplicationParameter("phi_end", i64 { 180 });
    switchOn();
    give(7);
    ASSERT_TRUE(tool.watchUntil([] { return app().State == cFinished; }));
    EXPECT_EQ(tool.stops, (Places { { 1, 0.5 } }));
    EXPECT_TRUE(release());

    give(8);
    ASSERT_TRUE(stopsTimes(5));
    EXPECT_EQ(tool.stops, (Places { { 1, 0.5 }, { 1.5, -0.5 }, { 0.5, -1 }, { 0, 0 }, { 1, 0.5 } }));
    EXPECT_TRUE(release());

    give(4);
    tool.watchFor(cSecond);
    EXPECT_EQ(tool.stops, (Places { { -13.107, 0 } }));
    EXPECT_NEAR(static_cast<double>(app().runtime), 0.15e9, 0.1e9);
    setInput(cGo, false);
    EXPECT_TRUE(tool.watchUntilHome(0));
}

TEST_F(Commands, StillMoveAfterAnArcThatWasRefused)
{
    switchOn();
    app().s_diameter = -cOneMillimetre;
    give(4);
    for (const bool on : { false, true, false }) { // it waits for this
        runCycles(100);
        setInput(cGo, on);
    }
    ASSERT_TRUE(reachesState(cWaitStart));
    give(7);
    EXPECT_TRUE(runUntil([] { return millimetres(0) == 1 && millimetres(1) == 0.5; }));
    EXPECT_TRUE(release());

    app().v_dest = 50 * cIncrement;
    give(2);
    ASSERT_TRUE(runUntil([] { return millimetres(0) > 10; }));
    give(4);
    runCycles(5 * cSecond);
    EXPECT_LT(millimetres(0), 12) << "it has ended the endless move";
}

TEST_F(Commands, GearsTwoAxesToTheFirst)
{
    setApplicationParameter("s_dest", 8.0);
    switchOn();
    give(5);
    ASSERT_TRUE(runUntil([] { return millimetres(0) == 8; }));
    EXPECT_EQ(millimetres(1), 1);
    EXPECT_EQ(millimetres(2), 0.5);
    setInput(cGo, false);
    ASSERT_TRUE(reachesState(cWaitStart));
    give(1);
    ASSERT_TRUE(runUntil([] { return millimetres(0) == 8; }));
    EXPECT_EQ(millimetres(1), 0);
}

TEST_F(Commands, SwitchesOnAgainWhenTheMainDriveIsOff)
{
    switchOn();
    setInput(60, true); // shut down
    give(6);
    ASSERT_TRUE(reachesState(cFinished));
    EXPECT_NE(DV::DCMD_isDriveOk(0), 0u);
    setInput(cGo, false);
    ASSERT_TRUE(reachesState(cWaitStart));
    give(1);
    EXPECT_TRUE(runUntil([] { return millimetres(0) == 2.54 && app().State > cWaitStart; }, cPatience));
}

TEST_F(Commands, SwitchOnWhatTheyNeedWithTheNextPress)
{
    constexpr u32 cToggle = 1, cArc = 4, cVector = 7;
    constexpr double cEnd = 60;
    setApplicationParameter("s_diameter", 100.0);
    setApplicationParameter("phi_end", i64 { 180 });
    switchOn();
    const struct {
        const char* name;
        u32 code;
        int blocked; // by its limit switch, else by its limit
        bool hasSwitch;
    } ways[] = {
        { "X runs into its switch", cToggle, 0, true },
        { "X does so on a line", cVector, 0, true },
        { "Y does so", cVector, 1, true },
        { "Y comes to its limit on an arc", cArc, 1, false },
        { "Y's target lies beyond its limit", cVector, 1, false },
    };
    for (const auto& way : ways) {
        SCOPED_TRACE(way.name);
        app().s_dest = app().ds_master = app().ds_slave = 200 * cOneMillimetre;
        const i64 limit = drive(way.blocked).UpperPositionLimit;
        if (way.hasSwitch)
            axis(way.blocked).positiveSwitch = (40 + cEnd) * cMm;
        else
            drive(way.blocked).UpperPositionLimit = cEnd * cOneMillimetre;
        give(way.code);
        runCycles(5 * cSecond);
        for (const bool on : { false, true, false }) { // an arc waits for this
            setInput(cGo, on);
            runCycles(cSecond);
        }
        ASSERT_TRUE(reachesState(cWaitStart));
        axis(way.blocked).positiveSwitch = 800 * cMm;
        drive(way.blocked).UpperPositionLimit = limit;

        app().ds_master = app().ds_slave = 10 * cOneMillimetre;
        give(cVector);
        EXPECT_TRUE(runUntil([] { return std::fabs(trueWay(0) - 10) + std::fabs(trueWay(1) - 10) < 0.01; }, cPatience));
        EXPECT_TRUE(release());
    }
}

TEST_F(Commands, SwitchOnOnlyOnceForEachPress)
{
    constexpr u32 cVector = 7;
    switchOn();
    drive(1).cal_Method = 99; // Y can't be homed again
    DV::DCMD_turnOff(1);
    DV::DCMD_clearFlags(1, TG::cDFR_IsCalibrated);
    int homings = 0;
    bool wasHomed = true;
    const auto countHomings = [&] {
        runUntil(
            [&] {
                const bool isHomed = DV::DCMD_isFlagSet(2, TG::cDFR_IsCalibrated);
                homings += isHomed && !std::exchange(wasHomed, isHomed);
                wasHomed = isHomed;
                return false;
            },
            60 * cSecond);
    };
    give(cVector);
    countHomings();
    EXPECT_EQ(homings, 1);
    setInput(cGo, false);
    ASSERT_TRUE(reachesState(cWaitStart));
    drive(1).cal_Method = TG::eCAL_ZeroPulse;
    give(cVector);
    EXPECT_TRUE(runUntil([] { return millimetres(0) == 1 && millimetres(1) == 0.5; }, cPatience));
}

TEST_F(Commands, StopBothDrivesOfALineOrAnArcWhenOneDropsOut)
{
    constexpr u32 cVector = 7, cArc = 4;
    constexpr double cBrakingWay = 15; // mm, from 200 mm/s
    setApplicationParameter("s_diameter", 100.0);
    setApplicationParameter("phi_end", i64 { 180 });
    switchOn();
    const struct {
        const char* name;
        u32 code;
        int x, y; // mm
        int faulty;
        bool refusesStart;
    } paths[] = {
        { "line, X", cVector, 200, 150, 0, false },
        { "line, Y", cVector, 200, 150, 1, false },
        { "line along X, Y", cVector, 200, 0, 1, false },
        { "line along Y, X", cVector, 0, 200, 0, false },
        { "arc, X", cArc, 0, 0, 0, false },
        { "arc, Y", cArc, 0, 0, 1, false },
        { "start of a line, X", cVector, 200, 150, 0, true },
        { "start of a line, Y", cVector, 200, 150, 1, true },
        { "start of an arc, Y", cArc, 0, 0, 1, true },
    };
    for (const auto& path : paths) {
        SCOPED_TRACE(path.name);
        const int other = 1 - path.faulty;
        app().ds_master = path.x * cOneMillimetre;
        app().ds_slave = path.y * cOneMillimetre;
        if (path.refusesStart)
            drive(path.faulty).UpperPositionLimit = -10 * cOneMillimetre;
        give(path.code);
        if (!path.refusesStart) {
            ASSERT_TRUE(runUntil([] { return std::hypot(trueWay(0), trueWay(1)) > 50; }));
            axis(path.faulty).raiseFault = eE2_MotorTemperature;
        }
        const double place = trueWay(other);
        runCycles(5 * cSecond);
        EXPECT_NEAR(trueWay(other), place, cBrakingWay);

        give(0);
        for (const bool on : { false, true, false }) { // an arc waits for this
            setInput(cGo, on);
            runCycles(100);
        }
        drive(path.faulty).UpperPositionLimit = drive(other).UpperPositionLimit;
        ASSERT_TRUE(reachesState(cWaitStart));
        app().State = eWaitPower;
        ASSERT_TRUE(reachesState(eRun));
        ASSERT_TRUE(reachesState(cWaitStart));
    }
}

// Its drive has no error then. With a compensation even its position changes, since that follows the set point.
TEST_F(Commands, StopTheOtherDriveOfALineWhenOneFallsSilent)
{
    constexpr u32 cVector = 7;
    constexpr double cWay = 5 + 15; // mm
    static struct {
        TG::tsScaleCompensation head { 0, 1, 2, 2, 0, 300 * cOneMillimetre, 0, 300 * cOneMillimetre };
        TG::tsScaleCompensation::Point points[2][2] { { { 0, 0 }, { 0, 9999 } }, { { 9999, 0 }, { 9999, 9999 } } };
    } table;
    switchOn();
    app().ds_master = app().ds_slave = 200 * cOneMillimetre;
    for (const int number : { 0, 1 })
        DV::DCMD_setFlags(number, TG::cDFR_CompensationEnabled);
    TG::getDrivePointers(0).p_scale_compensation = &table.head;
    drive(0).scale_compensation_valid = 1;
    give(cVector);
    ASSERT_TRUE(runUntil([] { return trueWay(1) > 50; }));
    axis(0).isSilent = 1;
    runCycles(5 * cSecond);
    EXPECT_LT(trueWay(1), 50 + cWay);
}

TEST_F(Commands, SendAnAxisThatIsNotHomedNowhere)
{
    Machine::setParameter("Drive0", "ip_cal_Method", u8 { 99 }, "user.xml");
    switchOn();
    const double place = trueWay(0);
    for (const u32 code : { 1, 3, 5 }) { // there and back, drill, gear
        give(code);
        runCycles(cSecond);
        EXPECT_EQ(trueWay(0), place) << code;
        setInput(cGo, false);
        ASSERT_TRUE(reachesState(cWaitStart));
    }
}

TEST_F(Commands, DoWithoutTheDrivesThatTheMachineLacks)
{
    start(8, 2);
    ASSERT_TRUE(reachesState(cWaitStart));
    give(5);
    ASSERT_TRUE(runUntil([] { return millimetres(0) == 2.54 && millimetres(1) == 0.318; }));
    EXPECT_TRUE(release());
    give(6);
    ASSERT_TRUE(reachesState(cFinished));
    EXPECT_TRUE(release());
    give(7);
    ASSERT_TRUE(runUntil([] { return millimetres(0) == 1 && millimetres(1) == 0.5; }));
    EXPECT_TRUE(release());
}

TEST_F(Commands, MoveADriveAfterLinesAsBefore)
{
    setApplicationParameter("s_dest", 200.0);
    switchOn();
    app().ds_master = app().ds_slave = 50 * cOneMillimetre;
    for (const int number : { 0, 1 })
        drive(number).pg_v_spt = 500 * cIncrement;
    const auto peaksOnTheWayHome = [&] { // of X: speed, and its change
        give(1);
        EXPECT_TRUE(runUntil([] { return millimetres(0) == 200; }));
        std::array<i32, 2> peaks {};
        i32 position = axis(0).position, speed = 0;
        EXPECT_TRUE(runUntil([&] {
            const i32 lastSpeed = std::exchange(speed, axis(0).position - position);
            position += speed;
            peaks = { std::max(peaks[0], std::abs(speed)), std::max(peaks[1], std::abs(speed - lastSpeed)) };
            return millimetres(0) == 0;
        }));
        release();
        return peaks;
    };
    const auto before = peaksOnTheWayHome();
    give(8);
    ASSERT_TRUE(stopsTimes(5));
    EXPECT_TRUE(release());
    EXPECT_EQ(peaksOnTheWayHome(), before);
}

// --- Machines ---

TEST_F(Application, RoutsTheProgramsOfHarlo1)
{
    setApplicationParameter("n_steps_x", 2u);
    startAndHome(12);
    setInput(cStart, true);
    ASSERT_TRUE(tool.watchUntilHome(6));
    setInput(cStart, false);
    EXPECT_EQ(
        tool.plunges,
        (Places { { 100, 200 }, { 102.54, 200 }, { 102.54, 205.08 }, { 100, 205.08 }, { 100, 200 }, { 100, 200 } }));
    EXPECT_EQ(Places(tool.stops.end() - 5, tool.stops.end()),
              (Places { { 200, 300 }, { 300, 200 }, { 200, 100 }, { 100, 200 }, { 0, 0 } }));

    tool.plunges.clear();
    setInput(2, true);
    ASSERT_TRUE(tool.watchUntilHome(7));
    EXPECT_EQ(
        tool.plunges,
        (Places { { 100, 100 }, { 200, 100 }, { 100, 200 }, { 200, 200 }, { 100, 300 }, { 200, 300 }, { 350, 175 } }));
}

TEST_F(Application, RoutsUpToTheVeryLimitsThatItsFileNames)
{
    setApplicationParameter("n_steps_x", 2u);
    upperLimit = 300;
    startAndHome(12);
    setInput(cStart, true);
    EXPECT_TRUE(tool.watchUntilHome(6));
}

TEST_F(Application, RoutsTheProgramsOfPenvikWithItsGantry)
{
    setApplicationParameter("n_steps_x", 1u);
    startAndHome(11);
    tool.z = 3;
    const int skew = axis(2).position - axis(1).position;
    setInput(cStart, true);
    ASSERT_TRUE(tool.watchUntilHome(4));
    setInput(cStart, false);
    EXPECT_EQ(tool.plunges, (Places { { 200, 200 }, { 200, 205.08 }, { 200, 210.16 }, { 200, 210.16 } }));
    EXPECT_EQ(Places(tool.stops.end() - 5, tool.stops.end()),
              (Places { { 300, 300 }, { 400, 200 }, { 300, 100 }, { 200, 200 }, { 0, 0 } }));

    tool.plunges.clear();
    setInput(2, true);
    ASSERT_TRUE(tool.watchUntil([&] { return tool.plunges.size() == 18; }));
    EXPECT_EQ(tool.plunges.back(), (Place { 600, 300 }));
    EXPECT_NEAR(axis(2).position - axis(1).position, skew, 1);
    ASSERT_TRUE(tool.watchUntilHome(19));
    EXPECT_EQ(tool.plunges.back(), (Place { 325, 175 }));
}

namespace {

struct MeanderMachine : Application {
    Places run(int mode)
    {
        setApplicationParameter("ds_meander_y", 5.0);
        setApplicationParameter("n_steps_meander_y", 2u);
        startAndHome(mode);
        setInput(cStart, true);
        EXPECT_TRUE(tool.watchUntilHome(1));
        EXPECT_EQ(tool.plunges, (Places { { 20, 20 } }));
        return tool.stops;
    }
};

} // namespace

TEST_F(MeanderMachine, Harlo2ComesAndGoesAxisByAxis)
{
    EXPECT_EQ(run(13),
              (Places { { 20, 0 }, { 20, 20 }, { 20, 25 }, { 30, 25 }, { 30, 30 }, { 20, 30 }, { 0, 30 }, { 0, 0 } }));
}

TEST_F(MeanderMachine, ThePrintProcessComesAndGoesOnALine)
{
    EXPECT_EQ(run(14), (Places { { 20, 20 }, { 20, 25 }, { 30, 25 }, { 30, 30 }, { 20, 30 }, { 0, 0 } }));
}

TEST_F(MeanderMachine, StopsCuttingAlongXWhenYDropsOut)
{
    setApplicationParameter("ds_meander_x", 100.0);
    startAndHome(13);
    setInput(cStart, true);
    ASSERT_TRUE(runUntil([] { return trueWay(2) > 1 && trueWay(0) > 40; }));
    axis(1).raiseFault = eE2_MotorTemperature;
    runCycles(5 * cSecond);
    EXPECT_LT(trueWay(0), 50);
}

namespace {
struct Feeds : Application, testing::WithParamInterface<int> {
};
} // namespace

TEST_P(Feeds, AreAsFastAsTheyShallBeWhateverTheirSign)
{
    constexpr double cVelocity = 5; // mm/s
    for (const char* key : { "v_feed", "v_retract", "v_z_dip", "v_feed_meander", "v_routing" })
        setApplicationParameter(key, -cVelocity / 1000);
    setApplicationParameter("n_steps_x", 1u);
    startAndHome(GetParam());
    setInput(cStart, true);
    std::array<double, 2> place {}, fastest {}, way {}; // of X and Z, while that is in the work
    const auto watch = [&] {
        const std::array<double, 2> last = std::exchange(place, { trueWay(0), trueWay(2) });
        for (int i = 0; trueWay(2) > 0.01 && i < 2; ++i) {
            way[i] += std::fabs(place[i] - last[i]);
            fastest[i] = std::max(fastest[i], std::fabs(place[i] - last[i]) * cSecond);
        }
        return way[0] > 5;
    };
    EXPECT_TRUE(runUntil(watch, cPatience));
    for (const double velocity : fastest)
        EXPECT_NEAR(velocity, cVelocity, 0.3);
}
INSTANTIATE_TEST_SUITE_P(, Feeds, testing::Values(12, 13));

TEST_F(Application, NeverPlungesWithoutTheOperatorsEnable)
{
    setApplicationParameter("n_steps_x", 3u);
    startAndHome(12);
    setInput(cStart, true);
    ASSERT_TRUE(tool.watchUntil([&] { return tool.plunges.size() == 4; })); // the first of the row that goes back
    setInput(cStart, false);
    tool.watchFor(5 * cSecond);
    EXPECT_EQ(tool.plunges.size(), 4u);
    EXPECT_EQ(millimetres(2), 0);
    EXPECT_EQ(millimetres(0), 105.08);
}

TEST_F(Application, BeginsAnewWithTheToolUpWhenTheEnableComesBack)
{
    setApplicationParameter("n_steps_x", 3u);
    setApplicationParameter("n_steps_y", 1u);
    startAndHome(12);
    app().t_dwell = 10; // ms
    const struct {
        const char* where;
        int enable;
        size_t plunges; // until there
        Place first;
    } interruptions[] = {
        { "in a socket", cStart, 1, { 100, 200 } },
        { "at the corner of the square", cStart, 5, { 100, 200 } },
        { "in the grid", 2, 2, { 100, 100 } },
    };
    for (const auto& [where, enable, plunges, first] : interruptions) {
        SCOPED_TRACE(where);
        tool.plunges.clear();
        setInput(enable, true);
        ASSERT_TRUE(tool.watchUntil([&, count = plunges] { return tool.plunges.size() == count; }));
        setInput(enable, false);
        ASSERT_TRUE(tool.watchUntil([] { return DV::DCMD_isInPosition(2) == 0; }));
        tool.watchFor(30); // a step has been left out, and others are still to come
        tool.drags = 0;
        setInput(enable, true);
        ASSERT_TRUE(tool.watchUntil([&, count = plunges] { return tool.plunges.size() > count; }));
        EXPECT_EQ(tool.drags, 0);
        EXPECT_EQ(tool.plunges.back(), first);
        ASSERT_TRUE(tool.watchUntilHome(0));
        setInput(enable, false);
        tool.watchFor(4 * cSecond);
    }
}

TEST_F(Application, MovesNothingAfterAFailedHomingUntilTheNextOne)
{
    Machine::setParameter("Drive1", "ip_cal_Method", u8 { 99 }, "user.xml");
    startAndHome(13);
    setInput(cStart, true);
    tool.watchFor(5 * cSecond);
    EXPECT_EQ(tool.stops, Places {});
    EXPECT_EQ(tool.plunges, Places {});

    setInput(cStart, false);
    drive(1).cal_Method = TG::eCAL_ZeroPulse;
    runCycles(4 * cSecond);
    app().State = eWaitPower;
    pressStart();
    ASSERT_TRUE(reachesState(eRun));
    setInput(cStart, true);
    EXPECT_TRUE(tool.watchUntil([&] { return !tool.plunges.empty(); }));
}

namespace {

struct ToolCase {
    int mode, z, enable;
};

// The tool's drive drops out while it is in the work.
struct ToolInTheWork : Application, testing::WithParamInterface<ToolCase> {
    static constexpr int cCommands = 8, cDrill = 3; // that application, and its code

    void SetUp() override
    {
        start(GetParam().mode);
        tool.z = GetParam().z;
        if (GetParam().mode == cCommands)
            board_panel().inputs[0] |= cDrill << 4;
        setInput(cStart, true); // for the machines that wait for it
        ASSERT_TRUE(tool.watchUntil([] { return isHomed(0); }));
        work();
        ASSERT_TRUE(tool.watchUntil([&] { return !tool.plunges.empty() && trueWay(tool.z) > 2; }));
        tool.dragged = 0;
    }
    void failAndHomeAgain()
    {
        axis(tool.z).raiseFault = eE2_MotorTemperature;
        tool.watchFor(cSecond);
        app().State = eWaitPower;
    }
    static bool isHomed(int number) { return DV::DCMD_isFlagSet(number, TG::cDFR_IsCalibrated); }
    void work()
    {
        setInput(cStart, false);
        ASSERT_TRUE(tool.watchUntil([] { return app().State >= eRun; }));
        setInput(GetParam().enable, true);
    }
};

} // namespace

TEST_P(ToolInTheWork, ComesOutBeforeAnythingTravels)
{
    failAndHomeAgain();
    ASSERT_TRUE(tool.watchUntil([] { return !isHomed(0); }));
    ASSERT_TRUE(tool.watchUntil([] { return isHomed(0); }));
    work();
    ASSERT_TRUE(tool.watchUntil([&, count = tool.plunges.size()] { return tool.plunges.size() > count; }));
    EXPECT_EQ(tool.dragged, 0);
}

TEST_P(ToolInTheWork, KeepsAllElseWhereItIsWhenItCannotComeOut)
{
    drive(tool.z).cal_Method = 99;
    failAndHomeAgain();
    tool.watchFor(10 * cSecond);
    work();
    tool.watchFor(10 * cSecond);
    setInput(GetParam().enable, false);
    tool.watchFor(10 * cSecond);
    EXPECT_GT(trueWay(tool.z), 2);
    EXPECT_EQ(tool.dragged, 0);
}

INSTANTIATE_TEST_SUITE_P(, ToolInTheWork,
                         testing::Values(ToolCase { 8, 2, 3 }, ToolCase { 9, 2, 59 }, ToolCase { 11, 3, cStart },
                                         ToolCase { 12, 2, cStart }, ToolCase { 13, 2, cStart }),
                         [](const auto& test) { return "InMode" + std::to_string(test.param.mode); });

namespace {

struct Cutting : ToolInTheWork {
    void SetUp() override
    {
        const bool isOnArc = GetParam().mode == 11; // else on a line
        setApplicationParameter("s_diameter", isOnArc ? 100.0 : 1.0);
        setApplicationParameter("phi_end", i64 { 180 });
        setApplicationParameter("ds_meander_x", 100.0);
        ToolInTheWork::SetUp();
    }
};

} // namespace

TEST_P(Cutting, EndsWhenTheToolDropsOut)
{
    ASSERT_TRUE(tool.watchUntil([&] { return tool.dragged > 20; }));
    axis(tool.z).raiseFault = eE2_MotorTemperature;
    tool.watchFor(5 * cSecond);
    EXPECT_LT(tool.dragged, 50);
}

INSTANTIATE_TEST_SUITE_P(, Cutting,
                         testing::Values(ToolCase { 11, 3, cStart }, ToolCase { 12, 2, cStart },
                                         ToolCase { 13, 2, cStart }),
                         [](const auto& test) { return "InMode" + std::to_string(test.param.mode); });

namespace {

// Its drive drops out while it is up, and it sinks into the work.
struct SunkenTool : ToolInTheWork {
    void SetUp() override
    {
        setApplicationParameter("ds_meander_x", 100.0);
        setApplicationParameter("ds_meander_y", 100.0);
        setApplicationParameter("n_steps_meander_y", 1u);
        setApplicationParameter("n_steps_x", 2u);
        setApplicationParameter("ds_socket_x", 100.0);
        start(GetParam().mode);
        tool.z = GetParam().z;
    }
    void sink()
    {
        constexpr double cToStop = 15; // mm
        axis(tool.z).raiseFault = eE2_MotorTemperature;
        tool.watchFor(2);
        tool.dragged = 0;
        axis(tool.z).position += 5 * cMm;
        tool.watchFor(10 * cSecond);
        EXPECT_LT(tool.dragged, cToStop);
        setInput(cStart, false);
        setInput(GetParam().enable, false);
        tool.watchFor(5 * cSecond);
    }
    static bool isTravelling() { return std::abs(drive(0).sg_v_out) > 200 * cIncrement; }
};

} // namespace

TEST_P(SunkenTool, IsDraggedNowhere)
{
    setInput(cStart, true);
    ASSERT_TRUE(tool.watchUntil([] { return drive(0).sg_v_out != 0; }));
    sink();
    EXPECT_EQ(app().State, eRun); // it doesn't home anew by itself

    for (const size_t plunges : { 0, 1, 2 }) {
        SCOPED_TRACE(plunges);
        DV::DCMD_clearFlags(0, TG::cDFR_IsCalibrated);
        app().State = eWaitPower;
        setInput(cStart, true);
        ASSERT_TRUE(tool.watchUntil([] { return isHomed(0); }));
        work();
        tool.plunges.clear();
        ASSERT_TRUE(tool.watchUntil(
            [&] { return tool.plunges.size() >= plunges && trueWay(tool.z) < 0.01 && isTravelling(); }));
        sink();
        tool.dragged = 0;
        setInput(GetParam().enable, true);
        tool.watchFor(10 * cSecond);
        EXPECT_EQ(tool.dragged, 0);
    }
}

INSTANTIATE_TEST_SUITE_P(, SunkenTool,
                         testing::Values(ToolCase { 11, 3, cStart }, ToolCase { 12, 2, cStart }, ToolCase { 12, 2, 2 },
                                         ToolCase { 13, 2, cStart }, ToolCase { 14, 2, cStart }),
                         [](const auto& test) {
                             return "InMode" + std::to_string(test.param.mode) + "By"
                                    + std::to_string(test.param.enable);
                         });

TEST_F(Application, DoesNotWaitForAHomingThatGotNoTask)
{
    start(12);
    Machine::useUpTasks();
    pressStart();
    EXPECT_TRUE(runUntil([] { return app().State == eRun; }, 10));
}

// --- Nutrunner ---

TEST(Nutrunner, NeedsASecondStartAndThenBlinks)
{
    Machine::start();
    EXPECT_EQ(NNutrunner::initModule(nullptr), eERR_WrongParameterValue);
    ASSERT_EQ(NNutrunner::initModule(nullptr), 0u);
    EXPECT_EQ(+NNutrunner::psNutRunner->Version, 256u);

    const auto isOn = [] { return (board_panel().outputs[3] & 1 << 28) != 0; };
    ASSERT_TRUE(runUntil(isOn));
    runCycles(999);
    EXPECT_TRUE(isOn());
    runCycles(1);
    EXPECT_FALSE(isOn());
    NNutrunner::closeModule();
    EXPECT_FALSE(runUntil(isOn, 2000));
}
