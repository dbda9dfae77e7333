#include "CParamDefFile.h"

#include <QCoreApplication>

#include "CStr.h"
#include "Elements.h"
#include "Fill.h"
#include "ICLogfile.h"
#include "NZor7XmlTags.h"
#include "NumberBases.h"

using namespace NParamDef;
using namespace NZor7XmlTags;

namespace {

QString tr(const char* text)
{
    return QCoreApplication::translate("CParamDefFile", text);
}

QString invertedLimitsText(const QString& name)
{
    return fill(tr("Parameter '%1' -> Minimum exceeds Maximum."), name);
}

// Null when there is no such element.
QString textOf(const QDomElement& param, const QString& tag)
{
    return CDomDoc::existingSubElementAsString(tag, param, QString());
}

// What is no number is passed over.
template<typename Number>
QList<Number> listFromText(const QString& text, bool (*convert)(const QString&, Number&, int))
{
    QList<Number> numbers;
    for (const QString& part : text.split(QLatin1Char(' '), Qt::SkipEmptyParts))
        if (Number number = 0; convert(part, number, cDecimal))
            numbers.append(number);
    return numbers;
}

template<typename Number>
QString listToText(const QList<Number>& numbers)
{
    QStringList parts;
    for (const Number number : numbers)
        parts.append(QString::number(number));
    return parts.join(QLatin1Char(' '));
}

} // namespace

bool hasInvertedLimits(const CParamDefItem& item)
{
    const CParamVal& min = item.minVal();
    const CParamVal& max = item.maxVal();
    if (min.isEmpty() || max.isEmpty())
        return false;
    if (item.type() >= E_TYPE_U8 && item.type() <= E_TYPE_U64)
        return min.asU64() > max.asU64();
    if (item.type() >= E_TYPE_I8 && item.type() <= E_TYPE_I64)
        return min.asI64() > max.asI64();
    return item.type() == E_TYPE_F64 && min.asF64() > max.asF64();
}

// Reading

bool CParamDefFile::acceptsVersion(const QString& expected, const QString& found)
{
    return handler().handleDefFileVersionError(expected, found);
}

EParamFileResult CParamDefFile::load(const QString& path, const QString& version)
{
    if (const EParamFileResult error = openDocument(path, TAG_ROOT_PARAM_DEF, version))
        return error;
    if (const EParamFileResult error = readDefinitions())
        return refuse(path, tr("File \"%1\" parse error: "), error);
    const QString loaded =
        QCoreApplication::translate("CParamValueFile", "Parameter definition file \"%1\" loaded successfully.");
    logText(logfile(), eTraceItems, fill(loaded, path));
    return eLoaded;
}

EParamFileResult CParamDefFile::readDefinitions()
{
    QDomElement data;
    if (CDomDoc::fail(CDomDoc::existingSubElement(TAG_DATA, domDocument().documentElement(), data, mErrorMsg)))
        return eNoData;
    mParamDefinitions.clear();
    mIds.clear();
    return readEach(data, TAG_PARAM, [this](const QDomElement& param) { return readDefinition(param); });
}

EParamFileResult CParamDefFile::readDefinition(const QDomElement& param)
{
    // Their order decides which of several errors is told.
    static constexpr decltype(&CParamDefFile::readIdentity) steps[] = {
        &CParamDefFile::readIdentity, &CParamDefFile::readUnitAndLimits, &CParamDefFile::readEnum,
        &CParamDefFile::readRadio,    &CParamDefFile::readCheck,         &CParamDefFile::readBitSet,
        &CParamDefFile::checkLimits,  &CParamDefFile::readVisibility,
    };
    CParamDefItem item;
    for (const auto step : steps)
        if (const EParamFileResult error = (this->*step)(param, item))
            return error;
    mParamDefinitions.insert(item.name(), item);
    if (item.id() != 0)
        mIds.insert(item.id());
    return eLoaded;
}

