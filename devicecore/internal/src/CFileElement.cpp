#include "CFileElement.h"

#include "CPath.h"

#include <QDir>

CFileElement::~CFileElement() = default;

CFTPath::EEntryPoint CFileElement::deviceEntryPoint() const
{
    return CFTPath::fromPath(devicePath());
}

void CFileElement::setDevicePath(const QString& path)
{
    const QString directory = CPath::ensurePathSeparatorAtEnd(QDir::fromNativeSeparators(path));
    d->devicePath = path.isEmpty() ? QString() : CPath::ensurePathSeparatorAtStart(directory);
}

void CFileElement::setProjectPath(const QString& path)
{
    d->projectPath = path.isEmpty() ? QString() : CPath::ensurePathSeparatorAtEnd(QDir::fromNativeSeparators(path));
}

QString CFileElement::projectFilePath() const
{
    return fileName().isEmpty() ? QString() : projectPath() + fileName();
}

QString CFileElement::deviceFilePath() const
{
    return devicePath() + fileName();
}

QString CFileElement::relativeDeviceFilePath(CFTPath::EEntryPoint entryPoint) const
{
    return QDir(CFTPath::toPath(entryPoint)).relativeFilePath(deviceFilePath());
}
