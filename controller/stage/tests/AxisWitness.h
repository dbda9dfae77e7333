// A host that watches the true positions of the axes in every exchange, and knows only what it has asked for and what
// the mailbox shows. It fails the test when an axis does what nobody has told it. All in increments and cycles.
#pragma once

#include "SimulatedStage.h"
#include "drive.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <optional>
#include <sstream>

class AxisWitness : public DirectHost
{
public:
    static constexpr int cDrives = SimulatedStage::cDrives;
    static constexpr double cGantryWindow = 5 * cMillimetre;

    // What a command lets one of its drives do.
    struct Way {
        int drive;
        double speed;
        std::function<bool()> hasArrived = nullptr; // when the command answers 0
        long until = LONG_MAX;
    };
    struct Order {
        u8 code;
        Parameters parameters;
        std::vector<Way> ways {};
        std::function<void()> takeEffect = nullptr; // when it answers 0
        long givenAt = 0, cancelledAt = 0;
    };
    struct Gear {
        int master;
        double ratio;
        std::optional<std::pair<i32, i32>> start {}; // and the master's
    };
    struct Axis {
        // How it is built
        i32 factor = 1; // increments in a unit of the host
        double maxSpeed = 0;
        i32 mark = 0; // the true position that a homing finds
        u8 reaction = 0;

        // What the host has done to it
        double ownSpeed = 0; // the most that its profile can have
        i32 offset = 0;
        std::optional<int> master {}; // of its gantry
        std::optional<Gear> gear {};
        std::optional<Order> order {};
        long lastOrdered = -cLook; // the cycle in which that was last under way

        // What has been seen
        std::optional<i32> zero {};        // while it is homed: the true position that reads 0
        std::optional<i32> level {};       // from its gantry's master, after every homing
        std::optional<i32> apartAtRest {}; // from its gantry's master, when that last stood
        double runsOn = 0;                 // without a command, until it has come to rest
        long runsOnFrom = 0;
        Way braking { 0, 0 };
        double allowed = 0, allowedBefore = 0;
        i32 lastPosition = 0;
        int looksAtRest = 0;
    };
    Axis axes[cDrives];
    std::ostringstream story;

    static i32 truePosition(int drive) { return Machine::axis(drive).position; }
    std::ostream& tell() { return story << "\n" << mCycle << ": "; }

    void begin()
    {
        out = SimulatedStage::block().PDO_SPT;
        for (int drive = 0; drive < cDrives; ++drive)
            putAt(drive, truePosition(drive));
    }

    void putAt(int drive, i32 position) { Machine::axis(drive).position = axes[drive].lastPosition = position; }

    void give(int drive, Order order) // with the next exchange
    {
        const Parameters p = order.parameters;
        tell() << "drive " << drive << " code " << +order.code << " (" << +p.P0 << ", " << p.P1 << ", " << p.P2 << ", "
               << p.P3 << ")";
        order.givenAt = mCycle;
        axes[drive].order = std::move(order);
        write(drive, axes[drive].order->code, p);
    }

    void withdraw(int drive)
    {
        if (!axes[drive].order || axes[drive].order->cancelledAt != 0)
            return;
        tell() << "drive " << drive << " cancel";
        axes[drive].order->cancelledAt = mCycle;
        if (!has(drive, NLxc40::eFLG_Busy))
            axes[drive].order->takeEffect = nullptr; // the drive's task will find the cancel in its place
        out.DRV[drive].Command = NLxc40::eCMD_cancelCommand;
        endWays(*axes[drive].order);
    }

    void endWays(Order& order) const // after the time that it takes to brake
    {
        for (Way& way : order.ways)
            way.until = std::min(way.until, mCycle + cToStop);
    }

    // With its slave, if it has one.
    bool isAt(int drive, double position) const
    {
        constexpr double cWindow = 1000;
        for (int each = 0; each < cDrives; ++each)
            if ((each == drive || axes[each].master == drive) && axes[each].zero
                && std::fabs(truePosition(each) - *axes[each].zero - position) > cWindow)
                return false;
        return true;
    }

