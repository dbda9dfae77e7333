// What a module needs to describe its block in the dictionary file (`motionctl -create`).
#pragma once

#include "CCreateObjectDictionary.h"
#include "NZor7Config.h"
#include "objecttable.h"

#include <QMap>
#include <QString>

namespace NShMem {

extern CCreateObjectDictionary* of; // the file that is being written
extern int NrOfObjects;             // written so far, over all files

// Both are ended with of->writeEndElement().
void startGroup(const char* name);
void startElement(const QString& tag, const QString& id);

// Writes one object of a block to `of`. Without an array length (0), bits or values it has none of these elements.
int writeObject(const QString& name, int index, const QString& unit, int offset, int arrayLength,
                const QMap<u32, NZor7Config::SBit>* bitSet, const QMap<i64, QString>* enumItems);

// Writes a block with all that its table describes to `of`. `base` is added to every index.
void writeBlock(u32 id, const Row* begin, const Row* end, u32 base = 0);
template<size_t rows>
void writeBlock(u32 id, const Row (&table)[rows], u32 base = 0)
{
    writeBlock(id, table, table + rows, base);
}

} // namespace NShMem
