// Typed values in attributes and elements, and what is said about wrong ones.
#include "CDomDoc.h"

#include <QMap>

#include <gtest/gtest.h>

#include <functional>

#include "NZor7XmlTags.h"

using NZor7XmlTags::VALUE_FALSE;
using NZor7XmlTags::VALUE_TRUE;

namespace {

QDomElement rootOf(const QString& xml)
{
    QDomDocument document;
    EXPECT_TRUE(document.setContent(xml));
    return document.documentElement();
}

// <a v="TEXT"> in line 2, with a child element of the same text in line 3.
QDomElement holding(const QString& text)
{
    return rootOf("<r>\n<a v=\"" + text + "\">\n<v>" + text + "</v></a></r>").firstChildElement();
}

const QString cUnset = "unset";

using Read = std::function<CDomDoc::EResult(const QDomElement& element, QString& value, QString& error)>;

template<typename T, typename Call>
Read reader(Call call)
{
    return [call](const QDomElement& element, QString& value, QString& error) {
        T number = 0;
        const CDomDoc::EResult result = call(element, number, error);
        value = CDomDoc::success(result) ? QString::number(number) : cUnset;
        return result;
    };
}

} // namespace

TEST(DomDoc, ReadsEachTypeFromAttributesAndChildElementsWithinItsRange)
{
    const struct {
        QString type;
        Read attribute;
        Read element;
        QMap<QString, QString> texts; // text -> value
    } cases[] = {
        { "u8",
          reader<u8>([](auto&... a) { return CDomDoc::existingAttributeAsU8("v", a..., 0); }),
          reader<u8>([](auto&... a) { return CDomDoc::existingSubElementAsU8("v", a..., 0); }),
          { { "0x1F", "31" },
            { "017", "15" },
            { "255", "255" },
            { "256", cUnset },
            { "-1", cUnset },
            { "", cUnset } } },
        { "u16",
          reader<u16>([](auto&... a) { return CDomDoc::existingAttributeAsU16("v", a..., 0); }),
          reader<u16>([](auto&... a) { return CDomDoc::existingSubElementAsU16("v", a..., 0); }),
          { { "0xffff", "65535" }, { "65536", cUnset } } },
        { "u32",
          reader<u32>([](auto&... a) { return CDomDoc::existingAttributeAsU32("v", a..., 16); }),
          reader<u32>([](auto&... a) { return CDomDoc::existingSubElementAsU32("v", a..., 16); }),
          { { "1A00", "6656" }, { "ffffffff", "4294967295" }, { "1ffffffff", cUnset }, { "12x", cUnset } } },
        { "u64",
          reader<u64>([](auto&... a) { return CDomDoc::existingAttributeAsU64("v", a..., 0); }),
          reader<u64>([](auto&... a) { return CDomDoc::existingSubElementAsU64("v", a..., 0); }),
          { { "0xffffffffffffffff", "18446744073709551615" }, { "-1", cUnset } } },
        { "i8",
          reader<i8>([](auto&... a) { return CDomDoc::existingAttributeAsI8("v", a...); }),
          reader<i8>([](auto&... a) { return CDomDoc::existingSubElementAsI8("v", a...); }),
          { { "-128", "-128" }, { "-129", cUnset }, { "0x10", cUnset } } },
        { "i16",
          reader<i16>([](auto&... a) { return CDomDoc::existingAttributeAsI16("v", a...); }),
          reader<i16>([](auto&... a) { return CDomDoc::existingSubElementAsI16("v", a...); }),
          { { "32767", "32767" }, { "32768", cUnset } } },
        { "i32",
          reader<i32>([](auto&... a) { return CDomDoc::existingAttributeAsI32("v", a...); }),
          reader<i32>([](auto&... a) { return CDomDoc::existingSubElementAsI32("v", a...); }),
          { { "-2147483648", "-2147483648" }, { "2147483648", cUnset } } },
        { "i64",
          reader<i64>([](auto&... a) { return CDomDoc::existingAttributeAsI64("v", a...); }),
          reader<i64>([](auto&... a) { return CDomDoc::existingSubElementAsI64("v", a...); }),
          { { "-9223372036854775808", "-9223372036854775808" }, { "9223372036854775808", cUnset } } },
    };
    for (const auto& c : cases) {
        for (auto text = c.texts.begin(); text != c.texts.end(); ++text) {
            SCOPED_TRACE(qPrintable(c.type + ": " + text.key()));
            const QDomElement element = holding(text.key());
            const QString message = "Error while parsing TAG <%1> in line %2 : %3\"%4\" is not a valid %5 value.";
            const bool valid = text.value() != cUnset;
            const CDomDoc::EResult expected = valid ? CDomDoc::eSuccess : CDomDoc::eInvalidValue;
            QString value;
            QString error;
            EXPECT_EQ(c.attribute(element, value, error), expected);
            EXPECT_EQ(value, text.value());
            EXPECT_EQ(error, valid ? "" : message.arg("a", "2", "Attribute ", text.key(), c.type));
            error.clear();
            EXPECT_EQ(c.element(element, value, error), expected);
            EXPECT_EQ(value, text.value());
            EXPECT_EQ(error, valid ? "" : message.arg("v", "3", "", text.key(), c.type));
        }
    }
}

