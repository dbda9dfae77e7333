// The names of the error codes: looked up for log lines, and published in block "ERROR_TEXT".
#include "errortext.h"

#include "errorcodes.h"
#include "objectwriter.h"
#include "realtime.h"
#include "shmem.h"

#include <cstddef>
#include <cstdio>
#include <cstring>

namespace NDriveErrors {

namespace {

// Block 18 "ERROR_TEXT" of area "GLOBAL". Other processes show the names from it.
struct tsErrorBlock {
    u32 Version;
    u32 Language;
    u32 ErrorNo;
    char ErrorText[64];
    u8 reserved[52];
    u8 Block[34680]; // the table as it stands in the program, then zeros
};
static_assert(sizeof(tsErrorBlock) == NShMem::blockSize(NShMem::eBlock_ErrorText)
              && offsetof(tsErrorBlock, Block) == 128);
static_assert(sizeof(ErrorText) <= sizeof(tsErrorBlock::Block));

constexpr NShMem::Row cErrorObjects[] = {
    NShMem::group("ERROR_MESSAGES"),
    Z7_OBJECT_NAMED("O1200_Version", 0x1200, UNIT_U32, tsErrorBlock, Version),
    Z7_OBJECT_NAMED("O1201_Language", 0x1201, UNIT_U32, tsErrorBlock, Language),
    Z7_OBJECT_NAMED("O1202_ErrorNo", 0x1202, UNIT_U32, tsErrorBlock, ErrorNo),
    Z7_OBJECT_NAMED("O1203_ErrorText", 0x1203, UNIT_CHARSTR64, tsErrorBlock, ErrorText),
    Z7_OBJECT_NAMED("O1208_Block", 0x1208, UNIT_U8, tsErrorBlock, Block),
    NShMem::end(),
};
static_assert(NShMem::isSound(cErrorObjects, sizeof(tsErrorBlock)));

constexpr u32 cVersion = 0x10000;
constexpr size_t cRecordsInACycle = 64;

// Null for an unlisted code. The search is spread over several cycles, so that it never holds up anybody.
const char* find(int code)
{
    for (size_t i = 0; i < std::size(ErrorText) - 1; ++i) {
        if (i % cRecordsInACycle == 0)
            RealTime::RT_waitNextNRTCycle();
        if (ErrorText[i].code == static_cast<u32>(code))
            return ErrorText[i].name;
    }
    return nullptr;
}

void describeUnlisted(int code, char* buffer, size_t size)
{
    std::snprintf(buffer, size, "DERR::%04x_UnknownText", static_cast<u32>(code));
}

} // namespace

const char* getErrorTextPtr(int code)
{
    if (const char* name = find(code))
        return name;
    static char unlisted[sizeof tsErrorText::name];
    describeUnlisted(code, unlisted, sizeof unlisted);
    return unlisted;
}

void getErrorText(int code, char* buffer, int size)
{
    const size_t room = size > 0 ? static_cast<size_t>(size) : sizeof tsErrorText::name;
    if (const char* name = find(code))
        std::snprintf(buffer, room, "%s", name);
    else
        describeUnlisted(code, buffer, room);
}

u32 initModule(void*)
{
    tsErrorBlock* block = nullptr;
    if (!NShMem::mapCleared(block, NShMem::eBlock_ErrorText))
        return eERR_ShmNotFound;
    block->Version = cVersion;
    std::memcpy(block->Block, ErrorText, sizeof ErrorText);
    return 0;
}

void writeObjectDictionary(CCreateObjectDictionary*, u32)
{
    NShMem::writeBlock(NShMem::eBlock_ErrorText, cErrorObjects);
}

} // namespace NDriveErrors
