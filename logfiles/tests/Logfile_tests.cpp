// What the kinds of log write, and what they post on the message board.
#include "CMessageBoardHelper.h"
#include "CPath.h"
#include "ICPreLogfile.h"
#include "TestFiles.h"

#include <QHostAddress>
#include <QRegularExpression>

#include <gmock/gmock.h>
#include <memory>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <vector>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::unique_ptr<ICLogfile> fileLog(unsigned int mode = 0)
{
    return std::unique_ptr<ICLogfile>(ICLogfile::createLogfile(ICLogfile::E_FileLog, "test.log", mode));
}

// What a new log on the same file holds behind its first line.
std::vector<std::string> entries()
{
    std::vector<std::string> lines;
    for (const QByteArray& line : readFile(CPath::logPath(false) + "test.log").split('\n'))
        lines.push_back(line.toStdString());
    EXPECT_EQ(lines.back(), "") << "the last line isn't complete";
    lines.pop_back();
    EXPECT_THAT(lines.front(), testing::EndsWith("Tracelog started."));
    lines.erase(lines.begin());
    return lines;
}

struct MessageBoard {
    MessageBoard()
    {
        CMessageBoardHelper::setObserver([this](const QString& text) { texts.push_back(text.toStdString()); });
    }
    ~MessageBoard() { CMessageBoardHelper::setObserver({}); }
    std::vector<std::string> texts;
};

} // namespace

TEST(Logfile, WritesFinishedTextsUnchangedAndFormatsOnlyItsOwn)
{
    const auto log = fileLog(0x4);
    logText(log.get(), "fe80::1%eth0 50%s%n%");
    logText(log.get(), 0x4, "traced %s");
    logText(log.get(), 0xC, "not traced");
    logText(nullptr, "no log, no harm");
    log->printf("%s has %i of %5.2lf%%", "drive 3", 7, 12.5);
    log->printf(0x4, "traced %u", 1u);
    log->printf(0x8, "not traced %s", "x");
    log->printf("%s", std::string(3000, 'x').c_str());
    EXPECT_THAT(entries(), ElementsAre("fe80::1%eth0 50%s%n%", "traced %s", "drive 3 has 7 of 12.50%", "traced 1",
                                       std::string(3000, 'x')));
}

TEST(Logfile, KeepsAnEntryOnOneLineOfIso8859_15)
{
    const auto log = fileLog();
    logText(log.get(), QString::fromUtf8("Größe 5 € Œ ¤ 中 😀"));
    logText(log.get(), "a peer sent\r\nError, forged line\n");
    log->printf("key %i '%c'", 0, 0);
    EXPECT_THAT(entries(), ElementsAre("Gr\xF6\xDF"
                                       "e 5 \xA4 \xBC ? ? ?",
                                       "a peer sent  Error, forged line", "key 0 ' '"));
}

TEST(Logfile, PutsTimeAndProcessIdBeforeEachLine)
{
    const auto log = fileLog(0x3);
    logText(log.get(), "first");
    log->setNewMode(0x1);
    logText(log.get(), "second");
    const auto lines = entries();
    const QRegularExpression stamped(R"(^\d\d\.\d\d\.\d\d \d\d:\d\d:\d\d\.\d\d\d PID (\d+) : first$)");
    EXPECT_EQ(stamped.match(QString::fromStdString(lines.at(0))).captured(1).toInt(), ::getpid()) << lines.at(0);
    EXPECT_EQ(lines.at(1), "PID " + std::to_string(::getpid()) + " : second");
}

TEST(Logfile, DumpsSixteenBytesALine)
{
    const auto log = fileLog();
    const unsigned char data[] = "Position=100%s\n\x7f!";
    log->traceAsciiData(data, 17, "Rx ");
    log->traceAsciiData(data, 0, "Rx ");
    EXPECT_THAT(entries(),
                ElementsAre("Rx HEX : 50 6f 73 69 74 69 6f 6e 3d 31 30 30 25 73 0a 7f , ASCII : 'Position=100%s..'",
                            "Rx HEX : 21" + std::string(45, ' ') + " , ASCII : '!'"));
}

