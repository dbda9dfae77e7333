#include "CArpFrame.h"

#include "CodeName.h"

#include <QtEndian>

#include <cstdio>
#include <cstring>

namespace {

enum EOffset { eOperationAt = 6, eSenderMacAt = 8, eSenderIpAt = 14, eTargetMacAt = 18, eTargetIpAt = 24 };

// The kinds of hardware and protocol, and the lengths of their addresses.
constexpr u8 cEthernetAndIpV4[eOperationAt] = { 0x00, 0x01, 0x08, 0x00, NMacIp::cMacLength, sizeof(u32) };

constexpr SCodeName<u16> cOperationNames[] = { { CArpFrame::eRequest, "Request" }, { CArpFrame::eAnswer, "Answer" } };

} // namespace

CArpFrame::CArpFrame(u8* buffer, int length) : mData(buffer)
{
    if (length < mcSize) {
        std::printf("[ERROR] CArpFrame::Copy constructor() ERROR: Len %i is less than size of arp frame of %i. \n",
                    length, mcSize);
    }
}

void CArpFrame::init()
{
    std::memcpy(mData, cEthernetAndIpV4, sizeof(cEthernetAndIpV4));
    setOperation(eRequest);
}

u16 CArpFrame::operation() const
{
    return qFromLittleEndian<u16>(mData + eOperationAt);
}

void CArpFrame::setOperation(u16 operation)
{
    qToLittleEndian(operation, mData + eOperationAt);
}

QString CArpFrame::operationStr() const
{
    return codeName(cOperationNames, operation());
}

void CArpFrame::macSrc(u8 (&mac)[NMacIp::cMacLength]) const
{
    std::memcpy(mac, mData + eSenderMacAt, sizeof(mac));
}

void CArpFrame::setMacSrc(const u8* mac)
{
    std::memmove(mData + eSenderMacAt, mac, NMacIp::cMacLength);
}

QString CArpFrame::macSrcStr() const
{
    return NMacIp::macToStr(mData + eSenderMacAt);
}

void CArpFrame::ipSrc(u32& ip) const
{
    ip = qFromLittleEndian<u32>(mData + eSenderIpAt);
}

void CArpFrame::setIpSrc(u32 ip)
{
    qToLittleEndian(ip, mData + eSenderIpAt);
}

QString CArpFrame::ipSrcStr() const
{
    return NMacIp::ipToStr(qFromLittleEndian<u32>(mData + eSenderIpAt));
}

void CArpFrame::macDest(u8 (&mac)[NMacIp::cMacLength]) const
{
    std::memcpy(mac, mData + eTargetMacAt, sizeof(mac));
}

void CArpFrame::setMacDest(const u8* mac)
{
    std::memmove(mData + eTargetMacAt, mac, NMacIp::cMacLength);
}

QString CArpFrame::macDestStr() const
{
    return NMacIp::macToStr(mData + eTargetMacAt);
}

void CArpFrame::ipDest(u32& ip) const
{
    ip = qFromLittleEndian<u32>(mData + eTargetIpAt);
}

void CArpFrame::setIpDest(u32 ip)
{
    qToLittleEndian(ip, mData + eTargetIpAt);
}

QString CArpFrame::ipDestStr() const
{
    return NMacIp::ipToStr(qFromLittleEndian<u32>(mData + eTargetIpAt));
}
