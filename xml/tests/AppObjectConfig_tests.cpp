// Dictionary files read as the tree of objects that a PC program shows.
#include "ConfigTest.h"

using NZor7Config::SGroup;
using NZor7Config::SNode;
using NZor7Config::SObject;
using NZor7Config::TAppDictionaryMap;
using TNode = CTreeNode<SNode*>;

namespace {

QByteArray object(const QByteArray& id, const QByteArray& content = {}, const QByteArray& unit = "UNIT_U16")
{
    return "<Object id='" + id + "'><Name>" + id + "</Name><Unit>" + unit + "</Unit>" + content + "</Object>";
}

// Takes the trees of each load over from the reader.
class AppObjectConfig : public testing::Test
{
protected:
    ~AppObjectConfig() override
    {
        for (TNode* root : qAsConst(mRoots)) {
            deleteValues(root);
            delete root;
        }
    }

    static void deleteValues(const TNode* node)
    {
        delete node->data();
        for (const TNode* child : node->children())
            deleteValues(child);
    }

    TAppDictionaryMap take()
    {
        const auto dictionaries = mReader->confData().value<TAppDictionaryMap>();
        for (const auto& dictionary : dictionaries)
            mRoots.append(dictionary.root);
        return dictionaries;
    }

    TAppDictionaryMap load(const QByteArray& content)
    {
        EXPECT_TRUE(
            mReader->loadConfig("<Zor7ObjectServerConfig version='1'>" + content + "</Zor7ObjectServerConfig>", "test"))
            << mReader->lastErrorMessage();
        return take();
    }

    static const SObject& objectAt(const TNode* node) { return dynamic_cast<const SObject&>(*node->data()); }

    // The tree in one line: group(object*dimension object ...)
    static QString text(const TNode* node)
    {
        QStringList texts;
        for (const TNode* child : node->children()) {
            if (child->data()->nodeType == NZor7Config::eNodeGroup)
                texts.append(dynamic_cast<const SGroup&>(*child->data()).name + "(" + text(child) + ")");
            else
                texts.append(objectAt(child).name + "*" + QString::number(objectAt(child).dimension));
        }
        return texts.join(' ');
    }

    std::unique_ptr<ICZor7Config> mReader { CZor7ConfigFactory::createAppObjectConfig(nullptr) };

private:
    QList<TNode*> mRoots;
};

} // namespace

TEST_F(AppObjectConfig, ShowsTheDictionaryOfTheControllerAsATree)
{
    ASSERT_TRUE(mReader->loadConfig(TEST_DATA_DIR "/dictionary.xml")) << mReader->lastErrorMessage();
    const auto main = take()[0];
    EXPECT_EQ(main.name, "mainOdict");
    EXPECT_EQ(text(main.root),
              "ACTUAL(PROGRAM(ProgramState*1) DRIVES(DriveName*8 DriveMode*8 DriveCount*1)) BusOutputs*1");

    const SObject& state = objectAt(main.root->child(0)->child(0)->child(0));
    EXPECT_EQ(state.unit, NUnits::UNIT_U16);
    EXPECT_EQ(state.writeLevel, 3);
    ASSERT_TRUE(state.bitSet);
    EXPECT_EQ(state.bitSet->keys(), QList<u32>({ 0, 15 }));
    EXPECT_EQ(state.bitSet->value(15).name, "(15)Stopped");
    EXPECT_TRUE(state.bitSet->value(15).invert);
    EXPECT_EQ(state.enumItems, nullptr);

    const SObject& mode = objectAt(main.root->child(0)->child(1)->child(1));
    ASSERT_TRUE(mode.enumItems && mode.maxObjects);
    EXPECT_EQ(*mode.enumItems, (QMap<i64, QString> { { -1, "Off" }, { 16, "Position" } }));
    EXPECT_EQ(mode.minValue, "-1");
    EXPECT_TRUE(mode.maxValue.isNull());
    EXPECT_EQ(*mode.maxObjects, QList<u32>({ 0x3801, 0x3802 }));
    EXPECT_EQ(mode.minObjects, nullptr);
}

TEST_F(AppObjectConfig, ContinuesADictionaryThatStandsInSeveralElements)
{
    const auto dictionaries =
        load("<Dictionary id='16'><Name>old</Name>" + object("1") + "<Group>" + object("2")
             + "</Group></Dictionary><Dictionary id='0x10'><Dimension count='3'>" + object("3")
             + "<Dimension count='2'>" + object("4") + "</Dimension>" + object("5") + "</Dimension></Dictionary>");
    ASSERT_EQ(dictionaries.keys(), QList<u32>({ 16 }));
    EXPECT_EQ(dictionaries[16].name, "");
    EXPECT_EQ(text(dictionaries[16].root), "1*1 (2*1) 3*3 4*2 5*1");
}

