#include "CZor7AppObjectConfig.h"

#include <memory>

#include "CStr.h"
#include "CUnitParser.h"
#include "NZor7XmlTags.h"

using namespace NZor7Config;
using namespace NZor7XmlTags;

namespace {

void deleteTree(CTreeNode<SNode*>* node)
{
    const auto deleteValues = [](const auto& self, const CTreeNode<SNode*>* parent) -> void {
        delete parent->data();
        for (const CTreeNode<SNode*>* child : parent->children())
            self(self, child);
    };
    if (node) {
        deleteValues(deleteValues, node);
        delete node;
    }
}

} // namespace

QString CZor7AppObjectConfig::rootTag() const
{
    return TAG_ROOT_SERVER;
}

bool CZor7AppObjectConfig::evaluateDomTree(const QDomDocument& document)
{
    const QDomElement root = verifiedRootElement(document);
    if (root.isNull())
        return false;
    evaluateHeader(root);

    TAppDictionaryMap dictionaries;
    const bool complete = forEachChild(root, TAG_DICTIONARY, [&](const QDomElement& element) {
        // One dictionary may stand in several elements: the later ones continue its tree.
        bool ok = false;
        const u32 id = element.attribute(ATTR_ID).toUInt(&ok, 0);
        SAppDictionary dictionary = ok ? dictionaries.take(id) : SAppDictionary();
        if (!evaluateDictionary(element, dictionary)) {
            deleteTree(dictionary.root);
            return false;
        }
        dictionaries.insert(dictionary.id, dictionary);
        return true;
    });
    if (!complete) {
        for (const SAppDictionary& dictionary : qAsConst(dictionaries))
            deleteTree(dictionary.root); // nobody has seen these trees
        return false;
    }
    mDictionaries = dictionaries;
    return true;
}

bool CZor7AppObjectConfig::evaluateDictionary(const QDomElement& element, SAppDictionary& dictionary)
{
    const QString id = element.attribute(ATTR_ID);
    bool ok = false;
    dictionary.id = id.toUInt(&ok, 0);
    if (!ok) {
        return fail(element, id.isEmpty() ? tr("dictionary must have numeric id")
                                          : tr("invalid numeric dictionary id: %1").arg(id));
    }
    dictionary.name = element.firstChildElement(TAG_NAME).text();
    if (!dictionary.root) {
        dictionary.root = new TNode;
        dictionary.root->setData(new SNode(eNodeRoot));
    }
    return scanGroupsAndObjects(element, dictionary.root) != eFailed;
}

// Elements that only say where objects lie in shared memory are looked through as if they weren't there.
int CZor7AppObjectConfig::scanGroupsAndObjects(const QDomElement& element, TNode* node)
{
    int result = eOk;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        const QString tag = child.tagName();
        const int childResult = tag == TAG_OBJECT      ? evaluateObject(child, node)
                                : tag == TAG_GROUP     ? evaluateGroup(child, node)
                                : tag == TAG_DIMENSION ? evaluateDimension(child, node)
                                                       : scanGroupsAndObjects(child, node);
        if (childResult == eFailed)
            return eFailed;
        if (childResult == eSkipped)
            result = eSkipped;
    }
    return result;
}

int CZor7AppObjectConfig::evaluateGroup(const QDomElement& element, TNode* parent)
{
    auto* group = new SGroup;
    group->name = element.firstChildElement(TAG_NAME).text();
    auto* node = new TNode;
    node->setData(group);
    parent->addChild(node);
    return scanGroupsAndObjects(element, node);
}

int CZor7AppObjectConfig::evaluateDimension(const QDomElement& element, TNode* node)
{
    const QString text = element.attribute(ATTR_COUNT);
    bool ok = false;
    const u32 count = text.toUInt(&ok, 0);
    if (!ok) {
        fail(element, text.isEmpty() ? tr("dimension element must have numeric count attribute")
                                     : tr("invalid numeric dimension count attribute: %1").arg(text));
        return eFailed;
    }
    mDimensionCount = count;
    const int result = scanGroupsAndObjects(element, node);
    mDimensionCount = 1; // dimensions don't nest: the rest of an outer one counts 1 as well
    return result;
}

