// The line from an emitter to the caller's slot.
//
// It is laid while the caller is still in its call and its target surely exists. Qt takes it away when the target is
// deleted, in whichever thread and at whichever moment; a pointer that is checked first and used then isn't that safe.
#pragma once

#include "CValueEmitter.h"

#include <QPointer>

#include <memory>

// Makes known to Qt what the library's signals carry from one thread to another.
void registerMetaTypes();

// Connects the one signal that the emitter's class has.
void connectEmitter(QObject& emitter, QObject* target, const char* slot, Qt::ConnectionType type);

template<class Emitter>
class CDelivery
{
public:
    CDelivery(QObject* target, const char* slot, Qt::ConnectionType type) : mTarget(target)
    {
        connectEmitter(*mpEmitter, target, slot, type);
    }

    bool doesTargetExist() const { return !mTarget.isNull(); }
    Emitter* operator->() const { return mpEmitter.get(); }

private:
    QPointer<QObject> mTarget;
    std::shared_ptr<Emitter> mpEmitter = std::make_shared<Emitter>();
};
