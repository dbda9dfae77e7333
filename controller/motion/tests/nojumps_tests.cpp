// What must hold whatever the drives are told, and whenever: no axis jumps, moves arrive, waits return.
#include "Generators.h"

#include <cmath>
#include <cstring>
#include <optional>
#include <random>
#include <utility>

using namespace DV;
using namespace TG;

namespace {

constexpr int cSequences = 3000;
constexpr int cCommands = 12; // of a sequence
constexpr int cGeared = 2;    // this drive follows drive 0 now and then; the others make the moves

constexpr double cFitted = 1.5;      // fitting a ramp to whole samples may make it so much steeper
constexpr double cRounding = 0.05;   // increments
constexpr double cMmPerSecond = 0.2; // for an increment a sample

// An axis as its motor sees it, and what its commands allow. All in increments and samples.
struct Axis {
    double v = 0, a = 0, j = 0; // its profile
    double maxSpeed = 0, maxAcceleration = 0;
    double direction = 0;  // of a stop, which must not turn round
    long excusedUntil = 0; // a hold without a ramp has been ordered
    std::optional<double> target {};
    double askedLast = 0; // of a changed jerk-limited move: its speed, at the latest when it has come to rest

    i64 position = 0;
    double speed = 0, speedOut = 0;
};

struct NoJumps : Generators {
    std::mt19937 random;
    Axis axes[cDrives];
    double ratio = 0;
    bool isInArc = false;
    int arrivals = 0;

    int pick(int count) { return static_cast<int>(random() % static_cast<u32>(count)); }
    double between(double low, double high) { return low + (high - low) * pick(1 << 30) / (1 << 30); }
    double nearby(int n) { return increments(drives[n].sg_s_out) + std::exp(between(1, 11)) * (pick(2) ? 1 : -1); }

    void begin(int seed)
    {
        reset();
        random.seed(static_cast<u32>(seed));
        for (int n = 0; n < cDrives; ++n) {
            axes[n] = { between(50, 1000), between(2, 30), between(0.1, 4) };
            setProfile(n);
            for (tsStopParameter* stop : { &init[n].StdStop, &init[n].QuickStop }) {
                stop->stop_a_spt = inc(between(2, 40));
                stop->stop_j_spt = inc(between(0.25, 4));
            }
        }
    }

    void setProfile(int n)
    {
        drives[n].pg_v_spt = inc(axes[n].v);
        drives[n].pg_a_spt = inc(axes[n].a);
        drives[n].pg_j_spt = inc(axes[n].j);
    }

    // --- Every cycle ---

    void watch(int n)
    {
        Axis& axis = axes[n];
        const tsDriveData& drive = drives[n];
        if (drive.sg_function == SG_STATE_Gear) {
            allow(n, std::fabs(ratio) * axes[0].maxSpeed, std::fabs(ratio) * axes[0].maxAcceleration, {});
            axis.excusedUntil = std::max(axis.excusedUntil, axes[0].excusedUntil);
        }
        const i64 position = drive.sg_s_out - drive.cal_ReferenceOffset;
        const double speed = increments(position - axis.position);
        const double speedOut = increments(drive.sg_v_out);
        if (axis.askedLast != 0 && axis.speed != 0 && speed * axis.speed <= 0)
            axis.maxSpeed = std::exchange(axis.askedLast, 0);
        if (cycles > axis.excusedUntil && !HasFailure()) {
            const double step = axis.maxAcceleration + cRounding;
            const auto where = [&] {
                return testing::Message()
                       << "drive " << n << " in state " << +drive.sg_function << ", cycle " << cycles;
            };
            EXPECT_LE(std::fabs(speed), axis.maxSpeed + cRounding) << where();
            EXPECT_LE(std::fabs(speed - axis.speed), step) << where();
            EXPECT_GE(speed * axis.direction, 0) << where();
            EXPECT_NEAR(speedOut, speed, step) << where();
            if (drive.sg_function != SG_STATE_Hold) {
                EXPECT_NEAR(increments(drive.sg_a_out), speedOut - axis.speedOut, cFitted * axis.j + step / 2)
                    << where();
            }
        }
        axis.position = position;
        axis.speed = speed;
        axis.speedOut = speedOut;
    }

