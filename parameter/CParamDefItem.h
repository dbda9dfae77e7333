// The definition of a parameter: what it is called, its type, default and limits, and how a form shows it.
// Copies share their data until one changes.
#pragma once

#include <QSharedDataPointer>
#include <QStringList>

#include "CParamVal.h"
#include "NParamDef.h"

class CParamDefItemData;

class Z7_EXPORT CParamDefItem
{
public:
    CParamDefItem();
    CParamDefItem(const QString& name, NParamDef::EParamType type, u32 id);
    CParamDefItem(const CParamDefItem& other);
    CParamDefItem& operator=(const CParamDefItem& other);
    ~CParamDefItem();

    // Whatever really changes this object sets the flag. Copying doesn't pass it on, and assigning drops it.
    void setChangedFlag(bool* flag) { mChangedFlag = flag; }
    void setChanged();

    bool valid() const { return id() != NParamDef::cNoId; }
    u32 id() const; // 0: known by name alone
    void setId(u32 id);
    QString name() const;
    void setName(const QString& name);
    NParamDef::EParamType type() const;
    QString typeStr() const { return typeToString(type()); }
    void setType(NParamDef::EParamType type);
    void setType(QString text) { setType(typeFromString(text)); }
    u32 unitId() const; // of the parameter that selects the unit; 0: none
    void setUnitId(u32 id);
    QString hint() const;
    void setHint(const QString& hint);

    const CParamVal& defVal() const;
    void setDefVal(const CParamVal& value);
    const CParamVal& minVal() const;
    void setMinVal(const CParamVal& value);
    const CParamVal& maxVal() const;
    void setMaxVal(const CParamVal& value);

    // Other parameters that belong to the limits. Here and below, nothing is added that is in the list already.
    const QList<u32>& minIds() const;
    void setMinIds(const QList<u32>& ids);
    void addMinId(u32 id);
    const QList<u32>& maxIds() const;
    void setMaxIds(const QList<u32>& ids);
    void addMaxId(u32 id);

    // A selection list. An unknown value has an empty name, an unknown name the lowest value there is.
    bool hasEnums() const { return !enums().isEmpty(); }
    const QList<NParamDef::SNamedI64Value>& enums() const;
    void addEnum(const NParamDef::SNamedI64Value& entry);
    void addEnum(qint64 value, const QString& name) { addEnum({ value, name }); }
    void addEnums(const QList<NParamDef::SNamedI64Value>& entries);
    QString enumNameOfValue(qint64 value) const;
    qint64 enumValueOfName(const QString& name) const;
    qint64 enumValueOfName(const QString& name, bool& ok) const;
    bool isEnumEditable() const; // other values may be typed in
    void setEnumEditable(bool editable);

    // The same as radio buttons.
    bool hasRadios() const { return !radios().isEmpty(); }
    const QList<NParamDef::SNamedI64Value>& radios() const;
    void addRadio(const NParamDef::SNamedI64Value& entry);
    void addRadio(qint64 value, const QString& name) { addRadio({ value, name }); }
    void addRadios(const QList<NParamDef::SNamedI64Value>& entries);
    QString radioNameOfValue(qint64 value) const;
    qint64 radioValueOfName(const QString& name) const;
    qint64 radioValueOfName(const QString& name, bool& ok) const;

    const NParamDef::SCheckValues& checkVals() const;
    void setCheckVals(const NParamDef::SCheckValues& values);

    bool hasBitset() const { return !bitset().isEmpty(); }
    const QList<NParamDef::SBitValue>& bitset() const;
    void addBit(const NParamDef::SBitValue& bit); // ignores an invalid one
    void addBit(int pos, const QString& name, bool invert) { addBit({ pos, name, invert }); }
    void addBits(const QList<NParamDef::SBitValue>& bits);

    // The parameter is shown only while the one with visibleId() has one of visibleVals().
    bool hasVisibleValues() const { return visibleId() != NParamDef::cNoId && !visibleVals().isEmpty(); }
    u32 visibleId() const;
    void setVisibleId(u32 id);
    const QList<qint64>& visibleVals() const;
    void addVisibleValue(qint64 value);
    void addVisibleValues(const QList<qint64>& values);
    bool setVisible(const QString& spec); // "12#1#2": the id, then values to add; stops at what is no number

    static const QStringList mcParamTypeStrings; // by EParamType
    static QString typeToString(NParamDef::EParamType type);
    static NParamDef::EParamType typeFromString(QString text);
    static NTypes::ETypes baseType(NParamDef::EParamType type);

    static NParamDef::EParamType type(const u8&) { return NParamDef::E_TYPE_U8; }
    static NParamDef::EParamType type(const u16&) { return NParamDef::E_TYPE_U16; }
    static NParamDef::EParamType type(const u32&) { return NParamDef::E_TYPE_U32; }
    static NParamDef::EParamType type(const u64&) { return NParamDef::E_TYPE_U64; }
    static NParamDef::EParamType type(const i8&) { return NParamDef::E_TYPE_I8; }
    static NParamDef::EParamType type(const i16&) { return NParamDef::E_TYPE_I16; }
    static NParamDef::EParamType type(const i32&) { return NParamDef::E_TYPE_I32; }
    static NParamDef::EParamType type(const i64&) { return NParamDef::E_TYPE_I64; }
    static NParamDef::EParamType type(const double&) { return NParamDef::E_TYPE_F64; }

private:
    template<typename T>
    void set(T CParamDefItemData::*field, const T& value);
    template<typename T>
    void add(QList<T> CParamDefItemData::*list, const T& entry);

    QSharedDataPointer<CParamDefItemData> d;
    bool* mChangedFlag = nullptr;
};
