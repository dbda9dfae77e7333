// The address of a slot that wants the outcome of an order.
#pragma once

#include "z7Export.h"

#include <QByteArray>
#include <QDeadlineTimer>
#include <QMetaType>
#include <QPointer>

class Z7_EXPORT CClientCallback
{
public:
    CClientCallback() = default;
    // `slot` as SLOT() makes it. `data` comes back with the outcome and is never looked at.
    CClientCallback(QObject* target, const char* slot, void* data) : mTarget(target), mSlot(slot), mpData(data) { }

    bool doesTargetExist() const { return !mTarget.isNull(); }
    QObject* target() const { return mTarget; } // null once it is deleted
    const char* slot() const { return mSlot.constData(); }
    void* data() const { return mpData; }

    // For a caller that waits only so long. After that its command isn't sent again: it has been told of a failure,
    // and the command would undo what it does next.
    void setPatience(QDeadlineTimer end) { mPatience = end; }
    bool hasGivenUp() const { return mPatience.hasExpired(); }

private:
    QPointer<QObject> mTarget;
    QByteArray mSlot;
    void* mpData = nullptr;
    QDeadlineTimer mPatience { QDeadlineTimer::Forever };
};

Q_DECLARE_METATYPE(CClientCallback)
