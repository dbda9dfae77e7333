// Reads and writes the file of an EEPROM.
#include "SStoredEeprom.h"

#include <cstdio>
#include <cstring>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

namespace {
const std::filesystem::path cFolder = "/QUILLON/simulation";
}

SStoredEeprom::Bytes SStoredEeprom::load() const
{
    Bytes bytes;
    bytes.fill(0xFF);
    const int file = open((cFolder / name).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return bytes;
    if (read(file, bytes.data(), bytes.size()) < 0)
        std::fprintf(stderr, "The simulated EEPROM %s/%s can't be read: %s\n", cFolder.c_str(), name, strerror(errno));
    close(file);
    return bytes;
}

void SStoredEeprom::store(const Bytes& bytes) const
{
    std::error_code ignored; // opening the file tells what is wrong
    std::filesystem::create_directories(cFolder, ignored);
    const int file = open((cFolder / name).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0664);
    if (file < 0 || write(file, bytes.data(), bytes.size()) != ssize_t(bytes.size()))
        std::fprintf(stderr, "The simulated EEPROM %s/%s can't be written: %s\n", cFolder.c_str(), name,
                     strerror(errno));
    if (file >= 0)
        close(file);
}
