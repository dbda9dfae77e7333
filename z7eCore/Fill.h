// Texts with their values filled in: fill(tr("%1 bytes are read from block %2."), count, id). All are put in at once, so
// that a "%2" inside a value stays what it is.
#pragma once

#include "NTypes.h"

#include <QString>

#include <type_traits>

inline QString toText(const QString& text)
{
    return text;
}

inline QString toText(const char* text)
{
    return QString::fromLocal8Bit(text);
}

template<typename Number, typename = std::enable_if_t<std::is_arithmetic_v<Number>>>
QString toText(Number number)
{
    return QString::number(number);
}

// By value, since records may be packed.
template<typename... Values>
QString fill(const QString& text, Values... values)
{
    return text.arg(toText(values)...);
}

// Hexadecimal with at least that many digits: hex(0x1A, 4) is "001a".
inline QString hex(u64 number, int digits)
{
    return QStringLiteral("%1").arg(number, digits, 16, QLatin1Char('0'));
}

inline QString hex(const void* address, int digits)
{
    return hex(reinterpret_cast<u64>(address), digits);
}
