#include "CDeviceSettings.h"

CDeviceSettings::~CDeviceSettings() = default;

QString CDeviceSettings::deviceName(const QString& defaultName) const
{
    return d->deviceName.isEmpty() ? defaultName : d->deviceName;
}

QString CDeviceSettings::subDeviceName(u8 id, const QString& defaultName) const
{
    return d->subDeviceNames.value(id, defaultName);
}
