#include "CFilePlace.h"

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>

#include "ForeignLink.h"

namespace {

constexpr int cNoLink = O_PATH | O_NOFOLLOW | O_CLOEXEC;

QByteArray targetOf(int link)
{
    char target[PATH_MAX];
    const ssize_t length = ::readlinkat(link, "", target, sizeof target);
    return { target, static_cast<int>(std::max<ssize_t>(length, 0)) };
}

} // namespace

CFilePlace::CFilePlace(const QString& path)
{
    if (!find(QFile::encodeName(QFileInfo(path).absoluteFilePath()).split('/')) && mError.isEmpty())
        mError = qt_error_string(errno);
}

CFilePlace::~CFilePlace()
{
    if (mFolder >= 0)
        ::close(mFolder);
}

QString CFilePlace::pathBeside(const QString& fileName) const
{
    return QStringLiteral("/proc/self/fd/%1/").arg(mFolder) + fileName;
}

bool CFilePlace::enter(int folder)
{
    std::swap(mFolder, folder);
    if (folder >= 0)
        ::close(folder);
    return mFolder >= 0;
}

// Leaves the reason of a failure in errno, or in mError when it is ours.
bool CFilePlace::find(QByteArrayList names)
{
    constexpr int cMaxLinks = 40;
    int links = 0;
    if (!enter(::open("/", cNoLink)))
        return false;
    while (!names.isEmpty()) {
        const QByteArray name = names.takeFirst();
        if (name.isEmpty())
            continue;
        mName = QFile::decodeName(name);
        const int found = ::openat(mFolder, name.constData(), cNoLink);
        struct stat status;
        if (found < 0 || ::fstat(found, &status) != 0)
            return names.isEmpty() && errno == ENOENT;
        if (S_ISLNK(status.st_mode)) {
            const QByteArray target = targetOf(found);
            ::close(found);
            if (isForeignLink(status)) {
                mError = QCoreApplication::translate("CFilePlace", "%1 is a link of another user").arg(mName);
                return false;
            }
            errno = ELOOP;
            if (++links > cMaxLinks || (target.startsWith('/') && !enter(::open("/", cNoLink))))
                return false;
            names = target.split('/') + names;
        } else if (names.isEmpty()) {
            ::close(found);
            return true;
        } else {
            enter(found);
        }
    }
    errno = EISDIR;
    return false;
}
