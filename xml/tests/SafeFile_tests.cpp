// No file is lost to a full disk, a killed save or a mistake in it.
#include "SafeFile.h"

#include <QDir>
#include <QFileInfo>

#include <fcntl.h>
#include <grp.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <functional>

#include "FullDisk.h"
#include "TestFiles.h"

// Called in place of the system whenever a file or folder is synchronised, with its path.
static std::function<int(const QString& path)> onSynchronise;

static std::function<void()> beforeRename;

extern "C" Z7_EXPORT int rename(const char* from, const char* to) noexcept
{
    if (beforeRename)
        beforeRename();
    return static_cast<int>(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}

extern "C" Z7_EXPORT int fsync(int file)
{
    if (onSynchronise)
        return onSynchronise(QFile::symLinkTarget(QStringLiteral("/proc/self/fd/%1").arg(file)));
    return static_cast<int>(syscall(SYS_fsync, file));
}

namespace {

constexpr QFileDevice::Permissions cReadWrite = QFileDevice::ReadOwner | QFileDevice::WriteOwner;
const QString cPath = "/tmp/parameter.xml";

// Only root can become one.
bool isSavedByOrdinaryUser(const QString& path, gid_t group)
{
    const pid_t user = fork();
    if (user == 0) {
        QString error;
        const bool isOrdinary = setgroups(1, &group) == 0 && setgid(12) == 0 && setuid(12) == 0;
        _exit(isOrdinary && saveFileSafely(path, "new", cReadWrite, error) ? 0 : 1);
    }
    int status = -1;
    waitpid(user, &status, 0);
    return status == 0;
}

} // namespace

TEST(SafeFile, KeepsTheOldFileOnAFullDisk)
{
    writeFile(cPath, "old");
    for (const auto save : { saveFileSafely, replaceUnreadableFile }) {
        for (int size : { 100, 1000000 }) { // a small one fits into buffers
            QString error;
            FullDisk disk;
            EXPECT_FALSE(save(cPath, QByteArray(size, 'x'), cReadWrite, error));
            EXPECT_EQ(error, "Cannot write file /tmp/parameter.xml: File too large");
        }
    }
    EXPECT_EQ(readFile(cPath), "old");
    EXPECT_EQ(QDir("/tmp").entryList(QDir::Files | QDir::Hidden), QStringList("parameter.xml"))
        << "nothing is left over";
}

TEST(SafeFile, IsOnTheDiskInItsFolderHoweverThatIsCalledByThen)
{
    writeFile("/tmp/param/user.xml", "old");
    QByteArray afterPowerCut = "old";
    onSynchronise = [&](const QString& path) {
        if (path != "/tmp/moved") // the new file, before it takes the place of the old one
            return QDir("/tmp").rename("param", "moved") ? 0 : -1;
        afterPowerCut = readFile("/tmp/moved/user.xml");
        errno = EIO; // too late for an error
        return -1;
    };
    QString error;
    EXPECT_TRUE(saveFileSafely("/tmp/param/user.xml", "new", cReadWrite, error)) << error;
    onSynchronise = nullptr;
    EXPECT_EQ(afterPowerCut, "new");
}

TEST(SafeFile, RemovesWhatAKilledSaveHasLeftButNotWhatIsBeingWritten)
{
    const auto files = [] { return QDir("/tmp").entryList(QDir::Files | QDir::Hidden); };
    QString error;
    writeFile(cPath + ".backup", "the user's");
    const pid_t saver = fork();
    if (saver == 0) {
        const FullDisk disk;
        std::signal(SIGXFSZ, [](int) { raise(SIGSTOP); }); // in the middle of the save
        _exit(saveFileSafely(cPath, QByteArray(100, 'x'), cReadWrite, error));
    }
    waitpid(saver, nullptr, WUNTRACED);
    EXPECT_TRUE(saveFileSafely(cPath, "new", cReadWrite, error));
    EXPECT_EQ(files().size(), 3);

    kill(saver, SIGKILL);
    waitpid(saver, nullptr, 0);
    EXPECT_TRUE(saveFileSafely(cPath, "newer", cReadWrite, error));
    EXPECT_EQ(files(), QStringList({ "parameter.xml", "parameter.xml.backup" }));
}

TEST(SafeFile, TellsWhichFileItCannotWriteTo)
{
    QDir("/tmp").mkdir("directory");
    const struct {
        QString path;
        QString reason;
    } cases[] = {
        { TEST_DATA_DIR "/devices.xml", "Read-only file system" },
        { TEST_DATA_DIR "/%2", "Read-only file system" },
        { "/tmp/missing/a.xml", "No such file or directory" },
        { "/tmp/directory", "Is a directory" },
        { "/dev/null", "It is not a regular file" },
    };
    for (const auto& c : cases) {
        QString error;
        EXPECT_FALSE(saveFileSafely(c.path, "new", cReadWrite, error));
        EXPECT_EQ(error, "Cannot open file " + c.path + ": " + c.reason);
    }
}

TEST(SafeFile, ReplacesWhatALinkPointsToAndKeepsTheOwner)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can give files away";
    writeFile("/tmp/real.xml", "a longer old text");
    ASSERT_EQ(chown("/tmp/real.xml", 12, 34), 0);
    ASSERT_TRUE(QFile::link("/tmp/real.xml", cPath));

    QString error;
    ASSERT_TRUE(saveFileSafely(cPath, "new", cReadWrite, error)) << qPrintable(error);

    EXPECT_TRUE(QFileInfo(cPath).isSymLink());
    const QFileInfo real("/tmp/real.xml");
    EXPECT_EQ(readFile(real.filePath()), "new");
    EXPECT_EQ(real.ownerId(), 12u);
    EXPECT_EQ(real.groupId(), 34u);
    EXPECT_EQ(real.permissions() & 0xF0FF, cReadWrite);
}

