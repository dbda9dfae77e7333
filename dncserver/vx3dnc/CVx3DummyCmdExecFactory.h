// Makes the executer that answers without a controller.
#pragma once

#include "ICCmdExecuter.h"

class CVx3DummyCmdExecFactory : public ICCmdExecFactory
{
public:
    CVx3DummyCmdExecFactory(const QString& deviceName, const QString& configurationName);

    ICCmdExecuter* create(ICLogfile* log, const NDncServer::SUdpConfig& config) override;

private:
    const QString mDeviceName;
    const QString mConfigurationName;
};
