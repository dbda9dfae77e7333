// A device with its drives and files, from the first name to the list of what has to be transferred.

#include "CDeviceElement.h"
#include "CDeviceFileSystem.h"

#include <gmock/gmock.h>

using namespace Nz7eDeviceCore;
using namespace Nz7eGlobal;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr EDeviceFiles cAllKinds(0x1FFFF);

CFileElement file(const QString& name, const QString& devicePath = {}, const QString& projectPath = {})
{
    CFileElement element;
    element.setFileName(name);
    element.setDevicePath(devicePath);
    element.setProjectPath(projectPath);
    return element;
}

// "place on the controller | place in the project" of each file.
std::vector<std::string> places(const QList<CFileElement>& files)
{
    std::vector<std::string> places;
    for (const CFileElement& element : files)
        places.push_back((element.deviceFilePath() + " | " + element.projectFilePath()).toStdString());
    return places;
}

template<class T>
QByteArray toBytes(const T& value)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << value;
    return bytes;
}

template<class T>
T fromBytes(const QByteArray& bytes, QDataStream::Status status = QDataStream::Ok)
{
    T value;
    QDataStream stream(bytes);
    stream >> value;
    EXPECT_EQ(stream.status(), status);
    EXPECT_TRUE(stream.atEnd());
    return value;
}

// A device "Press" with two drives, a plug-in and a file of each kind.
CDeviceElement press()
{
    CDeviceElement device;
    device.setName("Press");
    device.setDeviceClass(NDeviceConf::E_CLASS_VX3);
    device.setSerial(4711);
    device.setOdictFile(file("odict.xml"));
    device.setFaultTextFile(file("faults.xml"));
    device.setFpgaFiles({ "a.fpga" });
    device.setAdditionalFiles({ file("notes.txt", "/QUILLON/configurations/STD/conf/", "Press/QUILLON/conf/") });
    device.setOpcUaFiles({ file("nodes.xml") });
    device.setEtherCatMasterFile(file("bus.xml"));
    device.addParameterFile("parameter.7param", E_PARAM_PARAMETERS);
    device.addParameterFile("UnitParams.7pdef", E_PARAM_DEVICE_DATABASE);

    CPluginElement plugin;
    plugin.setName("demo");
    plugin.setVersion("1");
    device.setPlugins({ plugin });

    for (const char* name : { "X", "Y" }) {
        CSubDeviceVX3Element drive;
        drive.setName(name);
        drive.setParameterFile(file(name + QString(".7param"), {}, "Press/QUILLON/param"));
        device.insertSubDevice(drive, 255);
    }
    return device;
}

} // namespace

