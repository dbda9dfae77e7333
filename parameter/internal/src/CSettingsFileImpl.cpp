// The settings file: from its document to a tree and back.

#include "ICSettingsFile.h"

#include <QCoreApplication>

#include "CMajorVersionFile.h"
#include "CSettingsTreeNodeImpl.h"
#include "Elements.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

namespace {

// By ESettingsType.
const QStringList cTypeTags = { QString(),
                                TAG_SETTINGS_TYPE_U8,
                                TAG_SETTINGS_TYPE_U16,
                                TAG_SETTINGS_TYPE_U32,
                                TAG_SETTINGS_TYPE_U64,
                                TAG_SETTINGS_TYPE_I8,
                                TAG_SETTINGS_TYPE_I16,
                                TAG_SETTINGS_TYPE_I32,
                                TAG_SETTINGS_TYPE_I64,
                                TAG_SETTINGS_TYPE_F64,
                                TAG_SETTINGS_TYPE_STR,
                                TAG_SETTINGS_TYPE_BOOL };

QString tr(const char* text)
{
    return QCoreApplication::translate("CSettingsFileImpl", text);
}

// An element that holds nothing but comments, and has no type, is a group whose values were commented out.
bool isGroup(const QDomElement& element)
{
    return !element.firstChildElement().isNull()
           || (element.hasChildNodes() && element.text().isEmpty() && !element.hasAttribute(ATTR_SETTINGS_TYPE));
}

bool lacksValue(ICSettingsTreeNode::ESettingsType type, const CParamVal& value)
{
    return value.isEmpty() && type != ICSettingsTreeNode::eSettingsStr;
}

void setUnlessEmpty(const QDomElement& element, const QString& attribute, const QString& text)
{
    if (!text.isEmpty())
        setTextAttribute(element, attribute, text);
}

class CSettingsFileImpl : public ICSettingsFile, public CMajorVersionFile
{
public:
    explicit CSettingsFileImpl(ICLogfile* log) : CMajorVersionFile(log) { }
    explicit CSettingsFileImpl(std::unique_ptr<ICLogfile> log) : CMajorVersionFile(log.get()), mOwnLog(std::move(log))
    {
    }

    QString errorMsg() const override { return mErrorMsg; }
    void clear() override { mRoot.reset(); }
    ICSettingsTreeNode* root() override { return mRoot.get(); }

    ESettingsError load(const QString& path, const QString& version) override;
    ESettingsError loadFromBuffer(const QByteArray& buffer, const QString& version) override;
    ESettingsError save(const QString& path, const QString& version) override;
    ESettingsError saveToBuffer(QByteArray& buffer, const QString& version) override;

private:
    using CXmlAbstractZor7File::save;

    ESettingsError readTree(EOpenResult opened, const QString& errorPrefix);
    ESettingsError readGroup(const QDomElement& element, CSettingsTreeNodeImpl& group);
    ESettingsError readValue(const QDomElement& element, CSettingsTreeNodeImpl& group);
    bool writeTree(const QString& version);
    bool writeGroup(QDomElement element, const ICSettingsTreeNode& group);
    bool writeValue(const QDomElement& parent, const ICSettingsTreeNode& node);

