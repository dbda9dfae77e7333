// A careful host asks only for what the state of the machine allows, whatever its builder has written into "user.xml":
// each such command answers 0, and the axes truly get there. All lengths in increments.
//
// FIRST_SEED=1000 in the environment draws other machines and hosts.
#include "RandomMachine.h"
#include "TestFiles.h"
#include "drive.h"

#include <cmath>
#include <optional>
#include <sstream>

using namespace NLxc40;

namespace {

constexpr int cSeeds = 32;
constexpr int cActions = 40;

constexpr i32 mm = cMillimetre;
constexpr int cTolerance = 20;       // the edges of a cam are found within a few cycles
constexpr int cGantryTolerance = 48; // of two axes that were each found so
constexpr u32 cStopInput = 1 << 0;

struct CarefulHost : testing::TestWithParam<int>, RandomMachine {
    static constexpr int cDrives = SimulatedStage::cDrives;

    struct Axis {
        // How it is built
        i32 factor = 1; // increments in a unit of the host
        i32 maxSpeed = 0;
        i32 lower = 0, upper = 0;
        i32 park = 0;
        i32 zero = 0; // the true position that reads 0 once it is homed

        std::optional<i32> place {};  // where its last command has left it, or not known
        std::optional<int> master {}; // of its gantry
        std::optional<i32> level {};  // how far ahead of its master it truly stands; none: as the next homing finds it
        bool hasOwnLevel = false;     // by its zero pulse
        bool isFoundByPulse = false;
        bool isSteered = false; // it rests under a jerk-limited positioning
        bool canScan = false;
    };
    Axis axes[cDrives];
    DirectHost host;
    std::ostringstream story;
    bool hasTable = false;

    static i32 truePosition(int drive) { return Machine::axis(drive).position; }

    // --- The machine ---

    void buildDrive(int drive, u8 method)
    {
        Axis& axis = axes[drive];
        axis.factor = oneOf({ 1, 1, 2, 4 });
        axis.maxSpeed = oneOf({ 150, 300, 512 });
        axis.lower = oneOf({ -7, -3, 0, 2, 5 }) * mm;
        axis.upper = oneOf({ 35, 40, 44 }) * mm;
        axis.park = oneOf({ axis.lower, std::max(axis.lower, 0), 10 * mm });
        const i32 offset = oneOf({ 0, 0, 1, -1 }) * mm / 8;
        axis.zero = layOut(drive, method) - offset;
        axis.isFoundByPulse = method != cCamMethod;

        const double maxAcceleration = oneOf({ 3.2, 1.0, 0.4 }), jerk = oneOf({ 0.2, 10.0 });
        set(drive, "UNITS", "P_FACTOR", i64 { axis.factor });
        set(drive, "LIMITS", "S_LIMIT_N", double { 1.0 * axis.lower / mm });
        set(drive, "LIMITS", "S_LIMIT_P", double { 1.0 * axis.upper / mm });
        set(drive, "LIMITS", "V_MAX", axis.maxSpeed / 5000.0);
        set(drive, "LIMITS", "A_MAX", maxAcceleration);
        set(drive, "DEFAULTS", "V_SPT", oneOf({ 100, axis.maxSpeed, 600 }) / 5000.0);
        set(drive, "DEFAULTS", "J_SPT", jerk);
        set(drive, "DEFAULTS", "S_PARK", double { 1.0 * axis.park / mm });
        set(drive, "CONFIG", "FAULT_REACTION_MODE", static_cast<u8>(pick(5)));
        set(drive, "HOMING", "CAL_REFERENCE_OFFSET", double { 1.0 * offset / mm });
        set(drive, "HOMING", "CAL_MAXIMUM_ADJUSTMENT", oneOf({ 0.0, 5.0 }));
        tell() << "drive " << drive << ": P_FACTOR " << axis.factor << ", at most " << axis.maxSpeed << ", "
               << axis.lower << " to " << axis.upper << ", parks at " << axis.park << ", homing " << +method
               << ", reads 0 at " << axis.zero << ", A_MAX " << maxAcceleration << ", J_SPT " << jerk;
    }

