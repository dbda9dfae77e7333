// Lets tasks take turns at something that may last long. Not for the cyclic task: who has to wait, sleeps.
#pragma once

#include "realtime.h"

namespace RealTime {

// The turn lasts as long as the object. A task that is ended meanwhile gives the place free, too.
class Turn
{
public:
    explicit Turn(std::atomic<bool>& isTaken) : mIsTaken(isTaken)
    {
        constexpr int cPollTime = 10; // ms
        while (mIsTaken.exchange(true))
            RT_sleepMS(cPollTime);
    }
    ~Turn() { mIsTaken = false; }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

private:
    std::atomic<bool>& mIsTaken;
};

} // namespace RealTime
