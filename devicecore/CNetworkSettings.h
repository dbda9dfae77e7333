// The settings of a device's wired network: its address, where its log goes and how it sets its clock.
#pragma once

#include "CSharedValue.h"
#include "NTypes.h"
#include "z7Export.h"

#include <QString>

struct CNetworkSettingsData : QSharedData {
    i32 mode = 0;
    QString address = QLatin1String("000.000.000.000");
    QString subnetMask = QLatin1String("255.255.000.000");
    QString gateway = QLatin1String("000.000.000.000");
    QString syslogAddress = QLatin1String("000.000.000.000");
    QString ntpAddress;
    i32 ntpMode = 0;
    QString netConsoleAddress = QLatin1String("000.000.000.000");
    u32 netConsolePort = 6666;
    QString kernelLogLevel = QLatin1String("4");

    static constexpr auto fields()
    {
        using D = CNetworkSettingsData;
        return std::make_tuple(&D::mode, &D::address, &D::subnetMask, &D::gateway, &D::syslogAddress, &D::ntpAddress,
                               &D::ntpMode, &D::netConsoleAddress, &D::netConsolePort, &D::kernelLogLevel);
    }
};

class Z7_EXPORT CNetworkSettings : public CSharedValue<CNetworkSettings, CNetworkSettingsData>
{
public:
    // How the device gets its address.
    enum ENetworkMode : i32 { eModeUnknown = 0, eModeDisabled = 1, eModeStatic = 2, eModeIdSwitch = 3, eModeDhcp = 4 };
    enum ENtpMode : i32 { eNtpUnknown = 0, eNtpDisabled = 1, eNtpDaemon = 2, eNtpSetOnStartup = 3 };

    virtual ~CNetworkSettings();

    bool isNull() const; // both modes are set, but address, mask, syslog and NTP address are empty

    ENetworkMode mode() const { return static_cast<ENetworkMode>(d->mode); }
    QString modeStr() const; // as in the file; "UNKNOWN" for a number without a text
    QString address() const { return d->address; }
    QString subnetMask() const { return d->subnetMask; }
    QString gateway() const { return d->gateway; }
    QString syslogAddress() const { return d->syslogAddress; }
    QString ntpAddress() const { return d->ntpAddress; }
    ENtpMode ntpMode() const { return static_cast<ENtpMode>(d->ntpMode); }
    QString ntpModeStr() const;
    QString netConsoleAddress() const { return d->netConsoleAddress; } // receives the messages of the kernel
    u32 netConsolePort() const { return d->netConsolePort; }
    QString kernelLogLevel() const { return d->kernelLogLevel; }

    // Addresses are taken as they are. An empty one stands for the default, except for the NTP address.
    void setMode(ENetworkMode mode) { d->mode = mode; }
    void setModeStr(const QString& mode); // in any case; another text sets eModeUnknown
    void setAddress(const QString& address);
    void setSubnetMask(const QString& mask);
    void setGateway(const QString& address);
    void setSyslogAddress(const QString& address);
    void setNtpAddress(const QString& address) { d->ntpAddress = address; }
    void setNtpMode(ENtpMode mode) { d->ntpMode = mode; }
    void setNtpModeStr(const QString& mode);
    void setNetConsoleAddress(const QString& address);
    void setNetConsolePort(u32 port) { d->netConsolePort = port; }
    void setKernelLogLevel(const QString& level); // "0" to "7"; ignores any other text
};
