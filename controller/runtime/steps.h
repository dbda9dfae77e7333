// A sequence of calls that ends at its first error.
#pragma once

#include "realtime.h"

//     Steps steps;
//     steps.then(DV::DCMD_turnOn, drive, 0).pause(10).then([&] { return moveTo(...); });
//     return steps.result();
//
// Arguments are worked out also for a call that is skipped, and pauses always elapse.
class Steps
{
public:
    explicit Steps(u32 earlierResult = 0) : mResult(earlierResult) { }

    template<typename Call, typename... Arguments>
    Steps& then(Call call, Arguments... arguments)
    {
        if (mResult == 0)
            mResult = call(arguments...);
        return *this;
    }
    Steps& pause(int milliseconds)
    {
        RealTime::RT_sleepMS(milliseconds);
        return *this;
    }

    u32 result() const { return mResult; }
    bool hasFailed() const { return mResult != 0; }

private:
    u32 mResult;
};
