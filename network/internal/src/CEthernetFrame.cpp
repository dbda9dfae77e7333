#include "CEthernetFrame.h"

#include "CMath.h"
#include "CodeName.h"

#include <QtEndian>

#include <cstdio>
#include <cstring>

namespace {

enum EOffset { eDestinationAt = 0, eSourceAt = 6, eTypeAt = 12 };

constexpr SCodeName<u16> cTypeNames[] = {
    { CEthernetFrame::eIpV4, "IPV4" },
    { CEthernetFrame::eArp, "ARP" },
    { CEthernetFrame::eIpV6, "IPV6" },
    { CEthernetFrame::eUnknown, "unknown" },
};

} // namespace

CEthernetFrame::CEthernetFrame()
    : mOwnBuffer(std::make_unique<u8[]>(mcHeaderLength + mcMaxPayloadLength)),
      mData(mOwnBuffer.get()),
      mPayloadLength(mcMaxPayloadLength)
{
    setEthType(eUnknown);
}

CEthernetFrame::CEthernetFrame(u8* buffer, int length) : mData(buffer)
{
    takeFrameLength(length);
}

bool CEthernetFrame::setFrameLen(int length)
{
    if (mOwnBuffer)
        return takeFrameLength(length);
    std::puts("[ERROR] CEthernetFrame::setFrameLen() ERROR: Cannot change frame len with external buffer!");
    return false;
}

bool CEthernetFrame::setPlLen(int length)
{
    if (mOwnBuffer)
        return takePayloadLength(length);
    std::puts("[ERROR] CEthernetFrame::setPlLen() ERROR: Cannot change payload len with external buffer!");
    return false;
}

bool CEthernetFrame::takeFrameLength(int length)
{
    std::printf("[debug] CEthernetFrame::setFrameLen(%i) Payload Len = %i\n", length, length - mcHeaderLength);
    return takePayloadLength(length - mcHeaderLength);
}

bool CEthernetFrame::takePayloadLength(int length)
{
    if (length < 0 || length > mcMaxPayloadLength) {
        std::printf("[ERROR] CEthernetFrame::setPlLen(%i) ERROR: Len must be between %i and %i. \n", length, 0,
                    mcMaxPayloadLength);
        return false;
    }
    mPayloadLength = length;
    std::printf("[debug] CEthernetFrame::setPlLen() Payload len set to %i\n", length);
    return true;
}

u16 CEthernetFrame::ethType() const
{
    return qFromLittleEndian<u16>(mData + eTypeAt);
}

void CEthernetFrame::setEthType(u16 type)
{
    qToLittleEndian(type, mData + eTypeAt);
}

QString CEthernetFrame::ethTypeStr() const
{
    return codeName(cTypeNames, ethType());
}

void CEthernetFrame::macDest(u8 (&mac)[NMacIp::cMacLength]) const
{
    std::memcpy(mac, mData + eDestinationAt, sizeof(mac));
}

void CEthernetFrame::setMacDest(const u8* mac)
{
    std::memmove(mData + eDestinationAt, mac, NMacIp::cMacLength);
}

QString CEthernetFrame::macDestStr() const
{
    return NMacIp::macToStr(mData + eDestinationAt);
}

void CEthernetFrame::macSrc(u8 (&mac)[NMacIp::cMacLength]) const
{
    std::memcpy(mac, mData + eSourceAt, sizeof(mac));
}

void CEthernetFrame::setMacSrc(const u8* mac)
{
    std::memmove(mData + eSourceAt, mac, NMacIp::cMacLength);
}

QString CEthernetFrame::macSrcStr() const
{
    return NMacIp::macToStr(mData + eSourceAt);
}

void CEthernetFrame::setHeader(const u8* dest, const u8* src, EtherType type)
{
    setEthType(type);
    setMacDest(dest);
    setMacSrc(src);
}

u32 CEthernetFrame::calcFsc() const
{
    const int covered = frameLen() - static_cast<int>(sizeof(mFsc));
    std::printf("[debug] CEthernetFrame::calcFsc(): data addr = %p, size = %i\n", static_cast<void*>(mData), covered);
    return CMath::crc32(mData, covered);
}
