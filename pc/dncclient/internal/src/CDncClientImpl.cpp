#include "CDncClientImpl.h"

#include "CPath.h"
#include "ICXmlSettings.h"

#include <algorithm>

using namespace NZor7Comm;

namespace {

constexpr char cPingRequest[] = "%1 : CommAddr = (%2:0x%3), timeout = %4";
constexpr char cFailedOutcome[] = "%1 : CallBack status parameter = %2.";
constexpr char cFailedExchange[] = "%1 : mpUdpThread->execBlocking() returns status %2.";
constexpr char cTargetIsGone[] = "%1 : CallBack Target does not exist anymore !";
constexpr char cPingTargetIsGone[] = "%1 : CallBack target does not exist anymore !";

// Never the one that lasts for ever.
QDeadlineTimer deadlineIn(int timeoutMs)
{
    return QDeadlineTimer(qMax(timeoutMs, 0), Qt::PreciseTimer);
}

int copyTo(void* buffer, int bufferSize, const QByteArray& value)
{
    const int count = qBound(0, bufferSize, value.size());
    std::copy_n(value.constData(), count, static_cast<char*>(buffer));
    return count;
}

} // namespace

ICDncClient* ICDncClient::createClient(ICLogfile* apLogfile)
{
    return new CDncClientImpl(apLogfile);
}

CDncClientImpl::CDncClientImpl(ICLogfile* apLogfile) : mTrace(apLogfile, "CDncClientImpl")
{
    loadSettings();
    registerMetaTypes();
    mpUdpThread.reset(ICClientUdpThread::createThread(mUdpConfig, mOrderConfig, apLogfile));
    mRelay.moveToThread(mpUdpThread.get());
}

// Missing keys are added with their defaults, so that the file shows what can be set.
void CDncClientImpl::loadSettings()
{
    const std::unique_ptr<ICXmlSettings> settings(
        ICXmlSettings::createXmlSettings(CPath::configPath(true) + "dncClient.xml", "1.0"));
    settings->getValue("UDP", "Port", mUdpConfig.port);
    settings->setValue("UDP", "Port", mUdpConfig.port, false, true);

    int maxBufferLen = CUdpDatagram::maxSendUdpBufferLen();
    const struct {
        const char* group;
        const char* key;
        int& value;
    } numbers[] = {
        { "UDP", "MaxBufferLen", maxBufferLen },
        { "Repeats", "MaxCmdRepeat", mUdpConfig.maxCmdRepeat },
        { "Repeats", "MaxNackRepeat", mUdpConfig.maxNackRepeat },
        { "Timing", "AcknTimeoutMs", mOrderConfig.acknTimeoutMs },
        { "Timing", "DefExecTimeoutMs", mOrderConfig.defExecTimeoutMs },
        { "Timing", "NackWaitTimeMs", mOrderConfig.nackWaitTimeMs },
    };
    for (const auto& number : numbers) {
        settings->getValue(number.group, number.key, number.value);
        settings->setValue(number.group, number.key, number.value, false); // saved when the settings are deleted
    }
    CUdpDatagram::setMaxSendUdpBufferLen(maxBufferLen);
}

void CDncClientImpl::traceRequest(const char* operation, const char* objectLabel, const SServer& server,
                                  const SObject& object, int size, int timeoutMs) const
{
    if (!mTrace.wants(cTraceRequests))
        return;
    const QString what = object.name ? fill("Object = \"%1\"", *object.name) : objectLabel + toText(object.index);
    mTrace.always("%1 : Addr = (serial %2, subId %3), CommAddr = (%4:%5), %6, SubIndex = %7, size = %8, IntegrityCheck "
                  "= %9, timeout = %10",
                  operation, object.address.serial(), object.address.subId(), server.host, server.port, what,
                  object.subIndex, size, trueOrFalse(server.integrityCheck), timeoutMs);
}

void CDncClientImpl::traceWriteRead(const char* form, const SServer& server, const SObject& written, int size,
                                    const SObject& read, int sizeWanted, int timeoutMs) const
{
    mTrace(cTraceRequests,
           "CDncClientImpl::setAndGetArrayValuesByIndex(%1) : Addr = (serial %2, subId %3), CommAddr = (%4:%5), Write "
           "( Object = %6, SubIndex = %7, Size = %8) , Read (Object = %9, SubIndex = %10, Size = %11) , IntegrityCheck "
           "= %12, timeout = %13",
           form, written.address.serial(), written.address.subId(), server.host, server.port, written.index,
           written.subIndex, size, read.index, read.subIndex, sizeWanted, trueOrFalse(server.integrityCheck),
           timeoutMs);
}

