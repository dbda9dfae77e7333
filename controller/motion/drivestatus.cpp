// The drive commands that ask for the state of a drive, or wait for one.
#include "drive.h"

#include "commandline.h"
#include "drivechecks.h"
#include "log.h"
#include "powerorders.h"
#include "realtime.h"
#include "sg.h"
#include "work.h"

#include <optional>

namespace DV {

using namespace TG;

namespace {

// Nothing moves the set point, and nothing is about to. What is read after this belongs to that state.
bool isAtRest(const tsDriveData& data)
{
    if (data.sg_cmd != SG::eCmd_None)
        return false;
    std::atomic_thread_fence(std::memory_order_acquire);
    const u8 state = data.sg_function;
    std::atomic_thread_fence(std::memory_order_acquire);
    return state == SG_STATE_Hold || state == SG_STATE_None;
}

u32 checkEnabled(const tsDriveData& data)
{
    return data.DriveState != eOperationEnabled ? u32 { eERR_NotOperationEnabled } : data.DriveError;
}

u32 checkPower(const tsDriveData& data)
{
    if (hasFlag(data, cDFR_VX2Fault))
        return eERR_VX2Fault;
    return hasFlag(data, cDFR_PowerStageOff) ? eERR_PowerStageOn : eERR_None;
}

// A gantry whose slave has dropped out may stand askew, and has to be homed again.
u32 checkGantrySlave(tsDriveData& master)
{
    return withDrive(master.gantry_SlaveAxis, [&](tsDriveData& slave) {
        u32 error = slave.DriveError;
        if (error == 0)
            error = slave.DriveState != eOperationEnabled ? u32 { eERR_NotOperationEnabled } : checkPower(slave);
        if (error != 0) {
            clearFlag(master, cDFR_IsCalibrated);
            clearFlag(slave, cDFR_IsCalibrated);
        }
        return error;
    });
}

template<typename Condition>
u32 waitUntil(const tsDriveData& data, Condition condition)
{
    for (;; RealTime::RT_waitNextNRTCycle()) {
        const bool isMet = condition();
        std::atomic_thread_fence(std::memory_order_acquire); // an error comes before the stop that it causes
        const u32 error = data.DriveError;
        if (error != 0 || isMet)
            return error;
    }
}

} // namespace

// --- Questions ---

std::optional<u32> outcomeOfPositioning(const tsDriveData& data)
{
    const bool hasEnded = isAtRest(data);
    if (const u32 error = data.DriveError)
        return error;
    if (!hasEnded)
        return {};
    if (data.sg_s_out != data.pg_s_dest)
        return eERR_ActualPositionNotDestinationPosition;
    if (!hasFlag(data, cDFR_IsCalibrated))
        return eERR_NotCalibrated;
    return hasFlag(data, cDFR_InPosition) ? std::optional<u32>(0) : std::nullopt;
}

u32 DCMD_isInPosition(int drive)
{
    return withDrive(drive, [](const tsDriveData& data) {
        const u32 outcome = outcomeOfPositioning(data).value_or(eERR_False);
        return outcome == eERR_NotCalibrated && data.DriveError == 0 ? u32 { eERR_False } : outcome;
    });
}

u32 DCMD_isReadyToGo(int drive)
{
    return withDrive(drive, [&](tsDriveData& data) -> u32 {
        if (const u32 canceled = isWorkCancelled(drive))
            return canceled;
        if (const u32 error = hasFlag(data, cDFR_GantryMaster) ? checkGantrySlave(data) : 0)
            return error;
        if (const u32 error = checkEnabled(data))
            return error;
        if (data.sg_function != SG_STATE_Hold)
            return refuseAsBusy(drive);
        return hasFlag(data, cDFR_IsCalibrated) ? checkPower(data) : u32 { eERR_NotCalibrated };
    });
}

u32 DCMD_isReadyToMove(int drive)
{
    return withDrive(drive, [&](const tsDriveData& data) -> u32 {
        if (const u32 canceled = isWorkCancelled(drive))
            return canceled;
        if (const u32 error = checkEnabled(data))
            return error;
        const u8 state = data.sg_function;
        if (state == SG_STATE_Hold || state == SG_STATE_Gantry)
            return checkPower(data);
        Log::trace(NCmdLine::cDebugErrors, "\nPOS, Drive[%d]. SG not in Hold, SgFct: %x", drive, state);
        SG::stopActualPosition(static_cast<u16>(drive), false);
        return eERR_ChangeOnTheFly;
    });
}

u32 DCMD_isDriveOk(int drive)
{
    return withDrive(drive, [](const tsDriveData& data) {
        return data.DriveState == eOperationEnabled ? eERR_None : eERR_NotOperationEnabled;
    });
}

u32 DCMD_isBusy(int drive)
{
    if (const u32 error = xDCMD_getError(drive))
        return error;
    if (const u32 error = DCMD_isDriveOk(drive))
        return error;
    return DCMD_isFlagSet(drive, cDFR_PowerStageOff) ? eERR_PowerStageOff : eERR_None;
}

u32 DCMD_isCancel(int drive)
{
    if (isOffSince(drive) || isWorkCancelled(drive) != 0)
        return eERR_CommandCanceled;
    if (!DCMD_isFlagSet(drive, cDFR_Cancel))
        return 0;
    Log::trace(NCmdLine::cDebugInformation, "\nDRIVE. Homing. Cancel-Flag TRUE");
    return eERR_CommandCanceled;
}

// --- Waits ---

u32 DCMD_waitInPosition(int drive)
{
    return withDrive(drive, [drive](const tsDriveData& data) {
        const InWork work(drive);
        for (;; RealTime::RT_waitNextNRTCycle()) {
            if (const u32 canceled = stopCancelledWork(drive))
                return canceled;
            const u32 outcome = outcomeOfPositioning(data).value_or(eERR_False);
            if (outcome != eERR_False) // as a `DriveError` too it only means "not yet"
                return outcome;
        }
    });
}

u32 DCMD_waitStopped(int drive)
{
    return withDrive(drive, [](const tsDriveData& data) {
        return waitUntil(data, [&] { return data.sg_function == SG_STATE_Hold; });
    });
}

u32 DCMD_waitCondition(int drive, u64 mask, u64 value)
{
    return withDrive(drive, [&](const tsDriveData& data) {
        RealTime::RT_waitNextNRTCycle();
        return waitUntil(data, [&] { return getFlags(data, mask) == value; });
    });
}

u32 DCMD_waitSpeedZero(int drive)
{
    return withDrive(drive, [](const tsDriveData& data) {
        RealTime::RT_waitNextNRTCycle();
        return waitUntil(data, [&] { return stands(data); });
    });
}

} // namespace DV