TEST(Device, ListsAllItsFilesWithTheirPathsThroughStreamsAndNewNames)
{
    CDeviceElement device = fromBytes<CDeviceElement>(toBytes(press()));
    ASSERT_EQ(device, press());
    EXPECT_THAT(places(device.allFiles(cAllKinds)),
                ElementsAre("/QUILLON/configurations/STD/conf/DeviceConfiguration.7deco"
                            " | Press/QUILLON/conf/DeviceConfiguration.7deco",
                            "/opt/QUILLON/configurations/STD/conf/odict.xml | Press/opt/QUILLON/conf/odict.xml",
                            "/opt/QUILLON/configurations/STD/conf/faults.xml | Press/opt/QUILLON/conf/faults.xml",
                            "/opt/QUILLON/etc/conf/UnitParams.7param | Press/opt/QUILLON/etc/conf/UnitParams.7param",
                            "/opt/QUILLON/etc/conf/UnitParams.7pdef | Press/opt/QUILLON/etc/conf/UnitParams.7pdef",
                            "/QUILLON/configurations/STD/param/parameter.7param | Press/QUILLON/param/parameter.7param",
                            "/QUILLON/configurations/STD/param/parameter.7pdef | Press/QUILLON/param/parameter.7pdef",
                            "/opt/QUILLON/plugins/app/pi_demo.so.1 | Press/opt/QUILLON/plugins/app/pi_demo.so.1",
                            "/opt/QUILLON/etc/conf/a.fpga | Press/opt/QUILLON/etc/conf/a.fpga",
                            "/QUILLON/configurations/STD/conf/notes.txt | Press/QUILLON/conf/notes.txt",
                            "/QUILLON/configurations/STD/conf/nodes.xml | Press/QUILLON/conf/nodes.xml",
                            "/QUILLON/configurations/STD/param/bus.xml | Press/QUILLON/param/bus.xml"));

    // Names that mean something in a regular expression, or that are also names of folders.
    for (const char* name : { "Press (1)", "conf", "Saw" }) {
        device.setNameAndAdaptProjectPaths(name);
        const std::string project = name;
        EXPECT_THAT(places(device.allFiles(eDeviceFileAdditional | eDeviceFileEtherCatMaster)),
                    ElementsAre("/QUILLON/configurations/STD/conf/notes.txt | " + project + "/QUILLON/conf/notes.txt",
                                "/QUILLON/configurations/STD/param/bus.xml | " + project + "/QUILLON/param/bus.xml"));
        EXPECT_THAT(places(device.subDevice(1).allFiles()),
                    ElementsAre("/QUILLON/configurations/STD/param/Y.7param | " + project + "/QUILLON/param/Y.7param"));
    }
    for (const char* name : { "V1.0", "param", "I" }) {
        device.setConfigurationNameAndAdaptPaths(name);
        const std::string directory = "/QUILLON/configurations/" + std::string(name);
        EXPECT_THAT(places(device.allFiles(eDeviceFileAdditional | eDeviceFileEtherCatMaster)),
                    ElementsAre(directory + "/conf/notes.txt | Saw/QUILLON/conf/notes.txt",
                                directory + "/param/bus.xml | Saw/QUILLON/param/bus.xml"));
        EXPECT_THAT(places(device.subDevice(1).allFiles()),
                    ElementsAre(directory + "/param/Y.7param | Saw/QUILLON/param/Y.7param"));
    }
    EXPECT_EQ(device.subDeviceCount(), 2);
}

TEST(Device, TakesItsFilesIntoItsProjectWhenItGetsItsName)
{
    CDeviceElement device;
    device.setSerial(4711);
    const QString onDevice = "/QUILLON/configurations/STD/conf/";
    const QString inProject = CDeviceFileSystem(device).toRelativeProjectPath(onDevice);
    ASSERT_EQ(inProject, "/QUILLON/conf/");
    device.setAdditionalFiles({ file("notes.txt", onDevice, inProject), file("other", "/tmp/", "/tmp/") });
    device.setNameAndAdaptProjectPaths("Press");
    EXPECT_THAT(places(device.allFiles(eDeviceFileAdditional)),
                ElementsAre("/QUILLON/configurations/STD/conf/notes.txt | Press/QUILLON/conf/notes.txt",
                            "/tmp/other | /tmp/other"));
}

TEST(Device, PassesWhatItSharesToItsDrives)
{
    CDeviceElement device = press();
    device.insertSubDevice(CSubDeviceVX3Element(), 5);
    device.setSerial(5);
    device.setName("Saw");
    device.setHardwareId("U016_001_002");
    device.setConfigurationName("TEST");
    EXPECT_EQ(device.insertSubDevice(CSubDeviceVX2Element(), 255), 6); // of the wrong family, without a name

    for (const CSubDeviceElement& drive : device.subDevices()) {
        EXPECT_EQ(drive.type(), eElementVX3SubDevice);
        EXPECT_EQ(drive.deviceSerial(), 5u);
        EXPECT_EQ(drive.deviceName(), "Saw");
        EXPECT_EQ(drive.hardwareIdStr(), "U016_001_002");
        EXPECT_EQ(drive.configurationName(), "TEST");
    }
    EXPECT_EQ(device.subDevice(0).name(), "X");
    EXPECT_EQ(device.subDevice(6).name(), "DRIVE-6");
    EXPECT_EQ(press().subDevice(0).deviceName(), "Press"); // copies keep theirs
}

