// The names of the error codes, for log lines, and published for the programs that show them on a PC.
#pragma once

#include "NTypes.h"

class CCreateObjectDictionary;

namespace NDriveErrors {

u32 initModule(void*);

// The name of a code. Spread over several cycles: only for the non-cyclic task and the threads of the modules.
// The text of an unlisted code is valid until the next lookup of one; getErrorText copies, cut to `size` when that is
// above 0 (64 characters hold every text).
const char* getErrorTextPtr(int code);
void getErrorText(int code, char* buffer, int size);

// Describes block "ERROR_TEXT" in the dictionary.
void writeObjectDictionary(CCreateObjectDictionary* dictionary, u32);

} // namespace NDriveErrors
