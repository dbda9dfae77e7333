#include "CXmlSettingsImpl.h"

#include <QFileInfo>
#include <QStringList>

#include <algorithm>

#include "CDomDoc.h"
#include "CStr.h"
#include "Fill.h"
#include "NZor7XmlTags.h"
#include "SystemLog.h"
#include "XmlBytes.h"

using namespace NZor7XmlTags;

namespace {

constexpr int cByPrefix = 0;                    // number base of CStr
const QString cCodec = QStringLiteral("UTF-8"); // people edit these files

// What the XML parser takes for a name: it knows no letters beyond the first 65536 code points.
bool isXmlName(const QString& name)
{
    const auto isAllowed = [](QChar c) { return c.isLetterOrNumber() || c == '_' || c == '.' || c == '-'; };
    return !name.isEmpty() && (name[0].isLetter() || name[0] == '_')
           && std::all_of(name.begin(), name.end(), isAllowed);
}

bool isGroup(CElementIndex& child)
{
    return !child.element().hasAttribute(ATTR_SETTINGS_TYPE);
}

bool isValue(const QDomElement& element)
{
    return element.firstChildElement().isNull();
}

QStringList groupNames(QString path)
{
    return path.replace(QLatin1Char('\\'), QLatin1Char('/')).split(QLatin1Char('/'), Qt::SkipEmptyParts);
}

// The element of that key and type, else one without a type. With `anyType` the last choice is a value of another type.
QDomElement findValue(CElementIndex& group, const QString& key, const QString& type, bool anyType)
{
    QDomElement untyped;
    QDomElement otherType;
    for (CElementIndex& child : group.children(key)) {
        const QDomElement& element = child.element();
        if (!isValue(element))
            continue;
        const QString found = element.attribute(ATTR_SETTINGS_TYPE);
        if (found == type)
            return element;
        QDomElement& candidate = found.isEmpty() ? untyped : otherType;
        if (candidate.isNull())
            candidate = element;
    }
    return untyped.isNull() && anyType ? otherType : untyped;
}

template<typename T>
QString unsignedText(T value, bool asHex)
{
    if (!asHex)
        return QString::number(value);
    const int digits = sizeof(T) == sizeof(u64) ? 16 : 8;
    return QLatin1String("0x") + hex(value, digits);
}

// Both tell whether something changed: programs store the same values at every start, and the files lie in a flash
// memory.
bool setAttribute(CDomDoc& document, QDomElement& element, const QString& name, const QString& value)
{
    if (element.attribute(name) == value)
        return false;
    element.setAttribute(name, value);
    document.setNodeValue(element.attributeNode(name), value); // leaves out what XML can't hold
    return true;
}

bool setText(CDomDoc& document, QDomElement& element, const QString& text)
{
    if (element.text() == text)
        return false;
    QDomNode next;
    for (QDomNode child = element.firstChild(); !child.isNull(); child = next) {
        next = child.nextSibling();
        if (child.isText())
            element.removeChild(child);
    }
    document.setNodeValue(element, text);
    return true;
}

QString realText(double value)
{
    return QString::number(value, 'g', 15);
}

} // namespace

ICXmlSettings* ICXmlSettings::createXmlSettings(QString fileName, QString version)
{
    return new CXmlSettingsImpl(fileName, version);
}

ICXmlSettings* ICXmlSettings::createXmlSettings(const QByteArray& buffer, const QString& version)
{
    return new CXmlSettingsImpl(buffer, version);
}

ICXmlSettings* ICXmlSettings::openXmlSettings(const QString& fileName, const QString& version)
{
    auto settings = std::make_unique<CXmlSettingsImpl>();
    return settings->load(fileName, version) ? settings.release() : nullptr;
}

CXmlSettingsImpl::CXmlSettingsImpl()
    : mBoard(ICLogfile::createLogfile(ICLogfile::E_NullLog, QString(), 0)), mFile(mBoard.get())
{
    mFile.setTextCodec(cCodec);
}

CXmlSettingsImpl::CXmlSettingsImpl(const QString& fileName, const QString& version) : CXmlSettingsImpl()
{
    if (fileName.isEmpty() || !QFileInfo::exists(fileName)) {
        mFileName = fileName;
        startEmpty(version);
        mChanged = true;
        save();
        return;
    }
    if (!load(fileName, version))
        startEmpty(version); // the file is renamed when something is written to its path
}

