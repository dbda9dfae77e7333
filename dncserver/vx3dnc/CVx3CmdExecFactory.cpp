#include "CVx3CmdExecFactory.h"

#include "CVx3CmdExecuter.h"

CVx3CmdExecFactory::CVx3CmdExecFactory(const QString& odictFile, u32 odictId, u16 userLevel)
    : mOdictFile(odictFile), mOdictId(odictId), mUserLevel(userLevel)
{
}

ICCmdExecuter* CVx3CmdExecFactory::create(ICLogfile* log, const NDncServer::SUdpConfig& config)
{
    return new CVx3CmdExecuter(log, config.integrityCheckRequired, config.port, mOdictFile, mOdictId, mUserLevel);
}
