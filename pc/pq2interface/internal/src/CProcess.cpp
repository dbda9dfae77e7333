// The stage carries the scanner up the centre line of one stripe and down the next, in steps of half a stripe width.
// The scanner fires at the holes of each such window from one list, while the next list is filled.
//
//     y ^  +-----+-----+      A list ends at its window, at a hole of another tool, or when it is full. It starts
//       |  |. ^ .|  | .|      when the card is idle and the stage is within half a stripe width of its end. The
//       |  +- | -+- | -+      stage is sent on when the list that reaches its target has started.
//       |  | .|. |. v  |
//       |  +-----+-----+
//       '------------------> x
//
// The stage is never sent past the bounds of the product, where its own limits may be. Only for a product below 0 it
// stops at 0, where it always can be.
//
// The host can move or switch off the stage at any time. In a tool change and in a pause it may: afterwards the stage
// is sent back. While there are lists Y must keep its course and X must stay where the mirrors reach every hole of the
// stripe, or the production ends.
#include "CProcess.h"

#include "CProduct.h"
#include "DriveSteps.h"
#include "Fill.h"
#include "errorcodes.h"

#include <cmath>

using namespace NLxc40;
using namespace std::chrono_literals;

namespace {

constexpr u16 cX = 0, cY = 1; // drives
constexpr u16 cStage = setOf(cX) | setOf(cY);
constexpr u16 cHead = 0;

constexpr double cHalfStripe = cStripeWidth / 2;
constexpr double cTolerance = 0.01; // mm
constexpr double cOffCourse = 1;    // mm: more than an axis strays by itself

constexpr std::chrono::microseconds cPollPause = 10ms;
constexpr auto cLoopPause = 200us; // while a pass only waits: short beside the time that a list takes

// All else is the answer to a command, and a refused or cancelled one leaves no hole undrilled.
constexpr bool isFaultOfDrive(u16 error, u8 lastCommand)
{
    constexpr u16 cFirstRefusal = 0x80, cFirstOfController = 0x100;
    if (error == eERR_EtherCatInactive) // also the answer to a question about an entry of the bus
        return lastCommand == eCMD_doFocusControl;
    if (error >= cFirstRefusal && error < cFirstOfController)
        return !isForObjectsOfDrive(lastCommand);
    return error < cFirstRefusal || error == eERR_VX2Fault || error == eERR_GantryOutOfWindow;
}

QString textOf(u16 fault) // the catalogue has none for a lost focus
{
    return fault == eERR_EtherCatInactive ? "focus lost, EtherCAT inactive" : pq2Data().catalogue.getMessage(fault);
}

// A missing callback answers 0.
template<typename... Parameters, typename... Arguments>
int callHost(int (*tPQ2_Callbacks::*entry)(Parameters...), Arguments... arguments)
{
    const auto callback = pq2Data().callbacks.get().*entry;
    return callback ? callback(arguments...) : 0;
}

} // namespace

CProcess::CProcess(CProduct& engine)
    : mEngine(engine),
      mpLayout(engine.layout()),
      mConfiguration(pq2Data().configuration.get()),
      mHead(pq2Data().heads[cHead]),
      mLists(mConfiguration)
{
}

int CProcess::process()
{
    mHead.currentTool = -1;
    mHead.holeCounter = 0;
    print("\nprocess started ..............");
    showMessage(eInformation, "process started ...");
    if (const int refusal = callHost(&tPQ2_Callbacks::preprocessing, u16(mConfiguration.NoOfHeads), u32(cMaxTools))) {
        print("\nprepare faulty. result: %d", refusal);
        showMessage(eError, fill("preprocessing faulty. result: %1", u32(refusal)));
        return PQ2_STAGE_FAULT;
    }
    if (const int fault = waitForCard())
        return finish(fault);
    endLeftOverPositioning();
    mLists.open();
    showMessage(eInformation, fill("stripe width %1 [mm]", cStripeWidth));

    mHead.stripeIndex = 0;
    for (const Holes& holes : mpLayout->stripes) {
        int result = 0;
        if (!holes.empty()) {
            beginStripe(holes, mHead.stripeIndex % 2 != 0);
            result = waitForStage();
            if (result == 0)
                result = goToTarget();
            if (result == 0)
                result = drillStripe();
        }
        if (const int end = endStripe(result))
            return finish(end);
        ++mHead.stripeIndex;
    }
    return finish(0);
}

