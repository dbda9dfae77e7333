// Settings files: typed values in nested groups.
#include "ICXmlSettings.h"

#include <QDateTime>
#include <QDir>
#include <QDomDocument>
#include <QFileInfo>

#include <memory>

#include "FullDisk.h"
#include "TestFiles.h"

namespace {

const QString cPath = "/tmp/parameter.xml";

std::unique_ptr<ICXmlSettings> openFile(const QString& fileName = cPath)
{
    return std::unique_ptr<ICXmlSettings>(ICXmlSettings::createXmlSettings(fileName, "1.0"));
}

std::unique_ptr<ICXmlSettings> withContent(const QByteArray& content)
{
    return std::unique_ptr<ICXmlSettings>(ICXmlSettings::createXmlSettings(
        "<C_SETTINGS_FORMAT Version='1.0'>" + content + "</C_SETTINGS_FORMAT>", "1.0"));
}

template<typename T>
T valueOf(ICXmlSettings& settings, const QString& group, const QString& key, T defaultValue)
{
    settings.getValue(group, key, defaultValue);
    return defaultValue;
}

} // namespace

TEST(XmlSettings, StoresEachTypeInItsTextFormAndFindsItAgain)
{
    const auto settings = openFile("");
    const auto stored = [&](auto value, auto... flags) {
        EXPECT_TRUE(settings->setValue("G", "V", value, false, flags...));
        decltype(value) read {};
        EXPECT_TRUE(settings->getValue("G", "V", read));
        EXPECT_EQ(read, value);
        QByteArray bytes;
        EXPECT_TRUE(settings->saveFileToBuffer(bytes));
        QDomDocument document;
        EXPECT_TRUE(document.setContent(bytes));
        const QDomElement element = document.documentElement().firstChildElement("G").firstChildElement();
        EXPECT_TRUE(element.nextSibling().isNull()) << "a new type replaces the value";
        return element.attribute("Type") + " " + element.text();
    };
    EXPECT_EQ(stored(u8(255), true), "UINT8 0x000000ff");
    EXPECT_EQ(stored(u16(26), true), "UINT16 0x0000001a");
    EXPECT_EQ(stored(u32(26), false), "UINT32 26");
    EXPECT_EQ(stored(u64(0x123), true), "UINT64 0x0000000000000123");
    EXPECT_EQ(stored(i8(-128)), "INT8 -128");
    EXPECT_EQ(stored(i16(-1)), "INT16 -1");
    EXPECT_EQ(stored(i32(-1)), "INT32 -1");
    EXPECT_EQ(stored(i64(-1)), "INT64 -1");
    EXPECT_EQ(stored(0.1), "REAL64 0.1");
    EXPECT_EQ(stored(true), "BOOLEAN TRUE");
    EXPECT_EQ(stored(false), "BOOLEAN FALSE");
    EXPECT_EQ(stored(QString("100 % <ä€>")), "STRING 100 % <ä€>");
}

TEST(XmlSettings, FindsAValueOnlyUnderItsTypeOrWithoutOne)
{
    const auto settings = withContent("<N Type='UINT64'>5</N> <N Type='UINT32'>012</N> <Free>0x10</Free>"
                                      "<Bad Type='INT32'>abc</Bad> <Word Type='BOOLEAN'>yes</Word>"
                                      "<Group><N/></Group>");
    EXPECT_EQ(valueOf(*settings, "", "N", u32(0)), 10u);
    EXPECT_EQ(valueOf(*settings, "", "N", u64(0)), 5u);
    EXPECT_EQ(valueOf(*settings, "", "N", i32(-7)), -7);
    EXPECT_EQ(valueOf(*settings, "", "Free", i32(-7)), 16);
    EXPECT_EQ(valueOf(*settings, "", "Free", QString()), "0x10");
    EXPECT_EQ(valueOf(*settings, "", "Bad", i32(-7)), -7);
    EXPECT_EQ(valueOf(*settings, "", "Word", true), true);
    for (const char* key : { "Group", "", "Missing" })
        EXPECT_EQ(valueOf(*settings, "", key, QString("default")), "default") << key;
}

TEST(XmlSettings, TellsOfAMistypedNumber)
{
    writeFile(cPath, "<C_SETTINGS_FORMAT Version='1.0'><X><V_MAX Type='REAL64'>0,05</V_MAX></X></C_SETTINGS_FORMAT>");
    const auto settings = openFile();
    testing::internal::CaptureStderr();
    EXPECT_EQ(valueOf(*settings, "X", "Missing", 1.0), 1.0);
    EXPECT_EQ(valueOf(*settings, "X", "V_MAX", 1.0), 1.0);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "[z7eXml] File \"/tmp/parameter.xml\": \"0,05\" is no value for X/V_MAX and is not used.\n");
}

