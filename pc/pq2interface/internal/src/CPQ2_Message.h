// The catalogue that gives each message number its text: built in, or from a file that an installation may translate.
#pragma once

#include "Guarded.h"
#include "NTypes.h"

#include <QMap>
#include <QString>

class CPQ2_Message
{
public:
    CPQ2_Message();
    virtual ~CPQ2_Message() = default;

    QString getMessage(u32 number) const;

    // The file's texts replace all others. A missing file is written instead, so that somebody can edit it. Both
    // answer 0 or eERR_FileNotFound.
    int loadMessageFile(const QString& fileName);
    int saveMessageFile(const QString& fileName) const;

private:
    Guarded<QMap<u32, QString>> mTexts;
};
