// Turns datagrams into text for the traces of servers and clients.
#pragma once

#include "CVx2DncCmdHdr.h"
#include "CVx2SrvMsg.h"
#include "CZor7DncMsg.h"
#include "CZor7SrvMsg.h"
#include "NZor7Comm.h"
#include "z7Export.h"

#include <QString>

class ICLogfile;

class Z7_EXPORT CDatagramPrinter
{
public:
    static constexpr QChar ch0 = QLatin1Char('0'); // fills hexadecimal numbers up

    // The datagram in one line.
    static QString asString(const CUdpDatagram* datagram);

    // The line behind a prefix, and below it the devices of a Ping response or a dump of the data that is written or
    // was read.
    static void toLog(const CUdpDatagram* datagram, ICLogfile* log, const QString& prefix);

    // "E_SERVER_BUSY"; an unknown code as "0x11".
    static QString EZor7ErrorAsStr(NZor7Comm::EZor7Error error);

    // The part of the line behind what all datagrams share, for any message of a family.
    static QString Zor7SrvAsStr(const CZor7SrvMsg* message);
    static QString Zor7DncAsStr(const CZor7DncMsg* message);
    static QString Vx2SrvAsString(const CVx2SrvMsg* message);
    static QString Vx2DncAsString(const CVx2DncCmdHdr* message);

    // How that part begins in the DNC families.
    static QString Zor7DncCmdHdrAsStr(const CZor7DncCmdHdr* message);
    static QString Zor7DncRespHdrAsStr(const CZor7DncRespHdr* message);
    static QString Vx2DncCmdHdrAsStr(const CVx2DncCmdHdr* message);
    static QString Vx2DncRespHdrAsStr(const CVx2DncRespHdr* message);

    // The same part for one kind of message, its beginning included.
    static QString CZor7SrvRespPingAsStr(const CZor7SrvRespPing* message);
    static QString Zor7DncCmdReadObjByNameAsStr(const CZor7DncCmdReadObjValByName* message);
    static QString CZor7DncCmdWriteObjValByNameAsStr(const CZor7DncCmdWriteObjValByName* message);
    static QString CZor7DncCmdReadObjValByIndexAsStr(const CZor7DncCmdReadObjValByIndex* message);
    static QString CZor7DncCmdWriteObjValByIndexAsStr(const CZor7DncCmdWriteObjValByIndex* message);
    static QString CZor7DncCmdWriteReadObjValByIndexAsStr(const CZor7DncCmdWriteReadObjValByIndex* message);
    static QString Zor7DncRespReadObjByNameAsStr(const CZor7DncRespReadObjValByName* message);
    static QString CZor7DncRespWriteObjValByNameAsStr(const CZor7DncRespWriteObjValByName* message);
    static QString CZor7DncRespReadObjValByIndexAsStr(const CZor7DncRespReadObjValByIndex* message);
    static QString CZor7DncRespWriteObjValByIndexAsStr(const CZor7DncRespWriteObjValByIndex* message);
    static QString CZor7DncRespWriteReadObjValByIndexAsStr(const CZor7DncRespWriteReadObjValByIndex* message);
    static QString Vx2DncCmdExecOpCmdAsStr(const CVx2DncCmdExecOpCmd* message);
    static QString Vx2DncCmdReadParameterAsStr(const CVx2DncCmdReadParameter* message);
    static QString Vx2DncCmdWriteParameterAsStr(const CVx2DncCmdWriteParameter* message);
    static QString Vx2DncCmdReadWideObjectAsStr(const CVx2DncCmdReadWideObject* message);
    static QString Vx2DncCmdWriteWideObject(const CVx2DncCmdWriteWideObject* message);
    static QString Vx2DncRespCheckOpCmdAsStr(const CVx2DncRespCheckOpCmd* message);
    static QString Vx2DncRespReadParameterAsStr(const CVx2DncRespReadParameter* message);
    static QString Vx2DncRespWriteParameter(const CVx2DncRespWriteParameter* message);
    static QString Vx2DncRespReadWideObjectAsStr(const CVx2DncRespReadWideObject* message);

    // What toLog() writes below the line.
    static void Zor7SrvDataToLog(const CZor7SrvMsg* message, ICLogfile* log);
    static void CZor7SrvRespPingDataToLog(const CZor7SrvRespPing* ping, ICLogfile* log);
    static void Zor7DncDataToLog(const CZor7DncMsg* message, ICLogfile* log, const QString& prefix);
};
