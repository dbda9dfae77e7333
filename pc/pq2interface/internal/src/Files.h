// How the library saves its files.
#pragma once

#include "Messages.h"
#include "SafeFile.h"

#include <QFileInfo>

// An existing file keeps its permissions. A failure is printed, and leaves the old file as it is.
inline bool saveFile(const QString& path, const QByteArray& bytes)
{
    constexpr auto cUsual = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::ReadOther;
    QString error;
    const bool saved = saveFileSafely(path, bytes, QFile::exists(path) ? QFile::permissions(path) : cUsual, error);
    if (!saved)
        print("\n%s", qPrintable(error));
    return saved;
}
