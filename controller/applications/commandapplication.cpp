// The command-driven application: an operator or a PLC chooses a test with four inputs and starts it with a fifth.
//
//   eWaitPower -> eSwitchOn -> eWaitStart -> eExecute -> eFinished -> all drives to 0 -> eWaitStart
//
// Main drive d has its start input at 8d + 3 and its code at 8d + 4 to 8d + 7. Drives 1 to 3 are Y, Z and a fourth.
#include "application.h"
#include "cyclic.h"
#include "drive_state_machine.h"
#include "drivechecks.h"
#include "errorcodes.h"
#include "figures.h"
#include "homing.h"
#include "log.h"
#include "mathematics.h"
#include "power.h"
#include "taskframe.h"
#include "vx2.h"
#include "work.h"

#include <utility>

namespace NApplication {

namespace {

using namespace DV;
using NCmdLine::cDebugInformation;

enum ECommandState : u16 { eSwitchOn = eRun, eWaitStart, eExecute, eFinished };
enum ECode : u32 { eNothing, eToggle, eMove, eDrill, eArc, eGear, eDriveObjects, eVector, eSquare };

constexpr int cZ = 2;
constexpr int cFourth = 3;
constexpr int cCodeBits = 4;
constexpr int cEchoOutput = 96;

bool isTravel(u32 code)
{
    return code != eNothing && code != eDriveObjects && code <= eSquare;
}

// One that stands on its limit switch has power all the same. So it seems with one that has lost its connection, but that
// stands away from its set point.
bool canMove(int drive, bool needsReference)
{
    const TG::tsDriveData& data = *TG::getDriveDataPointer(static_cast<u16>(drive));
    const bool isAway =
        data.sg_function == TG::SG_STATE_Hold && magnitude(data.sg_s_out - data.s_act_0) > cOneMillimetre;
    return DCMD_testStartCondition(drive, eStart_Move, false) == 0 && !isAway
           && (!needsReference || DCMD_isFlagSet(drive, TG::cDFR_IsCalibrated));
}

void home(int role, int drive)
{
    if (const u32 error = DCMD_doHoming(drive))
        Log::trace(cDebugInformation, "\nI: APPLICATION, Homing error, Drive: %x, Result: %x ", role, error);
}

// X, which the others follow. So a cancel of any of them stops it.
u32 leadTo(i64 target)
{
    const InWork workOfX(cX), workOfY(cY), workOfZ(cZ);
    const u32 error = DCMD_startPositioning(cX, target, 0);
    if (error != 0)
        return error;
    for (;; RealTime::RT_waitNextNRTCycle()) {
        const u32 canceled =
            Steps().then(isWorkCancelled, cX).then(isWorkCancelled, cY).then(isWorkCancelled, cZ).result();
        if (canceled != 0) {
            startStop(cX, eStop_Profile);
            DCMD_waitSpeedZero(cX);
            return canceled;
        }
        if (const std::optional<u32> outcome = outcomeOfPositioning(*TG::getDriveDataPointer(cX)))
            return *outcome;
    }
}

i64 nearestIncrements(i64 position)
{
    return wholeIncrements(position + cIncrement / 2);
}

class CommandTask
{
public:
    explicit CommandTask(tsAplData& app) : mApp(app), mDrive(app.Drive) { }

    u16 drive() const { return mDrive; }
    u16 step(u16 state); // gives the next one

private:
    int startInput() const { return 8 * mDrive + 3; }
    int repeatInput() const { return 8 * mDrive + 7; }
    u32 code() const { return NMachine::MCMD_getInput(8 * mDrive + 4, cCodeBits); }
    Sequence whileStarted() const { return Sequence(startInput(), mError); }

    u16 doState(u16 state);
    void noteRelease();
    bool isAnyCancelled() const;
    bool isReadyFor(u32 command) const;
    u16 switchOnAgain();
    void switchOn();
    u16 finish();
    void goHome();
    u16 execute(TG::tsDriveData& data);
    u16 repeatUnlessFailed() const;

