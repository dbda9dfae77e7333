#include "CKrt88Trace.h"

#include "CDncTrace.h"
#include "Fill.h"

using namespace NKrt88Dnc;

namespace {

bool isReal(const SHandleAccess& access)
{
    return (access.Handle & cRealFlag) != 0;
}

QString dataText(const SHandleAccess& access)
{
    constexpr u16 cFirstByteHandle = 248, cLastByteHandle = 249; // a CNC knows them, this server doesn't serve them
    const u16 handle = handleNumber(access.Handle);
    UHandleData data = access.data;
    if (handle >= cFirstByteHandle && handle <= cLastByteHandle)
        return "Data = 0x" + hex(data.bytes[0], 2);
    if (!isReal(access))
        return "Data = 0x" + hex(data.integer, 8);
    swapF64(data);
    return fill("Data = %1", data.real);
}

QString markerText(const char* function, const SHandleAccess& access)
{
    return fill("%1 : Handle=%2, HSI=%3, ", function, handleNumber(access.Handle), access.HSI);
}

QString otherText(const SHandleAccess& access)
{
    return fill("DbgTyp=%1, DbgLen=%2", access.DbgTyp, access.DbgLen);
}

QString commandText(const SHandleAccess& access)
{
    switch (access.DbgTyp) {
    case eGetHandle:
        return markerText("getHandle", access) + (isReal(access) ? "Real=TRUE" : "Real=FALSE");
    case eSetHandle:
        return markerText("setHandle", access) + dataText(access);
    default:
        return otherText(access);
    }
}

QString responseText(const SHandleAccess& access)
{
    return access.DbgTyp == eGetHandle ? markerText("getHandle", access) + dataText(access) : otherText(access);
}

} // namespace

CKrt88Trace::CKrt88Trace() : mpLogfile(CDncTrace::createFile(QStringLiteral("krt88DncTrace"))) { }

void CKrt88Trace::command(const SHandleCmd& cmd, bool hasAccess)
{
    const SCmdHdr& header = cmd.header;
    logText(mpLogfile.get(),
            fill("Cmd  %1 : Dest=%2, Src=%3 , Cmd=%4, OkCnt = %5 ; %6", ++mCount, header.Dest, header.Src, header.Cmd,
                 header.OkCnt, hasAccess ? commandText(cmd.access) : QString()));
}

void CKrt88Trace::response(const SHandleResp& resp)
{
    const SRespHdr& header = resp.header;
    logText(mpLogfile.get(),
            fill("Resp %1 : Src=%2 , Dest=%3, Cmd=%4, OkCnt = %5 ; %6", mCount, header.Src, header.Dest, header.Cmd,
                 header.OkCnt, header.Cmd == eDebugFkt ? responseText(resp.access) : QString()));
}
