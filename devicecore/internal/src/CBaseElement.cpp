#include "CBaseElement.h"

#include "CDeviceElement.h"
#include "CFTPath.h"
#include "CFileElement.h"

#include <QFileInfo>

namespace {

QStringList foldersOf(const QString& path)
{
    return QFileInfo(path).path().split(QLatin1Char('/'));
}

// Renames the folder at the index if it has the old name, else the last one that has it.
QString renameFolder(const QString& path, int index, const QString& oldName, const QString& newName)
{
    if (path.isEmpty() || oldName.isEmpty()) {
        return path;
    }
    QStringList folders = foldersOf(path);
    if (index < 0 || folders.value(index) != oldName) {
        index = folders.lastIndexOf(oldName);
    }
    if (index < 0) {
        return path;
    }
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
    return renameFolder(path, -1, oldPart, newPart);
}

QString CBaseElement::adaptFilePathToDeviceName(const QString& path, const QString& oldName,
                                                const QString& newName) const
{
    // "Dev/QUILLON/..." and "Dev/opt/QUILLON/..."
    const QString treeBehindDevice = foldersOf(path).value(1);
    const bool startsWithDevice =
        treeBehindDevice == QLatin1String("QUILLON") || treeBehindDevice == QLatin1String("opt");
    return renameFolder(path, startsWithDevice ? 0 : -1, oldName, newName);
}

QString CBaseElement::adaptFilePathToConfigurationName(const QString& path, const QString& oldName,
                                                       const QString& newName) const
{
    const int configurations = foldersOf(path).indexOf(QLatin1String("configurations"));
    return renameFolder(path, configurations < 0 ? -1 : configurations + 1, oldName, newName);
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
