// What PC programs need of the desktop's operating system, so that their own sources keep to Qt and standard C++.
#pragma once

#include "z7Export.h"

#include <QString>

namespace Desktop {

// Where this user's programs keep their data, with "/" at the end: "APPDATA" when it is set.
Z7_EXPORT QString userDataDirectory();

// The directory of the shared library to which this function or variable belongs, with "/" at the end.
Z7_EXPORT QString libraryDirectory(const void* member);

// False in every thread but the one that runs main().
Z7_EXPORT bool isMainThread();

// For memory that is about to be filled. Each fresh page costs a fault, and in a virtual machine that is dearer than
// the network that fills it. Only a hint; small ranges are left alone.
Z7_EXPORT void preferLargePages(const void* begin, size_t size);

} // namespace Desktop