TEST(Logfile, NeverMixesTheLinesOfSeveralThreads)
{
    const auto log = fileLog();
    const std::vector<unsigned char> data(64, 'd');
    std::vector<std::thread> writers;
    for (const char letter : { 'a', 'b', 'c', 'd' }) {
        writers.emplace_back([&, letter] {
            for (int i = 0; i < 500; ++i) {
                logText(log.get(), QString(200, QLatin1Char(letter)));
                if (letter == 'd')
                    log->traceAsciiData(data.data(), 64, "dump ");
            }
        });
    }
    for (std::thread& writer : writers)
        writer.join();

    const auto lines = entries();
    ASSERT_EQ(lines.size(), 4u * 500 + 500 * 4);
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].front() != 'd' || lines[i].back() != '\'') {
            ASSERT_EQ(lines[i], std::string(200, lines[i].front()));
            continue;
        }
        for (size_t end = i + 4; i < end; ++i)
            ASSERT_EQ(lines[i].rfind("dump HEX", 0), 0u) << "a dump was torn apart";
        --i;
    }
}

TEST(Logfile, BeginsItsFileAnewAndMakesItsDirectory)
{
    logText(fileLog().get(), "yesterday");
    const auto log = fileLog();
    EXPECT_THAT(entries(), IsEmpty());

    const std::unique_ptr<ICLogfile> elsewhere(ICLogfile::createLogfile(ICLogfile::E_FileLog, "/tmp/new/a.log", 0));
    EXPECT_TRUE(QFile::exists("/tmp/new/a.log"));
    EXPECT_EQ(elsewhere->fileName(), "/tmp/new/a.log");
}

TEST(Logfile, BecomesTheOldOneWhenItIsFullAndNoLineOfAnyWriterIsLost)
{
    constexpr int cLength = 1000;
    // Lines of each writer. The first round ends soon after the file is full, since the others write on in it while one
    // renames it.
    constexpr int cRounds[] = { 5100, 3900 };
    QFile::link("/tmp/elsewhere.log", CPath::logPath(true) + "test.log");
    std::unique_ptr<ICLogfile> logs[4];
    for (auto& log : logs)
        log = fileLog();
    for (const int lines : cRounds) {
        std::vector<std::thread> writers;
        for (size_t i = 0; i < std::size(logs); ++i)
            writers.emplace_back([&, i] {
                for (int line = 0; line < lines; ++line)
                    logText(logs[i].get(), QString(cLength, QLatin1Char(static_cast<char>('a' + i))));
            });
        for (std::thread& writer : writers)
            writer.join();
    }

    const QByteArray before = readFile("/tmp/elsewhere.log.old"), after = readFile("/tmp/elsewhere.log");
    EXPECT_NEAR(before.size(), 20e6, 1e6);
    for (const char letter : { 'a', 'b', 'c', 'd' }) {
        const QByteArray line = QByteArray(cLength, letter) + '\n';
        EXPECT_EQ(before.count(line) + after.count(line), cRounds[0] + cRounds[1]);
        EXPECT_GT(after.count(line), 0) << letter << " goes on in the old file";
    }
}

TEST(Logfile, MakesItsFolderAgainWhenItIsFull)
{
    const std::unique_ptr<ICLogfile> log = fileLog();
    QDir folder(CPath::logPath(false));
    ASSERT_TRUE(folder.removeRecursively());
    logText(log.get(), "a line");
    EXPECT_FALSE(folder.exists()) << "whoever has deleted it may do without it";
    for (int i = 0; i < 21; ++i)
        logText(log.get(), QString(1'000'000, 'a'));
    logText(log.get(), "the last line");
    EXPECT_TRUE(readFile(folder.filePath("test.log")).endsWith("the last line\n"));
}

