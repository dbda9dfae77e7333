// Telling the type of a file, and reading the names of motors.
#include <QSemaphore>

#include <thread>

#include "CDeviceElement.h"
#include "CParameterFileHelper.h"
#include "ParameterTest.h"
#include "TestApplication.h"

using namespace Nz7eGlobal;
using Helper = CParameterFileHelper;

namespace {

struct MotorNames : ParameterTest {
    MotorNames()
    {
        saveMotors("first", { "M1", "M2" });
        saveMotors("second", { "M2", "M3" });
        QObject::connect(&helper, qOverload<QMap<QString, CParamFileElement>>(&Helper::readMotorNamesFinisched),
                         [this](const QMap<QString, CParamFileElement>& motors) {
                             for (const QString& motor : motors.keys())
                                 heard += motor + ":" + motors[motor].projectPath() + motors[motor].comment();
                         });
        QObject::connect(&helper, qOverload<>(&Helper::readMotorNamesFinisched), [this] { heard += "end"; });
    }

    void saveMotors(const QString& name, const QStringList& motors)
    {
        const TFile file(ICParameterFile::createSingle(E_PARAM_MOTOR_PARAMS, board.log()));
        for (const QString& motor : motors) {
            file->addHardwareId(motor);
            file->rootGroup(0);
        }
        file->setMetaData("", name);
        file->saveParamFile("/tmp/" + name + ".7param", "", cVersion);
    }

    static CDeviceElement deviceWith(const QStringList& files)
    {
        CDeviceElement device;
        for (const QString& name : files)
            device.addParameterFile(name, E_PARAM_MOTOR_PARAMS);
        return device;
    }

    TestApplication application;
    Helper helper { board.log(), nullptr };
    QStringList heard;
};

} // namespace

TEST(FileTypes, AreToldByTheRootInTheFirstThreeLines)
{
    const std::pair<QByteArray, EParamFileType> cases[] = {
        { "<C_COMPENSATION_FORMAT>", E_PARAM_COMPENSATION },
        { "\r\n\r\n<Zor7TypePlateData/>", E_PARAM_TYPE_PLATE },
        { "\n\n\n<Zor7Parameters>", E_PARAM_UNDEFINED },
        { " <Zor7Parameters>", E_PARAM_UNDEFINED },
        { "<C_OTHER>\n<Zor7Parameters>", E_PARAM_UNDEFINED },
        { definitionFile(""), E_PARAM_UNDEFINED },
        { "", E_PARAM_UNDEFINED },
    };
    for (const auto& [content, type] : cases)
        EXPECT_EQ(Helper::detectFileType(content), type) << content.data();
    EXPECT_EQ(Helper::detectFileType(QString("/tmp/none")), E_PARAM_UNDEFINED);
    EXPECT_EQ(Helper::initFileTypeStrHash().size(), 12);
}

TEST(FileTypes, AreRecognisedInWhatWasSavedAsThem)
{
    for (int number = E_PARAM_PARAMETERS; number <= E_PARAM_OPTION_MODULE_DATABASE; ++number) {
        const TFile file(ICParameterFile::createSingle(EParamFileType(number), nullptr));
        file->rootGroup(0);
        file->setMetaData("", "Jürgen's");
        ASSERT_TRUE(file->saveParamFile(cValuePath, "", cVersion));
        EXPECT_EQ(Helper::detectFileType(cValuePath), number);
        EXPECT_EQ(Helper::detectFileType(readFile(cValuePath)), number);
    }
    EXPECT_EQ(Helper::comment(readFile(cValuePath)), "Jürgen's");
    EXPECT_EQ(Helper::comment(readFile(cValuePath).chopped(10)), "");
}

TEST_F(MotorNames, AreReadAtOnceAndTheLastFileCounts)
{
    EXPECT_EQ(helper.readMotorNames(QString("/tmp/first.7pdef")), QStringList({ "M1", "M2" }));
    QList<CParamFileElement> files = deviceWith({ "first", "missing", "second" }).parameterFiles();
    for (CParamFileElement& file : files)
        file.setProjectPath("/tmp");
    EXPECT_EQ(Helper::readMotorNames(files, board.log()),
              (QMap<QString, QString> {
                  { "M1", "/tmp/first.7param" }, { "M2", "/tmp/second.7param" }, { "M3", "/tmp/second.7param" } }));
}

TEST_F(MotorNames, ComeFromTheThreadForEachRequestInTurn)
{
    EXPECT_FALSE(helper.startReadMotorNames(CDeviceElement(), "/tmp"));
    EXPECT_FALSE(helper.startReadMotorNames(deviceWith({ "first" }), ""));
    EXPECT_FALSE(helper.startReadMotorNames({}));

    QSemaphore mayGoOn; // holds the thread where it complains about the missing file
    CMessageBoardHelper::setObserver([&](const QString&) { mayGoOn.acquire(); });
    EXPECT_TRUE(helper.startReadMotorNames(deviceWith({ "missing", "first" }), "/tmp"));
    EXPECT_FALSE(helper.startReadMotorNames(deviceWith({ "second" }), "/tmp"));
    mayGoOn.release();

    // As soon as it can, and before the first result has come through the event loop.
    while (!helper.startReadMotorNames(deviceWith({ "second" }), "/tmp"))
        std::this_thread::yield();
    ASSERT_TRUE(soon([&] { return heard.count("end") >= 2; }));
    EXPECT_EQ(heard.join(' '), "M1:/tmp/first M2:/tmp/first end M2:/tmp/second M3:/tmp/second end");
    EXPECT_EQ(helper.motorNames().keys(), QStringList({ "M2", "M3" }));
}
