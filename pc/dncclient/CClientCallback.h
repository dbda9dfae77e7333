// The address of a slot that wants the outcome of an order.
#pragma once

#include "z7Export.h"

#include <QByteArray>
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

private:
    QPointer<QObject> mTarget;
    QByteArray mSlot;
    void* mpData = nullptr;
};

Q_DECLARE_METATYPE(CClientCallback)
