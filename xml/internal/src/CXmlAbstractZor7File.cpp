#include "CXmlAbstractZor7File.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include "CDomDoc.h"
#include "CMessageBoardHelper.h"
#include "CPath.h"
#include "Fill.h"
#include "ICPreLogfile.h"
#include "NZor7XmlTags.h"
#include "Nz7eGlobal.h"
#include "SafeFile.h"
#include "XmlBytes.h"

using namespace NZor7XmlTags;

class CXmlAbstractZor7FilePrivate
{
public:
    explicit CXmlAbstractZor7FilePrivate(ICLogfile* log) : logfile(log) { }

    CDomDoc document;
    ICLogfile* logfile;
    QFileDevice::Permissions permissions = Nz7eGlobal::FILE_PERMISSIONS;
    QString codec = QStringLiteral("UTF-16");
    std::shared_ptr<CUnreadableFiles> unreadableFiles = std::make_shared<CUnreadableFiles>();
};

namespace {

QString tr(const char* text)
{
    return QCoreApplication::translate("CXmlAbstractZor7File", text);
}

const QString& versionAttribute(const QString& rootTag)
{
    return rootTag == TAG_ROOT_XML_SETTINGS ? ATTR_SETTINGS_VERSION : ATTR_VERSION;
}

} // namespace

CXmlAbstractZor7File::CXmlAbstractZor7File() : CXmlAbstractZor7File(nullptr) { }

CXmlAbstractZor7File::CXmlAbstractZor7File(ICLogfile* logfile)
    : d(std::make_unique<CXmlAbstractZor7FilePrivate>(logfile))
{
}

CXmlAbstractZor7File::~CXmlAbstractZor7File() = default;

// Loading

bool CXmlAbstractZor7File::open(const QString& path, const QString& rootTag, const QString& version, QString& error)
{
    if (!QFileInfo::exists(path)) {
        error = tr("Cannot open file \"%1\": File does not exist.").arg(QDir::toNativeSeparators(path));
        setMessageBoardCritical(error);
        return false;
    }
    rememberAsUnreadable(path); // before it is read: a change from now on may be the mending one
    const std::unique_ptr<QFile> file(openFile(path, QIODevice::ReadOnly, error));
    if (!file || !checkFile(file.get(), rootTag, version, error)) {
        if (file)
            d->document.clear();
        return false;
    }
    d->unreadableFiles->remove(path);
    return true;
}

void CXmlAbstractZor7File::rememberAsUnreadable(const QString& path)
{
    d->unreadableFiles->add(path);
}

void CXmlAbstractZor7File::setUnreadableFiles(std::shared_ptr<CUnreadableFiles> files)
{
    d->unreadableFiles = std::move(files);
}

bool CXmlAbstractZor7File::checkFile(QFile* file, const QString& rootTag, const QString& version, QString& error)
{
    const QString name = QDir::toNativeSeparators(file->fileName());
    QString parserMessage;
    int line = 0;
    int column = 0;
    if (!d->document.setContent(file, false, &parserMessage, &line, &column)) {
        error = fill(tr("Read file \"%1\": Parse error at line %2, column %3: %4"), name, line, column, parserMessage);
        setMessageBoardCritical(error);
        return false;
    }
    const QDomElement root = d->document.documentElement();
    if (root.tagName() != rootTag) {
        error =
            tr("Read file \"%1\": This is not a \"%2\" file. RootTagName = \"%3\".").arg(name, rootTag, root.tagName());
        setMessageBoardCritical(error);
        return false;
    }
    const QString fileVersion = root.attribute(versionAttribute(rootTag), version);
    if (fileVersion != version && !handleVersionError(version, fileVersion)) {
        error =
            tr("Read file \"%1\": This file does not have version %2. Version =  %3").arg(name, version, fileVersion);
        setMessageBoardCritical(error);
        return false;
    }
    return true;
}

int CXmlAbstractZor7File::open(const QByteArray& buffer, const QString& rootTag, const QString& version, QString& error)
{
    if (buffer.isEmpty()) {
        error = tr("Cannot load file buffer: Buffer is empty.");
        CMessageBoardHelper::setDebugCritical(error, d->logfile);
        return 1;
    }
    error = QString();
    const int result = checkFileBuffer(buffer, rootTag, version, error);
    if (result != 0)
        d->document.clear();
    return result;
}