    std::unique_ptr<ICLogfile> mOwnLog;
    QString mErrorMsg;
    std::unique_ptr<CSettingsTreeNodeImpl> mRoot;
};

// Reading

ICSettingsFile::ESettingsError CSettingsFileImpl::load(const QString& path, const QString& version)
{
    const EOpenResult opened = openPath(path, TAG_ROOT_XML_SETTINGS, version, mErrorMsg);
    const ESettingsError error = readTree(opened, fill(tr("File \"%1\" parse error: "), path));
    if (error)
        rememberAsUnreadable(path);
    return error;
}

ICSettingsFile::ESettingsError CSettingsFileImpl::loadFromBuffer(const QByteArray& buffer, const QString& version)
{
    return readTree(openBuffer(buffer, TAG_ROOT_XML_SETTINGS, version, mErrorMsg), tr("Bytearray parse error: "));
}

ICSettingsFile::ESettingsError CSettingsFileImpl::readTree(EOpenResult opened, const QString& errorPrefix)
{
    if (opened != eOpened)
        return opened == eWrongVersion ? eSettingsVersionError : eSettingsOpenError;
    mRoot = std::make_unique<CSettingsTreeNodeImpl>(CSettingsNodeData { TAG_ROOT_XML_SETTINGS });
    const ESettingsError error = readGroup(domDocument().documentElement(), *mRoot);
    if (error)
        setMessageBoardCritical(mErrorMsg.prepend(errorPrefix));
    return error;
}

ICSettingsFile::ESettingsError CSettingsFileImpl::readGroup(const QDomElement& element, CSettingsTreeNodeImpl& group)
{
    return readEach(element, QString(), [&](const QDomElement& child) {
        if (!isGroup(child))
            return readValue(child, group);
        return readGroup(child,
                         *group.append(std::make_unique<CSettingsTreeNodeImpl>(CSettingsNodeData { child.tagName() })));
    });
}

ICSettingsFile::ESettingsError CSettingsFileImpl::readValue(const QDomElement& element, CSettingsTreeNodeImpl& group)
{
    const int typeIndex = cTypeTags.indexOf(element.attribute(ATTR_SETTINGS_TYPE));
    if (typeIndex <= ICSettingsTreeNode::eSettingsGroup) {
        mErrorMsg = fill(tr("Error while parsing TAG <%1> in line %2 : Unknown or missing attribute \"%3\"."),
                         element.tagName(), element.lineNumber(), ATTR_SETTINGS_TYPE);
        return eSettingsTypeAttrError;
    }
    const CSettingsNodeData data { element.tagName(), static_cast<ICSettingsTreeNode::ESettingsType>(typeIndex),
                                   element.text(), // all pieces, whatever comments stand between them
                                   element.attribute(ATTR_SETTINGS_UNIT), element.attribute(ATTR_SETTINGS_COMMENT) };
    if (lacksValue(data.type, data.value)) {
        mErrorMsg = fill(tr("Error while parsing TAG <%1> in line %2 : Missing value Text."), element.tagName(),
                         element.lineNumber());
        return eSettingsMissingValue;
    }
    group.append(std::make_unique<CSettingsTreeNodeImpl>(data));
    return eSettingsOk;
}

// Writing

ICSettingsFile::ESettingsError CSettingsFileImpl::save(const QString& path, const QString& version)
{
    return writeTree(version) && CXmlAbstractZor7File::save(path, mErrorMsg) ? eSettingsOk : eSettingsSaveError;
}

ICSettingsFile::ESettingsError CSettingsFileImpl::saveToBuffer(QByteArray& buffer, const QString& version)
{
    return writeTree(version) && CXmlAbstractZor7File::save(buffer, mErrorMsg) ? eSettingsOk : eSettingsSaveError;
}

bool CSettingsFileImpl::writeTree(const QString& version)
{
    if (!mRoot) {
        mErrorMsg = tr("Cannot save the settings: None are loaded.");
        return false;
    }
    createNewDocument(TAG_ROOT_XML_SETTINGS, version);
    return writeGroup(domDocument().documentElement(), *mRoot);
}

bool CSettingsFileImpl::writeGroup(QDomElement element, const ICSettingsTreeNode& group)
{
    for (int i = 0; i < group.childCnt(); ++i) {
        const ICSettingsTreeNode& node = *group.childPtr(i);
        if (node.isParam()) {
            if (!writeValue(element, node))
                return false;
            continue;
        }
        const QDomElement child = appendElement(element, node.name());
        setUnlessEmpty(child, ATTR_SETTINGS_COMMENT, node.comment());
        if (!writeGroup(child, node))
            return false;
        if (!child.hasChildNodes()) // it would be read as a value without a type
            element.removeChild(child);
    }
    return true;
}

bool CSettingsFileImpl::writeValue(const QDomElement& parent, const ICSettingsTreeNode& node)
{
    if (lacksValue(node.type(), node.value())) {
        mErrorMsg = fill(tr("Cannot save the settings: <%1> has no value."), node.name());
        return false;
    }
    QDomElement element = appendElement(parent, node.name(), node.value().asStr());
    element.setAttribute(ATTR_SETTINGS_TYPE, cTypeTags[node.type()]);
    setUnlessEmpty(element, ATTR_SETTINGS_UNIT, node.unit());
    setUnlessEmpty(element, ATTR_SETTINGS_COMMENT, node.comment());
    return true;
}

} // namespace

ICSettingsFile* ICSettingsFile::create(ICLogfile* log)
{
    if (log)
        return new CSettingsFileImpl(log);
    // The null log still posts on the message board.
    return new CSettingsFileImpl(
        std::unique_ptr<ICLogfile>(ICLogfile::createLogfile(ICLogfile::E_NullLog, QString(), 0)));
}

ICSettingsFile::~ICSettingsFile() = default;

ICSettingsTreeNode::~ICSettingsTreeNode() = default;