int CProcess::finish(int result)
{
    noteOtherFaults(pq2Data().images.get());
    reportLeftOut();
    callHost(&tPQ2_Callbacks::end, u32(result));
    print("\nprocess stops. result: %d, cnc_result: %d ..............", result, mStageResult);
    return result == PQ2_REWIND ? result : 0;
}

// Those of X and Y end the production, those of other drives only while the machine stop is armed.
void CProcess::noteOtherFaults(const SImages& images)
{
    for (const u16 drive : drivesIn(images.faulty() & configuredDrives() & ~cStage)) {
        const u16 error = images.status.DRV[drive].Error;
        if (!isFaultOfDrive(error, images.started[drive]))
            continue;
        u16& fault = mOtherFaults.emplace(drive, error).first->second;
        if (fault == eERR_VX2Fault) // until the controller has asked the drive which one
            fault = error;
    }
}

// Only at the end: the host can give a tool its pulse time in any tool change.
void CProcess::reportLeftOut() const
{
    if (!pq2Data().productLoaded)
        return showMessage(eError, "nothing was drilled: no product is loaded");
    for (const auto& [tool, number] : mLists.holesWithoutPulse())
        showMessage(eError, fill("the holes of tool %1 weren't fired: its pulse time was below 10 µs. number: %2", tool,
                                 number));
    for (const auto& [drive, fault] : mOtherFaults)
        showMessage(eError, fill("Drive[%1] had fault '%2' while the product was drilled", drive, textOf(fault)));
}

// --- What ends all waiting ---

int CProcess::stageFault(int cause)
{
    mStageResult = cause;
    return PQ2_STAGE_FAULT;
}

int CProcess::checkConnection()
{
    return mEngine.isStopped() || !pq2Data().online ? stageFault(PQ2_NO_CONNECTION) : 0;
}

// The images may be a cycle old.
int CProcess::lookAnew()
{
    if (const int fault = checkConnection())
        return fault;
    const int failure = onConnection(&CPQ2_CyclicThread::exchangeImages);
    return failure ? stageFault(failure) : 0;
}

// Looks at the images itself: the host's functions would wipe its last message in every pass.
int CProcess::checkDriveFault(u16 drives)
{
    if (const int fault = checkConnection())
        return fault;
    const SImages images = pq2Data().images.get();
    noteOtherFaults(images);
    const u16 faulty = drives & images.with(eFLG_Err);
    return faulty ? stageFault(images.status.DRV[drivesIn(faulty).last()].Error) : 0;
}

// In a stripe, unless it is paused.
int CProcess::checkStage()
{
    if (const int fault = checkDriveFault(cStage))
        return fault;
    const SImages images = pq2Data().images.get();
    if (const int reason = checkOnAndHomed(images, cStage))
        return stageFault(reason);
    return listsHaveRunOut() || isOnCourse(images) ? 0 : stageFault(PQ2_NOT_IN_POSITION);
}

// Is a command of the host taking X out of reach? Of most commands that isn't known before they end.
bool CProcess::isLeavingReach(const SImages& images) const
{
    const u16 busy = images.busy();
    for (const u16 drive : drivesIn(busy & ~setOf(cX))) {
        const tsPDO_SPT_DRV& command = images.command.DRV[drive];
        if (command.Command == eCMD_doVector && command.Parameter_0 == cX
            && !isWithinReach(command.Parameter_2 / cUnitsPerMm))
            return true;
    }
    const tsPDO_SPT_DRV& command = images.command.DRV[cX];
    return busy & setOf(cX) && !(isParameter1Target(command.Command) && isWithinReach(command.Parameter_1 / cUnitsPerMm));
}

// Y is where it was sent, or on its way there from where it let the last list start.
bool CProcess::isOnCourse(const SImages& images) const
{
    const double from = mPositioning ? mExecutedListEnd - mDirection * cHalfStripe : mCommandedY;
    const double y = images.position(cY);
    return isWithinReach(images.position(cX)) && ahead(from, y) <= cOffCourse && ahead(y, mCommandedY) <= cOffCourse;
}

bool CProcess::isAtTarget(const SImages& images) const
{
    return std::abs(images.position(cX) - mTargetX) <= cOffCourse
           && std::abs(images.position(cY) - mCommandedY) <= cOffCourse;
}