// ---- Non-blocking. The caller's slot may delete the client, so delivering is the last that a completion does. ----

void CDncClientImpl::send(const SServer& server, std::unique_ptr<CUdpDatagram> command, int timeoutMs,
                          COutcomeRelay::Completion completion, bool isBroadcast)
{
    mpUdpThread->execNonBlocking(server.host, server.port, command.release(),
                                 mRelay.callbackFor(std::move(completion), isBroadcast), isBroadcast,
                                 server.integrityCheck, timeoutMs);
}

void CDncClientImpl::sendStep(const SRunningTransfer& running, std::unique_ptr<CUdpDatagram> command, int timeoutMs)
{
    send(running.server, std::move(command), timeoutMs,
         [=](EZor7Error status, const CUdpDatagram* response) { stepCompleted(running, status, response); });
}

void CDncClientImpl::stepCompleted(const SRunningTransfer& running, EZor7Error status, const CUdpDatagram* response)
{
    CTransfer& transfer = *running.transfer;
    if (status != E_NONE) {
        mTrace(cTraceRequests, cFailedOutcome, transfer.operation, status);
        transfer.status = status;
        return running.deliver();
    }
    if (!transfer.take(response))
        return running.deliver();

    const int timeLeftMs = int(running.deadline.remainingTime());
    if (timeLeftMs < 1) {
        transfer.status = E_CLIENT_TIMEOUT;
        return running.deliver();
    }
    std::unique_ptr<CUdpDatagram> command = transfer.nextCommand();
    mTrace(eTraceClient, running.stepText, transfer.operation, transfer.object.subIndex, transfer.stepSize, timeLeftMs);
    sendStep(running, std::move(command), timeLeftMs);
}

void CDncClientImpl::startRead(const char* operation, const SServer& server, const SObject& object, int sizeWanted,
                               QObject* target, const char* slot, int timeoutMs)
{
    traceRequest(operation, "Object = ", server, object, sizeWanted, timeoutMs);
    const auto transfer =
        std::make_shared<CRead>(mTrace, "CDncClientImpl::getArrayValue(non blocking)", object, sizeWanted);
    const CDelivery<CArrayValueEmitter> delivery(target, slot, Qt::AutoConnection);
    const auto deliver = [=] {
        if (!delivery.doesTargetExist())
            return mTrace.always(cTargetIsGone, transfer->operation);
        emit delivery->valueAvailabe(transfer->status, transfer->value.value_or(QByteArray()), transfer->object.index);
    };
    sendStep({ transfer, server, deadlineIn(timeoutMs), "%1 : SubIndex = %2, sizeWanted = %3, timeout = %4", deliver },
             transfer->nextCommand(), timeoutMs);
}

void CDncClientImpl::startWrite(const char* operation, const SServer& server, const SObject& object,
                                const QByteArray& data, QObject* target, const char* slot, int timeoutMs)
{
    traceRequest(operation, "Object = ", server, object, data.size(), timeoutMs);
    const auto transfer = std::make_shared<CWrite>(mTrace, "CDncClientImpl::setArrayValue(non blocking)", object, data);
    const CDelivery<CStatusEmitter> delivery(target, slot, Qt::AutoConnection);
    const auto deliver = [=] {
        if (!delivery.doesTargetExist())
            return mTrace.always(cTargetIsGone, transfer->operation);
        emit delivery->statusAvailabe(transfer->status, transfer->object.index);
    };
    sendStep({ transfer, server, deadlineIn(timeoutMs), "%1 : SubIndex = %2, size = %3, timeout = %4", deliver },
             transfer->nextCommand(), timeoutMs);
}

void CDncClientImpl::pingBroadcast(const QHostAddress& host, quint16 port, QObject* target, const char* slot,
                                   int timeoutMs)
{
    constexpr const char* cOperation = "CDncClientImpl::pingBroadcast(nonBlocking)";
    mTrace(cTraceRequests, cPingRequest, cOperation, host, SPortText { port }, timeoutMs);
    const CDelivery<CPingResultListEmitter> delivery(target, slot, Qt::AutoConnection);
    const auto collect = [=, results = QList<CPingResult>()](EZor7Error status, const CUdpDatagram* response) mutable {
        if (status == E_NONE) {
            if (const auto result = evalPingResponse(mTrace, cOperation, response, true))
                results += *result;
            return;
        }
        if (status == E_CLIENT_TIMEOUT) { // how every broadcast ends
            mTrace(cTraceRequests, "%1 : Command is finished. %2 Response telegram(s) are received.", cOperation,
                   results.size());
            status = E_NONE;
        } else {
            mTrace(cTraceRequests, cFailedOutcome, cOperation, status);
            results.clear();
        }
        if (!delivery.doesTargetExist())
            return mTrace.always(cPingTargetIsGone, cOperation);
        emit delivery->statusAvailabe(status, results);
    };
    send({ host, port, false }, pingCommand(0), timeoutMs, collect, true);
}

