#include "COutcomeRelay.h"

CClientCallback COutcomeRelay::callbackFor(Completion completion, bool isBroadcast)
{
    const auto waiting = std::make_shared<SWaiting>(SWaiting { std::move(completion), isBroadcast });
    const std::lock_guard lock(mMutex);
    mWaiting[waiting.get()] = waiting;
    return { this, "1outcome(NZor7Comm::EZor7Error,CUdpDatagram*,void*)", waiting.get() };
}

void COutcomeRelay::outcome(NZor7Comm::EZor7Error aStatus, CUdpDatagram* apResp, void* apData)
{
    const std::lock_guard lock(mMutex);
    std::shared_ptr<SWaiting> waiting = mWaiting.at(apData);
    if (!waiting->isBroadcast || aStatus != NZor7Comm::E_NONE)
        mWaiting.erase(apData);
    post([waiting = std::move(waiting), aStatus, response = std::unique_ptr<CUdpDatagram>(apResp)] {
        waiting->completion(aStatus, response.get());
    });
}
