// An arrived Unix signal on its way through the event loop.
#pragma once

#include <QEvent>

class CDaemonControlEvent : public QEvent
{
public:
    static constexpr int cType = QEvent::User + 1;

    explicit CDaemonControlEvent(int signal) : QEvent(static_cast<Type>(cType)), mSignal(signal) { }
    int signal() const { return mSignal; }

private:
    const int mSignal;
};
