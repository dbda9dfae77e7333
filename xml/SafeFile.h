// Files that survive a full disk and a power cut: written beside the old file and put in its place only when complete.
#pragma once

#include <QByteArray>
#include <QFileDevice>
#include <QString>

#include "z7Export.h"

// Replaces the file at the path, or creates it. On an error the old file is untouched, the result is false and the
// text says what went wrong with which file; otherwise the text stays as it is. A link is followed, an existing file
// keeps its owner. The directory must exist. What a killed save of this path has left there is removed.
Z7_EXPORT bool saveFileSafely(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions,
                              QString& error);

// Renames a file that can't be read before something else is written to its path: "parameter.xml" becomes
// "parameter.xml.unreadable-20261226-071600". The message tells the user what was done, or why it failed; the system
// log gets it too. Without a file there is nothing to do, and the message is empty.
Z7_EXPORT bool setUnreadableFileAside(const QString& path, QString& message);
