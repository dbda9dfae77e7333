#include "SafeFile.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QSaveFile>

#include <unistd.h>

#include <cerrno>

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
    const QFileInfo info(path);
    if (!info.exists())
        return true;
    QFile file(path);
    if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly)) {
        error = cannotOpen(path, file.errorString());
        return false;
    }
    if (!info.isFile()) {
        error = cannotOpen(path, tr("It is not a regular file"));
        return false;
    }
    return true;
}

// Others may own a file that a program of the administrator rewrites, and must go on writing to it.
void keepOwner(QSaveFile& file, const QString& path)
{
    const QFileInfo old(path);
    if (old.exists()) {
        const int result = ::fchown(file.handle(), old.ownerId(), old.groupId());
        Q_UNUSED(result) // fails for everybody else, who can't give files away
    }
}

// A full disk first takes a part, and tells the reason only to the next write.
bool writeAll(QSaveFile& file, const QByteArray& bytes)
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
bool reachesTheDisk(const QSaveFile& file)
{
    return ::fsync(file.handle()) == 0 || errno == EINVAL;
}

} // namespace

bool saveFileSafely(const QString& path, const QByteArray& bytes, QFileDevice::Permissions permissions, QString& error)
{
    if (!canReplace(path, error))
        return false;
    QSaveFile file(path);
    // Unbuffered, because commit() answers true when a buffer couldn't be flushed.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
        error = cannotOpen(path, file.errorString());
        return false;
    }
    keepOwner(file, path);
    file.setPermissions(permissions); // not every file system knows them
    if (!writeAll(file, bytes)) {
        error = cannotWrite(path, file.errorString());
        return false;
    }
    if (!reachesTheDisk(file)) {
        error = cannotWrite(path, qt_error_string(errno));
        return false;
    }
    if (!file.commit()) {
        error = cannotWrite(path, file.errorString());
        return false;
    }
    return true;
}

bool setUnreadableFileAside(const QString& path, QString& message)
{
    message = QString();
    const QFileInfo info(path);
    if (!info.isFile())
        return true;
    const QString file = info.canonicalFilePath();
    const QString name =
        file + QLatin1String(".unreadable-") + QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMdd-hhmmss"));
    QString freeName = name;
    for (int i = 2; QFileInfo::exists(freeName); i++)
        freeName = name + QLatin1Char('-') + QString::number(i);
    QFile old(file);
    const bool renamed = old.rename(freeName);
    message = renamed ? tr("The unreadable file %1 was renamed to %2").arg(file, freeName)
                      : tr("Cannot rename the unreadable file %1 to %2: %3").arg(file, freeName, old.errorString());
    writeSystemLog(message);
    return renamed;
}
