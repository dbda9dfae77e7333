// The simple reader: what it does with each access right, and to its two files.
#include "ICSimpleParamReader.h"
#include "ParameterTest.h"

using namespace NParamDef;

namespace {

using TReader = std::unique_ptr<ICSimpleParamReader>;

struct SimpleReader : ParameterTest {
    SimpleReader()
    {
        writeFile(cDefPath, definitionFile("<Param><Name>big</Name><Type>i32</Type><MinVal>300</MinVal></Param>"
                                           "<Param><Name>unset</Name><Type>str</Type></Param>"));
        writeFile(cValuePath, valueFile(section("A", group("G", param("big", "300")))));
    }

    TReader open(EAccessRight right, const QString& path = cValuePath,
                 decltype(&ICSimpleParamReader::create) create = ICSimpleParamReader::createSingle)
    {
        TReader reader(create(Nz7eGlobal::E_PARAM_PARAMETERS, "A", right, nullptr, cVersion, cVersion));
        isLoaded = reader->load(path, problems);
        return reader;
    }
    QString told() { return std::exchange(problems, {}); }

    bool isLoaded = false;
    QString problems;
};

template<typename Number>
void expectToCreateAndFind(ICSimpleParamReader& reader, const char* type)
{
    constexpr Number cMin = std::numeric_limits<Number>::min();
    constexpr Number cMax = std::numeric_limits<Number>::max();
    QString problems;
    Number value = 1;
    CParamDefItem* definition = nullptr;
    ASSERT_TRUE(reader.getParam(8, type, "Numbers", value, cMax, problems, 0, &definition)) << type;
    EXPECT_EQ(value, cMax);
    EXPECT_EQ(definition->typeStr(), type);
    EXPECT_EQ(definition->defVal(), CParamVal(cMax));
    EXPECT_EQ(definition->minVal(), CParamVal(cMin));
    EXPECT_EQ(definition->maxVal(), CParamVal(cMax));

    EXPECT_TRUE(reader.setParam(8, type, cMin, problems));
    EXPECT_TRUE(reader.getParam(8, type, value, problems));
    EXPECT_EQ(value, cMin);
    EXPECT_EQ(problems, "");
}

} // namespace

TEST_F(SimpleReader, CreatesWhatIsMissingForEveryIntegerType)
{
    const TReader reader = open(E_ACCESS_FULL);
    expectToCreateAndFind<u8>(*reader, "u8");
    expectToCreateAndFind<u16>(*reader, "u16");
    expectToCreateAndFind<u32>(*reader, "u32");
    expectToCreateAndFind<u64>(*reader, "u64");
    expectToCreateAndFind<i8>(*reader, "i8");
    expectToCreateAndFind<i16>(*reader, "i16");
    expectToCreateAndFind<i32>(*reader, "i32");
    expectToCreateAndFind<i64>(*reader, "i64");
}

TEST_F(SimpleReader, WritesANewPairWhenItEndsAndLeavesItAloneTheNextTime)
{
    const auto readAll = [&](ICSimpleParamReader& reader, double defaultGain) {
        double gain = 0;
        QString label;
        EXPECT_TRUE(reader.getParam(1, "Gain", "Loop/Speed", gain, defaultGain, problems, 5, nullptr));
        EXPECT_TRUE(reader.getParam(1, "Label", "", label, QString(""), problems, 6, nullptr));
        return gain;
    };
    {
        const TReader reader = open(E_ACCESS_FULL, "/tmp/new/motor.old.7param");
        EXPECT_TRUE(isLoaded);
        EXPECT_EQ(told().count("File does not exist.\n"), 2);
        reader->setMetaData("me", "");
        readAll(*reader, 0.5);
    }
    EXPECT_EQ(QDir("/tmp/new").entryList(QDir::Files), QStringList({ "motor.old.7param", "motor.old.7pdef" }));

    const TReader reader = open(E_ACCESS_FULL, "/tmp/new/motor.old.7pdef");
    EXPECT_EQ(readAll(*reader, 9), 0.5);
    EXPECT_EQ(told(), "");
    EXPECT_FALSE(reader->changed());
    EXPECT_EQ(reader->nameById(5), "Gain");
    EXPECT_TRUE(reader->paramDef("Gain").minVal().isNull());

    reader->setMetaData("another", "");
    reader->setSubDevName(1, "X");
    EXPECT_TRUE(reader->closeFiles(true));
    EXPECT_EQ(reader->paramFileName(), "");
    EXPECT_TRUE(reader->load("/tmp/new/motor.old.7pdef", "/tmp/new/motor.old.7param", problems));
    EXPECT_EQ(reader->subDevName(1) + reader->parameterFile()->author() + reader->parameterFile()->defAuthor(),
              "Xmeme");
}

