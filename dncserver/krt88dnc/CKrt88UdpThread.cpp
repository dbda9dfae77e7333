#include "CKrt88UdpThread.h"

#include <QDeadlineTimer>

namespace {
constexpr int cStartLimitMs = 3000;
}

CKrt88UdpThread::CKrt88UdpThread(u16 port, ICLogfile* log) : mPort(port), mpLogfile(log), mClientLog(*log)
{
    logText(mpLogfile, eTraceDebugItems, tr("CKrt88UdpThread::constructor() :  Start."));
    const QMutexLocker lock(&mMutex);
    setObjectName("UDP");
    start(QThread::InheritPriority);

    const QDeadlineTimer limit(cStartLimitMs);
    while (!mpHandler && mStartCondition.wait(&mMutex, limit)) { }
    if (mpHandler) {
        logText(mpLogfile, eTraceSteps,
                tr("CKrt88UdpThread::constructor() : Udp thread is initialized -> leaving constructor."));
    } else {
        logText(mpLogfile, tr("CKrt88UdpThread::constructor() ERROR : Udp thread is not initialized within %1 ms !")
                               .arg(cStartLimitMs));
    }
}

CKrt88UdpThread::~CKrt88UdpThread()
{
    exit(0);
    wait();
}

void CKrt88UdpThread::run()
{
    QMutexLocker lock(&mMutex);
    setPriority(QThread::HighPriority);
    logText(mpLogfile, eTraceStart, tr("CKrt88UdpThread::run() I am the UDP receive thread !"));
    mpHandler = std::make_unique<CKrt88UdpHandler>(mPort, &mClientLog);
    connect(this, &CKrt88UdpThread::changeDncTrace, mpHandler.get(), &CKrt88UdpHandler::setDncTrace);
    mClientLog.startLimit();
    emit newPort(mpHandler->myPort());
    mStartCondition.wakeAll();
    lock.unlock();

    logText(mpLogfile, eTraceSteps, tr("CKrt88UdpThread::run() : Handler initialized. Starting event loop ..."));
    exec();

    lock.relock();
    logText(mpLogfile, eTraceDebugItems, tr("CUdpThread::run() Deleting Udp-Handler ..."));
    mpHandler.reset();
    logText(mpLogfile, eTraceStart, tr("CKrt88UdpThread::run() Finished !"));
}

int CKrt88UdpThread::initResult()
{
    const QMutexLocker lock(&mMutex);
    return mpHandler ? mpHandler->initResult() : 1;
}

QString CKrt88UdpThread::initError()
{
    const QMutexLocker lock(&mMutex);
    return mpHandler ? mpHandler->initError() : tr("Instance of udp handler is missing!");
}

bool CKrt88UdpThread::isListening()
{
    const QMutexLocker lock(&mMutex);
    return mpHandler && mpHandler->myPort() != 0;
}

SCommandCounts CKrt88UdpThread::statData()
{
    const QMutexLocker lock(&mMutex);
    return mpHandler ? mpHandler->statData() : SCommandCounts();
}
