// Opens and locks the files of areas. Everybody can write to their folder, so a file's name proves nothing.
#include "CAreaFile.h"

#include "NShmAreaId.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr const char* cFolder = "/dev/shm";
constexpr mode_t cAccessMode = 0660;

std::string pathOf(u32 areaId)
{
    const NShmAreaId::TName name = NShmAreaId::toName(areaId);
    if (name[0] == 0 || NShmAreaId::fromName(name.data()) != areaId)
        return {};
    return std::string(cFolder) + "/z7t-" + name.data();
}

// Null for a file of root, of our own user or of one of our groups: only its members can give a file to a group.
const char* reasonToDistrust(const struct stat& file)
{
    if (!S_ISREG(file.st_mode))
        return "It is not a regular file";
    if ((file.st_mode & S_IWOTH) != 0)
        return "Everybody may write to it";
    if (file.st_uid != 0 && file.st_uid != geteuid() && file.st_gid != getegid() && group_member(file.st_gid) == 0)
        return "It belongs to another user, and to none of our groups";
    return nullptr;
}

} // namespace

CAreaFile::CAreaFile(u32 areaId) : mAreaId(areaId), mPath(pathOf(areaId))
{
    mState = openAndLock();
}

CAreaFile::CAreaFile(u32 areaId, EUnnamed) : mAreaId(areaId), mPath(pathOf(areaId))
{
    if (!mPath.empty())
        mDescriptor = open(cFolder, O_TMPFILE | O_RDWR | O_CLOEXEC, cAccessMode);
    if (mDescriptor >= 0 && fchmod(mDescriptor, cAccessMode) == 0 && setLock(F_WRLCK))
        mState = eLocked;
}

CAreaFile::~CAreaFile()
{
    if (mDescriptor < 0)
        return;
    setLock(F_UNLCK); // closing isn't enough: a mapping keeps the file open, and so does a process forked meanwhile
    if (!mStaysOpen)
        close(mDescriptor);
}

CAreaFile::EState CAreaFile::openAndLock()
{
    for (;;) {
        mDescriptor = open(mPath.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
        if (mDescriptor < 0 && errno == ENOENT)
            return eMissing;
        struct stat file;
        if (mDescriptor < 0 || fstat(mDescriptor, &file) != 0)
            return refuse(std::strerror(errno));
        if (const char* reason = reasonToDistrust(file))
            return refuse(reason); // before the lock, which a stranger could hold for ever
        if (!setLock(F_WRLCK))
            return refuse(std::strerror(errno));

        // The one before us may have removed it.
        struct stat named;
        if (lstat(mPath.c_str(), &named) == 0 && named.st_ino == file.st_ino) {
            mSize = static_cast<u64>(named.st_size);
            return eLocked;
        }
        setLock(F_UNLCK);
        close(mDescriptor);
    }
}

// Said once: programs look for a missing area with every access.
CAreaFile::EState CAreaFile::refuse(const char* reason) const
{
    static std::mutex mutex;
    static auto& reported = *new std::set<u32>; // threads may outlive main
    const std::lock_guard<std::mutex> lock(mutex);
    if (reported.insert(mAreaId).second)
        std::fprintf(stderr, "The shared memory %s is not used: %s.\n", mPath.c_str(), reason);
    return eRefused;
}

bool CAreaFile::setLock(short type) const
{
    struct flock wholeFile = {};
    wholeFile.l_type = type;
    int result;
    do {
        result = fcntl(mDescriptor, F_OFD_SETLKW, &wholeFile);
    } while (result != 0 && errno == EINTR);
    return result == 0;
}

bool CAreaFile::giveName() const
{
    const std::string unnamed = "/proc/self/fd/" + std::to_string(mDescriptor);
    return linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, mPath.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

bool CAreaFile::removeName() const
{
    return unlink(mPath.c_str()) == 0 || errno == ENOENT;
}
