#include "CBaseElement.h"

#include "CDeviceElement.h"
#include "CFileElement.h"

#include <QFileInfo>

namespace {

constexpr QLatin1String cCompanyFolder("QUILLON"); // in which the controller has its files, also in a project

QStringList foldersOf(const QString& path)
{
    return QFileInfo(path).path().split(QLatin1Char('/'));
}

// Renames the folder at the index, provided that it has the old name.
QString renameFolder(const QString& path, int index, const QString& oldName, const QString& newName)
{
    QStringList folders = foldersOf(path);
    if (path.isEmpty() || index < 0 || folders.value(index) != oldName)
        return path;
    folders[index] = newName;
    return folders.join(QLatin1Char('/'));
}

} // namespace

CBaseElement::~CBaseElement() = default;

CDeviceElement CBaseElement::toDevice() const
{
    return {};
}

CDeviceBaseElement CBaseElement::toBaseDevice() const
{
    return {};
}

CSubDeviceBaseElement CBaseElement::toBaseSubDevice() const
{
    return {};
}

CSubDeviceVX2Element CBaseElement::toVX2SubDevice() const
{
    return {};
}

CSubDeviceVX3Element CBaseElement::toVX3SubDevice() const
{
    return {};
}

QString CBaseElement::replacePartOfFilePath(const QString& path, const QString& oldPart, const QString& newPart) const
{
    return oldPart.isEmpty() ? path : renameFolder(path, foldersOf(path).lastIndexOf(oldPart), oldPart, newPart);
}

QString CBaseElement::adaptFilePathToDeviceName(const QString& path, const QString& oldName,
                                                const QString& newName) const
{
    // "Dev/QUILLON/..." and "Dev/opt/QUILLON/..."; of a device without a name "/QUILLON/..."
    const QStringList folders = foldersOf(path);
    const int tree = folders.value(1) == QLatin1String("opt") ? 2 : 1;
    return folders.value(tree) == cCompanyFolder ? renameFolder(path, 0, oldName, newName)
                                                 : replacePartOfFilePath(path, oldName, newName);
}

QString CBaseElement::adaptFilePathToConfigurationName(const QString& path, const QString& oldName,
                                                       const QString& newName) const
{
    if (oldName.isEmpty())
        return path;
    // "/QUILLON/configurations/STD/..."; but "/opt/QUILLON/etc/conf/" is no folder of a configuration named "conf".
    const QStringList folders = foldersOf(path);
    const int configurations = folders.indexOf(QLatin1String("configurations"));
    if (configurations >= 0)
        return renameFolder(path, configurations + 1, oldName, newName);
    return folders.contains(cCompanyFolder) ? path : replacePartOfFilePath(path, oldName, newName);
}

void CBaseElement::adaptProjectPath(CFileElement& file, const QString& oldDeviceName,
                                    const QString& newDeviceName) const
{
    file.setProjectPath(adaptFilePathToDeviceName(file.projectPath(), oldDeviceName, newDeviceName));
}

void CBaseElement::adaptDevicePath(CFileElement& file, const QString& oldConfiguration,
                                   const QString& newConfiguration) const
{
    file.setDevicePath(adaptFilePathToConfigurationName(file.devicePath(), oldConfiguration, newConfiguration));
}
