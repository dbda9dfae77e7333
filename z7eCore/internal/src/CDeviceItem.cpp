#include "CDeviceItem.h"

#include <QDataStream>

#include <tuple>

bool CDeviceItem::operator==(const CDeviceItem& other) const
{
    const auto fields = [](const CDeviceItem& item) {
        return std::tie(item.mSerial, item.mName, item.mHostAddressType, item.mHostAddress, item.mPort,
                        item.mHardwareId, item.mConfigurationName, item.mDeviceClass, item.mSubDevices,
                        item.mForeign.text, item.mForeign.flagA, item.mForeign.flagB, item.mForeign.number);
    };
    return fields(*this) == fields(other);
}

// Programs of other versions read these bytes: the order and the widths stay as they are.
QDataStream& operator<<(QDataStream& stream, const CDeviceItem& item)
{
    return stream << item.mSerial << item.mName << static_cast<qint32>(item.mHostAddressType) << item.mHostAddress
                  << item.mPort << item.mHardwareId << item.mForeign.text << item.mConfigurationName
                  << item.mForeign.flagA << item.mForeign.flagB << static_cast<qint32>(item.mDeviceClass)
                  << item.mForeign.number << item.mSubDevices;
}

QDataStream& operator>>(QDataStream& stream, CDeviceItem& item)
{
    qint32 hostAddressType = 0;
    qint32 deviceClass = 0;
    stream >> item.mSerial >> item.mName >> hostAddressType >> item.mHostAddress >> item.mPort >> item.mHardwareId
        >> item.mForeign.text >> item.mConfigurationName >> item.mForeign.flagA >> item.mForeign.flagB >> deviceClass
        >> item.mForeign.number >> item.mSubDevices;
    item.mHostAddressType = static_cast<CDeviceItem::EHostAddrType>(hostAddressType);
    item.mDeviceClass = static_cast<NDeviceConf::EDeviceClass>(deviceClass);
    return stream;
}
