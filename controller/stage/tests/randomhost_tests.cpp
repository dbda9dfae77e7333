// Whatever a host sends to whichever drive of whatever machine, and whatever goes wrong meanwhile: the axes do only
// what they are told (AxisWitness.h), and afterwards the machine can be homed and moved again.
//
// FIRST_SEED=1000 in the environment draws other machines and hosts.
#include "AxisWitness.h"
#include "RandomMachine.h"

using namespace NLxc40;

namespace {

constexpr int cSeeds = 48;
constexpr int cShifts = 3;   // of a host on one machine; each ends with a recovery
constexpr int cActions = 60; // of a shift

constexpr i32 mm = cMillimetre;
constexpr double cHomingSpeed = 128, cDefaultSpeed = 256; // increments in a cycle
constexpr u32 cStopInput = 1 << 0;

using Way = AxisWitness::Way;
using Order = AxisWitness::Order;

struct RandomHost : testing::TestWithParam<int>, RandomMachine {
    static constexpr int cDrives = AxisWitness::cDrives;

    AxisWitness host;
    AxisWitness::Axis (&axes)[cDrives] = host.axes;

    u8 anyDrive() { return static_cast<u8>(pick(cDrives)); }
    // Mostly one that can take part.
    u8 partnerOf(int drive)
    {
        u8 partner = anyDrive();
        for (int tries = pick(6) != 0 ? 8 : 0; tries > 0 && (partner == drive || !isReady(partner)); --tries)
            partner = anyDrive();
        return partner;
    }
    bool isReady(int drive) const
    {
        return !axes[drive].order && !axes[drive].master && host.has(drive, eFLG_On | eFLG_Cal);
    }
    i32 anyPlace() { return between(-22, 45) * mm + 4 * pick(mm / 4); } // some beyond the limits, or a switch
    i32 anySpeed() { return pick(3) == 0 ? 0 : 4 * between(5, 140); }

    i32 toHost(int drive, i32 increments) const { return increments / axes[drive].factor; }
    i32 speedToHost(int drive, i32 speed) const { return toHost(drive, speed * Machine::cSecond); }
    double speedOf(int drive, double asked) const
    {
        return std::min(asked != 0 ? asked : axes[drive].ownSpeed, axes[drive].maxSpeed);
    }
    Way wayTo(int drive, i32 target, double speed)
    {
        return { drive, speed, [=] { return host.isAt(drive, target); } };
    }
    Way anyWay(int drive) const { return { drive, axes[drive].maxSpeed }; }
    double speedInJob(int drive, double written) const { return std::max(written, axes[drive].maxSpeed); }
    std::optional<int> slaveOf(int master) const
    {
        for (int drive = 0; drive < cDrives; ++drive)
            if (axes[drive].master == master)
                return drive;
        return {};
    }

    // --- The machine ---

    void buildDrive(int drive, u8 method)
    {
        AxisWitness::Axis& axis = axes[drive];
        axis.factor = oneOf({ 1, 1, 2, 4 });
        axis.maxSpeed = oneOf({ 150, 300, 512 });
        axis.ownSpeed = cDefaultSpeed;
        axis.reaction = static_cast<u8>(pick(5));
        axis.mark = layOut(drive, method);
        set(drive, "UNITS", "P_FACTOR", i64 { axis.factor });
        set(drive, "LIMITS", "V_MAX", axis.maxSpeed / 5000);
        set(drive, "LIMITS", "S_LIMIT_P", 44.0);
        set(drive, "CONFIG", "FAULT_REACTION_MODE", axis.reaction);
        host.tell() << "drive " << drive << ": P_FACTOR " << axis.factor << ", at most " << axis.maxSpeed
                    << ", reaction " << +axis.reaction << ", homing " << +method;
    }

