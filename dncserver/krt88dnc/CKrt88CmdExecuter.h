// Reads and writes single markers of the controller's CNC interface: a row of integers and one of reals for each drive.
// No lock guards them.
#pragma once

#include "CObjectFinder.h"
#include "NKrt88Dnc.h"

#include <QCoreApplication>

class CKrt88CmdExecuter
{
    Q_DECLARE_TR_FUNCTIONS(CKrt88CmdExecuter)

public:
    explicit CKrt88CmdExecuter(ICLogfile* log); // looks for the markers, now and never again

    int initResult() const { return mRMerker.address ? 0 : 1; }
    QString initError() const { return mObjects.lastError(); }

    // The data are those of the wire. Both end with a pause, which sets the pace at which a CNC can poll.
    bool getHandleValue(u8 id, u16 handle, u16 hsi, NKrt88Dnc::UHandleData& data);
    bool setHandleValue(u8 id, u16 handle, u16 hsi, NKrt88Dnc::UHandleData data);

private:
    void initObjectAddresses();
    SFoundObject findMarkers(u32 index, u32 size, const char* name);
    u8* findMarker(const char* operation, u8 id, u16 handle, u16 hsi) const; // null: refused

    ICLogfile* const mpLogfile;
    CObjectFinder mObjects;
    SFoundObject mIMerker;
    SFoundObject mRMerker;
};
