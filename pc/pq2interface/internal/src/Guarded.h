// A value that several threads share: readers get a copy that is never half changed.
#pragma once

#include <mutex>
#include <utility>

template<typename Value>
class Guarded
{
public:
    Value get() const
    {
        const std::lock_guard lock(mMutex);
        return mValue;
    }

    // Returns the old value.
    Value set(Value value)
    {
        const std::lock_guard lock(mMutex);
        return std::exchange(mValue, std::move(value));
    }

    // Everybody else waits meanwhile, so the function must be short.
    template<typename Function>
    void change(Function function)
    {
        const std::lock_guard lock(mMutex);
        function(mValue);
    }

private:
    mutable std::mutex mMutex;
    Value mValue {};
};
