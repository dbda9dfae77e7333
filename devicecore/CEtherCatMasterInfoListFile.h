// A file of EtherCAT slave information: the documents of several vendors ("EtherCATInfo") below one root element.
#pragma once

#include "CEtherCatMasterInfo.h"
#include "z7Export.h"

#include <QByteArray>
#include <QList>
#include <QString>

class ICLogfile;
class QDomElement;

class Z7_EXPORT CEtherCatMasterInfoListFile
{
public:
    explicit CEtherCatMasterInfoListFile(ICLogfile* log); // gets the error messages; may be null
    CEtherCatMasterInfoListFile(const QString& fileName, ICLogfile* log);
    CEtherCatMasterInfoListFile(const QByteArray& buffer, ICLogfile* log);
    virtual ~CEtherCatMasterInfoListFile();

    // Writes a file without any documents; its directory is created when missing. 0 is success, 1 a failure.
    int create(const QString& fileName);

    // Append what they read to the list. 0: everything was read. 6: nothing could be read, or one of the documents
    // describes no devices; such a document is in the list all the same.
    int load(const QString& fileName);
    int loadFromBuffer(const QByteArray& buffer);

    QList<CEtherCatMasterInfo> etherCatInfos() const;

private:
    int readList(const QDomElement& root);

    ICLogfile* mLog;
    QList<CEtherCatMasterInfo> mInfos;
};
