#include "CStr.h"

#include "CPath.h"
#include "Fill.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QFileInfo>

#include <algorithm>
#include <cstring>
#include <limits>

namespace {

// The widest conversion of Qt, narrowed with a range test: QString::toULong is 64 bits wide here.
template<typename T>
bool toNumber(const QString& text, T& value, int base)
{
    bool ok = false;
    if constexpr (std::numeric_limits<T>::is_signed) {
        const qlonglong number = text.toLongLong(&ok, base);
        if (!ok || number < std::numeric_limits<T>::min() || number > std::numeric_limits<T>::max())
            return false;
        value = static_cast<T>(number);
    } else {
        const qulonglong number = text.toULongLong(&ok, base);
        if (!ok || number > std::numeric_limits<T>::max())
            return false;
        value = static_cast<T>(number);
    }
    return true;
}

template<typename T>
T numberOr(T defaultValue, const QString& text, int base)
{
    toNumber(text, defaultValue, base);
    return defaultValue;
}

bool isDecimal(const QString& text)
{
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar c) { return c >= '0' && c <= '9'; });
}

QString programName()
{
    return QFileInfo(QFileInfo("/proc/self/exe").symLinkTarget()).completeBaseName();
}

} // namespace

bool CStr::strToU8(const QString& text, u8& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToU16(const QString& text, u16& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToU32(const QString& text, u32& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToU64(const QString& text, u64& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToI8(const QString& text, i8& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToI16(const QString& text, i16& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToI32(const QString& text, i32& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToI64(const QString& text, i64& value, int base)
{
    return toNumber(text, value, base);
}

bool CStr::strToF64(const QString& text, double& value)
{
    bool ok = false;
    const double number = text.toDouble(&ok);
    if (ok)
        value = number;
    return ok;
}

bool CStr::strToInteger(const QString& text, int size, u64& bits)
{
    if (size < 1 || size > 8)
        return false;
    const int unused = 64 - 8 * size;
    u64 positive = 0;
    if (toNumber(text, positive, 0) && positive <= std::numeric_limits<u64>::max() >> unused) {
        bits = positive;
        return true;
    }
    i64 negative = 0;
    if (!toNumber(text, negative, 0) || negative > 0 || negative < std::numeric_limits<i64>::min() >> unused)
        return false;
    bits = static_cast<u64>(negative);
    return true;
}

u8 CStr::strToU8(u8 defaultValue, const QString& text, int base)
{
    return numberOr(defaultValue, text, base);
}

u16 CStr::strToU16(u16 defaultValue, const QString& text, int base)
{
    return numberOr(defaultValue, text, base);
}

u32 CStr::strToU32(u32 defaultValue, const QString& text, int base)
{
    return numberOr(defaultValue, text, base);
}

u64 CStr::strToU64(u64 defaultValue, const QString& text, int base)
{
    return numberOr(defaultValue, text, base);
}

i8 CStr::strToI8(i8 defaultValue, const QString& text)
{
    return numberOr(defaultValue, text, 10);
}

i16 CStr::strToI16(i16 defaultValue, const QString& text)
{
    return numberOr(defaultValue, text, 10);
}

i32 CStr::strToI32(i32 defaultValue, const QString& text)
{
    return numberOr(defaultValue, text, 10);
}

i64 CStr::strToI64(i64 defaultValue, const QString& text)
{
    return numberOr(defaultValue, text, 10);
}

double CStr::strToF64(double defaultValue, const QString& text)
{
    strToF64(text, defaultValue);
    return defaultValue;
}

u16 CStr::strToU16(const QString& text, bool* ok, int base)
{
    u16 value = 0;
    const bool converted = toNumber(text, value, base);
    if (ok)
        *ok = converted;
    return value;
}

bool CStr::stringToRevision(QString text, u32& revision)
{
    const QStringList parts = text.split('.');
    u16 major = 0;
    u16 minor = 0;
    if (parts.size() > 2 || !toNumber(parts.first(), major, 10)
        || (parts.size() == 2 && !toNumber(parts.last(), minor, 10))) {
        return false;
    }
    revision = static_cast<u32>(major) << 16 | minor;
    return true;
}

QString CStr::revisionToString(u32 revision)
{
    return fill("%1.%2", revision >> 16, QString::number(revision & 0xFFFF).rightJustified(3, '0'));
}

bool CStr::strToFixPoint(const QString& text, u32& value)
{
    const int point = text.indexOf('.');
    const QString whole = text.left(point);
    // Nine digits are more than 16 bits can tell apart.
    const QString fraction = point < 0 ? QString("0") : text.mid(point + 1);
    u16 integer = 0;
    if (!isDecimal(whole) || !isDecimal(fraction) || !toNumber(whole, integer, 10))
        return false;
    const u64 scale = 1000000000;
    const u64 billionths = fraction.left(9).leftJustified(9, '0').toULongLong();
    const u64 number = (static_cast<u64>(integer) << 16) + ((billionths << 16) + scale / 2) / scale;
    if (number > std::numeric_limits<u32>::max())
        return false;
    value = static_cast<u32>(number);
    return true;
}

QString CStr::fixPointToStr(u32 value)
{
    QString text;
    u32 readBack = ~value;
    for (int digits = 1; readBack != value; ++digits) {
        text = QString::number(value / 65536.0, 'f', digits);
        strToFixPoint(text, readBack);
    }
    return text;
}

void CStr::toUtf16(const QString& text, u16* buffer, int size)
{
    if (size <= 0)
        return;
    std::memset(buffer, 0, static_cast<size_t>(size));
    const int units = std::min(text.size(), size / 2 - 1);
    if (units > 0)
        std::memcpy(buffer, text.utf16(), static_cast<size_t>(units) * 2);
}

QString CStr::fromUtf16(const u16* buffer, int size)
{
    if (size < 2)
        return {};
    // Copied first: fields of packed records needn't be aligned.
    QString text(size / 2, QChar());
    std::memcpy(static_cast<void*>(text.data()), buffer, static_cast<size_t>(text.size()) * 2);
    const int end = text.indexOf(QChar());
    return end < 0 ? text : text.left(end);
}

QString CStr::createLogFileName(QString base, bool withProcessId)
{
    QString name = base.isEmpty() ? programName() : QFileInfo(base).completeBaseName();
    if (withProcessId)
        name += QString("_PID%1").arg(QCoreApplication::applicationPid());
    return CPath::logPath(true) + name + ".log";
}

bool CStr::inStreamStatus(const QDataStream& stream, const QString& valueName, QString& error)
{
    switch (stream.status()) {
    case QDataStream::Ok:
        return true;
    case QDataStream::ReadPastEnd:
        error = QCoreApplication::translate("CStr", "Stream ERROR while reading value \"%1\" : "
                                                    "The data stream has read past the end of the data.");
        break;
    case QDataStream::ReadCorruptData:
        error = QCoreApplication::translate("CStr", "Stream ERROR while reading value \"%1\" : "
                                                    "The data stream has read corrupt data.");
        break;
    default:
        error = QCoreApplication::translate("CStr", "Stream ERROR while reading value \"%1\" : Unknown stream status.");
    }
    error = error.arg(valueName);
    return false;
}
