// Where the files of a device lie.
#include "CDeviceFileSystem.h"

#include <gtest/gtest.h>

using FS = CDeviceFileSystem;

TEST(DeviceFileSystem, HasAFixedPlaceForEverything)
{
    const QString std = "STD";
    const QString none;
    const struct {
        QString path;
        const char* expected;
    } cases[] = {
        { FS::qnConfPath(), "/QUILLON/conf/" },
        { FS::qnLogPath(), "/QUILLON/log/" },
        { FS::qnDeviceConfPath(std), "/QUILLON/configurations/STD/conf/" },
        { FS::qnDeviceParamPath(std), "/QUILLON/configurations/STD/param/" },
        { FS::qnSubDevicePath(std, 3), "/QUILLON/configurations/STD/subdevices/3/" },
        { FS::qnSubDevicePath(std, -1), "/QUILLON/configurations/STD/" },
        { FS::qnSubDeviceLogicPath(std, -1), "/QUILLON/configurations/STD/logic/" },
        { FS::qnSubDeviceFirmwarePath(std, 0), "/QUILLON/configurations/STD/subdevices/0/firmware/" },
        { FS::qnRelSubDeviceParamPath(12), "subdevices/12/param/" },
        { FS::optQNPluginsPath(), "/opt/QUILLON/plugins/app/" },
        { FS::optQNDeviceAutostartPath(std), "/opt/QUILLON/configurations/STD/autostart/" },
        { FS::optQNDeviceBinPath(std), "/opt/QUILLON/configurations/STD/bin/" },
        { FS::stdObjectDictionaryPath(std), "/opt/QUILLON/configurations/STD/conf/" },
        { FS::stdOpcUaFilePath(std), "/QUILLON/configurations/STD/conf/" },
        { FS::stdParamFilePath(Nz7eGlobal::E_PARAM_PARAMETERS, std), "/QUILLON/configurations/STD/param/" },
        { FS::stdParamFilePath(Nz7eGlobal::E_PARAM_DEVICE_DATABASE, none), "/opt/QUILLON/etc/conf/" },
        { FS::stdParamFilePath(Nz7eGlobal::E_PARAM_PARAMETERS, none), "" },
        { FS::qnDevicePath(none), "" },
        { FS::qnSubDeviceParamPath(none, 0), "" },
        { FS::optQNDeviceConfPath(none), "" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.path, c.expected);
}

TEST(DeviceFileSystem, ListsTheDirectoriesOfAConfigurationParentsFirst)
{
    EXPECT_EQ(FS::qnPathList("STD", 0).size(), 7);
    const QStringList paths = FS::qnPathList("STD", 2);
    ASSERT_EQ(paths.size(), 15);
    EXPECT_EQ(paths.first(), "/QUILLON/");
    EXPECT_EQ(paths.last(), "/QUILLON/configurations/STD/subdevices/1/param/");
    EXPECT_EQ(FS::optQNPathList("STD").size(), 6);
    EXPECT_TRUE(FS::qnPathList("", 2).isEmpty() && FS::optQNPathList("").isEmpty());
}
