#include "CElement.h"

#include "NIso15745Tags.h"
#include "NZor7XmlTags.h"

using namespace NIso15745Tags;

CElement CElement::child(const QString& tag) const
{
    QDomElement found;
    if (*this)
        CDomDoc::existingSubElement(tag, mElement, found, *mError);
    return { found, *mError };
}

bool CElement::attribute(const QString& name, QString& text) const
{
    return CDomDoc::success(CDomDoc::existingAttribute(name, mElement, text, *mError));
}

bool CElement::readOnlyAttribute(bool& readOnly) const
{
    return CDomDoc::success(CDomDoc::existingAttributeAsBool(ATTR_READ_ONLY, mElement, readOnly, *mError,
                                                             NZor7XmlTags::VALUE_TRUE, NZor7XmlTags::VALUE_FALSE));
}

bool CElement::read(QString& text) const
{
    if (!*this)
        return false;
    text = mElement.text();
    return true;
}

bool CElement::read(CWriteProtectString& text) const
{
    return read(text.mValue) && readOnlyAttribute(text.mReadOnly);
}

bool CElement::read(CGLabel& label) const
{
    label.mType = CGLabel::gLabelTypeFromStr(mElement.tagName());
    switch (label.mType) {
    case CGLabel::eDescription:
        label.mUri = optionalAttribute(ATTR_URI);
        [[fallthrough]];
    case CGLabel::eLabel:
        return read(label.mText) && attribute(ATTR_LANG, label.mLang);
    case CGLabel::eLabelRef:
    case CGLabel::eDescriptionRef:
        return read(label.mRefText) && attribute(ATTR_DICT_ID, label.mDictId) && attribute(ATTR_TEXT_ID, label.mTextId);
    case CGLabel::eGLabelInvalid:
        break;
    }
    *mError = fill(tr("Error in line %1 : Tag <%2> is not a valid g_labels type."), mElement.lineNumber(),
                   mElement.tagName());
    return false;
}

bool CElement::read(CGLabels& group) const
{
    if (!*this)
        return false;
    group.mLabels.clear();
    const bool allRead = eachChild({}, [&](const CElement& element) {
        CGLabel label;
        if (!element.read(label))
            return false;
        group.mLabels.append(label);
        return true;
    });
    if (group.mLabels.isEmpty())
        return fail(tr("Error while parsing TAG <%1> in line %2 : There is no g_lables entry."));
    return allRead;
}

bool CElement::read(CWriteProtectGLabels& group) const
{
    return read(static_cast<CGLabels&>(group)) && readOnlyAttribute(group.mReadOnly);
}
