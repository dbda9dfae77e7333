#include "CSubDeviceBaseElement.h"

#include "CDeviceFileSystem.h"
#include "CSubDeviceItem.h"

#include <QFileInfo>

CSubDeviceBaseElement::~CSubDeviceBaseElement() = default;

void CSubDeviceBaseElement::setDeviceNameAndAdaptPaths(const QString& name)
{
    adaptProjectPaths(name);
    d->deviceName = name;
}

void CSubDeviceBaseElement::adaptProjectPaths(const QString& newDeviceName)
{
    adaptProjectPath(d->parameterFile, deviceName(), newDeviceName);
}

void CSubDeviceBaseElement::setConfigurationNameAndAdaptPaths(const QString& name)
{
    adaptDevicePath(d->parameterFile, configurationName(), name);
    setConfigurationName(name);
}

void CSubDeviceBaseElement::setParameterFileName(const QString& path)
{
    d->parameterFile.setFileName(QFileInfo(path).fileName());
}

void CSubDeviceBaseElement::setParameterFile(const CFileElement& file)
{
    d->parameterFile = file;
    if (file.devicePath().isEmpty())
        d->parameterFile.setDevicePath(CDeviceFileSystem::qnDeviceParamPath(configurationName()));
}

QList<CFileElement> CSubDeviceBaseElement::allFiles() const
{
    return parameterFileName().isEmpty() ? QList<CFileElement>() : QList<CFileElement> { parameterFile() };
}

void CSubDeviceBaseElement::setData(const CSubDeviceItem& item)
{
    setDriveId(item.id());
    setName(item.name());
}
