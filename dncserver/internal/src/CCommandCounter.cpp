#include "CCommandCounter.h"

CCommandCounter::CCommandCounter()
{
    start(mSecond, 1000);
    start(mMinute, 60000);
    connect(&mMinute.timer, &QTimer::timeout, this, &CCommandCounter::minuteIsOver);
}

void CCommandCounter::start(SPeriod& period, int lengthMs)
{
    connect(&period.timer, &QTimer::timeout, this, [this, &period] {
        period.commands = mTotal - period.totalAtBegin;
        period.totalAtBegin = mTotal;
    });
    period.timer.start(lengthMs);
}
