#include "CZor7ObjectServerConfig.h"

#include "CStr.h"
#include "CUnitParser.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

namespace {

// The first child of each kind that an Object may have, found in one pass.
struct SObjectChildren {
    explicit SObjectChildren(const QDomElement& object)
    {
        for (QDomElement child = object.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
            const QString tag = child.tagName();
            QDomElement* kind = tag == TAG_NAME           ? &name
                                : tag == TAG_LINK         ? &link
                                : tag == TAG_ARRAY_LENGTH ? &arrayLength
                                : tag == TAG_UNIT         ? &unit
                                                          : nullptr;
            if (kind && kind->isNull())
                *kind = child;
        }
    }

    QDomElement name;
    QDomElement link;
    QDomElement arrayLength;
    QDomElement unit;
};

} // namespace

QString CZor7ObjectServerConfig::rootTag() const
{
    return TAG_ROOT_SERVER;
}

bool CZor7ObjectServerConfig::evaluateDomTree(const QDomDocument& document)
{
    // A load that failed inside a Dimension leaves its values behind.
    mDimElementSize = 1;
    mDimCount = 1;

    const QDomElement root = verifiedRootElement(document);
    if (root.isNull())
        return false;
    evaluateHeader(root);

    NZor7Config::TMappingDictionaryMap dictionaries;
    const bool complete = forEachChild(root, TAG_DICTIONARY, [&](const QDomElement& element) {
        NZor7Config::SDictionary dictionary;
        if (!evaluateDictionary(element, dictionary))
            return false;
        // One dictionary may stand in several elements. The objects of the earlier ones come first among equal ids.
        const auto earlier = dictionaries.constFind(dictionary.id);
        if (earlier != dictionaries.constEnd())
            dictionary.objects.unite(earlier->objects);
        dictionaries.insert(dictionary.id, dictionary);
        return true;
    });
    if (complete)
        mDictionaries = dictionaries;
    return complete;
}

bool CZor7ObjectServerConfig::evaluateDictionary(const QDomElement& element, NZor7Config::SDictionary& dictionary)
{
    if (!readNumber(element, ATTR_ID, QT_TR_NOOP("invalid numeric dictionary id attribute: %1"),
                    QT_TR_NOOP("dictionary element must have numeric id attribute"), dictionary.id)) {
        return false;
    }
    dictionary.name = element.firstChildElement(TAG_NAME).text();
    return forEachChild(element, TAG_GROUP,
                        [&](const QDomElement& child) { return evaluateGroup(child, {}, dictionary.objects); })
           && forEachChild(element, TAG_SHARED_MEMORY,
                           [&](const QDomElement& child) { return evaluateSharedMemory(child, dictionary.objects); });
}

bool CZor7ObjectServerConfig::evaluateSharedMemory(const QDomElement& element, TObjects& objects)
{
    mSharedMemory = element.attribute(ATTR_ID);
    return evaluateGroups(element, objects)
           && forEachChild(element, TAG_BLOCK, [&](const QDomElement& child) { return evaluateBlock(child, objects); });
}

// Outside any area a group can only hold areas, inside one only what has a place in it.
bool CZor7ObjectServerConfig::evaluateGroup(const QDomElement& element, const QString& sharedMemory, TObjects& objects)
{
    if (!forEachChild(element, TAG_GROUP,
                      [&](const QDomElement& child) { return evaluateGroup(child, sharedMemory, objects); })) {
        return false;
    }
    if (sharedMemory.isEmpty()) {
        return forEachChild(element, TAG_SHARED_MEMORY,
                            [&](const QDomElement& child) { return evaluateSharedMemory(child, objects); });
    }
    return forEachChild(element, TAG_BLOCK, [&](const QDomElement& child) { return evaluateBlock(child, objects); })
           && evaluateDimensions(element, objects) && evaluateObjects(element, objects);
}

bool CZor7ObjectServerConfig::evaluateBlock(const QDomElement& element, TObjects& objects)
{
    return readNumber(element, ATTR_ID, QT_TR_NOOP("invalid numeric block id attribute: %1"),
                      QT_TR_NOOP("block element must have numeric id attribute"), mBlockId)
           && evaluateGroups(element, objects) && evaluateDimensions(element, objects)
           && evaluateObjects(element, objects);
}

bool CZor7ObjectServerConfig::evaluateDimension(const QDomElement& element, TObjects& objects)
{
    if (!readNumber(element, ATTR_COUNT, QT_TR_NOOP("invalid numeric dimension count attribute: %1"),
                    QT_TR_NOOP("dimension element must have numeric count attribute"), mDimCount)
        || !readNumber(element, ATTR_ELEMENT_SIZE, QT_TR_NOOP("invalid numeric dimension elementsize attribute: %1"),
                       QT_TR_NOOP("dimension element must have numeric elementsize attribute"), mDimElementSize)
        || !evaluateGroups(element, objects) || !evaluateObjects(element, objects)) {
        return false;
    }
    mDimCount = 1;
    mDimElementSize = 1;
    return true;
}