EParamFileResult CParamDefFile::readIdentity(const QDomElement& param, CParamDefItem& item)
{
    u32 id = 0;
    if (!readParamId(param, id))
        return eBadParamId;
    const auto isMissing = [&](const QString& tag, QString& text) {
        if (CDomDoc::success(CDomDoc::existingSubElementAsString(tag, param, text, mErrorMsg)))
            return false;
        mErrorMsg.prepend(fill(tr("Parameter (Id=%1) -> "), id));
        return true;
    };
    QString name;
    if (isMissing(TAG_NAME, name))
        return eNoParamName;
    QString type;
    if (isMissing(TAG_TYPE, type))
        return eNoType;

    item.setId(id);
    item.setName(name);
    item.setType(type);
    if (item.type() == E_TYPE_UNDEF)
        return fail(eBadType, fill(tr("Parameter (Id=%1) -> Type \"%2\" is not valid."), id, type));
    if (mParamDefinitions.contains(name))
        return fail(eRepeatedParamName, fill(tr("Threre is alredy a Parameter with name \"%1\"."), name));
    if (mIds.contains(id))
        return fail(eRepeatedParamId, fill(tr("Threre is alredy a Parameter with name = \"%1\"."), name));
    return eLoaded;
}

EParamFileResult CParamDefFile::readUnitAndLimits(const QDomElement& param, CParamDefItem& item)
{
    const QString unit = textOf(param, TAG_UNIT);
    u32 unitId = 0;
    if (!unit.isNull() && !CStr::strToU32(unit, unitId, cByPrefix))
        return fail(eBadUnit, fill(tr("Parameter (Id=%1, Tag <%2>) -> \"%3\" is not a valid u32 value."), item.id(),
                                   TAG_UNIT, unit));
    item.setUnitId(unitId);
    item.setHint(textOf(param, TAG_HINT));
    item.setDefVal(textOf(param, TAG_DEF_VAL));
    item.setMinVal(textOf(param, TAG_MIN_VAL));
    item.setMaxVal(textOf(param, TAG_MAX_VAL));
    item.setMinIds(listFromText<u32>(textOf(param, TAG_MIN_OBJ), CStr::strToU32));
    item.setMaxIds(listFromText<u32>(textOf(param, TAG_MAX_OBJ), CStr::strToU32));
    return eLoaded;
}

EParamFileResult CParamDefFile::readEnum(const QDomElement& param, CParamDefItem& item)
{
    const QDomElement list = param.firstChildElement(TAG_ENUM);
    QList<SNamedI64Value> items;
    const CDomDoc::EResult answer = readItems(list, items);
    item.setEnumEditable(list.attribute(ATTR_EDIT) == VALUE_TRUE);
    item.addEnums(items);
    return inSection(TAG_ENUM, item.id(), resultOf(answer, eNoEnumValue, eBadEnumValue));
}

EParamFileResult CParamDefFile::readRadio(const QDomElement& param, CParamDefItem& item)
{
    QList<SNamedI64Value> items;
    const CDomDoc::EResult answer = readItems(param.firstChildElement(TAG_RADIO), items);
    item.addRadios(items);
    return inSection(TAG_RADIO, item.id(), resultOf(answer, eNoRadioValue, eBadRadioValue));
}

CDomDoc::EResult CParamDefFile::readItems(const QDomElement& list, QList<SNamedI64Value>& items)
{
    return readEach(list, TAG_ITEM, [&](const QDomElement& element) {
        items.append({ 0, element.text() });
        return CDomDoc::existingAttributeAsI64(ATTR_VALUE, element, items.last().mValue, mErrorMsg);
    });
}

EParamFileResult CParamDefFile::readCheck(const QDomElement& param, CParamDefItem& item)
{
    const QDomElement check = param.firstChildElement(TAG_CHECK);
    if (check.isNull())
        return eLoaded;
    SCheckValues values;
    const EParamFileResult error = readCheckValues(check, values);
    if (error)
        mErrorMsg.prepend(fill(tr("Parameter (Id=%1) -> Section=<%2>, "), item.id(), TAG_CHECK));
    item.setCheckVals(values);
    return error;
}