TEST(DomDoc, TellsWhichAttributeOrElementIsMissingAndWhere)
{
    const QDomElement element = holding("");
    QString text = "old";
    QString error;
    EXPECT_EQ(CDomDoc::existingAttribute("%1", element, text, error), CDomDoc::eNotFound);
    EXPECT_TRUE(text.isNull());
    EXPECT_EQ(error, "Error while parsing TAG <a> in line 2 : There is no attribute \"%1\".");

    u32 number = 7;
    EXPECT_EQ(CDomDoc::existingSubElementAsU32("b", element, number, error, 0), CDomDoc::eNotFound);
    EXPECT_EQ(number, 7u);
    EXPECT_EQ(error, "Error while parsing TAG <a> in line 2 : There is no subelement with TAG <b>.");

    EXPECT_EQ(CDomDoc::existingAttribute("v", element, text, error), CDomDoc::eSuccess) << "empty isn't missing";
    CDomDoc document;
    EXPECT_EQ(CDomDoc::existingAttribute("v", document.createElement("new"), text, error), CDomDoc::eNotFound);
    EXPECT_EQ(error, "Error while parsing TAG <new> in line -1 : There is no attribute \"v\".");
}

TEST(DomDoc, TakesTheDefaultForWhatIsMissingOrInvalid)
{
    const QDomElement bad = holding("x");
    const QDomElement empty = holding("");
    EXPECT_EQ(CDomDoc::existingAttribute("v", empty, "default"), "");
    EXPECT_EQ(CDomDoc::existingAttribute("w", empty, "default"), "default");
    EXPECT_EQ(CDomDoc::existingSubElementAsString("v", empty, "default"), "");
    EXPECT_EQ(CDomDoc::existingSubElementAsString("w", empty, "default"), "default");
    EXPECT_EQ(CDomDoc::existingAttributeAsU16("v", bad, 7, 0), 7);
    EXPECT_EQ(CDomDoc::existingSubElementAsI64("v", bad, -7), -7);
    EXPECT_EQ(CDomDoc::existingSubElementAsF64("w", bad, 0.1), 0.1);
    EXPECT_EQ(CDomDoc::existingSubElementAsF64("v", holding("-2.5e3"), 0.1), -2500);
}

TEST(DomDoc, ReadsBooleansByTheCallersWordsFromAttributesAndByTrueFromElements)
{
    const struct {
        QString text;
        CDomDoc::EResult result;
        bool attribute; // the default is true
        bool element;
    } cases[] = {
        { "true", CDomDoc::eSuccess, true, true },      { "false", CDomDoc::eSuccess, false, false },
        { "TRUE", CDomDoc::eInvalidValue, true, true }, { "1", CDomDoc::eInvalidValue, true, false },
        { "", CDomDoc::eInvalidValue, true, true },
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(qPrintable(c.text));
        bool value = true;
        QString error;
        EXPECT_EQ(CDomDoc::existingAttributeAsBool("v", holding(c.text), value, error, VALUE_TRUE, VALUE_FALSE),
                  c.result);
        EXPECT_EQ(value, c.attribute);
        EXPECT_EQ(CDomDoc::existingAttributeAsBool("v", holding(c.text), true, VALUE_TRUE, VALUE_FALSE), c.attribute);
        EXPECT_EQ(CDomDoc::existingSubElementAsBool("v", holding(c.text), true), c.element);
    }
}

