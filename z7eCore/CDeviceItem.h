// One device of a device list: who it is, how it is reached, and its sub-devices.
#pragma once

#include "CSubDeviceItem.h"
#include "NDeviceConf.h"

#include <QHostAddress>
#include <QMap>

class Z7_EXPORT CDeviceItem
{
public:
    // The programs that exchange device lists have their own kinds of address; the system only stores the number.
    enum EHostAddrType : i32 { E_HOST_ADDR_DEFAULT = 0 };

    u32 serial() const { return mSerial; }
    QString name() const { return mName; }
    EHostAddrType hostAddressType() const { return mHostAddressType; }
    QHostAddress hostAddress() const { return mHostAddress; }
    u16 port() const { return mPort; }
    QString hardwareId() const { return mHardwareId; } // text form of a CDeviceHardwareId
    QString configurationName() const { return mConfigurationName; }
    NDeviceConf::EDeviceClass deviceClass() const { return mDeviceClass; }
    QMap<u8, CSubDeviceItem> subDevices() const { return mSubDevices; } // by id

    void setSerial(u32 serial) { mSerial = serial; }
    void setName(const QString& name) { mName = name; }
    void setHostAddressType(EHostAddrType type) { mHostAddressType = type; }
    void setHostAddress(const QHostAddress& address) { mHostAddress = address; }
    void setPort(u16 port) { mPort = port; }
    void setHardwareId(const QString& hardwareId) { mHardwareId = hardwareId; }
    void setConfigurationName(const QString& name) { mConfigurationName = name; }
    void setDeviceClass(NDeviceConf::EDeviceClass deviceClass) { mDeviceClass = deviceClass; }
    void setSubDevices(const QMap<u8, CSubDeviceItem>& subDevices) { mSubDevices = subDevices; }

    bool operator==(const CDeviceItem& other) const;
    bool operator!=(const CDeviceItem& other) const { return !(*this == other); }

    friend Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CDeviceItem& item);
    friend Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CDeviceItem& item);

private:
    // Values that the programs at both ends exchange among themselves. Nothing here reads them, but a list that is
    // passed on must not lose them.
    struct SForeign {
        QString text;
        bool flagA = false;
        bool flagB = false;
        i32 number = 0;
    };

    u32 mSerial = 0;
    QString mName;
    EHostAddrType mHostAddressType = E_HOST_ADDR_DEFAULT;
    QHostAddress mHostAddress;
    u16 mPort = 0;
    QString mHardwareId;
    QString mConfigurationName;
    NDeviceConf::EDeviceClass mDeviceClass = NDeviceConf::E_CLASS_UNDEFINED;
    QMap<u8, CSubDeviceItem> mSubDevices;
    SForeign mForeign;
};

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CDeviceItem& item);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CDeviceItem& item);