EParamFileResult CParamDefFile::readCheckValues(const QDomElement& check, SCheckValues& values)
{
    if (const auto answer = CDomDoc::existingSubElementAsI64(TAG_CHECKED, check, values.mChecked, mErrorMsg))
        return resultOf(answer, eNoChecked, eBadChecked);
    if (const auto answer = CDomDoc::existingSubElementAsI64(TAG_UNCHECKED, check, values.mUnchecked, mErrorMsg))
        return resultOf(answer, eNoUnchecked, eBadUnchecked);
    const QString undefined = textOf(check, TAG_UNDEFINED);
    values.mTriState = !undefined.isNull();
    if (values.mTriState && !CStr::strToI64(undefined, values.mUndefined, cDecimal))
        return fail(eBadUndefined, fill(tr("Tag <%3> :  \"%4\" is not a valid i64 value."), TAG_UNDEFINED, undefined));
    return eLoaded;
}

EParamFileResult CParamDefFile::readBitSet(const QDomElement& param, CParamDefItem& item)
{
    const CDomDoc::EResult answer =
        readEach(param.firstChildElement(TAG_BITSET), TAG_BIT, [&](const QDomElement& element) {
            SBitValue bit;
            const CDomDoc::EResult bitAnswer = readBit(element, bit);
            item.addBit(bit);
            return bitAnswer;
        });
    return inSection(TAG_BITSET, item.id(), resultOf(answer, eIncompleteBit, eBadBit));
}

CDomDoc::EResult CParamDefFile::readBit(const QDomElement& element, SBitValue& bit)
{
    bit.mName = element.text();
    if (const auto answer = CDomDoc::existingAttributeAsI32(ATTR_POS, element, bit.mPos, mErrorMsg))
        return answer;
    if (!bit.isValid()) {
        mErrorMsg = fill(tr("Tag <%1> Attribute \"%2\" -> %3 exceeds the valid bit position range (0...%4)."), TAG_BIT,
                         ATTR_POS, bit.mPos, SBitValue::mMaxPos);
        return CDomDoc::eInvalidValue;
    }
    return CDomDoc::existingAttributeAsBool(ATTR_INVERT, element, bit.mInvert, mErrorMsg, VALUE_TRUE, VALUE_FALSE);
}

EParamFileResult CParamDefFile::inSection(const QString& tag, u32 id, EParamFileResult result)
{
    if (result != eLoaded)
        mErrorMsg.prepend(fill(tr("Parameter (Id=%1, Section=<%2>) -> "), id, tag));
    return result;
}

EParamFileResult CParamDefFile::checkLimits(const QDomElement&, CParamDefItem& item)
{
    return hasInvertedLimits(item) ? fail(eInvertedLimits, invertedLimitsText(item.name())) : eLoaded;
}

EParamFileResult CParamDefFile::readVisibility(const QDomElement& param, CParamDefItem& item)
{
    const QDomElement rule = param.firstChildElement(TAG_VISIBLE_VALUES);
    if (rule.isNull())
        return eLoaded;
    u32 id = 0;
    if (const auto answer = CDomDoc::existingAttributeAsU32(ATTR_REF_ID, rule, id, mErrorMsg, cByPrefix))
        return resultOf(answer, eNoVisibleId, eBadVisibleId);
    item.setVisibleId(id);
    item.addVisibleValues(listFromText<i64>(rule.text(), CStr::strToI64));
    return eLoaded;
}

// Writing