CXmlSettingsImpl::CXmlSettingsImpl(const QByteArray& buffer, const QString& version) : CXmlSettingsImpl()
{
    QString error;
    if (mFile.open(buffer, TAG_ROOT_XML_SETTINGS, version, error) != 0)
        startEmpty(version);
}

CXmlSettingsImpl::~CXmlSettingsImpl()
{
    save();
}

bool CXmlSettingsImpl::load(const QString& fileName, const QString& version)
{
    mFileName = fileName;
    QString error;
    const bool isLoaded = mFile.open(fileName, TAG_ROOT_XML_SETTINGS, version, error);
    if (!isLoaded)
        writeSystemLog(error);
    return isLoaded;
}

void CXmlSettingsImpl::startEmpty(const QString& version)
{
    mFile.createNewDocument(TAG_ROOT_XML_SETTINGS, version);
}

// Finding entries

CElementIndex* CXmlSettingsImpl::findGroup(const QString& path, bool create)
{
    if (CElementIndex* known = mGroups.value(path))
        return known;
    const QStringList names = groupNames(path);
    const bool isWritable = std::all_of(names.begin(), names.end(), isXmlName);
    if (create && !isWritable)
        return nullptr;
    if (mRoot.element().isNull())
        mRoot = CElementIndex(mFile.domDocument().documentElement());

    CElementIndex* group = &mRoot;
    for (const QString& name : names) {
        CElementIndex::TChildren& candidates = group->children(name);
        const auto next = std::find_if(candidates.begin(), candidates.end(), isGroup);
        if (next == candidates.end() && !create)
            return nullptr;
        group = next != candidates.end() ? &*next : &group->append(name);
    }
    if (isWritable)
        mGroups.insert(path, group);
    return group;
}

bool CXmlSettingsImpl::findText(const QString& group, const QString& key, const QString& type, QString& text)
{
    CElementIndex* parent = findGroup(group, false);
    if (parent == nullptr)
        return false;
    const QDomElement element = findValue(*parent, key, type, false);
    if (element.isNull())
        return false;
    text = element.text();
    return true;
}

// The program goes on with its default and often writes that over the text, so whoever mistyped it has to be told.
bool CXmlSettingsImpl::refuse(const QString& group, const QString& key, const QString& text) const
{
    writeSystemLog(fill("File \"%1\": \"%2\" is no value for %3/%4 and is not used.", mFileName, text, group, key));
    return false;
}

// Reading

bool CXmlSettingsImpl::getValue(QString group, QString key, QString& value)
{
    return findText(group, key, TAG_SETTINGS_TYPE_STR, value);
}

