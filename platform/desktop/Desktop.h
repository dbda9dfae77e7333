// What PC programs need of the desktop's operating system, so that their own sources keep to Qt and standard C++.
#pragma once

#include "z7Export.h"

#include <QString>

namespace Desktop {

// Where this user's programs keep their data, with "/" at the end: "APPDATA" when it is set.
Z7_EXPORT QString userDataDirectory();

} // namespace Desktop
