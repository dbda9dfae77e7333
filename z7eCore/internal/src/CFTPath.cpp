#include "CFTPath.h"

#include <QDir>

const QString CFTPath::PATH_AUTOSTART = QStringLiteral("autostart/");
const QString CFTPath::PATH_BIN = QStringLiteral("bin/");
const QString CFTPath::PATH_CONF = QStringLiteral("conf/");
const QString CFTPath::PATH_CONFIGURATIONS = QStringLiteral("configurations/");
const QString CFTPath::PATH_FIRMWARE = QStringLiteral("firmware/");
const QString CFTPath::PATH_LOGIC = QStringLiteral("logic/");
const QString CFTPath::PATH_PARAM = QStringLiteral("param/");
const QString CFTPath::PATH_SUBDEVICES = QStringLiteral("subdevices/");

namespace {

struct SRoot {
    CFTPath::EEntryPoint entryPoint;
    QLatin1String path;
};

// Inner directories stand before those that contain them.
constexpr SRoot cRoots[] = {
    { CFTPath::E_CONST_CONFIG, QLatin1String("/opt/QUILLON/etc/conf/") },
    { CFTPath::E_INSTALLATION, QLatin1String("/opt/QUILLON/") },
    { CFTPath::E_OPT, QLatin1String("/opt/") },
    { CFTPath::E_COMPANY, QLatin1String("/QUILLON/") },
    { CFTPath::E_TMP, QLatin1String("/tmp/") },
    { CFTPath::E_APPDATA, QLatin1String("/appdata/") },
    { CFTPath::E_ROOT, QLatin1String("/") },
};

} // namespace

QString CFTPath::toPath(EEntryPoint entryPoint)
{
    for (const SRoot& root : cRoots)
        if (root.entryPoint == entryPoint)
            return root.path;
    return "<invalid>";
}

CFTPath::EEntryPoint CFTPath::fromPath(const QString& path)
{
    if (!path.startsWith('/'))
        return E_NO_ENTRY_POINT;
    // With its end marked, so that "/tmp" is found and "/tmpfiles" isn't; cleaned, so that ".." can't lead elsewhere.
    const QString directory = QDir::cleanPath(path) + "/";
    for (const SRoot& root : cRoots)
        if (directory.startsWith(root.path))
            return root.entryPoint;
    return E_NO_ENTRY_POINT;
}
