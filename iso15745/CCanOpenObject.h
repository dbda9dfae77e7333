// An entry in the object dictionary of a CANopen device. Limits and values are the texts that the file gives.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QList>
#include <QMap>
#include <QString>

class Z7_EXPORT CCanOpenSubObject
{
public:
    enum EPdoMapping : i32 { eMapNo, eMapDefault, eMapOptional, eMapTPDO, eMapRPDO, eMapInvalid = 255 };
    enum EAccessType : i32 { eAccessRO, eAccessWO, eAccessRW, eAccessConst, eAccessInvalid = 255 };

    CCanOpenSubObject() = default;
    CCanOpenSubObject(u32 index, const QString& name, u8 objectType)
        : mIndex(index), mName(name), mObjectType(objectType)
    {
    }

    bool isValid() const { return !mName.isEmpty(); }

    static QString pdoMappingAsStr(EPdoMapping mapping);
    static EPdoMapping pdoMappingFromStr(const QString& text);
    static QMap<EPdoMapping, QString> createMappingMap();

    static QString accessTypeAsStr(EAccessType type);
    static EAccessType accessTypeFromStr(const QString& text);
    static QMap<EAccessType, QString> createAccessMap();

    u32 mIndex = 0; // of a sub-object: its sub-index
    QString mName;
    u8 mObjectType = 0;
    u8 mDataType = 0;
    QString mLowLimit;
    QString mHighLimit;
    EAccessType mAccessType = eAccessInvalid;
    QString mDefaultValue;
    QString mActualValue;
    QString mDenotation;
    EPdoMapping mPdoMapping = eMapInvalid;
    u32 mObjFlags = 0;
    QString mUniqueIdRef;
    u8 mSubNumber = 0; // objects only: how many sub-objects the file claims
};

class Z7_EXPORT CCanOpenObject : public CCanOpenSubObject
{
public:
    using CCanOpenSubObject::CCanOpenSubObject;

    QList<CCanOpenSubObject> mSubObjects; // in the order of the file
};