TEST(Device, KeepsEachStartOptionOnceAndRemovesItWithItsArguments)
{
    CDeviceElement device;
    device.setOptions("-a x-y  -opcx -v1.0 2");
    EXPECT_EQ(device.options(), QStringList({ "-a x-y", "-opcx", "-v1.0 2" }));

    device.setOpcUaEnabled(true);
    device.setOpcUaEnabled(true);
    device.appendOption("no option");
    EXPECT_EQ(device.options(), QStringList({ "-a x-y", "-opcx", "-v1.0 2", "-opc" }));

    device.setOpcUaEnabled(false);
    device.removeOption("-v1x0");
    device.removeOption("-.");
    device.removeOption("-a");
    EXPECT_EQ(device.options(), QStringList({ "-opcx", "-v1.0 2" }));
    device.removeOption("-v1.0");
    EXPECT_EQ(device.options(), QStringList({ "-opcx" }));
}

TEST(Device, KnowsParameterFilesByNameAndType)
{
    CDeviceElement device;
    EXPECT_TRUE(device.addParameterFile("/some/where/Motor.old.7param", E_PARAM_MOTOR_PARAMS));
    EXPECT_FALSE(device.addParameterFile("Motor.7pdef", E_PARAM_MOTOR_PARAMS));
    EXPECT_TRUE(device.addParameterFile("Motor", E_PARAM_OEM_PARAMS));
    EXPECT_FALSE(device.addParameterFile("", E_PARAM_OEM_PARAMS));
    EXPECT_FALSE(device.removeParameterFile("Motor", E_PARAM_PARAMETERS));
    EXPECT_TRUE(device.removeParameterFile("Motor", E_PARAM_MOTOR_PARAMS));
    ASSERT_EQ(device.parameterFiles().count(), 1);
    EXPECT_EQ(device.parameterFiles().first().type(), E_PARAM_OEM_PARAMS);
}

TEST(Device, MovesTheActiveFpgaFileToTheTop)
{
    CDeviceElement device;
    device.setFpgaFiles({ "a", "b", "c" });
    device.setActiveFpgaFile("/tmp/c");
    EXPECT_EQ(device.fpgaFiles(), QStringList({ "c", "b", "a" }));
    device.setActiveFpgaFile("/tmp/new");
    EXPECT_EQ(device.fpgaFiles(), QStringList({ "new", "c", "b", "a" }));
}

TEST(Device, TakesOnlyParameterFilesThatFitItsHardware)
{
    const struct {
        const char* id;
        EParamFileType type;
        bool fits;
    } cases[] = {
        { "I001_001", E_PARAM_PARAMETERS, true },        { "C001_001", E_PARAM_PARAMETERS, false },
        { "U016_001", E_PARAM_DEVICE_DATABASE, true },   { "U016_002", E_PARAM_DEVICE_DATABASE, false },
        { "L016_009", E_PARAM_LOGIC_DATABASE, true },    { "L017_001", E_PARAM_LOGIC_DATABASE, false },
        { "whatever", E_PARAM_MOTOR_PARAMS, true },      { "I001_001", E_PARAM_TYPE_PLATE, false },
        { "F001_001", E_PARAM_FIRMWARE_DATABASE, true }, { "I001_001", E_PARAM_SETTINGS, false },
    };
    CDeviceElement device;
    device.setHardwareId("D016_001_002");
    for (const auto& row : cases) {
        CDeviceHardwareId id;
        id.setHardwareId(row.id);
        EXPECT_EQ(device.isParameterHardwareIdCompatible(id, row.type), row.fits) << row.id << " as type " << row.type;
    }
    device.setDeviceClass(NDeviceConf::E_CLASS_PQ2);
    EXPECT_TRUE(device.isParameterHardwareIdCompatible({}, E_PARAM_COMPENSATION));
    EXPECT_FALSE(device.isParameterHardwareIdCompatible({}, E_PARAM_MOTOR_PARAMS));
}