    u16 toggle(const TG::tsDriveData& data);
    u16 move(const TG::tsDriveData& data);
    void drill();
    void arc();
    void gear();
    u32 setGears(int mode) const;
    void useDriveObjects();
    void square();

    tsAplData& mApp;
    const u16 mDrive;
    u32 mError = 0;
    bool mIsFresh = true;     // the endless move of this command hasn't been started
    bool mIsNewPress = false; // of the start input; also after switching on for it
    bool mIsCancelled = false;
    bool mMaySwitchOn = true;         // once for each press: what doesn't come on then needs somebody to look after it
    u64 mOrder = Cyclic::CycleNumber; // that of the last press, or of the start: what it switches on is as old
};

// --- States ---

// After a cancel of the host nothing moves until the next press, not even home.
u16 CommandTask::step(u16 state)
{
    const u16 next = doState(state);
    if (!hasHeardOfCancel())
        return next;
    mIsCancelled = true;
    return eFinished;
}

u16 CommandTask::doState(u16 state)
{
    switch (state) {
    case eWaitPower:
        tracePowerOk();
        mIsFresh = true;
        return eSwitchOn;
    case eSwitchOn:
        if (!NPower::isPowerOk())
            return eWaitPower;
        shareWork(mOrder);
        if (isAnyCancelled())
            return eFinished;
        switchOn();
        return eWaitStart;
    case eWaitStart:
        mIsNewPress = true;
        if (isOn(startInput()))
            return eExecute;
        noteRelease();
        return eWaitStart;
    case eExecute:
        if (stopCancelledWork(mDrive) != 0) // an "off" isn't answered by switching it on again
            return eFinished;
        if (DCMD_isDriveOk(mDrive) != 0 || (mIsNewPress && !isReadyFor(code())))
            return switchOnAgain();
        if (std::exchange(mIsNewPress, false))
            mError = 0; // what was refused before doesn't concern drives that are ready
        return isOn(startInput()) ? execute(*TG::getDriveDataPointer(mDrive)) : u16 { eFinished };
    case eFinished:
        return finish();
    default:
        return state;
    }
}

void CommandTask::noteRelease()
{
    mMaySwitchOn = true;
    mOrder = beginOfWork() + 1;
}

// Also a drive that the command doesn't move: it would be switched on, or sent home.
bool CommandTask::isAnyCancelled() const
{
    bool is = false;
    for (const int drive : { int { mDrive }, cY, cZ, cFourth })
        is |= isWorkCancelled(drive) != 0;
    return is;
}

// The main drive forgets its error with each command.
bool CommandTask::isReadyFor(u32 command) const
{
    const auto isReady = [&](int drive) {
        return !TG::isDrive(drive)
               || (canMove(drive, command != eMove) && (drive == mDrive || xDCMD_getError(drive) == 0));
    };
    switch (command) {
    case eToggle:
    case eMove:
        return isReady(mDrive);
    case eDrill:
        return isReady(mDrive) && isReady(cY) && isReady(cZ);
    case eArc:
    case eGear:
    case eVector:
    case eSquare:
        return isReady(cX) && isReady(cY);
    default:
        return true;
    }
}

u16 CommandTask::switchOnAgain()
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, not operation ok");
    return std::exchange(mMaySwitchOn, false) ? eSwitchOn : eFinished;
}

void CommandTask::switchOn()
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, drive: %x ready", mDrive);
    u32 result = 0;
    for (const int drive : { int { mDrive }, cY, cZ, cFourth })
        result = DCMD_turnOn(drive);
    Log::trace(cDebugInformation, "\nI: APPLICATION, Turn On: %x ", result);
    RealTime::RT_sleepMS(50);

    home(cZ, cZ);
    mError = goToZero(cZ);
    if (mError == 0) {
        if (mDrive != cZ)
            home(cX, mDrive);
        home(cY, cY);
        home(cFourth, cFourth);
        for (const int drive : { cX, cY, cFourth })
            mError = goToZero(drive);
    }
    Log::trace(cDebugInformation, "\nI: APPLICATION, wait command");
}

