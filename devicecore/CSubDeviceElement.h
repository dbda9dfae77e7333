// Holds one drive of either family, or none. Devices keep their drives in this form.
//
// An empty holder ignores all setters, and getters answer as below. It is equal to nothing, not even to itself, and
// assigning it changes nothing: once a holder holds a drive, it always holds one.
#pragma once

#include "CSubDeviceVX2Element.h"
#include "CSubDeviceVX3Element.h"

#include <memory>

class CSubDeviceElement;

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CSubDeviceElement& holder);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CSubDeviceElement& holder);

class Z7_EXPORT CSubDeviceElement
{
public:
    CSubDeviceElement() = default;
    CSubDeviceElement(const CSubDeviceVX2Element& element);
    CSubDeviceElement(const CSubDeviceVX3Element& element);
    CSubDeviceElement(const CSubDeviceElement& other);
    CSubDeviceElement& operator=(const CSubDeviceVX2Element& element);
    CSubDeviceElement& operator=(const CSubDeviceVX3Element& element);
    CSubDeviceElement& operator=(const CSubDeviceElement& other);
    virtual ~CSubDeviceElement();

    // The family of the other holder decides: a drive of another family counts as an empty one of that family.
    bool operator==(const CSubDeviceElement& other) const;
    bool operator!=(const CSubDeviceElement& other) const { return !(*this == other); }

    virtual bool isVX2() const { return mHeld && mHeld->isVX2SubDevice(); }
    virtual bool isVX3() const { return mHeld && mHeld->isVX3SubDevice(); }
    virtual CSubDeviceVX2Element toVX2() const { return mHeld ? mHeld->toVX2SubDevice() : CSubDeviceVX2Element(); }
    virtual CSubDeviceVX3Element toVX3() const { return mHeld ? mHeld->toVX3SubDevice() : CSubDeviceVX3Element(); }
    virtual bool isNull() const { return !mHeld || mHeld->isNull(); }
    virtual Nz7eDeviceCore::EElementType type() const;
    virtual void clear(); // the drive, which keeps its family

    virtual u32 deviceSerial() const { return mHeld ? mHeld->deviceSerial() : 0; }
    virtual void setDeviceSerial(u32 serial);
    virtual QString deviceName() const { return mHeld ? mHeld->deviceName() : QString(); }
    virtual void setDeviceName(const QString& name);
    virtual void setDeviceNameAndAdaptPaths(const QString& name);
    virtual void adaptProjectPaths(const QString& newDeviceName);

    virtual QString name() const { return mHeld ? mHeld->name() : QString(); }
    void setName(const QString& name);
    virtual QString comment() const { return mHeld ? mHeld->comment() : QString(); }
    virtual void setComment(const QString& comment);
    virtual QString configurationName() const { return mHeld ? mHeld->configurationName() : QString(); }
    virtual void setConfigurationName(const QString& name);
    virtual void setConfigurationNameAndAdaptPaths(const QString& name);
    virtual CDeviceHardwareId hardwareId() const { return mHeld ? mHeld->hardwareId() : CDeviceHardwareId(); }
    virtual QString hardwareIdStr() const { return mHeld ? mHeld->hardwareIdStr() : QString(); }
    virtual void setHardwareId(const CDeviceHardwareId& id);
    virtual void setHardwareId(const QString& id);
    virtual u8 driveId() const { return mHeld ? mHeld->driveId() : NTypes::U8_MAX; }
    virtual void setDriveId(u8 id);
    u32 busId() const { return mHeld ? mHeld->busId() : NTypes::U32_MAX; }
    void setBusId(u32 id);

    virtual QString parameterFileName() const { return mHeld ? mHeld->parameterFileName() : QString(); }
    virtual void setParameterFileName(const QString& path);
    virtual CFileElement parameterFile() const { return mHeld ? mHeld->parameterFile() : CFileElement(); }
    virtual void setParameterFile(const CFileElement& file);
    virtual QList<CFileElement> allFiles() const { return mHeld ? mHeld->allFiles() : QList<CFileElement>(); }

private:
    std::unique_ptr<CSubDeviceBaseElement> mHeld;
};
