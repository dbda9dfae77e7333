// The directories of one device, and where its files lie in a project. The scheme itself is in CDeviceFileSystem.cpp.

#include "CDeviceFileSystem.h"

#include "CDeviceBaseElement.h"
#include "CFTPath.h"
#include "CPath.h"

#include <QRegularExpression>

CDeviceFileSystem::CDeviceFileSystem(const CDeviceBaseElement& device)
    : mDevice(std::make_shared<const CDeviceBaseElement>(device))
{
}

CDeviceFileSystem::~CDeviceFileSystem() = default;

QString CDeviceFileSystem::toRelativeProjectPath(const QString& path, const CDeviceBaseElement& device)
{
    static const QRegularExpression cSeparators(QStringLiteral("[\\\\/]{2,}"));
    const QString inProject = device.name() + QLatin1Char('/');
    const QString configuration = device.configurationName();
    // Only this folder stands for the configuration: its name may well occur elsewhere in the path.
    const QString folder = QLatin1Char('/') + CFTPath::PATH_CONFIGURATIONS + configuration + QLatin1Char('/');

    QString result;
    if (configuration.isEmpty() || (path + QLatin1Char('/')).contains(folder)) {
        const QString company = CPath::CPATH_COMPANY.chopped(1);
        if (device.isNull() || !path.contains(company))
            return {};
        const int begin = path.indexOf(folder);
        result = inProject + (begin < 0 ? path : QString(path).replace(begin, folder.size(), QLatin1Char('/')));
    } else if (path.contains(optQNPath())) {
        result = inProject + CPath::removePathSeparatorAtStart(path);
    }
    return result.replace(cSeparators, QStringLiteral("/"));
}

QString CDeviceFileSystem::toRelativeProjectPath(const QString& path) const
{
    return toRelativeProjectPath(path, *mDevice);
}

QStringList CDeviceFileSystem::qnPathList() const
{
    const u32 subDeviceCount = static_cast<u32>(mDevice->subDeviceCount());
    return mDevice->isNull() ? QStringList() : qnPathList(mDevice->configurationName(), subDeviceCount);
}

QStringList CDeviceFileSystem::optQNPathList() const
{
    return mDevice->isNull() ? QStringList() : optQNPathList(mDevice->configurationName());
}

QString CDeviceFileSystem::qnDevicePath() const
{
    return qnDevicePath(mDevice->configurationName());
}

QString CDeviceFileSystem::qnDeviceConfPath() const
{
    return qnDeviceConfPath(mDevice->configurationName());
}

QString CDeviceFileSystem::qnDeviceParamPath() const
{
    return qnDeviceParamPath(mDevice->configurationName());
}

QString CDeviceFileSystem::qnSubDevicesPath() const
{
    return qnSubDevicesPath(mDevice->configurationName());
}

QString CDeviceFileSystem::qnSubDevicePath(int id) const
{
    return qnSubDevicePath(mDevice->configurationName(), id);
}

QString CDeviceFileSystem::qnSubDeviceFirmwarePath(int id) const
{
    return qnSubDeviceFirmwarePath(mDevice->configurationName(), id);
}

QString CDeviceFileSystem::qnSubDeviceLogicPath(int id) const
{
    return qnSubDeviceLogicPath(mDevice->configurationName(), id);
}

QString CDeviceFileSystem::qnSubDeviceParamPath(int id) const
{
    return qnSubDeviceParamPath(mDevice->configurationName(), id);
}

QString CDeviceFileSystem::optQNDevicePath() const
{
    return optQNDevicePath(mDevice->configurationName());
}

QString CDeviceFileSystem::optQNDeviceAutostartPath() const
{
    return optQNDeviceAutostartPath(mDevice->configurationName());
}

QString CDeviceFileSystem::optQNDeviceBinPath() const
{
    return optQNDeviceBinPath(mDevice->configurationName());
}

QString CDeviceFileSystem::optQNDeviceConfPath() const
{
    return optQNDeviceConfPath(mDevice->configurationName());
}

QString CDeviceFileSystem::stdObjectDictionaryPath() const
{
    return stdObjectDictionaryPath(mDevice->configurationName());
}

QString CDeviceFileSystem::stdFaultTextFilePath() const
{
    return stdFaultTextFilePath(mDevice->configurationName());
}

QString CDeviceFileSystem::stdParamFilePath(Nz7eGlobal::EParamFileType type) const
{
    return stdParamFilePath(type, mDevice->configurationName());
}

QString CDeviceFileSystem::stdOpcUaFilePath() const
{
    return stdOpcUaFilePath(mDevice->configurationName());
}

QString CDeviceFileSystem::stdEtherCatMasterFilePath() const
{
    return stdEtherCatMasterFilePath(mDevice->configurationName());
}
