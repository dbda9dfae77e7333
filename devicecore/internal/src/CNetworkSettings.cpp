#include "CNetworkSettings.h"

#include "CStr.h"

namespace {

// The texts of the modes in the file, by number.
constexpr QLatin1String cModeTexts[] = { QLatin1String("UNKNOWN"), QLatin1String("DISABLED"), QLatin1String("STATIC"),
                                         QLatin1String("ID_SWITCH"), QLatin1String("DHCP") };
constexpr QLatin1String cNtpModeTexts[] = { QLatin1String("UNKNOWN"), QLatin1String("NTP_DISABLE"),
                                            QLatin1String("NTP_DAEMON"), QLatin1String("NTP_SET_ON_STARTUP") };

template<i32 count>
QString textOf(i32 mode, const QLatin1String (&texts)[count])
{
    return mode > 0 && mode < count ? texts[mode] : texts[0];
}

template<i32 count>
i32 modeOf(const QString& text, const QLatin1String (&texts)[count])
{
    for (i32 mode = 1; mode < count; mode++)
        if (text.compare(texts[mode], Qt::CaseInsensitive) == 0)
            return mode;
    return 0;
}

QString orDefault(const QString& text, QString CNetworkSettingsData::*field)
{
    return text.isEmpty() ? CNetworkSettingsData().*field : text;
}

} // namespace

CNetworkSettings::~CNetworkSettings() = default;

bool CNetworkSettings::isNull() const
{
    return d->mode != eModeUnknown && d->ntpMode != eNtpUnknown && d->address.isEmpty() && d->subnetMask.isEmpty()
           && d->syslogAddress.isEmpty() && d->ntpAddress.isEmpty();
}

QString CNetworkSettings::modeStr() const
{
    return textOf(d->mode, cModeTexts);
}

QString CNetworkSettings::ntpModeStr() const
{
    return textOf(d->ntpMode, cNtpModeTexts);
}

void CNetworkSettings::setModeStr(const QString& mode)
{
    d->mode = modeOf(mode, cModeTexts);
}

void CNetworkSettings::setNtpModeStr(const QString& mode)
{
    d->ntpMode = modeOf(mode, cNtpModeTexts);
}

void CNetworkSettings::setAddress(const QString& address)
{
    d->address = orDefault(address, &CNetworkSettingsData::address);
}

void CNetworkSettings::setSubnetMask(const QString& mask)
{
    d->subnetMask = orDefault(mask, &CNetworkSettingsData::subnetMask);
}

void CNetworkSettings::setGateway(const QString& address)
{
    d->gateway = orDefault(address, &CNetworkSettingsData::gateway);
}

void CNetworkSettings::setSyslogAddress(const QString& address)
{
    d->syslogAddress = orDefault(address, &CNetworkSettingsData::syslogAddress);
}

void CNetworkSettings::setNetConsoleAddress(const QString& address)
{
    d->netConsoleAddress = orDefault(address, &CNetworkSettingsData::netConsoleAddress);
}

void CNetworkSettings::setKernelLogLevel(const QString& level)
{
    u32 number = 0;
    if (CStr::strToU32(level, number, 10) && number <= 7)
        d->kernelLogLevel = level;
}