int CXmlAbstractZor7File::checkFileBuffer(const QByteArray& buffer, const QString& rootTag, const QString& version,
                                          QString& error)
{
    QString parserMessage;
    int line = 0;
    int column = 0;
    if (!d->document.setContent(buffer, false, &parserMessage, &line, &column)) {
        error = fill(tr("Read file buffer: Parse error at line %1, column %2: %3"), line, column, parserMessage);
        CMessageBoardHelper::setDebugCritical(error, d->logfile);
        setMessageBoardCritical(error);
        return 2;
    }
    const QDomElement root = d->document.documentElement();
    if (root.tagName() != rootTag) {
        error = tr("Read file buffer: This is not a \"%1\" file. RootTagName = \"%2\".").arg(rootTag, root.tagName());
        CMessageBoardHelper::setDebugCritical(error, d->logfile);
        return 3;
    }
    const QString fileVersion = root.attribute(versionAttribute(rootTag), version);
    if (fileVersion != version && !handleVersionError(version, fileVersion)) {
        error = tr("Read file buffer: Version error, required = %1, existing =  %2").arg(version, fileVersion);
        CMessageBoardHelper::setDebugCritical(error, d->logfile);
        return 4;
    }
    return 0;
}

QFile* CXmlAbstractZor7File::openFile(const QString& path, QIODevice::OpenMode mode, QString& error)
{
    auto file = std::make_unique<QFile>(path);
    if (!file->open(mode)) {
        error = tr("Cannot open file %1: %2").arg(path, file->errorString());
        setMessageBoardCritical(error);
        return nullptr;
    }
    error = QString();
    return file.release();
}

// Saving

QFileDevice::Permissions CXmlAbstractZor7File::permissions()
{
    return d->permissions;
}

void CXmlAbstractZor7File::setPermissions(QFileDevice::Permissions permissions)
{
    d->permissions = permissions;
}

bool CXmlAbstractZor7File::save(const QString& path, QString& error)
{
    return save(path, d->codec, error);
}

bool CXmlAbstractZor7File::save(const QString& path, const QString& codec, QString& error)
{
    CPath::createDirectory(QFileInfo(path).absolutePath());
    QString message;
    if (!d->unreadableFiles->save(path, xmlBytes(d->document, codec), d->permissions, message)) {
        error = message;
        setMessageBoardCritical(error);
        return false;
    }
    if (!message.isEmpty())
        setMessageBoardWarning(message);
    setTextCodec(codec);
    error = QString();
    return true;
}

bool CXmlAbstractZor7File::save(QByteArray& buffer, QString&)
{
    buffer = xmlBytes(d->document, QStringLiteral("UTF-16"));
    return true;
}

// The document

void CXmlAbstractZor7File::createNewDocument(const QString& rootTag, const QString& version)
{
    createNewDocument(rootTag, version, d->codec);
}

void CXmlAbstractZor7File::createNewDocument(const QString& rootTag, const QString& version, const QString& codec)
{
    d->document.clear(); // handles on the former document keep it
    d->codec = codec.isEmpty() ? QStringLiteral("UTF-8") : codec;
    // Without a root element this isn't a document yet, and the result false; the declaration stays all the same.
    d->document.setContent(
        QStringLiteral("<?xml version=\"1.0\" encoding=\"%1\" standalone=\"yes\"?>\n").arg(d->codec));
    QDomElement root = d->document.createElement(rootTag);
    if (!version.isEmpty())
        root.setAttribute(versionAttribute(rootTag), version);
    d->document.appendChild(root);
}

QDomDocument CXmlAbstractZor7File::domDocument() const
{
    return d->document;
}

QDomElement CXmlAbstractZor7File::domElement(const QString& tag, QDomElement parent)
{
    return d->document.subElement(tag, parent);
}

QDomElement CXmlAbstractZor7File::existingDomElement(const QString& tag, QDomElement parent) const
{
    return parent.firstChildElement(tag);
}

QString CXmlAbstractZor7File::textCodec() const
{
    return d->codec;
}

void CXmlAbstractZor7File::setTextCodec(const QString& codec)
{
    if (codec != d->codec) {
        d->codec = codec;
        updateProcessingInstructionCodec(codec);
    }
}

