// One device in the answer to a Ping.
#pragma once

#include "NTypes.h"

class CPingDevInfo
{
public:
    static constexpr u8 mcBigEndian = 0x01;
    static constexpr u8 mcIntegrityCheck = 0x02;

    CPingDevInfo() = default;
    CPingDevInfo(u32 serialNo, u8 subIdCount, u8 infoMask)
        : mSerialNo(serialNo), mSubIdCount(subIdCount), mInfoMask(infoMask)
    {
    }

    bool isBigEndian() const { return (mInfoMask & mcBigEndian) != 0; }
    void setIsBigEndian(bool on) { setInfo(mcBigEndian, on); }

    // The server takes commands for this device only with a correct checksum.
    bool integrityCheckRequired() const { return (mInfoMask & mcIntegrityCheck) != 0; }
    void setIntegrityCheckRequired(bool on) { setInfo(mcIntegrityCheck, on); }

    u32 mSerialNo = 0;
    u8 mSubIdCount = 0;
    u8 mInfoMask = 0;

private:
    void setInfo(u8 bit, bool on) { mInfoMask = static_cast<u8>(on ? mInfoMask | bit : mInfoMask & ~bit); }
};
