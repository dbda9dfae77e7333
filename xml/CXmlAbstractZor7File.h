// Base class of every versioned XML file: a document with a root element that tells what it is, a version and a head.
//
//   <?xml version="1.0" encoding="UTF-16" standalone="yes"?>
//   <Zor7FaultTexts version="1.0">
//      <Head> <Date>2013-12-31</Date> <Author/> <Comment/> </Head>
//      ...                                                            what the subclass makes of it
//   </Zor7FaultTexts>
//
// A file is saved as a whole or not at all: after an error the old one is still there. A file that couldn't be loaded
// is renamed when this object saves to its path, so that a typing error never costs the content of the file. Once
// somebody has mended it, this object doesn't save there any more until it has loaded it.
#pragma once

#include <QDomDocument>
#include <QFileDevice>
#include <QString>

#include <memory>

#include "CXMLMetaData.h"
#include "NTypes.h"
#include "z7Export.h"

class CUnreadableFiles;
class CXmlAbstractZor7FilePrivate;
class ICLogfile;
class ICPreLogfile;
class QFile;
class QUuid;

class Z7_EXPORT CXmlAbstractZor7File
{
public:
    CXmlAbstractZor7File();
    explicit CXmlAbstractZor7File(ICLogfile* logfile); // not owned, may be null
    virtual ~CXmlAbstractZor7File();

    CXmlAbstractZor7File(const CXmlAbstractZor7File&) = delete;
    CXmlAbstractZor7File& operator=(const CXmlAbstractZor7File&) = delete;

    // Loads a file with this root element. Without a version in the file, any is right; for another version than the
    // one asked for, handleVersionError decides. A file that doesn't parse or isn't accepted leaves an empty document.
    virtual bool open(const QString& path, const QString& rootTag, const QString& version, QString& error);
    // The same from memory. 0: loaded, 1: empty buffer, 2: no XML, 3: another root element, 4: version refused.
    virtual int open(const QByteArray& buffer, const QString& rootTag, const QString& version, QString& error);

    // What each saved file gets; read and write for owner and group, read for others unless set.
    virtual QFileDevice::Permissions permissions();
    virtual void setPermissions(QFileDevice::Permissions permissions);

    // Saving creates a missing directory. The codec of a save is kept for the next ones.
    virtual bool save(const QString& path, QString& error);
    virtual bool save(const QString& path, const QString& codec, QString& error);
    virtual bool save(QByteArray& buffer, QString& error); // always UTF-16

    virtual CXMLMetaData metaData() const;
    virtual bool setMetaData(const CXMLMetaData& metaData);

    // The first child element of that name; domElement appends it when it is missing.
    virtual QDomElement domElement(const QString& tag, QDomElement parent);
    virtual QDomElement existingDomElement(const QString& tag, QDomElement parent) const;

    // Asked when a file has another version than the one required: true loads it all the same.
    virtual bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) = 0;

    virtual CXMLMetaData metaData(const QDomElement& head, bool* ok) const;
    virtual bool setMetaData(const CXMLMetaData& metaData, QDomElement head);

    void createNewDocument(const QString& rootTag, const QString& version);
    void createNewDocument(const QString& rootTag, const QString& version, const QString& codec); // no codec: UTF-8
    QDomDocument domDocument() const; // a handle: what it changes, it changes in this file

    QString textCodec() const;
    void setTextCodec(const QString& codec);
    void updateProcessingInstructionCodec(const QString& codec);

    void setNodeValue(QDomNode node, const QString& value);
    void setNodeValue(QDomNode node, const char* value) = delete; // would be taken for a bool
    void setNodeValue(QDomNode node, i32 value);
    void setNodeValue(QDomNode node, u32 value);
    void setNodeValue(QDomNode node, i64 value);
    void setNodeValue(QDomNode node, u64 value);
    void setNodeValue(QDomNode node, bool value);
    void setNodeValue(QDomNode node, const double& value); // 6 significant digits
    void setNodeValue(QDomNode node, const QDate& value);
    void setNodeValue(QDomNode node, const QUuid& value);
    QString getNodeValue(QDomNode node) const; // of an element: its first text

    ICLogfile* logfile() const;
    ICPreLogfile* preLogfile() const; // null unless the log object is one
    void setMessageBoardCritical(const QString& text);
    void setMessageBoardWarning(const QString& text);
    void setMessageBoardInfo(const QString& text);

    // The open file, which the caller deletes, or null with the error text set and posted.
    QFile* openFile(const QString& path, QIODevice::OpenMode mode, QString& error);
    bool checkFile(QFile* file, const QString& rootTag, const QString& version, QString& error);
    int checkFileBuffer(const QByteArray& buffer, const QString& rootTag, const QString& version, QString& error);

    // For an owner that loads with one object and saves with another: all of them get the same list. Not null.
    void setUnreadableFiles(std::shared_ptr<CUnreadableFiles> files);

protected:
    // For a file that open() has accepted and the subclass can't read to its end: the next save sets it aside.
    void rememberAsUnreadable(const QString& path);

private:
    std::unique_ptr<CXmlAbstractZor7FilePrivate> d;
};
