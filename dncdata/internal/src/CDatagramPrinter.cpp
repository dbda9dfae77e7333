#include "CDatagramPrinter.h"

#include "Fill.h"
#include "ICLogfile.h"
#include "MessageLists.h"

#include <QCoreApplication>

using namespace NZor7Comm;

namespace {
QString str(EZor7Error value)
{
    return CDatagramPrinter::EZor7ErrorAsStr(value);
}

// What follows the part that all datagrams share. A message without a text of its own gets that of its family.
class CBody
{
    Q_DECLARE_TR_FUNCTIONS(CDatagramPrinter)

public:
    // ---- Zor7 server messages ----
    static QString of(const CZor7SrvMsg& m) { return fill(tr("Illegal Zor7 Server Cmd Type %1"), m.cmdType()); }
    static QString of(const CZor7SrvCmdPing& m) { return fill(tr("; DeviceOffset = %1."), m.deviceOffset()); }
    static QString of(const CZor7SrvRespPing& m)
    {
        return fill(tr("; status = %1, NextDeviceOffset = %2, ServerType = %3, DevCnt = %4, IdString = \"%5\"."),
                    str(m.status()), m.nextDevOffset(), int(m.serverType()), m.devCnt(), m.idString());
    }
    static QString of(const CZor7SrvRespError& m) { return fill(tr("; status = %1."), str(m.status())); }

    // ---- Zor7 DNC messages ----
    static QString header(const CZor7DncCmdHdr& m)
    {
        return fill(tr("; Sub-ID = 0x%1 , SerialNo = %2"), hex(m.subId(), 2), m.serialNo());
    }
    static QString header(const CZor7DncRespHdr& m) { return fill(tr("; status = %1"), str(m.status())); }

    static QString of(const CZor7DncMsg& m) { return fill(tr("Illegal Zor7 Server DNC Type %1"), m.cmdType()); }
    static QString of(const CZor7DncCmdReadObjValByName& m)
    {
        return header(m)
               + fill(tr("; SizeWanted = %1, SubIndex = %2, Name = \"%3\"."), m.sizeWanted(), m.subIndex(),
                      QString::fromUtf8(m.name()));
    }
    static QString of(const CZor7DncCmdWriteObjValByName& m)
    {
        return header(m)
               + fill(tr("; SubIndex = %1, Name = \"%2\", DataSize = %3."), m.subIndex(), QString::fromUtf8(m.name()),
                      m.data().size());
    }
    static QString of(const CZor7DncCmdReadObjValByIndex& m)
    {
        return header(m)
               + fill(tr("; SizeWanted = %1, SubIndex = %2, Index = %3."), m.sizeWanted(), m.subIndex(), m.index());
    }
    static QString of(const CZor7DncCmdWriteObjValByIndex& m)
    {
        return header(m)
               + fill(tr("; SubIndex = %1, Index = %2, DataSize = %3."), m.subIndex(), m.index(), m.data().size());
    }
    static QString of(const CZor7DncCmdWriteReadObjValByIndex& m)
    {
        return header(m)
               + fill(tr("; WIndex = %1, WSubIndex = %2, WDataLen = %3, RIndex = %4, RSubIndex = %5, "
                         "RSizeWanted = %6."),
                      m.wIndex(), m.wSubIndex(), m.wData().size(), m.rIndex(), m.rSubIndex(), m.rSizeWanted());
    }
    static QString of(const CZor7DncRespReadObjValByName& m)
    {
        return header(m)
               + fill(tr("; Index = %1, NextSubIndex = %2, DataSize = %3."), m.index(), m.nextSubIndex(),
                      m.data().size());
    }
    static QString of(const CZor7DncRespWriteObjValByName& m)
    {
        return header(m) + fill(tr("; Index = %1, NextSubIndex = %2."), m.index(), m.nextSubIndex());
    }
    static QString of(const CZor7DncRespReadObjValByIndex& m)
    {
        return header(m) + fill(tr("; NextSubIndex = %1, DataSize = %2."), m.nextSubIndex(), m.data().size());
    }
    static QString of(const CZor7DncRespWriteObjValByIndex& m)
    {
        return header(m) + fill(tr("; NextSubIndex = %1."), m.nextSubIndex());
    }
    static QString of(const CZor7DncRespWriteReadObjValByIndex& m)
    {
        return header(m)
               + fill(tr("; WStatus = %1, RStatus = %2, WNextSubIndex = %3, RNextSubIndex = %4, "
                         "RDateLen = %5"),
                      str(m.wStatus()), str(m.rStatus()), m.nextWSubIndex(), m.nextRSubIndex(), m.rData().size());
    }
    static QString of(const CZor7DncRespError& m) { return header(m); }

