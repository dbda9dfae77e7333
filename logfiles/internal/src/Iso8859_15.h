// The character set of log files.
#pragma once

class QByteArray;
class QString;

// Appends the text in ISO 8859-15; characters that it doesn't have become question marks.
void appendIso8859_15(QByteArray& bytes, const QString& text);