// While an error stops the whole machine, an abort lets Y arrive first, unless its command can be cancelled without one.
bool CProcess::mustArrive(const SImages& images)
{
    const bool isLedByX = !(images.busy() & setOf(cY)); // in a vector: its own record may hold an old code
    return images.command.HDR.Control & ePCTRL_MoveOnMachineFaults && images.led() & setOf(cY)
           && (isLedByX || !isCancelledWithoutError(images.command.DRV[cY].Command));
}

void CProcess::renewPatience()
{
    mPatience.setRemainingTime(mEngine.longestStandstill());
}

// For each pass of a wait for these drives.
int CProcess::checkStandstill(u16 drives)
{
    const SImages images = pq2Data().images.get();
    for (const u16 drive : drivesIn(drives)) {
        const double position = images.position(drive);
        if (std::abs(position - mLastSeen[drive]) > cTolerance) {
            mLastSeen[drive] = position;
            renewPatience();
        }
    }
    return mPatience.hasExpired() ? stageFault(PQ2_TIME_OUT) : 0;
}

// The same. An abort is put to the host at once, although a list may be left.
int CProcess::keepWaitingFor(u16 drives)
{
    const bool isAborted = mEngine.pendingCommand() == PQ2_ABORT && !mustArrive(pq2Data().images.get());
    return isAborted ? takeBreak() : checkStandstill(drives);
}

template<typename Condition>
int CProcess::waitUntil(u16 drives, Condition isFulfilled)
{
    for (renewPatience();; mEngine.rest(cPollPause)) {
        if (const int fault = lookAnew())
            return fault;
        if (isFulfilled(pq2Data().images.get()))
            return 0;
        if (const int end = keepWaitingFor(drives))
            return end;
    }
}

// As PQ2_waitPositionWindow, but however slow they are.
int CProcess::waitForPosition(u16 drives)
{
    const int end = waitUntil(drives, [drives, ready = u16(0)](const SImages& now) mutable {
        ready |= now.faulty() | now.inPosition();
        return (drives & ~ready) == 0;
    });
    return end == PQ2_STAGE_FAULT && mStageResult == PQ2_TIME_OUT ? PQ2_TIME_OUT : end;
}

int CProcess::waitForCard()
{
    for (; !mLists.isScannerIdle(); mEngine.rest(cPollPause)) {
        if (const int fault = checkDriveFault(cStage))
            return fault;
    }
    return 0;
}

// An old error of X is no obstacle: the vector clears it.
int CProcess::waitForStage()
{
    for (renewPatience();; mEngine.rest(cPollPause)) {
        if (const int fault = lookAnew())
            return fault;
        if (const int fault = checkDriveFault(setOf(cY)))
            return fault;
        const SImages images = pq2Data().images.get();
        if (const int reason = checkOnAndHomed(images, cStage))
            return stageFault(reason);
        if (images.inPosition() & setOf(cY))
            return 0;
        if (const int end = keepWaitingFor(setOf(cY)))
            return end;
    }
}

// The positioning of Y never ends by itself: not in a pause, nor with a production that has lost its connection or host.
void CProcess::endLeftOverPositioning()
{
    const SImages images = pq2Data().images.get();
    if (images.busy() & setOf(cY) && images.command.DRV[cY].Command == eCMD_goPositionJL)
        PQ2_cancelCommand(setOf(cY));
}

// Not by PQ2_goVector: that gives up on a slow stage, and lets it travel on after an abort or a release.
int CProcess::goToTarget()
{
    mPositioning = false;
    if (const int refused = PQ2_startVector(cX, cY, mTargetX, mCommandedY))
        return stageFault(refused);
    mIsOnVector = true;
    if (const int end = waitUntil(cStage, [](const SImages& now) { return !(now.busy() & setOf(cX)); }))
        return end;
    mIsOnVector = false;
    if (const int fault = checkDriveFault(cStage))
        return fault;
    if (!isAtTarget(pq2Data().images.get()))
        return stageFault(PQ2_NOT_IN_POSITION);
    return mEngine.pendingCommand() == PQ2_ABORT ? takeBreak() : 0; // before anything is drilled
}

void CProcess::endVector()
{
    if (std::exchange(mIsOnVector, false))
        PQ2_cancelCommand(setOf(cX));
}

