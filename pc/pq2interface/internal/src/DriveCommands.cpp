// The host's commands for the drives: settings, power, homing, motion and jobs.
#include "DriveSteps.h"
#include "Fill.h"

#include <algorithm>
#include <cmath>

using namespace NLxc40;

namespace {

constexpr double cCyclesPerMs = 2;
constexpr double cMinVelocity = 2; // in the units of the mailbox
constexpr double cMinAcceleration = 1000;
constexpr double cMinJerk = 1000;
constexpr u16 cMinScale = 10, cMaxScale = 120; // percent

constexpr u32 cPositionWindow = 0x0D55; // an object of a drive
constexpr int cRingingMs = 500;         // of an axis that has arrived

constexpr double cFocusObjects = 0x31013001; // the indices of the focus control's input and output
constexpr double cFocusSubIndex = 1;

// 0.3 mm can come as 2999.9999999 units, which would be cut to 2999.
double units(double mm)
{
    constexpr double cHair = 0.001;
    return mm * cUnitsPerMm + std::copysign(cHair, mm);
}

// A value below the least is no number, and so doesn't fit.
double atLeast(double least, double value)
{
    return std::trunc(value) >= least ? value : NAN;
}

int clearAndAdmit(u16 drive, const SCommand& command)
{
    clearLastMessage();
    return admit(drive, command);
}

int runCommand(u16 drive, const SCommand& command, Runs* runs = nullptr)
{
    const int refused = clearAndAdmit(drive, command);
    return refused ? refused : startAndWait(setOf(drive), command, setOf(drive), runs);
}

// A failure goes to the last message and the message log, with the faults of the drives.
int report(int result, u16 drives, const QString& what)
{
    if (result == PQ2_OK)
        return PQ2_OK;
    appendLastMessage(what);
    const SImages images = pq2Data().images.get();
    for (const u16 drive : drivesIn(drives & images.with(eFLG_Err))) {
        const QString fault = pq2Data().catalogue.getMessage(images.status.DRV[drive].Error);
        appendLastMessage(fill(" Drive[%1] has fault '%2'", drive, fault));
    }
    showMessage(eError, lastMessage());
    return result;
}

QString binary(u16 drives)
{
    return QString::number(drives, 2);
}

// A drive that is faulty afterwards fails the call.
int runOnAll(u16 drives, u8 code, const char* failure)
{
    clearLastMessage();
    if (const int refused = checkDrives(drives))
        return refused;
    if (drives & pq2Data().images.get().busy())
        return PQ2_PENDING;
    Runs runs;
    int result = startAndWait(drives, { code }, drives, &runs);
    if (result == PQ2_OK)
        result = errorIn(runs, drives) ? 1 : PQ2_isFaulty(drives);
    return report(result, drives, fill(failure, binary(drives)));
}

// A drive that shows an earlier error is given the time to clear it, or to refuse the command.
int isFaultyAfterStart(u16 drive)
{
    const auto hasNoticed = [&](const SImages& now) {
        return now.oldErrors & setOf(drive) && now.cyclesToNotice[drive] ? u16 {} : setOf(drive);
    };
    const int failure = waitUntil(setOf(drive), hasNoticed);
    return failure ? failure : (pq2Data().images.get().faulty() & setOf(drive)) != 0;
}

int startJob(u16 drive, const SCommand& command, const char* failure)
{
    if (const int refused = clearAndAdmit(drive, command))
        return asBusy(refused);
    int result = asBusy(startCommand(setOf(drive), command, setOf(drive)));
    if (result == PQ2_OK)
        result = isFaultyAfterStart(drive);
    return report(result, setOf(drive), fill(failure, drive));
}

// For a start on drives that may be busy. The exchange shows whether a running command has ended, which decides whether
// the toggle may be flipped.
int write(u16 drives, const SCommand& command)
{
    return onConnection(&CPQ2_CyclicThread::writeRecords, drives, command.record());
}

SCommand vectorCommand(u16 second, double position, double position2, double velocity)
{
    return { eCMD_doVector, u8(second), units(position), units(position2), units(velocity) };
}

int admitVector(u16 drive, u16 second, const SCommand& command)
{
    clearLastMessage();
    for (const u16 each : { drive, second }) {
        if (const int refused = checkDrive(each))
            return refused;
    }
    if (pq2Data().images.get().busy() & setOf(second))
        return PQ2_PENDING;
    return admit(drive, command);
}

// A move that the controller refuses or breaks off is acknowledged like any other; the commanded drive has the reason.
// The other drive of a vector may still show an old error. One that is off, or busy anew, isn't waited for.
int waitForArrival(u16 commanded, const Runs& runs, u16 drives)
{
    if (const u16 error = errorIn(runs, setOf(commanded)))
        return error;
    const SImages now = pq2Data().images.get();
    const int result = PQ2_waitPosition(drives & now.with(eFLG_On) & ~now.busy());
    return result ? result : errorIn(runs, setOf(commanded));
}

// A drive that somebody has stopped on its way shows "in position" too, wherever that was. One that has arrived may
// still ring around its window.
int checkPosition(u16 drive, double target)
{
    const auto distanceIn = [&](const SImages& now) {
        return std::abs(i64(units(target)) - now.status.DRV[drive].s_actual);
    };
    if (distanceIn(pq2Data().images.get()) == 0)
        return PQ2_OK;
    double window = 0;
    if (const int failure = readLength(drive, cPositionWindow, window))
        return failure;
    const auto isThere = [&](const SImages& now) {
        return distanceIn(now) < window + 1 ? setOf(drive) : u16 {}; // the position is cut to whole units
    };
    const int result = waitUntil(setOf(drive), isThere, cRingingMs);
    if (result != PQ2_TIME_OUT)
        return result;
    const int reason = checkOnAndHomed(pq2Data().images.get(), setOf(drive));
    return reason ? reason : PQ2_NOT_IN_POSITION;
}

// While a drive rests under a jerk-limited positioning, a vector or a job can have it. The images don't show which drives
// a job has, nor what is being cancelled.
bool mayBeLent(u16 drive, const SImages& now)
{
    const auto others = drivesIn(now.busy() & ~setOf(drive));
    return std::any_of(others.begin(), others.end(), [&](u16 other) {
        const tsPDO_SPT_DRV command = now.command.DRV[other];
        return command.Command == eCMD_doMeander || command.Command == eCMD_doJumpCut
               || command.Command == eCMD_cancelCommand
               || (command.Command == eCMD_doVector && command.Parameter_0 == drive);
    });
}

int setScale(u8 tsPDO_SPT_HDR::*scale, u16 percent)
{
    clearLastMessage();
    if (const int refused = checkOnline())
        return refused;
    const auto thread = pq2Data().cyclicThread.get();
    if (thread && percent >= cMinScale && percent <= cMaxScale)
        thread->changeHeader([&](tsPDO_SPT_HDR& header) { header.*scale = u8(percent); });
    return PQ2_OK;
}

} // namespace

