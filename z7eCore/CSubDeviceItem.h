// One sub-device (drive) of a device in a device list.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QString>

class QDataStream;

class Z7_EXPORT CSubDeviceItem
{
public:
    CSubDeviceItem() = default;
    CSubDeviceItem(u8 id, const QString& name) : mId(id), mName(name) { }

    u8 id() const { return mId; }
    QString name() const { return mName; }

    void setId(u8 id) { mId = id; }
    void setName(const QString& name) { mName = name; }

    bool operator==(const CSubDeviceItem& other) const;
    bool operator!=(const CSubDeviceItem& other) const { return !(*this == other); }

private:
    u8 mId = 0;
    QString mName;
};

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CSubDeviceItem& item);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CSubDeviceItem& item);
