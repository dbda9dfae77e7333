#include "Desktop.h"

#include <QDir>
#include <QStandardPaths>

#include <dlfcn.h>
#include <sys/mman.h>
#include <unistd.h>

QString Desktop::userDataDirectory()
{
    QString path = qEnvironmentVariable("APPDATA");
    if (path.isEmpty())
        path = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    path = QDir::cleanPath(path);
    return path.endsWith('/') ? path : path + '/';
}

QString Desktop::libraryDirectory(const void* member)
{
    Dl_info library = {};
    dladdr(member, &library);
    return QFileInfo(QFile::decodeName(library.dli_fname)).absolutePath() + '/';
}

bool Desktop::isMainThread()
{
    return gettid() == getpid();
}

void Desktop::preferLargePages(const void* begin, size_t size)
{
    constexpr size_t cLargePage = 2 << 20;
    if (size < 2 * cLargePage)
        return;
    // From the start of its first page: realloc() moves a block without copying only while all its pages are alike.
    const auto address = reinterpret_cast<uintptr_t>(begin);
    const uintptr_t inPage = address % uintptr_t(getpagesize());
    madvise(reinterpret_cast<void*>(address - inPage), size + inPage, MADV_HUGEPAGE);
}
