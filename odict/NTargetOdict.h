// What the functions of the object dictionary answer: addresses of object data and return codes.
#pragma once

#include "NTypes.h"
#include "z7Export.h"

namespace NTargetOdict {

// One element of an object, in the caller's own mapping of the shared memory.
struct SObjectAddress {
    void* address;
    u32 size; // bytes of one element: choose the access width by it
};

// The dictionary's own failures. Results are 0 or a count on success; any other negative code comes from the
// shared-memory library. odictErrorStr() and odictErrorText() explain them all.
enum EResult : int {
    SHMODICT_ERR_GENERIC = -33,
    SHMODICT_ERR_SHM = -34,       // the area could not be opened or made
    SHM_ODICT_ERR_INVALID = -35,  // an area of that name exists and is too small
    SHM_ODICT_ERR_INIT = -36,     // not filled completely yet
    SHM_ODICT_ERR_SEQUENCE = -37, // objects must be added in ascending order
    SHM_ODICT_ERR_FULL = -38,
    SHM_ODICT_ERR_NOT_READY = -39,
    SHM_ODICT_ERR_NOTFOUND = -40, // no such object
    SHM_ODICT_NOT_FOUND = -41,    // no such dictionary
    SHMODICT_ERR_SHM_BLOCK = -42,
    SHM_ODICT_ERR_VERSION = -43,
    SHM_ODICT_OBJECT_NOREAD = -44, // -44 to -48: answers of plug-ins
    SHM_ODICT_OBJECT_NOWRITE = -45,
    SHM_ODICT_OBJECT_LOCKED = -46,
    SHM_ODICT_TRANSACTION_FAILED = -47,
    SHM_ODIC_PLUIN_NOT_RESPONSIBLE = -48,
    SHM_ODICT_ACCESS_DENIED = -49, // the user level is too low
    SHM_ODICT_MAIN_THREAD_NOT_FOUND = -50,
    SHM_ODICT_ERROR_TASK_RESUME = -51
};

} // namespace NTargetOdict

extern "C" {

// Name and sentence of any return code. The texts are static.
Z7_EXPORT const char* odictErrorStr(int code);
Z7_EXPORT const char* odictErrorText(int code);
}
