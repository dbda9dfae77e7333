// The address of one sub-device (a drive) of a device.
#pragma once

#include "NTypes.h"

#include <tuple>

class CSubDeviceAddress
{
public:
    CSubDeviceAddress() = default;
    CSubDeviceAddress(u32 serial, u8 subId) : mSerial(serial), mSubId(subId) { }

    u32 serial() const { return mSerial; }
    void setSerial(u32 serial) { mSerial = serial; }
    u8 subId() const { return mSubId; }
    void setSubId(u8 subId) { mSubId = subId; }

    bool operator<(const CSubDeviceAddress& other) const
    {
        return std::tie(mSerial, mSubId) < std::tie(other.mSerial, other.mSubId);
    }
    bool operator==(const CSubDeviceAddress& other) const { return mSerial == other.mSerial && mSubId == other.mSubId; }

private:
    u32 mSerial = 0;
    u8 mSubId = 0;
};
