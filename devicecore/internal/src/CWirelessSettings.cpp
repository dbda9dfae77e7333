#include "CWirelessSettings.h"

namespace {

bool isChannel(i32 channel)
{
    return channel >= 0 && channel <= 12;
}

QString addressOr(const QString& address, QLatin1String defaultAddress)
{
    return address.isEmpty() ? QString(defaultAddress) : address;
}

} // namespace

CWirelessSettings::~CWirelessSettings() = default;

bool CWirelessSettings::isNull() const
{
    return d->address.isEmpty() && d->subnetMask.isEmpty() && d->dhcpStartAddress.isEmpty()
           && d->dhcpEndAddress.isEmpty() && d->ssid.isEmpty() && !isChannel(d->channel);
}

void CWirelessSettings::setAddress(const QString& address)
{
    d->address = addressOr(address, mDEFAULTADRESS);
}

void CWirelessSettings::setSubnetMask(const QString& mask)
{
    d->subnetMask = addressOr(mask, mDEFAULTSUBNETMASK);
}

void CWirelessSettings::setDhcpStartAddress(const QString& address)
{
    d->dhcpStartAddress = addressOr(address, mDEFAULTDHCPSTARTADDRESS);
}

void CWirelessSettings::setDhcpEndAddress(const QString& address)
{
    d->dhcpEndAddress = addressOr(address, mDEFAULTDHCPENDADDRESS);
}

bool CWirelessSettings::setChannel(i32 channel)
{
    if (!isChannel(channel))
        return false;
    d->channel = channel;
    return true;
}

bool CWirelessSettings::setSSID(const QString& ssid)
{
    if (ssid.contains(QLatin1Char(' ')))
        return false;
    d->ssid = ssid;
    return true;
}
