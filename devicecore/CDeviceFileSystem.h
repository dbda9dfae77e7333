// Where the files of a device lie on the controller, and where in a project on the PC.
//
//   /QUILLON/                          what belongs to the machine       qn...
//      conf/  log/
//      configurations/STD/             one configuration, here "STD"
//         conf/  param/
//         subdevices/0/                one drive, by its id
//            firmware/  logic/  param/
//   /opt/QUILLON/                      what comes with the installation  optQN...
//      etc/conf/  plugins/app/
//      configurations/STD/
//         autostart/  bin/  conf/
//
// All directories end with "/". Without a configuration name, all that lies below a configuration is an empty text.
#pragma once

#include "Nz7eDeviceCore.h"
#include "Nz7eGlobal.h"
#include "z7Export.h"

#include <QString>
#include <QStringList>

#include <memory>

class CDeviceBaseElement;

class Z7_EXPORT CDeviceFileSystem
{
public:
    // The machine's own tree. A negative id stands for the device itself, except in the relative paths.
    static QString qnPath();
    static QString qnConfPath();
    static QString qnLogPath();
    static QString qnConfigurationsPath();
    static QString qnDevicePath(const QString& configurationName);
    static QString qnDeviceConfPath(const QString& configurationName);
    static QString qnRelDeviceParamPath();
    static QString qnDeviceParamPath(const QString& configurationName);
    static QString qnSubDevicesPath(const QString& configurationName);
    static QString qnRelSubDevicePath(int id);
    static QString qnSubDevicePath(const QString& configurationName, int id);
    static QString qnSubDeviceFirmwarePath(const QString& configurationName, int id);
    static QString qnSubDeviceLogicPath(const QString& configurationName, int id);
    static QString qnRelSubDeviceParamPath(int id);
    static QString qnSubDeviceParamPath(const QString& configurationName, int id);

    // The installation.
    static QString optQNPath();
    static QString optQNEtcConfPath();
    static QString optQNPluginsBasePath();
    static QString optQNPluginsPath();
    static QString optQNConfigurationsPath();
    static QString optQNDevicePath(const QString& configurationName);
    static QString optQNDeviceAutostartPath(const QString& configurationName);
    static QString optQNDeviceBinPath(const QString& configurationName);
    static QString optQNDeviceConfPath(const QString& configurationName);

    // Where each kind of file lies unless its element says otherwise.
    static QString stdObjectDictionaryPath(const QString& configurationName);
    static QString stdFaultTextFilePath(const QString& configurationName);
    static QString stdParamFilePath(Nz7eGlobal::EParamFileType type, const QString& configurationName);
    static QString stdFpgaPath();
    static QString stdPluginPath();
    static QString stdOpcUaFilePath(const QString& configurationName);
    static QString stdEtherCatMasterFilePath(const QString& configurationName);

    // All directories that a configuration needs, parents first; with those of the drives 0 to subDeviceCount - 1.
    static QStringList qnPathList(const QString& configurationName, u32 subDeviceCount);
    static QStringList optQNPathList(const QString& configurationName);

    // The place in a project, which has one folder for each device, of a file or directory on the controller:
    // "/QUILLON/configurations/STD/conf/" is "Dev/QUILLON/conf/". Empty for what doesn't belong to the device.
    static QString toRelativeProjectPath(const QString& path, const CDeviceBaseElement& device);

    // The same for one device, without naming its configuration each time. Later changes of the element aren't seen.
    explicit CDeviceFileSystem(const CDeviceBaseElement& device);
    virtual ~CDeviceFileSystem();

    QString qnDevicePath() const;
    QString qnDeviceConfPath() const;
    QString qnDeviceParamPath() const;
    QString qnSubDevicesPath() const;
    QString qnSubDevicePath(int id) const;
    QString qnSubDeviceFirmwarePath(int id) const;
    QString qnSubDeviceLogicPath(int id) const;
    QString qnSubDeviceParamPath(int id) const;
    QString optQNDevicePath() const;
    QString optQNDeviceAutostartPath() const;
    QString optQNDeviceBinPath() const;
    QString optQNDeviceConfPath() const;
    QString stdObjectDictionaryPath() const;
    QString stdFaultTextFilePath() const;
    QString stdParamFilePath(Nz7eGlobal::EParamFileType type) const;
    QString stdOpcUaFilePath() const;
    QString stdEtherCatMasterFilePath() const;
    QStringList qnPathList() const;
    QStringList optQNPathList() const;
    QString toRelativeProjectPath(const QString& path) const;

private:
    std::shared_ptr<const CDeviceBaseElement> mDevice;
};
