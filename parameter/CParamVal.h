// The value of a parameter. It is a text, and stays the text that it was given; numbers are read from it on demand.
#pragma once

#include <QString>

#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT CParamVal
{
public:
    CParamVal() = default;
    CParamVal(const QString& text) : mText(text) { }
    CParamVal(const char* utf8) : mText(QString::fromUtf8(utf8)) { }

    // Unsigned numbers become "0xff", signed ones "-5", fractions have 15 significant digits.
    CParamVal(u8 number) : CParamVal(u64 { number }) { }
    CParamVal(u16 number) : CParamVal(u64 { number }) { }
    CParamVal(u32 number) : CParamVal(u64 { number }) { }
    CParamVal(u64 number);
    CParamVal(i8 number) : CParamVal(i64 { number }) { }
    CParamVal(i16 number) : CParamVal(i64 { number }) { }
    CParamVal(i32 number) : CParamVal(i64 { number }) { }
    CParamVal(i64 number);
    CParamVal(double number);

    // As texts: "0xA" isn't "10". See CParameterFileHelper::compareValues.
    bool operator==(const CParamVal& other) const { return mText == other.mText; }
    bool operator!=(const CParamVal& other) const { return mText != other.mText; }

    bool isNull() const { return mText.isNull(); }   // there is no value
    bool isEmpty() const { return mText.isEmpty(); } // none, or one without characters

    QString asStr() const { return mText; }
    operator QString() const { return mText; }

    // Integers are read in C notation: 0x1f, 037, 31. False, and the number untouched, for a text that is no number or
    // doesn't fit the type.
    bool value(u8& number) const;
    bool value(u16& number) const;
    bool value(u32& number) const;
    bool value(u64& number) const;
    bool value(i8& number) const;
    bool value(i16& number) const;
    bool value(i32& number) const;
    bool value(i64& number) const;
    bool value(double& number) const;

    // The same with 0 for a failure.
    u8 asU8() const { return as<u8>(); }
    u16 asU16() const { return as<u16>(); }
    u32 asU32() const { return as<u32>(); }
    u64 asU64() const { return as<u64>(); }
    i8 asI8() const { return as<i8>(); }
    i16 asI16() const { return as<i16>(); }
    i32 asI32() const { return as<i32>(); }
    i64 asI64() const { return as<i64>(); }
    double asF64() const { return as<double>(); }

    operator u8() const { return asU8(); }
    operator u16() const { return asU16(); }
    operator u32() const { return asU32(); }
    operator u64() const { return asU64(); }
    operator i8() const { return asI8(); }
    operator i16() const { return asI16(); }
    operator i32() const { return asI32(); }
    operator i64() const { return asI64(); }
    operator double() const { return asF64(); }

private:
    template<typename Number>
    Number as() const
    {
        Number number = 0;
        value(number);
        return number;
    }

    QString mText;
};