TEST_F(SimpleReader, ReplacesAValueThatDoesNotFitOnlyWithTheRightToWrite)
{
    for (const EAccessRight right : { E_ACCESS_READ_ONLY, E_ACCESS_READ_WRITE, E_ACCESS_FULL }) {
        const TReader reader = open(right);
        u8 value = 1;
        EXPECT_FALSE(reader->getParam(8, "big", value, problems));
        EXPECT_EQ(value, 1);
        const QString complaint =
            "Error while reading parameter \"big\" on subdevice 8 : Value \"300\" is not an u8 value.";
        EXPECT_EQ(told(), complaint + "\n");

        EXPECT_EQ(reader->getParam(8, "big", "", value, u8 { 65 }, problems, 0, nullptr), right != E_ACCESS_READ_ONLY);
        EXPECT_EQ(value, 65);
        EXPECT_EQ(told(), complaint + " Default Value 65 is taken.\n");
        EXPECT_EQ(reader->parameterFile()->paramValue("big", 8), CParamVal(right ? "0x41" : "300"));
        EXPECT_TRUE(reader->paramDef("big").maxVal().isEmpty()) << "255 would lie below the minimum";
        EXPECT_TRUE(reader->closeFiles(false));
    }
}

TEST_F(SimpleReader, CreatesAndDeletesNothingWithoutFullAccess)
{
    const TReader reader = open(E_ACCESS_READ_WRITE);
    int number = 1;
    QString text;
    CParamDefItem* definition = reader->paramDefPtr("big");
    EXPECT_FALSE(reader->getParam(8, "none", "", number, 2, problems, 0, &definition));
    EXPECT_FALSE(reader->getParam(8, "unset", "", text, QString("default"), problems, 0, nullptr));
    EXPECT_FALSE(reader->getParam(8, "unset", text, problems));
    EXPECT_TRUE(number == 1 && text == "default" && !definition);
    EXPECT_FALSE(reader->deleteGroup(8, "G", problems));
    EXPECT_FALSE(reader->deleteParam(8, "big", "G", problems));
    EXPECT_FALSE(reader->selectHardwareId("B"));
    reader->setAccessRights(E_ACCESS_READ_ONLY);
    EXPECT_FALSE(reader->setParam(8, "big", 1, problems));
    reader->setSubDevType(8, E_SUBDEV_DRIVE);

    EXPECT_FALSE(reader->changed());
    EXPECT_EQ(
        told(),
        "There is no parameter defined with name none.\n"
        "Error : Parameter \"unset\" does nor exist on subdevice 8.\n"
        "Error : Parameter \"unset\" does not exist on subdevice 8.\n"
        "Error : Cannot delete Group \"G\" on sub device 8 because the file is write protected !\n"
        "Error : Cannot delete parameter \"G/big\" on sub device 8 because the file is write protected !\n"
        "Error : Cannot change the value of parameter \"big\" on sub device 8 because the file is write protected !\n");
}

TEST_F(SimpleReader, SaysThatSomethingIsDeletedOnlyWhenItIsGone)
{
    const TReader reader = open(E_ACCESS_FULL);
    EXPECT_FALSE(reader->deleteGroup(8, "", problems));
    EXPECT_TRUE(reader->containsVal("big", 8));
    EXPECT_TRUE(reader->deleteParam(8, "big", "G", problems));
    EXPECT_FALSE(reader->containsVal("big", 8));
    EXPECT_TRUE(reader->deleteParam(8, "big", "G", problems));
    EXPECT_TRUE(reader->deleteGroup(8, "G", problems));
    EXPECT_TRUE(reader->deleteGroup(8, "G", problems));
    EXPECT_EQ(told(),
              "SubDevice 8 : Node \"rootGroup\" is the root node and cannot be deleted!\n"
              "Warning : Cannot delete parameter \"G/big\" on sub device 8 because the parameter does not exist !\n"
              "Warning : Cannot delete Group \"G\" on sub device 8 because the group does not exist !\n");
}

