#include "Iso8859_15.h"

#include <QByteArray>
#include <QString>

namespace {

struct Difference {
    ushort unicode;
    uchar byte;
};

// Where ISO 8859-15 departs from Latin-1, whose bytes are the Unicode numbers.
constexpr Difference cDifferences[] = { { 0x20AC, 0xA4 }, { 0x0160, 0xA6 }, { 0x0161, 0xA8 }, { 0x017D, 0xB4 },
                                        { 0x017E, 0xB8 }, { 0x0152, 0xBC }, { 0x0153, 0xBD }, { 0x0178, 0xBE } };

char encoded(ushort unicode)
{
    if (unicode < 0xA0)
        return static_cast<char>(unicode);
    for (const Difference& difference : cDifferences) {
        if (unicode == difference.unicode)
            return static_cast<char>(difference.byte);
        if (unicode == difference.byte)
            return '?'; // the Latin-1 character that gave up its place
    }
    return unicode <= 0xFF ? static_cast<char>(unicode) : '?';
}

} // namespace

void appendIso8859_15(QByteArray& bytes, const QString& text)
{
    const int begin = bytes.size();
    bytes.resize(begin + text.size());
    char* byte = bytes.data() + begin;
    for (const QChar character : text)
        if (!character.isLowSurrogate())
            *byte++ = encoded(character.unicode());
    bytes.truncate(static_cast<int>(byte - bytes.constData()));
}
