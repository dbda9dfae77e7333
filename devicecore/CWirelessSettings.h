// The settings of a device's wireless network, which the device itself offers.
#pragma once

#include "CSharedValue.h"
#include "NTypes.h"
#include "z7Export.h"

#include <QString>

struct CWirelessSettingsData : QSharedData {
    CWirelessSettingsData();

    QString address;
    QString subnetMask;
    QString dhcpStartAddress;
    QString dhcpEndAddress;
    i32 channel;
    QString ssid;

    static constexpr auto fields()
    {
        using D = CWirelessSettingsData;
        return std::make_tuple(&D::address, &D::subnetMask, &D::dhcpStartAddress, &D::dhcpEndAddress, &D::channel,
                               &D::ssid);
    }
};

class Z7_EXPORT CWirelessSettings : public CSharedValue<CWirelessSettings, CWirelessSettingsData>
{
public:
    static constexpr QLatin1String mDEFAULTADRESS { "192.168.20.1" };
    static constexpr QLatin1String mDEFAULTSUBNETMASK { "255.255.255.000" };
    static constexpr QLatin1String mDEFAULTDHCPSTARTADDRESS { "192.168.20.10" };
    static constexpr QLatin1String mDEFAULTDHCPENDADDRESS { "192.168.20.20" };
    static constexpr i32 mDEFAULTCHANNEL = 8;
    static constexpr QLatin1String mDEFAULTSSID { "VX3" };

    virtual ~CWirelessSettings();

    bool isNull() const; // all texts are empty and the channel is none; only a stream can bring that about

    QString address() const { return d->address; }
    QString subnetMask() const { return d->subnetMask; }
    QString dhcpStartAddress() const { return d->dhcpStartAddress; } // the addresses that the device gives to others
    QString dhcpEndAddress() const { return d->dhcpEndAddress; }
    i32 channel() const { return d->channel; }
    QString ssid() const { return d->ssid; }

    // Addresses are taken as they are; an empty one stands for the default.
    void setAddress(const QString& address);
    void setSubnetMask(const QString& mask);
    void setDhcpStartAddress(const QString& address);
    void setDhcpEndAddress(const QString& address);
    // False, and nothing changed, for a channel outside 0 to 12 and for a name with a blank.
    bool setChannel(i32 channel);
    bool setSSID(const QString& ssid);
};

inline CWirelessSettingsData::CWirelessSettingsData()
    : address(CWirelessSettings::mDEFAULTADRESS),
      subnetMask(CWirelessSettings::mDEFAULTSUBNETMASK),
      dhcpStartAddress(CWirelessSettings::mDEFAULTDHCPSTARTADDRESS),
      dhcpEndAddress(CWirelessSettings::mDEFAULTDHCPENDADDRESS),
      channel(CWirelessSettings::mDEFAULTCHANNEL),
      ssid(CWirelessSettings::mDEFAULTSSID)
{
}
