#include "CSubDeviceItem.h"

#include <QDataStream>

bool CSubDeviceItem::operator==(const CSubDeviceItem& other) const
{
    return mId == other.mId && mName == other.mName;
}

QDataStream& operator<<(QDataStream& stream, const CSubDeviceItem& item)
{
    return stream << item.id() << item.name();
}

QDataStream& operator>>(QDataStream& stream, CSubDeviceItem& item)
{
    u8 id = 0;
    QString name;
    stream >> id >> name;
    item = CSubDeviceItem(id, name);
    return stream;
}
