// The configuration file of a device: as a whole, and item by item.
#include "CDeviceConfigurationFile10.h"

#include "ICPreLogfile.h"
#include "PostedTexts.h"
#include "RandomFiles.h"
#include "TestFiles.h"
#include "TestLog.h"

using namespace Nz7eGlobal;

namespace {

const QString cPath = "/tmp/DeviceConfiguration.7deco";

QByteArray document(const QByteArray& device, const QByteArray& version = "1.0")
{
    return "<Zor7DeviceConfig version='" + version
           + "'><Device><HardwareId/><Class/><Name>Dev</Name><Comment/>"
             "<ConfigurationName>Lab</ConfigurationName>"
           + device + "</Device></Zor7DeviceConfig>";
}

QByteArray drive(const QByteArray& name, const QByteArray& number, const QByteArray& more = {})
{
    return "<SubDevice><HardwareId/><Name>" + name + "</Name><Comment/><DriveNo>" + number
           + "</DriveNo><BusId>1</BusId>" + more + "</SubDevice>";
}

CFileElement fileNamed(const QString& name, const QString& comment = {})
{
    CFileElement file;
    file.setFileName(name);
    file.setComment(comment);
    file.setDevicePath("/QUILLON/" + name + ".d");
    file.setProjectPath("Dev/QUILLON");
    return file;
}

CPluginElement pluginNamed(const QString& name, int priority = NTypes::I32_MIN)
{
    CPluginElement plugin;
    plugin.setName(name);
    plugin.setVersion("1");
    plugin.setPriority(priority);
    return plugin;
}

CSubDeviceElement randomDrive(bool isOlderFamily, Dice& dice)
{
    CSubDeviceElement result = CSubDeviceVX3Element();
    if (isOlderFamily) {
        CSubDeviceVX2Element older;
        older.setVX2ParamFile(fileNamed("p", dice.text()));
        older.setVX2LogicFile(fileNamed("l", dice.text()));
        older.setVX2FirmwareFile(fileNamed("f", dice.text()));
        result = older;
    }
    result.setName(dice.text());
    result.setComment(dice.text());
    result.setBusId(NTypes::U32_MAX - dice.below(9));
    if (dice.flip())
        result.setParameterFile(fileNamed("drive", dice.text()));
    return result;
}

CDeviceElement randomDevice(Dice& dice)
{
    const bool isOlderFamily = dice.flip();
    CDeviceElement device;
    device.setDeviceClass(isOlderFamily ? NDeviceConf::E_CLASS_PQ2 : NDeviceConf::E_CLASS_VX3);
    device.setName("Dev");
    device.setHardwareId(QString("U016_001_002_Name"));
    for (int i = 0; i < 40; ++i) {
        const QString name = QString("name%1").arg(i);
        const CFileElement file = fileNamed(name, dice.text());
        const auto type = EParamFileType(dice.below(12));
        const std::function<void()> edits[] = {
            [&] { device.setComment(dice.text()), device.setConfigurationName(name); },
            [&] { device.appendOption("-" + name + " 5"); },
            [&] { type != E_PARAM_TYPE_PLATE&& device.addParameterFile(name, type); }, // that type has no text
            [&] { dice.flip() ? device.setOdictFile(file) : device.setFaultTextFile(file); },
            [&] { device.setEtherCatMasterFile(file); },
            [&] { device.setActiveFpgaFile(name); },
            [&] { device.appendAdditionalFile(file); },
            [&] { device.appendOpcUaFile(file), device.setOpcUaEnabled(dice.flip()); },
            [&] {
                device.setPlugins(device.plugins()
                                  << pluginNamed(name, dice.flip() ? NTypes::I32_MIN : dice.below(9) - 4));
            },
            [&] { device.setExecutionPlugin(dice.text()); },
            [&] { device.setOptionAHardwareId(dice.below(0x10000)), device.setOptionBHardwareId(dice.below(0x10000)); },
            [&] { device.insertSubDevice(randomDrive(isOlderFamily, dice), dice.below(255)); },
        };
        dice.oneOf(edits)();
    }
    return device;
}

struct DeviceConfiguration : testing::Test {
    QString xml() const { return file.domDocument().toString(-1); }

    CPostedTexts board;
    const TestLog debugLog { eTraceDebug };
    const std::unique_ptr<ICLogfile> log { ICPreLogfile::createPreLogfile(debugLog.get(), "Editor") };
    CDeviceConfigurationFile10 file { log.get() };
};

} // namespace

