// The plain text files of a device: lines of KEY=VALUE in UTF-8, which the start scripts of the device read as well.
#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

// False when the file is missing or can't be read to its end.
bool readTextFile(const QString& path, QByteArray& bytes);

// False when the file can't be written; then the old one is still there.
bool saveTextFile(const QString& path, const QByteArray& bytes);

// Files from before UTF-8 are Latin-1.
QString textFromBytes(const QByteArray& bytes);

// Blanks around keys and values don't count, and neither do double quotes around a value. Of several lines with the
// same key, the last one holds.
QHash<QString, QString> keyValues(const QByteArray& bytes);

// A value with a line break in it would bring a line of its own into the file.
QString oneLine(const QString& value);