void CDncClientImpl::ping(const QHostAddress& host, quint16 port, quint16 deviceOffset, QObject* target,
                          const char* slot, int timeoutMs)
{
    constexpr const char* cOperation = "CDncClientImpl::ping(nonBlocking)";
    mTrace(cTraceRequests, cPingRequest, cOperation, host, SPortText { port }, timeoutMs);
    const CDelivery<CPingResultEmitter> delivery(target, slot, Qt::AutoConnection);
    const auto complete = [=](EZor7Error status, const CUdpDatagram* response) {
        std::optional<CPingResult> result;
        if (status == E_NONE) {
            result = evalPingResponse(mTrace, cOperation, response, false);
            status = result ? E_NONE : E_CLIENT_REC_ERROR;
        }
        if (!delivery.doesTargetExist())
            return mTrace.always(cPingTargetIsGone, cOperation);
        emit delivery->statusAvailabe(status, result.value_or(CPingResult()));
    };
    send({ host, port, false }, pingCommand(deviceOffset), timeoutMs, complete);
}

void CDncClientImpl::getArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                         const QString& name, int subIndex, int sizeWanted, QObject* target,
                                         const char* slot, bool integrityCheck, int timeoutMs)
{
    startRead("CDncClientImpl::getArrayValueByName(nonBlocking)", { host, port, integrityCheck },
              { address, name, 0, subIndex }, sizeWanted, target, slot, timeoutMs);
}

void CDncClientImpl::getArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                          quint32 index, int subIndex, int sizeWanted, QObject* target,
                                          const char* slot, bool integrityCheck, int timeoutMs)
{
    startRead("CDncClientImpl::getArrayValueByIndex(nonBlocking)", { host, port, integrityCheck },
              { address, {}, index, subIndex }, sizeWanted, target, slot, timeoutMs);
}

void CDncClientImpl::setArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                         const QString& name, int subIndex, const QByteArray& data, QObject* target,
                                         const char* slot, bool integrityCheck, int timeoutMs)
{
    startWrite("CDncClientImpl::setArrayValueByName(nonBlocking)", { host, port, integrityCheck },
               { address, name, 0, subIndex }, data, target, slot, timeoutMs);
}

void CDncClientImpl::setArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                          quint32 index, int subIndex, const QByteArray& data, QObject* target,
                                          const char* slot, bool integrityCheck, int timeoutMs)
{
    startWrite("CDncClientImpl::setArrayValueByIndex(nonBlocking)", { host, port, integrityCheck },
               { address, {}, index, subIndex }, data, target, slot, timeoutMs);
}

void CDncClientImpl::setAndGetArrayValuesByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                 quint16 port, quint32 wIndex, int wSubIndex, const QByteArray& wData,
                                                 quint32 rIndex, int rSubIndex, int rSizeWanted, QObject* target,
                                                 const char* slot, bool integrityCheck, int timeoutMs)
{
    constexpr const char* cOperation = "setAndGetArrayValues(non blocking)";
    const SServer server = { host, port, integrityCheck };
    const SObject toWrite = { address, {}, wIndex, wSubIndex };
    const SObject toRead = { address, {}, rIndex, rSubIndex };
    traceWriteRead("nonBlocking", server, toWrite, wData.size(), toRead, rSizeWanted, timeoutMs);

    const CDelivery<CWRObjResultEmitter> delivery(target, slot, Qt::AutoConnection);
    const auto complete = [=](EZor7Error status, const CUdpDatagram* response) {
        SWriteReadResult result(status);
        if (status == E_NONE)
            result = evalWriteReadResponse(mTrace, cOperation, response);
        else
            mTrace(cTraceRequests, cFailedOutcome, cOperation, status);
        if (!delivery.doesTargetExist())
            return mTrace.always(cTargetIsGone, cOperation);
        emit delivery->resultAvailabe(result.status, result.wStatus, result.rStatus,
                                      result.rData.value_or(QByteArray()));
    };
    if (auto command = writeReadCommand(toWrite, wData, toRead, rSizeWanted))
        send(server, std::move(command), timeoutMs, complete);
    else
        mRelay.post([complete] { complete(E_SERVER_CMD_SIZE, nullptr); });
}

