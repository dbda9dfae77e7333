#include "Requests.h"

#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"

using namespace NZor7Comm;

namespace {

EZor7Error unexpectedResponse(const CTrace& trace, const char* operation, const CUdpDatagram* response)
{
    trace(cTraceRequests,
          response->msgType() == CUdpDatagram::E_MSG_ZOR7_DNC ? "%1 :  Not expected DNC cmd type %2 received."
                                                              : "%1 :  Not expected datagram type %2 received.",
          operation, response);
    return E_CLIENT_REC_ERROR;
}

template<class Command>
std::unique_ptr<Command> commandFor(const CSubDeviceAddress& address)
{
    auto command = std::make_unique<Command>();
    command->setSerialNo(address.serial());
    command->setSubId(address.subId());
    return command;
}

template<class Command>
std::unique_ptr<Command> commandByName(const SObject& object)
{
    auto command = commandFor<Command>(object.address);
    command->setName(object.name->toLocal8Bit().constData());
    command->setSubIndex(u32(object.subIndex));
    return command;
}

template<class Command>
std::unique_ptr<Command> commandByIndex(const SObject& object)
{
    auto command = commandFor<Command>(object.address);
    command->setIndex(object.index);
    command->setSubIndex(u32(object.subIndex));
    return command;
}

} // namespace

// ---- Reading and writing ----

void CTransfer::takeIndex(u32 index)
{
    object.index = index;
    object.name.reset();
}

bool CTransfer::takeUnwanted(const CUdpDatagram* response)
{
    const auto* const error = dynamic_cast<const CZor7DncRespError*>(response);
    if (error && error->status() != E_NONE) {
        status = error->status();
        mTrace(cTraceRequests, "%1 : Error response contains status %2.", operation, status);
    } else {
        status = unexpectedResponse(mTrace, operation, response);
    }
    return false;
}

std::unique_ptr<CUdpDatagram> CRead::nextCommand()
{
    stepSize = u16(mRemaining);
    const auto withSize = [this](auto command) -> std::unique_ptr<CUdpDatagram> {
        command->setSizeWanted(u16(stepSize));
        return command;
    };
    return object.name ? withSize(commandByName<CZor7DncCmdReadObjValByName>(object))
                       : withSize(commandByIndex<CZor7DncCmdReadObjValByIndex>(object));
}

bool CRead::take(const CUdpDatagram* response)
{
    if (const auto* const part = dynamic_cast<const CZor7DncRespReadObjValByIndex*>(response)) {
        const bool goesOn = takePart(part->status(), part->nextSubIndex(), part->data());
        mTrace(eTraceClient, "%1 : ReadObjByIndex response : status = %2, nextSubIndex = %3, dataSize = %4.", operation,
               status, part->nextSubIndex(), part->data().size());
        return goesOn;
    }
    if (const auto* const part = dynamic_cast<const CZor7DncRespReadObjValByName*>(response)) {
        takeIndex(part->index());
        const bool goesOn = takePart(part->status(), part->nextSubIndex(), part->data());
        mTrace(eTraceClient, "%1 : ReadObjByName response : status = %2, index = %3, nextSubIndex = %4, dataSize = %5.",
               operation, status, part->index(), part->nextSubIndex(), part->data().size());
        return goesOn;
    }
    return takeUnwanted(response);
}

bool CRead::takePart(EZor7Error partStatus, u32 nextSubIndex, const QByteArray& data)
{
    // A server that promises more and sends nothing would keep the read going for ever.
    const bool isEmptyPromise = data.isEmpty() && nextSubIndex != 0;
    status = partStatus == E_NONE && isEmptyPromise ? E_CLIENT_REC_ERROR : partStatus;
    if (!value)
        value.emplace();
    if (status != E_NONE)
        return false;

    value->append(data);
    object.subIndex += data.size();
    if (!mReadAll)
        mRemaining = qMax(mRemaining, data.size()) - data.size();
    return nextSubIndex != 0 && (mReadAll || mRemaining > 0);
}

