// What devices and their drives have in common in a device configuration: name, comment, hardware id, configuration.
//
//   CBaseElement
//      CDeviceBaseElement       a device without a kind
//         CDeviceElement        a device; holds its drives as CSubDeviceElement
//      CSubDeviceBaseElement    a drive without a kind
//         CSubDeviceVX2Element  a drive of the older family
//         CSubDeviceVX3Element  a drive of the current family
#pragma once

#include "CDeviceHardwareId.h"
#include "CSharedValue.h"
#include "Nz7eDeviceCore.h"
#include "z7Export.h"

#include <QString>

class CDeviceBaseElement;
class CDeviceElement;
class CFileElement;
class CSubDeviceBaseElement;
class CSubDeviceVX2Element;
class CSubDeviceVX3Element;

struct CBaseElementData : QSharedData {
    QString name;
    QString comment;
    CDeviceHardwareId hardwareId;
    QString configurationName = QLatin1String("STD");
    u8 driveId = NTypes::U8_MAX; // 255: none

    static constexpr auto fields()
    {
        using D = CBaseElementData;
        return std::make_tuple(&D::name, &D::comment, &D::hardwareId, &D::configurationName, &D::driveId);
    }
};

class Z7_EXPORT CBaseElement : public CSharedValue<CBaseElement, CBaseElementData>
{
public:
    virtual ~CBaseElement();

    virtual Nz7eDeviceCore::EElementType type() const { return Nz7eDeviceCore::eElementUnknown; }
    virtual bool isNull() const { return CSharedValue::isNull(); }
    virtual void clear() { CSharedValue::clear(); }

    virtual QString name() const { return d->name; }
    virtual void setName(const QString& name) { d->name = name; }
    virtual QString comment() const { return d->comment; }
    virtual void setComment(const QString& comment) { d->comment = comment; }

    // The product data are parts of the hardware id.
    virtual const CDeviceHardwareId& hardwareId() const { return d->hardwareId; }
    virtual QString hardwareIdStr() const { return d->hardwareId.hardwareId(); }
    virtual void setHardwareId(const CDeviceHardwareId& id) { d->hardwareId = id; }
    virtual void setHardwareId(const QString& id) { d->hardwareId = id; }
    virtual u16 productId() const { return d->hardwareId.platform(); }
    virtual void setProductId(u16 id) { d->hardwareId.setPlatform(id); }
    virtual u16 productVersion() const { return d->hardwareId.version(); }
    virtual void setProductVersion(u16 version) { d->hardwareId.setVersion(version); }
    virtual u16 productRevision() const { return d->hardwareId.revision(); }
    virtual void setProductRevision(u16 revision) { d->hardwareId.setRevision(revision); }
    virtual QString productName() const { return d->hardwareId.name(); }
    virtual void setProductName(const QString& name) { d->hardwareId.setName(name); }

    virtual QString configurationName() const { return d->configurationName; }
    virtual void setConfigurationName(const QString& name) { d->configurationName = name; }
    virtual u8 driveId() const { return d->driveId; }
    virtual void setDriveId(u8 id) { d->driveId = id; }

    // What the element is. Converting it to something that it isn't gives an empty element, or null.
    virtual bool isDevice() const { return false; }
    virtual bool isSubDevice() const { return false; }
    virtual bool isVX2SubDevice() const { return false; }
    virtual bool isVX3SubDevice() const { return false; }
    virtual CDeviceElement toDevice() const;
    virtual CDeviceElement* toDevicePtr() { return nullptr; }
    virtual CDeviceBaseElement toBaseDevice() const;
    virtual CDeviceBaseElement* toBaseDevicePtr() { return nullptr; }
    virtual CSubDeviceBaseElement toBaseSubDevice() const;
    virtual CSubDeviceBaseElement* toBaseSubDevicePtr() { return nullptr; }
    virtual CSubDeviceVX2Element toVX2SubDevice() const;
    virtual CSubDeviceVX2Element* toVX2SubDevicePtr() { return nullptr; }
    virtual CSubDeviceVX3Element toVX3SubDevice() const;
    virtual CSubDeviceVX3Element* toVX3SubDevicePtr() { return nullptr; }

    // A path with the last folder of the old name renamed. What comes back is the directory, without a "/" at its end
    // and without the file; a path without such a folder stays as it is.
    QString replacePartOfFilePath(const QString& path, const QString& oldPart, const QString& newPart) const;

    // The same for a device's folder in a project, and for a configuration's folder on the controller. These two know
    // where that folder stands, so a device or configuration may also be called "conf" or "param".
    QString adaptFilePathToDeviceName(const QString& path, const QString& oldName, const QString& newName) const;
    QString adaptFilePathToConfigurationName(const QString& path, const QString& oldName, const QString& newName) const;

protected:
    void adaptProjectPath(CFileElement& file, const QString& oldDeviceName, const QString& newDeviceName) const;
    void adaptDevicePath(CFileElement& file, const QString& oldConfiguration, const QString& newConfiguration) const;
};
