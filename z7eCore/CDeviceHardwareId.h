// The hardware id of a device: what it is (prefix and platform), which version and revision, and a name.
//
// As text, with all numbers as three digits:
//     U016_001_002_NAME   with version and revision
//     U016_001_NAME       without a revision (the short form)
//     U016_NAME           without a version
//     NAME                anything else
// "_NAME" is missing when there is no name. Any text comes back unchanged after it was parsed. The other way round one
// thing gets lost: a name that begins with three digits, in an id without revision, is read as its revision.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QString>

class QDataStream;

class Z7_EXPORT CDeviceHardwareId
{
public:
    CDeviceHardwareId() = default;
    CDeviceHardwareId(const CDeviceHardwareId&) = default;
    CDeviceHardwareId& operator=(const CDeviceHardwareId&) = default;
    virtual ~CDeviceHardwareId();

    CDeviceHardwareId& operator=(const QString& text);
    void setHardwareId(const QString& text);
    QString hardwareId() const;
    QString shortHardwareId() const; // empty when the id has no complete short form
    operator QString() const { return hardwareId(); }

    bool operator==(const CDeviceHardwareId& other) const;
    bool operator!=(const CDeviceHardwareId& other) const { return !(*this == other); }

    QString prefix() const { return mPrefix; }
    u16 platform() const { return mPlatform; }
    u16 version() const { return mVersion; }
    u16 revision() const { return mRevision; }
    QString name() const { return mName; }

    void setPrefix(const QString& prefix) { mPrefix = prefix; }
    void setPlatform(u16 platform) { mPlatform = platform; }
    void setVersion(u16 version) { mVersion = version; }
    void setRevision(u16 revision) { mRevision = revision; }
    void setName(const QString& name) { mName = name; }

private:
    static constexpr u16 mcNoNumber = 0xFFFF;

    bool hasMinimumForm() const;
    bool hasShortForm() const;
    bool hasFullForm() const;

    QString mPrefix;
    u16 mPlatform = mcNoNumber;
    u16 mVersion = mcNoNumber;
    u16 mRevision = mcNoNumber;
    QString mName;
};

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CDeviceHardwareId& id);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CDeviceHardwareId& id);