// --- A stripe ---

void CProcess::beginStripe(const Holes& holes, bool backward)
{
    const SBounds& bounds = mpLayout->bounds;
    mpHoles = &holes;
    mRemaining = holes.size();
    mDirection = backward ? -1 : 1;
    mExecutedListEnd = backward ? bounds.yMax : bounds.yMin;
    mWindow = mTargetY = mExecutedListEnd + mDirection * cHalfStripe;
    mCommandedY = std::clamp(mTargetY, bounds.yMin, std::max(bounds.yMax, 0.0));
    mTargetX = std::min(bounds.xMin + cHalfStripe + mHead.stripeIndex * cStripeWidth, std::max(bounds.xMax, 0.0));
    const auto [left, right] =
        std::minmax_element(holes.begin(), holes.end(), [](const SHole& a, const SHole& b) { return a.x < b.x; });
    mLeastX = right->x - mLists.reach() + cTolerance;
    mGreatestX = left->x + mLists.reach() - cTolerance;
    if (!backward) {
        print("\nhalfStripeWidth: %lf", cHalfStripe);
        print("\nX_Min: %lf,X_Max: %lf,Y_Min: %lf,Y_Max: %lf", bounds.xMin, bounds.xMax, bounds.yMin, bounds.yMax);
    }
}

int CProcess::drillStripe()
{
    callHost(&tPQ2_Callbacks::newStripe);
    print("\nnew stripe. result: %d", 0);
    showMessage(eInformation, fill("processing stripe %1 ...", mHead.stripeIndex.load()));

    for (;;) {
        if (const int fault = checkStage())
            return fault;
        if (isStripeDone())
            return 0;
        const size_t remaining = mRemaining;
        if (const int failure = doToolChange())
            return failure;
        doFillList();
        if (const int failure = doExecuteList())
            return failure;
        if (const int failure = doCnc())
            return failure;
        if (const int decision = doUserBreak())
            return decision;
        if (mRemaining == remaining)
            mEngine.rest(cLoopPause);
    }
}

// After the host has ended the production: until Y may be cancelled, or never will arrive.
int CProcess::letArrive()
{
    for (renewPatience(); mustArrive(pq2Data().images.get()) && lookAnew() == 0; mEngine.rest(cPollPause))
        if (const int fault = checkStandstill(cStage))
            return fault;
    return 0;
}

// The positioning of Y runs until it is cancelled, however the stripe ends; the vector may still be under way.
int CProcess::endStripe(int result)
{
    print("\nend stripe. result: %d", result);
    if (result == 0)
        result = waitForPosition(setOf(cY));
    print("\nPrcocess. waitPos. result: %d", result);
    const bool isEndedByHost = result != 0 && result != PQ2_STAGE_FAULT && result != PQ2_TIME_OUT;
    const int fault = isEndedByHost ? letArrive() : 0;
    endVector();
    PQ2_cancelCommand(fault ? cStage : setOf(cY)); // X may lead Y in a vector of the host
    return fault ? fault : result;
}

// --- One pass ---

int CProcess::doToolChange()
{
    if (!mToolChange || !listsHaveRunOut() || mUserBreak)
        return 0;
    mToolChange = false;
    mHead.currentTool = mRequestedTool;

    print("\ndoToolChange(). vor wait position");
    const int end = waitForPosition(cStage);
    print("\ndoToolChange(). nach wait position: %d", end);
    if (end != 0 && end != PQ2_TIME_OUT)
        return end;
    PQ2_cancelCommand(setOf(cY));
    if (const int fault = checkDriveFault(cStage))
        return fault;

    tPQ2_Tool& tool = pq2Data().tools[size_t(mRequestedTool)];
    callHost(&tPQ2_Callbacks::toolChange, cHead, u16(mRequestedTool), &tool);
    mPulseTime = listPulseTime(tool.pulseTime);
    print("\nchange tool. pulse time: %lf, %u", tool.pulseTime, mPulseTime);

    if (const int failure = goToTarget()) // the host may have moved the stage
        return failure;
    print("\ndoToolChange(). vor wait position 2");
    const int result = waitForPosition(cStage);
    print("\ndoToolChange(). nach wait position 2");
    return result;
}

