// A view on an ARP packet for Ethernet and IPv4 (RFC 826) in the caller's buffer.
#pragma once

#include "NMacIp.h"

class Z7_EXPORT CArpFrame
{
public:
    enum EOperation : u16 { eRequest = 0x0100, eAnswer = 0x0200 };

    static constexpr int mcSize = 28;

    // A buffer that is too short is only reported, on standard output.
    CArpFrame(u8* buffer, int length);

    // Makes it a request; the addresses stay.
    void init();

    u16 operation() const;
    void setOperation(u16 operation);
    QString operationStr() const;

    void macSrc(u8 (&mac)[NMacIp::cMacLength]) const;
    void setMacSrc(const u8* mac);
    QString macSrcStr() const;
    void ipSrc(u32& ip) const;
    void setIpSrc(u32 ip);
    QString ipSrcStr() const;

    void macDest(u8 (&mac)[NMacIp::cMacLength]) const;
    void setMacDest(const u8* mac);
    QString macDestStr() const;
    void ipDest(u32& ip) const;
    void setIpDest(u32 ip);
    QString ipDestStr() const;

private:
    u8* mData;
};