    bool isAtRest() const
    {
        return std::all_of(axes, axes + cDrives, [](const Axis& axis) { return !axis.order && axis.looksAtRest > 2; });
    }

private:
    static constexpr int cLook = 32; // cycles; an axis that stops dead steps back within them
    static constexpr int cToStop = Machine::cSecond / 2;
    static constexpr int cToClearFaults = Machine::cSecond / 10;
    static constexpr int cToEnd = 5 * Machine::cSecond;

    void transfer() override
    {
        const auto hasErrors = [] { return SimulatedStage::block().ErrorFlags != 0; };
        const bool hadErrors = hasErrors();
        DirectHost::transfer();
        ++mCycle;
        if ((out.HDR.Control & NLxc40::ePCTRL_MoveOnMachineFaults) != 0 && (hadErrors || hasErrors()))
            mLastMachineStop = mCycle;
        else
            mLastCalm = mCycle;
        for (int drive = 0; drive < cDrives; ++drive) {
            followReference(drive);
            followOrder(drive);
            followMachineStop(drive);
        }
        for (int drive = 0; drive < cDrives; ++drive) {
            axes[drive].allowed = std::max(axes[drive].allowed, allowedSpeed(drive));
            if (mCycle % cLook == 0 && !testing::Test::HasFailure())
                look(drive);
        }
    }

    // --- What the host can know ---

    // Or has just been: a reset may follow at once.
    bool isMachineStop() const { return mCycle - mLastMachineStop < cLook; }

    // A job heeds it when one of its drives has a reaction.
    bool heedsMachineStop(int drive, const Order& order) const
    {
        using namespace NLxc40;
        if (order.code == eCMD_doMeander || order.code == eCMD_doJumpCut)
            return std::any_of(order.ways.begin(), order.ways.end(), [&](const Way& way) {
                return !axes[way.drive].master && axes[way.drive].reaction != eFR_None;
            });
        if (order.code == eCMD_setEncoderEmulationParameter) // without a reaction it goes on to its end
            return reactionOf(drive) != eFR_None;
        return order.code == eCMD_goPosition || order.code == eCMD_goPosition_StopOnCurrentLimit
               || order.code == eCMD_goPositionJL || order.code == eCMD_doVector || order.code == eCMD_goVelocity;
    }

    void followReference(int drive)
    {
        Axis& axis = axes[drive];
        if (!has(drive, NLxc40::eFLG_Cal))
            axis.zero.reset();
        else if (!axis.zero && axis.master)
            axis.zero = lookAtSkew(drive) + homedZero(*axis.master);
        else if (!axis.zero)
            axis.zero = homedZero(drive);
    }

    // A gantry counts as level as it stands after its first homing, unless its slave has a reference of its own.
    i32 lookAtSkew(int slave)
    {
        Axis& axis = axes[slave];
        const i32 skew = truePosition(slave) - truePosition(*axis.master);
        if (axis.offset != 0) {
            axis.level.reset();
        } else {
            EXPECT_NEAR(skew, axis.level.value_or(skew), 32) << "homing has racked the gantry in cycle " << mCycle;
            axis.level = axis.level.value_or(skew);
        }
        return skew;
    }

    // A slave that was moved alone may be level now.
    void followLoneMoves(int commanded, const Order& order)
    {
        const auto moves = [&](int drive) {
            const auto isIts = [=](const Way& way) { return way.drive == drive; };
            return std::any_of(order.ways.begin(), order.ways.end(), isIts);
        };
        for (Axis& axis : axes)
            if (axis.master && axis.master != commanded && moves(&axis - axes) && !moves(*axis.master))
                axis.level.reset();
    }
    i32 homedZero(int drive) const { return axes[drive].mark - axes[drive].offset; }

