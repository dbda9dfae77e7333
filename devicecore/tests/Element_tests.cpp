// The small values that device configurations are made of.

#include "CDescriptionElement.h"
#include "CDeviceCommData.h"
#include "CDeviceSystemMessage.h"
#include "COptionModuleFileName.h"
#include "CParamFileElement.h"
#include "CPluginElement.h"
#include "CSubDeviceElement.h"
#include "CSubDeviceVX2ElementEdit.h"

#include <gtest/gtest.h>

#include <QDataStream>

using namespace Nz7eGlobal;

TEST(Element, IsNullUntilSomethingIsSetAndAgainAfterClear)
{
    const auto check = [](auto element, auto change) {
        const auto untouched = element;
        EXPECT_TRUE(element.isNull());
        change(element);
        EXPECT_FALSE(element.isNull());
        EXPECT_NE(element, untouched);
        EXPECT_TRUE(untouched.isNull());
        element.clear();
        EXPECT_TRUE(element.isNull());
        EXPECT_EQ(element, untouched);
    };
    check(CFileElement(), [](auto& file) { file.setComment("x"); });
    check(CParamFileElement(), [](auto& file) { file.setName("x"); });
    check(CPluginElement(), [](auto& plugin) { plugin.setPriority(1); });
    check(CDescriptionElement(), [](auto& description) { description.setVersion("2.0"); });
    check(CDeviceCommData(), [](auto& device) { device.setPort(1); });
    check(CBaseElement(), [](auto& element) { element.setDriveId(1); });
    check(CSubDeviceVX2Element(), [](auto& drive) { drive.setComment("only in the base"); });
    check(CSubDeviceVX2Element(), [](auto& drive) { drive.setVX2LogicFileName("x"); });
    check(CSubDeviceVX3Element(), [](auto& drive) { drive.setBusId(1); });
}

TEST(Element, IgnoresInComparisonsWhatDoesNotMakeItAnother)
{
    CParamFileElement parameters;
    parameters.setComment("x");
    EXPECT_EQ(parameters, CParamFileElement());

    CDeviceCommData device;
    device.setConnectionState(static_cast<EConnectionState>(1));
    EXPECT_EQ(device, CDeviceCommData());
    EXPECT_EQ(device.connectionState(), E_CONNECTION_UNKNOWN);
    device.setSerial(1);
    EXPECT_EQ(device.connectionState(), 1);
}

TEST(FileElement, CompletesPathsWithSeparators)
{
    CFileElement file;
    file.setFileName("a.xml");
    file.setDevicePath("opt/QUILLON/x");
    file.setProjectPath("dev/param");
    EXPECT_EQ(file.deviceFilePath(), "/opt/QUILLON/x/a.xml");
    EXPECT_EQ(file.projectFilePath(), "dev/param/a.xml");
    EXPECT_EQ(file.deviceEntryPoint(), CFTPath::E_INSTALLATION);
    EXPECT_EQ(file.relativeDeviceFilePath(CFTPath::E_OPT), "QUILLON/x/a.xml");
    file.setDevicePath("");
    EXPECT_TRUE(file.devicePath().isNull());
}

TEST(ParamFileElement, NamesItsFilesByType)
{
    const struct {
        EParamFileType type;
        const char* values;
        const char* definitions;
    } cases[] = {
        { E_PARAM_SETTINGS, "Motor.xml", "" },
        { E_PARAM_COMPENSATION, "Motor", "" },
        { E_PARAM_MOTOR_PARAMS, "Motor.7param", "Motor.7pdef" },
        { E_PARAM_UNDEFINED, "Motor.7param", "Motor.7pdef" },
    };
    for (const auto& row : cases) {
        CParamFileElement file;
        file.setName("Motor");
        file.setType(row.type);
        EXPECT_EQ(file.valueFile().fileName(), row.values);
        EXPECT_EQ(file.defFile().fileName(), row.definitions);
    }
}

TEST(PluginElement, NamesItsLibrary)
{
    CPluginElement plugin;
    plugin.setName("pi_%2");
    plugin.setVersion("2.0");
    EXPECT_EQ(plugin.fileName(), "pi_%2.so.2.0");
    plugin.setName("PI_x");
    EXPECT_EQ(plugin.fileName(), "pi_PI_x.so.2.0");
}

TEST(SubDevice, FindsTheStandardPlacesOfItsFiles)
{
    CSubDeviceVX2ElementEdit drive;
    drive.setConfigurationName("TEST");
    drive.setDriveId(3);
    drive.setVX2LogicFileName("some/where/logic.bin");
    drive.setVX2FirmwareFileName("firmware.bin");
    drive.setParameterFileName("a/b/drive.xml"); // leaves its paths alone
    QStringList files;
    for (const CFileElement& file : drive.allFiles())
        files << file.deviceFilePath();
    EXPECT_EQ(files, QStringList({ "drive.xml", "/QUILLON/configurations/TEST/subdevices/3/logic/logic.bin",
                                   "/QUILLON/configurations/TEST/subdevices/3/firmware/firmware.bin" }));
}

