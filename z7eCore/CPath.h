// Directories of the installation. All end with "/"; with `create` a missing one is made.
#pragma once

#include "z7Export.h"

#include <QString>

class Z7_EXPORT CPath
{
public:
    // Parts from which the directories are put together.
    static const QString CPATH_COMPANY; // "QUILLON/"
    static const QString CPATH_CONF;    // "conf/"
    static const QString CPATH_LOG;     // "log/"
    static const QString CPATH_PLUGINS; // "plugins/"
    static const QString CPATH_CCONF;   // "etc/conf/"

    static QString appdataPath();                // "/QUILLON/": what the programs write
    static QString configPath(bool create);      // "/QUILLON/conf/"
    static QString logPath(bool create);         // "/QUILLON/log/"
    static QString constConfigPath(bool create); // "/opt/QUILLON/etc/conf/": what comes with the installation

    // On a PC, appdataPath() and the two below it lie in the user's own directory, which this function names. The PC
    // client sets it when it is loaded.
    static void setAppdataRoot(QString (*root)());

    // Makes a missing directory, with its parents, for owner and group to write to. What an administrator set stays. A
    // failure shows when something is written there.
    static void createDirectory(const QString& path);

    // "/" and the platform's own separator both count as one that is there already.
    static QString ensurePathSeparatorAtEnd(QString path);
    static QString ensurePathSeparatorAtStart(const QString& path);
    static QString removePathSeparatorAtStart(const QString& path);
};