    void checkArrival(int n)
    {
        if (!axes[n].target || drives[n].sg_function != SG_STATE_Hold)
            return;
        EXPECT_EQ(DCMD_waitInPosition(n), 0u);
        EXPECT_NEAR(increments(drives[n].sg_s_out), *axes[n].target, 1e-3) << "drive " << n;
        axes[n].target.reset();
        ++arrivals;
    }

    // --- Commands ---

    void allow(int n, double speed, double acceleration, std::optional<double> target)
    {
        axes[n].maxSpeed = speed;
        axes[n].maxAcceleration = acceleration;
        axes[n].target = target;
        axes[n].direction = axes[n].askedLast = 0;
    }

    void excuse(int n)
    {
        axes[n].excusedUntil = cycles + 3;
        axes[n].target.reset();
    }

    // Cycles pass within a command, so what it allows is granted before, and taken back when it is refused.
    template<typename Command>
    void attempt(Command command)
    {
        const Axis before[] = { axes[0], axes[1] };
        const u8 states[] = { drives[0].sg_function, drives[1].sg_function };
        const long start = cycles;
        const u32 result = command();
        for (int n = 0; n < 2; ++n) {
            if (result != 0 && cycles == start)
                axes[n] = before[n];
            if (result == eERR_ChangeOnTheFly && drives[n].sg_function != states[n])
                excuse(n);
            setProfile(n);
        }
    }

    u32 position(int n)
    {
        const double target = nearby(n);
        const double speed = pick(2) ? between(20, 1500) : 0;
        allow(n, speed != 0 ? speed : axes[n].v, cFitted * axes[n].a, target);
        return DCMD_startPositioning(n, inc(target), inc(speed));
    }