TEST_F(DeviceConfiguration, BringsBackAnyDeviceAsItWasSaved)
{
    CDescriptionElement description;
    description.setCreationDate(QDate(2013, 12, 31));
    file.createNewDocument();
    for (unsigned seed = 0; seed < 50; ++seed) {
        Dice dice(seed);
        const CDeviceElement device = randomDevice(dice);
        description.setName(dice.text());
        file.setDescription(description);
        file.setConfiguration(device);
        ASSERT_EQ(file.save(cPath), E_FILE_OK);

        const std::unique_ptr<ICDeviceConfigurationFile> again(ICDeviceConfigurationFile::instance(nullptr));
        CDeviceElement read;
        ASSERT_EQ(again->open(cPath), E_FILE_OK);
        ASSERT_EQ(again->configuration(read), E_FILE_OK) << seed;
        ASSERT_TRUE(read == device) << seed << xml();
        EXPECT_TRUE(again->description() == description);
        EXPECT_EQ(again->metaData(), CXMLMetaData(QDate(), "Editor", "Device Configuration File"));
    }
}

TEST_F(DeviceConfiguration, WritesTheElementsThatOtherProgramsExpect)
{
    CDeviceElement device;
    device.setDeviceClass(NDeviceConf::E_CLASS_PQ2);
    device.addParameterFile("axis", E_PARAM_COMPENSATION);
    device.setPlugins({ pluginNamed("pi") });
    device.setOptionAHardwareId(163);
    device.insertSubDevice(CSubDeviceVX2Element(), 4);
    file.createNewDocument();
    file.setConfiguration(device);
    EXPECT_EQ(xml().section("</Head>", 1).remove(QRegExp("</\\w+>")).trimmed(),
              "<Device><HardwareId><Class>pq2<Name><Comment><ConfigurationName>STD<Config><Options>"
              "<ParameterFiles><File type=\"PQ2Compensation\"><Name>axis<Comment><Dictionary/><FaultTextFile/>"
              "<FPGA_FileNames/><OpcUa><OpcUaEnabled>false<OpcUaFiles/><EtherCatMaster/><Files/>"
              "<Plugins><Plugin><Name>pi<Version>1<Priority>-2147483648<ExecutionPlugin>"
              "<OptionModuleS><OptionA>0x00a3<OptionB>0x0000"
              "<SubDevice type=\"VX2_drive\"><HardwareId><Name>Sub-Device 4<Comment><DriveNo>4<BusId>4294967295<Param/>"
              "<VX2Param/><VX2Logic/><VX2Firmware/>");
}

TEST_F(DeviceConfiguration, GivesEveryDriveItsOwnNumberOrElseAFreeOne)
{
    const QByteArray withoutPath = "<Param><File><Name>p</Name><DeviceDir/><ProjectDir/></File></Param>";
    ASSERT_EQ(file.load(document(drive("none", "x") + drive("zero", "0", withoutPath) + drive("last", "254")
                                 + drive("twin", "254") + drive("beyond", "260"))),
              E_FILE_OK);
    CDeviceElement device;
    EXPECT_EQ(file.configuration(device), E_FILE_OK);
    QStringList drives;
    for (const CSubDeviceElement& each : device.subDevices())
        drives += QString::number(each.driveId()) + each.name();
    EXPECT_EQ(drives.join(' '), "0zero 1none 2twin 3beyond 254last");
    EXPECT_TRUE(device.subDevice(0).parameterFile().devicePath().contains("/Lab/"));
}

TEST_F(DeviceConfiguration, KeepsWhatADriveOfTheOtherFamilySharesWithThoseOfItsDevice)
{
    const auto entry = [](const QByteArray& tag, const QByteArray& name) {
        return "<" + tag + "><File><Name>" + name + "</Name><DeviceDir>/d</DeviceDir><ProjectDir/></File></" + tag
               + ">";
    };
    const QByteArray shared = entry("Param", "p"), own = entry("VX2Logic", "l");
    const struct {
        const char *deviceClass, *family;
        QByteArray files;
        EFileResult result;
    } cases[] = {
        { "pq2", "VX3_drive", shared, E_FILE_OK },
        { "vx3", "VX2_drive", shared, E_FILE_OK },
        { "vx3", "VX2_drive", shared + own, E_FILE_FAILED },
        { "pq2", "VX2_drive", shared + own, E_FILE_OK },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        QByteArray text = document(drive("X", "3", c.files));
        text.replace("<Class/>", QByteArray("<Class>") + c.deviceClass + "</Class>");
        ASSERT_EQ(file.load(text.replace("<SubDevice>", QByteArray("<SubDevice type='") + c.family + "'>")), E_FILE_OK);
        CDeviceElement device;
        EXPECT_EQ(file.configuration(device), c.result);
        const CSubDeviceElement found = device.subDevice(3);
        EXPECT_EQ(found.name() + QString::number(found.busId()) + found.parameterFile().fileName(), "X1p");

        CDeviceBaseElement base; // takes both families
        EXPECT_EQ(file.deviceElement(base, {}), E_FILE_OK);
        EXPECT_EQ(base.subDevice(3).isVX2(), QString("VX2_drive") == c.family);
    }
}

