// Include elements, seen through the reader of shared-memory layouts: which areas end up in the result.
#include <QDir>

#include <sys/stat.h>

#include "ConfigTest.h"
#include "TestLog.h"

namespace {

QByteArray layout(const QByteArray& content)
{
    return "<Zor7SharedMemoryConfig version='1.0'>" + content + "</Zor7SharedMemoryConfig>";
}

QByteArray area(const QByteArray& name)
{
    return "<SharedMemory id='" + name + "'/>";
}

class Include : public testing::Test
{
protected:
    QStringList areasIn(const QString& path)
    {
        const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createSharedMemoryConfig(mLog.get()));
        EXPECT_TRUE(reader->loadConfig(path)) << reader->lastErrorMessage();
        return reader->confData().value<NZor7Config::TSharedMemoryMap>().keys();
    }

    const TestLog mLog;
};

} // namespace

TEST_F(Include, LooksForEachFileBesideTheOneThatNamesIt)
{
    writeFile("/tmp/main.xml", layout("<Include>sub\\b.xml</Include>" + area("MAIN")));
    QDir().mkdir("/tmp/sub");
    writeFile("/tmp/sub/b.xml", layout("<Head><Author>b</Author></Head><Include>c.xml</Include>" + area("B")));
    writeFile("/tmp/sub/c.xml", layout(area("C1") + "text" + area("C2")));
    EXPECT_EQ(areasIn("/tmp/main.xml"), QStringList({ "B", "C1", "C2", "MAIN" }));
    EXPECT_EQ(mLog.lines(), QStringList());
}

TEST_F(Include, LeavesOutWhatCannotBeLoadedAndLogsWhy)
{
    struct SCase {
        const char* include;
        const char* log;
    };
    writeFile("/tmp/broken.xml", "<Zor7SharedMemoryConfig>");
    writeFile("/tmp/other.xml", "<Zor7DeviceListConfig/>");
    writeFile("/tmp/ring.xml", layout(area("RING") + "<Include>100%s.xml</Include>"));
    ASSERT_EQ(mkfifo("/tmp/pipe.xml", 0600), 0);
    const SCase cases[] = {
        { "pipe.xml", "CZor7XmlLoader::failed to open file \"/tmp/pipe.xml\": It is not a regular file" },
        { "", "" },
        { "missing.xml", "CZor7XmlLoader::failed to open file \"\": /tmp/missing.xml does not exist" },
        { "broken.xml", "CZor7XmlLoader::In file \"/tmp/broken.xml\" (line 1, column 25): XML parser error: " },
        { "other.xml", "CZor7XmlLoader::includeDocument(): Unable to find rootTag Zor7SharedMemoryConfig, found "
                       "Zor7DeviceListConfig." },
        { "100%s.xml", "CZor7XmlLoader::includeDocument(): File \"/tmp/100%s.xml\" includes \"/tmp/100%s.xml\", which "
                       "is just being loaded." },
    };
    for (const SCase& row : cases) {
        SCOPED_TRACE(row.include);
        const QStringList before = mLog.lines();
        writeFile("/tmp/100%s.xml", layout(area("A") + "<Include>" + row.include + "</Include>" + area("B")));
        EXPECT_EQ(areasIn("/tmp/100%s.xml"), QStringList({ "A", "B" }));
        const QString added = mLog.lines().mid(before.size()).join('\n');
        EXPECT_TRUE(*row.log ? added.startsWith(row.log) : added.isEmpty()) << added;
    }
}

TEST_F(Include, EndsARingOfFiles)
{
    writeFile("/tmp/a.xml", layout(area("A") + "<Include>b.xml</Include>"));
    writeFile("/tmp/b.xml", layout(area("B") + "<Include>link.xml</Include>"));
    ASSERT_TRUE(QFile::link("/tmp/a.xml", "/tmp/link.xml"));
    EXPECT_EQ(areasIn("/tmp/a.xml"), QStringList({ "A", "B" }));
    EXPECT_EQ(mLog.lines().size(), 1);
}

TEST_F(Include, GivesUpOnFilesThatAllIncludeEachOther)
{
    constexpr int cFiles = 20;
    QByteArray includes;
    for (int i = 0; i < cFiles; i++)
        includes += "<Include>" + QByteArray::number(i) + ".xml</Include>";
    for (int i = 0; i < cFiles; i++)
        writeFile(QString("/tmp/%1.xml").arg(i), layout(includes + (i == 0 ? area("MAIN") : "")));
    EXPECT_EQ(areasIn("/tmp/0.xml"), QStringList("MAIN"));
    EXPECT_EQ(mLog.lines().filter("More than 1000 includes").size(), 1);
}

TEST_F(Include, NamesTheIncludedFileInAnErrorThatLiesInIt)
{
    writeFile("/tmp/main.xml", layout("<Include>part.xml</Include>"));
    writeFile("/tmp/part.xml", layout("\n\n<SharedMemory/>"));
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createSharedMemoryConfig(nullptr));
    EXPECT_FALSE(reader->loadConfig("/tmp/main.xml"));
    EXPECT_EQ(reader->lastErrorMessage(),
              "In file \"/tmp/part.xml\" (line 3, column 14) at tag <SharedMemory>: Shared Memory WITHOUT ID-attribute "
              "found.");
}

TEST_F(Include, StaysWhatItIsInADocumentFromMemory)
{
    writeFile("/tmp/part.xml", layout(area("PART")));
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createSharedMemoryConfig(nullptr));
    ASSERT_TRUE(reader->loadConfig(layout("<Include>/tmp/part.xml</Include>"), "buffer"));
    EXPECT_TRUE(reader->confData().value<NZor7Config::TSharedMemoryMap>().isEmpty());
}