    // ---- VX2 server messages ----
    static QString of(const CVx2SrvMsg& m) { return fill(tr("Illegal VX2 Server Cmd Type %1"), m.cmdType()); }
    static QString of(const CVx2SrvError& m) { return fill(tr("; ErrorCode = %1."), int(m.status())); }
    static QString of(const CVx2SrvPing& m) { return fill(tr("; Designation = \"%1\"."), m.designation()); }

    // ---- VX2 DNC messages ----
    static QString header(const CVx2DncCmdHdr& m)
    {
        return fill(tr("; moduleAddr = 0x%1 , toggle = %2"), hex(m.moduleAddr(), 8), int(m.toggle()));
    }
    static QString header(const CVx2DncRespHdr& m)
    {
        return header(static_cast<const CVx2DncCmdHdr&>(m))
               + fill(tr(" dataLen = %1 , dncStatus = %2"), m.dataLen(), int(m.dncStatus()));
    }

    static QString of(const CVx2DncCmdHdr& m) { return fill(tr("Illegal Vx2 Server DNC Type %1"), m.cmdType()); }
    static QString of(const CVx2DncCmdExecOpCmd& m)
    {
        return header(m)
               + fill(tr(" dsp_cmd = %1 , opt_cmd = %2, opt_data_len = %3"), m.cmd(), m.opt(), m.data().size());
    }
    static QString of(const CVx2DncCmdCheckOpCmd& m) { return header(m); }
    static QString of(const CVx2DncCmdReadParameter& m)
    {
        return header(m) + fill(tr(" index = %1 , subIndex = %2"), m.index(), m.subIndex());
    }
    static QString of(const CVx2DncCmdWriteParameter& m)
    {
        return header(m)
               + fill(tr(" index = %1 , subIndex = %2, sizecode = %3, dataLen = %4"), m.index(), m.subIndex(),
                      m.sizeCode(), m.data().size());
    }
    static QString of(const CVx2DncCmdReadWideObject& m)
    {
        return header(m) + fill(tr(" index = %1 , subIndex = %2"), m.index(), m.subIndex());
    }
    static QString of(const CVx2DncCmdWriteWideObject& m)
    {
        return header(m)
               + fill(tr(" index = %1 , subIndex = %2, dataLen = %3"), m.index(), m.subIndex(), m.data().size());
    }
    static QString of(const CVx2DncRespExecOpCmd& m) { return header(m); }
    static QString of(const CVx2DncRespCheckOpCmd& m)
    {
        return header(m)
               + fill(tr(" dsp_cmd = %1 , opt_cmd = %2, status = %3, exStatus = %4"), m.cmd(), m.opt(), m.status(),
                      m.exStatus());
    }
    static QString of(const CVx2DncRespReadParameter& m)
    {
        return header(m) + fill(tr(" sizeErrorCode = 0x%1 , dataLen = %2"), hex(m.sizeErrorCode(), 2), m.data().size());
    }
    static QString of(const CVx2DncRespWriteParameter& m) // and WriteWideObject
    {
        return header(m) + fill(tr(" odictError = %1"), hex(m.errorCode(), 2));
    }
    static QString of(const CVx2DncRespReadWideObject& m)
    {
        return header(m) + fill(tr(" odictError = 0x%1 , dataLen = %2"), hex(m.errorCode(), 2), m.data().size());
    }

    static QString line(const CUdpDatagram& m)
    {
        return fill(tr("%1 : ReturnPort = 0x%2, OkCnt = 0x%3, ShortCycle = %4, ChkSum = %5, size() = %6"), m.msgStr(),
                    hex(m.returnPort(), 4), hex(m.okCnt(), 8), m.shortCycle() ? "true" : "false", m.checkSum(),
                    m.size());
    }
};

template<class Messages, class Family>
QString bodyOf(const Family& message)
{
    QString text = CBody::of(message);
    Messages::visit(message, [&text](const auto& m) { text = CBody::of(m); });
    return text;
}

// The bytes that a message writes or has read, for the dump.
QByteArray carriedData(const CZor7DncMsg&)
{
    return {};
}
QByteArray carriedData(const CZor7DncCmdWriteObjValByName& m)
{
    return m.data();
}
QByteArray carriedData(const CZor7DncCmdWriteObjValByIndex& m)
{
    return m.data();
}
QByteArray carriedData(const CZor7DncCmdWriteReadObjValByIndex& m)
{
    return m.wData();
}
QByteArray carriedData(const CZor7DncRespReadObjValByName& m)
{
    return m.data();
}
QByteArray carriedData(const CZor7DncRespReadObjValByIndex& m)
{
    return m.data();
}
QByteArray carriedData(const CZor7DncRespWriteReadObjValByIndex& m)
{
    return m.rData();
}
} // namespace

