// The acknowledgements CMD-ACKN, CMD-NACK and RESP-ACKN: a datagram header without a body.
#pragma once

#include "CUdpDatagram.h"

class Z7_EXPORT CUdpAcknMsg : public CUdpDatagram
{
public:
    explicit CUdpAcknMsg(E_UdpMsgType msgType) : mMsgType(msgType) { }

    bool readFromLittleEndianStream(QDataStream& stream, QString& errText) override;
    E_UdpMsgType msgType() const override { return mMsgType; }
    QString msgStr() const override;

private:
    E_UdpMsgType mMsgType;
};
