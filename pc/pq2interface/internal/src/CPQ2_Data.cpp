// The installation directory and the files in it.
#include "CPQ2_Data.h"

#include "Desktop.h"
#include "Files.h"
#include "Fill.h"
#include "Registry.h"

#include <QDir>

namespace {

constexpr char cRegistryKey[] = "Software\\QN_AG\\PQ2_DLL\\";
constexpr u16 cPreparedTools = 6;
constexpr double cDefaultPulseTime = 200; // µs

QString usualInstallationPath()
{
    const QString common = qEnvironmentVariable("PUBLIC");
    return QDir::cleanPath(common.isEmpty() ? Desktop::userDataDirectory() : common) + "/QN_AG/PQ2/";
}

std::optional<QByteArray> contentOf(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return {};
    return file.readAll();
}

// Also to the message log, for whoever has just saved the mistake with the window's editor.
void tell(const QString& text)
{
    print("\n%s", qPrintable(text));
    showMessage(eError, text);
}

bool isUnreadable(const QString& path)
{
    SConfiguration scratch;
    return QFileInfo(path).isFile() && !parseConfiguration(contentOf(path).value_or(""), scratch).isEmpty();
}

// A file with a mistake in it is still somebody's work.
bool replaceUnreadable(const QString& path, const QByteArray& bytes)
{
    QString message;
    const bool replaced = replaceUnreadableFile(path, bytes, cUsualPermissions, message);
    tell(message);
    return replaced;
}

} // namespace

// Never destroyed: threads of the host may still call while the program ends.
CPQ2_Data& pq2Data()
{
    static CPQ2_Data& data = *new CPQ2_Data;
    return data;
}

int CPQ2_Data::init(const QString& installPath, const QString& dataPath)
{
    tools = {};
    for (u16 number = 0; number < cPreparedTools; ++number) {
        tools[number].number = number;
        tools[number].pulseTime = cDefaultPulseTime;
    }
    setAxisSubDevices(0, 1);

    writeRegistryPlaceholder();
    print("\nCPQ2_Data::init(). path: %s", qPrintable(usualInstallationPath()));
    const QString path = installPath.isEmpty() ? usualInstallationPath() : installPath + "/";
    mInstallationPath.set(path);
    for (const char* directory : { "etc/conf", "etc/txt", "etc/log", "data" })
        QDir().mkpath(path + directory);

    SConfiguration start;
    start.PROGRAMM.LastFilePath = dataPath.isEmpty() ? path + "data" : dataPath;
    QDir().mkpath(start.PROGRAMM.LastFilePath);
    configuration.set(start);
    compensation.set({});
    readConfiguration(configurationFileName());
    return 0;
}

QString CPQ2_Data::configurationFileName() const
{
    return installationPath() + "etc/conf/PQ2_Configuration.xml";
}

int CPQ2_Data::readConfiguration(const QString& path)
{
    const std::optional<QByteArray> document = contentOf(path);
    if (!document)
        return 1;
    QStringList mistakes;
    configuration.change([&](SConfiguration& values) { mistakes = parseConfiguration(*document, values); });
    for (const QString& mistake : qAsConst(mistakes))
        tell(fill("The configuration %1 %2", path, mistake));
    return readCompensationTable(installationPath() + "etc/conf/" + configuration.get().XY_COMPENSATION_FILE);
}

int CPQ2_Data::writeConfiguration(const QString& path)
{
    if (installationPath().isEmpty())
        return 1;
    writeRegistryPath();
    const QString file = path.isEmpty() ? configurationFileName() : path;
    const auto save = isUnreadable(file) ? replaceUnreadable : saveFile;
    return save(file, formatConfiguration(configuration.get())) ? 0 : 1;
}

int CPQ2_Data::readCompensationTable(const QString& path)
{
    if (!QFile::exists(path))
        return writeDefaultCompensationTable(path);
    compensation.set(parseCompensationTable(contentOf(path).value_or("")));
    return 0;
}

int CPQ2_Data::writeDefaultCompensationTable(const QString& path)
{
    saveFile(path, formatDefaultCompensationTable());
    return 0;
}

int CPQ2_Data::writeRegistryPlaceholder()
{
    Desktop::setRegistryValue(cRegistryKey, "PATH", "hello");
    return 1;
}

int CPQ2_Data::writeRegistryPath()
{
    print("set key: %s", qPrintable(installationPath()));
    Desktop::setRegistryValue(cRegistryKey, "PATH", installationPath());
    return 1;
}

double CPQ2_Data::actualPosition(int drive) const
{
    const SConfiguration values = configuration.get();
    return drive >= 0 && drive < values.NoOfDrives ? images.get().status.DRV[drive].s_actual * values.S_SCALE : 0;
}
