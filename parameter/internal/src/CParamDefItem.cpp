#include "CParamDefItem.h"

#include <algorithm>

#include "CStr.h"
#include "NumberBases.h"

using namespace NParamDef;

class CParamDefItemData : public QSharedData
{
public:
    u32 mId = cNoId;
    QString mName;
    EParamType mType = E_TYPE_UNDEF;
    u32 mUnitId = 0;
    QString mHint;
    CParamVal mMinVal;
    CParamVal mMaxVal;
    CParamVal mDefVal;
    QList<u32> mMinIds;
    QList<u32> mMaxIds;
    bool mEnumEditable = false;
    QList<SNamedI64Value> mEnums;
    QList<SNamedI64Value> mRadios;
    SCheckValues mCheckVals;
    QList<SBitValue> mBits;
    u32 mVisibleId = cNoId;
    QList<qint64> mVisibleVals;
};

namespace {

QString nameOfValue(const QList<SNamedI64Value>& entries, qint64 value)
{
    for (const SNamedI64Value& entry : entries)
        if (entry.mValue == value && !entry.mName.isEmpty())
            return entry.mName;
    return {};
}

qint64 valueOfName(const QList<SNamedI64Value>& entries, const QString& name, bool& ok)
{
    const auto found =
        std::find_if(entries.begin(), entries.end(), [&](const SNamedI64Value& entry) { return entry.mName == name; });
    ok = found != entries.end();
    return ok ? found->mValue : NTypes::I64_MIN;
}

} // namespace

// Types

const QStringList CParamDefItem::mcParamTypeStrings = { "undef", "u8",  "u16", "u32", "u64", "i8",
                                                        "i16",   "i32", "i64", "f64", "str" };

QString CParamDefItem::typeToString(EParamType type)
{
    return mcParamTypeStrings.value(type, mcParamTypeStrings.first());
}

EParamType CParamDefItem::typeFromString(QString text)
{
    return static_cast<EParamType>(std::max<int>(mcParamTypeStrings.indexOf(text), E_TYPE_UNDEF));
}

NTypes::ETypes CParamDefItem::baseType(EParamType type)
{
    using namespace NTypes;
    constexpr ETypes cBaseTypes[] = { eNone, eU8, eU16, eU32, eU64, eI8, eI16, eI32, eI64, eF64 };
    return type >= E_TYPE_UNDEF && type <= E_TYPE_F64 ? cBaseTypes[type] : eNone;
}

// Copying and changing

CParamDefItem::CParamDefItem() : d(new CParamDefItemData) { }

CParamDefItem::CParamDefItem(const QString& name, EParamType type, u32 id) : CParamDefItem()
{
    setId(id);
    setName(name);
    setType(type);
}

CParamDefItem::CParamDefItem(const CParamDefItem& other) : d(other.d) { }

CParamDefItem& CParamDefItem::operator=(const CParamDefItem& other)
{
    d = other.d;
    mChangedFlag = nullptr;
    return *this;
}

CParamDefItem::~CParamDefItem() = default;

void CParamDefItem::setChanged()
{
    if (mChangedFlag)
        *mChangedFlag = true;
}

template<typename T>
void CParamDefItem::set(T CParamDefItemData::*field, const T& value)
{
    if (d.constData()->*field == value)
        return;
    d.data()->*field = value;
    setChanged();
}

template<typename T>
void CParamDefItem::add(QList<T> CParamDefItemData::*list, const T& entry)
{
    if ((d.constData()->*list).contains(entry))
        return;
    (d.data()->*list).append(entry);
    setChanged();
}

// Fields

u32 CParamDefItem::id() const
{
    return d->mId;
}

void CParamDefItem::setId(u32 id)
{
    set(&CParamDefItemData::mId, id);
}

QString CParamDefItem::name() const
{
    return d->mName;
}

void CParamDefItem::setName(const QString& name)
{
    set(&CParamDefItemData::mName, name);
}

EParamType CParamDefItem::type() const
{
    return d->mType;
}

void CParamDefItem::setType(EParamType type)
{
    set(&CParamDefItemData::mType, type);
}

u32 CParamDefItem::unitId() const
{
    return d->mUnitId;
}

void CParamDefItem::setUnitId(u32 id)
{
    set(&CParamDefItemData::mUnitId, id);
}

QString CParamDefItem::hint() const
{
    return d->mHint;
}

void CParamDefItem::setHint(const QString& hint)
{
    set(&CParamDefItemData::mHint, hint);
}

const CParamVal& CParamDefItem::defVal() const
{
    return d->mDefVal;
}

void CParamDefItem::setDefVal(const CParamVal& value)
{
    set(&CParamDefItemData::mDefVal, value);
}

