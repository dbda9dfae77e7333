// The commands of the CNC interface, but for calibrating. Each returns its result.
#include "commandline.h"
#include "errorcodes.h"
#include "krt88drives.h"
#include "log.h"
#include "mathematics.h"
#include "powerorders.h"
#include "sequence.h"
#include "target.h"
#include "vx2.h"
#include "work.h"

namespace NKrt88 {

namespace {

using namespace DV;
using NApplication::Sequence;
using NCmdLine::cDebugErrors;
using NCmdLine::cDebugInformation;

// --- Profile and limits ---

u32 setPositionLimits(u16 drive, const tsKRT88& record)
{
    constexpr i64 cMargin = 5 * cOneMillimetre;
    const i64 upper = limited(i128 { fromHost(record.N_DNC_PAR, record.S_FACTOR) } + cMargin);
    return Sequence().then(DCMD_clearError, drive).setLimits(drive, -cMargin, upper).result();
}

u32 setVelocity(u16 drive, const tsKRT88& record)
{
    DCMD_clearError(drive);
    return DCMD_setTargetVelocity(drive, fromHost(record.N_DNC_PAR, record.V_FACTOR));
}

u32 setAcceleration(u16 drive, const tsKRT88& record)
{
    const i64 acceleration = fromHost(record.N_DNC_PAR, record.A_FACTOR);
    Sequence steps;
    steps.then(DCMD_clearError, drive).then(DCMD_setAcceleration, drive, acceleration);
    return steps.then(DCMD_setDeceleration, drive, acceleration).result();
}

// --- Positioning ---

bool isCanceled(const tsKRT88& record)
{
    return load(record.N_DNC_CMD) == CMD_Cancel;
}

u32 stop(u16 drive, int pauseMs)
{
    DCMD_doStop(drive, eStop_Standard);
    RealTime::RT_waitNextNRTCycle();
    if (pauseMs != 0)
        RealTime::RT_sleepMS(pauseMs);
    return DCMD_waitSpeedZero(drive);
}

// An open cover interrupts the move until it is closed again.
u32 travel(u16 drive, tsKRT88& record, i64 target)
{
    constexpr int cCoverPause = 50; // ms
    const InWork work(drive);
    u32 result = DCMD_startPositioning(drive, target, 0);
    do {
        RealTime::RT_waitNextNRTCycle();
        showPosition(record, record.N_DNC_Result, TG::getDriveDataPointer(drive)->s_act_0);
        if (isCanceled(record)) {
            Log::trace(cDebugCommands, "\n  ... KRT88. Drive: %x, Command canceled", drive);
            return stop(drive, 0);
        }
        if (const u32 canceled = stopCancelledWork(drive))
            return canceled;
        if (!isCoverClosed()) {
            Log::trace(cDebugInformation, "\nINF  KRT88. Drive: %x, Door opened", drive);
            result = stop(drive, cCoverPause);
            RealTime::waitUntil([&] { return isCanceled(record) || isWorkCancelled(drive) != 0 || isCoverClosed(); });
            if (isCanceled(record))
                return result;
            result = DCMD_startPositioning(drive, target, 0);
        }
        if (result > eERR_False) {
            Log::trace(cDebugErrors, "\nE K88.Pos. result != 0");
            return result;
        }
        if (const u32 error = DCMD_testStartCondition(drive, eStart_MoveTraced, true)) {
            Log::trace(cDebugErrors, "\nE K88.Pos. start condition != 0, Result: %x", error);
            return eERR_VX2Fault;
        }
        result = DCMD_isInPosition(drive);
    } while (result == eERR_False);
    return result;
}

u32 checkAndTravel(u16 drive, tsKRT88& record)
{
    if (!hasFlags(drive, FLG_Cal)) {
        Log::trace(cDebugErrors, "\nE K88.Pos. not calibrated");
        changeFlags(drive, FLG_On);
        return eRES_NotCalibrated;
    }
    if (!hasFlags(drive, FLG_On)) {
        Log::trace(cDebugErrors, "\nE K88.Pos. not on");
        changeFlags(drive, FLG_Cal);
        return eRES_NotOn;
    }
    if (!isCoverClosed())
        return eRES_CoverOpen;

    const u32 result = travel(drive, record, fromHost(record.N_DNC_PAR, record.S_FACTOR));
    if (result != 0) {
        Log::trace(cDebugErrors, "\nE K88.Pos. exit with error code != 0");
        changeFlags(drive, FLG_Cal | FLG_On | FLG_INPos);
    }
    return result;
}

u32 goToPosition(u16 drive, tsKRT88& record)
{
    if (record.isGantrySlave != 0)
        return eRES_GantrySlave;
    if (const u32 error = DCMD_clearError(drive) != 0 ? DCMD_isReadyToGo(drive) : 0)
        return error;
    changeFlags(drive, FLG_INPos);
    const u32 result = checkAndTravel(drive, record);
    Log::trace(cDebugInformation, "\nINF  KRT88. Pos Drive: %x, Result: %x", drive, result);
    return result;
}

// --- The pulses that the drive sends on its way ---

u32 setPulseDelay(u16 drive, tsKRT88& record)
{
    constexpr i64 cTicks = 48; // of the drive, in a unit of the host
    constexpr i32 cLongest = 8190;
    const i32 delay = saturated<i32>(larger(record.N_DNC_PAR * cTicks, 0));
    store(record.N_DNC_USER, delay);
    if (delay <= cLongest)
        return NVX2::setVX2Object(drive, eVX2_PulseDelay, delay);
    Log::trace(cDebugErrors, "\nERR  KRT88. No valid Delay Value");
    return eERR_WrongParameterValue;
}

u32 setPulseMode(u16 drive, const tsKRT88& record)
{
    constexpr u32 cLastMode = 2;
    const u32 mode = static_cast<u32>(load(record.N_DNC_PAR));
    if (mode <= cLastMode)
        return NVX2::setVX2Object(drive, eVX2_PulseMode, mode);
    Log::trace(cDebugErrors, "\nERR  KRT88. No valid Pulse Mode");
    return eERR_WrongParameterValue;
}

u32 setPulseData(u16 drive, tsKRT88& record)
{
    const i32 pulses = load(record.N_DNC_PAR);
    const i32 scale = load(record.ENCODER_SCALE);
    const i64 way = limited((i128 { record.N_DNC_PAR2 } - record.N_DNC_PAR1) * wholeIncrements(record.S_FACTOR));
    const i32 divider = pulses > 1 ? saturated<i32>(magnitude(divide(way, scale) / (pulses - 1)) - 1) : -1;
    if (!NVX2::allFit({ { eVX2_Divider, divider } })) {
        Log::trace(cDebugInformation, "\nINF  KRT88. No valid Divider");
        return eERR_WrongParameterValue;
    }
    Log::trace(cDebugInformation, "\nINF  KRT88. Divider: %x", divider);
    store(record.N_DNC_USER, divider);
    return NVX2::setVX2Object(drive, eVX2_Divider, divider);
}

// --- Power ---

// Whoever is switching one of them on gives up.
u32 turnOff(u16 drive)
{
    const std::optional<u16> slave = slaveOf(drive);
    noteOff(drive);
    noteOff(slave.value_or(drive));
    const u32 error = DCMD_turnOff(drive);
    const u32 slaveError = slave ? DCMD_turnOff(*slave) : 0;
    changeFlags(drive, FLG_Cal | FLG_On | FLG_Err | FLG_INPos);
    return error != 0 ? error : slaveError;
}

} // namespace

u32 doCommand(u16 drive, i32 code)
{
    tsKRT88& record = paKRT88[drive];
    switch (code) {
    case CMD_Cal:
        return doCalibration(drive);
    case CMD_SetPosLimit:
        return setPositionLimits(drive, record);
    case CMD_SetVel:
        return setVelocity(drive, record);
    case CMD_SetAcc:
        return setAcceleration(drive, record);
    case CMD_Pos:
        return goToPosition(drive, record);
    case CMD_Cancel: // nothing was running
        return 0;
    case CMD_SetWindow:
        return DCMD_setInPositionWindowSize(drive, fromHost(record.N_DNC_PAR, record.S_FACTOR));
    case CMD_SetPulseDelay:
        return setPulseDelay(drive, record);
    case CMD_SetPulseMode:
        return setPulseMode(drive, record);
    case CMD_SetPulseData:
        return setPulseData(drive, record);
    case eCMD_Off:
        return turnOff(drive);
    default:
        return eRES_UnknownCommand;
    }
}

} // namespace NKrt88
