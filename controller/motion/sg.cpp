// The frame of the setpoint generator: its pass, the state "hold", and the guard of the moving states.
//
//   sg_cmd --pass--> command --installs--> state, every cycle: positioning, move, stop, gear, gantry, meander
//                                            |
//                                            +-- at its end, or stopped by the guard --> hold
#include "sgstates.h"

#include "cyclic.h"
#include "drive_state_machine.h"
#include "drivechecks.h"
#include "errorcodes.h"
#include "fpga.h"
#include "gantrylevel.h"
#include "startstop.h"
#include "target.h"

#include <atomic>
#include <utility>

namespace SG {

using namespace TG;

u16 DrNo = 0;
tsDriveData* pmData = nullptr;

namespace {

constexpr u16 cCommands = 32;

Function mCmdFunctionList[cCommands];
std::atomic<MeanderStep> meanderStep { nullptr };

void ignoreCommand() { }

// A command without a function stays in the word.
void takeCommand(tsDriveData& drive)
{
    const u16 number = drive.sg_cmd;
    std::atomic_thread_fence(std::memory_order_acquire);
    if (number == eCmd_None || number >= cCommands || mCmdFunctionList[number] == nullptr)
        return;
    mCmdFunctionList[number]();
    DV::forceCommand(drive, eCmd_None);
}

void switchOff(u16 drive)
{
    if (DV::findDrive(drive) != nullptr)
        NDriveStateMachine::doDisableVoltage(drive);
}

// A drive that holds on its limit may stand a fraction of an increment beyond it. One that stands further out can go back.
// On its way to the limit an axis can seem to be beyond it, because it follows its correction some cycles late, which the
// move of another drive changes. The set point isn't there.
bool isLeavingItsLimits(const tsDriveData& drive)
{
    if (drive.LowerPositionLimit == drive.UpperPositionLimit)
        return false;
    const i64 position = drive.s_act_0, setPoint = drive.sg_s_out;
    return (drive.sg_v_out < 0 && larger(position, setPoint) < i128 { drive.LowerPositionLimit } - cIncrement)
           || (drive.sg_v_out > 0 && smaller(position, setPoint) > i128 { drive.UpperPositionLimit } + cIncrement);
}

// A limit switch stops only who runs into it.
u32 faultOf(const tsDriveData& drive)
{
    const u64 flags =
        getFlags(drive, cDFR_GantryOutOfWindow | cDFR_LimitSwitchN | cDFR_LimitSwitchP | cDFR_EmergencyStop);
    if ((flags & cDFR_GantryOutOfWindow) != 0)
        return eERR_GantryOutOfWindow;
    if ((flags & cDFR_LimitSwitchN) != 0 && drive.sg_v_out < 0)
        return eERR_LimitSwitchN;
    if ((flags & cDFR_LimitSwitchP) != 0 && drive.sg_v_out > 0)
        return eERR_LimitSwitchP;
    if ((flags & cDFR_EmergencyStop) != 0)
        return eERR_EmergencyStop;
    return isLeavingItsLimits(drive) ? eERR_PositionOutOfLimits : eERR_None;
}

// Only for a stop command that may follow: the fault itself stops without a ramp.
void prepareQuickStop(tsDriveData& drive)
{
    constexpr i16 cOffDelay = 8192;
    const tsStopParameter& quick = getDriveInitDataPointer(DrNo)->QuickStop;
    drive.sg_stop.stop_j_spt = quick.stop_j_spt;
    drive.sg_stop.stop_a_spt = drive.sg_stop.stop_d_spt = quick.stop_a_spt;
    drive.sg_stop.stop_Mode = eSG_SMODE_AccDecelerate;
    drive.sg_stop.stop_ProfilType = eSCurve;
    drive.sg_stop.stop_OffDelayTime = cOffDelay;
    drive.sg_stop_state = eSG_SECTION_Idle;
}

// The axis of a drive that was stopped dead first follows the set points that are still on the bus, and then comes back.
// A second stop in that time would take the overshoot for its place, and send the set point to and fro.
constexpr u8 cOvershootCycles = 11;
std::atomic<u8> overshootCyclesLeft[cMaxDrives];

i64 placeToStop(u16 number, const tsDriveData& drive)
{
    if (overshootCyclesLeft[number] > 0 && drive.DriveState == eOperationEnabled)
        return drive.sg_s_out;
    if (drive.sg_v_out != 0)
        expectOvershoot(number);
    return drive.s_act_0;
}

// Hold comes first: the pass may run between any two of these stores, and a moving state would undo them.
void holdAt(u16 number, tsDriveData& drive, i64 position)
{
    if (drive.sg_cmd == eCmd_Pos || drive.sg_cmd == eCmd_Move) // planned from the set point that ends here
        DV::forceCommand(drive, eCmd_None);
    installHold(number);
    drive.sg_s_out = drive.s_dest = drive.sg_s_start = drive.sg_s = position;
    drive.sg_n_profile = drive.sg_n = 0;
    standStill(drive);
}

} // namespace

// --- Module ---

u32 Init_SG(void*)
{
    for (Function& command : mCmdFunctionList)
        command = nullptr;
    for (DrNo = 0; tsDriveData* drive = DV::findDrive(DrNo); ++DrNo) {
        installSGFunction(DrNo, nullptr, SG_STATE_None);
        drive->sg_cmd = eCmd_None;
    }
    installSGCmdFunction(CmdHold, eCmd_Hold);
    installSGCmdFunction(CmdStop, eCmd_Stop);
    installSGCmdFunction(CmdMove, eCmd_Move);
    installSGCmdFunction(CmdPos, eCmd_Pos);
    installSGCmdFunction(ignoreCommand, eCmd_Offset);
    installSGCmdFunction(CmdGear, eCmd_Gear);
    installSGCmdFunction(CmdGantry, eCmd_Gantry);
    installSGCmdFunction(CmdMeander, eCmd_Meander);
    installSGCmdFunction(ignoreCommand, eCmd_ChangeOnTheFly);

    Cyclic::installRTFunction(DoRT, Cyclic::eCycle_SetpointGenerator);
    acceptRequests(true);
    StartStop::QueueShutDownFunction(DoShutDown, "SG");
    return 0;
}

void DoShutDown()
{
    acceptRequests(false);
}

void DoRT()
{
    serveRequests();
    for (DrNo = 0; tsDriveData* drive = DV::findDrive(DrNo); ++DrNo) {
        pmData = drive;
        if (overshootCyclesLeft[DrNo] > 0)
            --overshootCyclesLeft[DrNo];
        if (drive->SG_JL_enabled != 0 && drive->sg_function != SG_STATE_PosJL)
            drive->SG_JL_enabled = 0;
        takeCommand(*drive);
        if (const Function state = getDrivePointers(DrNo).sg_pFunction)
            state();
    }
}

void installSGCmdFunction(Function command, ECmd number)
{
    if (number < cCommands)
        mCmdFunctionList[number] = command;
}

void installSGFunction(u16 drive, Function state, u8 id)
{
    tsDriveData* data = DV::findDrive(drive);
    if (data == nullptr)
        return;
    std::atomic_thread_fence(std::memory_order_release); // who sees the new state also sees what led to it
    const Function previous = std::exchange(getDrivePointers(drive).sg_pFunction, state);
    std::atomic_thread_fence(std::memory_order_seq_cst);
    // However a line or an arc ends, the next positioning must not follow it. The partner may still be on its way.
    if (previous == DoPos && state != DoPos)
        data->ipm_Mode = eIPM_NoInterpolation;
    data->sg_pFunction = state != nullptr;
    data->sg_function = id;
    if (id >= SG_STATE_Move && id != SG_STATE_Gantry)
        DV::setLevel(drive, {}); // the slave of a gantry is on a way of its own
}

// --- Hold ---

void CmdHold()
{
    installHold(DrNo);
    pmData->pg_s_dest = pmData->sg_s_out;
    standStill(*pmData);
}

void DoHold()
{
    tsDriveData& drive = *pmData;
    drive.sg_function = SG_STATE_Hold; // a thread may have named its state after the guard had ended it
    writeFlags(drive, cDFR_AllReached, cDFR_PositionReached);
    standStill(drive);

    if (!hasFlag(drive, cDFR_GantryOutOfWindow) || (NFPGA::statusWord(DrNo) & NFPGA::State::eSwitchedOn) == 0)
        return;
    switchOff(DrNo);
    if (hasFlag(drive, cDFR_GantryMaster))
        switchOff(drive.gantry_SlaveAxis);
    if (hasFlag(drive, cDFR_Gantry))
        switchOff(drive.gantry_MasterAxis);
}

u32 stopActualPosition(u16 drive, bool disableInterpolation)
{
    tsDriveData* data = DV::findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    if (disableInterpolation)
        NDriveStateMachine::doDisableInterpolation(drive);
    holdAt(drive, *data, placeToStop(drive, *data));
    return 0;
}

i32 setTargetPosition(u16 drive, i64 position)
{
    tsDriveData* data = DV::findDrive(drive);
    if (data == nullptr)
        return eERR_IllegalDriveNo;
    holdAt(drive, *data, position);
    return 0;
}

void expectOvershoot(u16 drive)
{
    overshootCyclesLeft[drive] = cOvershootCycles;
}

// --- Guard ---

void stopWithFault(u32 fault)
{
    tsDriveData& drive = *pmData;
    if (fault == eERR_GantryOutOfWindow) {
        switchOff(DrNo);
        switchOff(drive.gantry_SlaveAxis);
    }
    drive.DriveError = fault;
    prepareQuickStop(drive);
    drive.sg_n_profile = drive.sg_n = 0;
    CmdHold();
}

bool isOperationEnabled()
{
    const u32 fault = faultOf(*pmData);
    if (fault != 0)
        stopWithFault(fault);
    return fault == 0;
}

bool isGantryInWindow()
{
    const bool isOut = hasFlag(*pmData, cDFR_GantryOutOfWindow);
    if (isOut)
        stopWithFault(eERR_GantryOutOfWindow);
    return !isOut;
}

// --- Meander: it never ends by itself ---

void installMeanderStep(MeanderStep step)
{
    meanderStep = step;
}

void CmdMeander()
{
    installSGFunction(DrNo, DoMeander, SG_STATE_Pos);
}

void DoMeander()
{
    if (!isGantryInWindow())
        return;
    tsDriveData& drive = *pmData;
    const i64 before = drive.sg_v_out;
    if (const MeanderStep step = meanderStep)
        step(DrNo, drive);
    drive.sg_a_out = drive.sg_v_out - before;
}

} // namespace SG