// --- Power and homing ---

int PQ2_enableVoltage(uint16_t drives, uint8_t on)
{
    return runOnAll(drives, on ? eCMD_doPowerOn : eCMD_doPowerOff,
                    " PQ2_enableVoltage(). could not enable/disable voltage for drives [b'%1], result: ");
}

int PQ2_doHoming(uint16_t drives)
{
    return runOnAll(drives, eCMD_doHoming, "PQ2_doHoming(). could not not calibrate drives [b'%1], result: ");
}

int PQ2_resetFault(uint16_t drives)
{
    clearLastMessage();
    if (const int refused = checkDrives(drives))
        return refused;
    const int written = write(drives, { eCMD_FaultReset });
    return written ? written : startAndWait(drives, { eCMD_FaultReset }, 0);
}

// --- Settings ---

int PQ2_setTargetVelocity(uint16_t drive, double velocity)
{
    return runCommand(drive, { eCMD_setVelocity, 0, atLeast(cMinVelocity, units(velocity)) });
}

int PQ2_setAcceleration(uint16_t drive, double acceleration)
{
    return runCommand(drive,
                      { eCMD_setAcceleration, 0, atLeast(cMinAcceleration, std::rint(acceleration * cUnitsPerMm)) });
}

int PQ2_setJerk(uint16_t drive, double jerk)
{
    return runCommand(drive, { eCMD_setJerk, 0, atLeast(cMinJerk, units(jerk)) });
}

int PQ2_setPositionLimits(uint16_t drive, double low, double high)
{
    print("\nPQ2_setPositionLimits[%d]: %lf %lf", drive, low, high);
    return runCommand(drive, { eCMD_setPositionLimits, 0, units(low), units(high) });
}

int PQ2_setPositionWindow(uint16_t drive, double window, double time)
{
    print("\nPQ2_setPositionWindow[%d]: %lf [mm] %lf [ms]", drive, window, time);
    return runCommand(drive, { eCMD_setPositionWindow, 0, units(window), time * cCyclesPerMs });
}

int PQ2_setHomingOffset(uint16_t drive, double offset)
{
    print("\nPQ2_setHomingOffset[%d]: %lf", drive, offset);
    return runCommand(drive, { eCMD_setCalOffset, 0, atLeast(-NTypes::I32_MAX, units(offset)) });
}

int PQ2_setVelocityScale(uint16_t percent)
{
    return setScale(&tsPDO_SPT_HDR::v_scale, percent);
}

int PQ2_setAccelerationScale(uint16_t percent)
{
    return setScale(&tsPDO_SPT_HDR::a_scale, percent);
}

int PQ2_setJerkScale(uint16_t percent)
{
    return setScale(&tsPDO_SPT_HDR::j_scale, percent);
}