TEST(DomDoc, ReadsIsoDatesAndTimes)
{
    const QDate date(2013, 12, 31);
    const QTime time(12, 34, 56);
    QDate readDate;
    QString error;
    EXPECT_EQ(CDomDoc::existingAttributeAsDate("v", holding("2013-12-31"), readDate, error), CDomDoc::eSuccess);
    EXPECT_EQ(readDate, date);
    EXPECT_EQ(CDomDoc::existingSubElementAsDate("v", holding("31.12.2013"), readDate, error), CDomDoc::eInvalidValue);
    EXPECT_FALSE(readDate.isValid());
    EXPECT_EQ(error, "Error while parsing TAG <v> in line 3 : \"31.12.2013\" is not a valid ISO8601 date.");
    EXPECT_EQ(CDomDoc::existingAttributeAsDate("v", holding("x"), date), date);

    EXPECT_EQ(CDomDoc::existingAttributeAsTime("v", holding("12:34:56.789"), QTime()), time);
    EXPECT_EQ(CDomDoc::existingSubElementAsTime("v", holding("12:34:56.789"), QTime()), time.addMSecs(789));
}

TEST(DomDoc, WritesValuesThatItsReadersUnderstand)
{
    CDomDoc document;
    QDomElement root = document.createElement("root");
    const auto written = [&](auto... value) {
        document.setSubElementValue("v", root, value...);
        EXPECT_EQ(root.childNodes().size(), 1) << "each writes to the same element";
        return root.text();
    };
    EXPECT_EQ(written(u8(255), 0), "0xff");
    EXPECT_EQ(written(u16(26), 0), "0x001a");
    EXPECT_EQ(written(u16(26), 10), "26");
    EXPECT_EQ(written(u32(26), 16), "1a");
    EXPECT_EQ(written(u64(1), 0), "0x0000000000000001");
    EXPECT_EQ(written(i8(-1)), "-1");
    EXPECT_EQ(written(0.1), "0.1");
    EXPECT_EQ(written(1e20), "1e+20");
    EXPECT_EQ(written(true, VALUE_TRUE, VALUE_FALSE), "true");
    EXPECT_EQ(written(QDate(2013, 12, 31)), "2013-12-31");
    EXPECT_EQ(written(QDate()), "");
    EXPECT_EQ(written(QTime(1, 2, 3, 4)), "01:02:03");
}

TEST(DomDoc, SetsTheFirstTextOfANodeAndLeavesTheRest)
{
    const struct {
        QString before;
        QString after;
    } cases[] = {
        { "<r/>", "<r>new</r>" },
        { "<r><!--note-->old</r>", "<r><!--note-->new</r>" },
        { "<r><a/></r>", "<r><a/>new</r>" },
        { "<r>old<a/>old</r>", "<r>new<a/>old</r>" },
    };
    for (const auto& c : cases) {
        CDomDoc document;
        ASSERT_TRUE(document.setContent(c.before));
        document.setNodeValue(document.documentElement(), "new");
        document.setNodeValue(QDomNode(), "new");
        EXPECT_EQ(document.toString(-1), c.after);
    }
}

TEST(DomDoc, WritesNoTextThatMakesTheFileUnreadable)
{
    CDomDoc document;
    document.appendChild(document.createElement("r"));
    document.setNodeValue(document.documentElement(), QString("a<&]]>") + QChar(0xFFFF) + QChar(0xFFFE) + "b");
    EXPECT_EQ(rootOf(document.toString()).text(), "a<&]]>b");
}
