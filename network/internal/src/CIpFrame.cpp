#include "CIpFrame.h"

#include "CodeName.h"

#include <QtEndian>

#include <cstdio>

namespace {

enum EOffset { eTotalLengthAt = 2, eProtocolAt = 9, eSourceAt = 12, eDestinationAt = 16 };

// The first byte holds the version above the length of the header in words.
constexpr int cVersionShift = 4;
constexpr u8 cWordCountMask = 0x0F;
constexpr int cWordSize = 4;

constexpr SCodeName<u8> cProtocolNames[] = { { 1, "ICMP" }, { 6, "TCP" }, { 17, "UDP" } };

} // namespace

CIpFrame::CIpFrame(u8* buffer, u16 length) : mData(buffer)
{
    if (length < mcMinHeaderLength) {
        std::printf(
            "[ERROR] CIpFrame::Copy constructor() ERROR: Len %i is less than minimum size of ip header of %i. \n",
            length, mcMinHeaderLength);
    }
    if (length >= eTotalLengthAt + sizeof(length))
        qToBigEndian(length, mData + eTotalLengthAt);
}

u16 CIpFrame::totalLen() const
{
    return qFromBigEndian<u16>(mData + eTotalLengthAt);
}

u8 CIpFrame::version() const
{
    return *mData >> cVersionShift;
}

void CIpFrame::setVersion(u8 version)
{
    *mData = static_cast<u8>(version << cVersionShift | (*mData & cWordCountMask));
}

u8 CIpFrame::headerLength() const
{
    return (*mData & cWordCountMask) * cWordSize;
}

void CIpFrame::setHeadeLength(u8 bytes)
{
    *mData = (*mData & ~cWordCountMask) | (bytes / cWordSize & cWordCountMask);
}

void CIpFrame::setPlLen(u16 length)
{
    qToBigEndian<u16>(length + headerLength(), mData + eTotalLengthAt);
}

QString CIpFrame::protoStr() const
{
    return codeName(cProtocolNames, mData[eProtocolAt]);
}

QString CIpFrame::ipSrcStr() const
{
    return NMacIp::ipToStr(qFromLittleEndian<u32>(mData + eSourceAt));
}

QString CIpFrame::ipDestStr() const
{
    return NMacIp::ipToStr(qFromLittleEndian<u32>(mData + eDestinationAt));
}
