// What the EtherCAT master publishes in the dictionary: its state, and the entries of the slaves in the process image.
//
// Every slave has 32 indices from 0x3C10 on, the even ones for its outputs and the odd ones for its inputs. Each entry
// takes the next, also one that gets no object; single bits that follow each other in a byte share one.
#include "CECatBase.h"
#include "CECatMaster.h"
#include "Fill.h"
#include "NZor7XmlTags.h"
#include "objectwriter.h"

#include <cstdio>

namespace NECatMaster {

namespace {

constexpr int cIndicesPerSlave = 32;
constexpr int cIndexStep = 2;

struct Side {
    EDirection direction;
    const char* group;
    const char* prefix;
    int firstIndex;
    u32 imageOffset;
};
constexpr Side cOutputs { eOutput, "TxPDOs", "XO", 0x3C10, cStagingOffset };
constexpr Side cInputs { eInput, "RxPDOs", "XI", 0x3C11, 0 };

struct Object {
    QString name;
    const char* unit; // null: the entry gets no object
    u32 offset;
    QMap<u32, NZor7Config::SBit> bits;
};

// "XO01.7000_Name". Indices from 0x8000 on come out negative, and clients know them so.
QString nameOf(const Side& side, const tsConfObject& entry, const char* ending)
{
    const int index = static_cast<i16>(entry.index);
    const QString number = index < 0 ? '-' + hex(static_cast<u64>(-index), 3) : hex(entry.index, 4);
    return side.prefix + QString::asprintf("%02d.", entry.device) + number + '_' + QString::fromLocal8Bit(ending);
}

// An object is whole bytes, so a number that begins in the middle of one has none.
const char* unitOf(const tsConfObject& entry, u32 bitPosition)
{
    if (entry.isPadding() || bitPosition != 0)
        return nullptr;
    return entry.bitSize == 32   ? "UNIT_I32"
           : entry.bitSize == 16 ? "UNIT_I16"
           : entry.bitSize == 8  ? "UNIT_I8"
                                 : nullptr;
}

// The object that begins with entry `next` of the bus. Afterwards that is the first entry behind it.
Object takeObject(const Side& side, int& next)
{
    const tsConfFile& bus = piCECatBase->configuration();
    const tsConfObject& first = bus.objects[next];
    const CECatBase::tsDomainAddress place = piCECatBase->addressOf(next);
    const u32 offset = place.byteOffset + side.imageOffset;
    if (first.bitSize != 1 || first.isPadding()) {
        ++next;
        return { nameOf(side, first, first.name), unitOf(first, place.bitPosition), offset, {} };
    }

    Object bitSet { nameOf(side, first, "BS"), "UNIT_U8", offset, {} };
    for (; next < bus.noOfObjects; ++next) {
        const tsConfObject& entry = bus.objects[next];
        const CECatBase::tsDomainAddress address = piCECatBase->addressOf(next);
        if (entry.device != first.device || entry.direction != side.direction || entry.bitSize != 1)
            break;
        if (entry.isPadding())
            continue;
        if (address.byteOffset != place.byteOffset)
            break;
        bitSet.bits[address.bitPosition] = { nameOf(side, entry, entry.name), false };
    }
    return bitSet;
}

// A slave with too many entries runs into the indices of the next, and loses those that this one needs.
QMap<int, Object> collectObjects(const Side& side)
{
    const tsConfFile& bus = piCECatBase->configuration();
    QMap<int, Object> objects;
    int index = side.firstIndex;
    int device = 0;
    for (int next = 0; next < bus.noOfObjects;) {
        const tsConfObject& entry = bus.objects[next];
        if (side.direction == eOutput)
            std::printf("\nDevice: %d, Object: %04x, Offset: %d", device, entry.index,
                        piCECatBase->addressOf(next).byteOffset);
        if (entry.direction != side.direction) {
            ++next;
            continue;
        }
        if (entry.device != device)
            index = side.firstIndex + cIndicesPerSlave * entry.device;
        if (objects.contains(index))
            std::printf("\nwriteObjectDictionaryPDOS. No index left for '%s'.", qPrintable(objects[index].name));
        objects[index] = takeObject(side, next);
        device = entry.device;
        index += cIndexStep;
    }
    return objects;
}

void writeSide(const Side& side)
{
    const QMap<int, Object> objects = collectObjects(side);
    NShMem::startGroup(side.group);
    for (auto object = objects.begin(); object != objects.end(); ++object)
        if (object->unit != nullptr)
            NShMem::writeObject(object->name, object.key(), object->unit, static_cast<int>(object->offset), 0,
                                object->bits.isEmpty() ? nullptr : &object->bits, nullptr);
    NShMem::of->writeEndElement();
}

void writeProcessImage()
{
    NShMem::startElement(NZor7XmlTags::TAG_SHARED_MEMORY, NShMem::cECatSharedMemoryName);
    NShMem::startElement(NZor7XmlTags::TAG_BLOCK, QString::number(cImageBlock));
    NShMem::startGroup("ECAT_PDOs");
    writeSide(cOutputs);
    writeSide(cInputs);
    NShMem::writeObject("DOMAIN_ALL", cWholeImageObject, "UNIT_U8", 0, cImageSize, nullptr, nullptr);
    NShMem::of->writeEndElement();
    NShMem::of->writeEndElement();
    NShMem::of->writeEndElement();
}

} // namespace

u32 writeObjectDictionary(CCreateObjectDictionary*, u32 base)
{
    std::printf("\nNECAT_MASTER. writing object dictionary (base: %x) <<<", base);
    NShMem::writeBlock(NShMem::eBlock_ECat, cMasterObjects);
    std::printf("\nNECAT_MASTER. writing object dictionary >>>");
    return 0;
}

// Without a bus the dictionary is still of use, so that is no error.
u32 writeObjectDictionaryPDOS(int mode, CCreateObjectDictionary*, u32)
{
    constexpr int cWriteMode = 2;
    static bool bBusConfigured = false;
    std::printf("\nNECAT_MASTER. writeObjectDictionaryPDOS. writing object dictionary <<<");
    std::printf("\nwriteObjectDictionaryPDOS. enableConfiguration(eEC_LoadXmlFile) <<<<<<<<<<<<<");
    if (!bBusConfigured) {
        std::printf("\nwriteObjectDictionaryPDOS. bBusConfigured = false, enableConfiguration "
                    "############################## <<<<<<<<<<<<<");
        bBusConfigured = piCECatMaster->enableConfiguration(eEC_LoadXmlFile) == 0;
        std::printf("\nwriteObjectDictionaryPDOS. (1)");
    }
    if (!bBusConfigured || mode != cWriteMode) {
        std::printf("\nwriteObjectDictionaryPDOS. (2)");
        return 0;
    }
    std::printf("\nwriteObjectDictionaryPDOS. (3)");
    writeProcessImage();
    piCECatMaster->enableConfiguration(eEC_UnLoad);
    bBusConfigured = false;
    std::printf("\nNECAT_MASTER. writeObjectDictionaryPDOS. >>>>");
    return 0;
}

} // namespace NECatMaster
