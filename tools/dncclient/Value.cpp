#include "Value.h"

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

bool integerFits(const QString& text, int size, quint64& number)
{
    bool ok = false;
    const int bits = 8 * size;
    if (text.startsWith('-')) {
        const qint64 negative = text.toLongLong(&ok, 0);
        number = quint64(negative);
        return ok && (bits == 64 || negative >= -(qint64(1) << (bits - 1)));
    }
    number = text.toULongLong(&ok, 0);
    return ok && (bits == 64 || number >> bits == 0);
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
    quint64 number = 0;
    if (integerFits(text, size, number)) {
        value = bytesOf(number, size);
        return true;
    }
    bool ok = false;
    const double fraction = text.toDouble(&ok);
    if (!ok || !text.contains('.') || size < 4)
        return false;
    value = size == 4 ? bytesOf(float(fraction)) : bytesOf(fraction);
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