    void buildGantry()
    {
        const int master = pick(cDrives - 1), slave = between(master + 1, cDrives - 1);
        axes[slave].master = master;
        set(master, "CONFIG", "GANTRY_SLAVE_ID", static_cast<u8>(slave));
        const i32 ahead = between(-5, 5) * mm / 10, own = pick(3) == 0 && axes[master].isFoundByPulse ? mm / 2 : 0;
        set(slave, "HOMING", "CAL_REFERENCE_OFFSET", double { 1.0 * own / mm });
        if (own != 0) {
            axes[slave].level = own;
            axes[slave].hasOwnLevel = true;
        }
        Machine::axis(slave).position = truePosition(master) + ahead;
        Machine::axis(slave).negativeSwitch += between(-3, 3) * mm / 10;
        tell() << "gantry " << master << ", " << slave << ", " << ahead << " ahead, own level " << own;
    }

    // Corrections that rise evenly over the table, so that they are known between its points too.
    static constexpr double cTableStart = -100, cTableWidth = 100; // mm of the host
    static constexpr double cCorrections[2][3] = { { 0.004, 0.001, -0.002 }, { -0.003, 0.002, 0.001 } };
    static double inTable(int drive, double column, double row)
    {
        const auto& [base, perColumn, perRow] = cCorrections[drive];
        return base + perColumn * column + perRow * row;
    }

    static void buildTable()
    {
        QString rows;
        for (int x = 0; x < 5; ++x) {
            rows += "<ROW>";
            for (int y = 0; y < 5; ++y)
                rows += QString("<POINT><ADJ_0>%1</ADJ_0><ADJ_1>%2</ADJ_1></POINT>")
                            .arg(inTable(0, x, y), 0, 'f', 6)
                            .arg(inTable(1, x, y), 0, 'f', 6);
            rows += "</ROW>";
        }
        QString head;
        for (int drive = 0; drive < 2; ++drive)
            head += QString("<DRIVE_%1>%1</DRIVE_%1><START_%1>%2</START_%1><DELTA_%1>%3</DELTA_%1><SIZE_%1>5</SIZE_%1>")
                        .arg(drive)
                        .arg(cTableStart)
                        .arg(cTableWidth);
        const QString folder = "/QUILLON/configurations/param/";
        QDir().mkpath(folder);
        writeFile(folder + "xy.xml", QString("<C_TABLE_COMPENSATION_FORMAT version='7'><HEADER>%1</HEADER><POINTLIST>%2"
                                             "</POINTLIST></C_TABLE_COMPENSATION_FORMAT>")
                                         .arg(head, rows)
                                         .toLatin1());
        SimulatedStage::setStageParameter("DRIVE0/CONFIG", "TABLE_COMPENSATION_FILENAME", "xy.xml");
    }

    double correction(int drive) const
    {
        if (!hasTable || drive > 1 || !host.has(0, eFLG_Cal) || !host.has(1, eFLG_Cal))
            return 0;
        const auto cell = [&](int each) {
            const i32 factor = axes[each].factor, place = axes[each].place.value_or(host.position(each) * factor);
            return (place / (1.0 * factor * mm) - cTableStart) / cTableWidth;
        };
        return inTable(drive, cell(0), cell(1)) * axes[drive].factor * mm;
    }

    void SetUp() override
    {
        const int seed = drawFrom(GetParam());
        story << "seed " << seed;
        for (int drive = 0; drive < cDrives; ++drive)
            buildDrive(drive, anyHoming());
        if (pick(3) != 0)
            buildGantry();
        hasTable = pick(2) == 0;
        if (hasTable)
            buildTable();
        SimulatedStage::setStageParameter("IO", "STOPPING_INPUTS_MASK", cStopInput);
        SimulatedStage::startMachine();
        host.out = SimulatedStage::block().PDO_SPT;
        host.exchange();
    }

    void TearDown() override
    {
        EXPECT_EQ(Machine::jumps(), 0u);
        if (HasFailure())
            std::cerr << story.str() << std::endl;
    }

    // --- What the host asks for ---

    std::ostream& tell() { return story << "\n"; }

    i32 toHost(int drive, i32 increments) const { return increments / axes[drive].factor; }
    i32 speedToHost(int drive, i32 speed) const { return toHost(drive, speed * Machine::cSecond); }

