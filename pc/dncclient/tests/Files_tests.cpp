// The FTP client against a real server.
#include "FtpServer.h"
#include "ICFtpClient.h"
#include "PcProgram.h"
#include "Streamed.h"

#include <gmock/gmock.h>

#include <QTcpServer>

#include <sys/stat.h>

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr CFTPath::EEntryPoint cTmp = CFTPath::E_TMP;
constexpr char cPassword[] = "qovt7k";
const QStringList cFaulty = { TEST_DATA_DIR "/faultyServer.py" };
const QString cLibrary = PROGRAM_DIR "/../lib/libz7eDncClient.so";

struct OwnNetwork : testing::Test {
    OwnNetwork() { EXPECT_TRUE(ownTheNetwork()); }
};

class Files : public OwnNetwork, public PcProgram
{
protected:
    Files() { writeFile("/tmp/commands", ""); }

    EZor7Error get(const QString& name, int timeoutMs = cPatienceMs)
    {
        return client->getFileBlocking(cLocalhost, cTmp, name, timeoutMs, data);
    }

    static int logins() { return readFile("/tmp/commands").count("USER "); }

    std::unique_ptr<ICFtpClient> client { ICFtpClient::createClient(log.get()) };
    QByteArray data;
};

QString names(const QList<QUrlInfo>& entries)
{
    QStringList list;
    for (const QUrlInfo& entry : entries)
        list += entry.name() + (entry.isDir() ? "/" : ':' + QString::number(entry.size()));
    list.sort();
    return list.join('|');
}

} // namespace

TEST_F(Files, AreMovedListedAndRemovedByBlockingCalls)
{
    const FtpServer server(FtpServer::plain(cPassword));
    const QByteArray content = randomBytes(5'000'000, 1);
    QList<QUrlInfo> entries;
    EXPECT_EQ(client->statusText(), "");
    EXPECT_EQ(client->makeDirBlocking(cLocalhost, cTmp, "my dir", cPatienceMs), E_NONE);
    EXPECT_EQ(client->listDirBlocking(cLocalhost, cTmp, "my dir", cPatienceMs, entries), E_NONE);
    EXPECT_EQ(names(entries), "");

    EXPECT_EQ(client->putFileBlocking(cLocalhost, cTmp, "my dir/große Datei", content, cPatienceMs), E_NONE);
    EXPECT_EQ(client->putFileBlocking(cLocalhost, CFTPath::E_ROOT, "tmp/my dir/empty", {}, cPatienceMs), E_NONE);
    EXPECT_EQ(client->listDirBlocking(cLocalhost, cTmp, "/my dir", cPatienceMs, entries), E_NONE);
    EXPECT_EQ(names(entries), "empty:0|große Datei:5000000");
    EXPECT_EQ(get("my dir/große Datei"), E_NONE);
    EXPECT_TRUE(data == content);
    EXPECT_EQ(get("my dir/empty"), E_NONE);
    EXPECT_EQ(data, "");

    EXPECT_EQ(client->removeDirBlocking(cLocalhost, cTmp, "my dir", cPatienceMs), E_CLIENT_NOT_IMPL);
    for (const QUrlInfo& entry : entries)
        EXPECT_EQ(client->removeFileBlocking(cLocalhost, cTmp, "my dir/" + entry.name(), cPatienceMs), E_NONE);
    EXPECT_EQ(client->removeDirBlocking(cLocalhost, cTmp, "my dir", cPatienceMs), E_NONE);
    EXPECT_FALSE(QDir("/tmp/my dir").exists());
    EXPECT_EQ(client->statusText(), "Ok.");
    EXPECT_EQ(client->actConnectedHost(), cLocalhost);
}

