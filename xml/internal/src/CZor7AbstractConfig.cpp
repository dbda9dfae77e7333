#include "CZor7AbstractConfig.h"

#include <QDir>

#include "CMessageBoardHelper.h"
#include "CStr.h"
#include "CZor7XmlLoader.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "NZor7XmlTags.h"

CZor7AbstractConfig::CZor7AbstractConfig(ICLogfile* logfile) : mLogfile(logfile) { }

bool CZor7AbstractConfig::loadConfig(const QString& path)
{
    mFileName = QDir::toNativeSeparators(path);
    CZor7XmlLoader loader(logfile(), rootTag());
    const bool loaded = loader.loadFile(mFileName);
    return evaluate(loader, loaded);
}

bool CZor7AbstractConfig::loadConfig(const QByteArray& data, const QString& name)
{
    CZor7XmlLoader loader(logfile(), rootTag());
    const bool loaded = loader.loadByteArray(data, name);
    return evaluate(loader, loaded);
}

bool CZor7AbstractConfig::evaluate(const CZor7XmlLoader& loader, bool loaded)
{
    if (!loaded) {
        setLastErrorMessage(loader.getLastError());
        mValid = false;
        return false;
    }
    mMetaData = {}; // a file without a head doesn't inherit the one of the file before
    mLoader = &loader;
    mValid = evaluateDomTree(loader.getDocument());
    mLoader = nullptr;
    return mValid;
}

QDomElement CZor7AbstractConfig::verifiedRootElement(const QDomDocument& document) const
{
    const QDomElement root = document.documentElement();
    if (root.isNull()) {
        fail(root, tr("no root element found - expected <%1>").arg(rootTag()));
        return {};
    }
    if (root.tagName() != rootTag()) {
        fail(root, tr("invalid root tag - expected <%1> but found <%2>").arg(rootTag(), root.tagName()));
        return {};
    }

    u32 version = 0;
    if (!CStr::strToFixPoint(root.attribute(NZor7XmlTags::ATTR_VERSION), version) || version < minRequiredVersion()) {
        fail(root, tr("invalid root version - expected version >= %1").arg(CStr::fixPointToStr(minRequiredVersion())));
        return {};
    }
    return root;
}

bool CZor7AbstractConfig::evaluateHeader(const QDomElement& root)
{
    const QDomElement head = root.firstChildElement(NZor7XmlTags::TAG_HEAD);
    if (head.isNull())
        return false;
    const QDomElement date = head.firstChildElement(NZor7XmlTags::TAG_DATE);
    if (!date.isNull())
        mMetaData.date = QDate::fromString(date.text(), Qt::ISODate);
    mMetaData.author = head.firstChildElement(NZor7XmlTags::TAG_AUTHOR).text();
    mMetaData.comment = head.firstChildElement(NZor7XmlTags::TAG_COMMENT).text();
    return true;
}

u32 CZor7AbstractConfig::minRequiredVersion() const
{
    u32 version = 0;
    CStr::strToFixPoint("0.1", version);
    return version;
}

// Line and column of an included element count in its own file, so that is the file to name.
QString CZor7AbstractConfig::domMsg(const QDomNode& node, const QString& text) const
{
    const QString included = mLoader ? mLoader->includedFile(node) : QString();
    return fill(tr("In file \"%1\" (line %2, column %3) at tag <%4>: %6"),
                included.isEmpty() ? mFileName : QDir::toNativeSeparators(included), node.lineNumber(),
                node.columnNumber(), node.nodeName(), text);
}

void CZor7AbstractConfig::terror(const QString& text) const
{
    CMessageBoardHelper::setCritical(QString("[%1] %2").arg(metaObject()->className(), text), logfile(),
                                     eTraceDebugItems);
}

void CZor7AbstractConfig::error(const QString& text) const
{
    setLastErrorMessage(text);
    CMessageBoardHelper::setCritical(QString("[%1] %2").arg(metaObject()->className(), text), logfile(), 0);
}

void CZor7AbstractConfig::warning(const QString& text) const
{
    mWarnings.append(text);
    CMessageBoardHelper::setWarning(text, logfile(), 0);
}

bool CZor7AbstractConfig::fail(const QDomNode& node, const QString& text) const
{
    error(domMsg(node, text));
    return false;
}
