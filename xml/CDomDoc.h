// The XML document of the system: a QDomDocument with typed readers and writers for attributes and child elements.
//
// Each value can be read in two ways:
//   if (CDomDoc::fail(CDomDoc::existingAttributeAsU32(name, element, id, error, 0)))  required: tells what is wrong
//   u32 id = CDomDoc::existingAttributeAsU32(name, element, 7, 0);                    optional: 7 if it isn't there
//
// The required form changes the error text only when it fails, and then names the tag and its line in the file (-1 for
// an element that wasn't read from one). A number base of 0 goes by the prefix: 0x1F, 017, 15. Signed numbers are
// always decimal.
#pragma once

#include <QDate>
#include <QDomDocument>
#include <QTime>

#include "NTypes.h"
#include "z7Export.h"

class Z7_EXPORT CDomDoc : public QDomDocument
{
public:
    enum EResult : u32 {
        eSuccess = 0,
        eNotFound = 1,
        eInvalidValue = 2, // it is there, but its text isn't a value of the type
    };

    CDomDoc();
    explicit CDomDoc(const QString& documentType);
    explicit CDomDoc(const QDomDocumentType& documentType);
    CDomDoc(const QDomDocument& document); // another handle on the same document
    CDomDoc(const CDomDoc& other) = default;
    CDomDoc& operator=(const CDomDoc& other) = default;

    static bool success(EResult result) { return result == eSuccess; }
    static bool fail(EResult result) { return !success(result); }

    // Required attributes. Without the attribute, the text form leaves a null text. A date or time that isn't valid is
    // stored all the same; all others leave the value untouched when they fail.
    static EResult existingAttribute(const QString& name, const QDomElement& element, QString& text, QString& error);
    static EResult existingAttributeAsU8(const QString& name, const QDomElement& element, u8& value, QString& error,
                                         int base);
    static EResult existingAttributeAsU16(const QString& name, const QDomElement& element, u16& value, QString& error,
                                          int base);
    static EResult existingAttributeAsU32(const QString& name, const QDomElement& element, u32& value, QString& error,
                                          int base);
    static EResult existingAttributeAsU64(const QString& name, const QDomElement& element, u64& value, QString& error,
                                          int base);
    static EResult existingAttributeAsI8(const QString& name, const QDomElement& element, i8& value, QString& error);
    static EResult existingAttributeAsI16(const QString& name, const QDomElement& element, i16& value, QString& error);
    static EResult existingAttributeAsI32(const QString& name, const QDomElement& element, i32& value, QString& error);
    static EResult existingAttributeAsI64(const QString& name, const QDomElement& element, i64& value, QString& error);
    static EResult existingAttributeAsBool(const QString& name, const QDomElement& element, bool& value, QString& error,
                                           const QString& trueWord, const QString& falseWord);
    static EResult existingAttributeAsDate(const QString& name, const QDomElement& element, QDate& value,
                                           QString& error);
    static EResult existingAttributeAsTime(const QString& name, const QDomElement& element, QTime& value,
                                           QString& error);

    // Optional attributes: the default stands in for a missing or invalid one. Only the text form answers an empty
    // attribute with an empty text. The time form reads hh:mm:ss and ignores what follows.
    static QString existingAttribute(const QString& name, const QDomElement& element, const QString& defaultText);
    static u8 existingAttributeAsU8(const QString& name, const QDomElement& element, u8 defaultValue, int base);
    static u16 existingAttributeAsU16(const QString& name, const QDomElement& element, u16 defaultValue, int base);
    static u32 existingAttributeAsU32(const QString& name, const QDomElement& element, u32 defaultValue, int base);
    static u64 existingAttributeAsU64(const QString& name, const QDomElement& element, u64 defaultValue, int base);
    static i8 existingAttributeAsI8(const QString& name, const QDomElement& element, i8 defaultValue);
    static i16 existingAttributeAsI16(const QString& name, const QDomElement& element, i16 defaultValue);
    static i32 existingAttributeAsI32(const QString& name, const QDomElement& element, i32 defaultValue);
    static i64 existingAttributeAsI64(const QString& name, const QDomElement& element, i64 defaultValue);
    static bool existingAttributeAsBool(const QString& name, const QDomElement& element, bool defaultValue,
                                        const QString& trueWord, const QString& falseWord);
    static QDate existingAttributeAsDate(const QString& name, const QDomElement& element, const QDate& defaultValue);
    static QTime existingAttributeAsTime(const QString& name, const QDomElement& element, const QTime& defaultValue);