TEST_F(SimpleReader, KeepsValuesThatItNeverGotToRead)
{
    const QByteArray values = readFile(cValuePath);
    QFile::remove(cDefPath);
    const TReader reader = open(E_ACCESS_READ_WRITE);
    EXPECT_FALSE(isLoaded);

    reader->setAccessRights(E_ACCESS_FULL);
    int value = 0;
    reader->getParam(8, "big", "G", value, 1, problems, 0, nullptr);
    EXPECT_TRUE(reader->saveFiles());
    EXPECT_EQ(contentsSetAside(cValuePath), QByteArrayList { values });
}

TEST_F(SimpleReader, FindsItsValuesAgainWhenTheDefinitionsWereGivenTheSameName)
{
    const QByteArray definitions = readFile(cDefPath);
    writeFile("/tmp/definitions/axis1.5", definitions); // both once shared one file, which held the one or the other
    writeFile("/tmp/values/axis1.5", valueFile(section("A", param("MaxSpeed", "4000"))));
    ASSERT_TRUE(QDir::setCurrent("/tmp/values"));
    const struct {
        QString definitions, values;
        int expected;
    } cases[] = {
        { "/tmp/new/axis1.5", "/tmp/new/axis1.5", 3000 },
        { "/tmp/definitions/axis1.5", "/tmp/definitions/axis1.5", 3000 },
        { "/tmp/values/axis1.5", "/tmp/values/axis1.5", 4000 },
        { "axis1.6", "./axis1.6", 3000 },
        { "/tmp/values/axis1.7", "axis1.7", 3000 },
        { "axis1.8", "../values//axis1.8", 3000 },
    };
    for (const auto& [definitionPath, valuePath, expected] : cases) {
        for (const int defaultSpeed : { 3000, 1, 1 }) {
            const TReader reader(ICSimpleParamReader::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, "A", E_ACCESS_FULL,
                                                                   nullptr, cVersion, cVersion));
            EXPECT_TRUE(reader->load(definitionPath, valuePath, problems));
            int speed = 0;
            EXPECT_TRUE(reader->getParam(8, "MaxSpeed", "", speed, defaultSpeed, problems, 0, nullptr));
            EXPECT_EQ(speed, expected) << valuePath << told();
        }
    }
    EXPECT_EQ(contentsSetAside("/tmp/definitions/axis1.5"), QByteArrayList { definitions });
}

TEST_F(SimpleReader, AddsATextWithoutADefaultOnceAndDeletesItForGood)
{
    {
        const TReader reader = open(E_ACCESS_FULL);
        QString label;
        for (int i = 0; i < 2; ++i)
            EXPECT_TRUE(reader->getParam(8, "Label", "Texts", label, QString(), problems, 0, nullptr));
        EXPECT_EQ(reader->parameterFile()->existingSubGroup("Texts", 8)->childCnt(), 1);
        EXPECT_TRUE(reader->deleteParam(8, "Label", "Texts", problems));
    }
    EXPECT_FALSE(open(E_ACCESS_READ_ONLY)->containsVal("Label", 8));
}

TEST_F(SimpleReader, FindsItsValuesAgainWhenItsHardwareIdIsPadded)
{
    for (const int defaultSpeed : { 3000, 1 }) {
        const TReader reader(ICSimpleParamReader::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, "A7  ", E_ACCESS_FULL,
                                                               nullptr, cVersion, cVersion));
        reader->load("/tmp/padded", problems);
        int speed = 0;
        EXPECT_TRUE(reader->getParam(8, "MaxSpeed", "", speed, defaultSpeed, problems, 0, nullptr));
        EXPECT_EQ(speed, 3000) << problems;
    }
}

