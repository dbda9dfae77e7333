// Makes the executer for the objects of the controller.
#pragma once

#include "ICCmdExecuter.h"

class CVx3CmdExecFactory : public ICCmdExecFactory
{
public:
    CVx3CmdExecFactory(const QString& odictFile, u32 odictId, u16 userLevel);

    ICCmdExecuter* create(ICLogfile* log, const NDncServer::SUdpConfig& config) override;

private:
    const QString mOdictFile;
    const u32 mOdictId;
    const u16 mUserLevel;
};
