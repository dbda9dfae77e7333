// What drives of both families have in common. Setters that get a file without a device path fill in the standard one.
#pragma once

#include "CBaseElement.h"
#include "CFileElement.h"

class CSubDeviceItem;

struct CSubDeviceBaseElementData : QSharedData {
    u32 deviceSerial = 0; // of the device that the drive belongs to, as is its name
    QString deviceName = QLatin1String("");
    u32 busId = NTypes::U32_MAX;
    CFileElement parameterFile;

    static constexpr auto fields()
    {
        using D = CSubDeviceBaseElementData;
        return std::make_tuple(&D::deviceSerial, &D::deviceName, &D::busId, &D::parameterFile);
    }
};

class Z7_EXPORT CSubDeviceBaseElement
    : public CSharedValue<CSubDeviceBaseElement, CSubDeviceBaseElementData, CBaseElement>
{
public:
    ~CSubDeviceBaseElement() override;

    bool isSubDevice() const override { return true; }
    CSubDeviceBaseElement toBaseSubDevice() const override { return *this; }
    CSubDeviceBaseElement* toBaseSubDevicePtr() override { return this; }

    virtual u32 deviceSerial() const { return d->deviceSerial; }
    virtual void setDeviceSerial(u32 serial) { d->deviceSerial = serial; }
    virtual QString deviceName() const { return d->deviceName; }
    virtual void setDeviceName(const QString& name) { d->deviceName = name; }

    // When the device or the configuration gets a new name, the files follow: the first also stores the device's name,
    // the second doesn't.
    virtual void setDeviceNameAndAdaptPaths(const QString& name);
    virtual void adaptProjectPaths(const QString& newDeviceName);
    virtual void setConfigurationNameAndAdaptPaths(const QString& name);

    virtual u32 busId() const { return d->busId; }
    virtual void setBusId(u32 id) { d->busId = id; }

    virtual QString parameterFileName() const { return d->parameterFile.fileName(); }
    virtual void setParameterFileName(const QString& path); // takes the name without its directories
    virtual CFileElement parameterFile() const { return d->parameterFile; }
    virtual void setParameterFile(const CFileElement& file);
    virtual QList<CFileElement> allFiles() const; // those that have a name

    virtual void setData(const CSubDeviceItem& item); // id and name
};
