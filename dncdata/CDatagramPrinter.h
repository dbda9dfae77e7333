// Turns datagrams into text for the traces of servers and clients.
#pragma once

#include "NZor7Comm.h"
#include "z7Export.h"

#include <QString>

class CUdpDatagram;
class ICLogfile;

class Z7_EXPORT CDatagramPrinter
{
public:
    // The datagram in one line.
    static QString asString(const CUdpDatagram* datagram);

    // The line behind a prefix, and below it the devices of a Ping response or a dump of the data that is written or
    // was read.
    static void toLog(const CUdpDatagram* datagram, ICLogfile* log, const QString& prefix);

    // "E_SERVER_BUSY"; an unknown code as "0x11".
    static QString EZor7ErrorAsStr(NZor7Comm::EZor7Error error);
};
