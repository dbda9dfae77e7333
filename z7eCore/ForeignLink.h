// For files that root writes in folders in which others may write, too.
#pragma once

#include <QFile>

#include <sys/stat.h>
#include <unistd.h>

// A link that another user has made could lead to any file. Only root has to fear that.
inline bool isForeignLink(const struct stat& file)
{
    return ::geteuid() == 0 && S_ISLNK(file.st_mode) && file.st_uid != 0;
}

inline bool isForeignLink(const QString& path)
{
    struct stat file;
    return ::lstat(QFile::encodeName(path).constData(), &file) == 0 && isForeignLink(file);
}