    u32 run(int drive, u8 code, StageHost::Parameters p = {})
    {
        if (HasFailure())
            return 0; // what follows would only hide it
        tell() << "drive " << drive << " code " << +code << " (" << +p.P0 << ", " << p.P1 << ", " << p.P2 << ", "
               << p.P3 << ")";
        const u32 result = host.run(drive, code, p);
        if (result != 0)
            story << " answers " << result;
        return result;
    }
    void ask(int drive, u8 code, StageHost::Parameters p = {})
    {
        EXPECT_EQ(run(drive, code, p), 0u) << "drive " << drive << " code " << +code;
    }

    std::optional<int> slaveOf(int master) const
    {
        for (int drive = 0; drive < cDrives; ++drive)
            if (axes[drive].master == master)
                return drive;
        return {};
    }
    int anyLeader()
    {
        for (;;)
            if (const int drive = pick(cDrives); !axes[drive].master)
                return drive;
    }
    int anyLeaderBut(int other)
    {
        for (;;)
            if (const int drive = anyLeader(); drive != other)
                return drive;
    }
    bool has(int drive, u16 flag) const
    {
        return host.has(drive, flag) && host.has(slaveOf(drive).value_or(drive), flag);
    }

    i32 anyTarget(int drive)
    {
        const Axis& axis = axes[drive];
        const i32 step = between(-3, 3) * axis.factor;
        switch (pick(5)) {
        case 0:
            return axis.lower;
        case 1:
            return axis.upper;
        case 2:
            return std::clamp(axis.place.value_or(axis.upper) + step, axis.lower, axis.upper) / axis.factor
                   * axis.factor;
        default:
            return between(axis.lower / axis.factor, axis.upper / axis.factor) * axis.factor;
        }
    }
    i32 anySpeed(int drive) // in the host's units
    {
        if (axes[drive].canScan && pick(4) == 0)
            return -1;
        return speedToHost(drive, oneOf({ 0, 40, 100, axes[drive].maxSpeed }));
    }

    // --- What truly happened ---

    void expectAllInPlace()
    {
        host.wait(0.02);
        for (int drive = 0; drive < cDrives; ++drive) {
            const Axis& axis = axes[drive];
            if (axis.master) {
                if (axis.level && axes[*axis.master].place) {
                    const double slaves = truePosition(drive) + correction(drive);
                    const double masters = truePosition(*axis.master) + correction(*axis.master);
                    EXPECT_NEAR(slaves - masters, *axis.level, cGantryTolerance) << "skew of drive " << drive;
                }
            } else if (axis.place) {
                EXPECT_NEAR(truePosition(drive), axis.zero + *axis.place - correction(drive), cTolerance)
                    << "drive " << drive << " should be at " << *axis.place;
            }
        }
    }

    // --- Getting ready ---

    void giveBack(int drive) // from a jerk-limited positioning
    {
        if (!std::exchange(axes[drive].isSteered, false))
            return;
        tell() << "drive " << drive << " given back";
        EXPECT_EQ(host.cancel(drive), 0u);
    }

    void giveBackAll() // before something may stop the machine
    {
        for (int drive = 0; drive < cDrives; ++drive)
            giveBack(drive);
    }

    void home(int drive)
    {
        const std::optional<int> slave = slaveOf(drive);
        if (slave && !axes[*slave].level)
            axes[*slave].level = truePosition(*slave) - truePosition(drive);
        ask(drive, eCMD_doHoming);
        axes[drive].place = axes[drive].park;
    }

    void getReady(int drive)
    {
        giveBack(drive);
        if (!has(drive, eFLG_Cal))
            home(drive);
        else if (!has(drive, eFLG_On))
            switchOn(drive);
    }

    void switchOn(int drive)
    {
        ask(drive, eCMD_doPowerOn);
        axes[drive].place.reset(); // it may have been moved by hand
    }

    // --- What it may ask for ---

    void positioning(int drive)
    {
        const i32 target = anyTarget(drive);
        ask(drive, oneOf<u8>({ eCMD_goPosition, eCMD_goPosition_StopOnCurrentLimit }),
            { 0, toHost(drive, target), anySpeed(drive) });
        axes[drive].place = target;
    }

