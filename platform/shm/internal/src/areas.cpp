// Areas by name: each is a file in /dev/shm, mapped at most once into a process and never unmapped again.

#include "NShmAreaId.h"
#include "SDirectory.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <limits>
#include <new>
#include <string>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr const char* folder = "/dev/shm";
constexpr mode_t accessMode = 0660;

struct SMapping {
    u32 areaId;
    SDirectory* directory;
    const SMapping* older;
};
std::atomic<const SMapping*> newestMapping { nullptr };

class CFile
{
public:
    explicit CFile(int descriptor) : mDescriptor(descriptor) { }
    ~CFile()
    {
        if (mDescriptor >= 0)
            close(mDescriptor);
    }
    CFile(const CFile&) = delete;
    CFile& operator=(const CFile&) = delete;

    explicit operator bool() const { return mDescriptor >= 0; }
    int descriptor() const { return mDescriptor; }
    void keepOpen() { mDescriptor = -1; }

private:
    int mDescriptor;
};

// Held by the one thread of all processes that opens, makes or removes an area. The kernel releases it when the process
// is killed.
class CNamesLock
{
public:
    CNamesLock() : mFolder(open(folder, O_RDONLY | O_DIRECTORY | O_CLOEXEC))
    {
        int result;
        do {
            result = flock(mFolder.descriptor(), LOCK_EX);
        } while (result != 0 && errno == EINTR);
        mIsHeld = result == 0;
    }
    // Closing the folder isn't enough: a process forked by another thread meanwhile has it open too.
    ~CNamesLock() { flock(mFolder.descriptor(), LOCK_UN); }
    bool isHeld() const { return mIsHeld; }

private:
    CFile mFolder;
    bool mIsHeld = false;
};

u32 areaIdOf(const char* name)
{
    return NShmAreaId::fromName(name ? name : "");
}

// Empty for a number that is no name's id.
std::string pathOf(u32 areaId)
{
    const NShmAreaId::TName name = NShmAreaId::toName(areaId);
    if (name[0] == 0 || NShmAreaId::fromName(name.data()) != areaId)
        return {};
    return std::string(folder) + "/z7t-" + name.data();
}

void* mappedArea(u32 areaId)
{
    const SMapping* mapping = newestMapping.load(std::memory_order_acquire);
    while (mapping && mapping->areaId != areaId)
        mapping = mapping->older;
    if (!mapping || mapping->directory->removed.load(std::memory_order_relaxed))
        return nullptr;
    return mapping->directory->area();
}

void* remember(SDirectory* directory)
{
    newestMapping.store(new SMapping { directory->areaId, directory, newestMapping.load(std::memory_order_relaxed) },
                        std::memory_order_release);
    return directory->area();
}

SDirectory* map(const CFile& file, u64 fileSize)
{
    void* address = mmap(nullptr, fileSize, PROT_READ | PROT_WRITE, MAP_SHARED, file.descriptor(), 0);
    return address == MAP_FAILED ? nullptr : static_cast<SDirectory*>(address);
}

// Makers of areas that don't outlive them keep a shared lock on the file, which ends with them however they end.
bool isAbandoned(const SDirectory& directory, const CFile& file)
{
    return directory.removed.load()
           || (!(directory.flags & SHM_ALLOC_PERSISTANT) && flock(file.descriptor(), LOCK_EX | LOCK_NB) == 0);
}

bool removeName(SDirectory& directory)
{
    directory.removed = 1;
    if (unlink(pathOf(directory.areaId).c_str()) == 0 || errno == ENOENT)
        return true;
    directory.removed = 0;
    return false;
}

enum class EUnusable { Keep, Remove };

