// The file with the texts of faults in several languages.
#include <array>

#include "CXmlFaultTextFile.h"
#include "ConfigTest.h"

namespace {

const QString cPath = "/tmp/faults.xml";

QByteArray faults(const QByteArray& content)
{
    return "<Zor7FaultTexts version='2.7'>" + content + "</Zor7FaultTexts>";
}

QStringList textsIn(const QString& path)
{
    QStringList all;
    QDomDocument document;
    document.setContent(readFile(path));
    for (QDomElement data = document.documentElement().firstChildElement("Data"); !data.isNull();
         data = data.nextSiblingElement("Data"))
        all += data.attribute("language") + "=" + data.text();
    return all;
}

} // namespace

TEST(FaultTextFile, BringsBackWhatItSaved)
{
    CXmlFaultTextFile saved(nullptr);
    saved.setFaultText(500, "Schleppfehler > 10°");
    saved.setFaultText(7, "");
    saved.setLanguage("german");
    saved.setMetaData("MK", "100%s");
    ASSERT_TRUE(saved.save(cPath)) << saved.errorMsg();

    CXmlFaultTextFile loaded(nullptr);
    EXPECT_EQ(loaded.open(cPath, "german"), 0u) << loaded.errorMsg();
    EXPECT_EQ(loaded.getFaultTextMap(), saved.getFaultTextMap());
    EXPECT_EQ(loaded.maxIndex(), 500u);
    EXPECT_EQ(loaded.author(), "MK");
    EXPECT_EQ(loaded.comment(), "100%s");
    EXPECT_EQ(loaded.date(), QDate::currentDate());
}

TEST(FaultTextFile, AddsTheTextsOfOneLanguageToThoseThatItHas)
{
    const QByteArray file = faults("<!-- two languages --><Data language='german'><Message id='1'>eins</Message></Data>"
                                   "<Data language='english'><Note/><Message id='0x1'>one</Message></Data>");
    CXmlFaultTextFile texts(nullptr);
    texts.setFaultText(2, "two");
    EXPECT_EQ(texts.open(file, "english"), 0u);
    EXPECT_EQ(texts.getFaultTextMap(), (QMap<u32, QString> { { 1, "one" }, { 2, "two" } }));
    EXPECT_EQ(texts.open(file, ""), 0u);
    EXPECT_EQ(texts.getFaultText(1), "eins");
    EXPECT_EQ(texts.language(), "german");
}

TEST(FaultTextFile, KeepsTheOtherLanguagesOfTheFileThatItHasOpened)
{
    const auto one = [](const char* language, const QString& text) {
        return QString("<Data language='%1'><Message id='1'>%2</Message></Data>").arg(language, text);
    };
    writeFile(cPath, faults((one("german", "eins") + one("english", "one") + one("french", "un")).toUtf8()));
    CXmlFaultTextFile english(nullptr), french(nullptr);
    ASSERT_EQ(english.open(cPath, "english"), 0u);
    ASSERT_EQ(french.open(cPath, "french"), 0u);
    english.setFaultText(1, "first");
    french.setFaultText(1, "premier");
    ASSERT_TRUE(english.save("/tmp/../tmp/faults.xml") && french.save(cPath) && english.save("/tmp/other.xml"));
    EXPECT_EQ(textsIn(cPath), QStringList({ "german=eins", "english=first", "french=premier" }));
    EXPECT_EQ(textsIn("/tmp/other.xml"), QStringList("english=first"));
}

TEST(FaultTextFile, AddsALanguageThatTheFileDoesNotHaveYet)
{
    const struct {
        const char* language;
        QStringList saved;
        int setAside;
    } cases[] = { { "french", { "english=one", "french=un" }, 0 },
                  { "english", { "english=un" }, 1 } }; // whose texts were never read
    for (const auto& c : cases) {
        writeFile(cPath, faults("<Data language='english'><Message id='1'>one</Message></Data>"));
        CXmlFaultTextFile texts(nullptr);
        ASSERT_EQ(texts.open(cPath, "french"), 5u);
        texts.setLanguage(c.language);
        texts.setFaultText(1, "un");
        ASSERT_TRUE(texts.save(cPath) && texts.save(cPath));
        EXPECT_EQ(textsIn(cPath), c.saved);
        EXPECT_EQ(QDir("/tmp").entryList({ "faults.xml.unreadable-*" }).size(), c.setAside);

        texts.setLanguage("german");
        ASSERT_TRUE(texts.save(cPath));
        EXPECT_EQ(textsIn(cPath), c.saved + QStringList("german=un"));
    }
}

