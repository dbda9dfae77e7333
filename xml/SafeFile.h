// Files that survive a full disk and a power cut: written beside the old file and put in its place only when complete.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QFileDevice>
#include <QHash>
#include <QString>

#include "z7Export.h"

// Replaces the file at the path, or creates it. On an error the old file is untouched, the result is false and the
// text says what went wrong with which file; otherwise the text stays as it is. Links are followed, by root only those of
// root. An existing file keeps its owner. The directory must exist. What a killed save of this path has left there is
// removed.
Z7_EXPORT bool saveFileSafely(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions,
                              QString& error);

// The same in place of a file that can't be read. Once the new one is complete, the old one is renamed: "parameter.xml"
// becomes "parameter.xml.unreadable-20261226-071600". The message tells the user so, or what went wrong; the system log
// gets the new name, too. Without an old file the message of a success is empty.
Z7_EXPORT bool replaceUnreadableFile(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions,
                                     QString& message);

// Only renames it, before something else writes to its path. Whoever has the new text takes the function above: a full disk
// would leave him with no file.
Z7_EXPORT bool setUnreadableFileAside(const QString& path, QString& message);

// The files that exist but weren't loaded. One may hold a whole machine's parameters behind one typing error.
class Z7_EXPORT CUnreadableFiles
{
public:
    void add(const QString& path);   // nothing when there is no such file
    void renew(const QString& path); // one of this list was read in part: as it is now, it may be set aside
    void remove(const QString& path);

    // Saves to any path, but replaces a file of this list as one that can't be read. If somebody has changed it since
    // it was added, it stays and the answer is false.
    bool save(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions, QString& message);
    bool makeRoom(const QString& path, QString& message); // the same before something else writes there

private:
    QHash<QString, QDateTime> mLastModified; // by absolute path
};
