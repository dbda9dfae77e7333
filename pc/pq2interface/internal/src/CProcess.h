// One production: the product is drilled once, in the engine's thread.
#pragma once

#include "CPQ2_Data.h"
#include "CScannerLists.h"

#include <QDeadlineTimer>

#include <map>

class CProcess
{
public:
    explicit CProcess(CProduct& engine);

    // 0 also after failures, which the end callback hears of; 5 for a rewind; 4 when the host refused the start.
    int process();

private:
    // All that answer an int answer 0, or why the production must end.
    int waitForCard();
    int waitForStage();
    int waitForPosition(u16 drives);
    template<typename Condition>
    int waitUntil(u16 drives, Condition isFulfilled);
    static bool mustArrive(const SImages& images);
    void renewPatience();
    int checkStandstill(u16 drives);
    int keepWaitingFor(u16 drives);
    int takeBreak();
    void beginStripe(const Holes& holes, bool backward);
    void endLeftOverPositioning();
    int goToTarget();
    void endVector();
    int drillStripe();
    int letArrive();
    int endStripe(int result);
    int finish(int result);
    void noteOtherFaults(const SImages& images);
    void reportLeftOut() const;

    // One pass of the loop of a stripe.
    int doToolChange();
    void doFillList();
    int doExecuteList();
    int doCnc();
    int doUserBreak();
    int checkConnection();
    int lookAnew();
    int checkDriveFault(u16 drives);
    int checkStage();

    bool isWithinReach(double x) const { return x >= mLeastX && x <= mGreatestX; }
    bool isLeavingReach(const SImages& images) const;
    bool isOnCourse(const SImages& images) const;
    bool isAtTarget(const SImages& images) const;
    void closeAtWindow();
    bool listsHaveRunOut() const { return mListIdle && !mListClosed; }
    bool isStripeDone() const { return mRemaining == 0 && !mToolChange && listsHaveRunOut() && !mUserBreak; }
    double ahead(double y, double of) const { return mDirection * (y - of); } // in the direction of the stripe
    int stageFault(int cause);

    CProduct& mEngine;
    const std::shared_ptr<const SLayout> mpLayout;
    const SConfiguration mConfiguration; // as it was at the start
    SHeadState& mHead;
    CScannerLists mLists;

    // The stripe. All positions are in mm.
    const Holes* mpHoles = nullptr;
    size_t mRemaining = 0; // holes that aren't in a list yet
    int mDirection = 1;    // -1: towards smaller y

    // The stage
    double mTargetX = 0;
    double mLeastX = 0, mGreatestX = 0; // from there the mirrors reach every hole of the stripe
    double mTargetY = 0;                // may have been raised past the product
    double mCommandedY = 0;             // where the stage was really sent last
    bool mPositioning = false;          // by a positioning of Y, and not by a vector
    bool mIsOnVector = false;           // on its way by one
    int mStageResult = 0;               // the message number behind a stage fault
    std::map<u16, u16> mOtherFaults;    // the first one of each drive but X and Y
    double mLastSeen[2] = {};           // where a wait has seen X and Y last
    QDeadlineTimer mPatience;           // begins anew with every wait, and whenever what is waited for moves
    QDeadlineTimer mNextLook;           // while a list runs

    // The lists
    double mWindow = 0;          // the open list takes holes before this y
    double mListEnd = 0;         // how far the open list reaches
    double mExecutedListEnd = 0; // and the one that was started last
    bool mListClosed = false;    // the open list is full, and waits for its time
    bool mListIdle = true;       // the card was seen idle since the last list started

    bool mToolChange = false; // the next hole needs mRequestedTool
    int mRequestedTool = 0;
    u32 mPulseTime = 0;
    bool mUserBreak = false;
};
