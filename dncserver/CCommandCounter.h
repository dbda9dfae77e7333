// Counts the commands of a server: all of them, and those of the last full minute and second.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QTimer>

#include <atomic>

struct SCommandCounts {
    u32 total = 0;
    u32 lastMinute = 0;
    u32 lastSecond = 0;
};

// Lives in the thread that counts; any other can read it.
class Z7_EXPORT CCommandCounter : public QObject
{
    Q_OBJECT

public:
    CCommandCounter();

    void count() { mTotal++; }
    SCommandCounts counts() const { return { mTotal, mMinute.commands, mSecond.commands }; }

signals:
    void minuteIsOver();

private:
    struct SPeriod {
        QTimer timer;
        u32 totalAtBegin = 0;
        std::atomic<u32> commands { 0 }; // of the period before
    };
    void start(SPeriod& period, int lengthMs);

    std::atomic<u32> mTotal { 0 };
    SPeriod mMinute;
    SPeriod mSecond;
};
