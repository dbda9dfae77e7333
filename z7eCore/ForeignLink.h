// For files that root writes in folders in which others may write, too.
#pragma once

#include <QFile>

#include <sys/stat.h>
#include <unistd.h>

// A link that another user has made could lead to any file. Only root has to fear that.
inline bool isForeignLink(const QString& path)
{
    struct stat link;
    return ::geteuid() == 0 && ::lstat(QFile::encodeName(path).constData(), &link) == 0 && S_ISLNK(link.st_mode)
           && link.st_uid != 0;
}
