// Texts to numbers, revisions and UTF-16 fields, and back.
#include "CPath.h"
#include "CStr.h"

#include <QDataStream>
#include <QFileInfo>

#include <gtest/gtest.h>

#include <array>

namespace {

template<typename T>
void expectRange(bool (*convert)(const QString&, T&, int), const char* lowest, const char* highest,
                 std::initializer_list<const char*> refused)
{
    for (const char* text : { lowest, highest }) {
        T value = 42;
        EXPECT_TRUE(convert(text, value, 10)) << text;
        EXPECT_EQ(QString::number(value), text);
    }
    for (const char* text : refused) {
        T value = 42;
        EXPECT_FALSE(convert(text, value, 10)) << text;
        EXPECT_EQ(value, 42) << text;
    }
}

} // namespace

TEST(CStr, ConvertsExactlyTheRangeOfEachTypeAndElseLeavesTheTargetUntouched)
{
    expectRange<u8>(CStr::strToU8, "0", "255", { "256", "-1", "", "x", "1x" });
    expectRange<u16>(CStr::strToU16, "0", "65535", { "65536", "-1" });
    expectRange<u32>(CStr::strToU32, "0", "4294967295", { "4294967296", "-1" });
    expectRange<u64>(CStr::strToU64, "0", "18446744073709551615", { "18446744073709551616", "-1" });
    expectRange<i8>(CStr::strToI8, "-128", "127", { "-129", "128" });
    expectRange<i16>(CStr::strToI16, "-32768", "32767", { "-32769", "32768" });
    expectRange<i32>(CStr::strToI32, "-2147483648", "2147483647", { "-2147483649", "2147483648" });
    expectRange<i64>(CStr::strToI64, "-9223372036854775808", "9223372036854775807", { "9223372036854775808" });
}

TEST(CStr, ReadsCNotationInBaseZeroAndOffersDefaults)
{
    EXPECT_EQ(CStr::strToU32(7, "0x10", 0), 16u);
    EXPECT_EQ(CStr::strToU32(7, "010", 0), 8u);
    EXPECT_EQ(CStr::strToU32(7, "10", 0), 10u);
    EXPECT_EQ(CStr::strToU32(7, "0x10", 10), 7u);
    EXPECT_EQ(CStr::strToF64(7, "1.5"), 1.5);
    EXPECT_EQ(CStr::strToF64(7, "1,5"), 7);

    bool ok = true;
    EXPECT_EQ(CStr::strToU16("65536", &ok, 0), 0);
    EXPECT_FALSE(ok);
    EXPECT_EQ(CStr::strToU16("0xFFFF", nullptr, 0), 0xFFFF);
}

TEST(CStr, ReadsRevisionsOfOneOrTwoNumbers)
{
    const struct {
        const char* text;
        u32 revision; // 0: refused
        const char* written;
    } rows[] = {
        { "1", 0x10000, "1.000" },
        { "1.0", 0x10000, "1.000" },
        { "1.7", 0x10007, "1.007" },
        { "1.025", 0x10019, "1.025" },
        { "2.500", 0x201F4, "2.500" },
        { "65535.65535", 0xFFFFFFFF, "65535.65535" },
        { "", 0, "" },
        { "1.", 0, "" },
        { ".1", 0, "" },
        { "1.2.3", 0, "" },
        { "65536", 0, "" },
        { "1.0x7", 0, "" },
    };
    for (const auto& row : rows) {
        u32 revision = 0;
        EXPECT_EQ(CStr::stringToRevision(row.text, revision), row.revision != 0) << row.text;
        EXPECT_EQ(revision, row.revision) << row.text;
        if (row.revision != 0) {
            EXPECT_EQ(CStr::revisionToString(revision), row.written);
        }
    }
}

TEST(CStr, KeepsAVersionAsAFixedPointNumberThatReadsBackAsWritten)
{
    const struct {
        const char* text;
        u32 number;
    } rows[] = {
        { "0.0", 0 }, { "0.1", 6554 }, { "1.0", 0x10000 }, { "1.25", 0x14000 }, { "65535.99998", 0xFFFFFFFF },
    };
    for (const auto& row : rows) {
        u32 number = 1;
        EXPECT_TRUE(CStr::strToFixPoint(row.text, number)) << row.text;
        EXPECT_EQ(number, row.number) << row.text;
        EXPECT_EQ(CStr::fixPointToStr(number), row.text);
    }
    for (const char* text : { "", "1.", ".5", "-1.0", "1.2.3", "1,5", "65536", "65535.999999" }) {
        u32 number = 42;
        EXPECT_FALSE(CStr::strToFixPoint(text, number)) << text;
        EXPECT_EQ(number, 42u);
    }
}

TEST(CStr, FillsUtf16FieldsUpToTheirEndAndNotBeyond)
{
    const struct {
        int size; // bytes
        QString kept;
    } rows[] = { { 0, "" }, { 1, "" }, { 2, "" }, { 5, "a" }, { 6, "ab" }, { 8, "ab\u20AC" }, { 12, "ab\u20AC" } };
    for (const auto& row : rows) {
        std::array<u16, 8> field;
        field.fill(0xEEEE);
        CStr::toUtf16("ab\u20AC", field.data(), row.size);
        EXPECT_EQ(CStr::fromUtf16(field.data(), row.size), row.kept) << row.size;
        const u8* bytes = reinterpret_cast<const u8*>(field.data());
        EXPECT_EQ(bytes[row.size], 0xEE) << row.size;
        for (int i = row.kept.size() * 2; i < row.size; ++i)
            EXPECT_EQ(bytes[i], 0) << row.size;
    }
    const u16 unterminated[] = { 'a', 'b', 'c' };
    EXPECT_EQ(CStr::fromUtf16(unterminated, 4), "ab");
}

TEST(CStr, PutsLogFilesIntoTheLogDirectoryThatItCreates)
{
    EXPECT_EQ(CStr::createLogFileName("some/where/trace.old.txt", false), "/QUILLON/log/trace.old.log");
    EXPECT_EQ(CStr::createLogFileName("", false), "/QUILLON/log/z7eCore_tests.log");
    EXPECT_TRUE(QRegExp("/QUILLON/log/a_PID\\d+\\.log").exactMatch(CStr::createLogFileName("a", true)));
    EXPECT_TRUE(QFileInfo("/QUILLON/log").isDir());
}

TEST(CStr, SaysWhatWentWrongWithAStream)
{
    QDataStream stream(QByteArray("\0\0", 2));
    QString error = "untouched";
    EXPECT_TRUE(CStr::inStreamStatus(stream, "Port", error));
    EXPECT_EQ(error, "untouched");

    quint32 value = 0;
    stream >> value;
    EXPECT_FALSE(CStr::inStreamStatus(stream, "Port", error));
    EXPECT_EQ(error, "Stream ERROR while reading value \"Port\" : The data stream has read past the end of the data.");
}
