// A mutex that serves in the order of arrival. A thread that waits for a drive takes it again and again without a
// pause; an ordinary one would keep all others out, among them the one that wants to cancel.
#pragma once

#include <condition_variable>
#include <mutex>

class CFairMutex
{
public:
    void lock()
    {
        std::unique_lock guard(mMutex);
        const unsigned ticket = mNextTicket++;
        mTurnChanged.wait(guard, [&] { return mServed == ticket; });
    }

    void unlock()
    {
        const std::lock_guard guard(mMutex);
        ++mServed;
        mTurnChanged.notify_all();
    }

private:
    std::mutex mMutex;
    std::condition_variable mTurnChanged;
    unsigned mNextTicket = 0;
    unsigned mServed = 0;
};
