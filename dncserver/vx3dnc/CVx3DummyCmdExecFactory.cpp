#include "CVx3DummyCmdExecFactory.h"

#include "CVx3DummyCmdExecuter.h"

CVx3DummyCmdExecFactory::CVx3DummyCmdExecFactory(const QString& deviceName, const QString& configurationName)
    : mDeviceName(deviceName), mConfigurationName(configurationName)
{
}

ICCmdExecuter* CVx3DummyCmdExecFactory::create(ICLogfile* log, const NDncServer::SUdpConfig& config)
{
    return new CVx3DummyCmdExecuter(log, config.integrityCheckRequired, mDeviceName, mConfigurationName);
}
