// Takes the outcomes of non-blocking commands from the UDP thread to the thread of the client.
//
// Everything on that way has an owner, so nothing is left behind when the client is deleted with requests under way.
#pragma once

#include "ICClientOrder.h"

#include <functional>
#include <map>
#include <memory>
#include <mutex>

// Has to be moved to the UDP thread.
class COutcomeRelay : public QObject
{
    Q_OBJECT

public:
    // There is a response only with E_NONE.
    using Completion = std::function<void(NZor7Comm::EZor7Error status, const CUdpDatagram* response)>;

    // From any thread: the callback for one order, whose outcomes then reach the completion.
    CClientCallback callbackFor(Completion completion, bool isBroadcast);

    // Runs the function in the client's thread, after the present call has returned.
    template<class Function>
    void post(Function function)
    {
        QMetaObject::invokeMethod(&mClientSide, std::move(function), Qt::QueuedConnection);
    }

private slots:
    void outcome(NZor7Comm::EZor7Error aStatus, CUdpDatagram* apResp, void* apData);

private:
    struct SWaiting {
        Completion completion;
        bool isBroadcast;
    };

    QObject mClientSide; // no child, so it stays in the thread that made the relay
    std::mutex mMutex;
    std::map<void*, std::shared_ptr<SWaiting>> mWaiting; // by their own address, which is the data of their callback
};
