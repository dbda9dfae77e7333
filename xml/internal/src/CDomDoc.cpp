#include "CDomDoc.h"

#include <QCoreApplication>

#include "CStr.h"
#include "Fill.h"
#include "NZor7XmlTags.h"

namespace {

struct InvalidValue {
    const char* attribute;
    const char* element;
};

#define INVALID_VALUE(what)                                                                                           \
    {                                                                                                                 \
        QT_TRANSLATE_NOOP("CDomDoc",                                                                                  \
                          "Error while parsing TAG <%1> in line %2 : Attribute \"%3\" is not a valid " what "."),     \
            QT_TRANSLATE_NOOP("CDomDoc", "Error while parsing TAG <%1> in line %2 : \"%3\" is not a valid " what ".") \
    }

constexpr InvalidValue cInvalidU8 = INVALID_VALUE("u8 value");
constexpr InvalidValue cInvalidU16 = INVALID_VALUE("u16 value");
constexpr InvalidValue cInvalidU32 = INVALID_VALUE("u32 value");
constexpr InvalidValue cInvalidU64 = INVALID_VALUE("u64 value");
constexpr InvalidValue cInvalidI8 = INVALID_VALUE("i8 value");
constexpr InvalidValue cInvalidI16 = INVALID_VALUE("i16 value");
constexpr InvalidValue cInvalidI32 = INVALID_VALUE("i32 value");
constexpr InvalidValue cInvalidI64 = INVALID_VALUE("i64 value");
constexpr InvalidValue cInvalidF64 = INVALID_VALUE("f64 value");
constexpr InvalidValue cInvalidBool = INVALID_VALUE("boolean value");
constexpr InvalidValue cInvalidDate = INVALID_VALUE("ISO8601 date");
constexpr InvalidValue cInvalidTime = INVALID_VALUE("ISO8601 time");

constexpr int cDecimal = 10;
constexpr int cTimeLength = 8; // hh:mm:ss

QString message(const char* text, const QDomElement& element, const QString& subject)
{
    return fill(QCoreApplication::translate("CDomDoc", text), element.tagName(), element.lineNumber(), subject);
}

template<typename Convert>
CDomDoc::EResult readAttribute(const QString& name, const QDomElement& element, QString& error,
                               const InvalidValue& invalid, Convert convert)
{
    QString text;
    const CDomDoc::EResult result = CDomDoc::existingAttribute(name, element, text, error);
    if (CDomDoc::fail(result))
        return result;
    if (!convert(text)) {
        error = message(invalid.attribute, element, text);
        return CDomDoc::eInvalidValue;
    }
    return CDomDoc::eSuccess;
}

template<typename Convert>
CDomDoc::EResult readSubElement(const QString& name, const QDomElement& parent, QString& error,
                                const InvalidValue& invalid, Convert convert)
{
    QDomElement element;
    const CDomDoc::EResult result = CDomDoc::existingSubElement(name, parent, element, error);
    if (CDomDoc::fail(result))
        return result;
    const QString text = element.text();
    if (!convert(text)) {
        error = message(invalid.element, element, text);
        return CDomDoc::eInvalidValue;
    }
    return CDomDoc::eSuccess;
}

bool parseDate(const QString& text, QDate& date)
{
    date = QDate::fromString(text, Qt::ISODate);
    return date.isValid();
}

bool parseTime(const QString& text, QTime& time)
{
    time = QTime::fromString(text, Qt::ISODate);
    return !time.isNull();
}

template<typename T>
QString unsignedText(T value, int base)
{
    if (base != 0)
        return QString::number(value, base);
    return QLatin1String("0x") + hex(value, 2 * sizeof(T));
}

QString withoutNonCharacters(QString text)
{
    return text.remove(QChar(0xFFFE)).remove(QChar(0xFFFF));
}

QDomNode firstText(const QDomNode& element)
{
    QDomNode child = element.firstChild();
    while (!child.isNull() && !child.isText())
        child = child.nextSibling();
    return child;
}

} // namespace

CDomDoc::CDomDoc() = default;

CDomDoc::CDomDoc(const QString& documentType) : QDomDocument(documentType) { }

CDomDoc::CDomDoc(const QDomDocumentType& documentType) : QDomDocument(documentType) { }

CDomDoc::CDomDoc(const QDomDocument& document) : QDomDocument(document) { }

// Required attributes

CDomDoc::EResult CDomDoc::existingAttribute(const QString& name, const QDomElement& element, QString& text,
                                            QString& error)
{
    text = element.attribute(name, QString());
    if (text.isNull()) { // an empty attribute isn't null
        error = message(
            QT_TRANSLATE_NOOP("CDomDoc", "Error while parsing TAG <%1> in line %2 : There is no attribute \"%3\"."),
            element, name);
        return eNotFound;
    }
    return eSuccess;
}

