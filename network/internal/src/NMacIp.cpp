#include "NMacIp.h"

#include <QHostAddress>
#include <QtEndian>

QString NMacIp::macToStr(const u8* mac)
{
    return QString::fromLatin1(QByteArray(reinterpret_cast<const char*>(mac), cMacLength).toHex(':'));
}

QString NMacIp::ipToStr(u32 ip)
{
    return QHostAddress(qbswap(ip)).toString();
}

u16 NMacIp::chkSumRFC1071(const void* data, int length)
{
    const auto* bytes = static_cast<const u8*>(data);
    u64 sum = 0;
    for (int i = 0; i < length; ++i)
        sum += i % 2 == 0 ? bytes[i] : bytes[i] << 8;
    while (sum > NTypes::U16_MAX)
        sum = (sum & NTypes::U16_MAX) + (sum >> 16);
    return static_cast<u16>(~sum);
}

u16 NMacIp::swap16(u16 value)
{
    return qbswap(value);
}
