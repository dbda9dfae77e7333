#include "CXmlFaultTextFile.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <algorithm>

#include "CDomDoc.h"
#include "CStr.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

namespace {

enum EResult : u32 { eOk = 0, eNotOpened = 2, eNoLanguage = 4, eLanguageNotFound = 5, eNoId = 6, eInvalidId = 7 };

constexpr int cUnitsPerText = 32;      // UTF-16 field
constexpr int cCharactersPerText = 64; // Latin-1 field

QString translate(const char* text)
{
    return QCoreApplication::translate("CXmlFaultTextFile", text);
}

} // namespace

const QString CXmlFaultTextFile::mDefaultLanguage = QStringLiteral("english");

CXmlFaultTextFile::CXmlFaultTextFile(ICLogfile* logfile)
    : CXmlAbstractZor7File(logfile),
      mMetaData(QDate::currentDate(), "VX3", "automatic generated"),
      mErrorMessage(QCoreApplication::translate("CParamBaseFile", "Ok")),
      mLanguage(mDefaultLanguage)
{
}

CXmlFaultTextFile::~CXmlFaultTextFile() = default;

u32 CXmlFaultTextFile::open(const QString& path, const QString& language)
{
    if (!open(path, TAG_ROOT_FAULT_TEXTS, QString(), mErrorMessage))
        return eNotOpened;
    const u32 result = readDocument(language, translate("File \"%1\" parse error: ").arg(path));
    mMissingLanguage = result == eLanguageNotFound ? language : QString();
    mOpenedFile = result == eOk || result == eLanguageNotFound ? QFileInfo(path).canonicalFilePath() : QString();
    if (result != eOk)
        rememberAsUnreadable(path);
    if (result == eOk && traces(logfile(), eTraceItems)) {
        logText(logfile(), fill("Fault text file \"%1\" loaded successfully. There %2 fault text(s) loaded .", path,
                                mFaultTexts.size()));
    }
    return result;
}

u32 CXmlFaultTextFile::open(const QByteArray& buffer, const QString& language)
{
    if (open(buffer, TAG_ROOT_FAULT_TEXTS, QString(), mErrorMessage) != 0)
        return eNotOpened;
    const u32 result = readDocument(language, translate("File buffer parse error: "));
    if (result == eOk && traces(logfile(), eTraceItems)) {
        logText(logfile(), QString("Fault text file buffer loaded successfully. There %1 fault text(s) loaded .")
                               .arg(mFaultTexts.size()));
    }
    return result;
}

u32 CXmlFaultTextFile::readDocument(const QString& language, const QString& errorPrefix)
{
    mMetaData = metaData();
    const u32 result = readDataFromDom(domDocument().documentElement(), language);
    if (result != eOk) {
        mErrorMessage.prepend(errorPrefix);
        setMessageBoardCritical(mErrorMessage);
    }
    return result;
}

u32 CXmlFaultTextFile::readDataFromDom(const QDomElement& root, const QString& language)
{
    for (QDomElement data = root.firstChildElement(TAG_DATA); !data.isNull();
         data = data.nextSiblingElement(TAG_DATA)) {
        if (CDomDoc::fail(CDomDoc::existingAttribute(ATTR_LANGUAGE, data, mLanguage, mErrorMessage)))
            return eNoLanguage;
        if (language.isEmpty() || language == mLanguage)
            return readFaultTextList(data);
    }
    mErrorMessage = translate("Language \"%1\" not found.: ").arg(language);
    return eLanguageNotFound;
}

u32 CXmlFaultTextFile::readFaultTextList(const QDomElement& data)
{
    u32 result = eOk;
    for (QDomElement message = data.firstChildElement(TAG_MESSAGE); !message.isNull() && result == eOk;
         message = message.nextSiblingElement(TAG_MESSAGE)) {
        result = readFaultText(message);
    }
    return result;
}

u32 CXmlFaultTextFile::readFaultText(const QDomElement& message)
{
    u32 number = 0;
    switch (CDomDoc::existingAttributeAsU32(ATTR_ID, message, number, mErrorMessage, 0)) {
    case CDomDoc::eNotFound:
        return eNoId;
    case CDomDoc::eInvalidValue:
        return eInvalidId;
    case CDomDoc::eSuccess:
        break;
    }
    mFaultTexts.insert(number, message.text());
    return eOk;
}

bool CXmlFaultTextFile::save(const QString& path)
{
    const QDomDocument before = documentAt(path);
    createNewDocument(TAG_ROOT_FAULT_TEXTS, "1.0");
    setMetaData(mMetaData);
    QDomElement data = domDocument().createElement(TAG_DATA);
    data.setAttribute(ATTR_LANGUAGE, mLanguage);
    for (auto text = mFaultTexts.constBegin(); text != mFaultTexts.constEnd(); ++text)
        appendMessageToDom(data, text.key(), text.value());
    appendLanguages(before.documentElement(), data);
    if (!save(path, mErrorMessage))
        return false;
    if (QFileInfo(path).canonicalFilePath() == mOpenedFile)
        mMissingLanguage.clear();
    return true;
}