const CParamVal& CParamDefItem::minVal() const
{
    return d->mMinVal;
}

void CParamDefItem::setMinVal(const CParamVal& value)
{
    set(&CParamDefItemData::mMinVal, value);
}

const CParamVal& CParamDefItem::maxVal() const
{
    return d->mMaxVal;
}

void CParamDefItem::setMaxVal(const CParamVal& value)
{
    set(&CParamDefItemData::mMaxVal, value);
}

const QList<u32>& CParamDefItem::minIds() const
{
    return d->mMinIds;
}

void CParamDefItem::setMinIds(const QList<u32>& ids)
{
    set(&CParamDefItemData::mMinIds, ids);
}

void CParamDefItem::addMinId(u32 id)
{
    add(&CParamDefItemData::mMinIds, id);
}

const QList<u32>& CParamDefItem::maxIds() const
{
    return d->mMaxIds;
}

void CParamDefItem::setMaxIds(const QList<u32>& ids)
{
    set(&CParamDefItemData::mMaxIds, ids);
}

void CParamDefItem::addMaxId(u32 id)
{
    add(&CParamDefItemData::mMaxIds, id);
}

// How a form shows the value

const QList<SNamedI64Value>& CParamDefItem::enums() const
{
    return d->mEnums;
}

void CParamDefItem::addEnum(const SNamedI64Value& entry)
{
    add(&CParamDefItemData::mEnums, entry);
}

void CParamDefItem::addEnums(const QList<SNamedI64Value>& entries)
{
    for (const SNamedI64Value& entry : entries)
        addEnum(entry);
}

QString CParamDefItem::enumNameOfValue(qint64 value) const
{
    return nameOfValue(enums(), value);
}

qint64 CParamDefItem::enumValueOfName(const QString& name) const
{
    bool ok = false;
    return enumValueOfName(name, ok);
}

qint64 CParamDefItem::enumValueOfName(const QString& name, bool& ok) const
{
    return valueOfName(enums(), name, ok);
}

bool CParamDefItem::isEnumEditable() const
{
    return d->mEnumEditable;
}

void CParamDefItem::setEnumEditable(bool editable)
{
    set(&CParamDefItemData::mEnumEditable, editable);
}

const QList<SNamedI64Value>& CParamDefItem::radios() const
{
    return d->mRadios;
}

void CParamDefItem::addRadio(const SNamedI64Value& entry)
{
    add(&CParamDefItemData::mRadios, entry);
}

void CParamDefItem::addRadios(const QList<SNamedI64Value>& entries)
{
    for (const SNamedI64Value& entry : entries)
        addRadio(entry);
}

QString CParamDefItem::radioNameOfValue(qint64 value) const
{
    return nameOfValue(radios(), value);
}

qint64 CParamDefItem::radioValueOfName(const QString& name) const
{
    bool ok = false;
    return radioValueOfName(name, ok);
}

qint64 CParamDefItem::radioValueOfName(const QString& name, bool& ok) const
{
    return valueOfName(radios(), name, ok);
}

const SCheckValues& CParamDefItem::checkVals() const
{
    return d->mCheckVals;
}

void CParamDefItem::setCheckVals(const SCheckValues& values)
{
    set(&CParamDefItemData::mCheckVals, values);
}

const QList<SBitValue>& CParamDefItem::bitset() const
{
    return d->mBits;
}

void CParamDefItem::addBit(const SBitValue& bit)
{
    if (bit.isValid())
        add(&CParamDefItemData::mBits, bit);
}

void CParamDefItem::addBits(const QList<SBitValue>& bits)
{
    for (const SBitValue& bit : bits)
        addBit(bit);
}

// Visibility

u32 CParamDefItem::visibleId() const
{
    return d->mVisibleId;
}

void CParamDefItem::setVisibleId(u32 id)
{
    set(&CParamDefItemData::mVisibleId, id);
}

const QList<qint64>& CParamDefItem::visibleVals() const
{
    return d->mVisibleVals;
}

void CParamDefItem::addVisibleValue(qint64 value)
{
    add(&CParamDefItemData::mVisibleVals, value);
}

void CParamDefItem::addVisibleValues(const QList<qint64>& values)
{
    for (const qint64& value : values)
        addVisibleValue(value);
}

bool CParamDefItem::setVisible(const QString& spec)
{
    QStringList parts = spec.split(QLatin1Char('#'), Qt::SkipEmptyParts);
    u32 id = 0;
    if (parts.size() < 2 || !CStr::strToU32(parts.takeFirst(), id, cByPrefix))
        return false;
    setVisibleId(id);
    for (const QString& part : parts) {
        i64 value = 0;
        if (!CStr::strToI64(part, value, cDecimal))
            return false;
        addVisibleValue(value);
    }
    return true;
}
