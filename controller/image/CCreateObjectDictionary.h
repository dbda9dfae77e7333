// Writes a configuration file (dictionary, memory layout) as an XML stream. The old file stays in place until the new
// one is complete.
#pragma once

#include "NTypes.h"

#include <QBuffer>
#include <QString>
#include <QXmlStreamWriter>

class CCreateObjectDictionary : public QXmlStreamWriter
{
public:
    // Opens a file in the configuration folder. `result` is 0 or eERR_CreateXMLFile; then all that is written is lost.
    CCreateObjectDictionary(QString fileName, u32& result);
    virtual ~CCreateObjectDictionary(); // finishes the file

    // Ends the document and puts the file in its place: 0, or eERR_CreateXMLFile when it isn't complete on the disk.
    u32 finish();

    // Where the dictionary and the layout files of the present project are.
    static QString path(const QString& fileName);

private:
    const QString mPath;
    QBuffer mContent;
    bool mIsOpen = false;
    bool mComplete = false;
};