TEST_F(DeviceConfiguration, ReplacesOnlyTheFirstOrTheGivenOneOfSeveralDevices)
{
    ASSERT_EQ(file.load("<Zor7DeviceConfig version='1.0'><Device><Name>A</Name></Device><Other/>"
                        "<Device><Name>B</Name></Device></Zor7DeviceConfig>"),
              E_FILE_OK);
    const auto children = [&] {
        QStringList all;
        for (QDomElement each = file.domDocument().documentElement().firstChildElement(); !each.isNull();
             each = each.nextSiblingElement())
            all += each.tagName() + each.firstChildElement("Name").text()
                   + QString::number(each.elementsByTagName("OptionModuleS").size());
        return all.join(' ');
    };
    CDeviceElement device;
    device.setName("New");
    device.setOpcUaEnabled(true);
    file.setConfiguration(device);
    EXPECT_EQ(children(), "DeviceNew1 Other0 DeviceB0");
    EXPECT_TRUE(file.isOpcUaEnabled());

    device.setName("Newer");
    file.setDeviceElement(device, file.domDocument().documentElement().lastChildElement());
    EXPECT_EQ(children(), "DeviceNew1 Other0 DeviceNewer1");
}

TEST_F(DeviceConfiguration, ReadsWhatIsThereAndSaysWhetherThatWasAll)
{
    const auto config = [](const QByteArray& more) {
        return "<Config><Options/><FPGA_FileNames/><Files/>" + more + "</Config>";
    };
    const std::pair<QByteArray, EFileResult> cases[] = {
        { "", E_FILE_OK },
        { config(""), E_FILE_OK },
        { config("").replace("<Options/>", ""), E_FILE_FAILED },
        { config("").replace("<FPGA_FileNames/>", ""), E_FILE_FAILED },
        { config("").replace("<Files/>", ""), E_FILE_FAILED },
        { config("<ParameterFiles><File><Name>a</Name></File></ParameterFiles>"), E_FILE_FAILED },
        { config("<Plugins><Plugin><Name>a</Name></Plugin></Plugins>"), E_FILE_FAILED },
        { config("<Dictionary><File><Name>a</Name></File></Dictionary>"), E_FILE_FAILED },
        { "<SubDevice/>", E_FILE_FAILED },
    };
    for (const auto& [content, result] : cases) {
        ASSERT_EQ(file.load(document(content + drive("X", "7"))), E_FILE_OK);
        CDeviceElement device;
        EXPECT_EQ(file.configuration(device), result) << content.data();
        EXPECT_EQ(device.deviceClass(), NDeviceConf::E_CLASS_VX3);
        EXPECT_EQ(device.subDevice(7).name(), "X");
    }

    file.load(document(
        config("<Dictionary><File><Name>o</Name><DeviceDir/><ProjectDir>Other</ProjectDir></File></Dictionary>")));
    CDeviceElement device;
    EXPECT_EQ(file.configuration(device), E_FILE_OK);
    EXPECT_TRUE(device.odictFile().projectPath().startsWith("Dev/"));
    EXPECT_EQ(board.take().filter("The project path of 'o' is invalid and will be removed.").size(), 1);
}

TEST_F(DeviceConfiguration, OpensEveryVersionThatIsOne)
{
    const std::tuple<QByteArray, EFileResult, QString> cases[] = {
        { "0.9", E_FILE_OK, "The configuration file was created with a previous version" },
        { "2.1", E_FILE_OK, "The configuration file was created with a later version" },
        { "1", E_FILE_OK, QString() },
        { "1.2.3", E_FILE_FAILED, "The device configuration file could not be opened: " + cPath },
    };
    for (const auto& [version, result, message] : cases) {
        writeFile(cPath, document("", version));
        EXPECT_EQ(file.open(cPath), result);
        EXPECT_EQ(file.currentFileVersion(), "1.0");
        const QString posted = board.take().join('\n');
        EXPECT_TRUE(posted.endsWith(message) && posted.isEmpty() == message.isEmpty()) << posted;
    }
}

TEST_F(DeviceConfiguration, NeverLosesADamagedFile)
{
    Dice dice(2);
    QByteArray whole;
    QString error;
    file.createNewDocument();
    file.setConfiguration(randomDevice(dice));
    file.save(whole, error);
    for (int i = 0; i < 100; ++i) {
        const QString path = cPath + QString::number(i) + ".7deco";
        const QByteArray damaged = dice.damaged(whole);
        writeFile(path, damaged);
        const bool opened = file.open(path) == E_FILE_OK;
        CDeviceElement device;
        file.configuration(device);
        if (opened)
            continue;
        EXPECT_EQ(file.save(path), E_FILE_FAILED) << "there is no document";
        file.createNewDocument();
        EXPECT_EQ(file.save(path), E_FILE_OK);
        EXPECT_EQ(contentsSetAside(path), QByteArrayList { damaged });
    }
}