TEST(XmlSettings, NestsGroups)
{
    const auto settings = openFile("");
    EXPECT_TRUE(settings->setValue("A/B", "Key", 1, false));
    EXPECT_TRUE(settings->setValue("A", "B", 2, false)); // a value beside the group of the same name
    EXPECT_TRUE(settings->setValue("", "A", 3, false));
    EXPECT_EQ(valueOf(*settings, "A\\B", "Key", 0), 1);
    EXPECT_EQ(valueOf(*settings, "/A/", "B", 0), 2);
    EXPECT_EQ(valueOf(*settings, "", "A", 0), 3);
    EXPECT_EQ(valueOf(*settings, "B", "Key", 0), 0);
}

TEST(XmlSettings, NoLongerTakesAnEmptyElementForAGroupOnceItHoldsAValue)
{
    const auto settings = withContent("<A/>");
    EXPECT_EQ(valueOf(*settings, "A", "Key", 0), 0);
    EXPECT_TRUE(settings->setValue("", "A", 1, false));
    EXPECT_TRUE(settings->setValue("A", "Key", 2, false));
    EXPECT_EQ(valueOf(*settings, "", "A", 0), 1);
    EXPECT_EQ(valueOf(*settings, "/A", "Key", 0), 2);
}

TEST(XmlSettings, KeepsCommentAndUnitOfAValue)
{
    const auto settings = openFile("");
    EXPECT_TRUE(settings->setValue("", "Cycle", 0.5, "how often", "ms", false));
    EXPECT_TRUE(settings->setValue("", "Cycle", 1.5, false));
    QByteArray bytes;
    EXPECT_TRUE(settings->saveFileToBuffer(bytes));
    QDomDocument document;
    ASSERT_TRUE(document.setContent(bytes));
    const QDomElement element = document.documentElement().firstChildElement("Cycle");
    EXPECT_EQ(element.text(), "1.5");
    EXPECT_EQ(element.attribute("comment"), "how often");
    EXPECT_EQ(element.attribute("unit"), "ms");
}

TEST(XmlSettings, CutsTextsToTheBufferAndEndsThem)
{
    const auto settings = withContent("<Name Type='STRING'>Quillon</Name>");
    char text[5] = { 'x', 'x', 'x', 'x', 'x' };
    EXPECT_FALSE(settings->getValue("", "Missing", text, 5));
    EXPECT_STREQ(text, "xxxx");
    EXPECT_TRUE(settings->getValue("", "Name", text, 5));
    EXPECT_STREQ(text, "Quil");
    unsigned short wide[5];
    EXPECT_TRUE(settings->getValue("", "Name", wide, 5));
    EXPECT_EQ(QString::fromUtf16(wide), "Quil");
    EXPECT_TRUE(settings->setValue("", "Name", wide, false));
    EXPECT_EQ(valueOf(*settings, "", "Name", QString()), "Quil");
}

TEST(XmlSettings, RefusesNamesThatWouldMakeTheFileUnreadable)
{
    const auto settings = openFile("");
    for (const char* name : { "", "two words", "1st", "a<b", "-a", "a\n", "a𐐀" }) {
        EXPECT_FALSE(settings->setValue("", name, 1, false)) << name;
        EXPECT_EQ(settings->setValue(name, "Key", 1, false), *name == 0) << name;
    }
}

TEST(XmlSettings, CreatesAMissingFileAtOnceAndWritesChangesWhenDeleted)
{
    auto settings = openFile("/tmp/new/parameter.xml");
    EXPECT_TRUE(QFileInfo::exists("/tmp/new/parameter.xml"));
    EXPECT_TRUE(settings->setValue("", "Port", 5, false));
    settings.reset();
    settings = openFile("/tmp/new/parameter.xml");
    EXPECT_EQ(valueOf(*settings, "", "Port", 0), 5);

    EXPECT_TRUE(settings->setValue("", "Port", 5, true));
    ASSERT_TRUE(QFile::remove("/tmp/new/parameter.xml"));
    settings.reset();
    EXPECT_FALSE(QFileInfo::exists("/tmp/new/parameter.xml")) << "nothing was changed, nothing is written";
}

