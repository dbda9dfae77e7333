// Dictionary files read as the places of objects in shared memory.
#include "ConfigTest.h"

using NZor7Config::SObjectMapping;
using NZor7Config::TMappingDictionaryMap;

namespace {

QByteArray dictionary(const QByteArray& id, const QByteArray& content)
{
    return "<Dictionary id='" + id + "'><Name>dictionary " + id + "</Name>" + content + "</Dictionary>";
}

QByteArray object(const QByteArray& id, const QByteArray& name = {})
{
    return "<Object id='" + id + "'><Name>" + name + "</Name><Link offset='0'/><Unit>UNIT_U8</Unit></Object>";
}

class ObjectServerConfig : public testing::Test
{
protected:
    bool load(const QByteArray& content)
    {
        return mReader->loadConfig("<Zor7ObjectServerConfig version='0.1'>" + content + "</Zor7ObjectServerConfig>",
                                   "test");
    }

    TMappingDictionaryMap dictionaries() const { return mReader->confData().value<TMappingDictionaryMap>(); }
    SObjectMapping firstObject() const { return dictionaries().first().objects.first(); }

    std::unique_ptr<ICZor7Config> mReader { CZor7ConfigFactory::createObjectServerConfig(nullptr) };
};

} // namespace

TEST_F(ObjectServerConfig, FindsThePlaceOfEveryObjectInSharedMemory)
{
    ASSERT_TRUE(mReader->loadConfig(TEST_DATA_DIR "/dictionary.xml")) << mReader->lastErrorMessage();
    ASSERT_EQ(dictionaries().keys(), QList<u32>({ 0 }));
    const auto main = dictionaries()[0];
    EXPECT_EQ(main.name, "mainOdict");

    const struct {
        const char* name;
        const char* area;
        NObjectData::SObjectData object; // id, three levels, area, block, offset, unit, size, length, dimension
    } expected[] = {
        { "ProgramState", "GLOBAL", { 0xA00, 1, 3, 1, 0, 10, 16, NUnits::UNIT_U16, 2, 1, 1, 1 } },
        { "DriveName", "GLOBAL", { 0xD00, 2, 2, 2, 0, 13, 0, NUnits::UNIT_CHAR, 1, 32, 512, 8 } },
        { "DriveMode", "GLOBAL", { 0xD01, 1, 1, 1, 0, 13, 32, NUnits::UNIT_I32, 4, 1, 512, 8 } },
        { "DriveCount", "GLOBAL", { 0xD80, 1, 1, 1, 0, 13, 4096, NUnits::UNIT_U32, 4, 1, 1, 1 } },
        { "BusOutputs", "ZFBUS4", { 0x3000, 1, 1, 1, 0, 1, 0, NUnits::UNIT_U8, 1, 384, 1, 1 } },
    };
    ASSERT_EQ(main.objects.size(), int(std::size(expected)));
    auto found = main.objects.begin();
    for (const auto& row : expected) {
        EXPECT_EQ(found->name, row.name);
        EXPECT_EQ(found->sharedMemory, row.area) << row.name;
        EXPECT_EQ(memcmp(&found->object, &row.object, sizeof(row.object)), 0) << row.name;
        ++found;
    }
}

TEST_F(ObjectServerConfig, ForgetsTheDimensionInWhichALoadFailed)
{
    EXPECT_FALSE(load(dictionary("0", "<SharedMemory id='A'><Block id='7'><Dimension count='8' elementsize='512'>"
                                      "<Object/></Dimension></Block></SharedMemory>")));
    ASSERT_TRUE(load(dictionary("0", "<SharedMemory id='A'><Group>" + object("1") + "</Group></SharedMemory>")));
    const NObjectData::SObjectData found = firstObject().object;
    EXPECT_EQ(u32(found.dimCount), 1u); // copies: the fields of the packed record aren't aligned
    EXPECT_EQ(u32(found.dimSize), 1u);
    EXPECT_EQ(u32(found.blockId), 7u) << "outside a block: the one entered last";
}