TEST(Device, KeepsItsFilesApartInTheProject)
{
    const struct {
        const char* configuration;
        const char* path;
        const char* inProject;
    } cases[] = {
        { "STD", "/QUILLON/configurations/STD/conf/", "Dev/QUILLON/conf/" },
        { "STD", "/QUILLON/configurations/STD/subdevices/0/param/", "Dev/QUILLON/subdevices/0/param/" },
        { "STD", "/QUILLON/configurations/STD/param/a.7param", "Dev/QUILLON/param/a.7param" },
        { "STD", "/opt/QUILLON/configurations/STD/conf/", "Dev/opt/QUILLON/conf/" },
        { "STD", "/opt/QUILLON/etc/conf/", "Dev/opt/QUILLON/etc/conf/" },
        { "STD", "/opt/QUILLON/plugins/app/", "Dev/opt/QUILLON/plugins/app/" },
        { "STD", "/tmp/x/", "" },
        { "STD", "/QUILLON/configurations/STD2/conf/", "" },
        { "I", "/QUILLON/configurations/I/conf/", "Dev/QUILLON/conf/" },
        { "conf", "/QUILLON/configurations/conf/conf/", "Dev/QUILLON/conf/" },
        { "conf", "/opt/QUILLON/etc/conf/", "Dev/opt/QUILLON/etc/conf/" },
    };
    for (const auto& row : cases) {
        CDeviceElement device;
        device.setName("Dev");
        device.setConfigurationName(row.configuration);
        EXPECT_EQ(CDeviceFileSystem(device).toRelativeProjectPath(row.path), row.inProject) << row.path;
    }
}

TEST(Device, RenamesOnlyTheLastWholeFolderOfAPath)
{
    const struct {
        const char* path;
        const char* oldName;
        const char* renamed;
    } cases[] = {
        { "/QUILLON/configurations/STD/param/a.7param", "STD", "/QUILLON/configurations/X/param" },
        { "/a/STD/b/STD/c/", "STD", "/a/STD/b/X/c" },
        { "/a/STD2/c/", "STD", "/a/STD2/c/" },
        { "/a/V1x0/c/", "V1.0", "/a/V1x0/c/" },
        { "/a/b/", "", "/a/b/" },
        { "file", "file", "file" },
        { "", "STD", "" },
    };
    for (const auto& row : cases)
        EXPECT_EQ(CBaseElement().replacePartOfFilePath(row.path, row.oldName, "X"), row.renamed) << row.path;
}

TEST(Device, LeavesFilesOfOthersAloneWhenItsNameIsAlsoThatOfAFolder)
{
    const CBaseElement element;
    for (const char* path : { "/opt/QUILLON/etc/conf/", "/QUILLON/configurations/OTHER/conf/" })
        EXPECT_EQ(element.adaptFilePathToConfigurationName(path, "conf", "X"), path);
    for (const char* path : { "Other/QUILLON/conf/", "Other/opt/QUILLON/etc/conf/" })
        EXPECT_EQ(element.adaptFilePathToDeviceName(path, "conf", "X"), path);
}

TEST(DeviceStream, HasTheFormatThatOtherProgramsRead)
{
    CBaseElement base;
    base.setName("A");
    base.setDriveId(200);
    const char* const baseBytes = "000000020041"                 // name
                                  "ffffffff"                     // comment, null
                                  "ffffffffffffffffffffffffffff" // hardware id
                                  "00000006005300540044"         // configuration
                                  "c8";                          // drive id
    EXPECT_EQ(toBytes(base).toHex(), baseBytes);
    EXPECT_EQ(toBytes(CPluginElement()).toHex(), "000000008000000000000000");

    // Drives follow at the end, the highest id first.
    CDeviceElement device;
    const QByteArray withoutDrives = toBytes(device).chopped(4);
    device.insertSubDevice(CSubDeviceVX3Element(), 1);
    device.insertSubDevice(CSubDeviceVX3Element(), 7);
    const QByteArray drive7 = toBytes(device.subDevice(7));
    EXPECT_TRUE(drive7.startsWith(QByteArray::fromHex("00000003")));
    const QByteArray drives = QByteArray::fromHex("0000000207") + drive7 + '\1' + toBytes(device.subDevice(1));
    EXPECT_EQ(toBytes(device).toHex(), (withoutDrives + drives).toHex());
}

TEST(DeviceStream, EndsReadingWhereDamagedDataEnd)
{
    const QByteArray endlessOptions = toBytes(CBaseElement()) + QByteArray(8, 0) + QByteArray(4, '\xFF');
    fromBytes<CDeviceElement>(endlessOptions, QDataStream::ReadPastEnd);

    const QByteArray whole = toBytes(press());
    for (int size = 0; size < whole.size(); ++size)
        fromBytes<CDeviceElement>(whole.left(size), QDataStream::ReadPastEnd);
}