    void SetUp() override
    {
        host.story << "seed " << drawFrom(GetParam());
        for (int drive = 0; drive < cDrives; ++drive)
            buildDrive(drive, anyHoming());
        if (pick(3) != 0) {
            const int master = pick(cDrives - 1), slave = between(master + 1, cDrives - 1);
            axes[slave].master = master;
            set(master, "CONFIG", "GANTRY_SLAVE_ID", static_cast<u8>(slave));
            host.tell() << "gantry " << master << ", " << slave;
        }
        SimulatedStage::setStageParameter("IO", "STOPPING_INPUTS_MASK", cStopInput);
        SimulatedStage::startMachine();
        host.begin();
    }

    void TearDown() override
    {
        EXPECT_EQ(Machine::jumps(), 0u);
        if (HasFailure())
            std::cerr << host.story.str() << std::endl;
    }

    // --- Commands ---

    Order homing(int drive)
    {
        Order order { eCMD_doHoming, {}, { wayTo(drive, 0, std::max(cHomingSpeed, speedOf(drive, cDefaultSpeed))) } };
        if (const std::optional<int> slave = slaveOf(drive))
            order.ways.push_back(anyWay(*slave));
        return order;
    }

    Order powerOn(int drive) // a master brings its slave into line
    {
        const std::optional<int> slave = slaveOf(drive);
        return { eCMD_doPowerOn, {}, slave ? std::vector { Way { *slave, speedOf(*slave, 0) } } : std::vector<Way> {} };
    }

    Order powerOff(int) { return { eCMD_doPowerOff, {} }; }
    Order reset(int) { return { eCMD_FaultReset, {} }; }

    Order positioning(int drive)
    {
        const i32 target = anyPlace(), speed = anySpeed();
        return { pick(2) == 0 ? u8 { eCMD_goPositionJL }
                              : oneOf<u8>({ eCMD_goPosition, eCMD_goPosition_StopOnCurrentLimit }),
                 { 0, toHost(drive, target), speedToHost(drive, speed) },
                 { wayTo(drive, target, speedOf(drive, speed)) } };
    }

    Order vector(int drive)
    {
        const u8 partner = partnerOf(drive);
        const bool isAlongAnAxis = pick(3) == 0;
        const i32 x = anyPlace(), y = isAlongAnAxis ? host.position(partner) * axes[partner].factor : anyPlace();
        const i32 speed = anySpeed() * between(1, 3);
        const double path = speed != 0 ? speed : axes[drive].ownSpeed;
        return { eCMD_doVector,
                 { partner, toHost(drive, x), toHost(partner, y), speedToHost(drive, speed) },
                 { wayTo(drive, x, speedOf(drive, path)), wayTo(partner, y, speedOf(partner, path)) } };
    }

    Order velocityMove(int drive)
    {
        const i32 speed = anySpeed();
        return { eCMD_goVelocity,
                 { 0, speedToHost(drive, speed) * oneOf({ -1, 1 }) },
                 { { drive, std::min<double>(speed, axes[drive].maxSpeed) } } };
    }

    Order ownVelocity(int drive)
    {
        const i32 speed = anySpeed();
        axes[drive].ownSpeed = std::max<double>(axes[drive].ownSpeed, speed);
        if (const std::optional<int> master = axes[drive].master; master && axes[*master].order)
            for (Way& way : axes[*master].order->ways) // that may be about to bring its slave into line
                way.speed = way.drive == drive ? std::max(way.speed, speedOf(drive, 0)) : way.speed;
        return { eCMD_setVelocity, { 0, speedToHost(drive, speed) } };
    }

    Order gear(int drive)
    {
        const u8 master = partnerOf(drive);
        const bool on = pick(4) != 0;
        const i32 period = between(1, 1 << between(1, 22)), ownPeriod = between(-2 * period, 2 * period) | 1;
        const double ratio = static_cast<double>(ownPeriod) / period;
        return { eCMD_setGearMode, { master, on, period, ownPeriod }, {}, [=] {
                    if (on)
                        axes[drive].gear = { master, ratio };
                    if (on && !axes[master].order) // where the two hold, which is where a moving one is stopped
                        axes[drive].gear->start = { heldAt(drive), heldAt(master) };
                } };
    }
    static i32 heldAt(int drive)
    {
        const TG::tsDriveData& data = Machine::drive(drive);
        return static_cast<i32>(wholeIncrements(data.sg_s_out - data.cal_ReferenceOffset));
    }

