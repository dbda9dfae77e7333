// The number by which shared-memory areas are found: their name as a base-39 number. Only the first six characters
// count, and upper and lower case are alike.
#pragma once

#include <array>
#include <string_view>

#include "NTypes.h"

namespace NShmAreaId {

constexpr u32 cNoName = 0xFFFFFFFF;
constexpr std::size_t cMaxLength = 6;
constexpr std::string_view cDigits = "/0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ_$"; // "$" for every other character

constexpr u32 fromName(std::string_view name)
{
    if (name.empty())
        return cNoName;

    u32 id = 0;
    for (char character : name.substr(0, cMaxLength)) {
        if (character >= 'a' && character <= 'z')
            character = static_cast<char>(character - 'a' + 'A');
        std::size_t digit = cDigits.find(character, 1);
        if (digit == std::string_view::npos)
            digit = cDigits.size() - 1;
        id = id * static_cast<u32>(cDigits.size()) + static_cast<u32>(digit);
    }
    return id;
}

using TName = std::array<char, cMaxLength + 1>; // ends with a zero

constexpr TName toName(u32 id)
{
    TName reversed = {};
    std::size_t length = 0;
    for (; id != 0 && id != cNoName && length < cMaxLength; id /= static_cast<u32>(cDigits.size()))
        reversed[length++] = cDigits[id % cDigits.size()];

    TName name = {};
    for (std::size_t i = 0; i < length; i++)
        name[i] = reversed[length - 1 - i];
    return name;
}

// Ids are stored in dictionaries and used by every program.
static_assert(cDigits.size() == 39);
static_assert(fromName("ODICT0") == 2289141154 && fromName("odict0") == 2289141154);
static_assert(fromName("ODICT10") == fromName("ODICT1"));
static_assert(fromName("GLOBAL") == 1586208763);
static_assert(std::string_view(toName(2289141154).data()) == "ODICT0");
static_assert(fromName("") == cNoName && toName(cNoName)[0] == 0);

} // namespace NShmAreaId
