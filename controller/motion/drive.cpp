// The frame of the drive commands: the module, the flag word, and the checks before a move.
#include "drive.h"

#include "commandline.h"
#include "cyclic.h"
#include "drivechecks.h"
#include "driveflagevaluation.h"
#include "errorcodes.h"
#include "log.h"
#include "sg.h"
#include "startstop.h"
#include "work.h"

namespace DV {

using namespace TG;

namespace {

// Flags that must be set, and flags that must be clear; `state` is the one that the drive must report.
struct Condition {
    EDriveState state;
    u64 set, clear;
};
constexpr u64 cStateBits = cDFR_Mode_0 | cDFR_Mode_1 | cDFR_Mode_2 | cDFR_Mode_3 | cDFR_Mode_4;
constexpr Condition cReadyToSwitchOn { eReadyToSwitchOn, cDFR_Voltage_Enabled | cDFR_Remote,
                                       cDFR_SwitcOnDisabled | cDFR_ParamFault };
constexpr Condition cReadyToMove { eOperationEnabled, cDFR_Voltage_Enabled | cDFR_QuickStop | cDFR_Remote | cDFR_OM_0,
                                   cDFR_Fault | cDFR_SwitcOnDisabled | cDFR_VX2Fault | cDFR_PowerStageOff
                                       | cDFR_EmergencyStop | cDFR_ParamFault };

} // namespace

u32 initModule(void*)
{
    Cyclic::installRTFunction(DoRT_e_error, Cyclic::eCycle_DriveErrors);
    StartStop::QueueShutDownFunction(closeModule, "Drive");
    return 0;
}

void closeModule() { }

// --- Flag word ---

u64 DCMD_getFlags(int drive)
{
    const tsDriveData* data = findDrive(drive);
    return data != nullptr ? getFlags(*data) : 0;
}

bool DCMD_isFlagSet(int drive, u64 mask)
{
    return (DCMD_getFlags(drive) & mask) == mask;
}

u64 DCMD_modifyFlags(int drive, u64 clear, u64 set)
{
    if (tsDriveData* data = findDrive(drive))
        writeFlags(*data, clear | set, set);
    return DCMD_getFlags(drive);
}

u64 DCMD_setFlags(int drive, u64 mask)
{
    return DCMD_modifyFlags(drive, 0, mask);
}

u64 DCMD_clearFlags(int drive, u64 mask)
{
    return DCMD_modifyFlags(drive, mask, 0);
}

// --- Before a move ---

u32 DCMD_testStartCondition(int drive, int kind, bool trace)
{
    const tsDriveData* data = findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    if (data->CONF_DriveType != eDT_VX2)
        return eERR_WrongDriveType;
    if (kind < eStart_SwitchOn || kind > eStart_MoveTraced)
        return 0;

    const Condition& condition = kind == eStart_SwitchOn ? cReadyToSwitchOn : cReadyToMove;
    const u64 flags = getFlags(*data, cStateBits | condition.set | condition.clear);
    if (flags == (u64 { condition.state } << cDFR_StatusShift | condition.set))
        return 0;
    if (kind == eStart_MoveTraced && trace)
        Log::trace(NCmdLine::cDebugErrors, "\nI: DRIVE.TestStartCondition, err. Flags: %llx", flags);
    return eERR_WrongStartCondition;
}

u32 checkStart(int drive)
{
    if (const u32 canceled = isWorkCancelled(drive))
        return canceled;
    if (const u32 error = DCMD_testStartCondition(drive, eStart_Move, false))
        return error;
    return xDCMD_getError(drive);
}

// The host ends the move of an application or the CNC, which would else take the place where it stops for its target.
u32 refuseAsBusy(int drive)
{
    if (beginOfWork() == 0)
        cancelWork(drive, Cyclic::CycleNumber);
    SG::stopActualPosition(static_cast<u16>(drive), false);
    Log::trace(NCmdLine::cDebugErrors, "\nPOS, Positioning already active");
    return eERR_ChangeOnTheFly;
}

u32 giveCommand(tsDriveData& data, SG::ECmd command)
{
    if (data.sg_cmd != SG::eCmd_None)
        return eERR_SG_CmdBusy;
    forceCommand(data, command);
    return 0;
}

} // namespace DV
