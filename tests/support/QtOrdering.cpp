// Tells ThreadSanitizer how Qt orders threads. Qt isn't compiled for it and waits on futexes, so without this all data
// behind a QMutex or in a posted call would be reported. cmake/threads.cmake leads our calls of these functions here.
//
// Each posted call is ordered by itself, events for each receiver. Queued signals share one mark, since only Qt knows
// where they go: that is more order than there is, so a race between two threads that emit all the time may go unseen.
#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QMutex>
#include <QSemaphore>
#include <QThread>
#include <QThreadPool>
#include <QVariant>
#include <QWaitCondition>

#include <sanitizer/tsan_interface.h>
#include <utility>

// Declares the function that the linker puts in the place of this symbol, and begins its definition.
#define Z7_WRAP(symbol, ...)                              \
    Q_DECL_EXPORT __VA_ARGS__ __asm__("__wrap_" #symbol); \
    __VA_ARGS__

namespace {

char anySignal, anyJob; // only their addresses count

bool beforeEvent(void** receiverAndEvent)
{
    __tsan_acquire(receiverAndEvent[0]);
    if (static_cast<QEvent*>(receiverAndEvent[1])->type() == QEvent::MetaCall)
        __tsan_acquire(&anySignal);
    return false; // it is delivered as usual
}
const bool isRegistered = QInternal::registerCallback(QInternal::EventNotifyCallback, beforeEvent);

// Stands for a posted function, which either of the two threads may be the last to let go of.
class PostedCall : public QtPrivate::QSlotObjectBase
{
public:
    explicit PostedCall(QSlotObjectBase* function) : QSlotObjectBase(perform), mpFunction(function) { }

private:
    static void perform(int what, QSlotObjectBase* base, QObject* receiver, void** arguments, bool*)
    {
        __tsan_acquire(base);
        const auto self = static_cast<PostedCall*>(base);
        if (what == Call) {
            self->mpFunction->call(receiver, arguments);
            __tsan_release(base);
        } else if (what == Destroy) {
            self->mpFunction->destroyIfLastRef();
            delete self;
        }
    }

    QSlotObjectBase* const mpFunction;
};

bool acquiredIf(bool success, void* mark)
{
    if (success)
        __tsan_acquire(mark);
    return success;
}

} // namespace

// --- Locks ---

Z7_WRAP(_ZN6QMutex4lockEv, void lock(QMutex* mutex))
{
    mutex->lock();
    __tsan_acquire(mutex);
}

Z7_WRAP(_ZN6QMutex6unlockEv, void unlock(QMutex* mutex))
{
    __tsan_release(mutex);
    mutex->unlock();
}

Z7_WRAP(_ZN14QWaitCondition4waitEP6QMutex14QDeadlineTimer,
        bool await(QWaitCondition* condition, QMutex* mutex, QDeadlineTimer deadline))
{
    __tsan_release(mutex);
    const bool isWoken = condition->wait(mutex, deadline);
    __tsan_acquire(mutex);
    return isWoken;
}

Z7_WRAP(_ZN10QSemaphore7releaseEi, void release(QSemaphore* semaphore, int count))
{
    __tsan_release(semaphore);
    semaphore->release(count);
}

Z7_WRAP(_ZN10QSemaphore10tryAcquireEii, bool tryAcquire(QSemaphore* semaphore, int count, int timeoutMs))
{
    return acquiredIf(semaphore->tryAcquire(count, timeoutMs), semaphore);
}

// --- Threads ---

Z7_WRAP(_ZN7QThread5startENS_8PriorityE, void start(QThread* thread, QThread::Priority priority))
{
    static const char* const cIsWatched = "endIsMarked";
    if (!thread->property(cIsWatched).isValid()) {
        thread->setProperty(cIsWatched, true);
        QObject::connect(thread, &QThread::finished, [thread] { __tsan_release(thread); }); // in the thread itself
    }
    thread->start(priority);
}

Z7_WRAP(_ZN7QThread4waitE14QDeadlineTimer, bool joinUntil(QThread* thread, QDeadlineTimer deadline))
{
    return acquiredIf(thread->wait(deadline), thread);
}

Z7_WRAP(_ZN7QThread4waitEm, bool joinWithin(QThread* thread, unsigned long timeoutMs))
{
    return acquiredIf(thread->wait(timeoutMs), thread);
}

Z7_WRAP(_ZN11QThreadPool5startESt8functionIFvvEEi,
        void startJob(QThreadPool* pool, std::function<void()> job, int priority))
{
    std::function<void()> ordered = [pool, job = std::move(job)]() mutable {
        __tsan_acquire(&anyJob);
        std::exchange(job, {})();
        __tsan_release(pool);
    };
    __tsan_release(&anyJob);
    pool->start(std::move(ordered), priority);
}

Z7_WRAP(_ZN11QThreadPoolD1Ev, void endPool(QThreadPool* pool))
{
    pool->QThreadPool::~QThreadPool();
    __tsan_acquire(pool);
}

Z7_WRAP(_ZN11QThreadPoolD2Ev, void endDerivedPool(QThreadPool* pool))
{
    endPool(pool);
}

// --- Event queues ---

Z7_WRAP(_ZN16QCoreApplication9postEventEP7QObjectP6QEventi, void post(QObject* receiver, QEvent* event, int priority))
{
    __tsan_release(receiver);
    QCoreApplication::postEvent(receiver, event, priority);
}

Z7_WRAP(_ZN11QMetaObject8activateEP7QObjectPKS_iPPv,
        void activate(QObject* sender, const QMetaObject* type, int signal, void** arguments))
{
    __tsan_release(&anySignal);
    QMetaObject::activate(sender, type, signal, arguments);
}

#define Z7_INVOKE _ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv
bool privateInvoke(QObject*, void*, Qt::ConnectionType, void*) __asm__(QT_STRINGIFY(Z7_INVOKE));

Z7_WRAP(_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv,
        bool invoke(QObject* receiver, QtPrivate::QSlotObjectBase* function, Qt::ConnectionType type, void* result))
{
    PostedCall* const call = new PostedCall(function);
    __tsan_release(call);
    if (type != Qt::BlockingQueuedConnection)
        return privateInvoke(receiver, call, type, result);
    call->ref(); // so that it ends here, after the call
    const bool isInvoked = privateInvoke(receiver, call, type, result);
    call->destroyIfLastRef();
    return isInvoked;
}
