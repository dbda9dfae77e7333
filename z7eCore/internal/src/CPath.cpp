#include "CPath.h"

#include "Nz7eGlobal.h"

#include <QDir>

const QString CPath::CPATH_COMPANY = QStringLiteral("QUILLON/");
const QString CPath::CPATH_CONF = QStringLiteral("conf/");
const QString CPath::CPATH_LOG = QStringLiteral("log/");
const QString CPath::CPATH_PLUGINS = QStringLiteral("plugins/");
const QString CPath::CPATH_CCONF = QStringLiteral("etc/conf/");

namespace {

QString (*appdataRoot)() = nullptr; // null on a controller

bool isSeparator(QChar c)
{
    return c == '/' || c == QDir::separator();
}

QString directory(const QString& path, bool create)
{
    if (create)
        CPath::createDirectory(path);
    return path;
}

} // namespace

QString CPath::appdataPath()
{
    return (appdataRoot ? appdataRoot() : "/") + CPATH_COMPANY;
}

void CPath::setAppdataRoot(QString (*root)())
{
    appdataRoot = root;
}

QString CPath::configPath(bool create)
{
    return directory(appdataPath() + CPATH_CONF, create);
}

QString CPath::logPath(bool create)
{
    return directory(appdataPath() + CPATH_LOG, create);
}

QString CPath::constConfigPath(bool create)
{
    return directory("/opt/" + CPATH_COMPANY + CPATH_CCONF, create);
}

void CPath::createDirectory(const QString& path)
{
    if (!QDir(path).exists() && QDir().mkpath(path))
        QFile::setPermissions(path, Nz7eGlobal::PATH_PERMISSIONS);
}

QString CPath::ensurePathSeparatorAtEnd(QString path)
{
    if (path.isEmpty() || !isSeparator(path.back()))
        path += '/';
    return path;
}

QString CPath::ensurePathSeparatorAtStart(const QString& path)
{
    return path.isEmpty() || !isSeparator(path.front()) ? "/" + path : path;
}

QString CPath::removePathSeparatorAtStart(const QString& path)
{
    return !path.isEmpty() && isSeparator(path.front()) ? path.mid(1) : path;
}