std::unique_ptr<CUdpDatagram> CWrite::nextCommand()
{
    const auto withData = [this](auto command) -> std::unique_ptr<CUdpDatagram> {
        stepSize = command->setData(mData.mid(mWritten, CUdpDatagram::maxSendUdpBufferLen()));
        return command;
    };
    return object.name ? withData(commandByName<CZor7DncCmdWriteObjValByName>(object))
                       : withData(commandByIndex<CZor7DncCmdWriteObjValByIndex>(object));
}

bool CWrite::take(const CUdpDatagram* response)
{
    if (const auto* const part = dynamic_cast<const CZor7DncRespWriteObjValByIndex*>(response)) {
        mTrace(eTraceClient, "%1 : WriteObjByIndex response : status = %2, nextSubIndex = %3.", operation,
               part->status(), part->nextSubIndex());
        return takePart(part->status(), part->nextSubIndex());
    }
    if (const auto* const part = dynamic_cast<const CZor7DncRespWriteObjValByName*>(response)) {
        mTrace(eTraceClient, "%1 : WriteObjByName response : status = %2, index = %3, nextSubIndex = %4.", operation,
               part->status(), part->index(), part->nextSubIndex());
        takeIndex(part->index());
        return takePart(part->status(), part->nextSubIndex());
    }
    return takeUnwanted(response);
}

bool CWrite::takePart(EZor7Error partStatus, u32 nextSubIndex)
{
    status = partStatus;
    mWritten += stepSize;
    object.subIndex += stepSize;
    return status == E_NONE && nextSubIndex != 0 && mWritten < mData.size();
}

// ---- Write-and-read ----

std::unique_ptr<CUdpDatagram> writeReadCommand(const SObject& written, const QByteArray& data, const SObject& read,
                                               int sizeWanted)
{
    auto command = commandFor<CZor7DncCmdWriteReadObjValByIndex>(written.address);
    command->setWIndex(written.index);
    command->setWSubIndex(u32(written.subIndex));
    command->setRIndex(read.index);
    command->setRSubIndex(u32(read.subIndex));
    command->setRSizeWanted(u16(sizeWanted));
    if (command->setWData(data) < data.size())
        return nullptr;
    return command;
}

SWriteReadResult evalWriteReadResponse(const CTrace& trace, const char* operation, const CUdpDatagram* response)
{
    const auto* const answer = dynamic_cast<const CZor7DncRespWriteReadObjValByIndex*>(response);
    if (!answer)
        return SWriteReadResult(unexpectedResponse(trace, operation, response));

    if (trace.wants(eTraceClient))
        CDatagramPrinter::toLog(answer, trace.log(), QString(operation) + ' ');
    SWriteReadResult result(answer->status());
    result.wStatus = answer->wStatus();
    result.rStatus = answer->rStatus();
    result.rData = answer->rData();
    return result;
}

// ---- Ping ----

std::unique_ptr<CUdpDatagram> pingCommand(quint16 deviceOffset)
{
    auto command = std::make_unique<CZor7SrvCmdPing>();
    command->setDeviceOffset(deviceOffset);
    return command;
}

std::optional<ICDncClient::CPingResult> evalPingResponse(const CTrace& trace, const char* operation,
                                                         const CUdpDatagram* response, bool isBroadcast)
{
    const auto* const ping = dynamic_cast<const CZor7SrvRespPing*>(response);
    if (!ping) {
        trace(cTraceRequests, "%1 Error : Received response telegram is not a ping response.", operation);
        return std::nullopt;
    }

    const SPortText port = { ping->port() };
    if (isBroadcast) {
        const double ms = ping->mTicksToSent / (1000 * CBenchmarkTimer::ticksPerUs());
        trace(cTraceRequests, "%1 : Ping response received ( %2 ms) from server %3:0x%4; \"%5\".", operation,
              QString::number(ms, 'f', 3), ping->host(), port, ping->idString());
    } else {
        trace(cTraceRequests, "%1 : Ping response received from server %2:0x%3; \"%4\".", operation, ping->host(), port,
              ping->idString());
    }
    return { { ping->host(), ping->port(), ping->serverType(), ping->idString(), ping->nextDevOffset(),
               ping->deviceInfos() } };
}
