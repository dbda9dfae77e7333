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

// Renames a file that can't be read before something else is written to its path: "parameter.xml" becomes
// "parameter.xml.unreadable-20261226-071600". The message tells the user what was done, or why it failed; the system
// log gets it too. Without a file there is nothing to do, and the message is empty.
Z7_EXPORT bool setUnreadableFileAside(const QString& path, QString& message);

// The files that exist but weren't loaded. One may hold a whole machine's parameters behind one typing error.
class Z7_EXPORT CUnreadableFiles
{
public:
    void add(const QString& path);   // nothing when there is no such file
    void renew(const QString& path); // one of this list was read in part: as it is now, it may be set aside
    void remove(const QString& path);

    // To be asked before writing to a path: a file of this list is set aside. If somebody has changed it since it was
    // added, it stays and the answer is false.
    bool makeRoom(const QString& path, QString& message);

private:
    QHash<QString, QDateTime> mLastModified; // by absolute path
};
