// Values of objects as people type and read them. Only the size of an object is known here, not its type.
#pragma once

#include <QByteArray>
#include <QString>

// "5", "-1" and "0xB00" for 1, 2, 4 or 8 bytes, "1.5" for 8 (a double), "hex:01 02 03" for any number. False when the
// text doesn't fit.
bool valueFromText(const QString& text, int size, QByteArray& value);

// "5 (0x00000005)"; longer values as a hex dump, 16 bytes a line.
QString valueToText(const QByteArray& value);