void CXmlAbstractZor7File::updateProcessingInstructionCodec(const QString& codec)
{
    QDomProcessingInstruction instruction = d->document.firstChild().toProcessingInstruction();
    if (instruction.isNull() || instruction.data().contains(d->codec))
        return;
    const QString encoding = QStringLiteral("encoding=\"%1\"").arg(codec);
    QStringList parts = instruction.data().split(QLatin1Char(' '));
    for (QString& part : parts) {
        if (part.startsWith(QLatin1String("encoding"))) {
            part = encoding;
            instruction.setData(parts.join(QLatin1Char(' ')));
            return;
        }
    }
    parts.insert(1, encoding);
    instruction.setData(parts.join(QLatin1Char(' ')));
}

// The head

CXMLMetaData CXmlAbstractZor7File::metaData() const
{
    return metaData(existingDomElement(TAG_HEAD, d->document.documentElement()), nullptr);
}

bool CXmlAbstractZor7File::setMetaData(const CXMLMetaData& metaData)
{
    return setMetaData(metaData, domElement(TAG_HEAD, d->document.documentElement()));
}

CXMLMetaData CXmlAbstractZor7File::metaData(const QDomElement& head, bool* ok) const
{
    const bool isHead = head.tagName() == TAG_HEAD;
    if (ok)
        *ok = isHead;
    if (!isHead)
        return CXMLMetaData();
    const QString empty = QStringLiteral("");
    return CXMLMetaData(CDomDoc::existingSubElementAsDate(TAG_DATE, head, QDate()),
                        CDomDoc::existingSubElementAsString(TAG_AUTHOR, head, empty),
                        CDomDoc::existingSubElementAsString(TAG_COMMENT, head, empty));
}

bool CXmlAbstractZor7File::setMetaData(const CXMLMetaData& metaData, QDomElement head)
{
    if (head.tagName() != TAG_HEAD)
        return false;
    d->document.setSubElementValue(TAG_DATE, head, metaData.date());
    d->document.setSubElementValue(TAG_AUTHOR, head, metaData.author());
    d->document.setSubElementValue(TAG_COMMENT, head, metaData.comment());
    return true;
}

// Values of nodes

void CXmlAbstractZor7File::setNodeValue(QDomNode node, const QString& value)
{
    d->document.setNodeValue(node, value);
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, i32 value)
{
    setNodeValue(node, QString::number(value));
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, u32 value)
{
    setNodeValue(node, QString::number(value));
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, i64 value)
{
    setNodeValue(node, QString::number(value));
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, u64 value)
{
    setNodeValue(node, QString::number(value));
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, bool value)
{
    setNodeValue(node, value ? VALUE_TRUE : VALUE_FALSE);
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, const double& value)
{
    setNodeValue(node, QString::number(value, 'g', 6));
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, const QDate& value)
{
    setNodeValue(node, value.toString(Qt::ISODate));
}

void CXmlAbstractZor7File::setNodeValue(QDomNode node, const QUuid& value)
{
    setNodeValue(node, value.toString());
}

QString CXmlAbstractZor7File::getNodeValue(QDomNode node) const
{
    if (node.isText())
        return node.nodeValue();
    if (!node.isElement())
        return QString();
    for (QDomNode child = node.firstChild(); !child.isNull(); child = child.nextSibling())
        if (child.isText())
            return child.nodeValue();
    return QStringLiteral("");
}

// Messages

ICLogfile* CXmlAbstractZor7File::logfile() const
{
    return d->logfile;
}

ICPreLogfile* CXmlAbstractZor7File::preLogfile() const
{
    return d->logfile && d->logfile->isPreLogfile() ? dynamic_cast<ICPreLogfile*>(d->logfile) : nullptr;
}

void CXmlAbstractZor7File::setMessageBoardCritical(const QString& text)
{
    CMessageBoardHelper::setCritical(text, d->logfile, 0);
}

void CXmlAbstractZor7File::setMessageBoardWarning(const QString& text)
{
    CMessageBoardHelper::setWarning(text, d->logfile, 0);
}

void CXmlAbstractZor7File::setMessageBoardInfo(const QString& text)
{
    CMessageBoardHelper::setInfo(text, d->logfile, 0);
}
