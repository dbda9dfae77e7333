#include "CParamFileElement.h"

#include <QFileInfo>

void CParamFileElement::setDevicePath(const QString& path)
{
    CFileElement file;
    file.setDevicePath(path);
    d->devicePath = file.devicePath();
}

void CParamFileElement::setProjectPath(const QString& path)
{
    CFileElement file;
    file.setProjectPath(path);
    d->projectPath = file.projectPath();
}

QString CParamFileElement::valueFileName() const
{
    switch (type()) {
    case Nz7eGlobal::E_PARAM_SETTINGS:
        return name() + QLatin1String(".xml");
    case Nz7eGlobal::E_PARAM_COMPENSATION:
        return name();
    default:
        return name() + QLatin1String(".7param");
    }
}

QString CParamFileElement::defFileName() const
{
    const bool hasDefinitions = type() != Nz7eGlobal::E_PARAM_SETTINGS && type() != Nz7eGlobal::E_PARAM_COMPENSATION;
    return hasDefinitions ? name() + QLatin1String(".7pdef") : QString();
}

CFileElement CParamFileElement::valueFile() const
{
    return file(valueFileName());
}

CFileElement CParamFileElement::defFile() const
{
    return file(defFileName());
}

bool CParamFileElement::exits() const
{
    return QFileInfo::exists(defFile().projectFilePath()) && QFileInfo::exists(valueFile().projectFilePath());
}

bool CParamFileElement::isNull() const
{
    return name().isEmpty() && type() == Nz7eGlobal::E_PARAM_UNDEFINED && comment().isEmpty();
}

bool CParamFileElement::isValid() const
{
    return !name().isEmpty() && type() >= Nz7eGlobal::E_PARAM_UNDEFINED;
}

CFileElement CParamFileElement::file(const QString& fileName) const
{
    CFileElement file;
    file.setFileName(fileName);
    file.setDevicePath(devicePath());
    file.setProjectPath(projectPath());
    return file;
}
