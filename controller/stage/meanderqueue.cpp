// A ring of points without a lock: one task writes, and the cycle reads once for each of the two drives.
#include "meanderqueue.h"

#include "machine.h"
#include "meanderplan.h"
#include "saturated.h"
#include "sg.h"
#include "target.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace NLxc40::MeanderQueue {

using namespace NMeander;

namespace {

enum ERole : u32 { eRole_X, eRole_Y }; // ME_id of a drive

struct Slot {
    tsPoint at, velocity;
    u8 events;
};

// Set before the generators begin.
tsMeander job;
tsOutput* record = nullptr;
i32* statusWord = nullptr;
u16 drives[2]; // by role

// Numbers of points. They may wrap: only their differences count.
Slot slots[cQueueSlots];
std::atomic<u32> queued;   // the last one in the queue
std::atomic<u32> taken[2]; // by role: the one that is the set point
u32 queuedInThisPass;      // both drives see the same, or one could get a point ahead
std::atomic<i32> line;     // from 1

void store(u32 number, const Slot& slot)
{
    const u32 index = number % cQueueSlots;
    slots[index] = slot;
    record->ME_BUFFER.ME_POINTS[index] = slot.at;
    record->ME_BUFFER.ME_V[index] = slot.velocity;
    record->ME_BUFFER.ME_EVENTS[index] = slot.events;
}

double onAxis(ERole role, tsPoint point)
{
    return role == eRole_X ? trans_x(job, point) : trans_y(job, point);
}

void putOut(ERole role, const Slot& slot, TG::tsDriveData& data)
{
    const tsOutput& factors = job.ME_OUT;
    const bool isX = role == eRole_X;
    const double position = onAxis(role, slot.at);
    const double velocity = isX ? slot.velocity.x : slot.velocity.y;
    const i64 setPoint = saturated<i64>(position * (isX ? factors.ME_mm_to_sg_X : factors.ME_mm_to_sg_Y));
    data.ME_s = position;
    data.ME_s_int = setPoint;
    data.ME_a = std::fabs(velocity - data.ME_vl);
    data.ME_vl = data.ME_v = velocity;
    data.ME_v_int = saturated<i64>(velocity * (isX ? factors.ME_mm_s_to_sg_X : factors.ME_mm_s_to_sg_Y));
    if (hasOption(job, eME_BN_CTRL_Simulation))
        return;
    // Not ME_v_int: that is along the meander, which may be mirrored or turned. A stop goes on from the true velocity.
    data.sg_v_out = saturated<i64>(static_cast<long double>(setPoint) - data.sg_s_out);
    data.sg_s_out = setPoint;
}

void handleEvents(u8 events, bool isNewPoint, TG::tsDriveData& data)
{
    NMachine::MCMD_setOutput(job.ME_PA.ME_IO_NO, (events & eME_BN_EV_EnableFocusCtrl) != 0, 1);
    if (isNewPoint && (events & eME_BN_EV_IncrementStep) != 0)
        ++line;
    data.ME_e = events;
    record->ME_EXP_NO = line;
    *statusWord = events << 16 | line;
}

// In the cyclic task.
void takePoint(u16 drive, TG::tsDriveData& data)
{
    if (drive != drives[eRole_X] && drive != drives[eRole_Y])
        return;
    const ERole role = drive == drives[eRole_Y] ? eRole_Y : eRole_X;
    if (drive <= drives[eRole_X] && drive <= drives[eRole_Y])
        queuedInThisPass = queued;

    const u32 last = taken[role];
    const u32 number = static_cast<i32>(queuedInThisPass - last) > 0 ? last + 1 : last;
    const Slot& slot = slots[number % cQueueSlots];
    putOut(role, slot, data);
    if (role == eRole_Y)
        handleEvents(slot.events, number != last, data);
    taken[role] = number;

    const i32 counter = static_cast<i32>(number == queuedInThisPass ? number : number + 1);
    if (role == eRole_X)
        record->ME_OutCounterX = counter;
    else
        record->ME_OutCounterY = counter;
}

} // namespace

void open(const tsMeander& plan, tsOutput& shown, i32& status)
{
    job = plan;
    record = &shown;
    statusWord = &status;
    drives[eRole_X] = plan.ME_PA.ME_ID_X;
    drives[eRole_Y] = plan.ME_PA.ME_ID_Y;
    for (const ERole role : { eRole_X, eRole_Y }) {
        TG::tsDriveData& data = *TG::getDriveDataPointer(drives[role]);
        data.ME_id = role;
        data.ME_pQueue = data.ME_pMeander = 1;
        data.ME_pStatus = role == eRole_Y;
        taken[role] = 1;
    }
    for (const u32 number : { 0, 1 })
        store(number, { startOf(plan), {}, 0 });
    queued = queuedInThisPass = 1;
    line = 1;
    shown.ME_InCounter = shown.ME_OutCounterX = shown.ME_OutCounterY = shown.ME_EXP_NO = 1;
    shown.ME_STEP_MARK = shown.ME_DIR_REQUEST = 0;
    SG::installMeanderStep(takePoint);
}

void close()
{
    SG::installMeanderStep(nullptr);
    for (const ERole role : { eRole_X, eRole_Y }) {
        TG::tsDriveData& data = *TG::getDriveDataPointer(drives[role]);
        data.ME_s = onAxis(role, startOf(job));
        data.ME_v = data.ME_vl = 0;
    }
    record->ME_EV = 0;
    record->ME_EXP_NO = 0;
    record->ME_DT = 0;
    *statusWord = 0;
}

u32 waitingPoints()
{
    return std::max(queued - taken[eRole_X], queued - taken[eRole_Y]);
}

// The slot of the point last taken stays in use: a drive repeats it when no other comes.
bool isFull()
{
    return waitingPoints() >= cQueueSlots - 1;
}

void push(const RasterPoint& point)
{
    const u32 number = queued + 1;
    const tsPoint before = slots[(number - 1) % cQueueSlots].at;
    const tsPoint velocity { (point.at.x - before.x) * cPointsPerSecond, (point.at.y - before.y) * cPointsPerSecond };
    store(number, { point.at, velocity, point.events });
    if (point.countsLine)
        ++line;
    queued = number;
    record->ME_InCounter = static_cast<i32>(number);
}

} // namespace NLxc40::MeanderQueue
