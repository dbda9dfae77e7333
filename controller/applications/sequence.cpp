// The steps of a sequence that take more than one drive command.
#include "sequence.h"

#include "homing.h"

namespace NApplication {

using namespace DV;

namespace {
constexpr int cSettle = 100; // ms after each step of a gantry's start
}

u32 waitForXAndY()
{
    const u32 xError = DCMD_waitInPosition(cX);
    const u32 yError = DCMD_waitInPosition(cY);
    return xError != 0 ? xError : yError;
}

Sequence& Sequence::home(int drive)
{
    return then(DCMD_doHoming, drive, 0, 0);
}

Sequence& Sequence::setLimits(int drive, i64 lower, i64 upper)
{
    return then(DCMD_setLowerPositionLimit, drive, lower).then(DCMD_setUpperPositionLimit, drive, upper);
}

Sequence& Sequence::line(i64 x, i64 y, i64 velocity)
{
    return mayGoOn() ? thenUnasked(DCMD_doVector, cX, cY, x, y, velocity).thenUnasked(waitForXAndY) : *this;
}

Sequence& Sequence::lineBy(i64 dx, i64 dy)
{
    return mayGoOn() ? thenUnasked(DCMD_doVectorRelative, cX, cY, dx, dy, 0).thenUnasked(waitForXAndY) : *this;
}

// Each drive comes on once while the other one is off, and so without being held by it.
Sequence& Sequence::turnOnPair(int master, int slave)
{
    turnOn(master).pause(cSettle).turnOff(master).pause(cSettle);
    return turnOn(slave).pause(cSettle).turnOn(master).pause(cSettle);
}

Sequence& Sequence::couplePair(int master, int slave)
{
    then(DCMD_setReferenceOffset, slave, DCMD_getSetPointPosition(slave) - DCMD_getSetPointPosition(master));
    return pause(cSettle).then(DCMD_setGantryMode, eGantry_Couple, master, slave);
}

} // namespace NApplication
