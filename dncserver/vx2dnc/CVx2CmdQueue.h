// Carries commands to the controller, one at a time for all drives, through the interface record of each drive's slot.
//
//   E_IDLE -> a command is taken -> E_WAIT_READY -> the record is free -> E_WAIT_EXEC -> the record is done -> E_IDLE
//
// It has no time limit: the order of a command has one, and takes the command back when it is over.
#pragma once

#include "COrderId.h"
#include "CVx2DncCmdHdr.h"
#include "NVX2Block.h"

#include <QList>
#include <QTimer>

class ICLogfile;

class CVx2CmdQueue : public QObject
{
    Q_OBJECT

public:
    CVx2CmdQueue(NVX2::tsVX2Interface* records, int slotCount, ICLogfile* log);

    int slotCount() const { return mSlotCount; }
    bool hasDrive(int slot) const;

    // For one of the slots. The command stays its order's, and must live until it is answered or removed.
    void addNewCmd(const CVx2DncCmdHdr* cmd);
    // A request that the controller has got already is carried out, and nobody reads its result.
    void removePendingCommand(const COrderId& id);

signals:
    void sendResp(const CVx2DncCmdHdr& cmd, CVx2DncRespHdr* resp); // the receiver addresses and owns the response

private:
    enum EState { E_IDLE, E_WAIT_READY, E_WAIT_EXEC };

    void execute();
    // The step of each state. False: it has to wait.
    bool takeCommand();
    bool postRequest();
    bool takeResult();

    bool writeCmdToVx2(NVX2::tsVX2Interface& record);
    void traceData(const NVX2::tsVX2Interface& record);
    void finishCommand();

    ICLogfile* const mpLogfile;
    NVX2::tsVX2Interface* const mpRecords;
    const int mSlotCount;

    EState mState = E_IDLE;
    const CVx2DncCmdHdr* mpCurrent = nullptr; // null in E_IDLE
    QList<const CVx2DncCmdHdr*> mPending;
    QTimer mPollTimer; // runs while there is a command
};
