// The texts of fault numbers in one language, kept in a versioned XML file:
//
//   <Data language="english"> <Message id="17">Following error</Message> ... </Data>
//
// A file may hold several languages. Loading adds to the texts that are there already; clear() begins anew.
#pragma once

#include <QMap>

#include "CXmlAbstractZor7File.h"

class Z7_EXPORT CXmlFaultTextFile : public CXmlAbstractZor7File
{
public:
    static const QString mDefaultLanguage; // "english"

    explicit CXmlFaultTextFile(ICLogfile* logfile); // not owned, may be null
    ~CXmlFaultTextFile() override;

    // Without a language the first one in the file. 0: loaded, 2: no fault-text file, 4: texts without a language,
    // 5: language not found, 6: a message without an id, 7: an id that is no number. errorMsg() says more; the texts
    // before a faulty message stay loaded.
    u32 open(const QString& path, const QString& language);
    u32 open(const QByteArray& buffer, const QString& language);
    bool save(const QString& path); // to the file that was opened: beside its other languages
    void clear();

    QString getFaultText(u32 number) const; // empty when there is none
    void setFaultText(u32 number, const QString& text);
    QMap<u32, QString> getFaultTextMap() const;
    u32 maxIndex() const; // the highest fault number, 0 without texts

    // Arrays of `count` fields, indexed by fault number: 32 UTF-16 units or 64 Latin-1 characters each. Written fields
    // end with a zero and are filled up with zeros. Reading takes over empty fields as empty texts.
    void toString32Array(u16* array, u32 count) const;
    void fromString32Array(const u16* array, u32 count);
    void toCharStr64Array(char* array, u32 count) const;
    void fromCharStr64Array(const char* array, u32 count);

    QString language() const;
    void setLanguage(const QString& language);
    QString author() const;
    QString comment() const;
    QDate date() const;
    void setMetaData(const QString& author, const QString& comment); // dated today
    QString errorMsg() const;

    bool handleVersionError(const QString& requiredVersion, const QString& fileVersion) override; // any version will do

    using CXmlAbstractZor7File::open;
    using CXmlAbstractZor7File::save;
    using CXmlAbstractZor7File::setMetaData;

private:
    u32 readDocument(const QString& language, const QString& errorPrefix);
    u32 readDataFromDom(const QDomElement& root, const QString& language);
    u32 readFaultTextList(const QDomElement& data);
    u32 readFaultText(const QDomElement& message);
    QDomDocument documentAt(const QString& path);
    void appendLanguages(const QDomElement& before, const QDomElement& own);
    void appendMessageToDom(QDomElement& data, u32 number, const QString& text);

    CXMLMetaData mMetaData;
    QString mErrorMessage;
    QMap<u32, QString> mFaultTexts;
    QString mLanguage;
    QString mOpenedFile;
    QString mMissingLanguage; // that the opened file doesn't have yet
};
