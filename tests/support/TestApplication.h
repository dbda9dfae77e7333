// The Qt application of a test, and the wait for what comes through its event loop.
#pragma once

#include "Eventually.h"

#include <QCoreApplication>

class TestApplication
{
    int mArgc = 1;
    char mName[5] = "test";
    char* mArgv[2] = { mName, nullptr };
    QCoreApplication mApplication { mArgc, mArgv };
};

// As eventually(), but the event loop runs meanwhile.
template<class Condition>
bool soon(Condition condition)
{
    return eventually([&] {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCoreApplication::processEvents();
        return condition();
    });
}
