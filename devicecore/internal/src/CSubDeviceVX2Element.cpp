#include "CSubDeviceVX2Element.h"

#include "CDeviceFileSystem.h"

#include <QFileInfo>

namespace {

CFileElement withName(CFileElement file, const QString& path)
{
    file.setFileName(QFileInfo(path).fileName());
    return file;
}

CFileElement withDevicePath(CFileElement file, const QString& standardPath)
{
    if (file.devicePath().isEmpty())
        file.setDevicePath(standardPath);
    return file;
}

} // namespace

CSubDeviceVX2Element::~CSubDeviceVX2Element() = default;

void CSubDeviceVX2Element::adaptProjectPaths(const QString& newDeviceName)
{
    for (CFileElement* file : { &d->paramFile, &d->logicFile, &d->firmwareFile })
        adaptProjectPath(*file, deviceName(), newDeviceName);
    CSubDeviceBaseElement::adaptProjectPaths(newDeviceName);
}

void CSubDeviceVX2Element::setConfigurationNameAndAdaptPaths(const QString& name)
{
    for (CFileElement* file : { &d->paramFile, &d->logicFile, &d->firmwareFile })
        adaptDevicePath(*file, configurationName(), name);
    CSubDeviceBaseElement::setConfigurationNameAndAdaptPaths(name);
}

QList<CFileElement> CSubDeviceVX2Element::allFiles() const
{
    QList<CFileElement> files = CSubDeviceBaseElement::allFiles();
    for (const CFileElement& file : { vx2ParamFile(), vx2logicFile(), vx2FirmwareFile() })
        if (!file.fileName().isEmpty())
            files.append(file);
    return files;
}

void CSubDeviceVX2Element::setVX2ParamFileName(const QString& path)
{
    CSubDeviceVX2Element::setVX2ParamFile(withName(d->paramFile, path));
}

void CSubDeviceVX2Element::setVX2LogicFileName(const QString& path)
{
    CSubDeviceVX2Element::setVX2LogicFile(withName(d->logicFile, path));
}

void CSubDeviceVX2Element::setVX2FirmwareFileName(const QString& path)
{
    CSubDeviceVX2Element::setVX2FirmwareFile(withName(d->firmwareFile, path));
}

void CSubDeviceVX2Element::setVX2ParamFile(const CFileElement& file)
{
    d->paramFile = withDevicePath(file, CDeviceFileSystem::qnSubDeviceParamPath(configurationName(), driveId()));
}

void CSubDeviceVX2Element::setVX2LogicFile(const CFileElement& file)
{
    d->logicFile = withDevicePath(file, CDeviceFileSystem::qnSubDeviceLogicPath(configurationName(), driveId()));
}

void CSubDeviceVX2Element::setVX2FirmwareFile(const CFileElement& file)
{
    d->firmwareFile = withDevicePath(file, CDeviceFileSystem::qnSubDeviceFirmwarePath(configurationName(), driveId()));
}
