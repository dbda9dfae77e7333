#include "SafeFile.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

#include "CFilePlace.h"
#include "SystemLog.h"

namespace {

QString tr(const char* text)
{
    return QCoreApplication::translate("CXmlAbstractZor7File", text);
}

QString cannotOpen(const QString& path, const QString& reason)
{
    return tr("Cannot open file %1: %2").arg(path, reason);
}

QString cannotWrite(const QString& path, const QString& reason)
{
    return tr("Cannot write file %1: %2").arg(path, reason);
}

// The new file stands beside the old one in a directory that may be writable when the old file isn't.
bool canReplace(const QString& path, QString& error)
{
    struct stat status;
    if (::stat(QFile::encodeName(path).constData(), &status) != 0) {
        if (errno == ENOENT)
            return true;
        error =
            cannotOpen(path, qt_error_string(errno)); // the system may refuse to follow a link that CFilePlace reads
        return false;
    }
    QFile file(path);
    if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly)) {
        error = cannotOpen(path, file.errorString());
        return false;
    }
    if (!S_ISREG(status.st_mode)) {
        error = cannotOpen(path, tr("It is not a regular file"));
        return false;
    }
    return true;
}

// The new file while it is being written: ".parameter.xml.saving-Ab12Cd". Its writer keeps it locked, so one that can be
// locked was left by a process that was killed, and the next save of the same file removes it.
class CDraft : public QFile
{
public:
    explicit CDraft(const QFileInfo& target)
        : mFolder(target.absoluteDir()), mPrefix('.' + target.fileName() + QLatin1String(".saving-"))
    {
    }
    ~CDraft() override
    {
        if (isOpen() && !mPath.isEmpty())
            ::unlink(mPath.constData());
    }