bool CXmlSettingsImpl::getValue(QString group, QString key, u8& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_U8, text)
           && (CStr::strToU8(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, u16& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_U16, text)
           && (CStr::strToU16(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, u32& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_U32, text)
           && (CStr::strToU32(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, u64& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_U64, text)
           && (CStr::strToU64(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, i8& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_I8, text)
           && (CStr::strToI8(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, i16& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_I16, text)
           && (CStr::strToI16(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, i32& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_I32, text)
           && (CStr::strToI32(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, i64& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_I64, text)
           && (CStr::strToI64(text, value, cByPrefix) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, double& value)
{
    QString text;
    return findText(group, key, TAG_SETTINGS_TYPE_F64, text)
           && (CStr::strToF64(text, value) || refuse(group, key, text));
}

bool CXmlSettingsImpl::getValue(QString group, QString key, bool& value)
{
    QString text;
    if (!findText(group, key, TAG_SETTINGS_TYPE_BOOL, text)
        || (text != TAG_SETTINGS_VAL_TRUE && text != TAG_SETTINGS_VAL_FALSE)) {
        return false;
    }
    value = text == TAG_SETTINGS_VAL_TRUE;
    return true;
}

bool CXmlSettingsImpl::getValue(QString group, QString key, char* buffer, int size)
{
    if (size <= 0)
        return false;
    buffer[size - 1] = 0; // what the caller keeps as its default ends too
    QString text;
    if (!findText(group, key, TAG_SETTINGS_TYPE_STR, text))
        return false;
    const QByteArray bytes = text.toLocal8Bit();
    std::fill_n(buffer, size, '\0');
    std::copy_n(bytes.constData(), std::min(bytes.size(), size - 1), buffer);
    return true;
}

bool CXmlSettingsImpl::getValue(QString group, QString key, unsigned short* buffer, int count)
{
    QString text;
    if (count <= 0 || !findText(group, key, TAG_SETTINGS_TYPE_STR, text))
        return false;
    CStr::toUtf16(text, buffer, count * static_cast<int>(sizeof(*buffer)));
    return true;
}

// Writing

bool CXmlSettingsImpl::store(const QString& group, const QString& key, const SEntry& entry, bool saveNow)
{
    if (!isXmlName(key) || (saveNow && refusesChanges()))
        return false;
    CElementIndex* parent = findGroup(group, true);
    if (parent == nullptr)
        return false;
    CDomDoc document = mFile.domDocument();
    QDomElement element = findValue(*parent, key, entry.type, true);
    if (element.isNull())
        element = parent->append(key).element();
    else if (!element.hasAttribute(ATTR_SETTINGS_TYPE))
        mGroups.clear(); // it may have been taken for an empty group
    mChanged |= setAttribute(document, element, ATTR_SETTINGS_TYPE, entry.type);
    mChanged |= !entry.comment.isEmpty() && setAttribute(document, element, ATTR_SETTINGS_COMMENT, entry.comment);
    mChanged |= !entry.unit.isEmpty() && setAttribute(document, element, ATTR_SETTINGS_UNIT, entry.unit);
    mChanged |= setText(document, element, entry.text);
    return !saveNow || save();
}

bool CXmlSettingsImpl::refusesChanges() const
{
    const QFileInfo file(mFileName);
    return file.exists() && !file.isWritable();
}

bool CXmlSettingsImpl::setValue(QString group, QString key, QString value, bool saveNow)
{
    return store(group, key, { TAG_SETTINGS_TYPE_STR, value, {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, const char* value, bool saveNow)
{
    return setValue(group, key, QString::fromLocal8Bit(value), saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, const unsigned short* value, bool saveNow)
{
    return setValue(group, key, QString::fromUtf16(value), saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, u8 value, bool saveNow, bool hex)
{
    return store(group, key, { TAG_SETTINGS_TYPE_U8, unsignedText(value, hex), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, u16 value, bool saveNow, bool hex)
{
    return store(group, key, { TAG_SETTINGS_TYPE_U16, unsignedText(value, hex), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, u32 value, bool saveNow, bool hex)
{
    return store(group, key, { TAG_SETTINGS_TYPE_U32, unsignedText(value, hex), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, u64 value, bool saveNow, bool hex)
{
    return store(group, key, { TAG_SETTINGS_TYPE_U64, unsignedText(value, hex), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, i8 value, bool saveNow)
{
    return store(group, key, { TAG_SETTINGS_TYPE_I8, QString::number(value), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, i16 value, bool saveNow)
{
    return store(group, key, { TAG_SETTINGS_TYPE_I16, QString::number(value), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, i32 value, bool saveNow)
{
    return store(group, key, { TAG_SETTINGS_TYPE_I32, QString::number(value), {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, i64 value, bool saveNow)
{
    return setValue(group, key, value, QString(), QString(), saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, double value, bool saveNow)
{
    return setValue(group, key, value, QString(), QString(), saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, bool value, bool saveNow)
{
    const QString& text = value ? TAG_SETTINGS_VAL_TRUE : TAG_SETTINGS_VAL_FALSE;
    return store(group, key, { TAG_SETTINGS_TYPE_BOOL, text, {}, {} }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, i64 value, const QString& comment, const QString& unit,
                                bool saveNow)
{
    return store(group, key, { TAG_SETTINGS_TYPE_I64, QString::number(value), comment, unit }, saveNow);
}

bool CXmlSettingsImpl::setValue(QString group, QString key, double value, const QString& comment, const QString& unit,
                                bool saveNow)
{
    return store(group, key, { TAG_SETTINGS_TYPE_F64, realText(value), comment, unit }, saveNow);
}

// Saving

bool CXmlSettingsImpl::save()
{
    return !mChanged || mFileName.isEmpty() || saveFileAs(mFileName);
}

bool CXmlSettingsImpl::saveFileAs(QString fileName)
{
    if (fileName.isEmpty())
        return false;
    QString error;
    if (!mFile.save(fileName, error)) {
        writeSystemLog(error);
        return false;
    }
    mFileName = fileName;
    mChanged = false;
    return true;
}

bool CXmlSettingsImpl::saveFileToBuffer(QByteArray& buffer)
{
    buffer = xmlBytes(mFile.domDocument(), mFile.textCodec());
    mChanged = false;
    return true;
}
