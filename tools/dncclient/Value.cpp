#include "Value.h"

#include "CStr.h"
#include "Fill.h"

#include <QtEndian>

#include <cstring>

namespace {

bool isNumber(int size)
{
    return size == 1 || size == 2 || size == 4 || size == 8;
}

template<class Number>
QByteArray bytesOf(Number number, int size = sizeof(Number))
{
    const Number ordered = qToLittleEndian(number);
    return QByteArray(reinterpret_cast<const char*>(&ordered), size);
}

} // namespace

bool valueFromText(const QString& text, int size, QByteArray& value)
{
    if (text.startsWith("hex:")) {
        const QByteArray digits = text.mid(4).remove(' ').toLatin1();
        value = QByteArray::fromHex(digits);
        return !value.isEmpty() && value.size() <= size && value.toHex() == digits.toLower();
    }
    if (!isNumber(size))
        return false;
    u64 number = 0;
    if (CStr::strToInteger(text, size, number)) {
        value = bytesOf(number, size);
        return true;
    }
    bool ok = false;
    const double fraction = text.toDouble(&ok);
    if (!ok || !text.contains('.') || size != sizeof(fraction))
        return false;
    value = bytesOf(fraction);
    return true;
}

QString valueToText(const QByteArray& value)
{
    if (isNumber(value.size())) {
        quint64 number = 0;
        std::memcpy(&number, value.constData(), size_t(value.size()));
        number = qFromLittleEndian(number);
        return fill("%1 (0x%2)", number, hex(number, 2 * value.size()));
    }
    QString text = QStringLiteral("%1 bytes").arg(value.size());
    for (int offset = 0; offset < value.size(); offset += 16) {
        const QByteArray row = value.mid(offset, 16);
        QString characters;
        for (const char c : row)
            characters += QLatin1Char(c >= ' ' && c <= '~' ? c : '.');
        text += fill("\n  %1  %2  %3", hex(u64(offset), 4), QString::fromLatin1(row.toHex(' ')).leftJustified(47),
                     characters);
    }
    return text;
}
