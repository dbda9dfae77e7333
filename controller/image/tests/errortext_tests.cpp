// The names of error codes.
#include "errorcodes.h"
#include "errortext.h"
#include "shmem.h"
#include "z7tShm.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(ErrorText, NamesACode)
{
    const struct {
        int code;
        const char* text;
    } codes[] = { { 0, "eERR_None" },
                  { 1, "eERR_False" },
                  { 0x5220, "eERR_ComputingCircuit" },
                  { 0x40000000, "eW2_30" },
                  { 0x119, "DERR::0119_UnknownText" },
                  { 0x12345, "DERR::12345_UnknownText" },
                  { -1, "DERR::ffffffff_UnknownText" } };
    for (const auto& code : codes) {
        EXPECT_STREQ(NDriveErrors::getErrorTextPtr(code.code), code.text);
        char buffer[64];
        NDriveErrors::getErrorText(code.code, buffer, 0);
        EXPECT_STREQ(buffer, code.text);
        NDriveErrors::getErrorText(code.code, buffer, 6);
        EXPECT_EQ(std::string(buffer), std::string(code.text, 5));
    }
}

TEST(ErrorText, IsPublishedAsAWhole)
{
    EXPECT_EQ(NDriveErrors::initModule(nullptr), u32 { eERR_ShmNotFound });
    void* global = shmMu_initialize(NShMem::cSHM_GlobalMemoryName, 1 << 17, 0);
    auto* block = static_cast<u8*>(shmMu_allocBlock(global, NShMem::eBlock_ErrorText, 34808));
    std::memset(block, 0xAA, 34808);
    EXPECT_EQ(NDriveErrors::initModule(nullptr), 0u);
    EXPECT_EQ(std::memcmp(block + 128, NDriveErrors::ErrorText, 23052), 0);
    EXPECT_EQ(std::count(block + 23180, block + 34808, 0), 34808 - 23180);
}
