// Finds the blocks of the process image, and writes the files that describe the shared memory (`motionctl -create`):
//
//   shm_br_v1.xml, shm_zf4.xml, ETHCAT.xml   the areas with their blocks, for the set-up program
//   BrennaDictionary_V1.xml                  every object: where it lies, and what it means, for the servers
#include "shmem.h"

#include "CCreateObjectDictionary.h"
#include "Fill.h"
#include "NZor7XmlTags.h"
#include "Nz7FileNames.h"
#include "commandline.h"
#include "dictionaryrecord.h"
#include "errorcodes.h"
#include "errortext.h"
#include "machinerecords.h"
#include "programrecords.h"
#include "typeplateobjects.h"
#include "z7tShm.h"
#include "zfbus4.h"

#include <QDateTime>

#include <cstdio>
#include <memory>

using namespace NZor7XmlTags;

namespace NShMem {

CCreateObjectDictionary* of = nullptr;
int NrOfObjects = 0;

void* findBlock(u32 id)
{
    void* global = shm_getHandleByName(cSHM_GlobalMemoryName);
    return global == nullptr ? nullptr : shmMu_findBlock(global, id, blockSize(id));
}

// --- Objects ---

namespace {

QString hexadecimal(int number)
{
    return QStringLiteral("0x") + QString::number(number, 16);
}

// "(05)name": bits and values show their number too.
QString numbered(i64 number, const QString& name)
{
    return QStringLiteral("(%1)").arg(number, 2, 10, QLatin1Char('0')) + name;
}

void writeBits(const QMap<u32, NZor7Config::SBit>& bits)
{
    of->writeStartElement(TAG_BITSET);
    for (auto bit = bits.begin(); bit != bits.end(); ++bit) {
        of->writeStartElement(TAG_BIT);
        of->writeAttribute(ATTR_POS, QString::number(bit.key()));
        of->writeAttribute(ATTR_INVERT, bit->invert ? VALUE_TRUE : VALUE_FALSE);
        of->writeCharacters(numbered(bit.key(), bit->name));
        of->writeEndElement();
    }
    of->writeEndElement();
}

void writeValues(const QMap<i64, QString>& values)
{
    of->writeStartElement(TAG_ENUM);
    for (auto value = values.begin(); value != values.end(); ++value) {
        of->writeStartElement(TAG_ITEM);
        of->writeAttribute(ATTR_VALUE, QString::number(value.key()));
        of->writeCharacters(numbered(value.key(), *value));
        of->writeEndElement();
    }
    of->writeEndElement();
}

void writeRow(const Row& row)
{
    QMap<u32, NZor7Config::SBit> bits;
    for (size_t i = 0; i < row.bitCount; ++i)
        bits[row.bits[i].position] = { QString::fromUtf8(row.bits[i].name), row.bits[i].inverted };
    QMap<i64, QString> values;
    for (size_t i = 0; i < row.valueCount; ++i)
        values[row.values[i].value] = QString::fromUtf8(row.values[i].name);
    writeObject(QString::fromUtf8(row.name), static_cast<int>(row.index),
                QString::fromUtf8(NUnits::UNIT_TABLE[row.unit].name), static_cast<int>(row.offset),
                static_cast<int>(row.count), row.bits != nullptr ? &bits : nullptr,
                row.values != nullptr ? &values : nullptr);
}

void startGroup(const char* name)
{
    of->writeStartElement(TAG_GROUP);
    of->writeTextElement(TAG_NAME, QString::fromUtf8(name));
}

void startElement(const QString& tag, const QString& id)
{
    of->writeStartElement(tag);
    of->writeAttribute(ATTR_ID, id);
}

} // namespace

int writeObject(const QString& name, int index, const QString& unit, int offset, int arrayLength,
                const QMap<u32, NZor7Config::SBit>* bitSet, const QMap<i64, QString>* enumItems)
{
    const QString number = hex(static_cast<u32>(index), 4).toUpper();
    startElement(TAG_OBJECT, hexadecimal(index));
    of->writeTextElement(TAG_NAME, QLatin1Char('[') + number + QLatin1Char(']') + name);
    of->writeTextElement(TAG_UNIT, unit);
    if (bitSet != nullptr)
        writeBits(*bitSet);
    if (enumItems != nullptr)
        writeValues(*enumItems);
    of->writeEmptyElement(TAG_LINK);
    of->writeAttribute(ATTR_OFFSET, hexadecimal(offset));
    if (arrayLength != 0)
        of->writeTextElement(TAG_ARRAY_LENGTH, hexadecimal(arrayLength));
    of->writeEndElement();
    ++NrOfObjects;
    return 0;
}

void writeBlock(u32 id, const Row* begin, const Row* end)
{
    startElement(TAG_BLOCK, QString::number(id));
    for (const Row* row = begin; row != end; ++row) {
        switch (row->kind) {
        case Row::eObject:
            writeRow(*row);
            break;
        case Row::eGroup:
            startGroup(row->name);
            break;
        case Row::eDimension:
            of->writeStartElement(TAG_DIMENSION);
            of->writeAttribute(ATTR_ELEMENT_SIZE, QString::number(row->size));
            of->writeAttribute(ATTR_COUNT, QString::number(row->count));
            break;
        case Row::eEnd:
            of->writeEndElement();
            break;
        }
    }
    of->writeEndElement();
}

// --- Files ---

namespace {

// Starts a file with its head, lets `content` write the rest, and ends what that left open.
template<typename Content>
u32 writeFile(const QString& fileName, const QString& root, const QDateTime& date, const char* comment, Content content)
{
    u32 result = 0;
    const auto file = std::make_unique<CCreateObjectDictionary>(fileName, result);
    of = file.get();
    of->writeStartDocument(QStringLiteral("1.0"));
    of->writeStartElement(root);
    of->writeAttribute(ATTR_VERSION, QStringLiteral("0.1"));
    of->writeStartElement(TAG_HEAD);
    of->writeTextElement(TAG_DATE, date.toString(Qt::ISODate));
    of->writeTextElement(TAG_AUTHOR, QStringLiteral("MC"));
    of->writeTextElement(TAG_COMMENT, QString::fromUtf8(comment));
    of->writeEndElement();
    content();
    result = of->finish();
    of = nullptr;
    return result;
}

struct LayoutBlock {
    u32 id;
    u32 size;
    const char* name;
};
constexpr LayoutBlock driveBusBlocks[] = {
    { NZfbus4::eBlock_DriveOut, 4096, "ZFBUS_SHM_DMA_DRVOUT" },
    { NZfbus4::eBlock_DriveIn, 4096, "ZFBUS_SHM_DMA_DRVIN" },
    { NZfbus4::eBlock_IoIn, 4096, "ZFBUS_SHM_DMA_IOIN" },
    { NZfbus4::eBlock_IoOut, 4096, "ZFBUS_SHM_DMA_IOOUT" },
};
constexpr LayoutBlock etherCatBlocks[] = { { 0, 4096, "EC_PDOs" } };

template<const auto& blocks>
void writeBlocks()
{
    for (const auto& block : blocks) {
        startElement(TAG_BLOCK, QString::number(block.id));
        of->writeTextElement(TAG_NAME, QString::fromUtf8(block.name));
        of->writeTextElement(TAG_SIZE, QString::number(block.size));
        of->writeEndElement();
    }
}

constexpr struct {
    const char* fileName;
    const char* comment;
    const char* area;
    void (*writeBlocks)();
} layouts[] = {
    { "shm_br_v1.xml", "Brenna V1 Grundkonfiguration", cSHM_GlobalMemoryName, writeBlocks<ShMemBlocks> },
    { "shm_zf4.xml", "Zfbus-4 Grundkonfiguration", cSHM_ZF4MemoryName, writeBlocks<driveBusBlocks> },
    { "ETHCAT.xml", "EtherCAT domain", cECatSharedMemoryName, writeBlocks<etherCatBlocks> },
};

// The dictionary shows the blocks in this order, not in that of their ids.
void writeProcessImage()
{
    startElement(TAG_SHARED_MEMORY, QString::fromUtf8(cSHM_GlobalMemoryName));
    writeBlock(eBlock_Dictionary, TG::dictionaryObjects);
    writeBlock(eBlock_TypePlate, NTypePlate::typePlateObjects);

    startGroup("CONFIG");
    writeBlock(eBlock_ProgramConfig, TG::programConfigObjects);
    writeBlock(eBlock_MachineConfig, TG::machineConfigObjects);
    of->writeEndElement();

    startGroup("INIT");
    writeBlock(eBlock_ProgramInit, TG::programInitObjects);
    writeBlock(eBlock_MachineInit, TG::machineInitObjects);
    of->writeEndElement();

    startGroup("ACTUAL");
    writeBlock(eBlock_ProgramActual, TG::programDataObjects);
    writeBlock(eBlock_MachineActual, TG::machineDataObjects);
    of->writeEndElement();

    NDriveErrors::writeObjectDictionary(of, 0x1200);
    of->writeEndElement();
}

void writeDictionary()
{
    startElement(TAG_DICTIONARY, QStringLiteral("0"));
    of->writeTextElement(TAG_NAME, QStringLiteral("mainOdict"));
    writeProcessImage();
    NZfbus4::writeObjectDictionary(2, of, 0x3000);
    std::printf("\nwriteTail(). NCmdLine::sCmdLine.bEthercatMaster = %s",
                NCmdLine::sCmdLine.bEthercatMaster ? "true" : "false");
}

} // namespace

int writeBlockStructure()
{
    const QDateTime now = QDateTime::currentDateTime();
    u32 result = 0;
    for (const auto& layout : layouts) {
        const u32 error = writeFile(QString::fromUtf8(layout.fileName), TAG_ROOT_SHM, now, layout.comment, [&] {
            startElement(TAG_SHARED_MEMORY, QString::fromUtf8(layout.area));
            layout.writeBlocks();
        });
        if (error != 0)
            result = error;
    }
    return static_cast<int>(result);
}

int writeObjDictionary()
{
    const int layoutError = writeBlockStructure();
    std::printf("\nwrite obj dict");
    const u32 error = writeFile(Nz7FileNames::DEFAULT_ODICT_FILENAME, TAG_ROOT_SERVER, QDateTime::currentDateTime(),
                                "Objektverteichnis Brenna V1 Server", writeDictionary);
    std::printf("\nNrOfObjects: %d\n", NrOfObjects);
    return error != 0 ? static_cast<int>(error) : layoutError;
}

} // namespace NShMem
