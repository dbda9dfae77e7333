// The reader of shared-memory layouts.
#include "ConfigTest.h"

using NZor7Config::TSharedMemoryMap;

TEST(SharedMemoryConfig, ReadsAreasAndTheirBlocksFromAFileWithIncludes)
{
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createSharedMemoryConfig(nullptr));
    ASSERT_TRUE(reader->loadConfig(TEST_DATA_DIR "/shm_layout.xml")) << reader->lastErrorMessage();

    const auto areas = reader->confData().value<TSharedMemoryMap>();
    EXPECT_EQ(areas.keys(), QStringList({ "ETHCAT", "GLOBAL" }));
    const auto global = areas["GLOBAL"];
    EXPECT_EQ(global.mode, "rw");
    EXPECT_EQ(global.blocks.keys(), QList<u32>({ 0, 10, 13 }));
    EXPECT_EQ(global.blocks[0].name, "DICTIONARY");
    EXPECT_EQ(global.blocks[0].size, 256u);
    EXPECT_EQ(global.blocks[13].name, "DRIVES_ACTUAL");
    EXPECT_EQ(areas["ETHCAT"].blocks[0].name, "");

    EXPECT_EQ(reader->metaData().date, QDate(2026, 12, 26));
    EXPECT_EQ(reader->metaData().author, "MK");
    EXPECT_EQ(reader->metaData().comment, "Test & more");
}

TEST(SharedMemoryConfig, TellsWhereAFileIsWrong)
{
    const char* root = "invalid root version - expected version >= 0.1";
    expectMessages(
        "SharedMemory", "CZor7SharedMemoryConfig",
        {
            { "<zor7sharedmemoryconfig version='1.0'|/>",
              "invalid root tag - expected <Zor7SharedMemoryConfig> but found <zor7sharedmemoryconfig>" },
            { "<Zor7SharedMemoryConfig|/>", root },
            { "<Zor7SharedMemoryConfig version='0.01'|/>", root },
            { "<Zor7SharedMemoryConfig version='1'>\n <SharedMemory id=''|/></Zor7SharedMemoryConfig>",
              "Shared Memory WITHOUT ID-attribute found." },
            { "<Zor7SharedMemoryConfig version='1'><SharedMemory id='A'/>\n\n"
              "  <SharedMemory id='%2'|><Block id='12abc'/></SharedMemory></Zor7SharedMemoryConfig>",
              "Block with wrong or without ID found. SharedMemory-id=\"%2\", Block-id=\"12abc\"" },
            { "<Zor7SharedMemoryConfig version='1'>"
              "<SharedMemory id='A'|><Block id='0x3B'><Size>-1</Size></Block></SharedMemory></Zor7SharedMemoryConfig>",
              "No or invalid size specified for block. SharedMemory-id=\"A\", Block-id=\"0x3B\", Size=\"-1\"" },
        });
}

TEST(SharedMemoryConfig, KeepsTheLastGoodResultWhenALaterFileIsBroken)
{
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createZor7Config("sharedMEMORY", nullptr));
    EXPECT_FALSE(reader->isValid());
    EXPECT_TRUE(reader->confData().value<TSharedMemoryMap>().isEmpty());
    ASSERT_TRUE(reader->loadConfig(TEST_DATA_DIR "/shm_layout.xml"));

    EXPECT_FALSE(reader->loadConfig("<Zor7SharedMemoryConfig version='1'><Shared", "buffer"));
    EXPECT_FALSE(reader->isValid());
    EXPECT_TRUE(reader->lastErrorMessage().startsWith("In QByteArray(\"buffer\") (line 1, column "))
        << reader->lastErrorMessage();
    EXPECT_EQ(reader->confData().value<TSharedMemoryMap>().size(), 2);

    EXPECT_TRUE(reader->loadConfig("<Zor7SharedMemoryConfig version='1'/>", "buffer"));
    EXPECT_TRUE(reader->confData().value<TSharedMemoryMap>().isEmpty());
    EXPECT_EQ(reader->metaData().author, "") << "the head of the file before";
}
