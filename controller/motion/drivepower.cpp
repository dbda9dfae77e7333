// The drive commands that switch a drive on and off, and read and clear its errors.
#include "drive.h"

#include "commandline.h"
#include "drive_state_machine.h"
#include "drivechecks.h"
#include "errorcodes.h"
#include "fpga.h"
#include "gantrylevel.h"
#include "log.h"
#include "power.h"
#include "powerorders.h"
#include "realtime.h"
#include "sg.h"
#include "steps.h"
#include "vx2.h"
#include "work.h"

#include <algorithm>

namespace DV {

using namespace TG;
using namespace NDriveStateMachine;

namespace {

constexpr int cSwitchOnAttempts = 3;

// After these faults a drive still knows where it is.
constexpr u32 cFaultsThatKeepTheReference[] = {
    eE2_FaultByWarning,       eE2_InputHardware,       eE2_PowerLost,
    eE2_MotorTemperature,     eE2_AmbienteTemperature, eE2_PowerStageTemperature,
    eE2_SupplyVoltageTooHigh, eE2_SupplyTooLow,        eE2_ExternelPowerSupplyFault,
    eE2_IIt_Chopper,          eE2_OverVoltageDCLink,   eE2_UnderVoltageDCLink,
    eE2_SafetyInput,
};

// With one of these flags a drive doesn't stay on; the first one names the error.
struct Hindrance {
    u64 flag;
    u32 error;
};
constexpr Hindrance cHindrances[] = {
    { cDFR_OverLoad, eERR_DriveOverload },
    { cDFR_OverVoltage, eERR_DriveOvervoltage },
    { cDFR_UnderVoltage, eERR_DriveUndervoltage },
    { cDFR_MotorTemperature, eERR_MotorTemperature },
    { cDFR_HeatsinkTemperature, eERR_HeatSinkTemperature },
    { cDFR_ParamFault, eERR_DriveParameterFault },
};

u32 walk(int drive, u16 command)
{
    return VX2_doStateMachineCmd(static_cast<u16>(drive), command, cNoMode);
}

u32 readObject(int drive, u16 object) // 0 when it can't be read
{
    u32 value = 0;
    NVX2::getVX2Object(drive, object, value);
    return value;
}

bool hasStatus(int drive, u16 mask)
{
    return isDrive(drive) && (NFPGA::statusWord(static_cast<u16>(drive)) & mask) != 0;
}

void checkReference(int drive, const char* caller)
{
    if ((readObject(drive, eVX2_Reference) & cVX2_ReferenceLost) == 0)
        return;
    DCMD_clearFlags(drive, cDFR_IsCalibrated);
    forgetLevel(static_cast<u16>(drive));
    Log::trace(NCmdLine::cDebugInformation, "\nI: %s. Drive: %d, Clear Cal-Flag", caller, drive);
}

u32 readErrorNumber(int drive)
{
    if (const u32 first = readObject(drive, eVX2_FirstError))
        return first;
    if (const u32 further = readObject(drive, eVX2_FurtherError))
        return further + cVX2_FurtherErrors;
    return readObject(drive, eVX2_Error);
}

void checkReferenceAfterFault(int drive)
{
    if (!DCMD_isFlagSet(drive, cDFR_IsCalibrated) || !DCMD_isVX2ErrorFlagSet(drive))
        return;
    const auto& harmless = cFaultsThatKeepTheReference;
    if (std::count(std::begin(harmless), std::end(harmless), DCMD_getVX2Error(drive)) == 0
        && (readObject(drive, eVX2_Reference) & cVX2_ReferenceDoubtful) != 0)
        DCMD_clearFlags(drive, cDFR_IsCalibrated);
}

bool isOnByNewerOrder(int drive)
{
    return isOnSince(drive) && DCMD_isBusy(drive) == 0;
}

// Time-outs and faults that can't be reset yet get further attempts. A new fault, a cancel or a newer order ends it.
u32 switchOn(int drive)
{
    u32 result = 0;
    for (int attempt = 0; attempt < cSwitchOnAttempts; ++attempt) {
        if (isOnByNewerOrder(drive))
            return cGivesWay;
        walk(drive, eDC_evFaultReset);
        walk(drive, eDC_evShutDown);
        result = walk(drive, eDC_evFaultReset);
        if (result != 0)
            continue;
        result = Steps().then(walk, drive, eDC_evSwitchOn).then(walk, drive, eDC_evEnableOperation).result();
        if (result == 0 || result == eERR_CommandCanceled || result == cGivesWay || DCMD_isVX2ErrorFlagSet(drive))
            break;
    }
    return result;
}

u32 turnOffWith(int drive, u32 error)
{
    DCMD_turnOff(drive);
    return error;
}

u32 turnOn(int drive, tsDriveData& data)
{
    DCMD_turnOff(drive);
    checkReferenceAfterFault(drive);
    DCMD_clearError(drive);
    if (const u32 error = static_cast<u32>(NPower::PWR_getActualState()))
        return error;

    // A gear, a gantry or a move may have gone on without the drive, which would jump to their set point.
    SG::stopActualPosition(static_cast<u16>(drive), false);
    const u32 result = switchOn(drive);
    if (result == cGivesWay)
        return result;
    for (const Hindrance& hindrance : cHindrances)
        if (hasFlag(data, hindrance.flag))
            return turnOffWith(drive, hindrance.error);
    if (isOffSince(drive))
        return turnOffWith(drive, eERR_CommandCanceled);
    if (result != 0 || data.DriveState != eOperationEnabled)
        return turnOffWith(drive, result != 0 ? result : u32 { eERR_NotOperationEnabled });

    clearFlag(data, cDFR_PowerStageOff);
    return SG::stopActualPosition(static_cast<u16>(drive), false);
}

} // namespace

u32 DCMD_turnOn(int drive, int)
{
    tsDriveData* data = findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    const Order order;
    u32 result = cGivesWay;
    while (result == cGivesWay) { // to a newer order: each of two tasks would shut the drive down for the other
        while (isComingOnSince(drive) && DCMD_isCancel(drive) == 0)
            RealTime::RT_waitNextNRTCycle();
        if (isOffSince(drive) || isComingOnSince(drive) || isWorkCancelled(drive) != 0)
            return eERR_CommandCanceled;
        if (isOnByNewerOrder(drive))
            return 0;
        ComingOn comingOn(drive);
        result = turnOn(drive, *data);
        if (result == 0)
            comingOn.succeed();
    }
    return result;
}

u32 DCMD_turnOff(int drive, int)
{
    if (!isDrive(drive))
        return eERR_IllegalDriveNo;
    const u32 result = walk(drive, eDC_evShutDown);
    DCMD_setFlags(drive, cDFR_PowerStageOff);
    return result;
}

u32 DCMD_clearError(int drive)
{
    tsDriveData* data = findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    clearFlag(*data, cDFR_VX2Fault);
    data->DriveError = 0;
    checkReference(drive, "DCMD_clearError() #4447");
    walk(drive, eDC_evFaultReset);
    return 0;
}

u32 DCMD_getError(int drive)
{
    tsDriveData* data = findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    const u32 error = data->DriveError;
    if (error != eERR_VX2Fault && !hasFlag(*data, cDFR_VX2Fault))
        return error;
    checkReference(drive, "DCMD_getError() #4552");
    clearFlag(*data, cDFR_VX2Fault);
    const u32 number = readErrorNumber(drive);
    // A drive that doesn't say what is wrong has dropped out all the same.
    const u32 result = number != 0 ? number : u32 { eERR_VX2Fault };
    if (data->DriveError == error) // asking takes cycles, in which another task may have reset the drive
        data->DriveError = result;
    return result;
}

u32 DCMD_getVX2Error(int drive)
{
    if (!isDrive(drive))
        return eERR_IllegalDriveNo;
    const u32 number = readErrorNumber(drive);
    checkReference(drive, "DCMD_getVX2Error() #4527");
    return number;
}

u32 xDCMD_getError(int drive)
{
    const tsDriveData* data = findDrive(drive);
    return data != nullptr ? data->DriveError : u32 { eERR_IllegalDriveNo };
}

bool DCMD_isVX2ErrorFlagSet(int drive)
{
    return hasStatus(drive, NFPGA::State::eFault);
}

bool DCMD_isVX2VoltageEnabled(int drive)
{
    return hasStatus(drive, NFPGA::State::eVoltageEnabled);
}

} // namespace DV