// One typing error must not cost all parameters of a machine.
TEST(XmlSettings, RenamesAFileThatItCannotReadBeforeItWritesThere)
{
    const QByteArray contents[] = {
        "<C_SETTINGS_FORMAT Version='1.0'><Port Type='INT32'>5</Port>",
        "<C_SETTINGS_FORMAT Version='2.0'><Port Type='INT32'>5</Port></C_SETTINGS_FORMAT>",
        "<SETTINGS><Port Type='INT32'>5</Port></SETTINGS>",
        "",
    };
    for (const QByteArray& content : contents) {
        SCOPED_TRACE(content.constData());
        writeFile(cPath, content);
        testing::internal::CaptureStderr();
        auto settings = openFile();
        EXPECT_NE(testing::internal::GetCapturedStderr().find("Read file \"/tmp/parameter.xml\": "), std::string::npos);
        EXPECT_EQ(valueOf(*settings, "", "Port", 7), 7);
        settings.reset();
        EXPECT_EQ(readFile(cPath), content) << "reading changes nothing";

        settings = openFile();
        EXPECT_TRUE(settings->setValue("", "Port", 8, true));
        EXPECT_EQ(valueOf(*openFile(), "", "Port", 7), 8);
        const QStringList aside = QDir("/tmp").entryList({ "parameter.xml.unreadable-*" });
        ASSERT_EQ(aside.size(), 1);
        EXPECT_EQ(readFile("/tmp/" + aside[0]), content);
        QFile::remove("/tmp/" + aside[0]);
    }
}

// The controller keeps its parameter file open while it runs, and writes it when it ends.
TEST(XmlSettings, LeavesAFileAloneThatWasMendedWhileTheProgramRan)
{
    writeFile(cPath, "<C_SETTINGS_FORMAT><Port Type='INT32'>5</Port>");
    auto settings = openFile();
    EXPECT_TRUE(settings->setValue("", "Port", 7, false));

    writeFile(cPath, "<C_SETTINGS_FORMAT><Port Type='INT32'>5</Port></C_SETTINGS_FORMAT>");
    QFile mended(cPath);
    ASSERT_TRUE(mended.open(QIODevice::ReadWrite));
    ASSERT_TRUE(mended.setFileTime(QDateTime::currentDateTime().addSecs(60), QFileDevice::FileModificationTime));
    mended.close();

    EXPECT_FALSE(settings->setValue("", "Port", 8, true));
    settings.reset();
    EXPECT_EQ(valueOf(*openFile(), "", "Port", 0), 5);
}

TEST(XmlSettings, TellsThatAValueDidNotReachTheFile)
{
    auto settings = openFile();
    ASSERT_TRUE(settings->setValue("", "Port", 5, true));
    {
        FullDisk disk;
        EXPECT_FALSE(settings->setValue("", "Port", 6, true));
        EXPECT_FALSE(settings->saveFileAs("/tmp/other.xml"));
    }
    EXPECT_EQ(valueOf(*openFile(), "", "Port", 0), 5);
    settings.reset();
    EXPECT_EQ(valueOf(*openFile(), "", "Port", 0), 6) << "the value waits for the next chance, in its old file";
    EXPECT_FALSE(QFileInfo::exists("/tmp/other.xml"));
}

TEST(XmlSettings, BelongsToTheFileItWasSavedAs)
{
    auto settings = openFile("");
    EXPECT_FALSE(settings->saveFileAs(""));
    ASSERT_TRUE(settings->saveFileAs(cPath));
    EXPECT_TRUE(settings->setValue("", "Port", 5, false));
    settings.reset();
    EXPECT_EQ(valueOf(*openFile(), "", "Port", 0), 5);
}

namespace {
std::unique_ptr<ICXmlSettings> settingsOfTheHost; // older than all that Qt makes at its first use
}

TEST(XmlSettingsDeathTest, InAGlobalAreSavedWhenTheProgramEnds)
{
    testing::FLAGS_gtest_death_test_style = "threadsafe"; // starts this program anew
    const auto host = [] {
        writeFile(cPath, "<mistyped");
        settingsOfTheHost = openFile();
        settingsOfTheHost->setValue("Stage", "Name", QString("Maß"), false);
        std::exit(QDate::currentDate().toString("yyyy").isEmpty()); // as any host, it has used the calendar
    };
    EXPECT_EXIT(host(), testing::ExitedWithCode(0), "unreadable-[0-9]{8}-[0-9]{6}");
    EXPECT_EQ(valueOf(*openFile(), "Stage", "Name", QString()), "Maß");
}
