// Fills a dictionary in shared memory from the XML files that the controller exports, and knows its objects by name.
#pragma once

#include <QMap>
#include <QString>

#include "NTypes.h"
#include "z7Export.h"

class ICLogfile;
class ICTargetOdict;

class Z7_EXPORT ICTargetOdictLoader
{
public:
    // The caller deletes the loader; it owns neither the dictionary nor the log, which may be null.
    static ICTargetOdictLoader* create(ICTargetOdict* odict, ICLogfile* logfile);

    virtual ~ICTargetOdictLoader() = default;

    // Reads the files (separated by ";", relative ones from the constant configuration directory), takes the
    // dictionary with that number from each and builds the area "ODICT%u" from all their objects. Shared memory is
    // touched only when every file was good.
    //   0   done
    //   10  no reader for such files
    //   11  a file could not be loaded
    //   12  a file has no dictionary with that number
    //   20  the area could not be made
    //   21  an object was refused; the dictionary stays unusable
    // errorText receives the last failure and is left alone on success.
    virtual int initOdictInShm(QString files, u32 odictNumber, QString& errorText) = 0;

    // Object id by name, over all loads of this loader.
    virtual QMap<QString, u32> indexByNameMap() const = 0;

    virtual bool contains(u32 objectId) const = 0;        // in the last load
    virtual bool contains(const QString& name) const = 0; // in any load
};
