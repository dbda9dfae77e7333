// The names and texts of the library's codes.

#include "z7tShm.h"

namespace {

struct SErrorText {
    int code;
    const char* name;
    const char* text;
};

constexpr SErrorText cErrorTexts[] = {
    { 0, "SHM_ERR_NONE", "No error." },
    { SHM_ERR_GENERIC, "SHM_ERR_GENERIC", "Shm Error: Generic error." },
    { SHM_ERR_INVALID_AREA, "SHM_ERR_INVALID_AREA", "Shm Error: The shared memory area does not exist." },
    { SHM_ERR_INVALID_BLOCK, "SHM_ERR_INVALID_BLOCK", "Shm Error: The block does not exist in the area." },
    { SHM_ERR_INVALID_SUBINDEX, "SHM_ERR_INVALID_SUBINDEX", "Shm Error: The subindex in invalid." },
    { SHM_ERR_INVALID_DIMENSION, "SHM_ERR_INVALID_DIMENSION", "Shm Error: The dimension is invalid." },
};
constexpr SErrorText cUnknownError = { 0, "???", "unknown error code" };

const SErrorText& find(int code)
{
    for (const SErrorText& error : cErrorTexts)
        if (error.code == code)
            return error;
    return cUnknownError;
}

} // namespace

const char* shmErrorStr(int code)
{
    return find(code).name;
}

const char* shmErrorText(int code)
{
    return find(code).text;
}
