// How the frames show the codes in their headers.
#pragma once

#include "Fill.h"

template<typename Code>
struct SCodeName {
    Code code;
    const char* name;
};

// A code without a name is shown in hexadecimal.
template<typename Code, size_t count>
QString codeName(const SCodeName<Code> (&names)[count], Code code)
{
    for (const SCodeName<Code>& known : names) {
        if (known.code == code)
            return QLatin1String(known.name);
    }
    return QLatin1String("0x") + hex(code, 2 * sizeof(Code));
}