bool CZor7ObjectServerConfig::evaluateObject(const QDomElement& element, NZor7Config::SObjectMapping& mapping)
{
    u32 id = 0;
    u16 readLevel = 0;
    u16 writeLevel = 0;
    u16 visibleLevel = 0;
    if (!readNumber(element, ATTR_ID, QT_TR_NOOP("invalid numeric object id: %1"),
                    QT_TR_NOOP("object must have numeric id"), id)
        || !readAccessLevel(element, ATTR_LEVEL_READ, QT_TR_NOOP("invalid numeric object read level: %1"), 1, readLevel)
        || !readAccessLevel(element, ATTR_LEVEL_WRITE, QT_TR_NOOP("invalid numeric object write level: %1"), readLevel,
                            writeLevel)
        || !readAccessLevel(element, ATTR_LEVEL_VISIBLE, QT_TR_NOOP("invalid numeric object visible level: %1"),
                            readLevel, visibleLevel)) {
        return false;
    }

    const SObjectChildren children(element);
    mapping.name = children.name.text();

    const QDomElement& link = children.link;
    if (link.isNull())
        return fail(element, tr("object must have link element"));
    u32 offset = 0;
    if (!readNumber(link, ATTR_OFFSET, QT_TR_NOOP("invalid numeric link offset: %1"),
                    QT_TR_NOOP("link element must have numeric offset attribute"), offset)) {
        return false;
    }

    bool ok = false;
    u32 arrayLength = 1;
    const QDomElement& arrayElement = children.arrayLength;
    if (!arrayElement.isNull()) {
        arrayLength = arrayElement.text().toUInt(&ok, 0);
        if (!ok)
            return fail(arrayElement, QString("non-numeric array size %1 given").arg(arrayElement.text()));
    }

    const QDomElement& unitElement = children.unit;
    const NUnits::EObjectUnit unit = CUnitParser::strToUnit(unitElement.text(), &ok);
    if (!ok) {
        return unitElement.isNull() ? fail(element, tr("object must have unit tag"))
                                    : fail(unitElement, tr("unkonwn unit given: %1").arg(unitElement.text()));
    }

    mapping.sharedMemory = mSharedMemory;
    mapping.object.objectId = id;
    mapping.object.readLevel = readLevel;
    mapping.object.writeLevel = writeLevel;
    mapping.object.visibleLevel = visibleLevel;
    mapping.object.shmId = 0; // the dictionary loader knows the number of the area
    mapping.object.blockId = mBlockId;
    mapping.object.offset = offset;
    mapping.object.unit = unit;
    mapping.object.size = CUnitParser::size(unit);
    mapping.object.arrayLength = arrayLength;
    mapping.object.dimSize = mDimElementSize;
    mapping.object.dimCount = mDimCount;
    return true;
}

bool CZor7ObjectServerConfig::evaluateGroups(const QDomElement& parent, TObjects& objects)
{
    return forEachChild(parent, TAG_GROUP, [&](const QDomElement& child) {
        const QString sharedMemory = mSharedMemory; // a group may enter another area while it is read
        return evaluateGroup(child, sharedMemory, objects);
    });
}

bool CZor7ObjectServerConfig::evaluateDimensions(const QDomElement& parent, TObjects& objects)
{
    return forEachChild(parent, TAG_DIMENSION,
                        [&](const QDomElement& child) { return evaluateDimension(child, objects); });
}

bool CZor7ObjectServerConfig::evaluateObjects(const QDomElement& parent, TObjects& objects)
{
    return forEachChild(parent, TAG_OBJECT, [&](const QDomElement& child) {
        NZor7Config::SObjectMapping mapping;
        if (!evaluateObject(child, mapping))
            return false;
        objects.insert(mapping.object.objectId, mapping);
        return true;
    });
}

// The texts are translated only when they are needed: a dictionary has thousands of objects.
bool CZor7ObjectServerConfig::readNumber(const QDomElement& element, const QString& attribute, const char* invalidText,
                                         const char* missingText, u32& value) const
{
    const QString text = element.attribute(attribute);
    bool ok = false;
    value = text.toUInt(&ok, 0);
    return ok || fail(element, text.isEmpty() ? tr(missingText) : tr(invalidText).arg(text));
}

bool CZor7ObjectServerConfig::readAccessLevel(const QDomElement& element, const QString& attribute,
                                              const char* invalidText, u16 defaultLevel, u16& level) const
{
    const QString text = element.attribute(attribute);
    if (text.isNull()) { // an empty attribute is there, and no number
        level = defaultLevel;
        return true;
    }
    bool ok = false;
    level = CStr::strToU16(text, &ok, 0);
    return ok || fail(element, tr(invalidText).arg(text));
}
