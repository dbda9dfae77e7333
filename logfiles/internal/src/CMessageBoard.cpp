#include "CMessageBoard.h"

#include <memory>
#include <mutex>

namespace {

// Recursive, because an observer may post itself, or end its observation.
std::recursive_mutex mutex;
std::shared_ptr<const CMessageBoardHelper::Observer> currentObserver;

} // namespace

void CMessageBoard::post(const QString& text)
{
    const std::lock_guard lock(mutex);
    const auto observer = currentObserver; // stays alive when it replaces itself
    if (observer)
        (*observer)(text);
}

void CMessageBoard::setObserver(CMessageBoardHelper::Observer observer)
{
    const std::lock_guard lock(mutex);
    currentObserver = observer ? std::make_shared<const CMessageBoardHelper::Observer>(std::move(observer)) : nullptr;
}