// Checks everything, so that one look at the message board shows all that is wrong with an object.
int CZor7AppObjectConfig::evaluateObject(const QDomElement& element, TNode* parent)
{
    auto object = std::make_unique<SObject>();
    bool valid = true;
    bool known = true;

    bool ok = false;
    object->id = element.attribute(ATTR_ID).toUInt(&ok, 0);
    if (!ok)
        valid = fail(element, tr("object must have an id attribute"));
    valid &= readLevel(element, ATTR_LEVEL_READ, QT_TR_NOOP("object read level attribute is not a valid u16 value"), 1,
                       object->readLevel);
    valid &= readLevel(element, ATTR_LEVEL_WRITE, QT_TR_NOOP("object write level attribute is not a valid u16 value"),
                       object->readLevel, object->writeLevel);
    valid &=
        readLevel(element, ATTR_LEVEL_VISIBLE, QT_TR_NOOP("object visible level attribute is not a valid u16 value"),
                  object->readLevel, object->visibleLevel);

    object->name = element.firstChildElement(TAG_NAME).text();
    if (object->name.isEmpty())
        valid = fail(element, tr("object must have a name element"));

    const QDomElement unit = element.firstChildElement(TAG_UNIT);
    object->unit = CUnitParser::strToUnit(unit.text(), &ok);
    if (unit.isNull()) {
        valid = fail(element, tr("object must have unit tag"));
    } else if (!ok) {
        known = false;
        terror(domMsg(unit, tr("unknown unit given: %1").arg(unit.text())));
    }

    object->dimension = mDimensionCount;
    valid &= readArrayLength(element.firstChildElement(TAG_ARRAY_LENGTH), object->arrayLength);
    valid &= evaluateBitSet(element.firstChildElement(TAG_BITSET), object.get());
    valid &= evaluateEnum(element.firstChildElement(TAG_ENUM), object.get());
    object->minValue = element.firstChildElement(TAG_MIN_VAL).text();
    object->maxValue = element.firstChildElement(TAG_MAX_VAL).text();
    object->defaultValue = element.firstChildElement(TAG_DEF_VAL).text();
    valid &= evaluateObjList(element.firstChildElement(TAG_MIN_OBJ), object->minObjects);
    valid &= evaluateObjList(element.firstChildElement(TAG_MAX_OBJ), object->maxObjects);

    if (!valid)
        return eFailed;
    if (!known) {
        warning(tr("Object '%1' was skipped.").arg(object->name));
        return eSkipped;
    }
    auto* node = new TNode;
    node->setData(object.release());
    parent->addChild(node);
    return eOk;
}

bool CZor7AppObjectConfig::readLevel(const QDomElement& element, const QString& attribute, const char* invalidText,
                                     u16 defaultLevel, u16& level) const
{
    if (!element.hasAttribute(attribute)) {
        level = defaultLevel;
        return true;
    }
    return CStr::strToU16(element.attribute(attribute), level, 0) || fail(element, tr(invalidText));
}

bool CZor7AppObjectConfig::readArrayLength(const QDomElement& element, u32& length) const
{
    const QString text = element.text();
    if (text.isEmpty()) {
        length = 1;
        return true;
    }
    bool ok = false;
    length = text.toUInt(&ok, 0);
    return ok || fail(element, QString("unconvertible array length given: %1").arg(text));
}

bool CZor7AppObjectConfig::evaluateBitSet(const QDomNode& node, SObject* object)
{
    return forEachChild(node.toElement(), TAG_BIT, [&](const QDomElement& element) {
        const QString text = element.attribute(ATTR_POS);
        if (text.isEmpty())
            return fail(element, tr("bit element must have a pos-attribute"));
        bool ok = false;
        const u32 position = text.toUInt(&ok, 0);
        if (!ok)
            return fail(element, tr("value \"%1\"of pos-attribute is invalid").arg(text));
        if (position >= 8 * CUnitParser::size(object->unit))
            return fail(element, tr("value %1 of pos-attribute is out of range").arg(position));
        if (object->bitSet && object->bitSet->contains(position))
            return fail(element, tr("duplicate definition of bit %1").arg(position));
        if (!object->bitSet)
            object->bitSet = new QMap<u32, SBit>;
        object->bitSet->insert(position, { element.text(), element.attribute(ATTR_INVERT) == VALUE_TRUE });
        return true;
    });
}

bool CZor7AppObjectConfig::evaluateEnum(const QDomNode& node, SObject* object)
{
    return forEachChild(node.toElement(), TAG_ITEM, [&](const QDomElement& element) {
        const QString text = element.attribute(ATTR_VALUE);
        if (text.isEmpty())
            return fail(element, tr("enum-item element must have a value-attribute"));
        bool ok = false;
        const i64 value = text.toLongLong(&ok, 0);
        if (!ok)
            return fail(element, tr("content of enum value-attribute is invalid"));
        if (object->enumItems && object->enumItems->contains(value))
            return fail(element, tr("duplicate enum value definition"));
        if (!object->enumItems)
            object->enumItems = new QMap<i64, QString>;
        object->enumItems->insert(value, element.text());
        return true;
    });
}

bool CZor7AppObjectConfig::evaluateObjList(const QDomNode& node, QList<u32>*& list)
{
    const QDomElement element = node.toElement();
    const QStringList items = element.text().split(' ', Qt::SkipEmptyParts);
    if (items.isEmpty())
        return true;
    list = new QList<u32>;
    for (const QString& item : items) {
        bool ok = false;
        list->append(item.toUInt(&ok, 0));
        if (!ok)
            return fail(element, tr("object list item <%1> contains invalid u32 value.").arg(element.tagName()));
    }
    return true;
}