TEST(Logfile, DoesNotWaitForTheReaderOfAPipeThatHasTakenItsPlace)
{
    const std::unique_ptr<ICLogfile> log = fileLog();
    const QString path = CPath::logPath(true) + "test.log";
    QFile::remove(path);
    ASSERT_EQ(::mkfifo(qPrintable(path), 0600), 0);
    logText(log.get(), std::string(100'000, 'a').c_str()); // enough to look after the file again
}

TEST(Logfile, LeavesAFileAloneThatItCouldNotOpen)
{
    constexpr QFile::Permissions cPermissions = QFile::ReadOwner | QFile::WriteOwner;
    writeFile("/tmp/kept.log", "kept");
    QFile::setPermissions("/tmp/kept.log", cPermissions);
    // A sanitizer needs files itself to look at the first object of a class.
    const std::unique_ptr<ICLogfile> first(ICLogfile::createLogfile(ICLogfile::E_FileLog, "/tmp/first.log", 0));
    rlimit before;
    ::getrlimit(RLIMIT_NOFILE, &before);
    const rlimit none { 0, before.rlim_max };
    ::setrlimit(RLIMIT_NOFILE, &none);
    const std::unique_ptr<ICLogfile> log(ICLogfile::createLogfile(ICLogfile::E_FileLog, "/tmp/kept.log", 0));
    ::setrlimit(RLIMIT_NOFILE, &before);

    logText(log.get(), std::string(100'000, 'a').c_str()); // enough to look after the file again
    EXPECT_EQ(readFile("/tmp/kept.log"), "kept");
    EXPECT_EQ(QFile::permissions("/tmp/kept.log") & QFile::Permissions(0x7077), cPermissions);
}

TEST(Logfile, OfRootFollowsNoLinkOfAnotherUser)
{
    if (::geteuid() != 0)
        GTEST_SKIP() << "only root can make a link for somebody else";
    const QString path = CPath::logPath(true) + "test.log";
    writeFile("/tmp/passwd", "root");
    ASSERT_TRUE(QFile::link("/tmp/passwd", path));
    ASSERT_EQ(::lchown(qPrintable(path), 12, 34), 0);
    logText(fileLog().get(), "a line");
    EXPECT_EQ(readFile("/tmp/passwd"), "root");
}

TEST(Logfile, NullLogWritesNothingButKeepsTheMessageBoard)
{
    const MessageBoard board;
    const std::unique_ptr<ICLogfile> log(ICLogfile::createLogfile(ICLogfile::E_NullLog, "test.log", 0xFFFFFFFF));
    EXPECT_FALSE(log->doTrace(0));
    EXPECT_EQ(log->mode(), 0u);
    logText(log.get(), "text");
    log->printf("%s", "text");
    CMessageBoardHelper::setCritical("drive 3 is missing", log.get());
    EXPECT_FALSE(QFile::exists(CPath::logPath(false) + "test.log"));
    EXPECT_THAT(board.texts, ElementsAre("Error, drive 3 is missing"));
}

TEST(MessageBoard, ShowsWhatTheModeOfTheLogSelects)
{
    const MessageBoard board;
    const auto log = fileLog(0x8);
    CMessageBoardHelper::setCritical("50%s of\nall", log.get(), 0);
    CMessageBoardHelper::setWarning("warning", log.get(), 0x8);
    CMessageBoardHelper::setInfo("needs more bits", log.get(), 0xC);
    CMessageBoardHelper::setDebugCritical("needs debugging", log.get());
    CMessageBoardHelper::setCritical("no log", nullptr);
    log->setNewMode(eTraceDebug | eTraceForms);
    CMessageBoardHelper::setDebugWarning("debugged", log.get());
    CMessageBoardHelper::setFormDebugWarning("form", log.get());
    log->printfMessageBoard("%i ticks", 5);
    EXPECT_THAT(board.texts,
                ElementsAre("Error, 50%s of all", "Warning, warning", "Warning, debugged", "Warning, form", "5 ticks"));
    EXPECT_EQ(entries(), board.texts) << "a program without a message board shows them in its log";
}

TEST(PreLogfile, PutsItsPrefixBeforeEveryLineOfItsTarget)
{
    const MessageBoard board;
    const auto target = fileLog(0x4);
    const std::unique_ptr<ICPreLogfile> log(ICPreLogfile::createPreLogfile(target.get(), "[100%s] "));
    ICLogfile* const seenByUsers = log.get();
    EXPECT_TRUE(seenByUsers->isPreLogfile());
    EXPECT_FALSE(target->isPreLogfile());
    EXPECT_TRUE(seenByUsers->doTrace(0x4));
    seenByUsers->printf("%i", 1);
    logText(seenByUsers, "two");
    CMessageBoardHelper::setWarning("three", seenByUsers);
    EXPECT_THAT(entries(), ElementsAre("[100%s] 1", "[100%s] two", "[100%s] Warning, three"));
    EXPECT_THAT(board.texts, ElementsAre("[100%s] Warning, three"));
}

TEST(Logfile, ShowsAddressesWithFourHexadecimalDigitsOfThePort)
{
    EXPECT_EQ(fileLog()->ipString(QHostAddress("192.168.0.7"), 0x3A), "192.168.0.7:0x003a");
}
