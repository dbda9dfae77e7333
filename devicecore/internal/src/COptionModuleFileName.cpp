#include "COptionModuleFileName.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QFileInfo>

#include <tuple>

namespace {

constexpr auto cAnyCase = QRegularExpression::CaseInsensitiveOption;

bool isWhole(const QString& text, const char* pattern, QRegularExpression::PatternOptions options = {})
{
    const QString whole = QRegularExpression::anchoredPattern(QLatin1String(pattern));
    return QRegularExpression(whole, options).match(text).hasMatch();
}

bool isSlot(const QString& text)
{
    return isWhole(text, "OM\\d+");
}

bool isInterface(const QString& text)
{
    return isWhole(text, "[a-zA-Z]{2,}");
}

QString withoutPrefix(const QString& text, QLatin1String prefix)
{
    return text.startsWith(prefix) ? text.mid(prefix.size()) : text;
}

int toVersion(const QString& text)
{
    bool ok = false;
    const int version = text.toInt(&ok);
    return ok ? version : -1;
}

bool store(bool isRight, QString& part, const QString& value)
{
    if (isRight)
        part = value;
    return isRight;
}

template<class Name>
auto parts(Name& name)
{
    return std::tie(name.slot, name.interface, name.hardwareVersion, name.softwareVersion, name.text, name.suffix);
}

} // namespace

COptionModuleFileName::~COptionModuleFileName() = default;

COptionModuleFileName& COptionModuleFileName::operator=(const QString& path)
{
    setFileName(path);
    return *this;
}

bool COptionModuleFileName::operator==(const COptionModuleFileName& other) const
{
    return parts(mName) == parts(other.mName);
}

QRegularExpression COptionModuleFileName::fullRegExp()
{
    return QRegularExpression(QStringLiteral("^(OM\\d+_){1}([a-zA-Z]{2,}_){1}(H\\d+_){1}(V\\d+_\\d+){1}(_{1}\\w+)?"
                                             "(\\.\\w+){1}$"),
                              cAnyCase);
}

bool COptionModuleFileName::isValid(const QString& path)
{
    return fullRegExp().match(QFileInfo(path).fileName()).hasMatch();
}

QString COptionModuleFileName::standardSuffix()
{
    return QStringLiteral("bin");
}

bool COptionModuleFileName::isEmpty() const
{
    return std::apply([](const auto&... part) { return (part.isEmpty() && ...); }, parts(mName));
}

bool COptionModuleFileName::setFileName(const QString& path)
{
    clear();
    if (!isValid(path))
        return true;
    const QFileInfo file(path);
    setSuffix(file.suffix());
    const QStringList names = file.completeBaseName().split(QLatin1Char('_'));
    if (!setSlot(names.at(0)) || !setInterface(names.at(1)) || !setHardwareVersion(names.at(2))
        || !setSoftwareVersion(names.at(3) + QLatin1Char('_') + names.at(4))) {
        return false;
    }
    setText(QStringList(names.mid(5)).join(QLatin1Char('_')));
    return true;
}

QString COptionModuleFileName::fileName() const
{
    if (isEmpty())
        return {};
    QStringList names { slot(), interface(), hardwareVersion(), softwareVersion() };
    if (!text().isEmpty())
        names.append(text());
    return names.join(QLatin1Char('_')) + QLatin1Char('.') + (suffix().isEmpty() ? standardSuffix() : suffix());
}

bool COptionModuleFileName::setSlot(const QString& slot)
{
    return store(isSlot(slot), mName.slot, slot);
}

bool COptionModuleFileName::setInterface(const QString& interface)
{
    return store(isInterface(interface), mName.interface, interface);
}

bool COptionModuleFileName::setHardwareVersion(const QString& version)
{
    return store(isWhole(version, "H\\d+", cAnyCase), mName.hardwareVersion, version);
}

bool COptionModuleFileName::setSoftwareVersion(const QString& version)
{
    return store(isWhole(version, "V\\d+_\\d+", cAnyCase), mName.softwareVersion, version);
}

void COptionModuleFileName::setSuffix(const QString& suffix)
{
    mName.suffix = suffix.mid(suffix.lastIndexOf(QLatin1Char('.')) + 1);
}

int COptionModuleFileName::hardwareVersionAsInt() const
{
    return toVersion(withoutPrefix(hardwareVersion(), QLatin1String("H")));
}

int COptionModuleFileName::softwareMajorVersionAsInt() const
{
    return toVersion(withoutPrefix(softwareVersion().section(QLatin1Char('_'), 0, 0), QLatin1String("V")));
}

int COptionModuleFileName::softwareMinorVersionAsInt() const
{
    return toVersion(softwareVersion().section(QLatin1Char('_'), -1));
}

QString COptionModuleFileName::slotDescription(const QString& slot)
{
    return isSlot(slot) ? descriptionForSlot(slot) : QString();
}

QString COptionModuleFileName::descriptionForSlot(const QString& slot)
{
    const int number = withoutPrefix(slot, QLatin1String("OM")).toInt();
    return number > 0 ? QCoreApplication::translate("COptionModuleFileName", "Option Modul slot %1").arg(number)
                      : QCoreApplication::translate("COptionModuleFileName", "Unknown");
}

QString COptionModuleFileName::interfaceDescription(const QString& interface)
{
    return isInterface(interface) ? descriptionForInterface(interface) : QString();
}

QString COptionModuleFileName::descriptionForInterface(const QString& interface)
{
    struct SInterface {
        const char* code;
        const char* description;
    };
    static constexpr SInterface cInterfaces[] = {
        { "AI", QT_TRANSLATE_NOOP("COptionModuleFileName", "Analog interface") },
        { "IO", QT_TRANSLATE_NOOP("COptionModuleFileName", "Expansion IO modul") },
        { "EC", QT_TRANSLATE_NOOP("COptionModuleFileName", "EtherCAT") },
        { "CA", QT_TRANSLATE_NOOP("COptionModuleFileName", "CAN-Bus") },
    };
    for (const SInterface& known : cInterfaces)
        if (interface.compare(QLatin1String(known.code), Qt::CaseInsensitive) == 0)
            return QCoreApplication::translate("COptionModuleFileName", known.description);
    return QCoreApplication::translate("COptionModuleFileName", "Unknown interface");
}

QDataStream& operator<<(QDataStream& stream, const COptionModuleFileName& name)
{
    std::apply([&](const auto&... part) { (stream << ... << part); }, parts(name.mName));
    return stream;
}

QDataStream& operator>>(QDataStream& stream, COptionModuleFileName& name)
{
    std::apply([&](auto&... part) { (stream >> ... >> part); }, parts(name.mName));
    return stream;
}