    // Child elements. Of several with the same tag, all readers and writers take the first.
    static QDomElement existingSubElement(const QString& name, const QDomElement& parent);
    static EResult existingSubElement(const QString& name, const QDomElement& parent, QDomElement& found,
                                      QString& error);

    // Required texts of child elements.
    static EResult existingSubElementAsString(const QString& name, const QDomElement& parent, QString& text,
                                              QString& error);
    static EResult existingSubElementAsU8(const QString& name, const QDomElement& parent, u8& value, QString& error,
                                          int base);
    static EResult existingSubElementAsU16(const QString& name, const QDomElement& parent, u16& value, QString& error,
                                           int base);
    static EResult existingSubElementAsU32(const QString& name, const QDomElement& parent, u32& value, QString& error,
                                           int base);
    static EResult existingSubElementAsU64(const QString& name, const QDomElement& parent, u64& value, QString& error,
                                           int base);
    static EResult existingSubElementAsI8(const QString& name, const QDomElement& parent, i8& value, QString& error);
    static EResult existingSubElementAsI16(const QString& name, const QDomElement& parent, i16& value, QString& error);
    static EResult existingSubElementAsI32(const QString& name, const QDomElement& parent, i32& value, QString& error);
    static EResult existingSubElementAsI64(const QString& name, const QDomElement& parent, i64& value, QString& error);
    static EResult existingSubElementAsF64(const QString& name, const QDomElement& parent, double& value,
                                           QString& error);
    static EResult existingSubElementAsDate(const QString& name, const QDomElement& parent, QDate& value,
                                            QString& error);
    static EResult existingSubElementAsTime(const QString& name, const QDomElement& parent, QTime& value,
                                            QString& error);

    // Optional texts of child elements.
    static QString existingSubElementAsString(const QString& name, const QDomElement& parent,
                                              const QString& defaultText);
    static u8 existingSubElementAsU8(const QString& name, const QDomElement& parent, u8 defaultValue, int base);
    static u16 existingSubElementAsU16(const QString& name, const QDomElement& parent, u16 defaultValue, int base);
    static u32 existingSubElementAsU32(const QString& name, const QDomElement& parent, u32 defaultValue, int base);
    static u64 existingSubElementAsU64(const QString& name, const QDomElement& parent, u64 defaultValue, int base);
    static i8 existingSubElementAsI8(const QString& name, const QDomElement& parent, i8 defaultValue);
    static i16 existingSubElementAsI16(const QString& name, const QDomElement& parent, i16 defaultValue);
    static i32 existingSubElementAsI32(const QString& name, const QDomElement& parent, i32 defaultValue);
    static i64 existingSubElementAsI64(const QString& name, const QDomElement& parent, i64 defaultValue);
    static double existingSubElementAsF64(const QString& name, const QDomElement& parent, double defaultValue);
    static QDate existingSubElementAsDate(const QString& name, const QDomElement& parent, const QDate& defaultValue);
    static QTime existingSubElementAsTime(const QString& name, const QDomElement& parent, const QTime& defaultValue);
    // "true" in any case is true, every other text false; the default stands in for a missing or empty element.
    static bool existingSubElementAsBool(const QString& name, QDomElement parent, bool defaultValue);

    // The writers create what they write with this document, which must be the one that owns the parent. The two code
    // points that the parser takes for the end of the file (U+FFFE and U+FFFF) are left out.
    QDomElement subElement(const QString& name, QDomElement parent); // created as the last child when missing
    void setNodeValue(QDomNode node, const QString& value);

    void setSubElementValue(const QString& name, QDomElement& parent, const QString& value);
    // Base 0 writes 0x and two digits a byte, every other base the bare number.
    void setSubElementValue(const QString& name, QDomElement& parent, u8 value, int base);
    void setSubElementValue(const QString& name, QDomElement& parent, u16 value, int base);
    void setSubElementValue(const QString& name, QDomElement& parent, u32 value, int base);
    void setSubElementValue(const QString& name, QDomElement& parent, u64 value, int base);
    void setSubElementValue(const QString& name, QDomElement& parent, i8 value);
    void setSubElementValue(const QString& name, QDomElement& parent, i16 value);
    void setSubElementValue(const QString& name, QDomElement& parent, i32 value);
    void setSubElementValue(const QString& name, QDomElement& parent, i64 value);
    void setSubElementValue(const QString& name, QDomElement& parent, double value); // 15 significant digits
    void setSubElementValue(const QString& name, QDomElement& parent, bool value, const QString& trueWord,
                            const QString& falseWord);
    void setSubElementValue(const QString& name, QDomElement& parent, const QDate& value);
    void setSubElementValue(const QString& name, QDomElement& parent, const QTime& value);
};