    void toALimitAndAway(int drive)
    {
        const i32 limit = oneOf({ axes[drive].lower, axes[drive].upper });
        for (const i32 target :
             { limit, limit == axes[drive].lower ? limit + axes[drive].factor : limit - axes[drive].factor, limit,
               anyTarget(drive) }) {
            ask(drive, eCMD_goPosition, { 0, toHost(drive, target), anySpeed(drive) });
            axes[drive].place = target;
            expectAllInPlace();
        }
    }

    void vector(int drive)
    {
        const int partner = anyLeaderBut(drive);
        if (!axes[partner].isSteered || !has(partner, eFLG_Cal | eFLG_On))
            getReady(partner);
        const i32 x = anyTarget(drive), y = anyTarget(partner);
        const i32 speed = std::min(axes[drive].maxSpeed, axes[partner].maxSpeed);
        ask(drive, eCMD_doVector,
            { static_cast<u8>(partner), toHost(drive, x), toHost(partner, y),
              speedToHost(drive, oneOf({ 0, speed })) });
        axes[drive].place = x;
        axes[partner].place = y;
    }

    void steering(int drive)
    {
        host.start(drive, eCMD_goPositionJL);
        for (int times = between(1, 3); times > 0; --times) {
            const i32 target = anyTarget(drive),
                      speed = speedToHost(drive, oneOf({ 0, 40, 100, axes[drive].maxSpeed }));
            tell() << "drive " << drive << " steered to " << target << " at " << speed;
            host.out.DRV[drive].Parameter_1 = toHost(drive, target);
            host.out.DRV[drive].Parameter_2 = speed;
            axes[drive].place = target;
            host.wait(times == 1 ? 0.02 : oneOf({ 0.001, 0.05, 0.5 }));
        }
        EXPECT_TRUE(host.waitFor(drive, eFLG_S_Arc | eFLG_Zero)) << "drive " << drive;
        EXPECT_TRUE(host.isPending(drive)) << "drive " << drive << " answers " << host.error(drive);
        axes[drive].isSteered = true;
        if (pick(2) == 0)
            giveBack(drive);
    }

    void jogOntoALimit(int drive)
    {
        giveBackAll();
        const bool up = pick(2) == 0;
        const i32 speed = oneOf({ 40, 100, axes[drive].maxSpeed });
        const u32 end = run(drive, eCMD_goVelocity, { 0, speedToHost(drive, up ? speed : -speed) });
        EXPECT_TRUE(end == eERR_PositionOutOfLimits || end == eERR_MachineStop) << end; // its error stops the machine
        resetAll();
    }

    void jogAndCancel(int drive)
    {
        const Axis& axis = axes[drive];
        const i32 middle = (axis.lower + axis.upper) / 2 / axis.factor * axis.factor;
        ask(drive, eCMD_goPosition, { 0, toHost(drive, middle) });
        tell() << "drive " << drive << " jogs";
        host.start(drive, eCMD_goVelocity, { 0, speedToHost(drive, oneOf({ -40, 40 })) });
        host.wait(oneOf({ 0.001, 0.1, 0.4 }));
        EXPECT_EQ(host.cancel(drive), 0u);
        axes[drive].place.reset();
    }

    void area(int drive) // for the pulses; the drive goes to its start
    {
        const i32 start = between(6, 25) * mm;
        ask(drive, eCMD_setEncoderEmulationParameter,
            { 0, oneOf({ 5'000, 10'000 }), toHost(drive, start), toHost(drive, start + 5 * mm) });
        axes[drive].place.reset(); // a part of a pixel before it
        axes[drive].canScan = true;
    }

    void gear(int drive)
    {
        const int master = anyLeaderBut(drive);
        getReady(master);
        // Both to the middle: the host sees to it that the follower finds no switch.
        for (const int each : { drive, master }) {
            ask(each, eCMD_goPosition, { 0, toHost(each, 20 * mm) });
            axes[each].place = 20 * mm;
        }
        const int ratio = oneOf({ -1, 1, 2 });
        ask(drive, eCMD_setGearMode, { static_cast<u8>(master), 1, 2, ratio });
        for (int moves = between(1, 3); moves > 0; --moves) {
            const i32 target = anyTarget(master);
            ask(master, eCMD_goPosition, { 0, toHost(master, target) });
            axes[master].place = target;
            axes[drive].place = 20 * mm + (target - 20 * mm) * ratio / 2;
            expectAllInPlace();
        }
        if (pick(2) == 0)
            ask(drive, eCMD_setGearMode, { static_cast<u8>(master), 0 });
        positioning(drive);
    }

