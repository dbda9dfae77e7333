#include "COrderId.h"

#include "Fill.h"

COrderId::COrderId(const QHostAddress& host, u16 port, u32 okCnt)
    : mHost(CUdpDatagram::plainHost(host)), mPort(port), mOkCnt(okCnt)
{
}

COrderId::COrderId(const CUdpDatagram& datagram)
    : mHost(datagram.host()), mPort(datagram.returnPort()), mOkCnt(datagram.okCnt())
{
}

// The counter differs most often and costs least; addresses are compared as texts, which costs most.
bool COrderId::operator<(const COrderId& other) const
{
    if (mOkCnt != other.mOkCnt)
        return mOkCnt < other.mOkCnt;
    if (mPort != other.mPort)
        return mPort < other.mPort;
    return !(mHost == other.mHost) && mHost.toString() < other.mHost.toString();
}

bool COrderId::operator==(const COrderId& other) const
{
    return mOkCnt == other.mOkCnt && mPort == other.mPort
           && (mHost == other.mHost || mHost.toString() == other.mHost.toString());
}

QString COrderId::toStr() const
{
    return fill("%1:0x%2 OkCnt=0x%3", mHost.toString(), hex(mPort, 4), hex(mOkCnt, 8));
}