// The names lock must be held. A file that is cut off or overwritten is no area, nor is one of another layout. Only who
// wants to make the area removes it: it may still serve programs of another build.
void* openArea(u32 areaId, EUnusable unusable = EUnusable::Keep)
{
    if (void* area = mappedArea(areaId))
        return area;
    const std::string path = pathOf(areaId);
    const CFile file(open(path.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW));
    struct stat status;
    if (!file || fstat(file.descriptor(), &status) != 0)
        return nullptr;
    const u64 fileSize = static_cast<u64>(status.st_size);
    if (fileSize >= sizeof(SDirectory)) {
        SDirectory* directory = map(file, fileSize);
        if (!directory)
            return nullptr;
        const bool isOurs =
            directory->layout == SDirectory::mcLayout && directory->areaId == areaId && directory->fileSize == fileSize;
        if (isOurs && !isAbandoned(*directory, file))
            return remember(directory);
        if (isOurs)
            removeName(*directory);
        munmap(directory, fileSize);
    }
    if (unusable == EUnusable::Remove)
        unlink(path.c_str());
    return nullptr;
}

bool reserveMemory(const CFile& file, u64 fileSize)
{
    int error;
    do {
        error = posix_fallocate(file.descriptor(), 0, static_cast<off_t>(fileSize));
    } while (error == EINTR);
    return error == 0;
}

void initializeMutex(pthread_mutex_t& mutex)
{
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_setpshared(&attributes, PTHREAD_PROCESS_SHARED);
    pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&mutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

// The file gets its name when it is complete: nobody ever finds half an area. The names lock must be held.
void* createArea(u32 areaId, u32 size, u32 flags)
{
    const u64 mostBlocks = std::min<u64>(size / sizeof(SBlockHeader), SDirectory::mcMaxBlocks);
    const u64 areaSize = sizeof(SAreaHeader) + size + mostBlocks * (SDirectory::mcAlignment - 1);
    const u64 fileSize = sizeof(SDirectory) + areaSize;
    const std::string path = pathOf(areaId);
    if (path.empty() || areaSize > std::numeric_limits<u32>::max())
        return nullptr;
    CFile file(open(folder, O_TMPFILE | O_RDWR | O_CLOEXEC, accessMode));
    if (!file || fchmod(file.descriptor(), accessMode) != 0 || !reserveMemory(file, fileSize))
        return nullptr;
    SDirectory* directory = map(file, fileSize);
    if (!directory)
        return nullptr;
    new (directory) SDirectory;
    directory->layout = SDirectory::mcLayout;
    directory->areaId = areaId;
    directory->size = size;
    directory->flags = flags;
    directory->createrPid = static_cast<u32>(getpid());
    directory->fileSize = fileSize;
    directory->removed = 0;
    directory->state = 0;
    initializeMutex(directory->mutex);
    new (directory->area()) SAreaHeader { areaId, size, flags, directory->createrPid, {} };

    const bool isPersistent = flags & SHM_ALLOC_PERSISTANT;
    const std::string unnamed = "/proc/self/fd/" + std::to_string(file.descriptor());
    if ((!isPersistent && flock(file.descriptor(), LOCK_SH) != 0)
        || linkat(AT_FDCWD, unnamed.c_str(), AT_FDCWD, path.c_str(), AT_SYMLINK_FOLLOW) != 0) {
        munmap(directory, fileSize);
        return nullptr;
    }
    if (!isPersistent)
        file.keepOpen();
    return remember(directory);
}

} // namespace

void* shm_getHandle(u32 areaId)
{
    if (void* area = mappedArea(areaId))
        return area;
    const CNamesLock lock;
    return lock.isHeld() ? openArea(areaId) : nullptr;
}

void* shm_getHandleByName(const char* name)
{
    return shm_getHandle(areaIdOf(name));
}

void* shmMu_initialize(const char* name, u32 size, u32 flags)
{
    const u32 areaId = areaIdOf(name);
    const CNamesLock lock;
    if (!lock.isHeld())
        return nullptr;
    void* area = openArea(areaId, EUnusable::Remove);
    return area ? area : createArea(areaId, size, flags);
}

int shm_remove(const char* name)
{
    const CNamesLock lock;
    void* area = lock.isHeld() ? openArea(areaIdOf(name)) : nullptr;
    if (!area)
        return SHM_ERR_INVALID_AREA;
    return removeName(SDirectory::of(area)) ? 0 : SHM_ERR_GENERIC;
}
