// Messages with their numbers and texts filled in: fill("%1 bytes are read from block %2.\n", count, id).
#pragma once

#include <QString>

#include <type_traits>

#include "NTypes.h"

inline QString toText(QString text)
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

// All at once, so that a "%2" in a text of the user stays what it is. By value, since records may be packed.
template<typename... Values>
QString fill(const char* message, Values... values)
{
    return QString(message).arg(toText(values)...);
}

// At least 8 digits; the addresses of this machine take more.
inline QString hex8(u64 number)
{
    return QStringLiteral("%1").arg(number, 8, 16, QLatin1Char('0'));
}

inline QString hex8(const void* address)
{
    return hex8(reinterpret_cast<u64>(address));
}
