#include "Vx2Transfers.h"

#include "Fill.h"
#include "ICLogfile.h"

#include <algorithm>

using namespace NDncComm;
using namespace NVX2;

namespace NVx2Transfers {

namespace {

constexpr u16 cDataMemoryObject = 0x70;
constexpr u32 cDataMemoryBegin = 4; // the sub-index of address 0
constexpr u16 cOperationObject = 0x87;
constexpr u8 cWordSize = 2;
constexpr u8 cValueSize = 4; // of a parameter, and of an operation command

// ---- Requests ----

void askToRead(tsVX2Interface& record, u16 object, u32 subIndex, int length)
{
    record.VX2_Length = static_cast<u8>(std::min(length, cDataSize));
    record.VX2_RdWr = eVX2_Read;
    record.VX2_ObjID = object;
    record.VX2_ObjSubIndex = subIndex;
}

void askToWrite(tsVX2Interface& record, u16 object, u32 subIndex, const QByteArray& data)
{
    askToRead(record, object, subIndex, data.size());
    record.VX2_RdWr = eVX2_Write;
    std::copy_n(data.constData(), std::min(data.size(), cDataSize), record.VX2_ObjData);
}

void ask(tsVX2Interface& record, const CVx2DncCmdReadDataMem& cmd)
{
    askToRead(record, cDataMemoryObject, cmd.addr() + cDataMemoryBegin, cWordSize * cmd.count());
}

void ask(tsVX2Interface& record, const CVx2DncCmdWriteDataMem& cmd)
{
    askToWrite(record, cDataMemoryObject, cmd.addr() + cDataMemoryBegin, cmd.data());
}

void ask(tsVX2Interface& record, const CVx2DncCmdExecOpCmd& cmd)
{
    const QByteArray optionData =
        cmd.data().size() < cWordSize ? QByteArray(cWordSize, '\0') : cmd.data().left(cWordSize);
    askToWrite(record, cOperationObject, 0, QByteArray().append(char(cmd.cmd())).append(char(cmd.opt())) + optionData);
}

void ask(tsVX2Interface& record, const CVx2DncCmdCheckOpCmd&)
{
    askToRead(record, cOperationObject, 0, cValueSize);
}

void ask(tsVX2Interface& record, const CVx2DncCmdReadParameter& cmd)
{
    askToRead(record, cmd.index(), cmd.subIndex(), cValueSize);
}

void ask(tsVX2Interface& record, const CVx2DncCmdWriteParameter& cmd)
{
    askToWrite(record, cmd.index(), cmd.subIndex(), cmd.data());
}

void ask(tsVX2Interface& record, const CVx2DncCmdReadWideObject& cmd)
{
    askToRead(record, cmd.index(), cmd.subIndex(), cDataSize);
}

void ask(tsVX2Interface& record, const CVx2DncCmdWriteWideObject& cmd)
{
    askToWrite(record, cmd.index(), cmd.subIndex(), cmd.data());
}

// ---- Responses, once the transfer itself has worked ----

struct SResult {
    bool isRefused; // by the drive
    u8 code;        // its reason
    QByteArray data;
    ICLogfile* log;
};

bool holdsOneValue(const SResult& result, CVx2DncRespHdr& resp, const char* name)
{
    if (result.data.size() == cValueSize)
        return true;
    logText(result.log, fill("CVx2CmdQueue::createRespFomVx2 Error %1 : Data Size is %2 but expected was 4", name,
                             result.data.size()));
    resp.setDncStatus(E_COMM_DATA_SIZE);
    return false;
}

void tell(const SResult& result, CVx2DncRespReadDataMem& resp)
{
    if (result.code != 0)
        resp.setDncStatus(E_COMM_READ_MEM);
    else
        resp.setData(result.data);
}

void tell(const SResult& result, CVx2DncRespWriteDataMem& resp)
{
    if (result.code != 0)
        resp.setDncStatus(E_COMM_WRITE_MEM);
}

// The responses about an operation have no field for the drive's code either, so they fail like those of the memory.
void tell(const SResult& result, CVx2DncRespExecOpCmd& resp)
{
    if (result.isRefused)
        resp.setDncStatus(E_COMM_WRITE_MEM);
}

void tell(const SResult& result, CVx2DncRespCheckOpCmd& resp)
{
    if (result.isRefused) // the data are those of an earlier transfer
        return resp.setDncStatus(E_COMM_READ_MEM);
    if (!holdsOneValue(result, resp, "RespCheckOpCmd"))
        return;
    resp.setCmd(u8(result.data[0]));
    resp.setOpt(u8(result.data[1]));
    resp.setStatus(u8(result.data[2]));
    resp.setExStatus(u8(result.data[3]));
}

void tell(const SResult& result, CVx2DncRespReadParameter& resp)
{
    if (result.isRefused)
        resp.setError(result.code);
    else if (holdsOneValue(result, resp, "ReadParameter"))
        resp.setData(result.data);
}

void tell(const SResult& result, CVx2DncRespWriteParameter& resp) // and of a wide object
{
    resp.setError(result.code);
}

void tell(const SResult& result, CVx2DncRespReadWideObject& resp)
{
    if (result.isRefused)
        resp.setError(result.code);
    else
        resp.setData(result.data);
}

// ---- The commands ----

struct STransfer {
    int cmdType;
    void (*fillRequest)(const CVx2DncCmdHdr& cmd, tsVX2Interface& record);
    std::unique_ptr<CVx2DncRespHdr> (*response)(ECommError status, const SResult& result);
};

template<class Cmd, class Resp>
constexpr STransfer cTransfer = {
    Cmd::mcCmdType,
    [](const CVx2DncCmdHdr& cmd, tsVX2Interface& record) { ask(record, static_cast<const Cmd&>(cmd)); },
    [](ECommError status, const SResult& result) -> std::unique_ptr<CVx2DncRespHdr> {
        auto resp = std::make_unique<Resp>();
        resp->setDncStatus(status);
        if (status == E_COMM_NONE)
            tell(result, *resp);
        return resp;
    },
};

constexpr STransfer cTransfers[] = {
    cTransfer<CVx2DncCmdReadDataMem, CVx2DncRespReadDataMem>,
    cTransfer<CVx2DncCmdWriteDataMem, CVx2DncRespWriteDataMem>,
    cTransfer<CVx2DncCmdExecOpCmd, CVx2DncRespExecOpCmd>,
    cTransfer<CVx2DncCmdCheckOpCmd, CVx2DncRespCheckOpCmd>,
    cTransfer<CVx2DncCmdReadParameter, CVx2DncRespReadParameter>,
    cTransfer<CVx2DncCmdWriteParameter, CVx2DncRespWriteParameter>,
    cTransfer<CVx2DncCmdReadWideObject, CVx2DncRespReadWideObject>,
    cTransfer<CVx2DncCmdWriteWideObject, CVx2DncRespWriteWideObject>,
};

const STransfer* transferOf(const CVx2DncCmdHdr& cmd)
{
    for (const STransfer& row : cTransfers)
        if (row.cmdType == cmd.cmdType())
            return &row;
    return nullptr;
}

} // namespace

bool fillRequest(const CVx2DncCmdHdr& cmd, tsVX2Interface& record)
{
    const STransfer* const row = transferOf(cmd);
    if (row)
        row->fillRequest(cmd, record);
    return row != nullptr;
}

std::unique_ptr<CVx2DncRespHdr> response(const CVx2DncCmdHdr& cmd, const tsVX2Interface& record, ICLogfile* log)
{
    const u32 error = record.VX2_Error; // the status in the upper half, the drive's code in the lowest byte
    const QByteArray data(reinterpret_cast<const char*>(record.VX2_ObjData), dataLength(record));
    return transferOf(cmd)->response(static_cast<ECommError>(error >> 16), { error != 0, u8(error), data, log });
}

std::unique_ptr<CVx2DncRespHdr> refusal(const CVx2DncCmdHdr& cmd)
{
    const STransfer* const row = transferOf(cmd);
    if (!row || row->cmdType == CVx2DncCmdReadDataMem::mcCmdType || row->cmdType == CVx2DncCmdWriteDataMem::mcCmdType)
        return nullptr;
    return row->response(E_COMM_NOT_AVAILABLE, {});
}

u8 dataLength(const tsVX2Interface& record)
{
    const u8 length = __atomic_load_n(&record.VX2_Length, __ATOMIC_RELAXED); // once, since it may change
    return std::min<u8>(length, cDataSize);
}

} // namespace NVx2Transfers
