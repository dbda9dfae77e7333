// The file tree of a controller as file transfer sees it: entry points and the directories below them.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

#include <QString>

class Z7_EXPORT CFTPath
{
public:
    enum EEntryPoint : u32 {
        E_NO_ENTRY_POINT = 0,
        E_CONST_CONFIG = 1, // "/opt/QUILLON/etc/conf/"
        E_COMPANY = 2,      // "/QUILLON/"
        E_INSTALLATION = 4, // "/opt/QUILLON/"
        E_TMP = 8,          // "/tmp/"
        E_ROOT = 16,        // "/"
        E_OPT = 32,         // "/opt/"
        E_APPDATA = 64      // "/appdata/"
    };

    static const QString PATH_AUTOSTART;      // "autostart/"
    static const QString PATH_BIN;            // "bin/"
    static const QString PATH_CONF;           // "conf/"
    static const QString PATH_CONFIGURATIONS; // "configurations/"
    static const QString PATH_FIRMWARE;       // "firmware/"
    static const QString PATH_LOGIC;          // "logic/"
    static const QString PATH_PARAM;          // "param/"
    static const QString PATH_SUBDEVICES;     // "subdevices/"

    static QString toPath(EEntryPoint entryPoint); // "<invalid>" for any other value

    // The innermost entry point that holds the absolute path; E_NO_ENTRY_POINT for a path that isn't absolute.
    static EEntryPoint fromPath(const QString& path);
};
