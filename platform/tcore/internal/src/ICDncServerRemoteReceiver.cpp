#include "ICDncServerRemoteReceiver.h"

#include <QMap>
#include <QMutex>

namespace {

QMutex mutex;
QMap<unsigned short, ICDncServerRemoteReceiver*> startedReceivers; // the started ones, by port

class CSilentReceiver : public ICDncServerRemoteReceiver
{
public:
    explicit CSilentReceiver(unsigned short port) : mPort(port) { }

    ~CSilentReceiver() override
    {
        const QMutexLocker lock(&mutex);
        if (startedReceivers.value(mPort) == this)
            startedReceivers.remove(mPort);
    }

    void start() override
    {
        const QMutexLocker lock(&mutex);
        startedReceivers.insert(mPort, this);
    }

private:
    const unsigned short mPort;
};

} // namespace

ICDncServerRemoteReceiver* ICDncServerRemoteReceiver::create(unsigned short port)
{
    return new CSilentReceiver(port);
}

ICDncServerRemoteReceiver* ICDncServerRemoteReceiver::started(unsigned short port)
{
    const QMutexLocker lock(&mutex);
    return startedReceivers.value(port);
}
