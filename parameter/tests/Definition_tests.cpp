// Values and definitions by themselves.
#include "CParameterFileHelper.h"
#include "ParameterTest.h"

using namespace NParamDef;

TEST(ParamVal, WritesNumbersInTheFormOfTheirType)
{
    const std::pair<CParamVal, QString> cases[] = {
        { u8 { 255 }, "0xff" },
        { u16 { 0 }, "0x0" },
        { NTypes::U64_MAX, "0xffffffffffffffff" },
        { i8 { -128 }, "-128" },
        { 123456789012LL, "123456789012" },
        { 1e20, "1e+20" },
        { 0.1234567890123456, "0.123456789012346" },
        { "ä", QChar(0xE4) },
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(value.asStr(), text);
    EXPECT_TRUE(CParamVal().isNull());
    EXPECT_TRUE(CParamVal("").isEmpty() && !CParamVal("").isNull());
}

TEST(ParamVal, ReadsOnlyWhatFitsTheType)
{
    EXPECT_EQ(CParamVal("010").asI32(), 8);
    EXPECT_EQ(CParamVal("0xff").asU8(), 255);
    EXPECT_EQ(CParamVal("0xff").asI8(), 0);
    EXPECT_EQ(static_cast<i64>(CParamVal("123456789012")), 123456789012);
    EXPECT_EQ(CParamVal("1e3").asF64(), 1000.0);
    u8 number = 7;
    EXPECT_FALSE(CParamVal("256").value(number));
    EXPECT_EQ(number, 7);
}

TEST(ParamVal, IsComparedAsANumberOnlyWhenUnsignedAndBothAreNumbers)
{
    const struct {
        EParamType type;
        const char *a, *b;
        bool equal;
    } cases[] = {
        { E_TYPE_U16, "0x0a", "10", true }, { E_TYPE_U16, "10", "11", false }, { E_TYPE_U8, "", "0", false },
        { E_TYPE_U64, "x", "y", false },    { E_TYPE_U32, "x", "x", true },    { E_TYPE_I32, "05", "5", false },
        { E_TYPE_F64, "1.0", "1", false },
    };
    for (const auto& c : cases)
        EXPECT_EQ(CParameterFileHelper::compareValues(c.a, c.b, CParamDefItem("p", c.type, 1)), c.equal)
            << c.a << " " << c.b;
}

TEST(ParamDefItem, TellsOfRealChangesOnlyAndNotOfThoseOfItsCopies)
{
    CParamDefItem item("p", E_TYPE_U8, 1);
    item.addEnum(1, "a");
    bool changed = false;
    item.setChangedFlag(&changed);

    item.setName("p");
    item.addEnum(1, "a");
    item.addBit(64, "beyond", false);
    item.setCheckVals({ 0, 0, false, 5 });
    CParamDefItem copy = item;
    copy.setHint("of the copy");
    EXPECT_FALSE(changed);
    EXPECT_EQ(item.hint(), "");

    item.addBit(63, "last", false);
    EXPECT_TRUE(std::exchange(changed, false));
    item.setType("f64");
    EXPECT_TRUE(std::exchange(changed, false));
    item = copy;
    item.setName("q");
    EXPECT_FALSE(changed);
}

TEST(ParamDefItem, FindsEntriesByValueAndByName)
{
    CParamDefItem item;
    item.addEnums(CNamedI64ValueList({ { 3, "c" }, { 1, "" } }));
    item.addEnum(1, "a");
    item.addRadio(9, "c");
    EXPECT_EQ(item.enums(), (QList<SNamedI64Value> { { 1, "" }, { 3, "c" }, { 1, "a" } }));
    EXPECT_EQ(item.enumNameOfValue(1), "a");
    EXPECT_EQ(item.radioNameOfValue(1), "");
    EXPECT_EQ(item.enumValueOfName("c"), 3);
    EXPECT_EQ(item.radioValueOfName("c"), 9);
    bool ok = true;
    EXPECT_EQ(item.enumValueOfName("C", ok), NTypes::I64_MIN);
    EXPECT_FALSE(ok);
}

TEST(ParamDefItem, TakesAVisibilityRuleUpToItsFirstMistake)
{
    const struct {
        const char* rule;
        bool accepted;
        u32 id;
        QList<qint64> values;
    } cases[] = {
        { "0xc##1#-2#1#", true, 12, { 1, -2 } },
        { "12", false, cNoId, {} },
        { "x#1", false, cNoId, {} },
        { "12#1#0x10#3", false, 12, { 1 } },
    };
    for (const auto& c : cases) {
        CParamDefItem item;
        EXPECT_EQ(item.setVisible(c.rule), c.accepted) << c.rule;
        EXPECT_EQ(item.visibleId(), c.id) << c.rule;
        EXPECT_EQ(item.visibleVals(), c.values) << c.rule;
    }
}

TEST(ParamDefItem, KnowsItsTypes)
{
    EXPECT_EQ(CParamDefItem::typeFromString("f64"), E_TYPE_F64);
    EXPECT_EQ(CParamDefItem::typeFromString("F64"), E_TYPE_UNDEF);
    EXPECT_EQ(CParamDefItem::typeToString(EParamType(11)), "undef");
    EXPECT_EQ(CParamDefItem::baseType(E_TYPE_I8), NTypes::eI8);
    EXPECT_EQ(CParamDefItem::baseType(E_TYPE_U64), NTypes::eU64);
    EXPECT_EQ(CParamDefItem::baseType(E_TYPE_STR), NTypes::eNone);
}