TEST_F(DeviceConfiguration, AddsAndRemovesParameterFilesWithoutTouchingTheOthers)
{
    file.load(document("<Config><ParameterFiles><File "
                       "type='Later'><Name>a</Name></File><File><Name>b</Name></File></ParameterFiles></Config>"));
    const QString before = xml();
    EXPECT_EQ(file.addParamFile("/x/motor1.7param", E_PARAM_MOTOR_PARAMS), E_FILE_OK);
    EXPECT_EQ(file.addParamFile("Motor1", E_PARAM_PARAMETERS), E_FILE_FAILED);
    EXPECT_EQ(file.addParamFile("other", E_PARAM_UNDEFINED), E_FILE_FAILED);
    const QList<CParamFileElement> files = file.paramFiles();
    ASSERT_EQ(files.size(), 3);
    EXPECT_TRUE(files[0].isNull() && files[2].name() == "motor1" && file.containsParamFile(files[2]));
    EXPECT_EQ(file.setParamFiles({ files[2], files[2] }), E_FILE_FAILED);

    EXPECT_EQ(file.removeParamFile("motor1", E_PARAM_PARAMETERS), E_FILE_FAILED);
    EXPECT_EQ(file.removeParamFile("motor1", E_PARAM_MOTOR_PARAMS), E_FILE_OK);
    EXPECT_EQ(xml(), before);
    EXPECT_EQ(file.setParamFiles({ files[2] }), E_FILE_OK);
    EXPECT_EQ(file.paramFiles(), files.mid(2));
}

TEST_F(DeviceConfiguration, KeepsTheActiveFpgaFileFirst)
{
    file.createNewDocument();
    EXPECT_EQ(file.setFpgaFiles({ "a", "", "b" }), E_FILE_OK);
    EXPECT_EQ(file.appendFpgaFile("/tmp/Logic.BIN"), E_FILE_OK);
    EXPECT_EQ(file.appendFpgaFile("logic.bin"), E_FILE_FAILED);
    EXPECT_EQ(file.removeFpgaFile("logic.bin"), E_FILE_FAILED);
    EXPECT_EQ(file.setActiveFpgaFile("Logic.BIN"), E_FILE_OK);
    EXPECT_EQ(file.setActiveFpgaFile("/x/d"), E_FILE_OK);
    EXPECT_EQ(file.fpgaFiles().join(' '), "d Logic.BIN b a");
    EXPECT_EQ(file.removeFpgaFile("/y/d"), E_FILE_OK);
    EXPECT_EQ(file.activeFpgaFile(), "Logic.BIN");
}

TEST_F(DeviceConfiguration, ChangesSingleItemsInPlace)
{
    const CFileElement a = fileNamed("a");
    const CFileElement b = fileNamed("b");
    file.createNewDocument();
    EXPECT_EQ(file.setOdictFile(a), E_FILE_FAILED);
    EXPECT_EQ(file.appendAdditionalFile(a), E_FILE_FAILED);
    file.setOptionBHardwareId(18); // makes the "Config" that the two need
    for (const CFileElement& each : { a, b }) {
        EXPECT_EQ(file.setOdictFile(each), E_FILE_OK);
        EXPECT_EQ(file.setEtherCatMasterFile(each), E_FILE_OK);
        EXPECT_EQ(file.appendAdditionalFile(each), E_FILE_OK);
    }
    file.setFaultTextFile(a);
    EXPECT_TRUE(file.odictFile() == b && file.etherCatMasterFile() == b && file.faultTextFile() == a);
    EXPECT_TRUE(file.optionAHardwareId() == 0 && file.optionBHardwareId() == 18);

    EXPECT_EQ(file.appendAdditionalFile(fileNamed("a", "another comment")), E_FILE_FAILED);
    EXPECT_EQ(file.removeAdditionalFile(fileNamed("a", "another comment")), E_FILE_OK);
    EXPECT_EQ(file.removeAdditionalFile(a), E_FILE_FAILED);
    file.insertFileElement(b, file.findFilesElement({}));
    file.insertFileElement(a, file.findFilesElement({}));
    EXPECT_EQ(file.additionalFiles(), QList<CFileElement>({ b, a }));

    EXPECT_EQ(file.setPlugins({ pluginNamed("x"), pluginNamed("y") }), E_FILE_OK);
    EXPECT_EQ(file.setPlugins({ pluginNamed("z"), pluginNamed("Z") }), E_FILE_FAILED);
    file.insertPluginElement(pluginNamed("Y", -3), file.findPluginsElement({}));
    EXPECT_EQ(file.plugins(), QList<CPluginElement>({ pluginNamed("x"), pluginNamed("Y", -3) }));
}