    // Both leave the reason of a failure in errno.
    bool create()
    {
        removeAbandoned();
        for (;;) {
            mPath = encodeName(mFolder.filePath(mPrefix + mcUnique));
            const int file = ::mkostemp(mPath.data(), O_CLOEXEC);
            if (file < 0)
                return false;
            ::flock(file, LOCK_EX); // where there are no locks, nothing counts as abandoned
            struct stat status;
            if (::fstat(file, &status) != 0 || status.st_nlink > 0)
                return open(file, WriteOnly | Unbuffered, AutoCloseHandle);
            ::close(file); // another save has removed it before it was locked
        }
    }
    bool becomes(const QString& path)
    {
        if (std::rename(mPath.constData(), encodeName(path).constData()) != 0)
            return false;
        mPath.clear();
        return true;
    }

private:
    // Without a name filter: files are also saved while the program ends, and Qt's patterns crash then.
    void removeAbandoned() const
    {
        for (const QString& name : mFolder.entryList(QDir::Files | QDir::Hidden, QDir::Unsorted)) {
            if (!name.startsWith(mPrefix) || name.size() != mPrefix.size() + mcUnique.size())
                continue;
            const QByteArray path = encodeName(mFolder.filePath(name));
            const int file = ::open(path.constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
            if (file < 0)
                continue;
            if (::flock(file, LOCK_EX | LOCK_NB) == 0)
                ::unlink(path.constData());
            ::close(file);
        }
    }

    static constexpr QLatin1String mcUnique { "XXXXXX", 6 };

    const QDir mFolder;
    const QString mPrefix;
    QByteArray mPath;
};

// Others may own a file that a program of the administrator rewrites, or share it through their group, and must go on
// writing to it.
void keepOwner(QFile& file, const QString& path)
{
    constexpr auto cSameOwner = static_cast<uid_t>(-1);
    const QFileInfo old(path);
    if (old.exists() && ::fchown(file.handle(), old.ownerId(), old.groupId()) != 0) {
        // Only the administrator can give files away, but all can to their own groups.
        const int result = ::fchown(file.handle(), cSameOwner, old.groupId());
        Q_UNUSED(result)
    }
}

// A full disk first takes a part, and tells the reason only to the next write.
bool writeAll(QFile& file, const QByteArray& bytes)
{
    qint64 written = 0;
    while (written < bytes.size()) {
        const qint64 count = file.write(bytes.constData() + written, bytes.size() - written);
        if (count <= 0)
            return false;
        written += count;
    }
    return true;
}

// Some errors show only when the system really writes. Not every file system can synchronise a single file.
bool reachesTheDisk(const QFile& file)
{
    return ::fsync(file.handle()) == 0 || errno == EINVAL;
}

// Until its folder is on the disk, too, a power cut brings the old file back. The place holds the folder only as a way,
// which can't be synchronised. By now the file is replaced, so no failure counts.
void synchroniseFolder(const CFilePlace& place)
{
    const QByteArray path = QFile::encodeName(place.pathBeside(QStringLiteral(".")));
    const int folder = ::open(path.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return;
    ::fsync(folder);
    ::close(folder);
}

// All of a save but the last step: the new file stands beside the old one, complete and on the disk.
bool writeDraft(CDraft& draft, const QString& path, const QString& target, const QByteArray& bytes,
                QFileDevice::Permissions permissions, QString& error)
{
    if (!draft.create()) {
        error = cannotOpen(path, qt_error_string(errno));
        return false;
    }
    keepOwner(draft, target);
    draft.setPermissions(permissions); // not every file system knows them
    if (!writeAll(draft, bytes)) {
        error = cannotWrite(path, draft.errorString());
        return false;
    }
    if (!reachesTheDisk(draft)) {
        error = cannotWrite(path, qt_error_string(errno));
        return false;
    }
    return true;
}

// The last step when the old file is to stay under another name. Until the new one takes its place it has both names,
// so that a crash leaves no place empty. Where a file can't have two, as on a FAT disk, it is empty for a moment.
bool replaceAndKeep(CDraft& draft, const QString& target, const QString& otherName, QString& reason)
{
    QFile old(target);
    const bool hasBoth = ::link(QFile::encodeName(target).constData(), QFile::encodeName(otherName).constData()) == 0;
    if (!hasBoth && !old.rename(otherName)) {
        reason = old.errorString();
        return false;
    }
    if (draft.becomes(target))
        return true;
    reason = qt_error_string(errno);
    if (hasBoth)
        QFile::remove(otherName);
    else
        old.rename(target);
    return false;
}

// Never one that exists: a file may be set aside more than once.
QString nameForUnreadable(const QString& file)
{
    const QString name =
        file + QLatin1String(".unreadable-") + QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMdd-hhmmss"));
    QString freeName = name;
    for (int i = 2; QFileInfo::exists(freeName); i++)
        freeName = name + QLatin1Char('-') + QString::number(i);
    return freeName;
}

// Without a reason it has been renamed.
QString tellOfRenaming(const QString& file, const QString& otherName, const QString& reason)
{
    const QString message = reason.isEmpty()
                                ? tr("The unreadable file %1 was renamed to %2").arg(file, otherName)
                                : tr("Cannot rename the unreadable file %1 to %2: %3").arg(file, otherName, reason);
    writeSystemLog(message);
    return message;
}

bool isUnchanged(const QString& path, const QDateTime& lastModified, QString& message)
{
    const QFileInfo info(path);
    if (!info.exists() || info.lastModified() == lastModified)
        return true;
    message = cannotWrite(path, tr("Somebody has changed it since it couldn't be read"));
    return false;
}

} // namespace

bool saveFileSafely(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions, QString& error)
{
    const CFilePlace place(path);
    if (!place.error().isEmpty()) {
        error = cannotOpen(path, place.error());
        return false;
    }
    if (!canReplace(path, error))
        return false;
    const QString target = place.path();
    CDraft draft { QFileInfo(target) };
    if (!writeDraft(draft, path, target, bytes, permissions, error))
        return false;
    if (!draft.becomes(target)) {
        error = cannotWrite(path, qt_error_string(errno));
        return false;
    }
    synchroniseFolder(place);
    return true;
}

bool replaceUnreadableFile(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions,
                           QString& message)
{
    message = QString();
    const CFilePlace place(path);
    const QFileInfo info(path);
    if (!place.error().isEmpty() || !info.isFile())
        return saveFileSafely(path, bytes, permissions, message);
    const QString target = place.path();
    CDraft draft { QFileInfo(target) };
    if (!writeDraft(draft, path, target, bytes, permissions, message))
        return false;
    const QString file = info.canonicalFilePath();
    const QString otherName = nameForUnreadable(file);
    QString reason;
    const bool replaced = replaceAndKeep(draft, target, place.pathBeside(QFileInfo(otherName).fileName()), reason);
    message = tellOfRenaming(file, otherName, reason);
    if (replaced)
        synchroniseFolder(place);
    return replaced;
}

bool setUnreadableFileAside(const QString& path, QString& message)
{
    message = QString();
    const QFileInfo info(path);
    if (!info.isFile())
        return true;
    const QString file = info.canonicalFilePath();
    const QString otherName = nameForUnreadable(file);
    const CFilePlace place(path);
    QString reason = place.error();
    if (QFile old(place.path()); reason.isEmpty() && !old.rename(place.pathBeside(QFileInfo(otherName).fileName())))
        reason = old.errorString();
    message = tellOfRenaming(file, otherName, reason);
    return reason.isEmpty();
}

void CUnreadableFiles::add(const QString& path)
{
    const QFileInfo info(path);
    if (info.exists())
        mLastModified.insert(info.absoluteFilePath(), info.lastModified());
}

void CUnreadableFiles::renew(const QString& path)
{
    if (mLastModified.contains(QFileInfo(path).absoluteFilePath()))
        add(path);
}

void CUnreadableFiles::remove(const QString& path)
{
    mLastModified.remove(QFileInfo(path).absoluteFilePath());
}

bool CUnreadableFiles::save(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions,
                            QString& message)
{
    message = QString();
    const auto entry = mLastModified.constFind(QFileInfo(path).absoluteFilePath());
    if (entry == mLastModified.constEnd())
        return saveFileSafely(path, bytes, permissions, message);
    if (!isUnchanged(path, *entry, message) || !replaceUnreadableFile(path, bytes, permissions, message))
        return false;
    remove(path);
    return true;
}

bool CUnreadableFiles::makeRoom(const QString& path, QString& message)
{
    message = QString();
    const auto entry = mLastModified.constFind(QFileInfo(path).absoluteFilePath());
    if (entry == mLastModified.constEnd())
        return true;
    if (!isUnchanged(path, *entry, message) || !setUnreadableFileAside(path, message))
        return false;
    remove(path);
    return true;
}