    void meander(int y)
    {
        const int x = anyLeaderBut(y);
        getReady(x);
        const double ofX = 1.0 / axes[x].factor, ofY = 1.0 / axes[y].factor; // mm of the job in a mm of the panel
        NMeander::tsMeander& job = SimulatedStage::block().ME;
        job.ME_EX = { 10 * ofX, 15 * ofY, 10 * ofX, 25 * ofY, 2 * ofX, 2 * ofX, 3, 0, {} };
        job.ME_PG = { 20 * ofX, 20 * ofY, 300 * ofX, 300 * ofY, 50'000 * ofX, 50'000 * ofY, 0 };
        job.ME_PA.ME_ID_X = static_cast<u8>(x);
        job.ME_PA.ME_CTRL_FLAGS = NMeander::eEnDrives;
        makeOneUnhomed({ x, y });
        ask(y, eCMD_doMeander);
        axes[x].place.reset();
        axes[y].place.reset();
    }

    void jumpCut(int y)
    {
        using namespace NJumpCut;
        tsJumpCut& job = SimulatedStage::block().JC;
        const int z = anyLeaderBut(y);
        getReady(z);
        job.JC_PAR.JC_ID_Z = job.JC_PAR.JC_ID_A = static_cast<u8>(z);
        job.JC_PAR.JC_Ctrl = static_cast<u16>(pick(2) * eJC_BN_CTRL_Continous | eJC_BN_CTRL_AutoEnable);
        job.JC_PAR.JC_NO_CUTS = 1;
        job.JC_PAR.JC_S_UP_Z0 = 20 * mm;
        job.JC_PAR.JC_S_BRIDGE_Z0 = 16 * mm;
        job.JC_PAR.JC_S_CUT_Z0 = 15 * mm;
        job.JC_PAR.JC_S_START_Y = 8 * mm;
        job.JC_PAR.JC_S_END_Y = 30 * mm;
        job.JC_BUFFER[0] = { 12 * mm, 22 * mm };
        job.JC_PG = { 20, 20, 20, 20, 20 };
        makeOneUnhomed({ z, y });
        ask(y, eCMD_doJumpCut);
        axes[z].place = 20 * mm;
        axes[y].place.reset();
    }

    void makeOneUnhomed(std::initializer_list<int> drives) // the job homes them all
    {
        const int drive = oneOf(drives);
        if (pick(4) != 0 || slaveOf(drive) || axes[drive].isSteered)
            return;
        ask(drive, eCMD_doPowerOff);
        DV::DCMD_clearFlags(drive, TG::cDFR_IsCalibrated);
        host.wait(0.01);
    }

    void homing(int drive) { home(drive); }

    void movedByHand(int drive)
    {
        ask(drive, eCMD_doPowerOff);
        const i32 shift = between(-10, 10) * mm / 10;
        tell() << "drive " << drive << " moved by " << shift;
        Machine::axis(drive).position += shift;
        if (const std::optional<int> slave = slaveOf(drive))
            Machine::axis(*slave).position += shift + between(-5, 5) * mm / 10;
        switchOn(drive);
        positioning(drive);
    }

    void pairNamedAgain(int drive)
    {
        const std::optional<int> slave = slaveOf(drive);
        if (!slave)
            return;
        ask(drive, eCMD_doPowerOff);
        ask(drive, eCMD_setGantryMode, { static_cast<u8>(*slave), 0 });
        Machine::axis(*slave).position = truePosition(drive) + between(-3, 3) * mm / 10; // the fitter squares it
        ask(drive, eCMD_setGantryMode, { static_cast<u8>(*slave), 1 });
        homeAsItStands(drive, *slave);
    }

