// The steps of a sequence that take more than one drive command.
#include "sequence.h"

#include "drivechecks.h"
#include "homing.h"
#include "powerorders.h"
#include "work.h"

namespace NApplication {

using namespace DV;

namespace {

constexpr int cSettle = 100; // ms after each step of a gantry's start

void stopXAndY()
{
    for (const int drive : { cX, cY })
        DCMD_doStop(drive, eStop_Profile);
    for (const int drive : { cX, cY })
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

// Also a line along one axis needs both drives, so each is first sent to where it stands.
u32 startLine(i64 x, i64 y, i64 velocity)
{
    Steps steps;
    for (const int drive : { cX, cY })
        steps.then(DCMD_startPositioning, drive, DCMD_getSetPointPosition(drive), 0);
    return steps.then(startVector, cX, cY, x, y, velocity).result();
}

} // namespace

bool isLeftBehind(int drive)
{
    const TG::tsDriveData* data = findDrive(drive);
    return data != nullptr && data->PositionErrorWindowSize != 0 && hasFlag(*data, TG::cDFR_PositionErrorOutLimits);
}

u32 waitForXAndY(int tool)
{
    const auto outcomeOf = [](int drive) -> std::optional<u32> {
        if (isLeftBehind(drive))
            return eE2_FollowingError;
        return outcomeOfPositioning(*TG::getDriveDataPointer(static_cast<u16>(drive)));
    };
    const InWork workOfX(cX), workOfY(cY);
    for (;; RealTime::RT_waitNextNRTCycle()) {
        const std::optional<u32> x = outcomeOf(cX), y = outcomeOf(cY);
        u32 error = x.value_or(0) != 0 ? *x : y.value_or(0);
        for (const int drive : { cX, cY, tool })
            if (const u32 canceled = isWorkCancelled(drive))
                error = canceled;
        if (error == 0)
            error = outcomeOf(tool).value_or(0);
        if (error != 0)
            stopXAndY();
        if (error != 0 || (x && y))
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

Sequence& Sequence::line(i64 x, i64 y, i64 velocity, int tool)
{
    return mayGoOn() ? thenUnasked(startLine, x, y, velocity).thenUnasked(waitForXAndY, tool) : *this;
}

Sequence& Sequence::lineBy(i64 dx, i64 dy)
{
    return line(DCMD_getSetPointPosition(cX) + dx, DCMD_getSetPointPosition(cY) + dy);
}

// Each drive comes on once while the other one is off, and so without being held by it.
Sequence& Sequence::turnOnPair(int master, int slave)
{
    const Order order;
    turnOn(master).pause(cSettle).turnOff(master).pause(cSettle);
    return turnOn(slave).pause(cSettle).turnOn(master).pause(cSettle);
}

// Shifting a drive that another task is homing would shift the reference that it finds.
Sequence& Sequence::couplePair(int master, int slave)
{
    const auto areReady = [=] { return Steps().then(checkForCoupling, master).then(checkForCoupling, slave).result(); };
    then(areReady).then([=] {
        return DCMD_setReferenceOffset(slave, DCMD_getSetPointPosition(slave) - DCMD_getSetPointPosition(master));
    });
    pause(cSettle).then(areReady).then(DCMD_setGantryMode, eGantry_Couple, master, slave);
    if (result() != 0 && (isOffSince(master) || isOffSince(slave)))
        for (const int drive : { master, slave })
            DCMD_turnOff(drive);
    return *this;
}

} // namespace NApplication