TEST_F(ObjectServerConfig, MergesDictionariesOfOneIdAndKeepsAllTheirObjects)
{
    const auto block = [](const QByteArray& objects) {
        return "<SharedMemory id='A'><Block id='1'>" + objects + "</Block></SharedMemory>";
    };
    ASSERT_TRUE(load(dictionary("16", block(object("1", "replaced") + object("1", "first") + object("2", "other")))
                     + dictionary("0x10", block(object("1", "second")))
                     + dictionary("020", block(object("1", "third")))));
    ASSERT_EQ(dictionaries().keys(), QList<u32>({ 16 }));
    const NZor7Config::SDictionary merged = dictionaries()[16];
    EXPECT_EQ(merged.name, "dictionary 020");
    QStringList names;
    for (const SObjectMapping& mapping : merged.objects)
        names.append(mapping.name);
    EXPECT_EQ(names, QStringList({ "first", "second", "third", "other" }));
}

TEST_F(ObjectServerConfig, SkipsObjectsThatStandInNoArea)
{
    ASSERT_TRUE(
        load(dictionary("0", object("1") + "<Group>" + object("2") + "<Block id='1'>" + object("3")
                                 + "</Block><SharedMemory id='A'><Group><SharedMemory id='B'><Group>" + object("4")
                                 + "</Group></SharedMemory>" + object("5") + "</Group></SharedMemory></Group>")));
    EXPECT_EQ(dictionaries()[0].objects.keys(), QList<u32>({ 5 }));
    EXPECT_EQ(firstObject().sharedMemory, "A");
}

TEST_F(ObjectServerConfig, KeepsTheLastGoodResultWhenALaterDictionaryIsBroken)
{
    ASSERT_TRUE(load(dictionary("3", "")));
    EXPECT_FALSE(load(dictionary("4", "") + "<Dictionary/>"));
    EXPECT_EQ(dictionaries().keys(), QList<u32>({ 3 }));
}

TEST_F(ObjectServerConfig, TellsWhereAFileIsWrong)
{
    // The start of a document down to a block, and of one down to an object with its id.
#define BLOCK "<Zor7ObjectServerConfig version='0.1'><Dictionary id='0'><SharedMemory id='A'>\n<Block id='1'>"
#define END "</Block></SharedMemory></Dictionary></Zor7ObjectServerConfig>"
#define OBJECT(ATTRIBUTES, CONTENT) BLOCK "\n<Object " ATTRIBUTES ">" CONTENT "</Object>" END
    expectMessages(
        "ObjectServer", "CZor7AbstractConfig",
        {
            { "<Zor7ObjectServerConfig version='1'><Dictionary id='1a'|/></Zor7ObjectServerConfig>",
              "invalid numeric dictionary id attribute: 1a" },
            { "<Zor7ObjectServerConfig version='1'><Dictionary|/></Zor7ObjectServerConfig>",
              "dictionary element must have numeric id attribute" },
            { BLOCK "<Group><Block id='-1'|/></Group>" END, "invalid numeric block id attribute: -1" },
            { BLOCK "<Group><Block id=''|/></Group>" END, "block element must have numeric id attribute" },
            { BLOCK "<Dimension count='x'|/>" END, "invalid numeric dimension count attribute: x" },
            { BLOCK "<Dimension elementsize='1'|/>" END, "dimension element must have numeric count attribute" },
            { BLOCK "<Dimension count='1' elementsize='4294967296'|/>" END,
              "invalid numeric dimension elementsize attribute: 4294967296" },
            { BLOCK "<Dimension count='1'|/>" END, "dimension element must have numeric elementsize attribute" },
            { OBJECT("id='%1'|", ""), "invalid numeric object id: %1" },
            { OBJECT("r='1'|", ""), "object must have numeric id" },
            { OBJECT("id='1' r='70000'|", ""), "invalid numeric object read level: 70000" },
            { OBJECT("id='1' r=''|", ""), "invalid numeric object read level: " },
            { OBJECT("id='1' w='x'|", ""), "invalid numeric object write level: x" },
            { OBJECT("id='1' v='x'|", ""), "invalid numeric object visible level: x" },
            { OBJECT("id='1'|", ""), "object must have link element" },
            { OBJECT("id='1'", "<Link offset='x'|/>"), "invalid numeric link offset: x" },
            { OBJECT("id='1'", "<Link|/>"), "link element must have numeric offset attribute" },
            { OBJECT("id='1'", "<Link offset='0'/><ArrayLength|>many</ArrayLength>"),
              "non-numeric array size many given" },
            { OBJECT("id='1'|", "<Link offset='0'/>"), "object must have unit tag" },
            { OBJECT("id='1'", "<Link offset='0'/><Unit|> UNIT_U8</Unit>"), "unkonwn unit given:  UNIT_U8" },
        });
#undef OBJECT
#undef END
#undef BLOCK
}
