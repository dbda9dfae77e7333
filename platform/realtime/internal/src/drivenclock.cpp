// Threads take turns: exactly one runs, and hands over when it waits. When all wait, time jumps to the next deadline.
#include "drivenclock.h"

#include <algorithm>

namespace {
constexpr int cDriverPriority = -1; // below every task and ordinary thread
}

DrivenClock::DrivenClock(Waiter& driver) : mRunning(&driver)
{
    driver.priority = cDriverPriority;
    driver.state = Waiter::State::Running;
    mWaiters.push_back(&driver);
}

void DrivenClock::enter(Waiter& waiter)
{
    Lock lock(mMutex);
    mWaiters.push_back(&waiter);
    makeReady(waiter);
    runNext();
}

void DrivenClock::awaitTurn(Waiter& self)
{
    Lock lock(mMutex);
    self.turn.wait(lock, [&] { return mRunning == &self; });
}

void DrivenClock::leave(Waiter& self)
{
    // The driver leaves when the process ends: nothing may start to run then.
    if (self.state == Waiter::State::Away || self.priority == cDriverPriority)
        return;
    Lock lock(mMutex);
    mWaiters.erase(std::find(mWaiters.begin(), mWaiters.end(), &self));
    self.state = Waiter::State::Away;
    if (mRunning == &self)
        mRunning = nullptr;
    runNext();
}

void DrivenClock::park(Waiter& self, WaitPoint& point, u32 seen, u64 deadline)
{
    Lock lock(mMutex);
    if (point.signals != seen)
        return;
    self.deadline = deadline;
    stepBack(self, Waiter::State::Waiting, lock);
}

void DrivenClock::yield(Waiter& self)
{
    Lock lock(mMutex);
    stepBack(self, Waiter::State::Ready, lock);
}

void DrivenClock::wake(WaitPoint& point)
{
    Lock lock(mMutex);
    ++point.signals;
    for (Waiter* waiter : mWaiters)
        if (waiter->state == Waiter::State::Waiting && waiter->waitsAt == &point)
            makeReady(*waiter);
    runNext();
}

void DrivenClock::makeReady(Waiter& waiter)
{
    waiter.state = Waiter::State::Ready;
    waiter.deadline = cNever;
    waiter.readySince = ++mReadyCount;
}

// Lets others run until it is our turn again.
void DrivenClock::stepBack(Waiter& self, Waiter::State state, Lock& lock)
{
    if (self.state == Waiter::State::Away)
        mWaiters.push_back(&self); // a thread that nobody has entered
    if (mRunning == &self)
        mRunning = nullptr;
    self.state = state;
    if (state == Waiter::State::Ready)
        makeReady(self);
    runNext();
    self.turn.wait(lock, [&] { return mRunning == &self; });
}

void DrivenClock::runNext()
{
    if (mRunning != nullptr)
        return;
    Waiter* next = mostUrgent();
    while (next == nullptr && advance())
        next = mostUrgent();
    if (next == nullptr)
        return; // everybody waits for something from outside
    next->state = Waiter::State::Running;
    mRunning = next;
    next->turn.notify_one();
}

Waiter* DrivenClock::mostUrgent() const
{
    Waiter* best = nullptr;
    for (Waiter* waiter : mWaiters) {
        if (waiter->state != Waiter::State::Ready)
            continue;
        if (best == nullptr || waiter->priority > best->priority
            || (waiter->priority == best->priority && waiter->readySince < best->readySince)) {
            best = waiter;
        }
    }
    return best;
}

// Moves the clock to the next deadline and readies all whose time has come; false when nobody waits for time.
bool DrivenClock::advance()
{
    u64 next = cNever;
    for (const Waiter* waiter : mWaiters)
        next = std::min(next, waiter->deadline);
    if (next == cNever)
        return false;
    mNow = std::max(mNow.load(), next);
    for (Waiter* waiter : mWaiters)
        if (waiter->deadline <= mNow)
            makeReady(*waiter);
    return true;
}
