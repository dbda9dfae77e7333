// How documents are written to files.
#pragma once

class QByteArray;
class QDomDocument;
class QString;

// The text of the document in that codec, behind a byte order mark if the codec has one.
QByteArray xmlBytes(const QDomDocument& document, const QString& codec);