TEST(SafeFile, LeavesAFileToItsGroup)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can become somebody else";
    constexpr gid_t cStaff = 34;
    writeFile("/tmp/shared/user.xml", "old");
    ASSERT_EQ(
        chown("/tmp/shared/user.xml", 0, cStaff) | chmod("/tmp/shared/user.xml", 0664) | chmod("/tmp/shared", 0777), 0);
    EXPECT_TRUE(isSavedByOrdinaryUser("/tmp/shared/user.xml", cStaff));
    EXPECT_EQ(readFile("/tmp/shared/user.xml"), "new");
    EXPECT_EQ(QFileInfo("/tmp/shared/user.xml").groupId(), cStaff);
}

TEST(SafeFile, OfAnOrdinaryUserIsSavedThroughTheLinkOfAColleague)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make a link for somebody else";
    constexpr gid_t cStaff = 34;
    writeFile("/tmp/disk/folder/user.xml", "old");
    ASSERT_EQ(chmod("/tmp/disk/folder/user.xml", 0666) | chmod("/tmp/disk/folder", 0777), 0);
    ASSERT_TRUE(QFile::link("folder", "/tmp/disk/shared"));
    ASSERT_EQ(lchown("/tmp/disk/shared", 13, cStaff), 0);
    EXPECT_TRUE(isSavedByOrdinaryUser("/tmp/disk/shared/user.xml", cStaff));
    EXPECT_EQ(readFile("/tmp/disk/folder/user.xml"), "new");
}

TEST(SafeFile, FollowsNoLinkOfAStranger)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can make a link for somebody else";
    writeFile("/tmp/secret/passwd", "root");
    const struct {
        QString link, target, file;
    } cases[] = {
        { "/tmp/param/user.xml", "/tmp/secret/passwd", "/tmp/param/user.xml" },
        { "/tmp/param/new.xml", "../secret/new", "/tmp/param/new.xml" },
        { "/tmp/param/folder", "/tmp/secret", "/tmp/param/folder/passwd" },
    };
    QDir("/tmp").mkdir("param");
    for (const uid_t owner : { 12u, 0u }) {
        for (const auto& c : cases) {
            QFile::remove(c.link);
            ASSERT_TRUE(QFile::link(c.target, c.link));
            ASSERT_EQ(lchown(qPrintable(c.link), owner, 34), 0);
            QString error;
            EXPECT_EQ(saveFileSafely(c.file, "new", cReadWrite, error), owner == 0) << c.link;
            if (owner != 0) {
                EXPECT_EQ(error, "Cannot open file " + c.file + ": " + QFileInfo(c.link).fileName()
                                     + " is a link of another user");
                EXPECT_FALSE(replaceUnreadableFile(c.file, "new", cReadWrite, error));
                EXPECT_EQ(QDir("/tmp/secret").entryList(QDir::Files), QStringList("passwd"));
                EXPECT_EQ(readFile("/tmp/secret/passwd"), "root");
            }
        }
    }
    EXPECT_EQ(readFile("/tmp/secret/passwd") + readFile("/tmp/secret/new"), "newnew");
}

TEST(SafeFile, ThatCannotBeReadIsStillAtItsPathWhenASaveIsKilled)
{
    writeFile(cPath, "mistyped");
    std::string left;
    beforeRename = [&] { left = contentOf(cPath); };
    QString message;
    EXPECT_TRUE(replaceUnreadableFile(cPath, "new", cReadWrite, message));
    beforeRename = nullptr;
    EXPECT_EQ(left, "mistyped");
}

TEST(SafeFile, NeverOverwritesAFileThatWasSetAsideEarlier)
{
    QString message;
    EXPECT_TRUE(replaceUnreadableFile(cPath, "new", cReadWrite, message));
    EXPECT_EQ(message, "");
    for (const char* content : { "first", "second", "third" }) {
        writeFile(cPath, content);
        ASSERT_TRUE(replaceUnreadableFile(cPath, "new", cReadWrite, message));
        EXPECT_EQ(readFile(message.section(' ', -1)), content);
        EXPECT_EQ(readFile(cPath), "new");
    }
    EXPECT_EQ(QDir("/tmp").entryList({ "parameter.xml.unreadable-*" }).size(), 3);
}

TEST(SafeFile, MakesRoomForWhateverElseWritesThere)
{
    QString message;
    EXPECT_TRUE(setUnreadableFileAside(cPath, message)) << "there is none";
    EXPECT_EQ(message, "");
    writeFile(cPath, "mistyped");
    CUnreadableFiles files;
    EXPECT_TRUE(files.makeRoom(cPath, message));
    EXPECT_EQ(readFile(cPath), "mistyped") << "it could be read";
    files.add(cPath);
    EXPECT_TRUE(files.makeRoom(cPath, message));
    EXPECT_FALSE(QFile::exists(cPath));
    EXPECT_EQ(readFile(message.section(' ', -1)), "mistyped");
}