    void followOrder(int drive)
    {
        using namespace NLxc40;
        std::optional<Order>& order = axes[drive].order;
        if (!order)
            return;
        axes[drive].lastOrdered = mCycle;
        if (isPending(drive)) {
            ASSERT_TRUE(order->cancelledAt == 0 || mCycle - order->cancelledAt != cToEnd) << "no end, drive " << drive;
            if (mCycle - std::max(mLastCalm, order->givenAt) > cToClearFaults && heedsMachineStop(drive, *order))
                endWays(*order);
            return;
        }
        const u32 result = error(drive);
        tell() << "drive " << drive << " code " << +order->code << " answers " << result;
        if (result != eERR_GantrySlave && result != eERR_SG_CmdBusy)
            followLoneMoves(drive, *order);
        const bool hasTarget = order->code != eCMD_goVelocity && order->code != eCMD_doHoming;
        for (const Way& way : order->ways) {
            if (result == 0 && order->cancelledAt == 0 && way.hasArrived) {
                EXPECT_TRUE(way.hasArrived()) << "drive " << way.drive << " hasn't got there in cycle " << mCycle;
            }
            if (result != 0 && (result == eERR_MachineStop || isMachineStop()) && mCycle < way.until)
                expectReaction(way, hasTarget);
        }
        if (result == eERR_MachineStop && order->code != eCMD_doMeander && order->code != eCMD_doJumpCut)
            expectSwitchedOff(drive);
        if (result == 0 && order->takeEffect)
            order->takeEffect();
        order.reset();
    }

    u8 reactionOf(int drive) const { return axes[axes[drive].master.value_or(drive)].reaction; }

    void expectReaction(const Way& way, bool hasTarget)
    {
        Axis& axis = axes[way.drive];
        if (reactionOf(way.drive) == NLxc40::eFR_None && hasTarget)
            letRunOn(way.drive, way.speed);
        else if (reactionOf(way.drive) != NLxc40::eFR_None)
            axis.braking = { way.drive, std::max(way.speed, speedOf(axis.braking)), nullptr, mCycle + cToStop };
    }

    void expectSwitchedOff(int drive) const
    {
        if (reactionOf(drive) != NLxc40::eFR_Off && reactionOf(drive) != NLxc40::eFR_StopOff)
            return;
        for (int each = 0; each < cDrives; ++each)
            if (each == drive || (axes[each].master == drive && mCycle - axes[each].lastOrdered > cLook)) {
                EXPECT_TRUE(DV::DCMD_isFlagSet(each, TG::cDFR_PowerStageOff)) << each << " is on in cycle " << mCycle;
            }
    }

    void followMachineStop(int drive)
    {
        using namespace NLxc40;
        Axis& axis = axes[drive];
        if (isMachineStop() && axis.reaction == eFR_GoToParkPosition && axis.zero && !axis.master)
            letRunOn(drive, std::min(axis.ownSpeed, axis.maxSpeed));
        if (axis.gear && !has(drive, eFLG_Gear)) {
            constexpr double cGain = 200; // a stop takes the acceleration that it got from the master down first
            if (isMachineStop() && axis.reaction != eFR_None)
                letRunOn(drive, std::max(axis.allowed, axis.allowedBefore) + cGain);
            axis.gear.reset();
        }
    }

    void letRunOn(int drive, double speed)
    {
        axes[drive].runsOn = std::max(axes[drive].runsOn, speed);
        axes[drive].runsOnFrom = mCycle;
    }

    double speedOf(const Way& way) const { return mCycle < way.until ? way.speed : 0; }

    double allowedSpeed(int drive, int depth = 0) const
    {
        const Axis& axis = axes[drive];
        double speed = std::max(axis.runsOn, speedOf(axis.braking));
        for (const Axis& each : axes)
            if (each.order)
                for (const Way& way : each.order->ways)
                    speed = std::max(speed, way.drive == drive ? speedOf(way) : 0);
        if (axis.master)
            return std::max(speed, allowedSpeed(*axis.master, depth));
        if (axis.gear && depth < cDrives)
            speed = std::max(speed, std::fabs(axis.gear->ratio) * allowedSpeed(axis.gear->master, depth + 1));
        return speed;
    }