TEST_F(AppObjectConfig, LeavesOutObjectsOfUnknownUnitsWithAWarning)
{
    const auto dictionaries = load("<Dictionary id='0'>" + object("1", "", "UNIT_XYZ") + object("2") + "</Dictionary>");
    EXPECT_EQ(text(dictionaries[0].root), "2*1");
    EXPECT_EQ(mReader->warnings(), QStringList("Object '1' was skipped."));
    EXPECT_EQ(mReader->lastErrorMessage(), "");
    mReader->clearWarnings();
    EXPECT_FALSE(mReader->hasWarnings());
}

TEST_F(AppObjectConfig, ReportsEverythingThatIsWrongWithAnObject)
{
    CPostedTexts posted;
    const std::unique_ptr<ICZor7Config> reader(CZor7ConfigFactory::createAppObjectConfig(posted.log()));
    EXPECT_FALSE(reader->loadConfig("<Zor7ObjectServerConfig version='1'><Dictionary id='0'>" + object("1")
                                        + "</Dictionary><Dictionary id='0'><Object r='x'><Unit>UNIT_U8</Unit></Object>"
                                          "</Dictionary></Zor7ObjectServerConfig>",
                                    "test"));
    const QStringList texts = posted.take();
    ASSERT_EQ(texts.size(), 3);
    EXPECT_TRUE(texts[0].endsWith("object must have an id attribute"));
    EXPECT_TRUE(texts[1].endsWith("object read level attribute is not a valid u16 value"));
    EXPECT_TRUE(texts[2].endsWith("object must have a name element"));
    EXPECT_TRUE(reader->confData().value<TAppDictionaryMap>().isEmpty());
}

TEST_F(AppObjectConfig, TellsWhereAFileIsWrong)
{
#define DICTIONARY(CONTENT) \
    "<Zor7ObjectServerConfig version='1'>\n<Dictionary id='0'>" CONTENT "</Dictionary></Zor7ObjectServerConfig>"
#define OBJECT(ATTRIBUTES, CONTENT) \
    DICTIONARY("<Object " ATTRIBUTES "><Name>N</Name><Unit>UNIT_U16</Unit>" CONTENT "</Object>")
    expectMessages(
        "AppObject", "CZor7AppObjectConfig",
        {
            { "<Zor7AppObjectConfig version='1'|/>",
              "invalid root tag - expected <Zor7ObjectServerConfig> but found <Zor7AppObjectConfig>" },
            { "<Zor7ObjectServerConfig version='1'><Dictionary|/></Zor7ObjectServerConfig>",
              "dictionary must have numeric id" },
            { "<Zor7ObjectServerConfig version='1'><Dictionary id='x'|/></Zor7ObjectServerConfig>",
              "invalid numeric dictionary id: x" },
            { DICTIONARY("<Group><Dimension|/></Group>"), "dimension element must have numeric count attribute" },
            { DICTIONARY("<Block><Dimension count='-1'|/></Block>"), "invalid numeric dimension count attribute: -1" },
            { OBJECT("id='x'|", ""), "object must have an id attribute" },
            { OBJECT("id='1' r='65536'|", ""), "object read level attribute is not a valid u16 value" },
            { OBJECT("id='1' w=''|", ""), "object write level attribute is not a valid u16 value" },
            { OBJECT("id='1' v='x'|", ""), "object visible level attribute is not a valid u16 value" },
            { DICTIONARY("<Object id='1'|><Unit>UNIT_U16</Unit></Object>"), "object must have a name element" },
            { DICTIONARY("<Object id='1'|><Name>N</Name></Object>"), "object must have unit tag" },
            { OBJECT("id='1'", "<ArrayLength|>x</ArrayLength>"), "unconvertible array length given: x" },
            { OBJECT("id='1'", "<BitSet><Bit|/></BitSet>"), "bit element must have a pos-attribute" },
            { OBJECT("id='1'", "<BitSet><Bit pos='x'|/></BitSet>"), "value \"x\"of pos-attribute is invalid" },
            { OBJECT("id='1'", "<BitSet><Bit pos='16'|/></BitSet>"), "value 16 of pos-attribute is out of range" },
            { OBJECT("id='1'", "<BitSet><Bit pos='0x3'/><Bit pos='3'|/></BitSet>"), "duplicate definition of bit 3" },
            { OBJECT("id='1'", "<Enum><Item|/></Enum>"), "enum-item element must have a value-attribute" },
            { OBJECT("id='1'", "<Enum><Item value='x'|/></Enum>"), "content of enum value-attribute is invalid" },
            { OBJECT("id='1'", "<Enum><Item value='-1'/><Item value='-1'|/></Enum>"),
              "duplicate enum value definition" },
            { OBJECT("id='1'", "<MinObj|>1 x 3</MinObj>"), "object list item <MinObj> contains invalid u32 value." },
        });
#undef OBJECT
#undef DICTIONARY
}
