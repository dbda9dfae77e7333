// Where a file really lies, for programs of the administrator that write into folders in which others may write, too.
#pragma once

#include <QByteArrayList>
#include <QString>

#include "z7Export.h"

// As root, a link on the way is followed only when root has made it: any other could lead to any file. The folder is held
// open, and stays the same one when somebody changes the way to it.
class Z7_EXPORT CFilePlace
{
public:
    explicit CFilePlace(const QString& path);
    ~CFilePlace();
    CFilePlace(const CFilePlace&) = delete;
    CFilePlace& operator=(const CFilePlace&) = delete;

    // Why the place can't be used; empty when it can. The file itself needn't exist.
    QString error() const { return mError; }

    // Good as long as this object lives. A link that stands there by now is to be replaced, not followed.
    QString path() const { return pathBeside(mName); }
    QString pathBeside(const QString& fileName) const;

private:
    bool find(QByteArrayList names);
    bool enter(int folder);

    int mFolder = -1;
    QString mName;
    QString mError;
};