TEST_F(SimpleReader, AddsOneMoreMotorToThoseOfTheFileAndTellsThatItWasMissing)
{
    writeFile(cValuePath, readFile(cValuePath).replace("<Data", "<Head><Author>me</Author></Head><Data"));
    const auto readBig = [&](const char* motor, EAccessRight right, int defaultValue) {
        const TReader reader(ICSimpleParamReader::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, motor, right, nullptr,
                                                               cVersion, cVersion));
        reader->setMetaData("somebody else", "");
        reader->load(cValuePath, problems);
        EXPECT_EQ(reader->parameterFile()->author(), right == E_ACCESS_READ_WRITE ? "" : "me");
        int value = 0;
        reader->getParam(8, "big", "G", value, defaultValue, problems, 0, nullptr);
        return value;
    };
    readBig("B", E_ACCESS_READ_WRITE, 7);
    const QString missing = "File \"" + cValuePath + "\" load error: There is no matching hardware id for 'B'.\n";
    EXPECT_EQ(told().left(missing.size()), missing) << "only full access adds one";

    EXPECT_EQ(readBig("B", E_ACCESS_FULL, 500), 500);
    EXPECT_EQ(told(), missing);
    EXPECT_EQ(contentsSetAside(cValuePath), QByteArrayList());
    EXPECT_EQ(readBig("A", E_ACCESS_READ_ONLY, 7), 300);
    EXPECT_EQ(readBig("B", E_ACCESS_READ_ONLY, 7), 500);
    EXPECT_EQ(told(), "");
}

TEST_F(SimpleReader, GoesBackToItsOwnMotorWhenItsFilesAreClosed)
{
    writeFile(cValuePath, valueFile(section("A", param("big", "300")) + section("B", param("big", "400"))));
    writeFile("/tmp/other.7param", valueFile(section("C", param("big", "500"))));
    writeFile("/tmp/other.7pdef", readFile(cDefPath));
    const struct {
        const char* motor;
        int values[2];
    } cases[] = { { "B", { 400, 400 } }, { "", { 300, 500 } } };
    for (const auto& c : cases) {
        const TReader reader(ICSimpleParamReader::createSingle(Nz7eGlobal::E_PARAM_PARAMETERS, c.motor,
                                                               E_ACCESS_READ_ONLY, nullptr, cVersion, cVersion));
        for (const int expected : c.values) {
            const bool isOther = expected == 500;
            ASSERT_TRUE(reader->load(isOther ? "/tmp/other.7param" : cValuePath, problems)) << told();
            int value = 0;
            EXPECT_TRUE(reader->getParam(8, "big", value, problems));
            EXPECT_EQ(value, expected) << "motor '" << c.motor << "'";
            reader->selectHardwareId("A");
            reader->closeFiles(false);
        }
    }
}

TEST_F(SimpleReader, SeesTheValuesOfOtherReadersUnlessItIsSingle)
{
    const TReader owner = open(E_ACCESS_READ_ONLY, cValuePath, ICSimpleParamReader::create);
    const TReader other = open(E_ACCESS_READ_ONLY, "/tmp/none", ICSimpleParamReader::create);
    int value = 0;
    EXPECT_TRUE(other->getParam(8, "big", value, problems));
    EXPECT_EQ(value, 300);
    EXPECT_FALSE(other->getParam(8, "big", "", value, 1, problems, 0, nullptr));
    EXPECT_FALSE(open(E_ACCESS_READ_ONLY, "/tmp/none")->containsDef("big"));
}

namespace {

// Older than all that Qt and the library make at their first use.
struct SHost {
    ~SHost()
    {
        QString problems;
        if (reader)
            TReader(ICSimpleParamReader::create(Nz7eGlobal::E_PARAM_PARAMETERS, "A", E_ACCESS_FULL, nullptr, cVersion,
                                                cVersion))
                ->load(cValuePath, problems);
    }
    TReader reader;
} host;

using SimpleReaderDeathTest = SimpleReader;

} // namespace

TEST_F(SimpleReaderDeathTest, InAGlobalSavesWhenTheProgramEnds)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe"; // starts this program anew
    const auto run = [&] {
        open(E_ACCESS_READ_ONLY, cValuePath, ICSimpleParamReader::create);
        host.reader = open(E_ACCESS_FULL, "/tmp/new");
        int value = 0;
        host.reader->getParam(8, "speed", "G", value, 42, problems, 0, nullptr);
        std::exit(QDate::currentDate().toString(Qt::ISODate).isEmpty()); // as any host, it has used the calendar
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(0), "");
    int value = 0;
    EXPECT_TRUE(open(E_ACCESS_READ_ONLY, "/tmp/new")->getParam(8, "speed", value, problems)) << problems;
    EXPECT_EQ(value, 42);
    const TFile saved = single();
    saved->loadParamFile("/tmp/new.7param", "", cVersion);
    EXPECT_TRUE(saved->date().isValid());
}
