#include "Registry.h"

#include "CPath.h"
#include "Desktop.h"
#include "SafeFile.h"

#include <QSettings>
#include <QTemporaryDir>

// QSettings gives its text only to a file, so it works on a copy.
bool Desktop::setRegistryValue(const QString& key, const QString& name, const QString& value)
{
    const QString path = userDataDirectory() + "registry.ini";
    const QTemporaryDir folder;
    QFile copy(folder.filePath("registry.ini"));
    if (!folder.isValid() || (QFile::exists(path) && !QFile::copy(path, copy.fileName())))
        return false;
    QSettings settings(copy.fileName(), QSettings::IniFormat);
    settings.allKeys(); // a section is parsed only when it is needed
    const bool isReadable = settings.status() == QSettings::NoError;
    settings.setValue(key.toLower().replace('\\', '/') + '/' + name, value);
    settings.sync();
    if (settings.status() == QSettings::AccessError || !copy.open(QIODevice::ReadOnly))
        return false;

    QString message;
    CPath::createDirectory(userDataDirectory());
    const auto save = isReadable ? saveFileSafely : replaceUnreadableFile;
    return save(path, copy.readAll(), copy.permissions(), message);
}
