// Turns the tables of objects into the elements of the dictionary file.
#include "objectwriter.h"

#include "Fill.h"
#include "NZor7XmlTags.h"

using namespace NZor7XmlTags;

namespace NShMem {

CCreateObjectDictionary* of = nullptr;
int NrOfObjects = 0;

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

void writeRow(const Row& row, u32 base)
{
    QMap<u32, NZor7Config::SBit> bits;
    for (size_t i = 0; i < row.bitCount; ++i)
        bits[row.bits[i].position] = { QString::fromUtf8(row.bits[i].name), row.bits[i].inverted };
    QMap<i64, QString> values;
    for (size_t i = 0; i < row.valueCount; ++i)
        values[row.values[i].value] = QString::fromUtf8(row.values[i].name);
    writeObject(QString::fromUtf8(row.name), static_cast<int>(base + row.index),
                QString::fromUtf8(NUnits::UNIT_TABLE[row.unit].name), static_cast<int>(row.offset),
                static_cast<int>(row.count), row.bits != nullptr ? &bits : nullptr,
                row.values != nullptr ? &values : nullptr);
}

} // namespace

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

void writeBlock(u32 id, const Row* begin, const Row* end, u32 base)
{
    startElement(TAG_BLOCK, QString::number(id));
    for (const Row* row = begin; row != end; ++row) {
        switch (row->kind) {
        case Row::eObject:
            writeRow(*row, base);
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

} // namespace NShMem