TEST(SubDeviceHolder, HoldsADriveOfEitherFamilyOrNone)
{
    const CSubDeviceElement empty;
    EXPECT_NE(empty, empty);
    EXPECT_EQ(empty.driveId(), 255);
    EXPECT_TRUE(empty.configurationName().isNull());

    CSubDeviceVX3Element drive;
    drive.setName("X");
    CSubDeviceElement holder(drive);
    CSubDeviceElement copy = holder;
    copy.setName("Y");
    EXPECT_EQ(holder.name(), "X");
    holder = empty;
    EXPECT_EQ(holder.name(), "X");

    // The family on the right decides what is compared.
    const CSubDeviceElement otherFamily { CSubDeviceVX2Element() };
    EXPECT_TRUE(holder == otherFamily);
    EXPECT_FALSE(otherFamily == holder);
    EXPECT_TRUE(holder.toVX2().isNull());
}

TEST(SubDeviceHolder, StopsAtADriveOfAnUnknownFamily)
{
    QDataStream stream(QByteArray::fromHex("0000000712345678"));
    CSubDeviceElement holder { CSubDeviceVX3Element() };
    stream >> holder;
    EXPECT_EQ(stream.status(), QDataStream::ReadCorruptData);
    EXPECT_EQ(stream.device()->pos(), 4);
    EXPECT_TRUE(holder.isVX3());
}

TEST(OptionModuleFileName, TakesNamesApartAndPutsThemTogether)
{
    const struct {
        const char* path;
        bool result;
        const char* name;
        const char* text;
        int hardware;
        int major;
        int minor;
    } cases[] = {
        { "OM1_AI_H2_V1_3.bin", true, "OM1_AI_H2_V1_3.bin", "", 2, 1, 3 },
        { "/a/OM12_EC_H1_V10_2_release_candidate.hex", true, "OM12_EC_H1_V10_2_release_candidate.hex",
          "release_candidate", 1, 10, 2 },
        { "OM1_AI_H1_V1_0__x.bin", true, "OM1_AI_H1_V1_0__x.bin", "_x", 1, 1, 0 },
        { "OM1_AI_h2_v1_3.bin", true, "OM1_AI_h2_v1_3.bin", "", -1, -1, 3 },
        { "om1_AI_H1_V1_0.bin", false, "___.bin", "", -1, -1, -1 },
        { "OM1_A_H1_V1_0.bin", true, "", "", -1, -1, -1 },
        { "readme.txt", true, "", "", -1, -1, -1 },
    };
    for (const auto& row : cases) {
        COptionModuleFileName name;
        EXPECT_EQ(name.setFileName(row.path), row.result) << row.path;
        EXPECT_EQ(name.fileName(), row.name);
        EXPECT_EQ(name.text(), row.text);
        EXPECT_EQ(name.hardwareVersionAsInt(), row.hardware);
        EXPECT_EQ(name.softwareMajorVersionAsInt(), row.major);
        EXPECT_EQ(name.softwareMinorVersionAsInt(), row.minor);
    }
    EXPECT_EQ(COptionModuleFileName::descriptionForSlot("OM07"), "Option Modul slot 7");
    EXPECT_EQ(COptionModuleFileName::descriptionForSlot("OM0"), "Unknown");
    EXPECT_EQ(COptionModuleFileName::descriptionForInterface("ec"), "EtherCAT");
    EXPECT_EQ(COptionModuleFileName::interfaceDescription("A1"), "");
}

TEST(SystemMessage, ExplainsTheCodesOfADevice)
{
    const struct {
        int code;
        const char* message;
        const char* description;
    } cases[] = {
        { 1023, "1023", "" },
        { 1024, "System: Mount Error", "APP partition can not be mounted." },
        { 1030, "1030", "" },
        { 1098, "Signal 11: SIGSEGV", "Invalid memory reference." },
        { 1119, "Signal 32: SIGRTMIN", "Real-time 0." },
        { 1120, "Signal 33: SIGRTMIN+1", "Real-time 1." },
        { 1150, "Signal 63: SIGRTMIN+31", "Real-time 31." },
        { 1151, "Signal 64: SIGRTMAX", "Real-time 31 (Max)." },
        { 1152, "1152", "" },
        { NTypes::I32_MIN, "-2147483648", "" },
    };
    for (const auto& row : cases) {
        EXPECT_EQ(CDeviceSystemMessage::message(row.code), row.message);
        EXPECT_EQ(CDeviceSystemMessage::description(row.code), row.description);
    }
    EXPECT_EQ(CDeviceSystemMessage::message("400"), "System: Mount Error");
    EXPECT_EQ(CDeviceSystemMessage::message("xyz"), "");
}
