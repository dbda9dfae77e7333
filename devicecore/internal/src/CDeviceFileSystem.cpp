#include "CDeviceFileSystem.h"

#include "CFTPath.h"
#include "CPath.h"

namespace {

const QString cApplicationPlugins = QStringLiteral("app/");

// Nothing lies below a directory that doesn't exist, which is what an empty configuration name leads to.
QString below(const QString& directory, const QString& name)
{
    return directory.isEmpty() ? QString() : directory + name;
}

QString configurationPath(const QString& configurationsPath, const QString& configurationName)
{
    return configurationName.isEmpty() ? QString() : configurationsPath + configurationName + QLatin1Char('/');
}

} // namespace

// The machine's own tree

QString CDeviceFileSystem::qnPath()
{
    return CFTPath::toPath(CFTPath::E_COMPANY);
}

QString CDeviceFileSystem::qnConfPath()
{
    return qnPath() + CPath::CPATH_CONF;
}

QString CDeviceFileSystem::qnLogPath()
{
    return qnPath() + CPath::CPATH_LOG;
}

QString CDeviceFileSystem::qnConfigurationsPath()
{
    return qnPath() + CFTPath::PATH_CONFIGURATIONS;
}

QString CDeviceFileSystem::qnDevicePath(const QString& configurationName)
{
    return configurationPath(qnConfigurationsPath(), configurationName);
}

QString CDeviceFileSystem::qnDeviceConfPath(const QString& configurationName)
{
    return below(qnDevicePath(configurationName), CFTPath::PATH_CONF);
}

QString CDeviceFileSystem::qnRelDeviceParamPath()
{
    return CFTPath::PATH_PARAM;
}

QString CDeviceFileSystem::qnDeviceParamPath(const QString& configurationName)
{
    return below(qnDevicePath(configurationName), qnRelDeviceParamPath());
}

QString CDeviceFileSystem::qnSubDevicesPath(const QString& configurationName)
{
    return below(qnDevicePath(configurationName), CFTPath::PATH_SUBDEVICES);
}

QString CDeviceFileSystem::qnRelSubDevicePath(int id)
{
    return CFTPath::PATH_SUBDEVICES + QString::number(id) + QLatin1Char('/');
}

QString CDeviceFileSystem::qnSubDevicePath(const QString& configurationName, int id)
{
    const QString device = qnDevicePath(configurationName);
    return id < 0 ? device : below(device, qnRelSubDevicePath(id));
}

QString CDeviceFileSystem::qnSubDeviceFirmwarePath(const QString& configurationName, int id)
{
    return below(qnSubDevicePath(configurationName, id), CFTPath::PATH_FIRMWARE);
}

QString CDeviceFileSystem::qnSubDeviceLogicPath(const QString& configurationName, int id)
{
    return below(qnSubDevicePath(configurationName, id), CFTPath::PATH_LOGIC);
}

QString CDeviceFileSystem::qnRelSubDeviceParamPath(int id)
{
    return qnRelSubDevicePath(id) + CFTPath::PATH_PARAM;
}

QString CDeviceFileSystem::qnSubDeviceParamPath(const QString& configurationName, int id)
{
    return below(qnSubDevicePath(configurationName, id), CFTPath::PATH_PARAM);
}

// The installation

QString CDeviceFileSystem::optQNPath()
{
    return CFTPath::toPath(CFTPath::E_INSTALLATION);
}

QString CDeviceFileSystem::optQNEtcConfPath()
{
    return CFTPath::toPath(CFTPath::E_CONST_CONFIG);
}

QString CDeviceFileSystem::optQNPluginsBasePath()
{
    return optQNPath() + CPath::CPATH_PLUGINS;
}

QString CDeviceFileSystem::optQNPluginsPath()
{
    return optQNPluginsBasePath() + cApplicationPlugins;
}

QString CDeviceFileSystem::optQNConfigurationsPath()
{
    return optQNPath() + CFTPath::PATH_CONFIGURATIONS;
}

QString CDeviceFileSystem::optQNDevicePath(const QString& configurationName)
{
    return configurationPath(optQNConfigurationsPath(), configurationName);
}

QString CDeviceFileSystem::optQNDeviceAutostartPath(const QString& configurationName)
{
    return below(optQNDevicePath(configurationName), CFTPath::PATH_AUTOSTART);
}

QString CDeviceFileSystem::optQNDeviceBinPath(const QString& configurationName)
{
    return below(optQNDevicePath(configurationName), CFTPath::PATH_BIN);
}

QString CDeviceFileSystem::optQNDeviceConfPath(const QString& configurationName)
{
    return below(optQNDevicePath(configurationName), CFTPath::PATH_CONF);
}

// Where each kind of file lies

QString CDeviceFileSystem::stdObjectDictionaryPath(const QString& configurationName)
{
    return optQNDeviceConfPath(configurationName);
}

QString CDeviceFileSystem::stdFaultTextFilePath(const QString& configurationName)
{
    return optQNDeviceConfPath(configurationName);
}

QString CDeviceFileSystem::stdParamFilePath(Nz7eGlobal::EParamFileType type, const QString& configurationName)
{
    switch (type) {
    case Nz7eGlobal::E_PARAM_DEVICE_DATABASE:
    case Nz7eGlobal::E_PARAM_FIRMWARE_DATABASE:
    case Nz7eGlobal::E_PARAM_LOGIC_DATABASE:
    case Nz7eGlobal::E_PARAM_OPTION_MODULE_DATABASE:
        return optQNEtcConfPath(); // the databases are the same for all configurations
    default:
        return qnDeviceParamPath(configurationName);
    }
}

QString CDeviceFileSystem::stdFpgaPath()
{
    return optQNEtcConfPath();
}

QString CDeviceFileSystem::stdPluginPath()
{
    return optQNPluginsPath();
}

QString CDeviceFileSystem::stdOpcUaFilePath(const QString& configurationName)
{
    return qnDeviceConfPath(configurationName);
}

QString CDeviceFileSystem::stdEtherCatMasterFilePath(const QString& configurationName)
{
    return qnDeviceParamPath(configurationName);
}

// All directories of a configuration

QStringList CDeviceFileSystem::qnPathList(const QString& configurationName, u32 subDeviceCount)
{
    if (configurationName.isEmpty())
        return {};
    QStringList paths = { qnPath(),
                          qnLogPath(),
                          qnConfigurationsPath(),
                          qnDevicePath(configurationName),
                          qnDeviceConfPath(configurationName),
                          qnDeviceParamPath(configurationName),
                          qnSubDevicesPath(configurationName) };
    const int count = static_cast<int>(subDeviceCount);
    for (int id = 0; id < count; id++) {
        paths << qnSubDevicePath(configurationName, id) << qnSubDeviceFirmwarePath(configurationName, id)
              << qnSubDeviceLogicPath(configurationName, id) << qnSubDeviceParamPath(configurationName, id);
    }
    return paths;
}

QStringList CDeviceFileSystem::optQNPathList(const QString& configurationName)
{
    if (configurationName.isEmpty())
        return {};
    return { optQNPath(),
             optQNConfigurationsPath(),
             optQNDevicePath(configurationName),
             optQNDeviceAutostartPath(configurationName),
             optQNDeviceBinPath(configurationName),
             optQNDeviceConfPath(configurationName) };
}

// For one device: CDeviceFileSystemOfDevice.cpp
