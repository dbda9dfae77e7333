#include "z7AppVersionCode.h"

const char* const cZ7AppVersion = "2.1.0";

// Nobody reads it; the attribute keeps it in the file.
[[gnu::used]] static const char cVersionMarker[] = "<<<###!!! Version 2.1.0 !!!###>>>";
