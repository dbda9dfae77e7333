// Whatever may wait for the controller is started here, so that the window never does: in another thread, one call
// after the other. As the last member of its owner it lets no call outlive the others.
#pragma once

#include <QThreadPool>

class CBackgroundCalls : public QThreadPool
{
public:
    CBackgroundCalls() { setMaxThreadCount(1); }
    ~CBackgroundCalls() override { clear(); } // the base class waits for the one that runs
};