    // --- What the axes do ---

    void look(int drive)
    {
        SCOPED_TRACE(testing::Message() << "drive " << drive << " in cycle " << mCycle);
        Axis& axis = axes[drive];
        const double way = std::abs(truePosition(drive) - axis.lastPosition);
        EXPECT_LE(way / cLook, 1.02 * std::max(axis.allowed, axis.allowedBefore) + 0.1) << "nothing allows this speed";
        EXPECT_EQ(+Machine::axis(drive).jumps, 0u);
        axis.lastPosition = truePosition(drive);
        axis.allowedBefore = std::exchange(axis.allowed, 0);
        axis.looksAtRest = way == 0 ? axis.looksAtRest + 1 : 0;
        if (axis.looksAtRest > 2 && mCycle - axis.runsOnFrom > 2 * cLook)
            axis.runsOn = 0;

        if (axis.zero && axis.looksAtRest > 0 && !isBeingReferenced(drive)) {
            constexpr double cCamEdges = 16;
            EXPECT_NEAR(position(drive) * axis.factor + *axis.zero, truePosition(drive), cCamEdges) << "as reported";
        }
        if (axis.master)
            lookAtGantry(*axis.master, drive);
        else
            axis.apartAtRest.reset();
        // A master that is switched off on its way doesn't stop where its set point does.
        if (axis.gear && axis.looksAtRest > 0 && isAtRestNow(axis.gear->master)
            && has(axis.gear->master, NLxc40::eFLG_On))
            lookAtGear(drive, *axis.gear);
    }

    bool isAtRestNow(int drive) const // also when its own look is yet to come
    {
        return axes[drive].looksAtRest > 0 && truePosition(drive) == axes[drive].lastPosition;
    }

    bool isBeingReferenced(int drive) const
    {
        const std::optional<Order>& order = axes[axes[drive].master.value_or(drive)].order;
        return order && order->code == NLxc40::eCMD_setCalOffset;
    }

    static bool isOnALimitSwitch(int drive) // which stops each side by itself
    {
        const SDrivePanel& panel = Machine::axis(drive);
        return panel.position <= panel.negativeSwitch || panel.position >= panel.positiveSwitch;
    }

    void lookAtGantry(int master, int slave)
    {
        using namespace NLxc40;
        // Whatever the flags say, the master never leaves without its slave.
        const i32 apart = truePosition(slave) - truePosition(master);
        if (axes[master].looksAtRest > 0)
            axes[slave].apartAtRest = apart;
        EXPECT_NEAR(apart, axes[slave].apartAtRest.value_or(apart), cGantryWindow) << "the master runs alone";

        const bool isBeingAligned = axes[master].order && axes[master].order->code == eCMD_doPowerOn;
        if (!has(master, eFLG_On | eFLG_Cal) || !has(slave, eFLG_Cal) || isBeingAligned)
            return;
        const double skew = truePosition(slave) - *axes[slave].zero - (truePosition(master) - *axes[master].zero);
        const bool isSettled =
            axes[master].looksAtRest > 1 && has(slave, eFLG_On) && error(slave) == 0 && !isOnALimitSwitch(slave);
        EXPECT_NEAR(skew, 0, isSettled ? 32 : cGantryWindow) << "the gantry stands askew";
    }

    static void lookAtGear(int drive, Gear& gear)
    {
        if (!gear.start)
            gear.start = { truePosition(drive), truePosition(gear.master) };
        const double masterWay = truePosition(gear.master) - gear.start->second;
        EXPECT_NEAR(truePosition(drive) - gear.start->first, masterWay * gear.ratio, 2 + std::fabs(gear.ratio))
            << "the gear";
    }

    long mCycle = 0, mLastMachineStop = -cLook, mLastCalm = 0;
};