    Order gantry(int drive)
    {
        const int slave = between(drive, cDrives - 1); // only a slave with a higher number can be homed
        return gantry(drive, slave, pick(2) != 0);
    }
    Order gantry(int drive, int slave, bool on)
    {
        return { eCMD_setGantryMode, { static_cast<u8>(slave), on }, {}, [=] {
                    const std::optional<int> former = slaveOf(drive);
                    if (on && former == slave)
                        return;
                    if (former)
                        axes[*former].master = axes[*former].level = {};
                    if (on)
                        axes[slave].master = drive;
                } };
    }

    Order offset(int drive, i32 increments)
    {
        return { eCMD_setCalOffset, { 0, toHost(drive, increments) }, {}, [=] {
                    const i32 change = increments - std::exchange(axes[drive].offset, increments);
                    if (increments != 0) // also during a homing
                        axes[drive].level.reset();
                    for (int each = 0; each < cDrives && !axes[drive].master; ++each)
                        if ((each == drive || axes[each].master == drive) && axes[each].zero)
                            *axes[each].zero -= change;
                } };
    }
    Order anyOffset(int drive) { return offset(drive, between(-2, 2) * mm); }

    Order encoderArea(int drive)
    {
        const i32 start = anyPlace();
        return { eCMD_setEncoderEmulationParameter,
                 { 0, 10'000, toHost(drive, start), toHost(drive, start + 5 * mm) },
                 { wayTo(drive, start, speedOf(drive, 0)) } };
    }

    Order meander(int y)
    {
        const u8 x = partnerOf(y);
        const double ofX = 1.0 / axes[x].factor, ofY = 1.0 / axes[y].factor; // mm of the job in a mm of the panel
        NMeander::tsMeander& job = SimulatedStage::block().ME;
        job.ME_EX = { 0, 15 * ofY, pick(2) * 4 * ofX, 25 * ofY, 2 * ofX, 2 * ofX, 3, 0, {} };
        job.ME_PG = { 80 * ofX, 80 * ofY, 800 * ofX, 800 * ofY, 50'000 * ofX, 50'000 * ofY, 0 };
        job.ME_PA.ME_ID_X = x;
        job.ME_PA.ME_CTRL_FLAGS = oneOf<u16>({ 0, 0, NMeander::eEnDrives });
        const auto isPast = [=](int drive, i32 place) {
            return [=] { return !axes[drive].zero || host.truePosition(drive) - *axes[drive].zero > place; };
        };
        return jobOf(eCMD_doMeander,
                     { { y, speedInJob(y, 400), isPast(y, 25 * mm) },
                       { x, speedInJob(x, 400 + 160), isPast(x, 39'000) } }); // a step, and its share of a tilted line
    }

    Order jumpCut(int y)
    {
        using namespace NJumpCut;
        tsJumpCut& job = SimulatedStage::block().JC;
        const u8 z = job.JC_PAR.JC_ID_Z = partnerOf(y), a = job.JC_PAR.JC_ID_A = partnerOf(y);
        const u16 options = job.JC_PAR.JC_Ctrl = static_cast<u16>(
            pick(2) * eJC_BN_CTRL_Continous | (pick(3) == 0) * eJC_BN_CTRL_Enable_A | pick(2) * eJC_BN_CTRL_AutoEnable);
        job.JC_PAR.JC_NO_CUTS = 1;
        job.JC_PAR.JC_S_END_Y = 30 * mm;
        const i32 end = (options & eJC_BN_CTRL_Continous) != 0 ? 30 * mm : 20 * mm;
        std::vector<Way> ways { wayTo(y, end, speedInJob(y, 250)),
                                wayTo(z, job.JC_PAR.JC_S_UP_Z0, speedInJob(z, 250)) };
        if ((options & eJC_BN_CTRL_Enable_A) != 0)
            ways.push_back(wayTo(a, job.JC_PAR.JC_S_UP_Z1, axes[a].maxSpeed));
        return jobOf(eCMD_doJumpCut, ways);
    }

    // A job may switch a gantry on, or home it.
    Order jobOf(u8 code, const std::vector<Way>& ways)
    {
        Order order { code, {}, ways };
        for (const Way& way : ways)
            if (const std::optional<int> slave = slaveOf(way.drive))
                order.ways.push_back(anyWay(*slave));
        return order;
    }

    Order otherCode(int) // with parameters that are 0 these move nothing
    {
        return { oneOf<u8>({ 0, 4, 6, 9, 11, 12, 13, 14, 15, 16, 20, 26, 28, 29, 34, 35, 36, 37, 40, 42, 99 }), {} };
    }

    // --- A shift ---

    void command(int drive)
    {
        using Make = Order (RandomHost::*)(int);
        using R = RandomHost;
        const bool needsHoming = !host.has(drive, eFLG_Cal), needsPower = !host.has(drive, eFLG_On);
        Make make =
            oneOf<Make>({ &R::positioning, &R::positioning, &R::positioning, &R::vector, &R::vector, &R::velocityMove,
                          &R::gear, &R::gear, &R::meander, &R::jumpCut, &R::encoderArea, &R::ownVelocity, &R::anyOffset,
                          &R::gantry, &R::homing, &R::powerOn, &R::powerOff, &R::reset, &R::otherCode });
        if ((needsHoming || needsPower) && !axes[drive].master && pick(3) != 0)
            make = needsHoming && (!needsPower || pick(2) == 0) ? &R::homing : &R::powerOn;
        host.give(drive, (this->*make)(drive));
    }

    void steer(int drive)
    {
        if (pick(4) == 0) {
            host.tell() << "drive " << drive << " sent to its place again";
            ++host.out.DRV[drive].Parameter_3;
            return;
        }
        const i32 target = anyPlace(), speed = anySpeed() / oneOf({ 1, 4 });
        host.tell() << "drive " << drive << " steered to " << target << " at " << speed;
        host.out.DRV[drive].Parameter_1 = toHost(drive, target);
        host.out.DRV[drive].Parameter_2 = speedToHost(drive, speed);
        host.endWays(*axes[drive].order);
        if (axes[drive].order->cancelledAt == 0)
            axes[drive].order->ways.push_back({ drive, speedOf(drive, speed) });
    }

    void setMachineStop(bool isArmed, bool isInputOn)
    {
        host.tell() << "machine stop armed " << isArmed << ", input " << isInputOn;
        host.out.HDR.Control = isArmed ? ePCTRL_MoveOnMachineFaults : 0;
        board_panel().inputs[0] = (board_panel().inputs[0] & ~cStopInput) | (isInputOn ? cStopInput : 0);
    }

    void resetIdleDrives()
    {
        for (int drive = 0; drive < cDrives; ++drive)
            if (!axes[drive].order)
                host.give(drive, reset(drive));
        host.exchange();
    }

    void raiseFault(int drive)
    {
        host.tell() << "drive " << drive << " fault";
        Machine::axis(drive).raiseFault = eE2_MotorTemperature;
    }

    void waitAWhile()
    {
        for (int cycles = pick(1 << between(1, 12)); cycles >= 0; --cycles)
            host.exchange();
    }

    // One command has the host's whole attention: it runs to its end, or something happens to it on its way.
    void attendTo(int drive)
    {
        const Order order = *axes[drive].order;
        const auto hasEnded = [&] { return !axes[drive].order; };
        const int what = pick(5), victim = order.ways.empty() ? drive : order.ways[pick(order.ways.size())].drive;
        host.waitUntil([&] { return hasEnded() || axes[victim].looksAtRest == 0; }, 1);
        waitAWhile();
        if (hasEnded())
            return;
        if (what == 0)
            raiseFault(slaveOf(victim).value_or(victim));
        else if (what == 1)
            setMachineStop(true, true);
        for (int times = what > 1 && order.code == eCMD_goPositionJL ? 6 : 0; times > 0 && !hasEnded(); --times) {
            steer(drive);
            host.waitUntil(hasEnded, oneOf({ 0.05, 0.2, 1.0 }));
        }
        const bool isEndless = order.code == eCMD_goPositionJL || order.code == eCMD_goVelocity;
        EXPECT_TRUE(host.waitUntil(hasEnded, isEndless ? 2 : 120) || isEndless) << "no end, drive " << drive;
        if (what < 2) {
            host.wait(1);
            setMachineStop(pick(2), false);
            resetIdleDrives();
        }
    }

    void act()
    {
        const int drive = anyDrive(), what = pick(40);
        const std::optional<Order>& running = axes[drive].order;
        if (what == 0) {
            raiseFault(drive);
        } else if (what < 3) {
            setMachineStop(true, true);
        } else if (what < 11) {
            setMachineStop(pick(3) == 0, false);
            resetIdleDrives();
        } else if (!running) {
            command(drive);
            if (pick(2) == 0)
                attendTo(drive);
        } else if (running->code == eCMD_goPositionJL && pick(2) == 0) {
            steer(drive);
        } else if (pick(3) == 0) {
            host.withdraw(drive);
        }
        waitAWhile();
    }

    u32 run(int drive, const Order& order)
    {
        host.give(drive, order);
        return host.result(drive);
    }

    // As an operator would: with the machine stop armed, one drive after the other.
    void recover()
    {
        host.tell() << "recovery";
        for (int drive = 0; drive < cDrives; ++drive)
            host.withdraw(drive);
        ASSERT_TRUE(host.waitUntil([&] { return host.isAtRest(); }));
        setMachineStop(false, false);
        for (int drive = 0; drive < cDrives; ++drive) { // before the reset: a gear may push its drive onto a switch
            ASSERT_EQ(run(drive, powerOff(drive)), 0u);
            ASSERT_EQ(run(drive, offset(drive, 0)), 0u);
        }
        resetIdleDrives();
        ASSERT_TRUE(host.waitUntil([&] { return host.isAtRest(); }));
        host.wait(0.05);
        ASSERT_EQ(+SimulatedStage::block().ErrorFlags, 0);

        setMachineStop(true, false);
        for (int drive = 0; drive < cDrives; ++drive) {
            if (const std::optional<int> slave = slaveOf(drive); slave && !axes[*slave].level) {
                host.putAt(*slave, host.truePosition(drive)); // the fitter squares it
                ASSERT_EQ(run(drive, gantry(drive, *slave, false)), 0u);
                ASSERT_EQ(run(drive, gantry(drive, *slave, true)), 0u);
            }
            ASSERT_EQ(axes[drive].master ? 0 : run(drive, homing(drive)), 0u);
        }
        for (int drive = 0; drive < cDrives; ++drive) {
            const Order move { eCMD_goPosition,
                               { 0, toHost(drive, 3 * mm) },
                               { wayTo(drive, 3 * mm, speedOf(drive, 0)) } };
            ASSERT_EQ(run(drive, axes[drive].master ? reset(drive) : move), 0u);
        }
    }
};

} // namespace

INSTANTIATE_TEST_SUITE_P(, RandomHost, testing::Range(0, cSeeds));

TEST_P(RandomHost, FindsTheAxesDoingOnlyWhatTheyAreTold)
{
    if (pick(3) != 0) // or the host begins with drives that aren't homed
        recover();
    for (int shift = 0; shift < cShifts && !HasFailure(); ++shift) {
        for (int action = 0; action < cActions && !HasFailure(); ++action)
            act();
        if (!HasFailure())
            recover();
    }
}
