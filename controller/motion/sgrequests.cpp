// Changes that the pass must not see half done. The caller's thread posts them, the pass carries them out before it
// computes the next set points, and the caller waits for that. The pass itself never waits.
#include "sgstates.h"

#include "drivechecks.h"
#include "realtime.h"
#include "target.h"

#include <atomic>

namespace SG {

using namespace TG;

namespace {

struct Request {
    enum Kind { eShift, eChangeJL } kind;
    u16 drive;
    u16 partner = drive;          // is shifted too
    i64 offset = 0;               // of a shift
    double s_dest = 0, v_def = 0; // of a change
};

// Holds a copy, so that a caller may be ended while it waits.
struct Mailbox {
    enum State { eFree, eBusy, ePosted };
    std::atomic<State> state { eFree };
    Request request { Request::eShift, 0 };

    bool take(State from) { return state == from && state.compare_exchange_strong(from, eBusy); }
};

Mailbox mailboxes[cMaxDrives];
std::atomic<bool> isAccepting { false };

// What the running move will still put out, or have others put out.
void shiftMove(u16 number, tsDriveData& drive, i64 offset)
{
    if (drive.sg_function == SG_STATE_Pos || drive.sg_cmd == eCmd_Pos)
        drive.s_dest -= offset;
    if (drive.ipm_Mode == eIPM_VECTOR)
        drive.ipm_s_End -= offset;
    if (drive.sg_function == SG_STATE_PosJL)
        shiftJL(drive, offset);
    for (u16 n = 0; tsDriveData* other = DV::findDrive(n); ++n) {
        if (other->sg_function != SG_STATE_Gear && other->sg_cmd != eCmd_Gear)
            continue;
        if (n == number)
            other->ipm_s_Start -= offset;
        if (other->ipm_MasterAxis == number)
            other->ipm_s_MasterStart -= offset;
    }
}

void shift(u16 number, i64 offset)
{
    tsDriveData* drive = DV::findDrive(number);
    if (drive == nullptr)
        return;
    drive->cal_ReferenceOffset -= offset;
    drive->sg_s_out -= offset;
    drive->s_act_0 -= offset;
    drive->pg_s_dest -= offset;
    drive->sg_s_start -= offset;
    for (int i = 0; i < cHistoryLength; ++i)
        drive->s_spt_history[i] -= offset;
    shiftMove(number, *drive, offset);
}

void serve(Mailbox& mailbox)
{
    if (!mailbox.take(Mailbox::ePosted))
        return;
    const Request& request = mailbox.request;
    if (request.kind == Request::eChangeJL) {
        changeJL(request.drive, request.s_dest, request.v_def);
    } else {
        shift(request.drive, request.offset);
        if (request.partner != request.drive)
            shift(request.partner, request.offset);
    }
    mailbox.state = Mailbox::eFree;
}

void waitUntilFree(Mailbox& mailbox)
{
    while (mailbox.state != Mailbox::eFree) {
        if (!isAccepting || psMachineData->MachineState == 0)
            serve(mailbox);
        if (mailbox.state != Mailbox::eFree)
            RealTime::RT_waitNextNRTCycle();
    }
}

void carryOut(const Request& request)
{
    if (DV::findDrive(request.drive) == nullptr)
        return;
    Mailbox& mailbox = mailboxes[request.drive];
    while (!mailbox.take(Mailbox::eFree))
        waitUntilFree(mailbox);
    mailbox.request = request;
    mailbox.state = Mailbox::ePosted;
    waitUntilFree(mailbox);
}

} // namespace

void acceptRequests(bool accept)
{
    isAccepting = accept;
}

void serveRequests()
{
    for (Mailbox& mailbox : mailboxes)
        serve(mailbox);
}

void shiftPositions(u16 drive, i64 offset)
{
    shiftPositions(drive, drive, offset);
}

void shiftPositions(u16 master, u16 slave, i64 offset)
{
    carryOut({ Request::eShift, master, slave, offset });
}

void waitForShift(u16 drive)
{
    waitUntilFree(mailboxes[drive]);
}

void requestChangeJL(u16 drive, double s_dest, double v_def)
{
    carryOut({ Request::eChangeJL, drive, drive, 0, s_dest, v_def });
}

} // namespace SG
