// The place and the owner of the compensation files.
#include "CCompensationXML.h"

#include "CDeviceFileSystem.h"
#include "CFilePlace.h"
#include "commandline.h"
#include "log.h"

#include <QFile>

#include <fcntl.h>
#include <grp.h>
#include <sys/stat.h>
#include <unistd.h>

namespace NLxc40 {

QString compensationFilePath(const char* name)
{
    const QString fileName = QString::fromLocal8Bit(name);
    if (fileName.split(QLatin1Char('/')).contains(QLatin1String(".."))) {
        Log::trace(NCmdLine::cDebugErrors, "\nE: LXC40. compensation file outside of the parameter folder: '%s'", name);
        return {};
    }
    return CDeviceFileSystem::qnConfigurationsPath() + QString::fromUtf8(NCmdLine::sCmdLine.ProjectName)
           + QLatin1Char('/') + CDeviceFileSystem::qnRelDeviceParamPath() + fileName;
}

void handOverToUsers(const QString& path)
{
    constexpr uid_t cRoot = 0;
    const CFilePlace place(path);
    const int file = place.error().isEmpty()
                         ? ::open(QFile::encodeName(place.path()).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC)
                         : -1;
    if (file < 0)
        return;
    ::fchmod(file, 0666);
    if (const group* staff = ::getgrnam("staff")) {
        const int result = ::fchown(file, cRoot, staff->gr_gid);
        Q_UNUSED(result) // fails for everybody but root, and the file serves all the same
    }
    ::close(file);
}

} // namespace NLxc40
