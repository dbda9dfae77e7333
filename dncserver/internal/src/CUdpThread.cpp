#include "CUdpThread.h"

#include "CDatagramLog.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "ICOrderList.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

using namespace NDncServer;

namespace {
constexpr int cStartLimitMs = 3000;
constexpr int cStopLimitMs = 2000;
} // namespace

CUdpThread::CUdpThread(const SUdpConfig& config, int bufferSize, ICLogfile* log, ICCmdExecFactory* factory)
    : mConfig(config),
      mBufferSize(bufferSize),
      mpLogfile(log),
      mpClientLog(log ? std::make_unique<CDatagramLog>(*log) : nullptr),
      mpFactory(factory)
{
    logText(mpLogfile, eTraceDebugItems, QStringLiteral("CUdpThread::constructor() :  Start."));
    QMutexLocker lock(&mMutex);
    setObjectName("UDP");
    start(QThread::InheritPriority);

    const QDeadlineTimer limit(cStartLimitMs);
    while (!mStarted && mStartCondition.wait(&mMutex, limit)) { }
    if (mStarted) {
        logText(mpLogfile, eTraceSteps,
                tr("CUdpThread::constructor() : Udp thread is initialized -> leaving constructor."));
    } else {
        logText(
            mpLogfile,
            tr("CUdpThread::constructor() ERROR : Udp thread is not initialized within %1 ms !").arg(cStartLimitMs));
    }
}

CUdpThread::~CUdpThread()
{
    if (isRunning())
        stop();
    else
        logText(mpLogfile, eTraceStart, tr("CUdpThread::destructor() : Thread is not running. Leaving destructor ..."));
}

void CUdpThread::stop()
{
    logText(mpLogfile, eTraceStart, tr("CUdpThread::destructor() : Thread is running. I will try to exit it now ..."));
    exit(0);
    if (wait(cStopLimitMs)) {
        logText(mpLogfile, eTraceSteps, tr("CUdpThread::destructor() :  Thread is finished. Leaving destructor ..."));
        return;
    }
    logText(mpLogfile, tr("CUdpThread::destructor() ERROR : Udp thread is not finished within %1 ms! I will terminate "
                          "it now ...")
                           .arg(cStopLimitMs));
    terminate();
    if (wait(cStopLimitMs)) {
        logText(mpLogfile, tr("CUdpThread::destructor() : Udp thread is terminated now. Leaving destructor ..."));
    } else {
        logText(mpLogfile, tr("CUdpThread::destructor() ERROR : Udp thread is not terminated within %1 ms! I will give "
                              "up.")
                               .arg(cStopLimitMs));
    }
}

void CUdpThread::run()
{
    {
        const QMutexLocker lock(&mMutex);
        setPriority(QThread::HighestPriority);
        logText(mpLogfile, eTraceStart,
                tr("CUdpThread::run() I am the UDP receive thread ! PID = %1").arg(QCoreApplication::applicationPid()));
        createComponents();
        if (mpClientLog)
            mpClientLog->startLimit();
        emit newPort(mpHandler->myPort());
        mStarted = true;
        mStartCondition.wakeAll();
    }

    logText(mpLogfile, eTraceSteps, tr("CUdpThread::run() : Handler initialized. Starting event loop ..."));
    exec();
    logText(mpLogfile, eTraceSteps, tr("CUdpThread::run() : Event loop was finished. Deleting thread components ..."));

    {
        const QMutexLocker lock(&mMutex);
        deleteComponents();
    }
    logText(mpLogfile, eTraceStart, tr("CUdpThread::run() Finished !"));
}

void CUdpThread::createComponents()
{
    mpExecuter = mpFactory->create(mpClientLog.get(), mConfig);
    mpOrderList = ICOrderList::createOrderList(mBufferSize, mConfig.acknTimeoutMs, mpClientLog.get());
    mpHandler = ICUdpHandler::createUdpHandler(mConfig, mpOrderList, mpClientLog.get());
    if (!mpExecuter)
        return; // reported by initResult()

    connect(mpExecuter, &ICCmdExecuter::responseAvailable, mpOrderList, &ICOrderList::newResponse,
            Qt::DirectConnection);
    connect(mpExecuter, &ICCmdExecuter::cmdIsPending, mpHandler, &ICUdpHandler::sendCmdAckn, Qt::DirectConnection);
    connect(mpExecuter, &ICCmdExecuter::cmdIsIgnored, mpOrderList, &ICOrderList::delOrder, Qt::DirectConnection);
    connect(mpExecuter, &ICCmdExecuter::newClientCnt, this, &CUdpThread::newClientCnt, Qt::DirectConnection);
    connect(mpOrderList, &ICOrderList::executeCmd, mpExecuter, &ICCmdExecuter::executeCmd, Qt::DirectConnection);
    connect(mpOrderList, &ICOrderList::removePendingCommand, mpExecuter, &ICCmdExecuter::removePendingCommand,
            Qt::DirectConnection);
}

// In this order: the executer may hold pointers to the commands of the orders.
void CUdpThread::deleteComponents()
{
    logText(mpLogfile, eTraceDebugItems, tr("CUdpThread::run() Deleting Udp-Handler ..."));
    delete mpHandler;
    mpHandler = nullptr;
    logText(mpLogfile, eTraceDebugItems, tr("CUdpThread::run() Deleting OrderList ..."));
    delete mpOrderList;
    mpOrderList = nullptr;
    logText(mpLogfile, eTraceDebugItems, tr("CUdpThread::run() Deleting Cmd-Executer ..."));
    delete mpExecuter;
    mpExecuter = nullptr;
}

bool CUdpThread::isListening()
{
    const QMutexLocker lock(&mMutex);
    return mpHandler && mpHandler->myPort() != 0;
}

int CUdpThread::initResult()
{
    const QMutexLocker lock(&mMutex);
    if (!mpExecuter)
        return 1;
    const int result = mpExecuter->initResult();
    return result == 0 && mpHandler->myPort() == 0 ? 1 : result;
}

QString CUdpThread::initError()
{
    const QMutexLocker lock(&mMutex);
    if (!mpExecuter)
        return tr("Instance of command executer is missing!");
    if (mpExecuter->initResult() == 0 && mpHandler->myPort() == 0) {
        return fill(tr("Cannot receive commands on UDP port 0x%1: %2"), hex(mConfig.port, 4), mpHandler->portError());
    }
    return mpExecuter->initError();
}

void CUdpThread::statData(ICUdpHandler::SStatData& data)
{
    const QMutexLocker lock(&mMutex);
    if (mpHandler)
        mpHandler->statData(data);
}

void CUdpThread::setDncTrace(bool aEnabled)
{
    const QMutexLocker lock(&mMutex);
    if (mpExecuter)
        mpExecuter->setDncTrace(aEnabled);
}