// ---- Blocking ----

EZor7Error CDncClientImpl::exchange(const SServer& server, std::unique_ptr<CUdpDatagram> command, int timeoutMs,
                                    std::unique_ptr<CUdpDatagram>& response)
{
    CUdpDatagram* answer = nullptr;
    const EZor7Error status = mpUdpThread->execBlocking(server.host, server.port, command.release(), &answer,
                                                        server.integrityCheck, timeoutMs);
    response.reset(answer);
    return status;
}

void CDncClientImpl::carryOut(CTransfer& transfer, const SServer& server, const char* stepText, int timeoutMs)
{
    const QDeadlineTimer deadline = deadlineIn(timeoutMs);
    std::unique_ptr<CUdpDatagram> response;
    int step = 0;
    do {
        std::unique_ptr<CUdpDatagram> command = transfer.nextCommand();
        const int timeLeftMs = int(deadline.remainingTime());
        mTrace(eTraceClient, stepText, transfer.operation, ++step, transfer.object.subIndex, transfer.stepSize,
               timeLeftMs);
        transfer.status =
            timeLeftMs < 1 ? E_CLIENT_TIMEOUT : exchange(server, std::move(command), timeLeftMs, response);
        if (transfer.status != E_NONE)
            return mTrace(cTraceRequests, cFailedExchange, transfer.operation, transfer.status);
    } while (transfer.take(response.get()));
}

EZor7Error CDncClientImpl::read(const char* operation, const SServer& server, SObject& object, int sizeWanted,
                                int timeoutMs, QByteArray& value)
{
    traceRequest(operation, "ObjectIndex = ", server, object, sizeWanted, timeoutMs);
    CRead transfer(mTrace, operation, object, sizeWanted);
    carryOut(transfer, server, "%1 : %2. DNC cmd : SubIndex = %3, sizeWanted = %4, timeout = %5", timeoutMs);
    object = transfer.object;
    if (transfer.value)
        value = *transfer.value;
    mTrace(cTraceRequests, "%1 : Status = %2, %3 Bytes of data are read.", operation, transfer.status, value.size());
    return transfer.status;
}

EZor7Error CDncClientImpl::write(const char* operation, const SServer& server, SObject& object, const QByteArray& data,
                                 int timeoutMs)
{
    traceRequest(operation, "ObjIndex= ", server, object, data.size(), timeoutMs);
    CWrite transfer(mTrace, operation, object, data);
    carryOut(transfer, server, "%1 : %2. DNC cmd : SubIndex = %3, data size = %4, timeout = %5", timeoutMs);
    object = transfer.object;
    mTrace(cTraceRequests, "%1 : Status = %2.", operation, transfer.status);
    return transfer.status;
}

EZor7Error CDncClientImpl::ping(const QHostAddress& host, quint16 port, quint16 deviceOffset, CPingResult& result,
                                int timeoutMs)
{
    constexpr const char* cOperation = "CDncClientImpl::ping(Blocking)";
    mTrace(cTraceRequests, cPingRequest, cOperation, host, SPortText { port }, timeoutMs);
    std::unique_ptr<CUdpDatagram> response;
    const EZor7Error status = exchange({ host, port, false }, pingCommand(deviceOffset), timeoutMs, response);
    if (status != E_NONE)
        return status;
    const std::optional<CPingResult> answer = evalPingResponse(mTrace, cOperation, response.get(), false);
    if (!answer)
        return E_CLIENT_REC_ERROR;
    result = *answer;
    return E_NONE;
}

EZor7Error CDncClientImpl::getArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                               const QString& name, int subIndex, int sizeWanted, bool integrityCheck,
                                               int timeoutMs, QByteArray& value, quint32& index)
{
    SObject object = { address, name, index, subIndex };
    const EZor7Error status = read("CDncClientImpl::getArrayValueByName(blocking)", { host, port, integrityCheck },
                                   object, sizeWanted, timeoutMs, value);
    index = object.index;
    return status;
}

EZor7Error CDncClientImpl::getArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                quint16 port, quint32 index, int subIndex, int sizeWanted,
                                                bool integrityCheck, int timeoutMs, QByteArray& value)
{
    SObject object = { address, {}, index, subIndex };
    return read("CDncClientImpl::getArrayValueByIndex(blocking)", { host, port, integrityCheck }, object, sizeWanted,
                timeoutMs, value);
}

