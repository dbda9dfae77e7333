#include "Desktop.h"

#include <QDir>
#include <QStandardPaths>

#include <dlfcn.h>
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