QString CDatagramPrinter::asString(const CUdpDatagram* datagram)
{
    const QString line = CBody::line(*datagram);
    switch (datagram->msgType()) {
    case CUdpDatagram::E_MSG_VX2_DNC:
        return line + Vx2DncAsString(static_cast<const CVx2DncCmdHdr*>(datagram));
    case CUdpDatagram::E_MSG_VX2_SRV:
        return line + Vx2SrvAsString(static_cast<const CVx2SrvMsg*>(datagram));
    case CUdpDatagram::E_MSG_ZOR7_SRV:
        return line + Zor7SrvAsStr(static_cast<const CZor7SrvMsg*>(datagram));
    case CUdpDatagram::E_MSG_ZOR7_DNC:
        return line + Zor7DncAsStr(static_cast<const CZor7DncMsg*>(datagram));
    default:
        return line + QLatin1Char('.');
    }
}

void CDatagramPrinter::toLog(const CUdpDatagram* datagram, ICLogfile* log, const QString& prefix)
{
    if (!log)
        return;
    logText(log, prefix + asString(datagram));

    if (datagram->msgType() == CUdpDatagram::E_MSG_ZOR7_SRV)
        Zor7SrvDataToLog(static_cast<const CZor7SrvMsg*>(datagram), log);
    else if (datagram->msgType() == CUdpDatagram::E_MSG_ZOR7_DNC)
        Zor7DncDataToLog(static_cast<const CZor7DncMsg*>(datagram), log, prefix);
}

void CDatagramPrinter::Zor7SrvDataToLog(const CZor7SrvMsg* message, ICLogfile* log)
{
    if (message->cmdType() == CZor7SrvRespPing::mcCmdType)
        CZor7SrvRespPingDataToLog(static_cast<const CZor7SrvRespPing*>(message), log);
}

void CDatagramPrinter::CZor7SrvRespPingDataToLog(const CZor7SrvRespPing* ping, ICLogfile* log)
{
    for (int i = 0; log && i < ping->devCnt(); ++i) {
        const CPingDevInfo& device = ping->deviceInfo(i);
        log->printf(" - DevInfo %i : Serial = %i, SubIdCnt = %i, InfoMask =  0x%02x -> IsBigEndian = %s, "
                    "integrityCheckRequired = %s",
                    i, static_cast<int>(device.mSerialNo), device.mSubIdCount, device.mInfoMask,
                    device.isBigEndian() ? "true" : "false", device.integrityCheckRequired() ? "true" : "false");
    }
}

void CDatagramPrinter::Zor7DncDataToLog(const CZor7DncMsg* message, ICLogfile* log, const QString& prefix)
{
    QByteArray data;
    CZor7DncMessages::visit(*message, [&data](const auto& m) { data = carriedData(m); });
    if (log && !data.isEmpty())
        log->traceAsciiData(reinterpret_cast<const u8*>(data.constData()), static_cast<u16>(data.size()), prefix);
}

QString CDatagramPrinter::EZor7ErrorAsStr(EZor7Error error)
{
    static constexpr const char* cServerErrors[] = {
        "E_NONE",
        "E_SERVER_TIMEOUT",
        "E_SERVER_SEND_ERROR",
        "E_SERVER_REC_ERROR",
        "E_SERVER_CMD_SIZE",
        "E_SERVER_RESP_SIZE",
        "E_SERVER_BUSY",
        "E_SERVER_FIELDBUS",
        "E_SERVER_NOT_IMPL",
        "E_SERVER_ACCESS_DENIED",
        "E_SERVER_OBJ_NOT_FOUND",
        "E_SERVER_SHM_ACCESS_ERR",
        "E_SERVER_SHM_BLOCK_ERR",
        "E_SERVER_SERIAL_ERROR",
        "E_SERVER_OBJ_SUBID",
        "E_SERVER_ODICT_NOT_VALID",
        "E_SERVER_OBJ_DIMENSION",
    };
    static constexpr const char* cClientErrors[] = {
        "E_CLIENT_HOST_ADR",   "E_CLIENT_DEVICE_OFFLINE", "E_CLIENT_TIMEOUT",
        "E_CLIENT_SEND_ERROR", "E_CLIENT_REC_ERROR",      "E_CLIENT_NOT_IMPL",
        "E_CLIENT_INIT",       "E_CLIENT_DATA_TYPE",      "E_CLIENT_NOT_CONNECTED",
    };
    static_assert(std::size(cServerErrors) == E_SERVER_OBJ_DIMENSION + 1);
    static_assert(std::size(cClientErrors) == E_CLIENT_NOT_CONNECTED - E_CLIENT_HOST_ADR + 1);

    if (error >= E_NONE && error <= E_SERVER_OBJ_DIMENSION)
        return QLatin1String(cServerErrors[error]);
    if (error >= E_CLIENT_HOST_ADR && error <= E_CLIENT_NOT_CONNECTED)
        return QLatin1String(cClientErrors[error - E_CLIENT_HOST_ADR]);
    return QStringLiteral("0x") + hex(static_cast<u32>(error), 2);
}

