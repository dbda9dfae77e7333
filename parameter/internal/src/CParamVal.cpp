#include "CParamVal.h"

#include "CStr.h"
#include "NumberBases.h"

CParamVal::CParamVal(u64 number) : mText(QLatin1String("0x") + QString::number(number, 16)) { }

CParamVal::CParamVal(i64 number) : mText(QString::number(number)) { }

CParamVal::CParamVal(double number) : mText(QString::number(number, 'g', 15)) { }

bool CParamVal::value(u8& number) const
{
    return CStr::strToU8(mText, number, cByPrefix);
}

bool CParamVal::value(u16& number) const
{
    return CStr::strToU16(mText, number, cByPrefix);
}

bool CParamVal::value(u32& number) const
{
    return CStr::strToU32(mText, number, cByPrefix);
}

bool CParamVal::value(u64& number) const
{
    return CStr::strToU64(mText, number, cByPrefix);
}

bool CParamVal::value(i8& number) const
{
    return CStr::strToI8(mText, number, cByPrefix);
}

bool CParamVal::value(i16& number) const
{
    return CStr::strToI16(mText, number, cByPrefix);
}

bool CParamVal::value(i32& number) const
{
    return CStr::strToI32(mText, number, cByPrefix);
}

bool CParamVal::value(i64& number) const
{
    return CStr::strToI64(mText, number, cByPrefix);
}

bool CParamVal::value(double& number) const
{
    return CStr::strToF64(mText, number);
}
