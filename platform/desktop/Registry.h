// Stands in for the desktop's registry: the file "registry.ini" in the user's data directory.
#pragma once

#include "z7Export.h"

#include <QString>

namespace Desktop {

// A key is a path with backslashes, in which upper and lower case are alike. False when the file can't be written.
Z7_EXPORT bool setRegistryValue(const QString& key, const QString& name, const QString& value);

} // namespace Desktop
