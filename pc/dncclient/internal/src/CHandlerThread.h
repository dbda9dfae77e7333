// A thread with an event loop, and one handler that is made, used and deleted in it. Others reach it by posting.
#pragma once

#include "CTrace.h"

#include <QSemaphore>
#include <QThread>

#include <memory>
#include <mutex>

template<class Thread, class Handler>
class CHandlerThread : public Thread
{
public:
    // Calls `function(handler)` in the thread. What is posted before the handler is ready waits for it.
    template<class Function>
    void post(Function function)
    {
        QMetaObject::invokeMethod(
            &mInbox, [this, function = std::move(function)]() mutable { function(*mpHandler); }, Qt::QueuedConnection);
    }

protected:
    // What the log calls the object, the thread, and the handler.
    struct SNames {
        const char* object;
        const char* thread;
        const char* handler;
    };

    CHandlerThread(const SNames& names, ICLogfile* log) : mTrace(log, names.object), mNames(names)
    {
        mTrace(eTraceDebugItems, "%1::constructor() :  Start.", mNames.object);
        this->setObjectName(mNames.thread);
        mInbox.moveToThread(this);
    }

    virtual Handler* createHandler() = 0; // in the thread

    // For the constructor and the destructor of the class that has what the handler uses.
    void startHandler()
    {
        constexpr int cLimitMs = 3000;
        this->start(QThread::InheritPriority);
        if (mReady.tryAcquire(1, cLimitMs))
            mTrace(eTraceSteps, "%1::constructor() : %2 is initialized -> leaving constructor.", mNames.object,
                   mNames.handler);
        else
            mTrace.always("%1::constructor() ERROR : %2 is not initialized within %3 ms !", mNames.object,
                          mNames.handler, cLimitMs);
    }

    void stopHandler()
    {
        this->exit(0);
        this->wait();
        const std::lock_guard lock(mBlockingMutex); // a call that still waits ends by its own time-out
        mTrace(eTraceDebugItems, "%1::destructor() :  Exit.", mNames.object);
    }

    const CTrace mTrace;
    std::mutex mBlockingMutex; // held for the whole of a blocking call

private:
    void run() override
    {
        mTrace(eTraceDebugItems, "%1::run() :  Start.", mNames.thread);
        mpHandler.reset(createHandler());
        mReady.release();
        mTrace(eTraceDebugItems, "%1::run() : Handler initialized. Starting event loop ...", mNames.thread);
        this->exec();
        mpHandler.reset();
        mTrace(eTraceSteps, "%1::run() : Event loop finisched. Leaving Thread context.", mNames.thread);
    }

    const SNames mNames;
    QSemaphore mReady;
    QObject mInbox;
    std::unique_ptr<Handler> mpHandler;
};
