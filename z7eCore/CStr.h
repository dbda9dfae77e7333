// Conversions between text and numbers, revisions, UTF-16 fields of records, and the names of log files.
//
// Texts of numbers are in C notation when `base` is 0: "0x" means hexadecimal, a leading "0" octal, else decimal.
// A conversion that fails (no number, out of the type's range) returns false and leaves `value` untouched; the forms
// that begin with a default return that default.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QString>

class QDataStream;

class Z7_EXPORT CStr
{
public:
    static bool strToU8(const QString& text, u8& value, int base);
    static bool strToU16(const QString& text, u16& value, int base);
    static bool strToU32(const QString& text, u32& value, int base);
    static bool strToU64(const QString& text, u64& value, int base);
    static bool strToI8(const QString& text, i8& value, int base);
    static bool strToI16(const QString& text, i16& value, int base);
    static bool strToI32(const QString& text, i32& value, int base);
    static bool strToI64(const QString& text, i64& value, int base);
    static bool strToF64(const QString& text, double& value); // with a point, whatever the locale

    static u8 strToU8(u8 defaultValue, const QString& text, int base);
    static u16 strToU16(u16 defaultValue, const QString& text, int base);
    static u32 strToU32(u32 defaultValue, const QString& text, int base);
    static u64 strToU64(u64 defaultValue, const QString& text, int base);
    static i8 strToI8(i8 defaultValue, const QString& text);
    static i16 strToI16(i16 defaultValue, const QString& text);
    static i32 strToI32(i32 defaultValue, const QString& text);
    static i64 strToI64(i64 defaultValue, const QString& text);
    static double strToF64(double defaultValue, const QString& text);

    // An integer for a field of 1 to 8 bytes that may be signed or not: one byte takes "-128" to "255". The bits of a
    // negative one are those of an i64.
    static bool strToInteger(const QString& text, int size, u64& bits);

    // 0 on failure; `ok` may be null.
    static u16 strToU16(const QString& text, bool* ok, int base);

    // A revision holds the major number in its upper 16 bits and the minor in its lower ones: 2.500 is 0x201F4.
    static bool stringToRevision(QString text, u32& revision);
    static QString revisionToString(u32 revision);

    // A decimal fraction as an unsigned number with 16 fraction bits: 1.5 is 0x18000. The text that comes back is the
    // shortest that converts to the same number.
    static bool strToFixPoint(const QString& text, u32& value);
    static QString fixPointToStr(u32 value);

    // Text fields of records, `size` in bytes. Written fields are filled up with zeros and always end with one; reading
    // stops at the first zero or at the end of the field.
    static void toUtf16(const QString& text, u16* buffer, int size);
    static QString fromUtf16(const u16* buffer, int size);

    // Full path of a log file in the log directory, which is created when missing. An empty `base` means the name of
    // the running program.
    static QString createLogFileName(QString base, bool withProcessId);

    // Whether all was read; if not, `error` says in the user's language what went wrong with the value of that name.
    static bool inStreamStatus(const QDataStream& stream, const QString& valueName, QString& error);
};