// --- Motion ---

int PQ2_goPosition(uint16_t drive, double position)
{
    Runs runs;
    const int result = runCommand(drive, { eCMD_goPosition, 0, units(position) }, &runs);
    return result ? result : waitForArrival(drive, runs, setOf(drive));
}

int PQ2_startPositioning(uint16_t drive, double position, double velocity)
{
    const SCommand command = { eCMD_goPosition, 0, units(position), units(velocity) };
    if (const int refused = clearAndAdmit(drive, command))
        return refused;
    print("\nPQ2_startPositioning[%d]. Position: %lf [mm], Velocity: %lf [m/s]", drive, position, velocity);
    return startCommand(setOf(drive), command, setOf(drive));
}

int PQ2_goPositionJL(uint16_t drive, double position, double velocity)
{
    print("\nPQ2_goPositionJL[%d]. Position: %lf [mm], Velocity: %lf [mm/s]", drive, position, velocity);
    Runs runs;
    const int result = runCommand(drive, { eCMD_goPositionJL, 0, units(position), units(velocity) }, &runs);
    return result ? result : errorIn(runs, setOf(drive));
}

// A busy drive is welcome: its running command follows the record. The last parameter tells it that the host asks again.
// A host that does so during a job doesn't want the drive back right after that, when the next one may follow.
int PQ2_startPositioningJL(uint16_t drive, double position, double velocity)
{
    SCommand command = { eCMD_goPositionJL, 0, units(position), units(velocity) };
    clearLastMessage();
    if (const int refusedOrFault = PQ2_getError(drive))
        return refusedOrFault;
    const SImages now = pq2Data().images.get();
    if (now.busy() & setOf(drive)) {
        const i32 times = now.command.DRV[drive].Parameter_3;
        command.p3 = mayBeLent(drive, now) ? times : u8(times) + 1;
    }
    if (!command.fits())
        return PQ2_WRONG_VALUE;
    print("\nPQ2_startPositioningJL[%d]. Position: %lf [mm], Velocity: %lf [mm/s]", drive, position, velocity);
    const int written = write(setOf(drive), command);
    return written ? written : startCommand(setOf(drive), command, 0);
}

int PQ2_goVector(uint16_t drive, uint16_t second, double position, double position2)
{
    const SCommand command = vectorCommand(second, position, position2, 0);
    if (const int refused = admitVector(drive, second, command))
        return refused;
    const u16 both = setOf(drive) | setOf(second);
    Runs runs;
    if (const int failure = startAndWait(setOf(drive), command, both, &runs))
        return failure;
    if (const int failure = waitForArrival(drive, runs, both))
        return failure;
    const int result = checkPosition(second, position2); // this one takes commands of its own meanwhile
    return result ? result : checkPosition(drive, position);
}

int PQ2_startVector(uint16_t drive, uint16_t second, double position, double position2)
{
    return PQ2_startVectorV(drive, second, position, position2, 0);
}

int PQ2_startVectorV(uint16_t drive, uint16_t second, double position, double position2, double velocity)
{
    const SCommand command = vectorCommand(second, position, position2, velocity);
    int result = admitVector(drive, second, command);
    if (result == PQ2_OK)
        result = startCommand(setOf(drive), command, setOf(drive) | setOf(second));
    print("\nPQ2_startVector[%d.%d]: %lf %lf, result: %d", drive, second, position, position2, result);
    return result;
}

// --- Jobs ---

int PQ2_startMeanderCommand(uint16_t drive)
{
    const int refused = admit(drive, { eCMD_doMeander });
    return asBusy(refused ? refused : startCommand(setOf(drive), { eCMD_doMeander }, setOf(drive)));
}

int PQ2_startJumpCutCommand(uint16_t drive)
{
    return startJob(drive, { eCMD_doJumpCut }, "PQ2_startJumpCutCommand(%1). result: ");
}

int PQ2_stopJumpCutCommand(uint16_t drive)
{
    clearLastMessage();
    if (const int refused = checkDrive(drive))
        return refused;
    const u16 drives = setOf(drive);
    return report(PQ2_cancelCommand(drives), drives, fill("PQ2_stopJumpCutCommand(%1). result: ", binary(drives)));
}

int PQ2_startFocusControlCommand(uint16_t drive, uint8_t device, double value)
{
    return startJob(drive, { eCMD_doFocusControl, device, cFocusObjects, cFocusSubIndex, units(value) },
                    "PQ2_startFocusControlCommand(%1). result: ");
}

int PQ2_stopFocusControlCommand(uint16_t drives)
{
    clearLastMessage();
    if (const int refused = checkDrives(drives))
        return refused;
    return report(PQ2_cancelCommand(drives), drives, fill("PQ2_stopFocusControlCommand(%1). result: ", binary(drives)));
}