TEST(FaultTextFile, TellsWhatIsWrongWithAFile)
{
    const struct {
        QByteArray document;
        u32 result;
        const char* message;
    } cases[] = {
        { "<Zor7Parameters/>", 2, "This is not a \"Zor7FaultTexts\" file." },
        { faults("<Data/><Data language='english'/>"), 4, "<Data> in line 1 : There is no attribute \"language\"." },
        { faults("<Data language='English'/>"), 5, "parse error: Language \"english\" not found.: " },
        { faults("<Data language='english'><Message id='1'>one</Message>\n<Message/></Data>"), 6,
          "<Message> in line 2 : There is no attribute \"id\"." },
        { faults("<Data language='english'><Message id='1'>one</Message><Message id='abc'/></Data>"), 7,
          "Attribute \"abc\" is not a valid u32 value." },
    };
    for (const auto& row : cases) {
        CPostedTexts posted;
        CXmlFaultTextFile texts(posted.log());
        writeFile(cPath, row.document);
        EXPECT_EQ(texts.open(cPath, "english"), row.result);
        EXPECT_TRUE(texts.errorMsg().contains(row.message)) << texts.errorMsg();
        EXPECT_TRUE(texts.errorMsg().contains(cPath)) << texts.errorMsg();
        EXPECT_EQ(posted.take(), QStringList("Error, " + texts.errorMsg()));
        EXPECT_EQ(texts.getFaultText(1), row.result > 5 ? "one" : "") << "texts before the mistake stay";
    }
}

TEST(FaultTextFile, SetsAFileWithATypingErrorAsideBeforeItSaves)
{
    const QByteArray mistyped =
        faults("<Data language='english'><Message id='2x'/><Message id='3'>three</Message></Data>");
    writeFile(cPath, mistyped);
    CXmlFaultTextFile texts(nullptr);
    ASSERT_EQ(texts.open(cPath, "english"), 7u);
    ASSERT_TRUE(texts.save(cPath));
    EXPECT_EQ(readFile("/tmp/" + QDir("/tmp").entryList({ "faults.xml.unreadable-*" }).value(0)), mistyped);
}

TEST(FaultTextFile, FillsFixedFieldsAndAlwaysEndsThemWithAZero)
{
    CXmlFaultTextFile texts(nullptr);
    texts.setFaultText(1, QString(100, 'x') + "end");
    texts.setFaultText(2, "5 €");

    std::array<u16, 3 * 32> wide;
    std::array<char, 3 * 64> narrow;
    wide.fill(0xFFFF);
    narrow.fill('#');
    texts.toString32Array(wide.data(), 3);
    texts.toCharStr64Array(narrow.data(), 3);
    EXPECT_EQ(std::count(wide.begin(), wide.begin() + 32, 0), 32);
    EXPECT_EQ(std::count(narrow.begin(), narrow.begin() + 64, '\0'), 64);

    CXmlFaultTextFile read(nullptr);
    read.fromString32Array(wide.data(), 3);
    EXPECT_EQ(read.getFaultTextMap(), (QMap<u32, QString> { { 0, "" }, { 1, QString(31, 'x') }, { 2, "5 €" } }));
    read.fromCharStr64Array(narrow.data(), 3);
    EXPECT_EQ(read.getFaultTextMap(), (QMap<u32, QString> { { 0, "" }, { 1, QString(63, 'x') }, { 2, "5 ?" } }));

    narrow.fill('y'); // fields without an end
    read.fromCharStr64Array(narrow.data(), 1);
    EXPECT_EQ(read.getFaultText(0), QString(64, 'y'));
}