EZor7Error CDncClientImpl::setArrayValueByName(const CSubDeviceAddress& address, const QHostAddress& host, quint16 port,
                                               const QString& name, int subIndex, const QByteArray& data,
                                               bool integrityCheck, int timeoutMs, quint32& index)
{
    SObject object = { address, name, index, subIndex };
    const EZor7Error status =
        write("CDncClientImpl::setArrayValueByName(blocking)", { host, port, integrityCheck }, object, data, timeoutMs);
    index = object.index;
    return status;
}

EZor7Error CDncClientImpl::setArrayValueByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                quint16 port, quint32 index, int subIndex, const QByteArray& data,
                                                bool integrityCheck, int timeoutMs)
{
    SObject object = { address, {}, index, subIndex };
    return write("CDncClientImpl::setArrayValueByIndex(blocking)", { host, port, integrityCheck }, object, data,
                 timeoutMs);
}

EZor7Error CDncClientImpl::setAndGetArrayValuesByIndex(const CSubDeviceAddress& address, const QHostAddress& host,
                                                       quint16 port, quint32 wIndex, int wSubIndex,
                                                       const QByteArray& wData, quint32 rIndex, int rSubIndex,
                                                       int rSizeWanted, bool integrityCheck, int timeoutMs,
                                                       EZor7Error& wStatus, EZor7Error& rStatus, QByteArray& rData)
{
    constexpr const char* cOperation = "setAndGetArrayValues(blocking)";
    const SServer server = { host, port, integrityCheck };
    const SObject toWrite = { address, {}, wIndex, wSubIndex };
    const SObject toRead = { address, {}, rIndex, rSubIndex };
    traceWriteRead("Blocking", server, toWrite, wData.size(), toRead, rSizeWanted, timeoutMs);

    SWriteReadResult result(E_SERVER_CMD_SIZE);
    if (auto command = writeReadCommand(toWrite, wData, toRead, rSizeWanted)) {
        std::unique_ptr<CUdpDatagram> response;
        const EZor7Error status = exchange(server, std::move(command), timeoutMs, response);
        if (status != E_NONE)
            mTrace(cTraceRequests, cFailedExchange, cOperation, status);
        result =
            status == E_NONE ? evalWriteReadResponse(mTrace, cOperation, response.get()) : SWriteReadResult(status);
    }
    wStatus = result.wStatus;
    rStatus = result.rStatus;
    if (result.rData)
        rData = *result.rData;
    return result.status;
}

// ---- On plain memory ----

EZor7Error CDncClientImpl::getArrayValueByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                   quint16 port, quint32 index, int subIndex, int sizeWanted,
                                                   void* buffer, int bufferSize, bool integrityCheck, int timeoutMs,
                                                   int& bytesCopied)
{
    QByteArray value;
    const EZor7Error status =
        getArrayValueByIndex(address, host, port, index, subIndex, sizeWanted, integrityCheck, timeoutMs, value);
    bytesCopied = status == E_NONE ? copyTo(buffer, bufferSize, value) : 0;
    return status;
}

EZor7Error CDncClientImpl::setArrayValueByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                   quint16 port, quint32 index, int subIndex, const char* data,
                                                   int length, bool integrityCheck, int timeoutMs)
{
    // Copied: the command may still be repeated when this call has given up.
    return setArrayValueByIndex(address, host, port, index, subIndex, QByteArray(data, qMax(length, 0)), integrityCheck,
                                timeoutMs);
}

EZor7Error CDncClientImpl::setAndGetArrayValuesByIndexRaw(const CSubDeviceAddress& address, const QHostAddress& host,
                                                          quint16 port, quint32 wIndex, int wSubIndex,
                                                          const char* wData, int wLength, quint32 rIndex, int rSubIndex,
                                                          int rSizeWanted, void* rBuffer, int rBufferSize,
                                                          bool integrityCheck, int timeoutMs, EZor7Error& wStatus,
                                                          EZor7Error& rStatus, int& bytesCopied)
{
    QByteArray value;
    const EZor7Error status =
        setAndGetArrayValuesByIndex(address, host, port, wIndex, wSubIndex, QByteArray(wData, qMax(wLength, 0)), rIndex,
                                    rSubIndex, rSizeWanted, integrityCheck, timeoutMs, wStatus, rStatus, value);
    bytesCopied = rStatus == E_NONE ? copyTo(rBuffer, rBufferSize, value) : 0;
    return status;
}
