// Takes commands out of the mailbox, and puts states, errors and acknowledgements in.
#include "mailbox.h"

#include "commandline.h"
#include "cyclic.h"
#include "drive.h"
#include "driveroutines.h"
#include "errorcodes.h"
#include "errortext.h"
#include "log.h"
#include "machinestop.h"
#include "realtime.h"
#include "sharedword.h"
#include "work.h"

#include <atomic>
#include <optional>
#include <tuple>
#include <utility>

namespace NLxc40 {

using namespace SharedWord;

namespace {

constexpr u8 cHostIsWriting = 1 << 0; // in the write semaphore

// In cycles, for each drive.
std::atomic<u64> arrivals[cMailboxDrives];
std::optional<u64> failedAt[cMailboxDrives]; // while the error that is shown is the answer to a command

std::atomic<u16> notedToggles; // a mask of drives, as the cycle has last seen them

enum class End : u8 { None, Cancelled, Stopped };

std::atomic<u32> exchanges { 1 }; // of the host: it flips its heartbeat each time

struct Cancel {
    bool isShown = false;              // the code that the cycle saw last
    std::atomic<u32> answeredIn { 0 }; // the exchange before the answer to a command that it has ended
} cancels[cMailboxDrives];

struct Running {
    std::atomic<u8> code { eCMD_doNothing }; // whatever the host writes meanwhile
    std::atomic<End> end { End::None };      // that it is coming to
} running[cMailboxDrives];

bool isWriting(u8 semaphore)
{
    return (semaphore & cHostIsWriting) != 0;
}

u16 readToggles()
{
    u16 toggles = 0;
    for (u16 drive = 0; drive < NoOfLXC40Drives; ++drive)
        toggles |= (controlWord(drive) & eCTRL_CmdToggle) != 0 ? maskOf(drive) : 0;
    return toggles;
}

bool isNoted(u16 drive)
{
    return ((readToggles() ^ notedToggles) & maskOf(drive)) == 0;
}

Command copyCommand(u16 drive)
{
    const tsPDO_SPT_DRV& record = psQN_Lxc40->PDO_SPT.DRV[drive];
    return { drive,
             load(&record.Command),
             load(&record.Parameter_0),
             load(&record.Parameter_1),
             load(&record.Parameter_2),
             load(&record.Parameter_3) };
}

bool operator==(const Command& a, const Command& b)
{
    return std::tie(a.code, a.P0, a.P1, a.P2, a.P3) == std::tie(b.code, b.P0, b.P1, b.P2, b.P3);
}

// Once for each cancel. One that has ended a command comes once more: the host learns of the answer by that exchange.
bool hasNewCancel(u16 drive)
{
    Cancel& cancel = cancels[drive];
    const bool isShown = commandCode(drive) == eCMD_cancelCommand;
    const bool wasShown = std::exchange(cancel.isShown, isShown);
    if (!isShown || wasShown)
        return false;
    const u32 answeredIn = cancel.answeredIn;
    return answeredIn == 0 || exchanges != answeredIn + 1;
}

End endOf(u16 task)
{
    if (commandCode(task) == eCMD_cancelCommand || hasLostADrive(task))
        return End::Cancelled;
    return running[task].code == eCMD_doHoming && isStopForHoming(task) ? End::Stopped : End::None;
}

void traceAcknowledgement(int drive, u8 code, int result)
{
    if (result == 0)
        Log::trace(cDebugAcknowledge, "\n0: LXC40. Quit, Drive: %d, Cmd: %d, Result: 0x%x", drive, code, result);
    else if ((NCmdLine::sCmdLine.DebugLevel & cDebugAcknowledge) != 0) // the search for the text takes cycles
        Log::trace(cDebugAcknowledge, "\n0: LXC40. Quit, Drive: %d, Cmd: %d, Result: 0x%x, Text: %s", drive, code,
                   result, NDriveErrors::getErrorTextPtr(result));
}

} // namespace

// --- From the host ---

// A whole write fits between the two looks at the semaphore. The second copy finds that out.
Command readCommand(u16 drive, u8* retries)
{
    for (;; RealTime::RT_waitNextNRTCycle()) {
        const u8 semaphore = load(pWriteSemaphor);
        const Command command = copyCommand(drive);
        if (!isWriting(semaphore) && load(pWriteSemaphor) == semaphore && copyCommand(drive) == command)
            return command;
        if (retries != nullptr)
            ++*retries;
    }
}

// The commands of one exchange come in one cycle. When the host writes just now, that is the next one for all of them.
u16 noteArrivals()
{
    const u8 semaphore = load(pWriteSemaphor);
    const u16 toggles = readToggles();
    if (isWriting(semaphore) || load(pWriteSemaphor) != semaphore || readToggles() != toggles)
        return 0;
    const u64 cycle = Cyclic::CycleNumber;
    const u16 arrived = toggles ^ notedToggles;
    for (const u16 drive : drivesIn(arrived))
        arrivals[drive] = cycle;
    notedToggles = toggles;
    return arrived;
}

u64 arrivalOf(u16 drive)
{
    const u64 next = Cyclic::CycleNumber + 1; // first: that may come at any moment
    return isNoted(drive) ? u64 { arrivals[drive] } : next;
}

bool hasNewCommand(u16 drive)
{
    return isPending(controlWord(drive), stateOf(drive)) && isNoted(drive);
}

u16 controlWord(u16 drive)
{
    return load(&psQN_Lxc40->PDO_SPT.DRV[drive].Control);
}

u8 commandCode(u16 drive)
{
    return load(&psQN_Lxc40->PDO_SPT.DRV[drive].Command);
}

bool isCancelRequested(u16 drive)
{
    return endOf(commanderOf(drive)) != End::None; // hosts go on sending the code to a master whose command has ended
}

void setRunning(u16 drive, u8 code)
{
    running[drive].code = code;
    running[drive].end = End::None;
    forgetCancel(drive);
}

void noteExchange()
{
    ++exchanges;
}

void noteCancel(u16 drive)
{
    if (hasNewCancel(drive))
        DV::cancelWork(drive, Cyclic::CycleNumber - 1); // the tasks have yet to begin in this one
    if (hasState(drive, eFLG_Busy) && running[drive].end == End::None)
        running[drive].end = endOf(drive);
}

// That of the command that leads it, or of its own "on", which needs no lead.
bool isBeingCancelled(u16 drive)
{
    return running[running[drive].code == eCMD_doPowerOn ? drive : commanderOf(drive)].end != End::None;
}

bool isEndedByStop(u16 drive)
{
    return running[drive].end == End::Stopped;
}

void forgetCancel(u16 drive)
{
    if (!isBeingCancelled(drive))
        DV::DCMD_clearFlags(drive, TG::cDFR_Cancel);
}

void reserveOutput(u8 number)
{
    if (number < 32)
        changeBits(&psQN_Lxc40->ReservedOutputMask, 0, 1U << number);
}

bool isOutputReserved(u8 number)
{
    return number < 32 && (psQN_Lxc40->ReservedOutputMask >> number & 1) != 0;
}

// --- To the host ---

u16 stateOf(u16 drive)
{
    return load(&statusOf(drive).State);
}

void changeState(u16 drive, u16 clear, u16 set)
{
    changeBits(&statusOf(drive).State, clear, set);
}

void showError(u16 drive, u32 error)
{
    if (hasState(drive, eFLG_Err))
        return;
    statusOf(drive).Error = static_cast<u16>(error);
    setState(drive, eFLG_Err);
}

// The cycle would take the bit out of `ErrorFlags` too, but until then the machine would count as stopped.
void clearShownError(u16 drive)
{
    failedAt[drive].reset();
    statusOf(drive).Error = 0;
    clearState(drive, eFLG_Err);
    changeBits(&psQN_Lxc40->ErrorFlags, static_cast<u16>(1 << drive), 0);
}

bool hasFailedSince(u16 drive, u64 cycle)
{
    return failedAt[drive] && *failedAt[drive] >= cycle;
}

void clearShownFault(u16 drive, u16 task, u32 unread)
{
    const bool isNew = failedAt[drive] && *failedAt[drive] + unread >= arrivalOf(task);
    if (task == drive || !isNew)
        clearShownError(drive);
}

void holdTarget(u16 drive)
{
    const TG::tsDriveData& data = dataOf(drive);
    DV::waitForGenerator(drive);
    // A stop, or switching on, leaves the destination of the last move behind.
    if (data.sg_function == TG::SG_STATE_Hold && data.pg_s_dest != data.sg_s_out)
        holdDrives({ drive });
    const bool isOnALine = data.ipm_Mode == TG::eIPM_VECTOR; // its own destination is the length of that
    localsOf(drive).TargetPosition = isOnALine ? data.ipm_s_End : data.pg_s_dest;
}

int quitCommand(int drive, int result)
{
    const u16 number = static_cast<u16>(drive);
    const u8 code = commandCode(number);
    traceAcknowledgement(drive, code, result);
    if (result == 0) {
        clearShownError(number);
    } else {
        failedAt[number] = Cyclic::CycleNumber;
        noteFailure(number, *failedAt[number]);
        statusOf(number).Error = static_cast<u16>(result);
        setState(number, eFLG_Err);
    }

    if (code == eCMD_cancelCommand)
        cancels[number].answeredIn = exchanges.load();
    // Once the host sees the toggle it may write its next code.
    __atomic_store_n(&psQN_Lxc40->PDO_SPT.DRV[drive].Command, eCMD_doNothing, __ATOMIC_SEQ_CST);
    changeState(number, eFLG_Done | eFLG_Busy | eFLG_CmdToggle,
                (controlWord(number) & eCTRL_CmdToggle) | (code != eCMD_doNothing ? eFLG_Done : 0));
    return 0;
}

u32 isDriveReady(u16 drive)
{
    if (!isServed(drive))
        return eERR_IllegalDriveNo;
    if (!hasState(drive, eFLG_Cal))
        return eERR_NotCalibrated;
    return hasState(drive, eFLG_On) ? eERR_None : eERR_PowerStageOff;
}

} // namespace NLxc40
