#include "CDeviceList.h"

#include <QDataStream>

bool CDeviceList::operator==(const CDeviceList& other) const
{
    return mSource == other.mSource && mSourceType == other.mSourceType && mDevices == other.mDevices;
}

QDataStream& operator<<(QDataStream& stream, const CDeviceList& list)
{
    return stream << list.source() << static_cast<qint32>(list.sourceType()) << list.devices();
}

QDataStream& operator>>(QDataStream& stream, CDeviceList& list)
{
    QString source;
    qint32 sourceType = 0;
    QMap<u32, CDeviceItem> devices;
    stream >> source >> sourceType >> devices;
    list.setSource(source);
    list.setSourceType(static_cast<CDeviceList::ESourceType>(sourceType));
    list.setDevices(devices);
    return stream;
}
