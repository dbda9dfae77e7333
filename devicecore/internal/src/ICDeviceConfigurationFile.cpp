#include "ICDeviceConfigurationFile.h"

#include "Nz7FileNames.h"

QString ICDeviceConfigurationFile::defaultFileName()
{
    return Nz7FileNames::DEVICE_CONFIG_FILENAME;
}
