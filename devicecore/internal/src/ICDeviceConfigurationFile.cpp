#include "ICDeviceConfigurationFile.h"

#include "CDeviceConfigurationFile10.h"
#include "Nz7FileNames.h"

ICDeviceConfigurationFile* ICDeviceConfigurationFile::instance(ICLogfile* log)
{
    return new CDeviceConfigurationFile10(log);
}

QString ICDeviceConfigurationFile::defaultFileName()
{
    return Nz7FileNames::DEVICE_CONFIG_FILENAME;
}
