// How the library saves its files.
#pragma once

#include "Messages.h"
#include "SafeFile.h"

#include <QFileInfo>

constexpr auto cUsualPermissions = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther;

// An existing file keeps its permissions. A failure is printed, and leaves the old file as it is.
inline bool saveFile(const QString& path, const QByteArray& bytes)
{
    QString error;
    const auto permissions = QFile::exists(path) ? QFile::permissions(path) : cUsualPermissions;
    const bool saved = saveFileSafely(path, bytes, permissions, error);
    if (!saved)
        print("\n%s", qPrintable(error));
    return saved;
}
