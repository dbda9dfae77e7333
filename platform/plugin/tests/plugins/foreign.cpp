// A library that is no plug-in.
#include "z7Export.h"

extern "C" Z7_EXPORT int notAPlugin()
{
    return 1;
}
