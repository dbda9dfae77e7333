// A thread that does one thing again and again, until it is stopped or the thing throws.
#pragma once

#include "Report.h"

#include <functional>
#include <thread>

class Repeater
{
public:
    // The step is given the number of those before it.
    explicit Repeater(std::function<void(int)> step) : mStep(std::move(step)) { }
    ~Repeater() { stop(); }

    int stop() // after the running step; answers how many there were
    {
        mIsOver = true;
        if (mThread.joinable())
            mThread.join();
        return mSteps;
    }

private:
    void run()
    try {
        for (; !mIsOver; ++mSteps)
            mStep(mSteps);
    } catch (const std::exception& error) {
        Report::complain(error.what());
    }

    const std::function<void(int)> mStep;
    int mSteps = 0;
    std::atomic<bool> mIsOver { false };
    std::thread mThread { &Repeater::run, this };
};

// Ends the work of a repeater.
[[noreturn]] inline void giveUp(const QString& why)
{
    throw std::runtime_error(why.toStdString());
}
