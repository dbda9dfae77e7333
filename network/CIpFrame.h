// A view on an IPv4 packet (RFC 791) in the caller's buffer. Its lengths are ordinary numbers of bytes.
#pragma once

#include "NMacIp.h"

class Z7_EXPORT CIpFrame
{
public:
    static constexpr int mcMinHeaderLength = 20;

    // Writes `length` into the packet as its total length. A buffer that is too short for a header is only reported,
    // on standard output.
    CIpFrame(u8* buffer, u16 length);

    u8* data() const { return mData; }
    u8* header() const { return mData; }
    u16 totalLen() const;

    u8 version() const;
    void setVersion(u8 version);
    u8 headerLength() const;
    void setHeadeLength(u8 bytes); // a multiple of 4, up to 60

    u8* payLoad() const { return mData + headerLength(); }
    int plLen() const { return totalLen() - headerLength(); }
    void setPlLen(u16 length);

    QString protoStr() const;
    QString ipSrcStr() const;
    QString ipDestStr() const;

private:
    u8* mData;
};
