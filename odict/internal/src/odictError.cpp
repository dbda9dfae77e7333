// Names and texts of the dictionary's return codes.
#include "NTargetOdict.h"

#include "z7tShm.h"

namespace {

using namespace NTargetOdict;

struct SCode {
    int code;
    const char* name;
    const char* text;
};

#define CODE(name, text)  \
    {                     \
        name, #name, text \
    }
constexpr SCode cCodes[] = {
    CODE(SHMODICT_ERR_GENERIC, "Odict Error: Generic error."),
    CODE(SHMODICT_ERR_SHM, "Odict Error: The odict SHM area could not be opened."),
    CODE(SHM_ODICT_ERR_INVALID, "Odict Error: The odict SHM area is invalid."),
    CODE(SHM_ODICT_ERR_INIT, "Odict Error: The odict is not initialized yet."),
    CODE(SHM_ODICT_ERR_SEQUENCE, "Odict Error: Wrong sequence of indices while adding objects."),
    CODE(SHM_ODICT_ERR_FULL, "Odict Error: Object cannot be added. The odict is full."),
    CODE(SHM_ODICT_ERR_NOT_READY, "getObject Error: The odict is not ready yet."),
    CODE(SHM_ODICT_ERR_NOTFOUND, "getObject Error: The object is not found in the odict."),
    CODE(SHM_ODICT_NOT_FOUND, "Odict Error: Invalid odict id."),
    CODE(SHMODICT_ERR_SHM_BLOCK, "getObject Error: The block is not found in shared memory."),
    CODE(SHM_ODICT_ERR_VERSION, "Odict Error: Wrong odict version."),
    CODE(SHM_ODICT_OBJECT_NOREAD, "Odict Plugin Error: Read access is not permitted."),
    CODE(SHM_ODICT_OBJECT_NOWRITE, "Odict Plugin Error: Write access is not permitted."),
    CODE(SHM_ODICT_OBJECT_LOCKED, "Odict Plugin Error: Object is locked. Try again later."),
    CODE(SHM_ODICT_TRANSACTION_FAILED, "Odict Plugin Error: Object is temporarily not accessible."),
    CODE(SHM_ODIC_PLUIN_NOT_RESPONSIBLE, "Odict Plugin Error: Plugin is not responsible for this object."),
    CODE(SHM_ODICT_ACCESS_DENIED, "Odict Error: Access denied. User level is too low."),
    CODE(SHM_ODICT_MAIN_THREAD_NOT_FOUND, "Odict Error: MBox thread in firmware session not found."),
    CODE(SHM_ODICT_ERROR_TASK_RESUME, "Odict Error: Cannot resume MBox thread in firmware session."),
};
#undef CODE

const SCode* findCode(int code)
{
    for (const SCode& known : cCodes)
        if (known.code == code)
            return &known;
    return nullptr;
}

} // namespace

const char* odictErrorStr(int code)
{
    const SCode* known = findCode(code);
    return known ? known->name : shmErrorStr(code);
}

const char* odictErrorText(int code)
{
    const SCode* known = findCode(code);
    return known ? known->text : shmErrorText(code);
}