    void slaveMovedAlone(int drive)
    {
        const std::optional<int> slave = slaveOf(drive);
        if (!slave || std::abs(truePosition(*slave) - truePosition(drive)) > 3 * mm / 10)
            return; // further apart, one would meet its limit switch within the limits of the other
        ask(drive, eCMD_doPowerOff);
        ask(*slave, eCMD_doPowerOn);
        host.wait(0.02);
        const bool isLow = host.position(*slave) * axes[*slave].factor < 15 * mm;
        host.start(*slave, eCMD_goVelocity, { 0, speedToHost(*slave, isLow ? 40 : -40) });
        host.wait(0.02);
        EXPECT_EQ(host.cancel(*slave), 0u);
        ask(*slave, eCMD_doPowerOff);
        homeAsItStands(drive, *slave);
    }

    void homeAsItStands(int master, int slave)
    {
        if (!axes[slave].hasOwnLevel)
            axes[slave].level.reset();
        home(master);
    }

    // --- What befalls it: afterwards it resets, and gets ready by what the drives show ---

    void startMove(int drive)
    {
        giveBackAll();
        const i32 target = anyTarget(drive);
        tell() << "drive " << drive << " on its way to " << target;
        host.start(drive, eCMD_goPosition, { 0, toHost(drive, target) });
        host.wait(oneOf({ 0.001, 0.05, 0.3 }));
    }

    // A stopped drive may go on to its target, or to its park position.
    void waitForRest()
    {
        for (int drive = 0; drive < cDrives; ++drive)
            for (i32 before = truePosition(drive) + 1; before != truePosition(drive); host.wait(0.1))
                before = truePosition(drive);
    }

    void resetAll() // together: the shown error of one stops the others
    {
        waitForRest();
        tell() << "reset";
        for (int each = 0; each < cDrives; ++each) {
            giveBack(each);
            host.write(each, eCMD_FaultReset);
        }
        host.exchange();
        for (int each = 0; each < cDrives; ++each)
            EXPECT_EQ(host.result(each), 0u) << "reset of drive " << each;
        host.wait(0.05);
        for (Axis& axis : axes)
            axis.place.reset();
    }

    void recover(int drive)
    {
        EXPECT_NE(host.result(drive), StageHost::cNoAnswer);
        resetAll();
        getReady(drive);
        positioning(drive);
    }

    void fault(int drive)
    {
        startMove(drive);
        const int victim = pick(2) == 0 ? drive : slaveOf(drive).value_or(drive);
        tell() << "drive " << victim << " faults";
        Machine::axis(victim).raiseFault = eE2_MotorTemperature;
        host.wait(0.01);
        recover(drive);
    }

    void machineStop(int drive)
    {
        startMove(drive);
        tell() << "machine stop";
        host.out.HDR.Control |= ePCTRL_MoveOnMachineFaults;
        board_panel().inputs[0] |= cStopInput;
        host.wait(0.5);
        board_panel().inputs[0] &= ~cStopInput;
        recover(drive);
    }

    void scales(int)
    {
        host.out.HDR.v_scale = oneOf<u8>({ 0, 50, 100, 150, 255 });
        host.out.HDR.a_scale = oneOf<u8>({ 0, 50, 100, 150, 255 });
        host.out.HDR.j_scale = oneOf<u8>({ 0, 50, 100, 150, 255 });
        tell() << "scales " << +host.out.HDR.v_scale << ", " << +host.out.HDR.a_scale << ", " << +host.out.HDR.j_scale;
    }

    void act()
    {
        using Action = void (CarefulHost::*)(int);
        using H = CarefulHost;
        const Action action = oneOf<Action>(
            { &H::positioning,    &H::positioning,     &H::toALimitAndAway, &H::vector,       &H::vector,
              &H::steering,       &H::steering,        &H::jogOntoALimit,   &H::jogAndCancel, &H::area,
              &H::gear,           &H::meander,         &H::jumpCut,         &H::homing,       &H::movedByHand,
              &H::pairNamedAgain, &H::slaveMovedAlone, &H::fault,           &H::machineStop,  &H::scales });
        const int drive = anyLeader();
        getReady(drive);
        (this->*action)(drive);
        expectAllInPlace();
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, CarefulHost, testing::Range(0, cSeeds));

TEST_P(CarefulHost, GetsWhatItMayAskFor)
{
    for (int action = 0; action < cActions && !HasFailure(); ++action)
        act();
}