CDomDoc::EResult CDomDoc::existingAttributeAsU8(const QString& name, const QDomElement& element, u8& value,
                                                QString& error, int base)
{
    return readAttribute(name, element, error, cInvalidU8,
                         [&](const QString& text) { return CStr::strToU8(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsU16(const QString& name, const QDomElement& element, u16& value,
                                                 QString& error, int base)
{
    return readAttribute(name, element, error, cInvalidU16,
                         [&](const QString& text) { return CStr::strToU16(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsU32(const QString& name, const QDomElement& element, u32& value,
                                                 QString& error, int base)
{
    return readAttribute(name, element, error, cInvalidU32,
                         [&](const QString& text) { return CStr::strToU32(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsU64(const QString& name, const QDomElement& element, u64& value,
                                                 QString& error, int base)
{
    return readAttribute(name, element, error, cInvalidU64,
                         [&](const QString& text) { return CStr::strToU64(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsI8(const QString& name, const QDomElement& element, i8& value,
                                                QString& error)
{
    return readAttribute(name, element, error, cInvalidI8,
                         [&](const QString& text) { return CStr::strToI8(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsI16(const QString& name, const QDomElement& element, i16& value,
                                                 QString& error)
{
    return readAttribute(name, element, error, cInvalidI16,
                         [&](const QString& text) { return CStr::strToI16(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsI32(const QString& name, const QDomElement& element, i32& value,
                                                 QString& error)
{
    return readAttribute(name, element, error, cInvalidI32,
                         [&](const QString& text) { return CStr::strToI32(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsI64(const QString& name, const QDomElement& element, i64& value,
                                                 QString& error)
{
    return readAttribute(name, element, error, cInvalidI64,
                         [&](const QString& text) { return CStr::strToI64(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsBool(const QString& name, const QDomElement& element, bool& value,
                                                  QString& error, const QString& trueWord, const QString& falseWord)
{
    return readAttribute(name, element, error, cInvalidBool, [&](const QString& text) {
        if (text != trueWord && text != falseWord)
            return false;
        value = text == trueWord;
        return true;
    });
}

CDomDoc::EResult CDomDoc::existingAttributeAsDate(const QString& name, const QDomElement& element, QDate& value,
                                                  QString& error)
{
    return readAttribute(name, element, error, cInvalidDate,
                         [&](const QString& text) { return parseDate(text, value); });
}

CDomDoc::EResult CDomDoc::existingAttributeAsTime(const QString& name, const QDomElement& element, QTime& value,
                                                  QString& error)
{
    return readAttribute(name, element, error, cInvalidTime,
                         [&](const QString& text) { return parseTime(text, value); });
}

// Optional attributes

QString CDomDoc::existingAttribute(const QString& name, const QDomElement& element, const QString& defaultText)
{
    return element.attribute(name, defaultText);
}

u8 CDomDoc::existingAttributeAsU8(const QString& name, const QDomElement& element, u8 defaultValue, int base)
{
    return CStr::strToU8(defaultValue, element.attribute(name), base);
}

u16 CDomDoc::existingAttributeAsU16(const QString& name, const QDomElement& element, u16 defaultValue, int base)
{
    return CStr::strToU16(defaultValue, element.attribute(name), base);
}

u32 CDomDoc::existingAttributeAsU32(const QString& name, const QDomElement& element, u32 defaultValue, int base)
{
    return CStr::strToU32(defaultValue, element.attribute(name), base);
}

u64 CDomDoc::existingAttributeAsU64(const QString& name, const QDomElement& element, u64 defaultValue, int base)
{
    return CStr::strToU64(defaultValue, element.attribute(name), base);
}

i8 CDomDoc::existingAttributeAsI8(const QString& name, const QDomElement& element, i8 defaultValue)
{
    return CStr::strToI8(defaultValue, element.attribute(name));
}

i16 CDomDoc::existingAttributeAsI16(const QString& name, const QDomElement& element, i16 defaultValue)
{
    return CStr::strToI16(defaultValue, element.attribute(name));
}

i32 CDomDoc::existingAttributeAsI32(const QString& name, const QDomElement& element, i32 defaultValue)
{
    return CStr::strToI32(defaultValue, element.attribute(name));
}

i64 CDomDoc::existingAttributeAsI64(const QString& name, const QDomElement& element, i64 defaultValue)
{
    return CStr::strToI64(defaultValue, element.attribute(name));
}

bool CDomDoc::existingAttributeAsBool(const QString& name, const QDomElement& element, bool defaultValue,
                                      const QString& trueWord, const QString& falseWord)
{
    const QString text = element.attribute(name);
    if (text == trueWord)
        return true;
    return text == falseWord ? false : defaultValue;
}

QDate CDomDoc::existingAttributeAsDate(const QString& name, const QDomElement& element, const QDate& defaultValue)
{
    QDate date;
    return parseDate(element.attribute(name), date) ? date : defaultValue;
}

QTime CDomDoc::existingAttributeAsTime(const QString& name, const QDomElement& element, const QTime& defaultValue)
{
    QTime time;
    return parseTime(element.attribute(name).left(cTimeLength), time) ? time : defaultValue;
}

// Child elements

QDomElement CDomDoc::existingSubElement(const QString& name, const QDomElement& parent)
{
    return parent.firstChildElement(name);
}

CDomDoc::EResult CDomDoc::existingSubElement(const QString& name, const QDomElement& parent, QDomElement& found,
                                             QString& error)
{
    found = parent.firstChildElement(name);
    if (found.isNull()) {
        error = message(QT_TRANSLATE_NOOP("CDomDoc", "Error while parsing TAG <%1> in line %2 : "
                                                     "There is no subelement with TAG <%3>."),
                        parent, name);
        return eNotFound;
    }
    return eSuccess;
}

// Required texts of child elements

CDomDoc::EResult CDomDoc::existingSubElementAsString(const QString& name, const QDomElement& parent, QString& text,
                                                     QString& error)
{
    QDomElement element;
    const EResult result = existingSubElement(name, parent, element, error);
    if (success(result))
        text = element.text();
    return result;
}

CDomDoc::EResult CDomDoc::existingSubElementAsU8(const QString& name, const QDomElement& parent, u8& value,
                                                 QString& error, int base)
{
    return readSubElement(name, parent, error, cInvalidU8,
                          [&](const QString& text) { return CStr::strToU8(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsU16(const QString& name, const QDomElement& parent, u16& value,
                                                  QString& error, int base)
{
    return readSubElement(name, parent, error, cInvalidU16,
                          [&](const QString& text) { return CStr::strToU16(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsU32(const QString& name, const QDomElement& parent, u32& value,
                                                  QString& error, int base)
{
    return readSubElement(name, parent, error, cInvalidU32,
                          [&](const QString& text) { return CStr::strToU32(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsU64(const QString& name, const QDomElement& parent, u64& value,
                                                  QString& error, int base)
{
    return readSubElement(name, parent, error, cInvalidU64,
                          [&](const QString& text) { return CStr::strToU64(text, value, base); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsI8(const QString& name, const QDomElement& parent, i8& value,
                                                 QString& error)
{
    return readSubElement(name, parent, error, cInvalidI8,
                          [&](const QString& text) { return CStr::strToI8(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsI16(const QString& name, const QDomElement& parent, i16& value,
                                                  QString& error)
{
    return readSubElement(name, parent, error, cInvalidI16,
                          [&](const QString& text) { return CStr::strToI16(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsI32(const QString& name, const QDomElement& parent, i32& value,
                                                  QString& error)
{
    return readSubElement(name, parent, error, cInvalidI32,
                          [&](const QString& text) { return CStr::strToI32(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsI64(const QString& name, const QDomElement& parent, i64& value,
                                                  QString& error)
{
    return readSubElement(name, parent, error, cInvalidI64,
                          [&](const QString& text) { return CStr::strToI64(text, value, cDecimal); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsF64(const QString& name, const QDomElement& parent, double& value,
                                                  QString& error)
{
    return readSubElement(name, parent, error, cInvalidF64,
                          [&](const QString& text) { return CStr::strToF64(text, value); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsDate(const QString& name, const QDomElement& parent, QDate& value,
                                                   QString& error)
{
    return readSubElement(name, parent, error, cInvalidDate,
                          [&](const QString& text) { return parseDate(text, value); });
}

CDomDoc::EResult CDomDoc::existingSubElementAsTime(const QString& name, const QDomElement& parent, QTime& value,
                                                   QString& error)
{
    return readSubElement(name, parent, error, cInvalidTime,
                          [&](const QString& text) { return parseTime(text, value); });
}

// Optional texts of child elements

QString CDomDoc::existingSubElementAsString(const QString& name, const QDomElement& parent, const QString& defaultText)
{
    const QDomElement element = parent.firstChildElement(name);
    return element.isNull() ? defaultText : element.text();
}

u8 CDomDoc::existingSubElementAsU8(const QString& name, const QDomElement& parent, u8 defaultValue, int base)
{
    return CStr::strToU8(defaultValue, existingSubElementAsString(name, parent, QString()), base);
}

u16 CDomDoc::existingSubElementAsU16(const QString& name, const QDomElement& parent, u16 defaultValue, int base)
{
    return CStr::strToU16(defaultValue, existingSubElementAsString(name, parent, QString()), base);
}

u32 CDomDoc::existingSubElementAsU32(const QString& name, const QDomElement& parent, u32 defaultValue, int base)
{
    return CStr::strToU32(defaultValue, existingSubElementAsString(name, parent, QString()), base);
}

u64 CDomDoc::existingSubElementAsU64(const QString& name, const QDomElement& parent, u64 defaultValue, int base)
{
    return CStr::strToU64(defaultValue, existingSubElementAsString(name, parent, QString()), base);
}

i8 CDomDoc::existingSubElementAsI8(const QString& name, const QDomElement& parent, i8 defaultValue)
{
    return CStr::strToI8(defaultValue, existingSubElementAsString(name, parent, QString()));
}

i16 CDomDoc::existingSubElementAsI16(const QString& name, const QDomElement& parent, i16 defaultValue)
{
    return CStr::strToI16(defaultValue, existingSubElementAsString(name, parent, QString()));
}

i32 CDomDoc::existingSubElementAsI32(const QString& name, const QDomElement& parent, i32 defaultValue)
{
    return CStr::strToI32(defaultValue, existingSubElementAsString(name, parent, QString()));
}

i64 CDomDoc::existingSubElementAsI64(const QString& name, const QDomElement& parent, i64 defaultValue)
{
    return CStr::strToI64(defaultValue, existingSubElementAsString(name, parent, QString()));
}

double CDomDoc::existingSubElementAsF64(const QString& name, const QDomElement& parent, double defaultValue)
{
    return CStr::strToF64(defaultValue, existingSubElementAsString(name, parent, QString()));
}

QDate CDomDoc::existingSubElementAsDate(const QString& name, const QDomElement& parent, const QDate& defaultValue)
{
    QDate date;
    return parseDate(existingSubElementAsString(name, parent, QString()), date) ? date : defaultValue;
}

QTime CDomDoc::existingSubElementAsTime(const QString& name, const QDomElement& parent, const QTime& defaultValue)
{
    QTime time;
    return parseTime(existingSubElementAsString(name, parent, QString()), time) ? time : defaultValue;
}

bool CDomDoc::existingSubElementAsBool(const QString& name, QDomElement parent, bool defaultValue)
{
    const QString text = existingSubElementAsString(name, parent, QString());
    return text.isEmpty() ? defaultValue : text.compare(NZor7XmlTags::VALUE_TRUE, Qt::CaseInsensitive) == 0;
}

// Writers

QDomElement CDomDoc::subElement(const QString& name, QDomElement parent)
{
    QDomElement element = parent.firstChildElement(name);
    if (element.isNull()) {
        element = createElement(name);
        parent.appendChild(element);
    }
    return element;
}

void CDomDoc::setNodeValue(QDomNode node, const QString& value)
{
    const QString text = withoutNonCharacters(value);
    switch (node.nodeType()) {
    case QDomNode::ElementNode: {
        QDomNode textNode = firstText(node);
        if (textNode.isNull())
            node.appendChild(createTextNode(text));
        else
            textNode.setNodeValue(text);
        break;
    }
    case QDomNode::AttributeNode:
    case QDomNode::TextNode:
    case QDomNode::CommentNode:
        node.setNodeValue(text);
        break;
    default:
        break;
    }
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, const QString& value)
{
    setNodeValue(subElement(name, parent), value);
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, u8 value, int base)
{
    setSubElementValue(name, parent, unsignedText(value, base));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, u16 value, int base)
{
    setSubElementValue(name, parent, unsignedText(value, base));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, u32 value, int base)
{
    setSubElementValue(name, parent, unsignedText(value, base));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, u64 value, int base)
{
    setSubElementValue(name, parent, unsignedText(value, base));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, i8 value)
{
    setSubElementValue(name, parent, QString::number(value));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, i16 value)
{
    setSubElementValue(name, parent, QString::number(value));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, i32 value)
{
    setSubElementValue(name, parent, QString::number(value));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, i64 value)
{
    setSubElementValue(name, parent, QString::number(value));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, double value)
{
    setSubElementValue(name, parent, QString::number(value, 'g', 15));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, bool value, const QString& trueWord,
                                 const QString& falseWord)
{
    setSubElementValue(name, parent, value ? trueWord : falseWord);
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, const QDate& value)
{
    setSubElementValue(name, parent, value.toString(Qt::ISODate));
}

void CDomDoc::setSubElementValue(const QString& name, QDomElement& parent, const QTime& value)
{
    setSubElementValue(name, parent, value.toString(Qt::ISODate));
}
