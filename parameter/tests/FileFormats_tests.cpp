// What stands in definition files and value files, and what is said about faulty ones.
#include <QRegularExpression>

#include "CParamDefFile.h"
#include "CParamValueFile.h"
#include "ParameterTest.h"

using namespace NParamDef;
using FileFormats = ParameterTest;

namespace {

struct SFault {
    QByteArray content;
    int code;
    QString text; // "@X" stands for the parser's "... TAG <X> in line 1 : "
};

QString withPrefixes(const QString& path, QString text)
{
    return "File \"" + path + "\" parse error: "
           + text.replace(QRegularExpression("@(\\w+) "), "Error while parsing TAG <\\1> in line 1 : ");
}

QByteArray definition(const QByteArray& content, const QByteArray& type = "u8")
{
    return "<Param id='7'><Name>p</Name><Type>" + type + "</Type>" + content + "</Param>";
}

// Without declaration, head and indentation.
QString bodyOf(const QString& path)
{
    QDomDocument document;
    document.setContent(readFile(path));
    QDomElement root = document.documentElement();
    root.removeChild(root.firstChildElement("Head"));
    return document.toString(-1).section("?>", 1).trimmed().replace('"', '\'');
}

} // namespace

TEST_F(FileFormats, ADefinitionIsReadLenientlyAndWrittenInOneForm)
{
    writeFile(cDefPath,
              definitionFile("<Other/><Param id='0x10'><VisibleValues refId='010'>1 -2 abc</VisibleValues>"
                             "<Type>i16</Type><Name>p</Name><Unit>1000</Unit><Hint>h</Hint>"
                             "<DefVal>0x1</DefVal><MinVal>-5</MinVal><MaxVal>-5</MaxVal>"
                             "<MinObj>12  0x10 x 7</MinObj><MaxObj>3</MaxObj>"
                             "<Enum edit='TRUE'><Item value='-1'>a</Item></Enum><Radio><Item value='2'>b</Item></Radio>"
                             "<Check><Unchecked>0</Unchecked><Checked>1</Checked><Undefined>2</Undefined></Check>"
                             "<BitSet><Bit pos='63' invert='true'>c</Bit></BitSet></Param>",
                             "1.7"));
    const TFile file = single();
    ASSERT_TRUE(file->loadParamDefFile(cDefPath, cVersion)) << file->errorMsg();
    ASSERT_TRUE(file->saveParamDefFile(cDefPath, 0x10019));

    EXPECT_EQ(bodyOf(cDefPath).replace("invert='true' pos='63'", "pos='63' invert='true'"),
              definitionFile(
                  "<Param id='16'><Name>p</Name><Type>i16</Type><Unit>0x000003e8</Unit><Hint>h</Hint>"
                  "<DefVal>0x1</DefVal><MinVal>-5</MinVal><MaxVal>-5</MaxVal><MinObj>12 7</MinObj><MaxObj>3</MaxObj>"
                  "<Enum edit='false'><Item value='-1'>a</Item></Enum><Radio><Item value='2'>b</Item></Radio>"
                  "<Check><Checked>1</Checked><Unchecked>0</Unchecked><Undefined>2</Undefined></Check>"
                  "<BitSet><Bit pos='63' invert='true'>c</Bit></BitSet>"
                  "<VisibleValues refId='8'>1 -2</VisibleValues></Param>",
                  "1.025"));
    ASSERT_TRUE(file->loadParamDefFile(cDefPath, cVersion));
    EXPECT_EQ(file->defAuthor() + "/" + file->defComment(), "VX3/automatic generated");
}

TEST_F(FileFormats, ValuesAreReadLenientlyAndWrittenInOneForm)
{
    const TFile file = loaded(
        "<Data hardwareId=' B '><SubDevice id='0x10'><Param id='010'><Value> 12 </Value><Name>p</Name></Param>"
        "<Name>X</Name><Other/><Type>Drive</Type></SubDevice><SubDevice id='2'><Type>drive</Type></SubDevice></Data>"
        + section("A", group("G", "<Param id='0xffffffff'><Name>p</Name><Value>1</Value></Param>") + group("G", "")));
    ASSERT_TRUE(file->saveParamFile(cValuePath, "", cVersion));
    EXPECT_EQ(bodyOf(cValuePath),
              valueFile(section("A", group("G", param("p", "1")) + group("G", ""))
                        + "<Data hardwareId='B'><SubDevice id='2'/><SubDevice id='16'><Type>Drive</Type><Name>X</Name>"
                          "<Param id='8'><Name>p</Name><Value> 12 </Value></Param></SubDevice></Data>"));
}

