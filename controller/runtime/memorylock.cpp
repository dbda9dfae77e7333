// Keeps the program in memory, so that no task ever waits for the disk.
#include "memorylock.h"

#include <cstdint>
#include <cstring>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

namespace RealTime {

namespace {

// Qt brings the calendars, alphabets and code pages of the whole world along: 30 MB, more than all the rest of the
// program, and nothing that a cycle looks at.
constexpr char cLocaleTables[] = "/libicudata.";

int releaseLocaleTables(dl_phdr_info* library, size_t, void*)
{
    if (std::strstr(library->dlpi_name, cLocaleTables) == nullptr)
        return 0;
    const auto page = static_cast<std::uintptr_t>(getpagesize());
    for (int i = 0; i < library->dlpi_phnum; ++i) {
        const auto& segment = library->dlpi_phdr[i];
        if (segment.p_type != PT_LOAD || (segment.p_flags & PF_W) != 0)
            continue; // only what the file can give back unchanged
        void* begin = reinterpret_cast<void*>((library->dlpi_addr + segment.p_vaddr) / page * page);
        const size_t length = segment.p_memsz / page * page;
        if (munlock(begin, length) == 0)
            madvise(begin, length, MADV_DONTNEED);
    }
    return 1;
}

} // namespace

bool lockMemory()
{
    if (mlockall(MCL_CURRENT | MCL_FUTURE) != 0)
        return false;
    dl_iterate_phdr(releaseLocaleTables, nullptr);
    return true;
}

} // namespace RealTime
