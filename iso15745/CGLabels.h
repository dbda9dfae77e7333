// Labels: texts in several languages, or references to such texts in a dictionary.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QList>
#include <QString>

class Z7_EXPORT CGLabel
{
public:
    enum EGLabelsType : i32 { eLabel, eDescription, eLabelRef, eDescriptionRef, eGLabelInvalid };

    CGLabel() = default;
    explicit CGLabel(EGLabelsType type) : mType(type) { }

    static QString gLabelTypeAsStr(EGLabelsType type);
    static EGLabelsType gLabelTypeFromStr(const QString& text);

    EGLabelsType mType = eGLabelInvalid;
    // Of a label or description:
    QString mText;
    QString mLang;
    QString mUri; // descriptions only
    // Of a reference:
    QString mRefText;
    QString mDictId;
    QString mTextId;
};

class Z7_EXPORT CGLabels
{
public:
    CGLabels() = default;
    explicit CGLabels(CGLabel::EGLabelsType type) : mLabels { CGLabel(type) } { }

    bool valid() const { return !mLabels.isEmpty() && mLabels.first().mType != CGLabel::eGLabelInvalid; }

    QList<CGLabel> mLabels;
};

class Z7_EXPORT CWriteProtectGLabels : public CGLabels
{
public:
    CWriteProtectGLabels(bool readOnly, CGLabel::EGLabelsType type) : CGLabels(type), mReadOnly(readOnly) { }

    bool mReadOnly;
};

class Z7_EXPORT CCharacteristic
{
public:
    CCharacteristic(CGLabel::EGLabelsType nameType, CGLabel::EGLabelsType contentType)
        : mName(nameType), mContent(contentType)
    {
    }

    bool valid() const { return mName.valid() && mContent.valid(); }

    CGLabels mName;
    CGLabels mContent;
};