TEST_F(FileFormats, EachFaultOfADefinitionHasItsCodeAndText)
{
    const QString check = "Parameter (Id=7) -> Section=<Check>, ";
    const QString bits = "Parameter (Id=7, Section=<BitSet>) -> ";
    const QString inverted = "Parameter 'p' -> Minimum exceeds Maximum.";
    const SFault faults[] = {
        { "<Param id='x'/>", 8, "@Param Attribute \"x\" is not a valid u32 value." },
        { "<Param/>", 9, "Parameter (Id=0) -> @Param There is no subelement with TAG <Name>." },
        { "<Param id='7'><Name/></Param>", 10, "Parameter (Id=7) -> @Param There is no subelement with TAG <Type>." },
        { definition("", "undef"), 11, "Parameter (Id=7) -> Type \"undef\" is not valid." },
        { definition("") + definition("").replace(">p<", ">q<"), 12,
          "Threre is alredy a Parameter with name = \"q\"." },
        { definition("") + definition(""), 13, "Threre is alredy a Parameter with name \"p\"." },
        { definition("<Unit/>"), 14, "Parameter (Id=7, Tag <Unit>) -> \"\" is not a valid u32 value." },
        { definition("<Radio><Item/></Radio><Enum><Item/></Enum>"), 15,
          "Parameter (Id=7, Section=<Enum>) -> @Item There is no attribute \"value\"." },
        { definition("<Enum><Item value='x'/></Enum>"), 16,
          "Parameter (Id=7, Section=<Enum>) -> @Item Attribute \"x\" is not a valid i64 value." },
        { definition("<Radio><Item/></Radio>"), 17,
          "Parameter (Id=7, Section=<Radio>) -> @Item There is no attribute \"value\"." },
        { definition("<Radio><Item value='x'/></Radio>"), 18,
          "Parameter (Id=7, Section=<Radio>) -> @Item Attribute \"x\" is not a valid i64 value." },
        { definition("<Check/>"), 19, check + "@Check There is no subelement with TAG <Checked>." },
        { definition("<Check><Checked>x</Checked></Check>"), 20, check + "@Checked \"x\" is not a valid i64 value." },
        { definition("<Check><Checked>1</Checked></Check>"), 21,
          check + "@Check There is no subelement with TAG <Unchecked>." },
        { definition("<Check><Checked>1</Checked><Unchecked/></Check>"), 22,
          check + "@Unchecked \"\" is not a valid i64 value." },
        { definition("<Check><Checked>1</Checked><Unchecked>0</Unchecked><Undefined>9.0</Undefined></Check>"), 23,
          check + "Tag <Undefined> :  \"9.0\" is not a valid i64 value." },
        { definition("<BitSet><Bit pos='0'/></BitSet>"), 32, bits + "@Bit There is no attribute \"invert\"." },
        { definition("<BitSet><Bit pos='64'/></BitSet>"), 33,
          bits + "Tag <Bit> Attribute \"pos\" -> 64 exceeds the valid bit position range (0...63)." },
        { definition("<MinVal>0xff</MinVal><MaxVal>100</MaxVal>"), 34, inverted },
        { definition("<MinVal>-1</MinVal><MaxVal>-2</MaxVal>", "i64"), 34, inverted },
        { definition("<MinVal>0.2</MinVal><MaxVal>0.1</MaxVal>", "f64"), 34, inverted },
        { definition("<VisibleValues/>"), 36, "@VisibleValues There is no attribute \"refId\"." },
        { definition("<VisibleValues refId='x'/>"), 37, "@VisibleValues Attribute \"x\" is not a valid u32 value." },
    };
    for (const SFault& fault : faults) {
        writeFile(cDefPath, definitionFile(fault.content));
        CParamDefFile file(board.log(), nullptr);
        EXPECT_EQ(file.load(cDefPath, "1.000"), fault.code) << fault.content.data();
        EXPECT_EQ(file.errorMsg(), withPrefixes(cDefPath, fault.text));
        EXPECT_EQ(board.take(), QStringList("Error, " + file.errorMsg()));
    }

    for (const auto& [content, code] : { std::pair(valueFile(""), 3),
                                         { definitionFile("", "2.0"), 4 },
                                         { "<Zor7ParamDefinition/>", 5 },
                                         { definitionFile("", "no version"), 0 } }) {
        writeFile(cDefPath, content);
        EXPECT_EQ(CParamDefFile(nullptr, nullptr).load(cDefPath, "1.000"), code) << content.data();
    }
}