u16 CommandTask::finish()
{
    mIsFresh = true;
    if (!NPower::isPowerOk())
        return eWaitPower;
    if (isAnyCancelled() || isOn(startInput()))
        return eFinished;
    Log::trace(cDebugInformation, "\nI: APPLICATION, no cmd");
    noteRelease();
    if (!std::exchange(mIsCancelled, false))
        goHome();
    return eWaitStart;
}

// The tool comes first, and nothing else travels without it. An endless move ends at once, and the drive stays there.
void CommandTask::goHome()
{
    const bool wasOnMove = isOnVelocityMove(mDrive);
    if (wasOnMove)
        refuseAsBusy(mDrive);
    if (goToZero(cZ) != 0)
        return;
    for (const int drive : { cX, cY, cFourth })
        if (drive != mDrive || !wasOnMove)
            goToZero(drive);
}

u16 CommandTask::execute(TG::tsDriveData& data)
{
    const u32 command = code();
    NMachine::MCMD_setOutput(cEchoOutput, command, cCodeBits);
    if (data.DriveError != 0)
        data.DriveError = 0;
    if (isTravel(command) && !isOnVelocityMove(mDrive) && goToZero(cZ) != 0) // the tool stays in the work
        return switchOnAgain();
    switch (command) {
    case eNothing:
        Log::trace(cDebugInformation, "\nI: APPLICATION, cmd: 0, drive: %x", mDrive);
        return eFinished;
    case eToggle:
        return toggle(data);
    case eMove:
        return move(data);
    case eDrill:
        drill();
        return mError == eERR_ActualPositionNotDestinationPosition ? eFinished : eExecute; // somebody has stopped it
    case eArc:
        arc();
        return eFinished;
    case eGear:
        gear();
        return eFinished;
    case eDriveObjects:
        useDriveObjects();
        return eFinished;
    case eVector:
        mError = whileStarted().lineBy(mApp.ds_master, mApp.ds_slave).result();
        return eFinished;
    case eSquare:
        square();
        return isOn(repeatInput()) ? eExecute : eFinished;
    default:
        data.pg_v_dest = 0;
        return eFinished;
    }
}

u16 CommandTask::repeatUnlessFailed() const
{
    if (mError == 0)
        return eExecute;
    Log::trace(cDebugInformation, "\nI: APPLICATION, Result: %x", mError);
    return eFinished;
}

// --- Commands ---

u16 CommandTask::toggle(const TG::tsDriveData& data)
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, cmd: 1 (POS), drive: %x", mDrive);
    const i64 farEnd = mApp.s_dest;
    const i64 target = data.pg_s_dest != farEnd ? farEnd : 0;
    mError = Sequence().then(DCMD_isReadyToGo, mDrive).goTo(mDrive, target).result(); // only when it is homed
    Log::trace(cDebugInformation, "\nI: APPLICATION, Position: %x, Result: %x", upperHalf(data.pg_s_dest), mError);
    return repeatUnlessFailed();
}

u16 CommandTask::move(const TG::tsDriveData& data)
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, cmd: 2 (MOVE), drive: %x", mDrive);
    const i64 velocity = mApp.v_dest;
    if (data.pg_v_dest != velocity || mIsFresh) {
        mError = DCMD_doMove(mDrive, velocity);
        Log::trace(cDebugInformation, "\nI: APPLICATION, Velocity: %x, Result: %x", upperHalf(velocity), mError);
    }
    mIsFresh = false;
    const u16 next = repeatUnlessFailed();
    return data.DriveError != 0 ? u16 { eFinished } : next;
}

void CommandTask::drill()
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, cmd: 3, drive: %x", mDrive);
    mError = Sequence().then(goToZero, mDrive).then(goToZero, cY).result();
    Sequence steps = whileStarted();
    drillPattern(steps, mDrive, [](Sequence& hole) { hole.goTo(cZ, paAplData->s_depth).goTo(cZ, 0); });
    for (const int drive : { cZ, int { mDrive }, cY }) // the start input may have gone while the drill was down
        steps.thenUnasked(DCMD_goPosition, drive, 0, 0);
    mError = steps.result();
}

