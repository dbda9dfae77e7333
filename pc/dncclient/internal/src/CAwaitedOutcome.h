// Where a caller sleeps until another thread has the outcome of its call.
//
// Calls are numbered: an outcome that comes after its caller has given up is dropped, and never taken by the next call.
// One call at a time; the user sees to that.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <utility>

template<class Outcome>
class CAwaitedOutcome
{
public:
    using CallNumber = std::uintptr_t;

    CallNumber beginCall()
    {
        const std::lock_guard lock(mMutex);
        mOutcome.reset();
        return ++mCall;
    }

    // Empty when the time ran out.
    std::optional<Outcome> await(int timeoutMs, int marginMs)
    {
        using std::chrono::milliseconds;
        std::unique_lock lock(mMutex);
        mArrived.wait_for(lock, milliseconds(timeoutMs) + milliseconds(marginMs),
                          [this] { return mOutcome.has_value(); });
        return std::exchange(mOutcome, std::nullopt);
    }

    void put(CallNumber call, Outcome outcome)
    {
        {
            const std::lock_guard lock(mMutex);
            if (call != mCall)
                return;
            mOutcome = std::move(outcome);
        }
        mArrived.notify_one();
    }

private:
    std::mutex mMutex;
    std::condition_variable mArrived;
    CallNumber mCall = 0;
    std::optional<Outcome> mOutcome;
};
