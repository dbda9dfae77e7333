// How records in shared memory are described to other processes: one constant table a record, in the order in which the
// dictionary shows it. The writer of the dictionary and the compile-time checks read the same table:
//
//     inline constexpr NShMem::Row cMachineInitObjects[] = {
//         NShMem::group("MACHINE"),
//         Z7_OBJECT(0x700, UNIT_U32, tsMachineInitData, Version),
//         NShMem::end(),
//     };
//     static_assert(NShMem::isSound(cMachineInitObjects, sizeof(tsMachineInitData)));
#pragma once

#include "NTypes.h"
#include "NUnits.h"

#include <cstddef>
#include <type_traits>

namespace NShMem {

struct BitName {
    u32 position;
    const char* name;
    bool inverted = false;
};

struct ValueName {
    i64 value;
    const char* name;
};

// A value, or the mask of one bit, under the name that it has in the code.
#define Z7_VALUE(constant) (NShMem::ValueName { constant, #constant })
#define Z7_BIT(mask) (NShMem::BitName { static_cast<u32>(__builtin_ctzll(mask)), #mask })

struct Row {
    enum Kind : u8 { eObject, eGroup, eDimension, eEnd };

    Kind kind;
    const char* name = nullptr;
    u32 index = 0;
    NUnits::EObjectUnit unit = NUnits::UNIT_UNKNOWN;
    u32 offset = 0; // of an object: in the block, or in the first element of a dimension
    u32 size = 0;   // bytes of the field, or of one element of a dimension
    u32 count = 0;  // of an object: the array length, 0 for a single value; of a dimension: its elements
    const BitName* bits = nullptr;
    size_t bitCount = 0;
    const ValueName* values = nullptr;
    size_t valueCount = 0;

    // The same object with names for its bits or values.
    template<size_t names>
    constexpr Row with(const BitName (&itsBits)[names]) const
    {
        Row row = *this;
        row.bits = itsBits;
        row.bitCount = names;
        return row;
    }
    template<size_t names>
    constexpr Row with(const ValueName (&itsValues)[names]) const
    {
        Row row = *this;
        row.values = itsValues;
        row.valueCount = names;
        return row;
    }
};

// A field as an object. Where field and object have different names, or the field lies deeper, the name comes first.
// The array length follows from the field: a char[64] is one UNIT_CHARSTR64, a u8[24] has 24 values of UNIT_U8. A
// single value may be published with a smaller unit: then other processes see its low bytes.
#define Z7_OBJECT(index, unit, record, field) Z7_OBJECT_NAMED(#field, index, unit, record, field)
#define Z7_OBJECT_NAMED(name, index, unit, record, field) \
    NShMem::object<decltype(record::field)>(name, index, NUnits::unit, offsetof(record, field))

template<typename Field>
constexpr Row object(const char* name, u32 index, NUnits::EObjectUnit unit, size_t offset)
{
    Row row { Row::eObject, name, index, unit, static_cast<u32>(offset), sizeof(Field) };
    const u32 valueSize = NUnits::UNIT_TABLE[unit].size;
    if (std::is_array_v<Field> && sizeof(Field) != valueSize)
        row.count = sizeof(Field) / valueSize;
    return row;
}

// Everything up to the matching end() belongs to the group.
constexpr Row group(const char* name)
{
    return Row { Row::eGroup, name };
}

// Every object up to the matching end() exists `count` times, `size` bytes apart.
constexpr Row dimension(size_t size, size_t count)
{
    Row row { Row::eDimension };
    row.size = static_cast<u32>(size);
    row.count = static_cast<u32>(count);
    return row;
}

constexpr Row end()
{
    return Row { Row::eEnd };
}

// Of two objects with the same index, the servers know only the last.
template<size_t rows>
constexpr bool hasIndexTwice(const Row (&table)[rows])
{
    for (const Row* row = table; row != table + rows; ++row)
        for (const Row* before = table; before != row; ++before)
            if (row->kind == Row::eObject && before->kind == Row::eObject && row->index == before->index)
                return true;
    return false;
}

// Whether every object has its own index, lies inside the block and holds whole values of its unit, and everything opened
// is ended.
template<size_t rows>
constexpr bool isSound(const Row (&table)[rows], size_t blockSize)
{
    int depth = 0;
    int dimensionDepth = 0; // 0 outside of a dimension; they don't nest
    size_t repeated = 0;    // bytes from the first to the last element of the dimension
    for (const Row& row : table) {
        if (row.kind == Row::eObject) {
            const u32 valueSize = NUnits::UNIT_TABLE[row.unit].size;
            const u32 published = row.count == 0 ? valueSize : valueSize * row.count;
            if (valueSize == 0 || published > row.size || (row.count != 0 && published != row.size))
                return false;
            if (depth == 0 || row.offset + row.size + repeated > blockSize)
                return false;
        } else if (row.kind == Row::eEnd) {
            if (depth == dimensionDepth)
                dimensionDepth = 0, repeated = 0;
            if (--depth < 0)
                return false;
        } else {
            ++depth;
            if (row.kind != Row::eDimension)
                continue;
            if (dimensionDepth != 0 || row.count == 0)
                return false;
            dimensionDepth = depth;
            repeated = size_t { row.size } * (row.count - 1);
        }
    }
    return depth == 0 && !hasIndexTwice(table);
}

} // namespace NShMem
