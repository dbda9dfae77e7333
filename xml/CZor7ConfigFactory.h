// Makes the readers of the configuration files. The caller owns what it gets; the log may be null and isn't owned.
#pragma once

#include <QString>

#include "ICZor7Config.h"
#include "z7Export.h"

class ICLogfile;

class Z7_EXPORT CZor7ConfigFactory
{
public:
    CZor7ConfigFactory() = delete;

    // Each with the type that its confData() holds.
    static ICZor7Config* createSharedMemoryConfig(ICLogfile* logfile); // NZor7Config::TSharedMemoryMap
    static ICZor7Config* createObjectServerConfig(ICLogfile* logfile); // NZor7Config::TMappingDictionaryMap
    static ICZor7Config* createAppObjectConfig(ICLogfile* logfile);    // NZor7Config::TAppDictionaryMap
    static ICZor7Config* createDeviceListConfig(ICLogfile* logfile);   // NZor7Config::TDeviceMap

    // By kind, in any case: "SharedMemory", "ObjectServer", "AppObject", "DeviceList". Null for any other.
    static ICZor7Config* createZor7Config(const QString& kind, ICLogfile* logfile);
};
