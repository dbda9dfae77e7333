#include "CZor7ConfigFactory.h"

#include "CZor7AppObjectConfig.h"
#include "CZor7DeviceListConfig.h"
#include "CZor7ObjectServerConfig.h"
#include "CZor7SharedMemoryConfig.h"

ICZor7Config* CZor7ConfigFactory::createSharedMemoryConfig(ICLogfile* logfile)
{
    return new CZor7SharedMemoryConfig(logfile);
}

ICZor7Config* CZor7ConfigFactory::createObjectServerConfig(ICLogfile* logfile)
{
    return new CZor7ObjectServerConfig(logfile);
}

ICZor7Config* CZor7ConfigFactory::createAppObjectConfig(ICLogfile* logfile)
{
    return new CZor7AppObjectConfig(logfile);
}

ICZor7Config* CZor7ConfigFactory::createDeviceListConfig(ICLogfile* logfile)
{
    return new CZor7DeviceListConfig(logfile);
}

ICZor7Config* CZor7ConfigFactory::createZor7Config(const QString& kind, ICLogfile* logfile)
{
    struct SKind {
        const char* name;
        ICZor7Config* (*create)(ICLogfile*);
    };
    static constexpr SKind cKinds[] = {
        { "SharedMemory", createSharedMemoryConfig },
        { "ObjectServer", createObjectServerConfig },
        { "AppObject", createAppObjectConfig },
        { "DeviceList", createDeviceListConfig },
    };
    for (const SKind& known : cKinds)
        if (kind.compare(QLatin1String(known.name), Qt::CaseInsensitive) == 0)
            return known.create(logfile);
    return nullptr;
}