TEST_F(Files, AreMovedListedAndRemovedWithoutBlocking)
{
    const FtpServer server(FtpServer::plain(cPassword));
    const QByteArray content("line\r\nline\n\0\xff", 13);
    client->makeDir(cLocalhost, cTmp, "d", &receiver, Receiver::mcStatus, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    client->putFile(cLocalhost, cTmp, "d/f", content, &receiver, Receiver::mcValue, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    EXPECT_EQ(receiver.value, "");
    EXPECT_EQ(readFile("/tmp/d/f"), content);
    client->getFile(cLocalhost, cTmp, "d/f", &receiver, Receiver::mcValue, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    EXPECT_EQ(receiver.value, content);
    client->listDir(cLocalhost, cTmp, "d", &receiver, Receiver::mcEntries, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    EXPECT_EQ(names(receiver.entries), "f:13");
    client->removeFile(cLocalhost, cTmp, "d/f", &receiver, Receiver::mcStatus, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    client->removeDir(cLocalhost, cTmp, "d", &receiver, Receiver::mcStatus, cPatienceMs);
    EXPECT_EQ(receiver.next(), E_NONE);
    EXPECT_FALSE(QDir("/tmp/d").exists());

    // The server can't answer before somebody reads from the pipe, and by then the receiver is deleted.
    ASSERT_EQ(::mkfifo("/tmp/pipe", 0600), 0);
    client->putFile(cLocalhost, cTmp, "pipe", content, std::make_unique<Receiver>().get(), Receiver::mcValue,
                    cPatienceMs);
    EXPECT_EQ(readFile("/tmp/pipe"), content);
    EXPECT_TRUE(soon([&] { return log.contains("CallBack target does not exist anymore !"); }));
}

TEST_F(Files, ThatAreRefusedLeaveTheConnectionReadyForTheNext)
{
    const FtpServer server(cFaulty);
    writeFile("/tmp/precious", "kept");
    EXPECT_EQ(get("missing"), E_CLIENT_NOT_IMPL);
    EXPECT_THAT(client->statusText().toStdString(), HasSubstr("550 No such file"));
    EXPECT_EQ(data, streamed(client->statusText()));
    EXPECT_EQ(client->putFileBlocking(cLocalhost, cTmp, "missing/f", "x", cPatienceMs), E_CLIENT_NOT_IMPL);
    EXPECT_EQ(client->removeFileBlocking(cLocalhost, CFTPath::EEntryPoint(3), "precious", cPatienceMs),
              E_CLIENT_NOT_IMPL);

    QList<QUrlInfo> entries;
    for (const char* name : { "a\r\nDELE /tmp/precious", "a\nDELE /tmp/precious", "a\rDELE /tmp/precious" }) {
        EXPECT_EQ(get(name), E_CLIENT_NOT_IMPL);
        EXPECT_EQ(client->makeDirBlocking(cLocalhost, cTmp, name, cPatienceMs), E_CLIENT_NOT_IMPL);
        EXPECT_EQ(client->listDirBlocking(cLocalhost, cTmp, name, cPatienceMs, entries), E_CLIENT_NOT_IMPL);
    }
    EXPECT_THAT(contentOf("/tmp/commands"), Not(HasSubstr("DELE")));
    EXPECT_EQ(get("precious"), E_NONE);
    EXPECT_EQ(data, "kept");
    EXPECT_EQ(logins(), 1);
}

TEST_F(Files, NeedANewLoginForAnotherUserAndAfterADisconnect)
{
    const FtpServer server(cFaulty);
    writeFile("/tmp/f", "x");
    EXPECT_EQ(ICFtpClient::availableFtpUser().values(), QList<QString>({ "wb3", "root", "admin", "oem", "user" }));
    for (const EFtpUser user : { E_FTP_USER_WB3, E_FTP_USER_OEM, E_FTP_USER_OEM, EFtpUser(7) }) {
        client->setUser(user);
        EXPECT_EQ(client->user(), user);
        EXPECT_EQ(get("f"), E_NONE);
    }
    EXPECT_EQ(logins(), 2);

    client->disconnect();
    EXPECT_TRUE(soon([&] { return client->actConnectedHost().isNull(); }));
    EXPECT_EQ(client->removeFileBlocking(cLocalhost, cTmp, "f", cPatienceMs), E_CLIENT_NOT_IMPL) << "oem may only read";
    EXPECT_EQ(logins(), 3);
}

TEST_F(Files, AreOutOfReachWithoutAServerThatLetsUsIn)
{
    EXPECT_EQ(get("f"), E_SERVER_ACCESS_DENIED);
    EXPECT_EQ(client->getFileBlocking({}, cTmp, "f", cPatienceMs, data), E_CLIENT_HOST_ADR);
    {
        QTcpServer neverGreets;
        ASSERT_TRUE(neverGreets.listen(cLocalhost, 21));
        client->getFile(cLocalhost, cTmp, "f", &receiver, Receiver::mcValue, 100);
        EXPECT_EQ(receiver.next(), E_CLIENT_TIMEOUT);
        EXPECT_EQ(receiver.value, streamed(QString("Timeout !")));
        EXPECT_EQ(client->statusText(), "Timeout. Action will be cancelled !");
    }
    const FtpServer server(FtpServer::plain("another"));
    EXPECT_EQ(get("f"), E_CLIENT_NOT_IMPL);
    EXPECT_THAT(client->statusText().toStdString(), HasSubstr("530"));
}

TEST_F(Files, ComeWholeOrNotAtAllWhenTheConnectionBreaks)
{
    const FtpServer server(cFaulty);
    const QByteArray content = randomBytes(300'000, 1);
    writeFile("/tmp/small", "x");
    const struct {
        const char* fault;
        bool isConnected;
        EZor7Error status;
        int logins;
    } cases[] = {
        { "overtaken", true, E_NONE, 0 },
        { "aborted", true, E_CLIENT_NOT_IMPL, 0 },
        { "reset", true, E_CLIENT_NOT_IMPL, 0 },
        { "cut-once", true, E_NONE, 1 },
        { "closing-once", true, E_NONE, 1 },
        { "cut", true, E_CLIENT_NOT_CONNECTED, 1 },
        { "cut", false, E_CLIENT_NOT_CONNECTED, 1 },
    };
    for (const auto& row : cases) {
        writeFile(QString("/tmp/") + row.fault, content);
        if (row.isConnected)
            get("small");
        const int before = logins();
        EXPECT_EQ(get(row.fault), row.status) << row.fault;
        EXPECT_EQ(data == content, row.status == E_NONE) << row.fault;
        EXPECT_EQ(logins() - before, row.logins) << row.fault;
    }
}

TEST_F(Files, AreListedOnceWhenTheListingHadToBeRepeated)
{
    const FtpServer server(cFaulty);
    writeFile("/tmp/tree/cut-once/a", "x");
    QList<QUrlInfo> entries;
    EXPECT_EQ(client->listDirBlocking(cLocalhost, cTmp, "tree", cPatienceMs, entries), E_NONE);
    EXPECT_EQ(names(entries), "cut-once/");
    EXPECT_EQ(client->listDirBlocking(cLocalhost, cTmp, "tree/cut-once", cPatienceMs, entries), E_NONE);
    EXPECT_EQ(names(entries), "a:1");
    EXPECT_EQ(logins(), 2);
}

TEST_F(Files, AreNotListedAfterAResetOrALineWithoutEnd)
{
    const FtpServer server(cFaulty);
    QList<QUrlInfo> entries;
    for (const QString fault : { "unbroken", "reset" }) {
        writeFile("/tmp/" + fault + "/a", "x");
        EXPECT_EQ(client->listDirBlocking(cLocalhost, cTmp, fault, cPatienceMs, entries), E_CLIENT_NOT_IMPL) << fault;
    }
}

TEST_F(Files, ComeOverANewConnectionAfterAReplyWithoutEnd)
{
    const FtpServer server(cFaulty);
    for (const QString fault : { "endless-lines", "endless-line" }) {
        writeFile("/tmp/" + fault, "x");
        EXPECT_EQ(get(fault), E_NONE) << fault;
        EXPECT_TRUE(soon([&] { return client->actConnectedHost().isNull(); })) << fault;
    }
}

TEST_F(Files, ThatStallKeepOthersOutUntilTimeOutOrDisconnect)
{
    const FtpServer server(cFaulty);
    writeFile("/tmp/stalled", "x");
    writeFile("/tmp/f", "fine");
    client->getFile(cLocalhost, cTmp, "stalled", &receiver, Receiver::mcValue, 1000); // on a fresh connection
    EXPECT_EQ(receiver.next(), E_CLIENT_TIMEOUT);

    client->getFile(cLocalhost, cTmp, "stalled", &receiver, Receiver::mcValue, cPatienceMs);
    EXPECT_EQ(get("f"), E_SERVER_BUSY);
    EXPECT_EQ(data, streamed(QString("Another command is still running !")));
    client->disconnect();
    EXPECT_EQ(get("f"), E_NONE);
    EXPECT_EQ(data, "fine");

    client->getFile(cLocalhost, cTmp, "stalled", &receiver, Receiver::mcValue, cPatienceMs);
    client.reset();
    QCoreApplication::processEvents();
    EXPECT_EQ(receiver.outcomes, 1);
}

TEST_F(Files, PasswordsAreInTheirPrivateFileAndNowhereElse)
{
    const FtpServer server(cFaulty);
    get("missing");
    EXPECT_THAT(log.text(), testing::AllOf(HasSubstr("login(User=wb3)"), Not(HasSubstr(cPassword))));
    const QByteArray code = readFile(cLibrary).replace('\0', ""); // so that UTF-16 is found as well
    for (const char* secret : { cPassword, "wek4p", "hu7ra", "zib5ta", "fam2ter" })
        EXPECT_FALSE(code.contains(secret)) << secret;
    EXPECT_FALSE(QFile::permissions(QFileInfo(cLibrary).dir().filePath("ftpUsers.xml"))
                 & (QFile::ReadGroup | QFile::ReadOther));
}

TEST(FilesDeathTest, NameThePasswordFileWhenTheLibraryCameWithoutIt)
{
    QDir().mkpath("/tmp/alone");
    QFile::copy(cLibrary, "/tmp/alone/libz7eDncClient.so");
    qputenv("LD_LIBRARY_PATH", "/tmp/alone:" PROGRAM_DIR "/../lib");
    testing::FLAGS_gtest_death_test_style = "threadsafe"; // starts this program anew, with that copy
    const auto logIn = [] {
        const PcProgram program;
        const std::unique_ptr<ICFtpClient> client(ICFtpClient::createClient(program.log.get()));
        const EZor7Error status = client->makeDirBlocking(cLocalhost, cTmp, "d", cPatienceMs);
        std::cerr << client->statusText();
        return status;
    };
    EXPECT_EXIT(std::exit(logIn()), testing::ExitedWithCode(E_CLIENT_INIT), "/tmp/alone/ftpUsers.xml");
    qunsetenv("LD_LIBRARY_PATH");
}
