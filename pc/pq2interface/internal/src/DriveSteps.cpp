// Checking, starting and waiting; and what the status image says about the drives.
#include "DriveSteps.h"

#include "Fill.h"

#include <QElapsedTimer>

#include <cmath>

using namespace NLxc40;

namespace {

constexpr int cNever = NTypes::I32_MAX;

std::atomic<int> commandTimeOutMs { cTimeOutMs };

bool fits(double value)
{
    return std::trunc(value) >= NTypes::I32_MIN && std::trunc(value) <= NTypes::I32_MAX; // never true for NaN
}

SImages images()
{
    return pq2Data().images.get();
}

int clearAndCheck(u16 drives)
{
    clearLastMessage();
    return checkDrives(drives);
}

struct SWait {
    int result = PQ2_OK;
    u16 ready = 0;
    int elapsedMs = 0;
};

// Exchanges back to back until each of the drives has been in the set that `readyIn` takes from the images.
template<typename Selection>
SWait waitFor(u16 drives, int timeOutMs, Selection readyIn)
{
    const std::shared_ptr<CPQ2_CyclicThread> thread = pq2Data().cyclicThread.get();
    QElapsedTimer timer;
    timer.start();
    SWait wait;
    while (wait.result == PQ2_OK && wait.ready != drives) {
        wait.ready |= readyIn(images()) & drives;
        wait.elapsedMs = int(std::min<qint64>(timer.elapsed(), cNever));
        if (!thread || thread->waitsAreEnded())
            wait.result = PQ2_NO_CONNECTION;
        else if (wait.elapsedMs > timeOutMs)
            wait.result = PQ2_TIME_OUT;
        else
            wait.result = thread->exchangeImages();
    }
    return wait;
}

u16 acknowledgedIn(const SImages& now)
{
    return u16(~now.busy());
}

int waitForEnd(u16 drives, const Runs& runs)
{
    clearLastMessage();
    const SWait wait = waitFor(drives, cTimeOutMs, [&](const SImages&) {
        u16 set = 0;
        for (const u16 drive : drivesIn(drives))
            set |= !runs[drive] || runs[drive]->hasEnded ? setOf(drive) : 0;
        return set;
    });
    if (wait.result == PQ2_TIME_OUT)
        print("\nPQ2_waitCommand().TimeOut: %d, set: %x, set: %x", wait.elapsedMs, drives, wait.ready);
    return wait.result;
}

// Prints the complaint, with the drive's number, for each drive that lacks the flag.
int requireFlag(u16 drives, u16 flag, const char* complaint, int lacking)
{
    if (const int refused = clearAndCheck(drives))
        return refused;
    const u16 without = drives & ~images().with(flag);
    for (const u16 drive : drivesIn(without))
        print("\n%s: %x", complaint, drive);
    return without ? lacking : PQ2_OK;
}

template<typename Value, typename Take>
int getFromStatus(u16 drive, Value* value, Take take)
{
    if (const int refused = checkDrive(drive))
        return refused;
    if (!value)
        return PQ2_WRONG_VALUE;
    *value = take(images().status.DRV[drive]);
    return PQ2_OK;
}

} // namespace

// --- Checking ---

u16 configuredDrives()
{
    return setOf(u16(pq2Data().configuration.get().NoOfDrives)) - 1;
}

bool SCommand::fits() const
{
    return ::fits(p1) && ::fits(p2) && ::fits(p3);
}

tsPDO_SPT_DRV SCommand::record() const
{
    return { { code }, p0, 0, i32(p1), i32(p2), i32(p3) };
}

int checkOnline()
{
    return pq2Data().online ? PQ2_OK : refuse(PQ2_NO_CONNECTION);
}

int checkDrive(u16 drive)
{
    if (const int refused = checkOnline())
        return refused;
    return drive < pq2Data().configuration.get().NoOfDrives ? PQ2_OK : refuse(PQ2_ILLEGAL_DRIVE, fill(" [%1]", drive));
}

int checkDrives(u16 drives)
{
    if (const int refused = checkOnline())
        return refused;
    QString unknown;
    for (const u16 drive : drivesIn(drives & ~configuredDrives()))
        unknown += fill("%1 ", drive);
    return unknown.isEmpty() ? PQ2_OK : refuse(PQ2_ILLEGAL_DRIVE, " [" + unknown + "]");
}

int admit(u16 drive, const SCommand& command)
{
    if (const int refused = checkDrive(drive))
        return refused;
    if (images().busy() & setOf(drive))
        return PQ2_PENDING;
    return command.fits() ? PQ2_OK : PQ2_WRONG_VALUE;
}

int checkOnAndHomed(const SImages& now, u16 drives)
{
    if (drives & ~now.with(eFLG_On))
        return PQ2_POWER_STAGE_OFF;
    return drives & ~now.with(eFLG_Cal) ? PQ2_NOT_CALIBRATED : PQ2_OK;
}

// --- Starting and cancelling ---

int startCommand(u16 drives, const SCommand& command, u16 free)
{
    Runs runs;
    return onConnection(&CPQ2_CyclicThread::startRecords, drives, command.record(), free, runs);
}

int startAndWait(u16 drives, const SCommand& command, u16 free, Runs* runs)
{
    Runs started;
    if (const int failure = onConnection(&CPQ2_CyclicThread::startRecords, drives, command.record(), free, started))
        return failure;
    if (runs)
        *runs = started;
    return waitForEnd(drives, started);
}

