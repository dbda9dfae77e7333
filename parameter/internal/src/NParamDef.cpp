#include "NParamDef.h"

namespace NParamDef {

CNamedI64ValueList& CNamedI64ValueList::operator=(const QMap<i64, QString>& names)
{
    copyFromTEnum(names);
    return *this;
}

void CNamedI64ValueList::copyFromTEnum(const QMap<i64, QString>& names)
{
    clear();
    for (auto it = names.begin(); it != names.end(); ++it)
        append(SNamedI64Value(it.key(), it.value()));
}

bool SCheckValues::isValid() const
{
    return mChecked != mUnchecked && (!mTriState || (mUndefined != mChecked && mUndefined != mUnchecked));
}

bool SCheckValues::operator==(const SCheckValues& other) const
{
    return mChecked == other.mChecked && mUnchecked == other.mUnchecked && mTriState == other.mTriState
           && (!mTriState || mUndefined == other.mUndefined);
}

bool SBitValue::operator==(const SBitValue& other) const
{
    return mPos == other.mPos && mName == other.mName && mInvert == other.mInvert;
}

} // namespace NParamDef