// The axes stay at the end of the arc until the start input is released.
void CommandTask::arc()
{
    Log::trace(cDebugInformation, "\nI: APPLICATION, cmd: 4, arc");
    const i64 startTime = RealTime::RT_getTimeNS();
    const u32 result = doArc(mApp.s_diameter, cX, 0);
    Log::trace(cDebugInformation, "\nI: APPLICATION, result: %x", result);
    if (hasHeardOfCancel()) // what moves them now isn't the arc
        return;
    if (result != 0 && isOnVelocityMove(mDrive)) // nothing else would end that
        refuseAsBusy(mDrive);
    mError = waitForXAndY(); // one that was refused doesn't block the commands after it
    mApp.runtime = RealTime::RT_getTimeNS() - startTime;

    waitForInput(startInput(), false);
    Log::trace(cDebugInformation, "\nI: APPLICATION, vector");
    mError = Sequence(std::nullopt, mError).line(0, 0).result();
    waitForInput(startInput(), true);
    Log::trace(cDebugInformation, "\nI: APPLICATION, ende");
}

void CommandTask::gear()
{
    Sequence steps(std::nullopt, setGears(1));
    steps.then(DCMD_isReadyToGo, cX); // only when it is homed
    while (isOn(startInput()) && !hasHeardOfCancel()) {
        if (steps.result() == 0)
            steps.then(leadTo, mApp.s_dest).then(leadTo, 0);
        else
            RealTime::RT_waitNextNRTCycle();
    }
    const InWork workOfY(cY), workOfZ(cZ);
    mError = setGears(0);
}

// Y follows X, and Z at half the ratio. The result is that of Z, if the machine has it.
u32 CommandTask::setGears(int mode) const
{
    const i64 master = nearestIncrements(mApp.gear_m_periode);
    const u32 error = DCMD_setGearMode(mode, cY, 0, cX, 0, master, nearestIncrements(mApp.gear_s_periode), 0.0);
    if (!TG::isDrive(cZ))
        return error;
    return DCMD_setGearMode(mode, cZ, 0, cX, 0, master, nearestIncrements(mApp.gear_s_periode / 2), 0.0);
}

void CommandTask::useDriveObjects()
{
    using namespace NDriveStateMachine;
    constexpr struct {
        int input;
        ECommand command;
    } cButtons[] = {
        { 60, eDC_evShutDown }, { 61, eDC_evSwitchOn }, { 62, eDC_evEnableOperation }, { 63, eDC_evFaultReset }
    };

    Log::trace(cDebugInformation, "\nI: APPLICATION, read obj");
    u32 value = 0;
    const u32 result = NVX2::getVX2Object(cX, eVX2_Position, value);
    Log::trace(cDebugInformation, "\nI: APPLICATION, Position: %x,  result: %x", value, result);
    mError = NVX2::getVX2Object(cFourth, eVX2_Error, value);
    Log::trace(cDebugInformation, "\nI: APPLICATION, Error: %x, result: %x", value, mError);
    if (!TG::isDrive(cFourth)) // that doesn't block the commands after it
        mError = 0;
    for (const auto& button : cButtons)
        if (isOn(button.input))
            mError = VX2_doStateMachineCmd(cX, button.command, 0);
}

void CommandTask::square()
{
    const i64 a = mApp.ds_master;
    const i64 b = mApp.ds_slave;
    mError = whileStarted().lineBy(a, b).lineBy(b, -a).lineBy(-a, -b).lineBy(-b, a).result();
}

} // namespace

void ApplicationThread(void* block)
{
    tsAplData& app = *static_cast<tsAplData*>(block);
    CommandTask task(app);
    traceStart("I: APPLICATION, starting application", block, task.drive());
    TaskFrame::Style style;
    style.drive = task.drive();
    style.needsStartInput = false;
    style.hasHeartbeat = true;
    TaskFrame frame(app, style);
    for (;;) {
        const u16 state = frame.nextPass();
        const u16 next = task.step(state);
        if (next != state) // else what a host has written meanwhile stays
            app.State = next;
    }
}

} // namespace NApplication
