// The steps of a sequence that take more than one drive command.
#include "sequence.h"

#include "drivechecks.h"
#include "driveunits.h"
#include "fpga.h"
#include "homing.h"
#include "mathematics.h"
#include "powerorders.h"
#include "work.h"

#include <utility>

namespace NApplication {

using namespace DV;

namespace {

constexpr int cSettle = 100; // ms after each step of a gantry's start

void stopBoth(int first, int second)
{
    startStop(first, eStop_Profile);
    if (second != first)
        startStop(second, eStop_Profile);
    for (const int drive : { first, second })
        DCMD_waitSpeedZero(drive);
}

// Nothing is stopped here: what the host does with the drive is newer than this gantry.
u32 checkForCoupling(int drive)
{
    if (const u32 error = DCMD_isBusy(drive))
        return error;
    const bool isHolding = TG::getDriveDataPointer(static_cast<u16>(drive))->sg_function == TG::SG_STATE_Hold;
    return isHolding && !isBeingHomed(drive) ? eERR_None : eERR_SG_CmdBusy;
}

// A drive that has lost its connection shows no error, but the same position for ever: that of its own feedback, since a
// compensation follows the set points. How far a healthy one is behind its own depends on its speed, so that says nothing.
class Follower
{
public:
    Follower(int drive) : mImage(*NFPGA::psDriveFPGA[drive]), mData(*TG::getDriveDataPointer(static_cast<u16>(drive)))
    {
    }

    bool hasStuck() // in every cycle
    {
        constexpr int cPatience = 20; // cycles
        constexpr i64 cStiction = cOneMillimetre / 4;
        const i32 position = mImage.s_act_0;
        const i64 setPoint = mData.sg_s_out;
        if (std::exchange(mPosition, position) != position) {
            mSetPoint = setPoint;
            mCycles = 0;
        }
        return ++mCycles > cPatience && magnitude(setPoint - mSetPoint) > cStiction;
    }

private:
    const NFPGA::tsDriveFPGA& mImage;
    const TG::tsDriveData& mData;
    i32 mPosition = mImage.s_act_0;
    i64 mSetPoint = mData.sg_s_out; // when the position last changed
    int mCycles = 0;                // since then
};

// Also a line along one axis needs both drives, so each is first sent to where it stands.
u32 startLine(i64 x, i64 y, i64 velocity)
{
    Steps steps;
    for (const int drive : { cX, cY })
        steps.then(DCMD_startPositioning, drive, DCMD_getSetPointPosition(drive), 0);
    return steps.then(startVector, cX, cY, x, y, velocity).result();
}

} // namespace

u32 waitForBoth(int first, int second, int tool)
{
    const auto outcomeOf = [](int drive) {
        return outcomeOfPositioning(*TG::getDriveDataPointer(static_cast<u16>(drive)));
    };
    const InWork workOfFirst(first), workOfSecond(second);
    Follower followers[] = { first, second };
    for (;; RealTime::RT_waitNextNRTCycle()) {
        std::optional<u32> outcome = outcomeOf(first), other = outcomeOf(second);
        if (followers[0].hasStuck() || followers[1].hasStuck())
            outcome = eE2_FollowingError;
        u32 error = outcome.value_or(0) != 0 ? *outcome : other.value_or(0);
        for (const int drive : { first, second, tool })
            if (const u32 canceled = isWorkCancelled(drive))
                error = canceled;
        if (error == 0)
            error = outcomeOf(tool).value_or(0);
        if (error != 0)
            stopBoth(first, second);
        if (error != 0 || (outcome && other))
            return error;
    }
}

u32 goToZero(int drive)
{
    return TG::isDrive(drive) ? Steps().then(DCMD_isReadyToGo, drive).then(DCMD_goPosition, drive, 0, 0).result() : 0;
}

Sequence& Sequence::home(int drive)
{
    return then(DCMD_doHoming, drive, 0, 0);
}

Sequence& Sequence::setLimits(int drive, i64 lower, i64 upper)
{
    return then(DCMD_setLowerPositionLimit, drive, lower).then(DCMD_setUpperPositionLimit, drive, upper);
}

Sequence& Sequence::travel(int drive, i64 target, int tool)
{
    return mayGoOn() ? thenUnasked(DCMD_startPositioning, drive, target, 0).thenUnasked(waitForBoth, drive, drive, tool)
                     : *this;
}

Sequence& Sequence::line(i64 x, i64 y, i64 velocity, int tool)
{
    return mayGoOn() ? thenUnasked(startLine, x, y, velocity).thenUnasked(waitForXAndY, tool) : *this;
}

Sequence& Sequence::lineBy(i64 dx, i64 dy)
{
    return line(DCMD_getSetPointPosition(cX) + dx, DCMD_getSetPointPosition(cY) + dy);
}

// After that the host may have switched it on.
Sequence& Sequence::turnOff(int drive)
{
    return then(isWorkCancelled, drive).then(DCMD_turnOff, drive, 0);
}

Sequence& Sequence::unlessCancelled(int master, int slave)
{
    return then(isWorkCancelled, master).then(isWorkCancelled, slave);
}

// Each drive comes on once while the other one is off, and so without being held by it.
Sequence& Sequence::turnOnPair(int master, int slave)
{
    const Order order;
    turnOn(master).pause(cSettle).unlessCancelled(master, slave).turnOff(master).pause(cSettle);
    unlessCancelled(master, slave).turnOn(slave).pause(cSettle);
    return unlessCancelled(master, slave).turnOn(master).pause(cSettle);
}

// Shifting a drive that another task is homing would shift the reference that it finds.
Sequence& Sequence::couplePair(int master, int slave)
{
    const auto areReady = [=] { return Steps().then(checkForCoupling, master).then(checkForCoupling, slave).result(); };
    unlessCancelled(master, slave).then(areReady).then([=] {
        return DCMD_setReferenceOffset(slave, DCMD_getSetPointPosition(slave) - DCMD_getSetPointPosition(master));
    });
    pause(cSettle)
        .unlessCancelled(master, slave)
        .then(areReady)
        .then(DCMD_setGantryMode, eGantry_Couple, master, slave);
    const bool isOff = isOffSince(master) || isOffSince(slave);
    for (const int drive : { master, slave })
        if (result() != 0 && isOff && !isOnSince(drive))
            DCMD_turnOff(drive);
    return *this;
}

} // namespace NApplication