namespace {

// Why the reader would refuse a file with these definitions; empty when it wouldn't.
QString findFault(const TDefinitions& definitions)
{
    QSet<QString> names; // those of the items: one may have been renamed in its place
    QHash<u32, QString> nameById;
    names.reserve(definitions.size());
    nameById.reserve(definitions.size());
    for (const CParamDefItem& item : definitions) {
        const QString name = item.name();
        if (item.type() < E_TYPE_U8 || item.type() > E_TYPE_STR)
            return fill(tr("Parameter '%1' -> Type \"%2\" is not valid."), name, item.typeStr());
        if (hasInvertedLimits(item))
            return invertedLimitsText(name);
        if (names.contains(name))
            return fill(tr("Parameter '%1' -> Another parameter has the same name."), name);
        if (item.id() != 0 && nameById.contains(item.id()))
            return fill(tr("Parameter '%1' -> Parameter '%2' has the same id %3."), name, nameById[item.id()],
                        item.id());
        names.insert(name);
        nameById.insert(item.id(), name);
    }
    return {};
}

void appendUnlessEmpty(const QDomElement& param, const QString& tag, const QString& text)
{
    if (!text.isEmpty())
        appendElement(param, tag, text);
}

QDomElement appendItems(const QDomElement& param, const QString& tag, const QList<SNamedI64Value>& items)
{
    const QDomElement list = appendElement(param, tag);
    for (const SNamedI64Value& item : items)
        appendElement(list, TAG_ITEM, item.mName).setAttribute(ATTR_VALUE, item.mValue);
    return list;
}

void appendCheck(const QDomElement& param, const SCheckValues& values)
{
    const QDomElement check = appendElement(param, TAG_CHECK);
    appendElement(check, TAG_CHECKED, QString::number(values.mChecked));
    appendElement(check, TAG_UNCHECKED, QString::number(values.mUnchecked));
    if (values.mTriState)
        appendElement(check, TAG_UNDEFINED, QString::number(values.mUndefined));
}

void appendBitSet(const QDomElement& param, const QList<SBitValue>& bits)
{
    const QDomElement set = appendElement(param, TAG_BITSET);
    for (const SBitValue& bit : bits) {
        QDomElement element = appendElement(set, TAG_BIT, bit.mName);
        element.setAttribute(ATTR_POS, bit.mPos);
        element.setAttribute(ATTR_INVERT, bit.mInvert ? VALUE_TRUE : VALUE_FALSE);
    }
}

void appendDefinition(const QDomElement& data, const CParamDefItem& item)
{
    QDomElement param = appendElement(data, TAG_PARAM);
    if (item.id() != 0)
        param.setAttribute(ATTR_ID, item.id());
    appendElement(param, TAG_NAME, item.name());
    appendElement(param, TAG_TYPE, item.typeStr());
    if (item.unitId() != 0)
        CDomDoc(param.ownerDocument()).setSubElementValue(TAG_UNIT, param, item.unitId(), cByPrefix);
    appendUnlessEmpty(param, TAG_HINT, item.hint());
    appendUnlessEmpty(param, TAG_DEF_VAL, item.defVal().asStr());
    appendUnlessEmpty(param, TAG_MIN_VAL, item.minVal().asStr());
    appendUnlessEmpty(param, TAG_MAX_VAL, item.maxVal().asStr());
    appendUnlessEmpty(param, TAG_MIN_OBJ, listToText(item.minIds()));
    appendUnlessEmpty(param, TAG_MAX_OBJ, listToText(item.maxIds()));
    if (item.hasEnums())
        appendItems(param, TAG_ENUM, item.enums())
            .setAttribute(ATTR_EDIT, item.isEnumEditable() ? VALUE_TRUE : VALUE_FALSE);
    if (item.hasRadios())
        appendItems(param, TAG_RADIO, item.radios());
    if (item.checkVals().isValid())
        appendCheck(param, item.checkVals());
    if (item.hasBitset())
        appendBitSet(param, item.bitset());
    if (item.hasVisibleValues())
        appendElement(param, TAG_VISIBLE_VALUES, listToText(item.visibleVals()))
            .setAttribute(ATTR_REF_ID, item.visibleId());
}

} // namespace

bool CParamDefFile::save(const QString& path, const TDefinitions& definitions, const QString& version)
{
    if (const QString fault = findFault(definitions); !fault.isEmpty())
        return refuseToSave(path, fault);
    const QDomElement data = appendElement(startDocument(TAG_ROOT_PARAM_DEF, version), TAG_DATA);
    for (const CParamDefItem& item : definitions)
        appendDefinition(data, item);
    return save(path, mErrorMsg);
}
