// The file that describes a device: its files, plug-ins and drives.
#pragma once

#include "z7Export.h"

#include <QString>

class Z7_EXPORT ICDeviceConfigurationFile
{
public:
    static QString defaultFileName();
};
