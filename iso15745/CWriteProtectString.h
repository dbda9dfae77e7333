// Texts of a description that say whether a tool may change them.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QString>

class Z7_EXPORT CWriteProtectString
{
public:
    explicit CWriteProtectString(bool readOnly, QString value = {}) : mValue(std::move(value)), mReadOnly(readOnly) { }

    QString mValue;
    bool mReadOnly;
};

class Z7_EXPORT CVersion : public CWriteProtectString
{
public:
    enum EVersionType : i32 { eVersionSW, eVersionFW, eVersionHW, eVersionInvalid };

    explicit CVersion(bool readOnly) : CWriteProtectString(readOnly) { }

    static QString versionTypeAsStr(EVersionType type);
    static EVersionType versionTypeFromStr(const QString& text);

    EVersionType mVersionType = eVersionInvalid;
};
