// The key of one order: who sent the command, where the answer goes, and the sender's order counter.
#pragma once

#include "CUdpDatagram.h"

#include <QMetaType>

class Z7_EXPORT COrderId
{
public:
    COrderId() = default;
    COrderId(const QHostAddress& host, u16 port, u32 okCnt);
    explicit COrderId(const CUdpDatagram& datagram);

    bool operator<(const COrderId& other) const;
    bool operator==(const COrderId& other) const;

    QString toStr() const; // "192.168.0.5:0x3603 OkCnt=0x0000001a"

    QHostAddress mHost;
    u16 mPort = 0; // the return port of the command
    u32 mOkCnt = 0;
};

Q_DECLARE_METATYPE(COrderId)
