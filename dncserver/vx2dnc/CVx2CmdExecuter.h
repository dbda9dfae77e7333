// Executes the commands of the older drive family: it answers a Ping itself and queues the others for the controller.
//
// Every command gets CMD-ACKN at once, and its response in long cycle.
#pragma once

#include "CObjectFinder.h"
#include "CTracingCmdExecuter.h"
#include "CVx2CmdQueue.h"
#include "CVx2SrvMsg.h"

class CVx2CmdExecuter : public CTracingCmdExecuter
{
    Q_OBJECT

public:
    CVx2CmdExecuter(ICLogfile* log, const NDncServer::SUdpConfig& config);

    // Of the start, also when the dictionary has come since.
    int initResult() override { return mInitResult; }
    QString initError() override { return mInitError; }

    void executeCmd(CUdpDatagram* apCmd) override;
    void removePendingCommand(COrderId aId) override;

private slots:
    void sendResp(const CVx2DncCmdHdr& cmd, CVx2DncRespHdr* resp);

private:
    void initObjectAddresses();
    void executeVx2SrvCmd(const CVx2SrvMsg& message);
    QString designation() const;
    void executeVx2DncCmd(const CVx2DncCmdHdr& cmd);
    bool canReach(int slot) const; // logs why not
    void refuse(const CVx2DncCmdHdr& cmd);

    const u16 mPort;
    CObjectFinder mObjects;
    const u16* mpMachineName = nullptr;
    std::unique_ptr<CVx2CmdQueue> mpQueue; // null until the objects are found
    int mInitResult = 0;
    QString mInitError;
};
