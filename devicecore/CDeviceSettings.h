// The names of a device and of its sub-devices, as the device settings file holds them.
#pragma once

#include "CSharedValue.h"
#include "NTypes.h"
#include "z7Export.h"

#include <QMap>
#include <QString>

struct CDeviceSettingsData : QSharedData {
    QString deviceName = QLatin1String(""); // empty, not null: streams tell the two apart
    QMap<u8, QString> subDeviceNames;

    static constexpr auto fields()
    {
        using D = CDeviceSettingsData;
        return std::make_tuple(&D::deviceName, &D::subDeviceNames);
    }
};

class Z7_EXPORT CDeviceSettings : public CSharedValue<CDeviceSettings, CDeviceSettingsData>
{
public:
    virtual ~CDeviceSettings();

    QString deviceName() const { return d->deviceName; }
    QString deviceName(const QString& defaultName) const; // the default stands in for an empty name
    void setDeviceName(const QString& name) { d->deviceName = name; }

    QString subDeviceName(u8 id) const { return d->subDeviceNames.value(id); }
    QString subDeviceName(u8 id, const QString& defaultName) const; // the default only when the id has no entry
    QMap<u8, QString> subDeviceNameMap() const { return d->subDeviceNames; }
    void setSubDeviceName(const QString& name, u8 id) { d->subDeviceNames.insert(id, name); }
};