// Of the opened file as it is now: another object may have saved its language there. Other paths get only ours.
QDomDocument CXmlFaultTextFile::documentAt(const QString& path)
{
    const bool isOpened = !mOpenedFile.isEmpty() && QFileInfo(path).canonicalFilePath() == mOpenedFile
                          && (mMissingLanguage.isEmpty() || mMissingLanguage == mLanguage);
    return isOpened && open(path, TAG_ROOT_FAULT_TEXTS, QString(), mErrorMessage) ? domDocument() : QDomDocument();
}

// Those of the former document in their order, with ours in the place that it had there.
void CXmlFaultTextFile::appendLanguages(const QDomElement& before, const QDomElement& own)
{
    QDomElement root = domDocument().documentElement();
    for (QDomElement data = before.firstChildElement(TAG_DATA); !data.isNull();
         data = data.nextSiblingElement(TAG_DATA)) {
        const bool isOwn = own.parentNode().isNull() && data.attribute(ATTR_LANGUAGE) == mLanguage;
        root.appendChild(isOwn ? QDomNode(own) : domDocument().importNode(data, true));
    }
    if (own.parentNode().isNull())
        root.appendChild(own);
}

void CXmlFaultTextFile::appendMessageToDom(QDomElement& data, u32 number, const QString& text)
{
    QDomElement message = domDocument().createElement(TAG_MESSAGE);
    data.appendChild(message);
    message.setAttribute(ATTR_ID, number);
    setNodeValue(message, text);
}

void CXmlFaultTextFile::clear()
{
    mMetaData = CXMLMetaData();
    mErrorMessage.clear();
    mFaultTexts.clear();
    mLanguage = mDefaultLanguage;
    mOpenedFile.clear();
}

QString CXmlFaultTextFile::getFaultText(u32 number) const
{
    return mFaultTexts.value(number);
}

void CXmlFaultTextFile::setFaultText(u32 number, const QString& text)
{
    mFaultTexts.insert(number, text);
}

QMap<u32, QString> CXmlFaultTextFile::getFaultTextMap() const
{
    return mFaultTexts;
}

u32 CXmlFaultTextFile::maxIndex() const
{
    return mFaultTexts.isEmpty() ? 0 : mFaultTexts.lastKey();
}

void CXmlFaultTextFile::toString32Array(u16* array, u32 count) const
{
    for (u32 number = 0; number < count; ++number, array += cUnitsPerText)
        CStr::toUtf16(mFaultTexts.value(number), array, cUnitsPerText * static_cast<int>(sizeof(u16)));
}

void CXmlFaultTextFile::fromString32Array(const u16* array, u32 count)
{
    for (u32 number = 0; number < count; ++number, array += cUnitsPerText)
        mFaultTexts.insert(number, CStr::fromUtf16(array, cUnitsPerText * static_cast<int>(sizeof(u16))));
}

void CXmlFaultTextFile::toCharStr64Array(char* array, u32 count) const
{
    for (u32 number = 0; number < count; ++number, array += cCharactersPerText) {
        const QByteArray text = mFaultTexts.value(number).toLatin1().left(cCharactersPerText - 1);
        std::fill_n(std::copy(text.begin(), text.end(), array), cCharactersPerText - text.size(), '\0');
    }
}

void CXmlFaultTextFile::fromCharStr64Array(const char* array, u32 count)
{
    for (u32 number = 0; number < count; ++number, array += cCharactersPerText)
        mFaultTexts.insert(number, QString::fromLatin1(array, static_cast<int>(qstrnlen(array, cCharactersPerText))));
}

QString CXmlFaultTextFile::language() const
{
    return mLanguage;
}

void CXmlFaultTextFile::setLanguage(const QString& language)
{
    mLanguage = language;
}

QString CXmlFaultTextFile::author() const
{
    return mMetaData.author();
}

QString CXmlFaultTextFile::comment() const
{
    return mMetaData.comment();
}

QDate CXmlFaultTextFile::date() const
{
    return mMetaData.date();
}

void CXmlFaultTextFile::setMetaData(const QString& author, const QString& comment)
{
    mMetaData = CXMLMetaData(QDate::currentDate(), author, comment);
}

QString CXmlFaultTextFile::errorMsg() const
{
    return mErrorMessage;
}

bool CXmlFaultTextFile::handleVersionError(const QString&, const QString&)
{
    return true;
}
