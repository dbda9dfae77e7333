// An Ethernet II frame, in a buffer of its own or in the caller's. Messages go to standard output.
#pragma once

#include "NMacIp.h"

#include <memory>

class Z7_EXPORT CEthernetFrame
{
public:
    enum EtherType : u16 { eIpV4 = 0x0008, eArp = 0x0608, eIpV6 = 0xDD86, eUnknown = 0xFFFF };

    static constexpr int mcHeaderLength = 14;
    static constexpr int mcMaxPayloadLength = 1500;

    // As long as a frame can be, and all zero but for its unknown type.
    CEthernetFrame();
    // The length of such a frame can't be changed. With one that no frame can have, the payload is empty.
    CEthernetFrame(u8* buffer, int length);

    u8* data() const { return mData; }
    int frameLen() const { return mcHeaderLength + mPayloadLength; }
    bool setFrameLen(int length);
    u8* payLoad() const { return mData + mcHeaderLength; }
    int plLen() const { return mPayloadLength; }
    bool setPlLen(int length);

    u16 ethType() const;
    void setEthType(u16 type);
    QString ethTypeStr() const;

    void macDest(u8 (&mac)[NMacIp::cMacLength]) const;
    void setMacDest(const u8* mac);
    QString macDestStr() const;
    void macSrc(u8 (&mac)[NMacIp::cMacLength]) const;
    void setMacSrc(const u8* mac);
    QString macSrcStr() const;
    void setHeader(const u8* dest, const u8* src, EtherType type);

    // The frame check sequence: the CRC-32 of all but the last four bytes. It is kept beside the buffer, not in it.
    u32 calcFsc() const;
    u32* fscAddr() { return &mFsc; }
    void setFsc() { mFsc = calcFsc(); }
    bool checkFrame() const { return true; }

private:
    bool takeFrameLength(int length);
    bool takePayloadLength(int length);

    std::unique_ptr<u8[]> mOwnBuffer;
    u8* mData;
    int mPayloadLength = 0;
    u32 mFsc = 0;
};
