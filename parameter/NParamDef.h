// What definitions of parameters are made of: types, access rights, and the entries of selection lists and bit sets.
#pragma once

#include <QLatin1String>
#include <QList>
#include <QMap>
#include <QString>

#include "NTypes.h"
#include "z7Export.h"

namespace NParamDef {

enum EParamType : i32 {
    E_TYPE_UNDEF,
    E_TYPE_U8,
    E_TYPE_U16,
    E_TYPE_U32,
    E_TYPE_U64,
    E_TYPE_I8,
    E_TYPE_I16,
    E_TYPE_I32,
    E_TYPE_I64,
    E_TYPE_F64,
    E_TYPE_STR
};

enum EAccessRight : i32 {
    E_ACCESS_READ_ONLY,
    E_ACCESS_READ_WRITE, // values that exist may be changed
    E_ACCESS_FULL        // what is missing is created, and anything may be deleted
};

enum ESubDeviceTypes : i32 { E_SUBDEV_UNDEFINED, E_SUBDEV_DEVICE, E_SUBDEV_POWER_SUPPLY, E_SUBDEV_DRIVE };

// The id of a group, of an invalid definition, and of the parameter that decides on the visibility when there is none.
constexpr u32 cNoId = 0xFFFFFFFF;

// Properties that an import sets on the nodes of a tree.
constexpr QLatin1String PROPERTY_WARNING("warning");
constexpr QLatin1String PROPERTY_WARNING_MESSAGE("warning_message");
constexpr QLatin1String PROPERTY_ERROR("error");
constexpr QLatin1String PROPERTY_ERROR_MESSAGE("error_message");
constexpr QLatin1String PROPERTY_CHANGED("changed");

constexpr QLatin1String UNIT_PARAMETER_NAME("AllUnits");

// An entry of a selection list or a radio button. Sorted by value alone.
struct Z7_EXPORT SNamedI64Value {
    SNamedI64Value() = default;
    SNamedI64Value(qint64 value, const QString& name) : mValue(value), mName(name) { }

    bool operator==(const SNamedI64Value& other) const { return mValue == other.mValue && mName == other.mName; }
    bool operator!=(const SNamedI64Value& other) const { return !(*this == other); }
    bool operator<(const SNamedI64Value& other) const { return mValue < other.mValue; }
    bool operator>(const SNamedI64Value& other) const { return mValue > other.mValue; }
    bool operator<(const qint64& value) const { return mValue < value; }
    bool operator>(const qint64& value) const { return mValue > value; }

    qint64 mValue = 0;
    QString mName = QStringLiteral("<invalid>");
};

class Z7_EXPORT CNamedI64ValueList : public QList<SNamedI64Value>
{
public:
    CNamedI64ValueList() = default;
    CNamedI64ValueList(const QMap<i64, QString>& names) { copyFromTEnum(names); }
    CNamedI64ValueList& operator=(const QMap<i64, QString>& names);

    void copyFromTEnum(const QMap<i64, QString>& names); // in place of all entries, by ascending value
};

// What the states of a check box stand for.
struct Z7_EXPORT SCheckValues {
    bool isValid() const; // each state has a value of its own
    bool operator==(const SCheckValues& other) const;
    bool operator!=(const SCheckValues& other) const { return !(*this == other); }

    qint64 mChecked = 0;
    qint64 mUnchecked = 0;
    bool mTriState = false;
    qint64 mUndefined = 0; // counts only with a third state
};

struct Z7_EXPORT SBitValue {
    static constexpr int mMaxPos = 63;

    SBitValue() = default;
    SBitValue(int pos, const QString& name, bool invert) : mPos(pos), mName(name), mInvert(invert) { }

    bool isValid() const { return mPos >= 0 && mPos <= mMaxPos; }
    bool operator==(const SBitValue& other) const;
    bool operator!=(const SBitValue& other) const { return !(*this == other); }

    int mPos = -1; // 0: the least significant bit
    QString mName = QStringLiteral("<invalid>");
    bool mInvert = false; // a set bit is shown as off
};

} // namespace NParamDef