// ---- The parts of the line, one by one ----

#define Z7_PART(name, Message, text)                       \
    QString CDatagramPrinter::name(const Message* message) \
    {                                                      \
        return text(*message);                             \
    }

Z7_PART(Zor7SrvAsStr, CZor7SrvMsg, bodyOf<CZor7SrvMessages>)
Z7_PART(Zor7DncAsStr, CZor7DncMsg, bodyOf<CZor7DncMessages>)
Z7_PART(Vx2SrvAsString, CVx2SrvMsg, bodyOf<CVx2SrvMessages>)
Z7_PART(Vx2DncAsString, CVx2DncCmdHdr, bodyOf<CVx2DncMessages>)

Z7_PART(Zor7DncCmdHdrAsStr, CZor7DncCmdHdr, CBody::header)
Z7_PART(Zor7DncRespHdrAsStr, CZor7DncRespHdr, CBody::header)
Z7_PART(Vx2DncCmdHdrAsStr, CVx2DncCmdHdr, CBody::header)
Z7_PART(Vx2DncRespHdrAsStr, CVx2DncRespHdr, CBody::header)

Z7_PART(CZor7SrvRespPingAsStr, CZor7SrvRespPing, CBody::of)
Z7_PART(Zor7DncCmdReadObjByNameAsStr, CZor7DncCmdReadObjValByName, CBody::of)
Z7_PART(CZor7DncCmdWriteObjValByNameAsStr, CZor7DncCmdWriteObjValByName, CBody::of)
Z7_PART(CZor7DncCmdReadObjValByIndexAsStr, CZor7DncCmdReadObjValByIndex, CBody::of)
Z7_PART(CZor7DncCmdWriteObjValByIndexAsStr, CZor7DncCmdWriteObjValByIndex, CBody::of)
Z7_PART(CZor7DncCmdWriteReadObjValByIndexAsStr, CZor7DncCmdWriteReadObjValByIndex, CBody::of)
Z7_PART(Zor7DncRespReadObjByNameAsStr, CZor7DncRespReadObjValByName, CBody::of)
Z7_PART(CZor7DncRespWriteObjValByNameAsStr, CZor7DncRespWriteObjValByName, CBody::of)
Z7_PART(CZor7DncRespReadObjValByIndexAsStr, CZor7DncRespReadObjValByIndex, CBody::of)
Z7_PART(CZor7DncRespWriteObjValByIndexAsStr, CZor7DncRespWriteObjValByIndex, CBody::of)
Z7_PART(CZor7DncRespWriteReadObjValByIndexAsStr, CZor7DncRespWriteReadObjValByIndex, CBody::of)
Z7_PART(Vx2DncCmdExecOpCmdAsStr, CVx2DncCmdExecOpCmd, CBody::of)
Z7_PART(Vx2DncCmdReadParameterAsStr, CVx2DncCmdReadParameter, CBody::of)
Z7_PART(Vx2DncCmdWriteParameterAsStr, CVx2DncCmdWriteParameter, CBody::of)
Z7_PART(Vx2DncCmdReadWideObjectAsStr, CVx2DncCmdReadWideObject, CBody::of)
Z7_PART(Vx2DncCmdWriteWideObject, CVx2DncCmdWriteWideObject, CBody::of)
Z7_PART(Vx2DncRespCheckOpCmdAsStr, CVx2DncRespCheckOpCmd, CBody::of)
Z7_PART(Vx2DncRespReadParameterAsStr, CVx2DncRespReadParameter, CBody::of)
Z7_PART(Vx2DncRespWriteParameter, CVx2DncRespWriteParameter, CBody::of)
Z7_PART(Vx2DncRespReadWideObjectAsStr, CVx2DncRespReadWideObject, CBody::of)
#undef Z7_PART
