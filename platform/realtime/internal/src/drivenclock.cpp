// Tasks take turns: exactly one runs, and hands over when it waits. When all wait, time jumps to the next deadline.
//
// Since no two run at once, they need no threads: each is a fiber on the thread that drives the clock, and the kernel
// has no part in a hand-over. Only other threads that come to wait here sleep until it is their turn.
#include "drivenclock.h"

#include <algorithm>
#include <utility>

namespace {
constexpr int cDriverPriority = -1; // below every task and ordinary thread
}

DrivenClock::DrivenClock(Waiter& driver) : mRunning(&driver)
{
    driver.priority = cDriverPriority;
    driver.state = Waiter::State::Running;
    driver.fiber = &mDriverFiber;
    mWaiters.push_back(&driver);
}

// --- Coming and going ---

bool DrivenClock::start(Waiter& waiter, size_t stackSize, void (*body)())
{
    Lock lock(mMutex);
    waiter.fiber = idleFiber(stackSize);
    if (waiter.fiber == nullptr)
        return false;
    waiter.body = body;
    mWaiters.push_back(&waiter);
    makeReady(waiter);
    runNext();
    return true;
}

Fiber* DrivenClock::idleFiber(size_t stackSize)
{
    const auto idle = std::find_if(mIdleFibers.begin(), mIdleFibers.end(),
                                   [&](const Fiber* fiber) { return fiber->stackSize() == stackSize; });
    if (idle == mIdleFibers.end())
        return Fiber::create(stackSize, [] { drivenClock()->runTasksOnFiber(); });
    Fiber* fiber = *idle;
    mIdleFibers.erase(idle);
    return fiber;
}

// The life of a fiber: one task after the other.
void DrivenClock::runTasksOnFiber()
{
    for (;;) {
        Waiter& task = *mRunning;
        Fiber& fiber = *task.fiber;
        setCurrentWaiter(&task);
        mMutex.unlock();
        task.body();
        mMutex.lock();
        mIdleFibers.push_back(&fiber);
        mRunning = nullptr;
        runNext();
        fiber.switchTo(mDriverFiber); // which passes the turn on
    }
}

void DrivenClock::leave(Waiter& self)
{
    // The driver leaves when the process ends: nothing may start to run then.
    if (self.state == Waiter::State::Away || self.priority == cDriverPriority)
        return;
    Lock lock(mMutex);
    mWaiters.erase(std::find(mWaiters.begin(), mWaiters.end(), &self));
    self.state = Waiter::State::Away;
    if (mRunning == &self && self.fiber == nullptr) // a task keeps the turn until its body has returned
        mRunning = nullptr;
    runNext();
}

// --- Waiting and waking ---

void DrivenClock::park(Waiter& self, WaitPoint& point, u32 seen, u64 deadline)
{
    Lock lock(mMutex);
    if (point.signals != seen)
        return;
    stepBack(self);
    self.deadline = deadline;
    awaitTurn(self);
}

void DrivenClock::yield(Waiter& self)
{
    Lock lock(mMutex);
    stepBack(self);
    makeReady(self);
    awaitTurn(self);
}

void DrivenClock::wake(WaitPoint& point)
{
    Lock lock(mMutex);
    ++point.signals;
    for (Waiter* waiter : mWaiters)
        if (waiter->waitsAt == &point && waiter->state == Waiter::State::Waiting)
            makeReady(*waiter);
    runNext();
}

// --- Turns ---

// Behind all who are at least as urgent. A broadcast readies a row of equals, so the search begins at the last one.
void DrivenClock::makeReady(Waiter& waiter)
{
    waiter.state = Waiter::State::Ready;
    waiter.deadline = cNever;
    const bool isBehindLast = mLastReady != nullptr && mLastReady->priority >= waiter.priority;
    Waiter** place = isBehindLast ? &mLastReady->nextReady : &mFirstReady;
    while (*place != nullptr && (*place)->priority >= waiter.priority)
        place = &(*place)->nextReady;
    waiter.nextReady = std::exchange(*place, &waiter);
    mLastReady = &waiter;
}

void DrivenClock::stepBack(Waiter& self)
{
    if (self.state == Waiter::State::Away)
        mWaiters.push_back(&self); // a thread that waits here for the first time
    if (mRunning == &self)
        mRunning = nullptr;
    self.state = Waiter::State::Waiting;
}

// Lets others run until it is our turn again.
void DrivenClock::awaitTurn(Waiter& self)
{
    runNext();
    while (mRunning != &self) {
        if (self.fiber != nullptr && mRunning != nullptr && mRunning->fiber != nullptr) {
            self.fiber->switchTo(*mRunning->fiber);
            continue;
        }
        ++mSleepingThreads;
        mTurnHasChanged.wait(mMutex);
        --mSleepingThreads;
    }
    setCurrentWaiter(&self);
}

void DrivenClock::runNext()
{
    if (mRunning != nullptr)
        return;
    if (mFirstReady == nullptr)
        advance();
    if (mFirstReady == nullptr)
        return; // everybody waits for something from outside
    mRunning = std::exchange(mFirstReady, mFirstReady->nextReady);
    mRunning->state = Waiter::State::Running;
    if (mLastReady == mRunning)
        mLastReady = nullptr;
    if (mSleepingThreads > 0)
        mTurnHasChanged.notify_all();
}

// Moves the clock to the next deadline, if there is one, and readies all whose time has come.
void DrivenClock::advance()
{
    u64 next = cNever;
    for (const Waiter* waiter : mWaiters)
        next = std::min(next, waiter->deadline);
    if (next == cNever)
        return;
    next = std::max(next, now());
    mNow.store(next, std::memory_order_release);
    for (Waiter* waiter : mWaiters)
        if (waiter->deadline <= next)
            makeReady(*waiter);
}