u16 errorIn(const Runs& runs, u16 drives)
{
    u16 error = 0;
    for (const u16 drive : drivesIn(drives)) {
        if (const u16 itsError = runs[drive]->error)
            error = itsError;
    }
    return error;
}

int PQ2_startCommandWithParams(uint16_t drives, uint8_t code, uint8_t p0, int32_t p1, int32_t p2, int32_t p3)
{
    const int refused = checkDrives(drives);
    return refused ? refused : startCommand(drives, { code, p0, double(p1), double(p2), double(p3) }, 0);
}

int PQ2_cancelCommand(uint16_t drives)
{
    if (const int refused = checkDrives(drives))
        return refused;
    Runs runs;
    const int sent = onConnection(&CPQ2_CyclicThread::cancelRecords, drives, runs);
    if (const int result = sent ? sent : waitForEnd(drives, runs))
        return result;
    // Else the controller would take the next one for this.
    return waitUntil(drives, [](const SImages& now) { return u16(~(now.cancelled() | now.heldCancels)); });
}

// --- Waiting ---

int waitUntil(u16 drives, const std::function<u16(const SImages&)>& readyIn, int timeOutMs)
{
    return waitFor(drives, timeOutMs, readyIn).result;
}

uint16_t PQ2_waitCommandReady(uint16_t drives)
{
    if (const int refused = checkDrives(drives))
        return u16(refused);
    if (const int failure = waitFor(drives, cNever, acknowledgedIn).result)
        return u16(failure);
    return drives & ~images().with(eFLG_Err);
}

int PQ2_setCommandTimeOut(int ms)
{
    commandTimeOutMs = std::max(ms, cTimeOutMs);
    return PQ2_OK;
}

int PQ2_waitPosition(uint16_t drives)
{
    if (const int refused = clearAndCheck(drives))
        return refused;
    const SWait wait = waitFor(drives, commandTimeOutMs, [](const SImages& now) {
        return acknowledgedIn(now) & (now.faulty() | now.inPosition());
    });
    if (wait.result == PQ2_TIME_OUT) {
        print("\nPQ2_waitPosition(). TimeOut: %d", wait.elapsedMs);
        print("\nPQ2_waitPosition(). readyset: %x, driveset; %x", wait.ready, drives);
        showMessage(eError, fill("PQ2_waitPosition(). timeout. drives [%1]", QString::number(drives & ~wait.ready, 2)));
    }
    return wait.result;
}

int PQ2_waitPositionWindow(uint16_t drives)
{
    if (const int refused = clearAndCheck(drives))
        return refused;
    if (const int failure = drives ? onConnection(&CPQ2_CyclicThread::exchangeImages) : PQ2_OK)
        return failure;
    const SWait wait = waitFor(drives, cTimeOutMs, [](const SImages& now) { return now.faulty() | now.inPosition(); });
    for (const u16 drive : drivesIn(wait.ready & images().with(eFLG_Err)))
        print("\nPQ2_waitPositionWindow(). error: %d", drive);
    if (wait.result == PQ2_TIME_OUT) {
        print("\nPQ2_waitPositionWindow(). TimeOut: %d", wait.elapsedMs);
        print("\nPQ2_waitPositionWindow(). readyset: %x, driveset; %x", wait.ready, drives);
    }
    return wait.result;
}

// --- Asking ---

uint16_t PQ2_isCommandBusy(uint16_t drives)
{
    const int refused = checkDrives(drives);
    return u16(refused ? refused : drives & images().busy());
}

int PQ2_isInPosition(uint16_t drives)
{
    if (const int refused = clearAndCheck(drives))
        return refused;
    const SImages now = images();
    return drives & (now.with(eFLG_Err) | ~now.with(eFLG_S_Arc)) ? PQ2_NOT_IN_POSITION : PQ2_OK;
}

int PQ2_isCalibrated(uint16_t drives)
{
    return requireFlag(drives, eFLG_Cal, "isCalibrated. not calibrated", PQ2_NOT_CALIBRATED);
}

int PQ2_isTurnedOn(uint16_t drives)
{
    return requireFlag(drives, eFLG_On, "isTurnedOn. not turned on", PQ2_POWER_STAGE_OFF);
}

int PQ2_isFaulty(uint16_t drives)
{
    const int refused = clearAndCheck(drives);
    return refused ? refused : (drives & images().with(eFLG_Err)) != 0;
}

uint16_t PQ2_getError(uint16_t drive)
{
    if (const int refused = checkDrive(drive))
        return u16(refused);
    const tsPDO_ACT_DRV status = images().status.DRV[drive];
    return status.State & eFLG_Err ? status.Error : 0;
}

int PQ2_getPosition(uint16_t drive, double* position)
{
    return getFromStatus(drive, position, [](const tsPDO_ACT_DRV& status) { return status.s_actual / cUnitsPerMm; });
}

int PQ2_getResult(uint16_t drive, int32_t* result)
{
    return getFromStatus(drive, result, std::mem_fn(&tsPDO_ACT_DRV::result_1));
}

int PQ2_getResult2(uint16_t drive, int32_t* result)
{
    return getFromStatus(drive, result, std::mem_fn(&tsPDO_ACT_DRV::result_2));
}
