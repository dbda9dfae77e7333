// The devices that one source knows. Device lists travel between programs through the stream operators.
#pragma once

#include "CDeviceItem.h"

class Z7_EXPORT CDeviceList
{
public:
    // The programs that exchange device lists have their own kinds of source; the system only stores the number.
    enum ESourceType : i32 { E_SOURCE_DEFAULT = 0 };

    QString source() const { return mSource; }
    ESourceType sourceType() const { return mSourceType; }
    QMap<u32, CDeviceItem> devices() const { return mDevices; } // by serial number

    void setSource(const QString& source) { mSource = source; }
    void setSourceType(ESourceType type) { mSourceType = type; }
    void setDevices(const QMap<u32, CDeviceItem>& devices) { mDevices = devices; }

    bool operator==(const CDeviceList& other) const;
    bool operator!=(const CDeviceList& other) const { return !(*this == other); }

private:
    QString mSource;
    ESourceType mSourceType = E_SOURCE_DEFAULT;
    QMap<u32, CDeviceItem> mDevices;
};

Z7_EXPORT QDataStream& operator<<(QDataStream& stream, const CDeviceList& list);
Z7_EXPORT QDataStream& operator>>(QDataStream& stream, CDeviceList& list);
