// From a value on the command line to the bytes of an object.
#include "Value.h"

#include <gtest/gtest.h>

TEST(Value, TakesOnlyWhatFitsTheObject)
{
    const struct {
        const char* text;
        int size;
        const char* bytes; // null: refused
    } rows[] = {
        { "255", 1, "ff" },
        { "256", 1, nullptr },
        { "-1", 2, "ffff" },
        { "-128", 1, "80" },
        { "-129", 1, nullptr },
        { "0xB00", 4, "000b0000" },
        { "-9223372036854775808", 8, "0000000000000080" },
        { "1.5", 4, nullptr }, // no object holds a float
        { "1.5", 8, "000000000000f83f" },
        { "1.5", 2, nullptr },
        { "5", 160, nullptr }, // which of its elements?
        { "hex:01 02ff", 160, "0102ff" },
        { "hex:0102ff", 2, nullptr },
        { "hex:0x", 2, nullptr },
        { "five", 2, nullptr },
    };
    for (const auto& row : rows) {
        QByteArray value;
        EXPECT_EQ(valueFromText(row.text, row.size, value), row.bytes != nullptr) << row.text << " for " << row.size;
        if (row.bytes) {
            EXPECT_EQ(value.toHex(), row.bytes) << row.text;
        }
    }
}