    u32 positionJerkLimited(int n)
    {
        const double target = nearby(n);
        const double speed = between(20, 1500);
        const bool isChange = drives[n].sg_function == SG_STATE_PosJL;
        // A move that misses a changed target turns round a sample early, up to j / 6 short of its end.
        allow(n, std::max(speed, isChange ? axes[n].maxSpeed : 0), axes[n].a + axes[n].j / 6, target);
        axes[n].askedLast = isChange ? speed : 0;
        return DCMD_startPositioningJL(n, target / 10'000, speed * cMmPerSecond);
    }

    u32 move(int n)
    {
        const double speed = between(-1000, 1000);
        const u32 result = DCMD_doMove(n, inc(speed));
        if (result == 0 && drives[n].sg_a_out == 0) {
            const double now = std::fabs(increments(drives[n].sg_v_out));
            allow(n, std::max(std::fabs(speed), now), std::max(cFitted * axes[n].a, axes[n].maxAcceleration), {});
        }
        return result;
    }

    u32 line(int n)
    {
        const double speed = pick(2) ? between(20, 1500) : 0;
        const double targets[] = { nearby(0), nearby(1) };
        for (int m = 0; m < 2; ++m) // a drive's share of the path is made of whole increments
            allow(m, 1.01 * (speed != 0 ? speed : axes[m].v) + 1, cFitted * axes[m].a + 1, targets[m]);
        return DCMD_doVector(n, 1 - n, inc(targets[n]), inc(targets[1 - n]), inc(speed));
    }

    u32 arc(int n)
    {
        const double radius = between(50, 5000), from = between(-7, 7), sweep = between(0.1, 7);
        const double speed = between(20, 1500);
        const double sign = pick(2) ? 1 : -1;
        const double a = cFitted * axes[n].a + std::min(axes[0].a, axes[1].a);
        const double x = sign * radius * (std::cos(sign * from + sweep) - std::cos(sign * from));
        const double y = sign * radius * (std::sin(sign * from + sweep) - std::sin(sign * from));
        allow(n, speed, a, increments(drives[n].sg_s_out) + x);
        allow(1 - n, speed, a, increments(drives[1 - n].sg_s_out) + y);
        isInArc = true;
        const u32 result = DCMD_doArc(n, 1 - n, radius / 10'000, from, from + sign * sweep, sign < 0, inc(speed));
        isInArc = false;
        return result;
    }

    // While the acceleration is taken down, the speed still grows by a² / 2j.
    u32 stop(int n)
    {
        const tsDriveData& drive = drives[n];
        const u32 result = DCMD_doStop(n, pick(3));
        if (result != 0)
            return result;
        const double v = increments(drive.sg_v_out);
        const double a = std::max(0.0, increments(v < 0 ? -drive.sg_a_out : drive.sg_a_out));
        const double own = increments(drive.sg_stop.stop_a_spt);
        const double halfSample = drive.sg_function == SG_STATE_PosJL ? axes[n].a / 2 : 0; // its speed is ahead
        allow(n, std::fabs(v) + a * a / (2 * increments(drive.sg_stop.stop_j_spt)),
              std::max({ cFitted * own, axes[n].a, axes[n].maxAcceleration }) + halfSample, {});
        axes[n].direction = v;
        return 0;
    }

    u32 hold(int n)
    {
        const u32 result = pick(2) ? DCMD_doHold(n) : SG::stopActualPosition(static_cast<u16>(n), false);
        if (result == 0)
            excuse(n);
        return result;
    }

    u32 shift(int n)
    {
        const double offset = between(-1e6, 1e6);
        if (axes[n].target)
            *axes[n].target -= offset;
        return DCMD_setReferenceOffset(n, inc(offset));
    }

    u32 gear()
    {
        if (drives[0].sg_function != SG_STATE_Hold || drives[0].sg_cmd != 0
            || drives[cGeared].sg_function != SG_STATE_Hold)
            return stop(cGeared);
        const int period = 1 + pick(4 << pick(21)), ownPeriod = pick(4 * period + 1) - 2 * period;
        ratio = static_cast<double>(ownPeriod) / period;
        return DCMD_setGearMode(1, cGeared, 0, 0, 0, period, ownPeriod, 0);
    }

    u32 nonsense(int n)
    {
        const i64 target = inc(nearby(n)), other = inc(nearby(1 - n));
        if (pick(2))
            drives[n].pg_a_spt = 0;
        else
            drives[n].pg_j_spt = -pick(2);
        const std::function<u32()> commands[] = {
            [&] { return DCMD_startPositioning(n, target, 0); },
            [&] { return DCMD_startPositioningJL(n, 1, 10); },
            [&] { return drives[n].sg_a_out != 0 ? 1 : DCMD_doMove(n, inc(5)); },
            [&] { return DCMD_doVector(n, 1 - n, target, other, 0); },
            [&] { return DCMD_doArc(n, 1 - n, 1, 0, 1, false, 0); },
            [&] { return setProfile(n), DCMD_startPositioning(n, target, pick(2) ? 1 : -inc(5)); },
            [&] { return setProfile(n), DCMD_startPositioningJL(n, std::nan(""), 10); },
            [&] { return setProfile(n), DCMD_doVector(n, 1 - n, target, other, 1); },
            [&] { return setProfile(n), DCMD_doArc(n, 1 - n, -pick(2), 0, 1, false, 0); },
            [&] { return DCMD_setGearMode(1, n, 0, 0, 0, -pick(2), 1, 0); },
        };
        const u32 result = commands[pick(std::size(commands))]();
        EXPECT_NE(result, 0u);
        return result;
    }

    u32 anyCommand(int n)
    {
        using Command = u32 (NoJumps::*)(int);
        constexpr Command cChoice[] = { &NoJumps::position,
                                        &NoJumps::position,
                                        &NoJumps::positionJerkLimited,
                                        &NoJumps::positionJerkLimited,
                                        &NoJumps::move,
                                        &NoJumps::line,
                                        &NoJumps::arc,
                                        &NoJumps::stop,
                                        &NoJumps::stop,
                                        &NoJumps::stop,
                                        &NoJumps::hold,
                                        &NoJumps::shift,
                                        &NoJumps::nonsense };
        if (drives[n].sg_function == SG_STATE_PosJL && pick(2))
            return positionJerkLimited(n);
        return pick(8) == 0 ? gear() : (this->*cChoice[pick(std::size(cChoice))])(n);
    }

    void comeToRest(int n)
    {
        run(1);
        if (drives[n].sg_function == SG_STATE_Move || drives[n].sg_function == SG_STATE_Gear)
            stop(n);
        DCMD_waitInPosition(n);
        EXPECT_EQ(drives[n].sg_function, SG_STATE_Hold);
        EXPECT_EQ(drives[n].ipm_Mode, eIPM_NoInterpolation);
        checkArrival(n);
    }
};

} // namespace

TEST_F(NoJumps, InRandomSequencesOfCommands)
{
    afterCycle = [this] {
        for (int n = 0; n < cDrives; ++n)
            watch(n);
        if (isInArc && pick(300) == 0)
            stop(pick(2));
    };
    for (int seed = 0; seed < cSequences && !HasFailure(); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        begin(seed);
        for (int i = 0; i < cCommands; ++i) {
            checkArrival(0);
            checkArrival(1);
            attempt([this] { return anyCommand(pick(2)); });
            run(pick(1 << pick(9)));
        }
        for (int n = 0; n < cDrives; ++n)
            comeToRest(n);
    }
    EXPECT_GT(arrivals, cSequences);
}

// The sanitizers, the watch over the waits and the end of the test are the witnesses.
TEST_F(NoJumps, RubbishInTheRecordsCrashesAndHangsNothing)
{
    constexpr i64 cEdges[] = { 0, 1, -1, NTypes::I64_MIN, NTypes::I64_MAX, 0x0101010101010101, 0x0008000300010006 };
    constexpr SG::ECmd cCommandWords[] = { SG::eCmd_Stop, SG::eCmd_Move, SG::eCmd_Pos, SG::eCmd_Gear, SG::eCmd_Gantry };
    const auto scribble = [&](tsDriveData& drive) {
        constexpr int cTraces = offsetof(tsDriveData, sg_s_out) - offsetof(tsDriveData, as);
        int offset = pick(sizeof drive - cTraces - 7);
        offset += offset < static_cast<int>(offsetof(tsDriveData, as)) ? 0 : cTraces;
        const i64 value =
            pick(2) ? cEdges[pick(std::size(cEdges))] : static_cast<i64>(u64 { random() } << 32 | random());
        std::memcpy(reinterpret_cast<u8*>(&drive) + offset, &value, sizeof value);
    };
    fpga.DigitalIn[0] = ~0U; // for the test mode
    for (int seed = 0; seed < 1000; ++seed) {
        machine.ActiveDrives = cDrives;
        begin(seed);
        ASSERT_EQ(DCMD_startPositioningJL(cGeared, 3, 100), 0u);
        ASSERT_EQ(DCMD_doVector(0, 1, inc(5000), inc(-300), 0), 0u);
        for (int i = 0; i < 100; ++i) {
            tsDriveData& drive = drives[pick(cDrives)];
            for (int count = pick(1 << seed % 10); count >= 0; --count)
                scribble(drive);
            clearFlag(drive, cDFR_EmergencyStop | cDFR_GantryMaster | cDFR_Gantry); // or the guard ends it too soon
            drive.UpperPositionLimit = drive.LowerPositionLimit;
            drive.pg_test_state = pick(20) == 0;
            drive.ipm_Mode = static_cast<u8>(pick(5));
            if (pick(10) == 0)
                drive.sg_cmd = cCommandWords[pick(std::size(cCommandWords))];
            if (pick(200) == 0)
                machine.ActiveDrives = static_cast<u16>(random());
            run(1);
        }
    }
}
