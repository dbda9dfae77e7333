#include "CZor7XmlLoader.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "Fill.h"
#include "ICLogfile.h"
#include "NZor7XmlTags.h"

namespace {

// A few files that all include each other would be read in every possible order.
constexpr int cMaxIncludes = 1000;

QString withSlashes(QString path)
{
    return path.replace('\\', '/');
}

// In document order. What stands inside an Include element belongs to its text.
void collectIncludes(const QDomNode& parent, QVector<QDomElement>& found)
{
    for (QDomElement child = parent.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (child.tagName() == NZor7XmlTags::TAG_INCLUDE)
            found.append(child);
        else
            collectIncludes(child, found);
    }
}

} // namespace

CZor7XmlLoader::CZor7XmlLoader(ICLogfile* logfile, const QString& rootTag) : mLogfile(logfile), mRootTag(rootTag) { }

bool CZor7XmlLoader::loadFile(const QString& path)
{
    mFileName = withSlashes(path);
    mDocument.clear();
    mIncluded.clear();

    QFile file(mFileName);
    if (!file.open(QIODevice::ReadOnly)) {
        error(tr("failed to open file \"%1\": %2").arg(path, file.errorString()));
        return false;
    }

    QString message;
    int line = 0;
    int column = 0;
    if (!mDocument.setContent(&file, false, &message, &line, &column)) {
        error(fill("In file \"%1\" (line %2, column %3): XML parser error: %4", path, line, column, message));
        return false;
    }
    return parseIncludesInDocument();
}

bool CZor7XmlLoader::loadByteArray(const QByteArray& data, const QString& name)
{
    mFileName.clear();
    mDocument.clear();
    mIncluded.clear();

    QString message;
    int line = 0;
    int column = 0;
    if (!mDocument.setContent(data, false, &message, &line, &column)) {
        error(fill("In QByteArray(\"%1\") (line %2, column %3): XML parser error: %4", name, line, column, message));
        return false;
    }
    return true;
}

QString CZor7XmlLoader::includedFile(const QDomNode& node) const
{
    for (QDomNode ancestor = node; !ancestor.isNull(); ancestor = ancestor.parentNode()) {
        for (const SIncluded& included : mIncluded)
            if (included.element == ancestor)
                return included.file;
    }
    return {};
}

void CZor7XmlLoader::error(const QString& text)
{
    mLastError = text;
    logText(mLogfile, QString("%1::%2").arg(metaObject()->className(), text));
}

// An include that can't be loaded is left out: the log says so, and the rest of the document still counts.
bool CZor7XmlLoader::parseIncludesInDocument()
{
    if (mDocument.elementsByTagName(NZor7XmlTags::TAG_INCLUDE).isEmpty())
        return true; // found out much faster than by a walk through a large dictionary
    QVector<QDomElement> includes;
    collectIncludes(mDocument, includes);

    for (const QDomElement& include : qAsConst(includes)) {
        const QString path = withSlashes(include.text());
        QDomDocumentFragment fragment = mDocument.createDocumentFragment();
        QDomNode parent = include.parentNode();

        const bool loaded = !path.isEmpty() && includeDocument(path, &fragment);
        if (loaded && fragment.hasChildNodes()) {
            if (parent.replaceChild(fragment, include).isNull()) {
                error(fill("parseIncludesInDocument(): Failed to include file \"%1\" at line %2", path,
                           include.lineNumber()));
                return false;
            }
        } else if (parent.removeChild(include).isNull()) {
            error(fill("parseIncludesInDocument(): Include file \"%1\" not parsed and even failed to remove line "
                       "%2.",
                       path, include.lineNumber()));
            return false;
        }
    }
    return true;
}

bool CZor7XmlLoader::includeDocument(const QString& path, QDomDocumentFragment* fragment)
{
    if (++*mIncludeCount > cMaxIncludes) {
        if (*mIncludeCount == cMaxIncludes + 1)
            error(fill("includeDocument(): More than %1 includes. \"%2\" and all others are left out.", cMaxIncludes,
                       path));
        return false;
    }

    const QFileInfo file(QFileInfo(mFileName).absoluteDir(), path);
    const QString canonicalPath = file.canonicalFilePath(); // empty for a missing file

    CZor7XmlLoader included(mLogfile, mRootTag);
    if (canonicalPath.isEmpty()) {
        included.error(tr("failed to open file \"%1\": %2")
                           .arg(canonicalPath, tr("%1 does not exist").arg(file.absoluteFilePath())));
        return false;
    }

    if (!file.isFile()) { // a pipe or a device may never come to an end
        included.error(tr("failed to open file \"%1\": %2").arg(canonicalPath, tr("It is not a regular file")));
        return false;
    }

    included.mIncludeCount = mIncludeCount;
    included.mIncludedBy = mIncludedBy + QStringList(QFileInfo(mFileName).canonicalFilePath());
    if (included.mIncludedBy.contains(canonicalPath)) {
        included.error(QString("includeDocument(): File \"%1\" includes \"%2\", which is just being loaded.")
                           .arg(mFileName, canonicalPath));
        return false;
    }
    if (!included.loadFile(canonicalPath))
        return false;

    const QDomElement root = included.mDocument.documentElement();
    if (root.tagName() != mRootTag) {
        error(QString("includeDocument(): Unable to find rootTag %1, found %2.").arg(mRootTag, root.tagName()));
        return true;
    }

    mIncluded += included.mIncluded;
    QDomElement next;
    for (QDomElement element = root.firstChildElement(); !element.isNull(); element = next) {
        next = element.nextSiblingElement();
        if (element.tagName() == NZor7XmlTags::TAG_HEAD)
            continue;
        if (fragment->appendChild(element).isNull()) {
            error(QString("includeDocument(): failed to add node <%1> to fragment!").arg(element.tagName()));
            *fragment = mDocument.createDocumentFragment();
            return false;
        }
        mIncluded.append({ element, canonicalPath });
    }
    return true;
}