void CProcess::closeAtWindow()
{
    mListClosed = true;
    mListEnd = mWindow;
    mWindow += mDirection * cHalfStripe;
}

void CProcess::doFillList()
{
    if (mToolChange || mUserBreak)
        return;
    for (int count = 0; mRemaining > 0 && !mListClosed;) {
        const SHole& hole = (*mpHoles)[mDirection > 0 ? mpHoles->size() - mRemaining : mRemaining - 1];
        if (ahead(hole.y, mWindow) >= 0)
            return closeAtWindow();
        if (hole.tool != mHead.currentTool) {
            mToolChange = true;
            mRequestedTool = hole.tool;
            mListClosed = count > 0;
            return;
        }

        mLists.addHole(hole, mPulseTime);
        mListEnd = hole.y;
        --mRemaining;
        ++mHead.holeCounter;
        const bool full = ++count >= mConfiguration.PROGRAMM.FILLMAX;
        const bool singleStep = pq2Data().singleStep;
        mListClosed = full || singleStep;
        if (singleStep)
            mEngine.pauseUnlessCommanded();

        if (full)
            print("\ndoFillList(). close. maximum filled: %d", mConfiguration.PROGRAMM.FILLMAX);
        else if (singleStep)
            print("\ndoFillList(). close. single step");
        else if (mRemaining == 0)
            closeAtWindow();
    }
}

int CProcess::doExecuteList()
{
    if (!mLists.isScannerIdle()) {
        mListIdle = false;
        renewPatience();
        if (!mNextLook.hasExpired())
            return 0;
        mNextLook.setRemainingTime(cPollPause); // in a cycle X could leave the mirrors' reach and come back
        return lookAnew();
    }
    const SImages images = pq2Data().images.get();
    const bool isDue = mListClosed && ahead(mListEnd, images.position(cY)) <= cHalfStripe + cTolerance;
    if (isDue || !mListIdle) { // old images are no good to start a list, or to count the last as good
        if (const int fault = lookAnew())
            return fault;
        if (const int fault = checkStage())
            return fault;
    }
    mListIdle = true;
    if (!mListClosed)
        return 0;
    if (!isDue) {
        const bool willNeverCome = mPositioning && !(images.busy() & setOf(cY)); // somebody else has cancelled it
        return willNeverCome ? stageFault(eERR_CommandCanceled) : keepWaitingFor(setOf(cY));
    }
    if (isLeavingReach(pq2Data().images.get()))
        return keepWaitingFor(setOf(cX));
    mLists.execute();
    mListClosed = mListIdle = false;
    mExecutedListEnd = mListEnd;
    return 0;
}

int CProcess::doCnc()
{
    if (ahead(mTargetY, mExecutedListEnd) > 0)
        return 0;
    mTargetY += mDirection * cHalfStripe;
    if (mTargetY > mpLayout->bounds.yMax || mTargetY < mpLayout->bounds.yMin)
        return 0;

    if (mDirection > 0)
        print("\ndoCnc(). forward. goPos: %lf", mTargetY);
    else
        print("\ndoCnc(). backward. PQ2_startPositioningJL: %lf, result: %d", mTargetY, 0);
    mCommandedY = mTargetY;
    mPositioning = true;
    renewPatience();
    const int result = PQ2_startPositioningJL(cY, mTargetY, pq2Data().configuration.get().V_FLY);
    return result ? stageFault(result) : 0;
}

// The lists that are filled run out first.
int CProcess::doUserBreak()
{
    if (!mUserBreak) {
        const u16 command = mEngine.pendingCommand();
        mUserBreak = command != PQ2_CLEAR;
        if (mUserBreak)
            print("\ndoUserBreak(). new command: %d", command);
        return 0;
    }
    return listsHaveRunOut() ? takeBreak() : 0;
}

// Until the host decides. The card is idle. What the drives show doesn't matter before the stage is sent back.
int CProcess::takeBreak()
{
    endVector();
    endLeftOverPositioning(); // else the host's moves of Y would be refused
    int decision = 0;
    while ((decision = mEngine.askForDecision()) == 0) {
        mEngine.rest(cPollPause);
        if (const int fault = checkConnection()) {
            mEngine.endBreak();
            return fault;
        }
    }
    if (decision != PQ2_RESUME)
        return decision;
    mUserBreak = false;
    endLeftOverPositioning();
    return goToTarget();
}
