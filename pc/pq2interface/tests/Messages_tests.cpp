// The catalogue and the texts for the host.
#include "LibraryTest.h"

using Messages = Installation;

TEST_F(Messages, TheCatalogueNamesEachNumberByItsLastName)
{
    const std::pair<u32, const char*> cases[] = {
        { 0, "None" },
        { 1, "eW2_InputQuickStop" },
        { 39, "eERR_FollowingError" },
        { 302, "eERR_DC2_Voltage" },
        { 352, "eERR_FollwingError" },
        { 1027, "eERR_NoConnection to PQ2" },
        { 0x80000000, "eW2_31" },
        { 0xFFFFFFFF, "unknown message number: 4294967295" },
    };
    for (const auto& [number, text] : cases) {
        char narrow[64];
        u16 wide[64];
        EXPECT_EQ(PQ2_getErrorMessageU8(number, narrow), int(strlen(text)));
        EXPECT_EQ(PQ2_getErrorMessageU16(number, wide), int(strlen(text)));
        EXPECT_STREQ(narrow, text);
        EXPECT_EQ(QString::fromUtf16(wide), text);
    }
}

TEST_F(Messages, AMissingFileIsWrittenAndAnExistingOneReplacesAllTexts)
{
    const QString file = path("texts.int");
    QDir().mkpath(path(""));
    CPQ2_Message catalogue;
    EXPECT_EQ(catalogue.loadMessageFile(path("nowhere/texts.int")), 258);
    EXPECT_EQ(catalogue.loadMessageFile(file), 0);
    EXPECT_EQ(readFile(file).count('\n'), 340);
    EXPECT_TRUE(readFile(file).contains("\n       320 \"eERR_NotCalibrated\"\n"));
    EXPECT_EQ(catalogue.loadMessageFile(file), 0);
    EXPECT_EQ(catalogue.getMessage(0x80000000), "eW2_31");

    writeFile(file, "320 \"first\"\n 320 \"home %1 first\"\r\n321 \"a \"quoted\" word\"\nx \"zero\"");
    EXPECT_EQ(catalogue.loadMessageFile(file), 0);
    EXPECT_EQ(catalogue.getMessage(320), "home %1 first");
    EXPECT_EQ(catalogue.getMessage(321), "unknown message number: 321");
    EXPECT_EQ(catalogue.getMessage(0), "zero");
}

TEST_F(Messages, ALongTextOfTheFileIsCutForTheHostsBuffer)
{
    initialize();
    writeFile(path("texts.int"), "1 \"" + QByteArray(640, 'a') + "\"\n2 \"" + QString(640, u'ä').toLocal8Bit() + "\"");
    ASSERT_EQ(pq2Data().catalogue.loadMessageFile(path("texts.int")), 0);
    char narrow[257] = {};
    u16 wide[257] = {};
    narrow[256] = wide[256] = '!';
    for (const u32 number : { 1, 2 }) {
        EXPECT_EQ(PQ2_getErrorMessageU16(number, wide), 255);
        const int length = PQ2_getErrorMessageU8(number, narrow);
        EXPECT_EQ(length, QString::fromLocal8Bit(narrow).size());
        EXPECT_GE(strlen(narrow), 254u);
        EXPECT_EQ(std::tuple(wide[255], wide[256], narrow[255], narrow[256]), std::tuple(0, '!', 0, '!'));
    }
}

TEST_F(Messages, TheLastMessageNeverOutgrowsTheHostsBuffer)
{
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ(PQ2_cancelCommand(1), PQ2_NO_CONNECTION); // appends without clearing
    EXPECT_EQ(PQ2_getLastMessageU16(PQ2_MessageUtf16), 1023);
    EXPECT_THAT(PQ2_getLastMessageU8(), testing::EndsWith("eERR_NoConnection to PQ2"));
}

TEST_F(Messages, ErrorFlagsOfACardGiveALineEach)
{
    char text[300] = "untouched";
    PQ2_getRTC5_ErrorFlagMessageU8(0xFFFE'E000, text);
    EXPECT_STREQ(text, "untouched");
    PQ2_getRTC5_ErrorFlagMessageU8(0x1000A, text);
    EXPECT_STREQ(text, "(01) access denied\n(03) timeout\n(16) config error\n");
    PQ2_getRTC5_ErrorFlagMessageU8(0xFFFF'FFFF, text);
    EXPECT_LT(strlen(text), sizeof text);
}
