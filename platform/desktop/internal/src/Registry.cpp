#include "Registry.h"

#include "Desktop.h"

#include <QSettings>

bool Desktop::setRegistryValue(const QString& key, const QString& name, const QString& value)
{
    QSettings file(userDataDirectory() + "registry.ini", QSettings::IniFormat);
    file.setValue(key.toLower().replace('\\', '/') + '/' + name, value);
    file.sync();
    return file.status() == QSettings::NoError;
}