TEST_F(FileFormats, EachFaultOfTheValuesHasItsCodeAndText)
{
    const auto inData = [](const QByteArray& content) { return "<Data hardwareId='A'>" + content + "</Data>"; };
    const SFault faults[] = {
        { "", 5, "There is no data section !" },
        { "<Data/>", 6, "@Data There is no attribute \"hardwareId\"." },
        { section("A", "<Param id='x'/>"), 8, "@Param Attribute \"x\" is not a valid u32 value." },
        { section("A", "<Param/>"), 9, "Parameter (name=) -> @Param There is no subelement with TAG <Name>." },
        { section("A", param("p", "") + group("G", param("p", ""))), 13,
          "Parameter (name=p) -> A parameter with this name alrady exists !" },
        { section("A", "<Param><Name>%1</Name></Param>"), 24,
          "Parameter (name=%1) -> @Param There is no subelement with TAG <Value>." },
        { section("A", "<Group/>"), 26, "@Group There is no subelement with TAG <Name>." },
        { inData("<SubDevice/>"), 28, "@SubDevice There is no attribute \"id\"." },
        { inData("<SubDevice id='256'/>"), 29, "@SubDevice Attribute \"256\" is not a valid u8 value." },
        { inData("<SubDevice id='8'/><SubDevice id='010'/>"), 30, "There are multiple subdevices with subid 8!" },
        { inData(param("p", "1")), 31, "The parameter file does not contain sub devices." },
        { section("A", "") + section(" A", ""), 35, "There are multiple data sections with hardware id A!" },
    };
    for (const SFault& fault : faults) {
        writeFile(cValuePath, valueFile(fault.content));
        CParamValueFile file(Nz7eGlobal::E_PARAM_UNDEFINED, board.log(), nullptr);
        TParameterSets sets;
        QString hardwareId;
        EXPECT_EQ(file.loadAll(cValuePath, "1.000", std::nullopt, sets, hardwareId), fault.code)
            << fault.content.data();
        EXPECT_EQ(file.errorMsg(), withPrefixes(cValuePath, fault.text));
        EXPECT_EQ(board.take(), QStringList("Error, " + file.errorMsg()));
    }
}

TEST_F(FileFormats, NoDefinitionIsSavedThatCouldNotBeLoaded)
{
    const std::pair<std::function<void(CParamDefItem&)>, QString> spoilers[] = {
        { [](CParamDefItem& item) { item.setType(E_TYPE_UNDEF); }, "Parameter 'q' -> Type \"undef\" is not valid." },
        { [](CParamDefItem& item) { item.setMaxVal(4); }, "Parameter 'q' -> Minimum exceeds Maximum." },
        { [](CParamDefItem& item) { item.setName("p"); }, "Parameter 'p' -> Another parameter has the same name." },
        { [](CParamDefItem& item) { item.setId(1); }, "has the same id 1." },
    };
    writeFile(cDefPath, "the old file");
    for (const auto& [spoil, text] : spoilers) {
        const TFile file = single();
        file->addDef("p", E_TYPE_U8, 1);
        file->addDef("q", E_TYPE_U8, 2).setMinVal(5);
        spoil(*file->paramDefPtr("q"));
        EXPECT_FALSE(file->saveParamDefFile(cDefPath, cVersion));
        EXPECT_TRUE(file->errorMsg().endsWith(text)) << file->errorMsg();
        EXPECT_TRUE(file->defChanged());
        EXPECT_EQ(readFile(cDefPath), "the old file");
    }
}

TEST_F(FileFormats, NoValuesAreSavedThatCouldNotBeLoaded)
{
    const TFile file = loaded(section("A", ""));
    file->cloneHardwareId("A", "A ");
    EXPECT_FALSE(file->saveParamFile(cValuePath, "", cVersion));
    EXPECT_EQ(readFile(cValuePath), valueFile(section("A", "")));
}
