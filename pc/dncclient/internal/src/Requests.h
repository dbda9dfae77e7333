// What the client's requests send, and what they make of the answers. They know no thread and no clock: the client
// carries their commands to the server, blocking or not, for as long as they want to go on.
#pragma once

#include "CTrace.h"
#include "ICDncClient.h"

#include <memory>
#include <optional>

struct SServer {
    QHostAddress host;
    quint16 port;
    bool integrityCheck;
};

struct SObject {
    CSubDeviceAddress address;
    std::optional<QString> name; // the first answer tells its index
    u32 index;
    int subIndex;
};

// A read or a write of one value, in as many datagrams as it takes.
class CTransfer
{
public:
    virtual ~CTransfer() = default;

    virtual std::unique_ptr<CUdpDatagram> nextCommand() = 0;
    // True when another command has to follow.
    virtual bool take(const CUdpDatagram* response) = 0;

    NZor7Comm::EZor7Error status = NZor7Comm::E_NONE;
    const char* const operation; // for the log
    SObject object;              // its sub-index moves on with the transfer
    int stepSize = 0;            // bytes that the last command asked for or carried

protected:
    CTransfer(const CTrace& trace, const char* name, SObject what)
        : operation(name), object(std::move(what)), mTrace(trace)
    {
    }

    void takeIndex(u32 index); // the rest of the value goes by index
    bool takeUnwanted(const CUdpDatagram* response);

    const CTrace& mTrace;
};

class CRead : public CTransfer
{
public:
    CRead(const CTrace& trace, const char* name, SObject what, int sizeWanted)
        : CTransfer(trace, name, std::move(what)), mReadAll(sizeWanted == 0), mRemaining(sizeWanted)
    {
    }

    std::unique_ptr<CUdpDatagram> nextCommand() override;
    bool take(const CUdpDatagram* response) override;

    std::optional<QByteArray> value; // so far; none before the first part has come

private:
    bool takePart(NZor7Comm::EZor7Error partStatus, u32 nextSubIndex, const QByteArray& data);

    const bool mReadAll;
    int mRemaining;
};

class CWrite : public CTransfer
{
public:
    CWrite(const CTrace& trace, const char* name, SObject what, const QByteArray& data)
        : CTransfer(trace, name, std::move(what)), mData(data)
    {
    }

    std::unique_ptr<CUdpDatagram> nextCommand() override;
    bool take(const CUdpDatagram* response) override;

private:
    bool takePart(NZor7Comm::EZor7Error partStatus, u32 nextSubIndex);

    const QByteArray mData;
    int mWritten = 0;
};

// A write and a read in one exchange. The command is null when the data don't fit into it.
std::unique_ptr<CUdpDatagram> writeReadCommand(const SObject& written, const QByteArray& data, const SObject& read,
                                               int sizeWanted);

struct SWriteReadResult {
    explicit SWriteReadResult(NZor7Comm::EZor7Error all) : status(all), wStatus(all), rStatus(all) { }

    NZor7Comm::EZor7Error status;
    NZor7Comm::EZor7Error wStatus;
    NZor7Comm::EZor7Error rStatus;
    std::optional<QByteArray> rData;
};

SWriteReadResult evalWriteReadResponse(const CTrace& trace, const char* operation, const CUdpDatagram* response);

std::unique_ptr<CUdpDatagram> pingCommand(quint16 deviceOffset);

// None when it isn't the answer to a ping.
std::optional<ICDncClient::CPingResult> evalPingResponse(const CTrace& trace, const char* operation,
                                                         const CUdpDatagram* response, bool isBroadcast);
