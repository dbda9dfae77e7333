#include "Desktop.h"

#include <QDir>
#include <QStandardPaths>

QString Desktop::userDataDirectory()
{
    QString path = qEnvironmentVariable("APPDATA");
    if (path.isEmpty())
        path = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    path = QDir::cleanPath(path);
    return path.endsWith('/') ? path : path + '/';
}
