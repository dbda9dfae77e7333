#include "CDeviceHardwareId.h"

#include <QDataStream>

namespace {

constexpr u16 cNumberLimit = 1000; // what three digits can hold

bool isDigit(QChar c)
{
    return c >= '0' && c <= '9';
}

QString threeDigits(u16 number)
{
    return QString::number(number).rightJustified(3, '0');
}

// Three digits at `position`, with the end of the text or "_" and more text behind them. Moves on behind them.
bool takeNumber(const QString& text, int& position, u16& number)
{
    const int end = position + 3;
    if (end > text.size() || (end < text.size() && (text[end] != '_' || end + 1 == text.size())))
        return false;
    for (int i = position; i < end; ++i)
        if (!isDigit(text[i]))
            return false;
    number = text.mid(position, 3).toUShort();
    position = end;
    return true;
}

} // namespace

CDeviceHardwareId::~CDeviceHardwareId() = default;

CDeviceHardwareId& CDeviceHardwareId::operator=(const QString& text)
{
    setHardwareId(text);
    return *this;
}

void CDeviceHardwareId::setHardwareId(const QString& text)
{
    *this = CDeviceHardwareId();
    int position = 1;
    if (text.isEmpty() || isDigit(text[0]) || !takeNumber(text, position, mPlatform)) {
        mName = text;
        return;
    }
    mPrefix = text.left(1);
    for (u16* number : { &mVersion, &mRevision }) {
        int next = position + 1; // behind the "_"
        if (!takeNumber(text, next, *number))
            break;
        position = next;
    }
    if (position < text.size())
        mName = text.mid(position + 1);
}

QString CDeviceHardwareId::hardwareId() const
{
    if (!hasMinimumForm())
        return mName;
    QString text = mPrefix + threeDigits(mPlatform);
    if (hasShortForm())
        text += '_' + threeDigits(mVersion);
    if (hasFullForm())
        text += '_' + threeDigits(mRevision);
    return mName.isEmpty() ? text : text + '_' + mName;
}

QString CDeviceHardwareId::shortHardwareId() const
{
    if (!hasShortForm())
        return {};
    const QString text = mPrefix + threeDigits(mPlatform) + '_' + threeDigits(mVersion);
    return mName.isEmpty() ? text : text + '_' + mName;
}

bool CDeviceHardwareId::hasMinimumForm() const
{
    return mPrefix.size() == 1 && !isDigit(mPrefix[0]) && mPlatform < cNumberLimit;
}

bool CDeviceHardwareId::hasShortForm() const
{
    return hasMinimumForm() && mVersion < cNumberLimit;
}

bool CDeviceHardwareId::hasFullForm() const
{
    return hasShortForm() && mRevision < cNumberLimit;
}

bool CDeviceHardwareId::operator==(const CDeviceHardwareId& other) const
{
    return mPrefix == other.mPrefix && mPlatform == other.mPlatform && mVersion == other.mVersion
           && mRevision == other.mRevision && mName == other.mName;
}

QDataStream& operator<<(QDataStream& stream, const CDeviceHardwareId& id)
{
    return stream << id.prefix() << id.platform() << id.version() << id.revision() << id.name();
}

QDataStream& operator>>(QDataStream& stream, CDeviceHardwareId& id)
{
    QString prefix;
    QString name;
    u16 platform = 0;
    u16 version = 0;
    u16 revision = 0;
    stream >> prefix >> platform >> version >> revision >> name;
    id.setPrefix(prefix);
    id.setPlatform(platform);
    id.setVersion(version);
    id.setRevision(revision);
    id.setName(name);
    return stream;
}
