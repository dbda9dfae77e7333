// Areas by name: each is a file in /dev/shm, mapped at most once into a process and never unmapped again.

#include "CAreaFile.h"
#include "NShmAreaId.h"
#include "SDirectory.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <limits>
#include <new>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

struct SMapping {
    u32 areaId;
    SDirectory* directory;
    const SMapping* older;
};
std::atomic<const SMapping*> newestMapping { nullptr };

u32 areaIdOf(const char* name)
{
    return NShmAreaId::fromName(name ? name : "");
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

void* remember(u32 areaId, SDirectory* directory)
{
    auto* mapping = new SMapping { areaId, directory, newestMapping.load() };
    while (!newestMapping.compare_exchange_weak(mapping->older, mapping)) { }
    return directory->area();
}

SDirectory* map(const CAreaFile& file, u64 fileSize)
{
    void* address = mmap(nullptr, fileSize, PROT_READ | PROT_WRITE, MAP_SHARED, file.descriptor(), 0);
    return address == MAP_FAILED ? nullptr : static_cast<SDirectory*>(address);
}

// Makers of areas that don't outlive them keep a shared flock() on the file, which ends with them however they end.
bool isAbandoned(const SDirectory& directory, const CAreaFile& file)
{
    return directory.removed.load()
           || (!(directory.flags & SHM_ALLOC_PERSISTANT) && flock(file.descriptor(), LOCK_EX | LOCK_NB) == 0);
}

// Also tells the processes that have the area mapped, unless the file is so damaged that there is no place for it.
bool removeArea(const CAreaFile& file)
{
    SDirectory* directory = file.size() >= sizeof(SDirectory) ? map(file, sizeof(SDirectory)) : nullptr;
    const bool canTell = directory && directory->layout == SDirectory::mcLayout;
    if (canTell)
        directory->removed = 1;
    const bool isRemoved = file.removeName();
    if (canTell && !isRemoved)
        directory->removed = 0;
    if (directory)
        munmap(directory, sizeof(SDirectory));
    return isRemoved;
}

enum class EFound { Area, Unusable, Abandoned };

// A file that is cut off or overwritten is no area, nor is one of another layout.
EFound judge(const SDirectory& directory, u32 areaId, const CAreaFile& file)
{
    if (directory.layout != SDirectory::mcLayout || directory.areaId != areaId || directory.fileSize != file.size()
        || !directory.isSound())
        return EFound::Unusable;
    return isAbandoned(directory, file) ? EFound::Abandoned : EFound::Area;
}

struct SOpened {
    EFound found;
    void* area; // null also when an area can't be mapped
};

SOpened openArea(u32 areaId, const CAreaFile& file)
{
    if (file.size() < sizeof(SDirectory))
        return { EFound::Unusable, nullptr };
    SDirectory* directory = map(file, file.size());
    if (!directory)
        return { EFound::Area, nullptr };
    const EFound found = judge(*directory, areaId, file);
    void* mapped = found == EFound::Area ? mappedArea(areaId) : nullptr;
    if (found == EFound::Area && !mapped)
        return { found, remember(areaId, directory) };
    munmap(directory, file.size());
    return { found, mapped };
}

bool reserveMemory(const CAreaFile& file, u64 fileSize)
{
    int error;
    do {
        error = posix_fallocate(file.descriptor(), 0, static_cast<off_t>(fileSize));
    } while (error == EINTR);
    return error == 0;
}

// The file gets its name when it is complete: nobody ever finds half an area.
void* createArea(u32 areaId, u32 size, u32 flags, bool& isNameTaken)
{
    const u64 mostBlocks = std::min<u64>(size / sizeof(SBlockHeader), SDirectory::mcMaxBlocks);
    const u64 areaSize = sizeof(SAreaHeader) + size + mostBlocks * (SDirectory::mcAlignment - 1);
    const u64 fileSize = sizeof(SDirectory) + areaSize;
    if (areaSize > std::numeric_limits<u32>::max())
        return nullptr;
    CAreaFile file(areaId, CAreaFile::eUnnamed);
    if (file.state() != CAreaFile::eLocked || !reserveMemory(file, fileSize))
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
    new (directory->area()) SAreaHeader { areaId, size, flags, directory->createrPid, {} };

    const bool isPersistent = flags & SHM_ALLOC_PERSISTANT;
    if ((!isPersistent && flock(file.descriptor(), LOCK_SH) != 0) || !file.giveName()) {
        isNameTaken = errno == EEXIST;
        munmap(directory, fileSize);
        return nullptr;
    }
    if (!isPersistent)
        file.keepOpen();
    return remember(areaId, directory);
}

} // namespace

void* shm_getHandle(u32 areaId)
{
    if (void* area = mappedArea(areaId))
        return area;
    const CAreaFile file(areaId);
    if (file.state() != CAreaFile::eLocked)
        return nullptr;
    const SOpened opened = openArea(areaId, file);
    if (opened.found == EFound::Abandoned) // an unusable one may still serve programs of another build
        removeArea(file);
    return opened.area;
}

void* shm_getHandleByName(const char* name)
{
    return shm_getHandle(areaIdOf(name));
}

void* shmMu_initialize(const char* name, u32 size, u32 flags)
{
    const u32 areaId = areaIdOf(name);
    for (;;) {
        const CAreaFile file(areaId);
        if (file.state() == CAreaFile::eRefused)
            return nullptr;
        if (file.state() == CAreaFile::eLocked) {
            const SOpened opened = openArea(areaId, file);
            if (opened.found == EFound::Area)
                return opened.area;
            if (!removeArea(file))
                return nullptr;
        }
        bool isNameTaken = false;
        void* area = createArea(areaId, size, flags, isNameTaken);
        if (!isNameTaken)
            return area;
    }
}

int shm_remove(const char* name)
{
    const CAreaFile file(areaIdOf(name));
    if (file.state() == CAreaFile::eMissing)
        return SHM_ERR_INVALID_AREA;
    return (file.state() == CAreaFile::eLocked ? removeArea(file) : file.removeName()) ? 0 : SHM_ERR_GENERIC;
}
