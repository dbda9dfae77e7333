// Typed access to parameter files.
#include "CParamFile.h"
#include "TestFiles.h"
#include "commandline.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QRegularExpression>

#include <cstring>
#include <limits>
#include <memory>

namespace {

constexpr char cFile[] = "/QUILLON/param/test.xml";
constexpr double cPositionFactor = 2.3283064365386964e-14; // mm of an internal unit

struct ParameterFile : testing::Test {
    std::unique_ptr<CParamFile> file;

    void SetUp() override
    {
        QDir().mkpath("/QUILLON/param");
        reopen();
    }
    void reopen()
    {
        file.reset();
        file = std::make_unique<CParamFile>();
        ASSERT_TRUE(file->openParamFile(true, "test.xml", false));
    }
    static QString text() { return QString::fromLatin1(readFile(cFile)); }
};

} // namespace

TEST_F(ParameterFile, CutsTheFractionOfScaledValues)
{
    const struct {
        double inFile, scale;
        i64 value;
    } cases[] = {
        { 1.5, 0.25, 6 },
        { 2.75, 0.5, 5 },
        { -3.7, 1.0, -3 },
        { -20.0, cPositionFactor, -858'993'459'199'999 },
        { 200.0, cPositionFactor, 8'589'934'591'999'999 },
        { 5.0, cPositionFactor, 214'748'364'799'999 },
        { 1e30, 1.0, std::numeric_limits<i64>::max() },
        { -1.0, 0.0, std::numeric_limits<i64>::min() },
        { 0.0, 0.0, 0 },
    };
    for (const auto& c : cases) {
        file->setValue("GROUP", "KEY", c.inFile, false, 1.0);
        i64 value = 1;
        EXPECT_TRUE(file->getValue("GROUP", "KEY", value, 7, true, c.scale, false));
        EXPECT_EQ(value, c.value) << c.inFile << " / " << c.scale;
    }
}

TEST_F(ParameterFile, CompletesItselfWithTheDefaults)
{
    u16 scaled = 0;
    u32 plain = 0;
    i64 position = 0;
    bool flag = false;
    u16 name[4] = { 'a', 'b', 0, 0 };
    const auto readAll = [&] {
        return file->getValue("A\\B", "SCALED", scaled, 7, true, 0.5, true)
               + file->getValue("A\\B", "PLAIN", plain, 1, false, 1.0, true)
               + file->getValue("A\\B", "POSITION", position, 4, "a comment", "mm", true, 0.25, true)
               + file->getValue("A\\B", "FLAG", flag, true, true) + file->getValue("A\\B", "NAME", name, name, 4, true);
    };
    EXPECT_EQ(readAll(), 0);
    for (int start = 1; start <= 2; ++start) {
        EXPECT_EQ(scaled, 7);
        EXPECT_EQ(plain, 1u);
        EXPECT_EQ(position, 4);
        EXPECT_TRUE(flag);
        EXPECT_EQ(QString::fromUtf16(name), "ab");

        reopen();
        scaled = 0, plain = 0, position = 0, flag = false, name[0] = 0;
        EXPECT_EQ(readAll(), 5);
    }
    EXPECT_TRUE(text().contains(">3.5<"));
    EXPECT_TRUE(text().contains(">0x00000001<"));
    EXPECT_TRUE(text().contains("a comment"));
}

TEST_F(ParameterFile, ReplacesAValueThatIsNoNumber)
{
    file->setValue("GROUP", "KEY", "many", 5);
    int value = 0;
    EXPECT_FALSE(file->getValue("GROUP", "KEY", value, 3, false, 1.0, true));
    EXPECT_EQ(value, 3);
    EXPECT_TRUE(file->getValue("GROUP", "KEY", value, 0, false, 1.0, true));
    EXPECT_EQ(value, 3);
}

TEST_F(ParameterFile, CutsTextsToTheirBuffer)
{
    char text[8];
    EXPECT_FALSE(file->getValue("GROUP", "KEY", text, "0123456789", 8, false));
    EXPECT_STREQ(text, "0123456");
    file->setValue("GROUP", "KEY", "abcdefghij", 0);
    EXPECT_TRUE(file->getValue("GROUP", "KEY", text, "", 8, false));
    EXPECT_STREQ(text, "abcdefg");
}

TEST_F(ParameterFile, GetsANewDateOnlyWhenSomethingWasWritten)
{
    file->setValue("", "DATE", "old", 0);
    file->setValue("GROUP", "KEY", i32 { 1 }, false, 1.0);
    reopen();
    const QRegularExpression date(R"(>\d\d\.\d\d\.\d{4} \d\d:\d\d:\d\d<)");
    EXPECT_TRUE(text().contains(date));

    const QString before = text().replace(date, ">marked<");
    QFile onDisk(cFile);
    ASSERT_TRUE(onDisk.open(QIODevice::WriteOnly));
    onDisk.write(before.toLatin1());
    onDisk.close();
    reopen();
    i32 value = 0;
    EXPECT_TRUE(file->getValue("GROUP", "KEY", value, 0, false, 1.0, true));
    file.reset();
    EXPECT_EQ(text(), before);
}

TEST(ParameterFolder, DependsOnTheProjectButNotForTheFilesOfTheUnit)
{
    const struct {
        const char* project;
        bool parameterFolder;
        const char *name, *path;
    } cases[] = {
        { "", true, "a.xml", "/QUILLON/param/a.xml" },
        { "", false, "a.xml", "/opt/QUILLON/etc/conf/a.xml" },
        { "p%2", true, "a.xml", "/QUILLON/configurations/p%2/param/a.xml" },
        { "p1", false, "a.xml", "/opt/QUILLON/configurations/p1/conf/a.xml" },
        { "p1", true, "eeprom.xml", "/QUILLON/param/eeprom.xml" },
        { "p1", false, "option.xml", "/opt/QUILLON/etc/conf/option.xml" },
    };
    for (const auto& c : cases) {
        std::strcpy(NCmdLine::sCmdLine.ProjectName, c.project);
        EXPECT_EQ(CParamFile::path(c.parameterFolder, c.name), c.path);
    }
}

TEST(ParameterFolder, ReadsNothingWithoutAFile)
{
    CParamFile file;
    int value = 5;
    char text[4] = "abc";
    EXPECT_FALSE(file.getValue("GROUP", "KEY", value, 1, false, 1.0, true));
    EXPECT_FALSE(file.getValue("GROUP", "KEY", text, "x", 4, true));
    EXPECT_FALSE(file.setValue("GROUP", "KEY", value, true, 1.0));
    EXPECT_EQ(value, 5);
    EXPECT_STREQ(text, "abc");
}
