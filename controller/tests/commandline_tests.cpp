// The options of the controller, and where it has its name from.
#include "Arguments.h"
#include "FullDisk.h"
#include "TestFiles.h"
#include "commandline.h"
#include "program.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include <string>
#include <vector>

namespace {

const QString cSettings = "/QUILLON/conf/settings.7conf";

const NCmdLine::tsCmdLine& read(std::vector<std::string> options)
{
    Arguments arguments(std::move(options));
    u32 result = 0;
    EXPECT_FALSE(executeCommandLine(arguments.argc(), arguments.argv(), result));
    return NCmdLine::sCmdLine;
}

void writeSettings(const char* text)
{
    QDir().mkpath("/QUILLON/conf");
    QFile file(cSettings);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(text);
}

} // namespace

TEST(CommandLine, ReadsNumbersAsTheyAreWritten)
{
    const struct {
        const char* text;
        u64 level;
    } levels[] = { { "0x13", 0x13 }, { "017", 15 }, { "19", 19 }, { "-1", ~0ull }, { "0xFFFFFFFFFFFFFFFF", ~0ull },
                   { "all", 0 } };
    for (const auto& level : levels)
        EXPECT_EQ(read({ "-d", level.text }).DebugLevel, level.level) << level.text;
    EXPECT_EQ(read({ "-m", "258" }).ApplicationSelection, 2);
    EXPECT_EQ(read({ "-q", "0x305" }).InterruptNumber, 0) << "decimal only";
    EXPECT_EQ(read({ "-id", "4294967298" }).SerialNumber, 2u);
}

TEST(CommandLine, TakesTheLastWordAndTheNextArgument)
{
    EXPECT_TRUE(read({}).bVX2);
    EXPECT_FALSE(read({ "-novx2" }).bVX2);
    EXPECT_TRUE(read({ "-novx2", "-vx2" }).bVX2);
    EXPECT_STREQ(read({ "-p" }).ParameterFile, "user.xml") << "without a value the option doesn't count";
    EXPECT_EQ(std::string(read({ "-f", std::string(100, 'p') }).ProjectName), std::string(63, 'p'));

    read({ "-p", "-l", "x" });
    EXPECT_STREQ(NCmdLine::sCmdLine.ParameterFile, "-l");
    EXPECT_STREQ(NCmdLine::sCmdLine.LogFile, "x");

    read({ "-pq2", "?", "-ec" });
    EXPECT_TRUE(NCmdLine::sCmdLine.bPQ2);
    EXPECT_FALSE(NCmdLine::sCmdLine.bEthercatMaster) << "nothing is read after the question";
}

TEST(CommandLine, FindsTheNameOfTheMachine)
{
    EXPECT_EQ(read({}).MachineName, "PQ2_");
    EXPECT_EQ(read({}).MachineName, "PQ2_") << "from the settings that the first start has made";
    writeSettings("<Zor7DeviceSettings version=\"1.0\"><Device><Name>Press 3</Name></Device></Zor7DeviceSettings>");
    EXPECT_EQ(read({}).MachineName, "Press 3");
}

TEST(CommandLine, KeepsSettingsThatItCannotRead)
{
    const char* text = "<Zor7DeviceSettings version=\"1.0\"><Device><Name>Press 3</Device>";
    writeSettings(text);
    {
        const FullDisk disk;
        EXPECT_EQ(read({}).MachineName, "PQ2_");
    }
    EXPECT_EQ(contentOf(cSettings), text);
    EXPECT_EQ(read({}).MachineName, "PQ2_");
    EXPECT_EQ(contentsSetAside(cSettings), QByteArrayList({ text }));
}
