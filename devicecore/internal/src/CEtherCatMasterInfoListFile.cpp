#include "CEtherCatMasterInfoListFile.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "CDomDoc.h"
#include "CMessageBoardHelper.h"
#include "CPath.h"
#include "Fill.h"
#include "Nz7eDeviceCore.h"
#include "Nz7eGlobal.h"
#include "SafeFile.h"

using namespace Nz7eDeviceCore;
using SPdo = CEtherCatMasterInfo::SPdo;
using SDevice = CEtherCatMasterInfo::SDevice;
using SEtherCATInfo = CEtherCatMasterInfo::SEtherCATInfo;

namespace {

const QString cTagList = QStringLiteral("EtherCATInfoList");
const QString cTagInfo = QStringLiteral("EtherCATInfo");

QString tr(const char* text)
{
    return QCoreApplication::translate("CEtherCatMasterInfoListFile", text);
}

// Elements of that name at any depth, in the order of the document.
QList<QDomElement> allBelow(const QDomElement& parent, const QString& tag)
{
    QList<QDomElement> elements;
    const QDomNodeList nodes = parent.elementsByTagName(tag);
    for (int i = 0; i < nodes.size(); i++)
        elements << nodes.at(i).toElement();
    return elements;
}

QList<QDomElement> informationDocuments(const QDomElement& root)
{
    const QDomElement list = root.tagName() == cTagList ? root : root.firstChildElement(cTagList);
    if (!list.isNull())
        return allBelow(list, cTagInfo);
    if (root.tagName() == cTagInfo)
        return { root };
    return allBelow(root, cTagInfo);
}

QString childText(const QDomElement& parent, const char* tag)
{
    return CDomDoc::existingSubElementAsString(QLatin1String(tag), parent, QString());
}

SPdo readPdo(const QDomElement& element)
{
    SPdo pdo;
    pdo.syncManager = element.attribute("Sm");
    pdo.fixed = element.attribute("Fixed");
    pdo.mandatory = element.attribute("Mandatory");
    pdo.index = childText(element, "Index");
    pdo.name = childText(element, "Name");
    for (const QDomElement& entry : allBelow(element, "Entry")) {
        pdo.entries << SPdo::SEntry { childText(entry, "Index"), childText(entry, "SubIndex"),
                                      childText(entry, "BitLen"), childText(entry, "Name"),
                                      childText(entry, "DataType") };
    }
    return pdo;
}

SDevice readDevice(const QDomElement& element)
{
    SDevice device;
    const QDomElement type = element.firstChildElement("Type");
    device.type = { type.attribute("ProductCode"), type.attribute("RevisionNo"), type.text() };
    device.name = childText(element, "Name");
    for (const QDomElement& sm : allBelow(element, "Sm")) {
        device.syncManagers << SDevice::SSm { sm.attribute("Enable", "0"), sm.attribute("StartAddress"),
                                              sm.attribute("ControlByte"), sm.attribute("DefaultSize") };
    }
    device.rxPdo = readPdo(element.firstChildElement("RxPdo"));
    device.txPdo = readPdo(element.firstChildElement("TxPdo"));
    return device;
}

SEtherCATInfo readInfo(const QDomElement& element)
{
    SEtherCATInfo info;
    info.vendor = CDomDoc::existingSubElementAsU32("Id", element.firstChildElement("Vendor"), 0, 0);
    const QDomElement devices = element.firstChildElement("Descriptions").firstChildElement("Devices");
    for (const QDomElement& device : allBelow(devices, "Device"))
        info.descriptions << readDevice(device);
    return info;
}

} // namespace

CEtherCatMasterInfoListFile::CEtherCatMasterInfoListFile(ICLogfile* log) : mLog(log) { }

CEtherCatMasterInfoListFile::CEtherCatMasterInfoListFile(const QString& fileName, ICLogfile* log) : mLog(log)
{
    load(fileName);
}

CEtherCatMasterInfoListFile::CEtherCatMasterInfoListFile(const QByteArray& buffer, ICLogfile* log) : mLog(log)
{
    loadFromBuffer(buffer);
}

CEtherCatMasterInfoListFile::~CEtherCatMasterInfoListFile() = default;

QList<CEtherCatMasterInfo> CEtherCatMasterInfoListFile::etherCatInfos() const
{
    return mInfos;
}

int CEtherCatMasterInfoListFile::create(const QString& fileName)
{
    CPath::createDirectory(QFileInfo(fileName).absolutePath());
    const QByteArray byteOrderMark = "\xEF\xBB\xBF";
    const QByteArray emptyList = byteOrderMark + '<' + cTagList.toLatin1() + "/>\n";
    QString error;
    if (!saveFileSafely(fileName, emptyList, Nz7eGlobal::FILE_PERMISSIONS, error)) {
        // The error names the file, too: what counts is behind it.
        const QString reason = error.mid(error.indexOf(fileName) + fileName.size()).section(QLatin1String(": "), 1);
        CMessageBoardHelper::setCritical(tr("Cannot create file %1: %2").arg(fileName, reason), mLog);
        return eFileFailed;
    }
    return eFileOk;
}

int CEtherCatMasterInfoListFile::load(const QString& fileName)
{
    const QString name = QDir::toNativeSeparators(fileName);
    QFile file(fileName);
    if (!file.exists()) {
        CMessageBoardHelper::setCritical(tr("File '%1' does not exist.").arg(name), mLog);
        return eFileNotRead;
    }
    if (!file.open(QIODevice::ReadOnly)) {
        CMessageBoardHelper::setCritical(tr("Cannot open file '%1': %2").arg(name, file.errorString()), mLog);
        return eFileNotRead;
    }
    CDomDoc document;
    QString error;
    int line = 0;
    int column = 0;
    if (!document.setContent(&file, false, &error, &line, &column)) {
        CMessageBoardHelper::setCritical(
            fill(tr("File '%1': Parse error at line %2, column %3: %4"), name, line, column, error), mLog);
        return eFileNotRead;
    }
    return readList(document.documentElement());
}

int CEtherCatMasterInfoListFile::loadFromBuffer(const QByteArray& buffer)
{
    CDomDoc document;
    QString error;
    int line = 0;
    int column = 0;
    if (!document.setContent(buffer, false, &error, &line, &column)) {
        CMessageBoardHelper::setCritical(fill(tr("Parse error at line %2, column %3: %4"), line, column, error), mLog);
        return eFileNotRead;
    }
    return readList(document.documentElement());
}

int CEtherCatMasterInfoListFile::readList(const QDomElement& root)
{
    const QList<QDomElement> documents = informationDocuments(root);
    bool complete = !documents.isEmpty();
    for (const QDomElement& document : documents) {
        const SEtherCATInfo info = readInfo(document);
        complete = complete && !info.descriptions.isEmpty();
        mInfos << info;
    }
    return complete ? eFileOk : eFileNotRead;
}
