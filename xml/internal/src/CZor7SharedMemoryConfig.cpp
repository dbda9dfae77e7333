#include "CZor7SharedMemoryConfig.h"

#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

QString CZor7SharedMemoryConfig::rootTag() const
{
    return TAG_ROOT_SHM;
}

bool CZor7SharedMemoryConfig::evaluateDomTree(const QDomDocument& document)
{
    const QDomElement root = verifiedRootElement(document);
    if (root.isNull())
        return false;
    evaluateHeader(root);

    NZor7Config::TSharedMemoryMap sharedMemories;
    const bool complete = forEachChild(root, TAG_SHARED_MEMORY, [&](const QDomElement& element) {
        NZor7Config::SSharedMemory record;
        if (!evaluateSharedMemory(element, record))
            return false;
        sharedMemories.insert(record.id, record);
        return true;
    });
    if (complete)
        mSharedMemories = sharedMemories;
    return complete;
}

// Errors of a block are reported at its area, whose name the block numbers need.
bool CZor7SharedMemoryConfig::evaluateSharedMemory(const QDomElement& element, NZor7Config::SSharedMemory& record)
{
    record.id = element.attribute(ATTR_ID);
    record.mode = element.attribute(ATTR_MODE);
    if (record.id.isEmpty())
        return fail(element, tr("Shared Memory WITHOUT ID-attribute found."));

    return forEachChild(element, TAG_BLOCK, [&](const QDomElement& child) {
        bool ok = false;
        NZor7Config::SBlock block;
        const QString id = child.attribute(ATTR_ID);
        block.id = id.toUInt(&ok, 0);
        if (!ok) {
            return fail(
                element,
                tr("Block with wrong or without ID found. SharedMemory-id=\"%1\", Block-id=\"%2\"").arg(record.id, id));
        }
        block.name = child.firstChildElement(TAG_NAME).text();
        const QString size = child.firstChildElement(TAG_SIZE).text();
        block.size = size.toUInt(&ok, 0);
        if (!ok) {
            return fail(element, tr("No or invalid size specified for block. SharedMemory-id=\"%1\", Block-id=\"%2\", "
                                    "Size=\"%3\"")
                                     .arg(record.id, id, size));
        }
        record.blocks.insert(block.id, block);
        return true;
    });
}
